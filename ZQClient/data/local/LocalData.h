#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "ZQClient/data/channel/DownloadTask.h"
#include "ZQClient/data/local/WatchHistory.h"
#include "ZQClient/data/login/SavedUserInfo.h"
#include "ZQClient/data/pay/Order.h"
#include "platform/nbase/WeakCallback.h"

class Database;

// What the client remembers on this computer: who signed in, what was watched, downloaded and ordered (all in
// zqclient.db) and what was searched for (in a file for each viewer).
//
// UI thread, but for the operations that say otherwise. Whatever goes wrong is logged and answered with false, 0 or
// nothing. Where the file can't be used at all, a database in memory takes its place until the client ends.
class CLocalData : public nbase::SupportWeakCallback {
public:
    static CLocalData& GetInstance();

    // The watch history follows signing in and out and deletions from now on. Always true.
    bool Init();
    WatchHistory& GetWatchHistory() { return *watch_history_; }

    // ---- Users. The one saved last is who is signed in at the next start.
    bool LoadUser(login::SavedUserInfo& user);
    bool LoadUser(std::uint64_t user_id, login::SavedUserInfo& user);
    bool LoadQuickLoginUser(login::SavedUserInfo& user); // the last one who was signed in
    bool SaveUser(const login::SavedUserInfo& user);
    bool ResetUserToken(std::uint64_t user_id, const std::string& token); // a new one counts as a save
    // Both are true, and change nothing, for an unknown user.
    bool QueryUserInfo(std::uint64_t user_id, login::VipRechargeContinueInfo& recharge,
                       login::VipLocalDiscountInfoStruct& discount);
    bool UpdateUserVipLocalDiscountInfo(std::uint64_t user_id, const login::VipLocalDiscountInfoStruct& discount);

    // ---- Downloads, by user, episode and quality. 1 on success.
    int InsertDownloadTask(const channel::DownloadTask& task); // 0 when there is one
    int StartDownloadTask(const channel::DownloadTask& task);  // writes state, sizes, addresses, tag and path
    int UpdateDownloadTask(const channel::DownloadTask& task); // the same without the path
    int ResetDownloadTask(const channel::DownloadTask& task);  // all of these and the extra data
    int UpdateDownloadTaskState(const channel::DownloadTask& task);
    int DeleteDownloadTask(const channel::DownloadTask& task); // where its state is still the same
    // Oldest first.
    int LoadDownloadTasks(const std::string& user_id, int state, std::vector<channel::DownloadTask>& tasks);
    int LoadDownloadTasksNotState(const std::string& user_id, std::vector<channel::DownloadTask>& tasks); // unfinished
    int LoadDownloadTasksOfFile(const std::string& path, std::vector<channel::DownloadTask>& tasks); // of all users
    int CleanDownloadTasks(const std::string& user_id);                                              // finished
    int CleanDownloadTasksNotState(const std::string& user_id);                                      // unfinished

    // ---- Orders that are not decided, oldest first
    std::vector<pay::Order> LoadOrders();
    bool SaveOrder(const pay::Order& order); // also over what it was
    bool DeleteOrder(const std::string& order_sn);

    // ---- Search keywords of who is here now, newest first
    std::vector<std::wstring> GetSearchHistory() { return SearchHistory(); }
    void AddSearchHistory(const std::wstring& keyword);
    void ClearSearchHistory();

    explicit CLocalData(const std::wstring& file); // for tests; the client has one instance
    ~CLocalData() override;

private:
    bool LoadFirstUser(const char* operation, const std::string& rest, login::SavedUserInfo& user);

    int ChangeDownloadTask(const char* operation, const channel::DownloadTask& task, const std::string& columns);
    int CleanTasks(const char* operation, const std::string& user_id, const char* which);
    int LoadTasks(const char* operation, const std::string& rest, const std::string& user_id,
                  std::vector<channel::DownloadTask>& tasks);

    std::vector<std::wstring>& SearchHistory();
    void SaveSearchHistory();
    static std::vector<std::wstring> LoadSearchHisotry();

    std::unique_ptr<Database> database_;
    std::unique_ptr<WatchHistory> watch_history_;
    std::map<std::string, std::vector<std::wstring>> search_history_; // by viewer
};
