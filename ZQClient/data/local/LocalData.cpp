#include "ZQClient/data/local/LocalData.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include <boost/json.hpp>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/local/Rows.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/Client.h"
#include "utility/FileSystem.h"
#include "utility/String.h"
#include "utility/Time.h"

using channel::HistoryAlbumStruct;
using soci::use;
using utility::fs::FileSystem;

namespace {

constexpr std::uint64_t kKeptHistory = 60ULL * 24 * 3600 * 1000; // milliseconds
constexpr std::size_t kKeptKeywords = 10;

// Two saves within one second are told apart by their order, and a clock that was set back does not bring an earlier
// user back.
constexpr char kNewest[] = "MAX(DATETIME('now','localtime'),IFNULL((SELECT MAX(TIMESTAMP) FROM user_info),''))";
constexpr char kNow[] = "DATETIME('now','localtime')";

std::string CurrentUid()
{
    CLoginInterface* login = GetLoginInterface();
    return login && login->IsLoggedIn() ? std::to_string(login->GetUserInfo().userId) : "";
}

auto HasId(const std::string& content_id)
{
    return [&content_id](const HistoryAlbumStruct& record) { return record.contentId == content_id; };
}

// Adds what the list does not have yet.
void Append(std::vector<HistoryAlbumStruct>& records, std::vector<HistoryAlbumStruct> more)
{
    std::set<std::string> known;
    for (const HistoryAlbumStruct& record : records)
        known.insert(record.contentId);
    for (HistoryAlbumStruct& record : more)
        if (!known.contains(record.contentId))
            records.push_back(std::move(record));
}

std::wstring SearchHistoryFile()
{
    return FileSystem::get_history_cache_dir() + L"search_history.dat";
}

} // namespace

CLocalData& CLocalData::GetInstance()
{
    static CLocalData& data = *new CLocalData(FileSystem::get_appdata_dir() + L"zqclient.db");
    return data;
}

CLocalData::CLocalData(const std::wstring& file) : database_(std::make_unique<Database>(file))
{
    LoadPlayHistory();
    search_history_ = LoadSearchHisotry();
}

CLocalData::~CLocalData() = default;

bool CLocalData::Init()
{
    auto user = [](void* value) { return static_cast<const login::UserInfo*>(value); };
    WhenViewerChanges(*this, [this](const ViewerChange& change) {
        if (change.IsOtherViewer())
            LoadPlayHistory();
    });
    WhenAnnounced(*this, EVENT_ID_LOGOUT, [=, this](void* value) { OnHistoryCleared(user(value), true); });
    WhenAnnounced(*this, EVENT_ID_HISTORY_CLEARED, [=, this](void* value) { OnHistoryCleared(user(value), false); });
    WhenAnnounced(*this, EVENT_ID_HISTORY_ITEM_DELETED, [this](void* value) {
        if (value)
            OnHistoryItemsDeleted(*static_cast<const Records*>(value));
    });
    PostToDB(200, [this] { DeleteExpiredDataFromDB(); });
    return true;
}

void CLocalData::PostToDB(int milliseconds, std::function<void()> task)
{
    nbase::PostDelayedTaskToThread(uthread::DB, ToWeakCallback(std::move(task)),
                                   std::chrono::milliseconds(milliseconds));
}

// ---- Users

bool CLocalData::LoadFirstUser(const char* operation, const std::string& rest, login::SavedUserInfo& user)
{
    return database_->Run(operation, "load user info failed, ", [&](soci::session& session) {
        const auto users = Select<login::SavedUserInfo>(session, "user_info " + rest);
        if (!users.empty())
            user = users.front();
        return !users.empty();
    });
}

bool CLocalData::LoadUser(login::SavedUserInfo& user)
{
    return LoadFirstUser("LoadUser", "ORDER BY TIMESTAMP DESC, rowid DESC", user);
}

bool CLocalData::LoadUser(std::uint64_t user_id, login::SavedUserInfo& user)
{
    return LoadFirstUser("LoadUser", "WHERE UID='" + std::to_string(user_id) + "'", user);
}

bool CLocalData::LoadQuickLoginUser(login::SavedUserInfo& user)
{
    return LoadFirstUser("LoadQuickLoginUser", "WHERE UID > 0 ORDER BY TIMESTAMP DESC, rowid DESC", user);
}

bool CLocalData::SaveUser(const login::SavedUserInfo& user)
{
    return database_->Run("SaveUser", "insert local user info failed, ", [&](soci::session& session) {
        Insert(session, "INSERT OR REPLACE", "user_info", user, kNewest);
        return true;
    });
}

bool CLocalData::ResetUserToken(std::uint64_t user_id, const std::string& token)
{
    return database_->Run("ResetUserToken", "insert local user info failed, ", [&](soci::session& session) {
        const std::string id = std::to_string(user_id);
        session << "UPDATE user_info SET TOKEN=:TOKEN, TIMESTAMP=" << kNewest << " WHERE UID=:UID", use(token), use(id);
        return true;
    });
}

bool CLocalData::QueryUserInfo(std::uint64_t user_id, login::VipRechargeContinueInfo& recharge,
                               login::VipLocalDiscountInfoStruct& discount)
{
    recharge = {};
    return database_->Run(
        "QueryUserInfo", "load user vip expired continue tip time failed, ", [&](soci::session& session) {
            const std::string id = std::to_string(user_id);
            for (const auto& found : Select<login::SavedUserInfo>(session, "user_info WHERE UID=:UID", id))
                recharge = found.vipRechargeContinueInfo;
            for (const auto& found : Select<login::VipLocalDiscountInfoStruct>(
                     session, "user_info WHERE UID=:UID AND MDNC IS NOT NULL", id))
                discount = found;
            return true;
        });
}

bool CLocalData::UpdateUserVipLocalDiscountInfo(std::uint64_t user_id,
                                                const login::VipLocalDiscountInfoStruct& discount)
{
    return database_->Run(
        "UpdateUserVipLocalDiscountInfo", "insert local user info failed, ", [&](soci::session& session) {
            session << "UPDATE user_info SET MDNC=:MDNC, MDNT=:MDNT, PDNC=:PDNC, PDNT=:PDNT WHERE UID='" << user_id
                    << "'",
                use(discount);
            return true;
        });
}

// ---- Watch history

const CLocalData::Records& CLocalData::LoadPlayHistory()
{
    Records of_user, of_device;
    LoadHistoryFromDB(CurrentUid(), false, of_user);
    LoadHistoryFromDB(utility::client::GetClientID(), false, of_device);
    Append(of_user, std::move(of_device));
    Records unwritten = UnwrittenHistory(CurrentUid());
    history_index_.clear();
    AddToHistoryIndex(of_user);
    Append(unwritten, std::move(of_user));
    play_history = std::move(unwritten);
    return play_history;
}

bool CLocalData::LoadPlayHistoryByState(Records& records)
{
    records.clear();
    Records of_user, of_device;
    if (const std::string user = CurrentUid(); !user.empty()) {
        records = UnwrittenHistory(user);
        LoadHistoryFromDB(user, true, of_user);
    }
    LoadHistoryFromDB(utility::client::GetClientID(), true, of_device);
    Append(records, std::move(of_user));
    Append(records, std::move(of_device));
    std::erase_if(records, [](const auto& record) { return record.state != channel::HISTORY_STATE_LOCAL; });
    return true;
}

CLocalData::Records CLocalData::UnwrittenHistory(const std::string& owner) const
{
    Records unwritten;
    for (const HistoryAlbumStruct& record : play_history) {
        const auto written = history_index_.find(record.contentId);
        if (record.uid == owner && (written == history_index_.end() || written->second != record.timestamp))
            unwritten.push_back(record);
    }
    return unwritten;
}

bool CLocalData::InsertPlayHistoryAsync(const HistoryAlbumStruct& record)
{
    // A known album is written by the save that follows.
    if (std::erase_if(play_history, HasId(record.contentId)) == 0) {
        const std::lock_guard lock(insertions_mutex_);
        insertions_.push_back(record);
        PostToDB(100, [this] { WriteInsertions(); });
    }
    play_history.insert(play_history.begin(), record);
    return true;
}

bool CLocalData::SavePlayHistoryAsync(bool now)
{
    Records changed;
    for (const HistoryAlbumStruct& record : play_history) {
        const auto written = history_index_.find(record.contentId);
        if (written != history_index_.end() && written->second == record.timestamp)
            continue;
        if (written != history_index_.end())
            history_index_.erase(written);
        changed.push_back(record);
    }
    if (changed.empty())
        return true;
    if (now)
        SaveHistoryIntoDB(changed);
    else
        PostToDB(200, [this, changed = std::move(changed)] { SaveHistoryIntoDB(changed); });
    return true;
}

bool CLocalData::UpdatePlayHistoryStateAsync(const std::vector<std::string>& content_ids, int state)
{
    for (HistoryAlbumStruct& record : play_history)
        if (std::ranges::find(content_ids, record.contentId) != content_ids.end())
            record.state = state;
    PostToDB(200, [=, this, owner = CurrentUid()] { UpdateHistryStateToDB(owner, content_ids, state); });
    return true;
}

void CLocalData::SyncLocalHistoryIndex(const Records& before, const Records& replaced)
{
    if (history_index_.empty())
        return;
    if (play_history.empty())
        return history_index_.clear();
    AddToHistoryIndex(before);
    for (const HistoryAlbumStruct& record : replaced)
        history_index_.erase(record.contentId);
    for (const HistoryAlbumStruct& record : play_history) {
        const auto written = history_index_.find(record.contentId);
        if (written != history_index_.end() && written->second < record.timestamp)
            history_index_.erase(written);
    }
}

void CLocalData::AddToHistoryIndex(const Records& records)
{
    const int thread = nbase::ThreadManager::QueryThreadId();
    if (thread > uthread::UI) {
        nbase::PostTaskToThread(uthread::UI, ToWeakCallback([this, records] { AddToHistoryIndex(records); }));
        return;
    }
    for (const HistoryAlbumStruct& record : records)
        history_index_.emplace(record.contentId, record.timestamp);
}

void CLocalData::OnHistoryCleared(const login::UserInfo* user, bool keep_unsent)
{
    WriteInsertions();
    play_history.clear();
    history_index_.clear();
    // Rows of a viewer who is not signed in have no owner.
    const std::string owner = user && user->userId ? std::to_string(user->userId) : "";
    DeleteHistoryInDB(owner, keep_unsent);
    if (!keep_unsent) // the device's rows were in the list too
        DeleteHistoryInDB(utility::client::GetClientID());
}

void CLocalData::OnHistoryItemsDeleted(const Records& records)
{
    for (const HistoryAlbumStruct& record : records)
        std::erase_if(play_history, HasId(record.contentId));
    WriteInsertions();
    DeleteHistoryInDB(records);
}

// Also before a deletion: a row that was written after it would come back with the next reload.
void CLocalData::WriteInsertions()
{
    const std::lock_guard lock(insertions_mutex_);
    for (const HistoryAlbumStruct& record : std::exchange(insertions_, {}))
        if (InsertHistoryIntoDB(record))
            AddToHistoryIndex({record});
}

bool CLocalData::LoadHistoryFromDB(const std::string& owner, bool only_unsent, Records& records)
{
    const char* failure = only_unsent ? "local history data by state failed, " : "local history data load failed, ";
    return database_->Run("LoadHistoryFromDB", failure, [&](soci::session& session) {
        const std::string rest = std::string("play_history WHERE UID=:UID") + (only_unsent ? " AND STATE=0" : "");
        records = Select<HistoryAlbumStruct>(session, rest, owner);
        return true;
    });
}

bool CLocalData::InsertHistoryIntoDB(const HistoryAlbumStruct& record)
{
    return database_->Run("InsertHistoryIntoDB", "insert local history data failed, ", [&](soci::session& session) {
        // A row that the list did not know is older.
        Insert(session, "INSERT OR REPLACE", "play_history", record);
        return true;
    });
}

bool CLocalData::SaveHistoryIntoDB(const Records& records)
{
    Records saved;
    for (const HistoryAlbumStruct& record : records) {
        const bool is_saved =
            database_->Run("SaveHistoryIntoDB", "save local history data failed, ", [&](soci::session& session) {
                session << "UPDATE play_history SET (" << ColumnNames<HistoryAlbumStruct>() << ")=("
                        << ColumnNames<HistoryAlbumStruct>(":") << ") WHERE UID=:UID AND SEASON_ID=:SEASON_ID",
                    use(record);
                return true;
            });
        if (is_saved)
            saved.push_back(record);
    }
    AddToHistoryIndex(saved);
    return saved.size() == records.size();
}

bool CLocalData::UpdateHistryStateToDB(const std::string& owner, const std::vector<std::string>& content_ids, int state)
{
    const std::string device = utility::client::GetClientID();
    bool all = true;
    for (const std::string& id : content_ids)
        all &=
            database_->Run("UpdateHistryStateToDB", "update local history state failed, ", [&](soci::session& session) {
                session << "UPDATE play_history SET STATE=:STATE WHERE SEASON_ID=:ID AND UID IN (:OWNER,:DEVICE)",
                    use(state), use(id), use(owner), use(device);
                return true;
            });
    return all;
}

bool CLocalData::DeleteHistoryInDB(const std::string& owner, bool keep_unsent)
{
    return database_->Run("DeleteHistoryInDB", "delete local history data failed, ", [&](soci::session& session) {
        session << "DELETE FROM play_history WHERE UID=:UID" << (keep_unsent ? " AND STATE<>0" : ""), use(owner);
        return true;
    });
}

bool CLocalData::DeleteHistoryInDB(const Records& records)
{
    return database_->Run("DeleteHistoryInDB", "delete local history data failed, ", [&](soci::session& session) {
        for (const HistoryAlbumStruct& record : records)
            session << "DELETE FROM play_history WHERE UID=:UID AND SEASON_ID=:SEASON_ID", use(record);
        return true;
    });
}

bool CLocalData::DeleteExpiredDataFromDB()
{
    return database_->Run("DeleteExpiredDataFromDB", "delete local history data failed, ", [&](soci::session& session) {
        const std::uint64_t now = utility::time::GetCurrentTimestampInMS();
        session << "DELETE FROM play_history WHERE LOCAL_TIMESTAMP < " << now - std::min(now, kKeptHistory);
        return true;
    });
}

// ---- Downloads

int CLocalData::InsertDownloadTask(const channel::DownloadTask& task)
{
    return database_->Run("InsertDownloadTask", "insert download task failed, ", [&](soci::session& session) {
        Insert(session, "INSERT", "download", task, kNow);
        return 1;
    });
}

int CLocalData::ChangeDownloadTask(const char* operation, const channel::DownloadTask& task, const std::string& columns)
{
    const std::string failure = "update download task failed, id=" + task.episodeId + " title=" + task.title + " ";
    return database_->Run(operation, failure, [&](soci::session& session) {
        session << "UPDATE download SET " << columns
                << " WHERE UID=:UID AND EPISODE_ID=:EPISODE_ID AND QUALITY=:QUALITY",
            use(task);
        return 1;
    });
}

namespace {

constexpr char kState[] = "STATE=:STATE";
const std::string kProgress =
    "STATE=:STATE, FILESIZE=:FILESIZE, DOWNLOADED_SIZE=:DOWNLOADED_SIZE, SRC_URL=:SRC_URL, DOWNLOAD_URL=:DOWNLOAD_URL, "
    "ETAG=:ETAG";

} // namespace

int CLocalData::StartDownloadTask(const channel::DownloadTask& task)
{
    return ChangeDownloadTask("StartDownloadTask", task, kProgress + ", LOCAL_PATH=:LOCAL_PATH");
}

int CLocalData::UpdateDownloadTask(const channel::DownloadTask& task)
{
    return ChangeDownloadTask("UpdateDownloadTask", task, kProgress);
}

int CLocalData::ResetDownloadTask(const channel::DownloadTask& task)
{
    return ChangeDownloadTask("ResetDownloadTask", task,
                              kProgress + ", LOCAL_PATH=:LOCAL_PATH, EXTRA_DATA=:EXTRA_DATA");
}

int CLocalData::UpdateDownloadTaskState(const channel::DownloadTask& task)
{
    return ChangeDownloadTask("UpdateDownloadTaskState", task, kState);
}

int CLocalData::DeleteDownloadTask(const channel::DownloadTask& task)
{
    return database_->Run(
        "DeleteDownloadTask", "delete download task failed, " + task.episodeId + " ", [&](soci::session& session) {
            session << "DELETE FROM download WHERE UID=:UID AND SEASON_ID=:SEASON_ID AND EPISODE_ID=:EPISODE_ID AND "
                       "QUALITY=:QUALITY",
                use(task);
            return 1;
        });
}

int CLocalData::LoadTasks(const char* operation, const std::string& condition, const std::string& user_id,
                          std::vector<channel::DownloadTask>& tasks)
{
    const std::string failure = "load download task by state failed, uid=" + user_id + " " + condition + " ";
    return database_->Run(operation, failure, [&](soci::session& session) {
        tasks = Select<channel::DownloadTask>(
            session, "download WHERE UID=:UID AND " + condition + " ORDER BY TIMESTAMP, rowid", user_id);
        return 1;
    });
}

int CLocalData::LoadDownloadTasks(const std::string& user_id, int state, std::vector<channel::DownloadTask>& tasks)
{
    return LoadTasks("LoadDownloadTasks", "STATE=" + std::to_string(state), user_id, tasks);
}

int CLocalData::LoadDownloadTasksNotState(const std::string& user_id, std::vector<channel::DownloadTask>& tasks)
{
    return LoadTasks("LoadDownloadTasksNotState", "STATE<>6", user_id, tasks);
}

int CLocalData::LoadDownloadTasksOfFile(const std::string& path, std::vector<channel::DownloadTask>& tasks)
{
    return database_->Run("LoadDownloadTasksOfFile", "load download task failed, ", [&](soci::session& session) {
        tasks = Select<channel::DownloadTask>(session, "download WHERE LOCAL_PATH=:LOCAL_PATH", path);
        return 1;
    });
}

int CLocalData::CleanTasks(const char* operation, const std::string& user_id, const char* condition)
{
    const std::string failure = "clean download tasks failed, " + user_id + " " + condition + " ";
    return database_->Run(operation, failure, [&](soci::session& session) {
        session << "DELETE FROM download WHERE UID=:UID AND " << condition, use(user_id);
        return 1;
    });
}

int CLocalData::CleanDownloadTasks(const std::string& user_id)
{
    return CleanTasks("CleanDownloadTasks", user_id, "STATE=6");
}

int CLocalData::CleanDownloadTasksNotState(const std::string& user_id)
{
    return CleanTasks("CleanDownloadTasksNotState", user_id, "STATE<>6");
}

// ---- Search keywords. Each is stored as the numbers of its UTF-16 units.

bool CLocalData::AddSearchHistory(const std::wstring& keyword)
{
    if (std::erase(search_history_, keyword) == 0)
        SaveSearchHistory();
    search_history_.insert(search_history_.begin(), keyword);
    search_history_.resize(std::min(search_history_.size(), kKeptKeywords));
    return true;
}

bool CLocalData::SaveSearchHistory()
{
    if (search_history_.empty())
        return true;
    boost::json::array keywords;
    for (const std::wstring& keyword : search_history_) {
        boost::json::array units;
        for (const std::uint32_t point : keyword) {
            if (point > 0xFFFF) {
                units.push_back(0xD7C0 + (point >> 10));
                units.push_back(0xDC00 + (point & 0x3FF));
            } else {
                units.push_back(point);
            }
        }
        keywords.push_back(std::move(units));
    }
    if (FileSystem::save_local_string_file(SearchHistoryFile(), boost::json::serialize(keywords)))
        return true;
    LOG(ERROR) << "CLocalData::SaveSearchHistory local search history data saved failed.";
    return false;
}

int CLocalData::ClearSearchHistory()
{
    search_history_.clear();
    std::error_code ignored;
    return std::filesystem::remove(utility::string::ws2s(SearchHistoryFile()), ignored);
}

std::vector<std::wstring> CLocalData::LoadSearchHisotry()
try {
    std::string text;
    boost::json::error_code error;
    if (!FileSystem::load_local_string_file(SearchHistoryFile(), text))
        return {};
    const boost::json::value stored = boost::json::parse(text, error);
    if (error)
        return {};
    std::vector<std::wstring> keywords;
    for (const auto& units : boost::json::value_to<std::vector<std::vector<std::uint16_t>>>(stored)) {
        std::wstring& keyword = keywords.emplace_back();
        for (const std::uint16_t unit : units) {
            const bool is_second = (unit & 0xFC00) == 0xDC00;
            if (is_second && !keyword.empty() && (keyword.back() & ~0x3FF) == 0xD800)
                keyword.back() = 0x10000 + ((keyword.back() & 0x3FF) << 10) + (unit & 0x3FF);
            else
                keyword += static_cast<wchar_t>(unit);
        }
    }
    return keywords;
} catch (const std::exception& error) {
    LOG(ERROR) << "CLocalData::LoadSearchHisotry local history data load failed, " << error.what();
    return {};
}
