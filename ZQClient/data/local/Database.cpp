/*
 * Opens the SQLite file, brings its tables up to date and moves what is written from the
 * write-ahead log into the file. The constructor tries the file shared, then alone, then falls
 * back to memory, and creates the tables in whichever it got. With a shared file, a hook counts
 * commits and wakes a thread once the log is long; that thread copies the log over a connection of
 * its own. The two share the commit count and a flag under a mutex.
 */
#include "ZQClient/data/local/Database.h"

#include <cstdio>
#include <filesystem>
#include <set>

#include <soci/sqlite3/soci-sqlite3.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

#include "utility/Encrypt.h"
#include "utility/String.h"

namespace {

// The hook in KeepLogShort replaces SQLite's own automatic checkpoint, so this limit takes its
// place.
constexpr int kLongLog = 1000; // pages

// The first word of a column is its name. A column added later must be one that ALTER TABLE
// accepts: no NOT NULL without a default, and no CURRENT_TIMESTAMP.
struct TableRow {
    const char* name;
    std::vector<const char*> columns; // a file of an earlier version gets those that it lacks
    const char* key;
    const char* index = "";
};

// The key decides which rows clash: play_history has one row for a user and season, whichever the
// episode, while download tells the qualities of an episode apart. A changed type reaches new
// tables only, because existing columns are not altered.
const TableRow kTables[] = {
    {"play_history",
     {"UID VARCHAR(100) NOT NULL",
      "SEASON_ID VARCHAR(64) NOT NULL",
      "EPISODE_ID VARCHAR(50) NOT NULL",
      "TITLE VARCHAR(100)",
      "CATEGORY INT",
      "EPISODE_SORT INT",
      "COVER VARCHAR(256)",
      "DURATION VARCHAR(24)",
      "POSITION VARCHAR(24)",
      "REAL_PLAY_TIME INT",
      "LAST_WATCH_TIME VARCHAR(64)",
      "QUALITY VARCHAR(10)",
      "RATE REAL DEFAULT 1.0",
      "TYPE INT",
      "LOCAL_TIMESTAMP BIGINT",
      "FINISH INT",
      "STATE INT",
      "BACKEND_HISTORY_ID VARCHAR(128)",
      "BACKEND_UID VARCHAR(128)",
      "BACKEND_TAG VARCHAR(128)",
      "CORNER_INFO VARCHAR(900)",
      "SCORE REAL DEFAULT -1.0",
      "RESOURCE_STATUS INT DEFAULT -1",
      "RESOURCE_NUM INT DEFAULT 0"},
     "UID,SEASON_ID"},
    {"user_info",
     {"UID VARCHAR(100) NOT NULL", "TOKEN VARCHAR(1024)", "USER_LEVEL INT", "USER_HEAD_IMAGE VARCHAR(512)",
      "VIP_LEVEL INT", "VIP_EXPIRED_TIME VARCHAR(65)", "VIP_STATUS INT", "TIMESTAMP DATETIME DEFAULT CURRENT_TIMESTAMP",
      "EXTRA_DATA VARCHAR(500)", "VIP_RECHARGE_CONTINUE_INFO VARCHAR(1024) DEFAULT ''", "NAME VARCHAR(100) DEFAULT ''",
      "ACCOUNT VARCHAR(100) DEFAULT ''", "ACCOUNT_TYPE INT DEFAULT -1", "MDNC INT", "MDNT DATETIME", "PDNC INT",
      "PDNT DATETIME"},
     "UID",
     R"(CREATE INDEX IF NOT EXISTS "user_info_timestamp_idx" ON "user_info" ("TIMESTAMP"))"},
    {"download",
     {"UID VARCHAR(100) NOT NULL", "SEASON_ID VARCHAR(64) NOT NULL", "EPISODE_ID VARCHAR(50) NOT NULL",
      "TITLE VARCHAR(100)", "SEASON_TAG VARCHAR(200)", "SORT INT", "COVER VARCHAR(512)", "QUALITY VARCHAR(10)",
      "STATE INT", "SRC_URL VARCHAR(512)", "DOWNLOAD_URL VARCHAR(512)", "FILESIZE VARCHAR(12)",
      "DOWNLOADED_SIZE VARCHAR(12)", "LOCAL_PATH VARCHAR(512)", "ETAG VARCHAR(64)",
      "TIMESTAMP DATETIME DEFAULT CURRENT_TIMESTAMP", "EXTRA_DATA VARCHAR(1024)"},
     "UID,EPISODE_ID,QUALITY"},
    {"vip_order",
     {"ORDER_SN VARCHAR(100) NOT NULL", "UID VARCHAR(100) NOT NULL", "MADE BIGINT", "VIP_EXPIRED_TIME BIGINT",
      "PAID INT"},
     "ORDER_SN"},
};

// A name with which nothing that reads it comes to a wrong end.
std::string AddressOf(const std::string& path)
{
    // A blank would end the value in SOCI's connection string, and "?" or "#" would end the path
    // in SQLite's URI.
    return "file:" + utility::encrypt::url::UrlEncode(path);
}

void CreateTable(soci::session& session, const TableRow& table)
{
    const std::string name = table.name;
    std::string columns;
    for (const char* column : table.columns)
        columns += std::string(column) + ",";
    session << "CREATE TABLE IF NOT EXISTS " + name + " (" + columns + "PRIMARY KEY(" + table.key + "))";
    const soci::rowset<std::string> rows =
        (session.prepare << "SELECT name FROM pragma_table_info(:t)", soci::use(name));
    const std::set<std::string> present(rows.begin(), rows.end());
    // "NAME VARCHAR(100) DEFAULT ''" is looked up as "NAME". The comparison heeds case, though
    // SQLite's names don't, so a name must keep its spelling.
    for (const std::string column : table.columns)
        if (!present.contains(column.substr(0, column.find(' '))))
            session << "ALTER TABLE " + name + " ADD COLUMN " + column;
    // Comes last, since the index may need a column that was only just added.
    if (*table.index)
        session << table.index;
}

} // namespace

Database::Database(const std::wstring& file)
{
    const std::string path = utility::string::ws2s(file);
    // The log thread belongs to the shared mode alone: it opens a second connection, which
    // exclusive locking would shut out.
    if (Open(path, "NORMAL")) {
        KeepLogShort(path);
    } else if (!Open(path, "EXCLUSIVE")) { // alone with the file it needs no other beside it: a full disk has no room
        LOG(ERROR) << "Database::Database keeps everything in memory.";
        pool_.at(0).open(soci::sqlite3, "db=:memory:");
        // Reading with mode=ro comes first because it heeds a log beside the file; immutable=1
        // ignores the log and would miss what is only there.
        const std::string address = AddressOf(path);
        // A file that its last client closed in order can only be read as one that nobody changes.
        if (access(std::filesystem::path(path).parent_path().c_str(), W_OK) != 0 && !CopyToMemory(address + "?mode=ro"))
            CopyToMemory(address + "?immutable=1");
    }
    // Each table has its own Run, so one that fails is logged and the others are still created.
    for (const TableRow& table : kTables)
        Run("CLocalData", std::string("create table ") + table.name + " failed.", [&](soci::session& session) {
            CreateTable(session, table);
            return true;
        });
}

bool Database::CopyToMemory(const std::string& address)
{
    using namespace sqlite_api;
    const auto* memory = static_cast<soci::sqlite3_session_backend*>(pool_.at(0).get_backend());
    sqlite3* file = nullptr;
    sqlite3_open_v2(address.c_str(), &file, SQLITE_OPEN_READONLY | SQLITE_OPEN_URI, nullptr);
    sqlite3_backup* copy = sqlite3_backup_init(memory->conn_, "main", file, "main");
    // -1 copies all pages in one step. If that fails, finishing the backup rolls the memory
    // database back, so the caller can try another address.
    const bool is_done = copy && sqlite3_backup_step(copy, -1) == SQLITE_DONE;
    sqlite3_backup_finish(copy);
    sqlite3_close(file);
    return is_done;
}

std::string Database::MessageOf(const std::exception& error)
{
    const auto* from_database = dynamic_cast<const soci::soci_error*>(&error);
    return from_database ? from_database->get_error_message() : error.what();
}

bool Database::Open(const std::string& path, const std::string& locking)
try {
    // It holds the tokens that users sign in with.
    const std::filesystem::path folder = std::filesystem::path(path).parent_path();
    std::filesystem::create_directories(folder);
    std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
    Connect(path, locking);
    if (IsDamaged()) {
        LOG(ERROR) << "Database::Open set aside a damaged file: " << path;
        pool_.at(0).close();
        // The connection is closed by now, and the files beside the old one must go, or its log
        // could be applied to the new file.
        std::filesystem::rename(path, path + ".damaged");
        for (const char* beside : {"-journal", "-wal", "-shm"})
            std::filesystem::remove(path + beside);
        Connect(path, locking);
    }
    // SQLite gives the log the mode of the database file, so a new file gets its mode before WAL
    // creates one.
    chmod(path.c_str(), S_IRUSR | S_IWUSR);
    pool_.at(0) << "PRAGMA journal_mode=WAL";
    pool_.at(0) << "PRAGMA synchronous=NORMAL";
    // Replaces the five seconds set in Connect with two.
    pool_.at(0) << "PRAGMA busy_timeout=2000";
    return true;
} catch (const std::exception& error) {
    LOG(ERROR) << "Database::Open can't use " << path << ": " << error.what();
    // A session that is still open can't be opened again, and the constructor goes on to reuse
    // this one.
    pool_.at(0).close();
    return false;
}

// Whoever starts waits longer for another program than who writes.
void Database::Connect(const std::string& path, const std::string& locking)
{
    pool_.at(0).open(soci::sqlite3, "db=" + AddressOf(path) + " timeout=5 shared_cache=true");
    // Must precede the first read: a WAL file does without its -shm file only if exclusive mode
    // was set before the first access.
    pool_.at(0) << "PRAGMA locking_mode=" << locking;
}

// Errors of another kind, such as a lock, leave the file alone.
bool Database::IsDamaged()
try {
    std::string result;
    pool_.at(0) << "PRAGMA quick_check(1)", soci::into(result);
    return result != "ok";
} catch (const soci::sqlite3_soci_error& error) {
    // A lock thus ends in Open's catch, which returns false without renaming the file.
    if (error.result() != SQLITE_CORRUPT && error.result() != SQLITE_NOTADB)
        throw;
    return true;
}

// ---- The log

void Database::KeepLogShort(const std::string& path)
{
    using namespace sqlite_api;
    // Runs on the writing thread while it still holds the pool's connection, so it only counts and
    // signals; a checkpoint here would make the writer wait.
    const auto on_write = [](void* self, sqlite3*, const char*, int pages) {
        auto* database = static_cast<Database*>(self);
        ++database->writes_;
        if (pages >= kLongLog)
            database->Secure();
        return SQLITE_OK;
    };
    sqlite3_wal_hook(static_cast<soci::sqlite3_session_backend*>(pool_.at(0).get_backend())->conn_, on_write, this);
    log_thread_ = std::jthread([this, path](const std::stop_token& stop) {
        std::unique_lock lock(log_mutex_);
        // Taking the flag clears it: several requests during one pass become one more pass. A
        // request pending at the stop is still served before the loop ends.
        while (log_is_due_.wait(lock, stop, [this] { return std::exchange(is_log_due_, false); })) {
            // EmptyLog waits for the connection, whose holder may be in the hook waiting for this
            // mutex; keeping it would deadlock.
            lock.unlock();
            EmptyLog(path);
            lock.lock();
        }
        WaitForDisk();
    });
}

void Database::Secure()
{
    {
        const std::lock_guard lock(log_mutex_);
        is_log_due_ = true;
    }
    log_is_due_.notify_one();
}

void Database::WaitForDisk()
{
    Run("WaitForDisk", "", [](soci::session& session) { session << "PRAGMA synchronous=NORMAL"; });
}

// Who begins a used log anew waits for the disk, or a power cut could leave old pages among the new ones. So it is
// emptied here, and only who writes at that very moment still waits.
void Database::EmptyLog(const std::string& path)
try {
    // At the start 0 differs from -1, so a log left by an earlier run is handled even before the
    // first write.
    if (writes_ == writes_before_) // it is empty, and who writes next need not wait
        return;
    WaitForDisk();
    // Counted before the copy, so that a commit during it shows as a difference below.
    const int writes = writes_;
    soci::session file(soci::sqlite3, "db=" + AddressOf(path));
    int is_busy = 0;
    int in_log = 0;
    int in_file = 0;
    file << "PRAGMA wal_checkpoint(PASSIVE)", soci::into(is_busy), soci::into(in_log), soci::into(in_file);
    Run("EmptyLog", "", [&](soci::session& session) { // nobody writes meanwhile
        // With 1200 pages in the log and 900 in the file, a reader still needs the log, and it is
        // left for a later request.
        if (in_log != in_file || writes != writes_)
            return;
        file << "PRAGMA wal_checkpoint(TRUNCATE)", soci::into(is_busy);
        if (is_busy)
            return;
        // Holds until the next pass calls WaitForDisk. The count is noted only here, so a pass
        // that gave up doesn't make the next one return early.
        session << "PRAGMA synchronous=OFF";
        writes_before_ = writes;
    });
} catch (const std::exception& error) {
    LOG(ERROR) << "Database::EmptyLog " << MessageOf(error);
}
