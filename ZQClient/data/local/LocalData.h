#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "ZQClient/data/channel/DownloadTask.h"
#include "ZQClient/data/channel/HistoryStruct.h"
#include "ZQClient/data/login/SavedUserInfo.h"
#include "platform/nbase/WeakCallback.h"

class Database;

// What the client remembers on this computer: who signed in, what was watched, what was downloaded (all in
// zqclient.db) and what was searched for (in a file of its own).
//
// UI thread, but for the operations that say otherwise. Whatever goes wrong is logged and answered with false, 0 or
// nothing. Where the file can't be used at all, a database in memory takes its place until the client ends.
class CLocalData : public nbase::SupportWeakCallback {
public:
    static CLocalData& GetInstance();

    // Follows signing in and out and deletions from now on, and removes what is older than sixty days. Always true.
    bool Init();

    // ---- Users. The one saved last is who is signed in at the next start.
    bool LoadUser(login::SavedUserInfo& user);
    bool LoadUser(std::uint64_t user_id, login::SavedUserInfo& user);
    bool LoadQuickLoginUser(login::SavedUserInfo& user); // the last one who was signed in
    bool SaveUser(const login::SavedUserInfo& user);
    bool ResetUserToken(std::uint64_t user_id, const std::string& token); // counts as a save
    // Both are true, and change nothing, for an unknown user.
    bool QueryUserInfo(std::uint64_t user_id, login::VipRechargeContinueInfo& recharge,
                       login::VipLocalDiscountInfoStruct& discount);
    bool UpdateUserVipLocalDiscountInfo(std::uint64_t user_id, const login::VipLocalDiscountInfoStruct& discount);

    // ---- Watch history
    // Of the signed-in user and of this device, the newest insertion first. Windows read it and put merged lists in its
    // place; SavePlayHistoryAsync then writes what has changed.
    std::vector<channel::HistoryAlbumStruct> play_history;

    // Both read the table and lay over its rows what the list has that is not written yet.
    const std::vector<channel::HistoryAlbumStruct>& LoadPlayHistory();              // reads the list anew
    bool LoadPlayHistoryByState(std::vector<channel::HistoryAlbumStruct>& records); // what waits for its upload
    bool InsertPlayHistoryAsync(const channel::HistoryAlbumStruct& record);
    bool SavePlayHistoryAsync(bool now); // now: before it returns, because the client ends
    bool UpdatePlayHistoryStateAsync(const std::vector<std::string>& content_ids, int state);
    // After a merge: the list as it was before, and what the service's records took the place of.
    void SyncLocalHistoryIndex(const std::vector<channel::HistoryAlbumStruct>& before,
                               const std::vector<channel::HistoryAlbumStruct>& replaced);
    // Of one owner: a user id in decimal, or empty for what was watched signed out. Any thread.
    bool DeleteHistoryInDB(const std::string& owner, bool keep_unsent = false);

    // ---- Downloads, by user, episode and quality. 1 on success.
    int InsertDownloadTask(const channel::DownloadTask& task); // 0 when there is one
    int StartDownloadTask(const channel::DownloadTask& task);  // writes state, sizes, addresses, tag and path
    int UpdateDownloadTask(const channel::DownloadTask& task); // the same without the path
    int ResetDownloadTask(const channel::DownloadTask& task);  // all of these and the extra data
    int UpdateDownloadTaskState(const channel::DownloadTask& task);
    int DeleteDownloadTask(const channel::DownloadTask& task);
    // Oldest first.
    int LoadDownloadTasks(const std::string& user_id, int state, std::vector<channel::DownloadTask>& tasks);
    int LoadDownloadTasksNotState(const std::string& user_id, std::vector<channel::DownloadTask>& tasks); // unfinished
    int LoadDownloadTasksOfFile(const std::string& path, std::vector<channel::DownloadTask>& tasks); // of all users
    int CleanDownloadTasks(const std::string& user_id);                                              // finished
    int CleanDownloadTasksNotState(const std::string& user_id);                                      // unfinished

    // ---- Search keywords, newest first
    std::vector<std::wstring> GetSearchHistory() const { return search_history_; }
    bool AddSearchHistory(const std::wstring& keyword);
    bool SaveSearchHistory();
    int ClearSearchHistory();

    explicit CLocalData(const std::wstring& file); // for tests; the client has one instance
    ~CLocalData() override;

private:
    using Records = std::vector<channel::HistoryAlbumStruct>;

    bool LoadFirstUser(const char* operation, const std::string& rest, login::SavedUserInfo& user);

    Records UnwrittenHistory(const std::string& owner) const;
    bool LoadHistoryFromDB(const std::string& owner, bool only_unsent, Records& records);
    bool InsertHistoryIntoDB(const channel::HistoryAlbumStruct& record);
    bool SaveHistoryIntoDB(const Records& records);
    bool UpdateHistryStateToDB(const std::string& owner, const std::vector<std::string>& content_ids, int state);
    bool DeleteHistoryInDB(const Records& records);
    bool DeleteExpiredDataFromDB();
    void AddToHistoryIndex(const Records& records); // any thread
    void OnHistoryCleared(const login::UserInfo* user, bool keep_unsent);
    void OnHistoryItemsDeleted(const Records& records);
    void WriteInsertions(); // any thread
    void PostToDB(int milliseconds, std::function<void()> task);

    int ChangeDownloadTask(const char* operation, const channel::DownloadTask& task, const std::string& columns);
    int CleanTasks(const char* operation, const std::string& user_id, const char* which);
    int LoadTasks(const char* operation, const std::string& rest, const std::string& user_id,
                  std::vector<channel::DownloadTask>& tasks);

    static std::vector<std::wstring> LoadSearchHisotry();

    std::unique_ptr<Database> database_;
    std::unordered_map<std::string, std::uint64_t> history_index_; // the timestamp that each album was written with
    std::mutex insertions_mutex_;
    Records insertions_; // on their way to the database
    std::vector<std::wstring> search_history_;
};
