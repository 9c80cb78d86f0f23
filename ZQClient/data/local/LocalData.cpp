#include "ZQClient/data/local/LocalData.h"

#include <algorithm>
#include <map>

#include <boost/json.hpp>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/local/Rows.h"
#include "utility/FileSystem.h"
#include "utility/FileWriter.h"
#include "utility/String.h"

using soci::use;
using utility::fs::FileSystem;
using utility::fs::FileWriter;

namespace {

constexpr std::size_t kKeptKeywords = 10;

// Two saves within one second are told apart by their order, and a clock that was set back does not bring an earlier
// user back.
constexpr char kNewest[] = "MAX(DATETIME('now','localtime'),IFNULL((SELECT MAX(TIMESTAMP) FROM user_info),''))";
constexpr char kNow[] = "DATETIME('now','localtime')";

std::wstring SearchHistoryFile()
{
    const std::wstring viewer = utility::string::s2ws(GetOwner());
    return FileSystem::get_history_cache_dir() + L"search_history" + (viewer.empty() ? L"" : L"_" + viewer) + L".dat";
}

} // namespace

CLocalData& CLocalData::GetInstance()
{
    static CLocalData& data = *new CLocalData(FileSystem::get_appdata_dir() + L"zqclient.db");
    return data;
}

CLocalData::CLocalData(const std::wstring& file)
    : database_(std::make_unique<Database>(file)), watch_history_(std::make_unique<WatchHistory>(*database_))
{
}

CLocalData::~CLocalData() = default;

bool CLocalData::Init()
{
    WatchHistory& history = *watch_history_;
    WhenViewerChanges(*this, [&] { history.FollowViewer(); });
    WhenAnnounced(*this, EVENT_ID_LOGOUT, [&](void* value) {
        if (const auto* user = static_cast<const login::UserInfo*>(value))
            history.OnSignedOut(std::to_string(user->userId));
    });
    WhenAnnounced(*this, EVENT_ID_HISTORY_CLEARED, [&] { history.Delete([](const auto&) { return true; }); });
    WhenAnnounced(*this, EVENT_ID_HISTORY_ITEM_DELETED, [&](void* value) {
        if (const auto* deleted = static_cast<const WatchHistory::Records*>(value))
            history.Delete([&](const auto& record) {
                return std::ranges::count(*deleted, record.contentId, &channel::HistoryAlbumStruct::contentId) > 0;
            });
    });
    return true;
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
        const std::string time = token.empty() ? "TIMESTAMP" : kNewest; // who has signed out is not here again
        session << "UPDATE user_info SET TOKEN=:TOKEN, TIMESTAMP=" << time << " WHERE UID=:UID", use(token), use(id);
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
                       "QUALITY=:QUALITY AND STATE=:STATE",
                use(task);
            return 1;
        });
}

namespace {

// A series is called, and looks, as when the viewer last asked for one of its episodes.
void NameAsNewest(std::vector<channel::DownloadTask>& tasks, const std::vector<channel::DownloadTask>& all_oldest_first)
{
    std::map<std::string, const channel::DownloadTask*> newest;
    for (const channel::DownloadTask& task : all_oldest_first)
        newest[task.seasonId] = &task;
    for (channel::DownloadTask& task : tasks) {
        task.title = newest.at(task.seasonId)->title;
        task.cover = newest.at(task.seasonId)->cover;
    }
}

} // namespace

int CLocalData::LoadTasks(const char* operation, const std::string& condition, const std::string& user_id,
                          std::vector<channel::DownloadTask>& tasks)
{
    const std::string failure = "load download task by state failed, uid=" + user_id + " " + condition + " ";
    return database_->Run(operation, failure, [&](soci::session& session) {
        const auto select = [&](const std::string& which) {
            return Select<channel::DownloadTask>(
                session, "download WHERE UID=:UID" + which + " ORDER BY TIMESTAMP, rowid", user_id);
        };
        tasks = select(" AND " + condition);
        NameAsNewest(tasks, select(""));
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

// ---- Orders

std::vector<pay::Order> CLocalData::LoadOrders()
{
    return database_->Run("LoadOrders", "load orders failed, ", [](soci::session& session) {
        return Select<pay::Order>(session, "vip_order ORDER BY MADE");
    });
}

bool CLocalData::SaveOrder(const pay::Order& order)
{
    const bool is_saved = database_->Run("SaveOrder", "save order failed, ", [&](soci::session& session) {
        Insert(session, "INSERT OR REPLACE", "vip_order", order);
        return true;
    });
    database_->Secure(); // on the disk before it can be paid
    return is_saved;
}

bool CLocalData::DeleteOrder(const std::string& order_sn)
{
    return database_->Run("DeleteOrder", "delete order failed, ", [&](soci::session& session) {
        session << "DELETE FROM vip_order WHERE ORDER_SN=:ORDER_SN", use(order_sn);
        return true;
    });
}

// ---- Search keywords. Each is stored as the numbers of its UTF-16 units.

std::vector<std::wstring>& CLocalData::SearchHistory()
{
    const auto [found, is_new] = search_history_.try_emplace(GetOwner());
    if (is_new)
        found->second = LoadSearchHisotry();
    return found->second;
}

void CLocalData::AddSearchHistory(const std::wstring& keyword)
{
    std::vector<std::wstring>& keywords = SearchHistory();
    std::erase(keywords, keyword);
    keywords.insert(keywords.begin(), keyword);
    keywords.resize(std::min(keywords.size(), kKeptKeywords));
    SaveSearchHistory();
}

void CLocalData::SaveSearchHistory()
{
    boost::json::array keywords;
    for (const std::wstring& keyword : SearchHistory()) {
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
    FileWriter::GetInstance().Write(SearchHistoryFile(), boost::json::serialize(keywords));
}

void CLocalData::ClearSearchHistory()
{
    search_history_.clear();
    FileWriter::GetInstance().Remove(SearchHistoryFile());
}

std::vector<std::wstring> CLocalData::LoadSearchHisotry()
try {
    std::string text;
    boost::json::error_code error;
    if (!FileWriter::GetInstance().Read(SearchHistoryFile(), text))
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
