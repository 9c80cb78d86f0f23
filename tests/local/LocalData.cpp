/*
 * Checks what the client keeps on disk: users, watch history, downloads, orders and search
 * keywords, also when the file is old, damaged, full or slow. Tests open database files of their
 * own from NewFile, but the signed-in viewer, the event bus and the search file belong to the
 * whole process, so a test has to set the viewer it counts on. The watch history lives in a list
 * that changes at once and reaches the file later. That is why tests call Write or LetItWrite
 * before they look into the file with Sql, which goes past the list.
 */
#include "ZQClient/data/local/LocalData.h"

#include <doctest/doctest.h>
#include <sys/mount.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "ZQClient/core/EventBus.h"
#include "tests/support/ClientThreads.h"
#include "tests/support/DiskSleep.h"
#include "tests/support/FakeViewer.h"
#include "tests/support/Sql.h"
#include "utility/Client.h"
#include "utility/FileSystem.h"
#include "utility/FileWriter.h"
#include "utility/String.h"
#include "utility/Time.h"

using channel::DownloadTask;
using channel::HistoryAlbumStruct;
using utility::fs::FileSystem;

namespace {

// Quotes, a semicolon, a comment mark and a letter beyond ASCII. A statement that took this text
// in as it stands would break or drop a table; it has to come back unchanged.
const std::string kQuotes = R"(it's "a"; DROP TABLE play_history; -- 灯)";

// Nobody with 0.
void SignIn(std::uint64_t id)
{
    // Never deleted, as its address stays registered. Only the viewer changes here: the history
    // learns of it when a test calls FollowViewer or sends the event.
    static FakeViewer& viewer = *new FakeViewer;
    CInterfaceComponent::GetInstance().Register("login", &viewer);
    viewer.id = id;
    viewer.token = id ? "token" : "";
}

// The first call gives test1.db, the next test2.db, so no test finds the rows of another.
std::wstring NewFile()
{
    static int number = 0;
    return FileSystem::get_appdata_dir() + L"test" + std::to_wstring(++number) + L".db";
}

// An empty owner means that it was watched signed out.
HistoryAlbumStruct Watched(const std::string& album, std::uint64_t timestamp, const std::string& owner = "")
{
    HistoryAlbumStruct record;
    record.contentId = album;
    record.timestamp = timestamp;
    record.uid = owner;
    return record;
}

// In the order of the list, with a space after each, so two records give "1 2 ".
std::string Titles(const WatchHistory& history)
{
    std::string titles;
    for (const HistoryAlbumStruct& record : history.GetAll())
        titles += record.contentId + " ";
    return titles;
}

// What was posted with a delay is written when this returns.
void LetItWrite()
{
    // The sleep lets the delay run out. The empty task on the DB thread is done only after those
    // queued before it, and the one on the UI thread likewise after what was posted there.
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    ClientThreads::On(uthread::DB, [] {});
    ClientThreads::OnUi([] {});
}

} // namespace

TEST_CASE("files of earlier versions open and keep their rows")
{
    const std::wstring file = NewFile();
    // The present, so that the rows are not taken for records too old to keep.
    const std::string now = std::to_string(utility::time::GetCurrentTimestampInMS());
    Sql(file,
        "CREATE TABLE play_history (UID VARCHAR(100) NOT NULL,SEASON_ID VARCHAR(64) NOT NULL,EPISODE_ID VARCHAR(50) "
        "NOT "
        "NULL,TITLE VARCHAR(100),CATEGORY INT,EPISODE_SORT INT,COVER VARCHAR(256),DURATION VARCHAR(24),POSITION "
        "VARCHAR(24),REAL_PLAY_TIME INT,LAST_WATCH_TIME VARCHAR(64),QUALITY VARCHAR(10),TYPE INT,LOCAL_TIMESTAMP "
        "BIGINT,FINISH INT,STATE INT,BACKEND_HISTORY_ID VARCHAR(128),BACKEND_UID VARCHAR(128),BACKEND_TAG VARCHAR(128),"
        "PRIMARY KEY(UID,SEASON_ID));"
        "INSERT INTO play_history (UID,SEASON_ID,EPISODE_ID,TITLE,DURATION,POSITION,LOCAL_TIMESTAMP) VALUES "
        "('','1','2','old','-1','30'," +
            now + "),('','3','4',NULL,'','x'," + now +
            ");"
            "CREATE TABLE user_info (UID VARCHAR(100) NOT NULL,TOKEN VARCHAR(1024),USER_LEVEL INT,USER_HEAD_IMAGE "
            "VARCHAR(512),VIP_LEVEL INT,VIP_EXPIRED_TIME VARCHAR(65),VIP_STATUS INT,TIMESTAMP DATETIME DEFAULT "
            "CURRENT_TIMESTAMP,EXTRA_DATA VARCHAR(500),PRIMARY KEY(UID));"
            "INSERT INTO user_info (UID,TOKEN,TIMESTAMP) VALUES ('5000000000','t','2024-01-31 23:59:59');"
            "CREATE TABLE download (UID VARCHAR(100) NOT NULL,SEASON_ID VARCHAR(64) NOT NULL,EPISODE_ID VARCHAR(50) "
            "NOT "
            "NULL,TITLE VARCHAR(100),QUALITY VARCHAR(10),STATE INT,LOCAL_PATH VARCHAR(512),TIMESTAMP DATETIME DEFAULT "
            "CURRENT_TIMESTAMP,PRIMARY KEY(UID,EPISODE_ID,QUALITY));"
            "INSERT INTO download (UID,SEASON_ID,EPISODE_ID,TITLE,QUALITY,STATE) VALUES ('7','1','2','film','HD',6);");
    // The tables above lack columns that the client now reads, and opening the file has to make up
    // for them.
    CLocalData data(file);

    REQUIRE(data.GetWatchHistory().GetAll().size() == 1); // the other has no number where one must be
    const HistoryAlbumStruct& record = data.GetWatchHistory().GetAll()[0];
    CHECK(record.contentTitle == "old");
    CHECK(record.totalDuration == -1);
    CHECK(record.progress == 30);
    CHECK(std::to_string(record.timestamp) == now);
    // From here on the values have no column in the old table, so they are the defaults of a
    // record about which nothing is known.
    CHECK(record.score == -1.0);
    CHECK(record.rate == 1.0);
    CHECK(record.resourceStatus == -1);
    CHECK(record.cornerInfoList.empty());

    login::SavedUserInfo user;
    REQUIRE(data.LoadUser(user));
    // More than 32 bits hold, so an id cut short on its way would show here.
    CHECK(user.userId == 5000000000);
    CHECK(user.accountType == -1);
    CHECK(user.timestamp.tm_mday == 31);
    CHECK(user.vipLocalDiscountInfo.MDNT.tm_mday == 0);

    std::vector<DownloadTask> tasks;
    // The 1 says that the query succeeded, not how many tasks there are; the tasks are counted
    // below.
    CHECK(data.LoadDownloadTasks("7", channel::DOWNLOAD_STATE_FINISHED, tasks) == 1);
    REQUIRE(tasks.size() == 1);
    CHECK(tasks[0].title == "film");
    // Loading is not enough: the old row must also take the statement that writes today's columns.
    CHECK(data.UpdateDownloadTask(tasks[0]) == 1);
}

TEST_CASE("a file that can't be used does not stop the client")
{
    const std::wstring damaged = NewFile();
    // Long enough to be read as a database, but without the header of one.
    std::ofstream(utility::string::ws2s(damaged)) << std::string(9000, 'x');
    login::SavedUserInfo user;
    user.userId = 7;
    {
        // In a block of its own, so that the file is closed before it is opened again below.
        CLocalData data(damaged);
        CHECK(data.SaveUser(user));
    }
    // The unusable file is moved aside rather than deleted, and a new one takes its name. That a
    // second object finds the user shows that the new one is really on disk.
    CHECK(FileSystem::path_file_exists(damaged + L".damaged"));
    CHECK(CLocalData(damaged).LoadUser(7, user));

    // No file can be made under /proc. The data then lives in memory, so it is read back from the
    // same object.
    CLocalData in_memory(L"/proc/no/such.db");
    CHECK(in_memory.SaveUser(user));
    CHECK(in_memory.LoadUser(7, user));
}

TEST_CASE("on a full disk the viewer is still known, and what filled it can go")
{
    const std::string disk = utility::string::ws2s(FileSystem::get_appdata_dir() + L"full/");
    std::filesystem::create_directories(disk);
    // A disk of 1 MB can be filled in a moment, but mounting needs root. Without it the test ends
    // here and says so.
    if (mount("none", disk.c_str(), "tmpfs", 0, "size=1m") != 0) {
        MESSAGE("skipped: only root can make a small disk");
        return;
    }
    // The pointer is null, yet a shared_ptr calls its deleter all the same, so the disk is
    // unmounted on every way out. MNT_DETACH lets this succeed even while files on it are open.
    const std::shared_ptr<void> unmount(nullptr, [&](void*) { umount2(disk.c_str(), MNT_DETACH); });
    const std::wstring file = utility::string::s2ws(disk + "zqclient.db");
    login::SavedUserInfo user;
    user.userId = 7;
    // Saved while there is still room, by an object that is gone at the end of the line.
    CHECK(CLocalData(file).SaveUser(user));
    // Two million bytes do not fit, so the write fails partway and leaves the disk full, which is
    // all that is wanted of it.
    std::ofstream(disk + "film") << std::string(2'000'000, 'x');

    CLocalData data(file);
    user = {};
    REQUIRE(data.LoadUser(user));
    CHECK(user.userId == 7);
    // A failed save has to be reported, and must not spoil the object: the same one saves again
    // once the film is gone.
    CHECK_FALSE(data.SaveUser(user));
    std::filesystem::remove(disk + "film");
    CHECK(data.SaveUser(user));

    // The same when nothing can be written at all, whether the last client was killed (here it still runs) or closed.
    CLocalData(utility::string::s2ws(disk + "closed 1%.db")).SaveUser(user);
    // The space and the percent sign in the name above would be misread if the path went into a
    // URI without being escaped.
    const std::string unwritable = utility::string::ws2s(FileSystem::get_appdata_dir() + L"unwritable/");
    std::filesystem::create_directories(unwritable);
    // The same files under a second path. That one becomes read-only below, while the first stays
    // writable for the object that still has it open.
    REQUIRE(mount(disk.c_str(), unwritable.c_str(), nullptr, MS_BIND, nullptr) == 0);
    const std::shared_ptr<void> unbind(nullptr, [&](void*) { umount2(unwritable.c_str(), MNT_DETACH); });
    // A second call is needed because Linux ignores MS_RDONLY when the bind mount is made.
    REQUIRE(mount(nullptr, unwritable.c_str(), nullptr, MS_REMOUNT | MS_BIND | MS_RDONLY, nullptr) == 0);
    // The first file is still open in data, the second was closed in order. The user has to be
    // found in both.
    for (const char* name : {"zqclient.db", "closed 1%.db"}) {
        CLocalData in_memory(utility::string::s2ws(unwritable + name));
        user = {};
        CHECK(in_memory.LoadUser(user));
        CHECK(user.userId == 7);
        CHECK(in_memory.SaveUser(user)); // for this run
    }
}

TEST_CASE("the user saved last is the one of the next start")
{
    const std::wstring file = NewFile();
    CLocalData data(file);
    login::SavedUserInfo found;
    CHECK_FALSE(data.LoadUser(found));
    CHECK_FALSE(data.LoadQuickLoginUser(found));

    login::SavedUserInfo user;
    // Again more than 32 bits, to catch an id that is cut.
    user.userId = 1ULL << 40;
    user.token = user.name = user.account = user.extraData = user.headImgUrl = kQuotes;
    user.userVipInfo.expireTime = 1700000000000;
    user.vipRechargeContinueInfo.VEBWS = 3;
    user.vipLocalDiscountInfo.MDNC = 2;
    // Months count from 0 and years from 1900, so this is 24 December 2026.
    user.vipLocalDiscountInfo.MDNT = {.tm_mday = 24, .tm_mon = 11, .tm_year = 126};
    REQUIRE(data.SaveUser(user));
    // A user with id 0 records the signing out. Both rows can carry the same second, so the time
    // alone can't tell which was saved last.
    REQUIRE(data.SaveUser({})); // signed out, within the same second
    REQUIRE(data.LoadUser(found));
    CHECK(found.userId == 0);
    // The quick sign-in passes over the signed-out entry and finds the last real user, with all
    // texts intact.
    REQUIRE(data.LoadQuickLoginUser(found));
    CHECK(found.userId == user.userId);
    CHECK(found.token == kQuotes);
    CHECK(found.account == kQuotes);
    CHECK(found.userVipInfo.expireTime == 1700000000000);
    CHECK(found.vipLocalDiscountInfo.MDNT.tm_mon == 11);
    // Whoever is not offered the quick sign-in any more has not come back with that.
    Sql(file, "UPDATE user_info SET TIMESTAMP=DATETIME('now','-20 days')");
    // Changing a token is no sign-in. If it made the row the newest, the next start would bring
    // this user back.
    CHECK(data.ResetUserToken(user.userId, {}));
    REQUIRE(data.LoadUser(found));
    CHECK(found.userId == 0);

    login::VipRechargeContinueInfo recharge;
    login::VipLocalDiscountInfoStruct discount;
    CHECK(data.QueryUserInfo(user.userId, recharge, discount));
    CHECK(recharge.VEBWS == 3);
    CHECK(discount.MDNC == 2);
    discount.PDNC = 9;
    CHECK(data.UpdateUserVipLocalDiscountInfo(user.userId, discount));
    CHECK(data.QueryUserInfo(user.userId, recharge, discount));
    CHECK(discount.PDNC == 9);
    // An unknown user is no failure. The recharge comes back empty while the discount keeps what
    // the caller had in it, so a caller who reuses the variables must not take the 9 for an
    // answer.
    CHECK(data.QueryUserInfo(99, recharge, discount));
    CHECK(recharge.VEBWS == 0);
    CHECK(discount.PDNC == 9);

    // A clock that was set back brings nobody back.
    Sql(file, "UPDATE user_info SET TIMESTAMP='2999-01-01 00:00:00' WHERE UID='0'");
    // Given a row of user 0 dated far ahead, neither a new token nor another signing out may make
    // the older user the last one.
    CHECK(data.ResetUserToken(user.userId, "'new'"));
    CHECK(data.SaveUser({}));
    REQUIRE(data.LoadUser(found));
    CHECK(found.userId == 0);
    CHECK(data.LoadUser(user.userId, found));
    CHECK(found.token == "'new'");

    struct stat status = {};
    REQUIRE(stat(utility::string::ws2s(file).c_str(), &status) == 0);
    // The file holds tokens, so only its owner may read or write it.
    CHECK((status.st_mode & 0777) == 0600);
}

TEST_CASE("watch history is written behind the list that windows see")
{
    ClientThreads::Start();
    const std::wstring file = NewFile();
    SignIn(5000000000);
    const std::string owner = "5000000000";
    // Never deleted, because work queued on the threads may still reach it after the test has
    // returned.
    static auto& data = *new CLocalData(file); // the threads outlive the test
    WatchHistory& history = data.GetWatchHistory();
    // The inner query sorts, so that GROUP_CONCAT joins the rows in a known order.
    auto stored = [&](const std::string& what) {
        return Sql(file, "SELECT " + what + " FROM (SELECT * FROM play_history ORDER BY UID,SEASON_ID)");
    };

    const std::uint64_t now = utility::time::GetCurrentTimestampInMS();
    HistoryAlbumStruct first = Watched("1", now, owner);
    first.contentTitle = first.contentEpisodeId = kQuotes;
    first.cornerInfoList = {{2, {1, "new", 2}}};
    first.resourceStatus = 2;
    first.resourceNum = 12;
    ClientThreads::OnUi([&] {
        data.Init();
        history.Put(first);
        history.Put(Watched("2", now, owner));
        first.timestamp = now + 1;
        HistoryAlbumStruct from_player = first;
        // The player knows nothing of the status and number of the resource. Put has to keep the
        // known 2 and 12, which the comparison with first checks after loading.
        from_player.resourceStatus = -1;
        from_player.resourceNum = 0;
        history.Put(from_player);
        // The list shows both before anything is written. "1" leads because it is a millisecond
        // newer.
        CHECK(Titles(history) == "1 2 ");
    });
    LetItWrite();
    // One row has now + 1 and the other now, hence 2 * now + 1. A sum of 2 * now would mean that
    // the first version of "1" was written.
    CHECK(stored("SUM(LOCAL_TIMESTAMP)") == std::to_string(2 * now + 1));
    ClientThreads::OnUi([&] {
        history.Load();
        CHECK(Titles(history) == "1 2 ");
        REQUIRE(history.Find("1"));
        CHECK(*history.Find("1") == first);
        // Both ways of looking lead to the very same record, not to copies of it.
        CHECK(history.FindEpisode(kQuotes) == history.Find("1"));
        CHECK_FALSE(history.Find("3"));
        // "2" has no episode set, and must not be found by asking for none.
        CHECK_FALSE(history.FindEpisode(""));
    });

    // Only what has changed is written, and what is gone is deleted.
    Sql(file, "UPDATE play_history SET TITLE='untouched';"
              "INSERT INTO play_history (UID,SEASON_ID,EPISODE_ID,STATE) VALUES ('8','1','1',0)");
    ClientThreads::OnUi([&] {
        // A copy with only its state changed. Replace below leaves out "3", which was put a moment
        // before and so must not reach the file.
        HistoryAlbumStruct sent = *history.Find("1");
        sent.state = channel::HISTORY_STATE_UPLOADED;
        history.Put(Watched("3", now, owner));
        history.Replace({sent, *history.Find("2")});
        CHECK(history.Write());
    });
    // "1" was written again and has its old title back, with state 1. "2" did not change, so it
    // keeps the title set behind the client's back. The last part is viewer 8, series 1, no title
    // and state 0, which shows that the rows of others are left alone.
    CHECK(stored("GROUP_CONCAT(UID||SEASON_ID||IFNULL(TITLE,'')||STATE)") ==
          owner + "1" + kQuotes + "1," + owner + "2untouched0,810");

    // What the service does not know yet outlives signing out.
    login::UserInfo user = GetLoginInterface()->GetUserInfo();
    const login::UserInfo nobody;
    // The event carries the address of change, which is good only until Notify returns.
    const auto change_viewer = [&](std::uint64_t id, ViewerChange change) {
        SignIn(id);
        CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &change);
    };
    ClientThreads::OnUi([&] {
        // The viewer is still signed in when the logout is told and is changed only after it, and
        // the list has to stay empty through both.
        CEventBus::Instance().Notify(EVENT_ID_LOGOUT, &user);
        CHECK(history.GetAll().empty());
        change_viewer(0, {user, nobody});
        CHECK(history.GetAll().empty());
    });
    // "1" was marked as sent and goes. "2" is still unknown to the service and stays for the
    // viewer's return, as does the row of viewer 8. There is no LetItWrite before this, so the
    // file has to be right at once.
    CHECK(stored("GROUP_CONCAT(UID||SEASON_ID)") == owner + "2,81");
    ClientThreads::OnUi([&] {
        change_viewer(user.userId, {nobody, user});
        CHECK(Titles(history) == "2 ");
        // A copy, since the list itself shrinks while the event is handled.
        WatchHistory::Records deleted = history.GetAll();
        CEventBus::Instance().Notify(EVENT_ID_HISTORY_ITEM_DELETED, &deleted);
        // The event may come without any records, and must then do no harm.
        CEventBus::Instance().Notify(EVENT_ID_HISTORY_ITEM_DELETED, nullptr);
        CHECK(history.GetAll().empty());
        // The row is still in the file at this point. Loading must not bring it back while its
        // deletion waits to be written.
        history.Load(); // though it is not written yet
        CHECK(history.GetAll().empty());
    });
    LetItWrite();
    CHECK(stored("GROUP_CONCAT(UID)") == "8");

    // A viewer who is not signed in can clear the history, too.
    ClientThreads::OnUi([&] {
        change_viewer(0, {user, nobody});
        history.Put(Watched("3", now));
        CHECK(history.Write());
        // A user without an id, which here means the history of nobody. The row of viewer 8 has to
        // outlive this too.
        login::UserInfo cleared;
        CEventBus::Instance().Notify(EVENT_ID_HISTORY_CLEARED, &cleared);
    });
    LetItWrite();
    CHECK(stored("GROUP_CONCAT(UID)") == "8");
}

TEST_CASE("What was watched signed out goes with whoever signs in, unless they are further or have watched since")
{
    const std::wstring file = NewFile();
    SignIn(0);
    CLocalData data(file);
    // The changes of viewer below arrive through the event bus, so Init is needed here; tests
    // without it call FollowViewer themselves.
    REQUIRE(data.Init());
    WatchHistory& history = data.GetWatchHistory();
    ClientThreads::OnUi([&] {
        history.Put(Watched("new", 1000));
        history.Put(Watched("known", 2000));
        HistoryAlbumStruct further = Watched("further", 3000);
        further.progress = 60;
        history.Put(further);
        history.Put(Watched("seen", 4000)); // again, from its start
        const login::UserInfo nobody;
        login::UserInfo viewer;
        viewer.userId = 7;
        ViewerChange change{nobody, viewer};
        SignIn(7);
        CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &change);
        // The same change told twice must neither carry the records over twice nor lose them.
        CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &change); // the membership has come, too
        // The records wait out of sight until TakeAlong, which runs when the service's own list is
        // there.
        CHECK(history.GetAll().empty());
        HistoryAlbumStruct plays_on = Watched("new", 0);
        plays_on.progress = 90;
        // Played on after the sign-in, so this place of 90 is newer than the one that waits under
        // the same name.
        history.PutPlace(plays_on, utility::time::GetTickCountInMS());
        HistoryAlbumStruct seen = Watched("seen", 500, "7");
        // The viewer had watched it to its end, 5400 of 5400. The later start from 0 therefore
        // counts as watching it again, though 0 is less.
        seen.progress = seen.totalDuration = 5400;
        seen.resourceStatus = 0;
        HistoryAlbumStruct known = Watched("known", 500, "7");
        known.progress = 60;
        history.Replace({known, Watched("further", 500, "7"), seen}); // as the service tells
        // "further" has 60 against 0 and is taken along. "known" has 0 against 60, so the
        // service's record stays with its time of 500.
        history.TakeAlong();
        // Newest first: "new" is of this moment, "seen" of 4000, "further" of 3000 and "known" of
        // 500.
        CHECK(Titles(history) == "new seen further known ");
        CHECK(history.Find("new")->progress == 90);
        CHECK(history.Find("seen")->progress == 0);
        CHECK(history.Find("known")->timestamp == 500);
        CHECK(history.Write());
        SignIn(0);
    });
    // Every row now belongs to viewer 7, and none is left under the empty owner to be taken along
    // by the next one.
    CHECK(Sql(file, "SELECT GROUP_CONCAT(UID||SEASON_ID) FROM (SELECT * FROM play_history ORDER BY SEASON_ID)") ==
          "7further,7known,7new,7seen");
}

TEST_CASE("What earlier versions kept for the device outlives a sign-in")
{
    const std::wstring file = NewFile();
    SignIn(0);
    CLocalData data(file);
    WatchHistory& history = data.GetWatchHistory();
    ClientThreads::OnUi([&] {
        // The owner is the id of the device, neither a viewer nor empty.
        history.Put(Watched("old", 1000, utility::client::GetClientID()));
        CHECK(history.Write());
        SignIn(7);
        history.FollowViewer();
        history.TakeAlong();
        CHECK(history.Write());
        SignIn(0);
    });
    // Neither taking along nor the write after it may delete the row that was kept for the device.
    CHECK(Sql(file, "SELECT SEASON_ID FROM play_history") == "old");
}

TEST_CASE("An episode keeps its place when its viewer has watched another one elsewhere")
{
    CLocalData data(NewFile());
    REQUIRE(data.Init());
    WatchHistory& history = data.GetWatchHistory();
    ClientThreads::OnUi([&] {
        // Same series, two episodes. The later record from elsewhere takes the place of the
        // series, but the 120 seconds in episode "6" must still be found by episode.
        HistoryAlbumStruct here = Watched("1", 1000);
        here.contentEpisodeId = "6";
        here.progress = 120;
        HistoryAlbumStruct elsewhere = Watched("1", 2000);
        elsewhere.contentEpisodeId = "2";
        history.Put(here);
        history.Replace({elsewhere});
        const HistoryAlbumStruct* left = history.FindEpisode("6");
        // The inner brackets are needed because doctest can't take apart an expression with && in
        // it.
        CHECK((left && left->progress == 120));
    });
}

TEST_CASE("watch history outlives a full disk and an old record")
{
    const std::wstring file = NewFile();
    SignIn(0);
    const std::uint64_t now = utility::time::GetCurrentTimestampInMS();
    const std::uint64_t day = 24 * 3600 * 1000;
    {
        static auto& data = *new CLocalData(file); // the thread that writes outlives the test
        // The limit of age lies between 59 and 61 days, so one record is inside it and two are
        // beyond.
        for (const auto& [title, days] : {std::pair{"59", 59}, {"61", 61}, {"62", 62}})
            data.GetWatchHistory().Put(Watched(title, now - days * day));
        CHECK(data.GetWatchHistory().Write());
    }
    {
        static auto& data = *new CLocalData(file);
        WatchHistory& history = data.GetWatchHistory();
        CHECK(Titles(history) == "59 61 62 "); // this computer's clock may be wrong
        // Only a known time may drop what is too old; before that all three have to stay.
        history.OnTimeKnown();
        CHECK(Titles(history) == "59 ");
        // The trigger makes each insert fail while reading and deleting still work, which is
        // enough to act as a full disk.
        Sql(file, "CREATE TRIGGER full BEFORE INSERT ON play_history BEGIN SELECT RAISE(ABORT, 'disk is full'); END");
        // Dropped for its age just before. The deletion that may still wait must not take the new
        // record with it.
        history.Put(Watched("61", now)); // watched on
        history.Put(Watched("new", now));
        // A write that fails says so and forgets nothing: what it could not store has to be tried
        // again by the next one.
        CHECK_FALSE(history.Write());
        history.Put(Watched("new", now + 1));
        history.Put(Watched("deleted", now));
        CHECK_FALSE(history.Write());
        // Leaves out "deleted" and "59". Neither may come back from the file or from what is still
        // to be written.
        history.Replace({*history.Find("new"), *history.Find("61")});
        // The file has none of the new records yet, so they have to come from what waits to be
        // written.
        history.Load();
        CHECK(Titles(history) == "new 61 ");
        Sql(file, "DROP TRIGGER full");
        CHECK(history.Write());
    }
    CHECK(Titles(CLocalData(file).GetWatchHistory()) == "new 61 ");
    // The version put while the disk was full, not the one whose write failed first.
    CHECK(CLocalData(file).GetWatchHistory().GetAll()[0].timestamp == now + 1);
}

TEST_CASE("downloads are kept by user, episode and quality")
{
    const std::wstring file = NewFile();
    CLocalData data(file);
    DownloadTask task;
    task.uid = "5";
    task.seasonId = "10";
    task.episodeId = "11";
    task.quality = "HD";
    task.title = task.localPath = kQuotes;
    task.state = channel::DOWNLOAD_STATE_NEW;
    task.fileSize = 5'000'000'000;
    CHECK(data.InsertDownloadTask(task) == 1);
    // User, episode and quality are the same, so nothing is inserted and the first row stays.
    // Another quality alone makes a new row.
    CHECK(data.InsertDownloadTask(task) == 0);
    DownloadTask other = task;
    other.quality = "SD'";
    CHECK(data.InsertDownloadTask(other) == 1);

    std::vector<DownloadTask> found;
    CHECK(data.LoadDownloadTasks("5", channel::DOWNLOAD_STATE_NEW, found) == 1);
    REQUIRE(found.size() == 2);
    CHECK(found[0].title == kQuotes);
    CHECK(found[0].fileSize == 5'000'000'000);
    CHECK(found[0].timestamp > 20260000000000);

    other.state = channel::DOWNLOAD_STATE_FINISHED;
    other.localPath = "/new";
    other.extraData = "more";
    CHECK(data.UpdateDownloadTask(other) == 1);
    // An update writes the new state but leaves the path as it was, so the comparison gives 0.
    CHECK(Sql(file, "SELECT LOCAL_PATH='/new' FROM download WHERE STATE=6") == "0");
    CHECK(data.StartDownloadTask(other) == 1);
    // Starting writes the path but not the extra data. That is still empty rather than NULL, or
    // the whole result would be NULL.
    CHECK(Sql(file, "SELECT LOCAL_PATH||EXTRA_DATA FROM download WHERE STATE=6") == "/new");
    CHECK(data.ResetDownloadTask(other) == 1);
    // Resetting writes the extra data as well.
    CHECK(Sql(file, "SELECT LOCAL_PATH||EXTRA_DATA FROM download WHERE STATE=6") == "/newmore");
    // The list held two tasks before and holds one now: loading replaces what was in it.
    CHECK(data.LoadDownloadTasksNotState("5", found) == 1);
    CHECK(found.size() == 1);

    task.seasonId = "another";
    // The series does not match, so no row goes, and still the answer is 1. The count of 2 below
    // is what tells.
    CHECK(data.DeleteDownloadTask(task) == 1);
    // Taken as a plain name this fits no user. Taken as part of the statement it would fit every
    // row.
    CHECK(data.CleanDownloadTasks("5' OR '1'='1") == 1);
    CHECK(Sql(file, "SELECT COUNT(*) FROM download") == "2");
    // The two calls together leave nothing of this user, whatever the state of the tasks.
    CHECK(data.CleanDownloadTasks("5") == 1);
    CHECK(data.CleanDownloadTasksNotState("5") == 1);
    CHECK(Sql(file, "SELECT COUNT(*) FROM download") == "0");
}

TEST_CASE("a series that was renamed has its new name and picture in every list of downloads")
{
    CLocalData data(NewFile());
    const auto add = [&](const char* series, const char* episode, const char* title, int state) {
        CHECK(data.InsertDownloadTask({.uid = "5",
                                       .seasonId = series,
                                       .episodeId = episode,
                                       .title = title,
                                       .cover = std::string(title) + ".jpg",
                                       .quality = "HD",
                                       .state = state}) == 1);
    };
    add("1", "11", "Old", channel::DOWNLOAD_STATE_FINISHED);
    add("1", "12", "Old", channel::DOWNLOAD_STATE_PAUSED);
    add("2", "21", "Another", channel::DOWNLOAD_STATE_FINISHED);
    // Added last, so its title and picture are the current ones for series "1". It has a state of
    // its own, so a list must learn the name from tasks it does not show.
    add("1", "13", "New", channel::DOWNLOAD_STATE_NEW);

    const auto looks = [](const std::vector<DownloadTask>& tasks) {
        std::string text;
        for (const DownloadTask& task : tasks)
            text += task.episodeId + " " + task.title + " " + task.cover + "; ";
        return text;
    };
    std::vector<DownloadTask> tasks;
    data.LoadDownloadTasks("5", channel::DOWNLOAD_STATE_FINISHED, tasks);
    // "11" was saved as "Old" and shows "New", while series "2" keeps its own name.
    CHECK(looks(tasks) == "11 New New.jpg; 21 Another Another.jpg; ");
    data.LoadDownloadTasksNotState("5", tasks);
    CHECK(looks(tasks) == "12 New New.jpg; 13 New New.jpg; ");
}

TEST_CASE("several threads write at once")
{
    CLocalData data(NewFile());
    std::atomic<int> failures = 0;
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back([&, thread] {
            for (int i = 0; i < 50; ++i) {
                login::SavedUserInfo user;
                // No two threads share an id: thread 2 has 2001 to 2050. A user who can't be found
                // was therefore lost, not overwritten.
                user.userId = 1 + thread * 1000 + i;
                failures += !data.SaveUser(user) || !data.LoadUser(user.userId, user);
            }
        });
    // Destroying a jthread waits for it, so after this the count is final and no thread uses data
    // any more.
    threads.clear();
    CHECK(failures == 0);
}

TEST_CASE("nobody waits for a disk that sleeps, and an order outlives a power cut")
{
    using namespace std::chrono_literals;
    using std::chrono::steady_clock;
    const std::wstring file = NewFile();
    const std::string name = utility::string::ws2s(file);
    CLocalData data(file);
    login::SavedUserInfo user;
    steady_clock::duration longest{};
    for (const char* night : {"first", "second"}) {
        // The second round shows that everything works again after the disk has slept once.
        REQUIRE(data.SaveOrder({.orderSn = night, .made = 1}));
        // Waits at most ten seconds until the log is empty, which means that its contents have
        // moved into the main file.
        for (int waited = 0; std::filesystem::file_size(name + "-wal") > 0 && waited < 1000; ++waited)
            std::this_thread::sleep_for(10ms);
        // What has reached the disk by itself, without the log.
        std::filesystem::copy_file(name, name + night);
        // As after a power cut, with the main file alone. "second" sorts after "first", so the
        // largest is the order of this round.
        CHECK(Sql(utility::string::s2ws(name + night), "SELECT MAX(ORDER_SN) FROM vip_order") == night);

        // From here the disk sleeps for three seconds. Saving and loading go on meanwhile, and the
        // slowest pair of the 1000 has to stay under one second.
        disk_wakes_at = steady_clock::now() + 3s;
        for (user.userId = 1; user.userId <= 500; ++user.userId) {
            const auto begun = steady_clock::now();
            CHECK(data.SaveUser(user));
            CHECK(data.LoadUser(user.userId, user));
            longest = std::max(longest, steady_clock::now() - begun);
        }
    }
    CHECK(longest < 1s);
}

TEST_CASE("search keywords")
{
    SignIn(0);
    // The file goes with the viewer and not with the database, so a new CLocalData on a new
    // database still finds it.
    const std::wstring file = FileSystem::get_history_cache_dir() + L"search_history.dat";
    std::filesystem::create_directories(FileSystem::get_history_cache_dir());
    // A keyword is an array of 16-bit units: 104 and 105 make one. 70000 is too large, a string is
    // no number and an object is no list, so each of these gives an empty history instead of an
    // error.
    for (const auto& [text, count] :
         {std::pair{"", 0}, {"[[104,105]]", 1}, {"[[70000]]", 0}, {"[[\"x\"]]", 0}, {"{}", 0}}) {
        FileSystem::save_local_string_file(file, text);
        CHECK(CLocalData(NewFile()).GetSearchHistory().size() == count);
    }

    CLocalData data(NewFile());
    data.ClearSearchHistory();
    CHECK(data.GetSearchHistory().empty());
    // "c" comes twice and moves to the front instead of being kept twice.
    for (const wchar_t* keyword : {L"c", L"灯😀", L"c"})
        data.AddSearchHistory(keyword);
    // The file is written in the background, so it can't be read before this has finished.
    REQUIRE(utility::fs::FileWriter::GetInstance().Finish());
    std::string text;
    FileSystem::load_local_string_file(file, text);
    // 99 is "c" and 28783 the first letter of the other. The last two numbers are the surrogate
    // pair of the emoji, which is a single wchar_t on Linux.
    CHECK(text == "[[99],[28783,55357,56832]]");
    CHECK(CLocalData(NewFile()).GetSearchHistory() == std::vector<std::wstring>{L"c", L"灯😀"});

    // With the two from before these make 13, of which the newest ten are kept, "10" in front.
    for (int i = 0; i < 11; ++i)
        data.AddSearchHistory(std::to_wstring(i));
    CHECK(data.GetSearchHistory().size() == 10);

    SignIn(8); // who sees nothing of it, and finds their own again
    CHECK(data.GetSearchHistory().empty());
    data.AddSearchHistory(L"d");
    SignIn(0);
    CHECK(data.GetSearchHistory().front() == L"10");
    SignIn(8);
    CHECK(CLocalData(NewFile()).GetSearchHistory() == std::vector<std::wstring>{L"d"});
}
