#include "ZQClient/data/local/HistorySync.h"

#include <glog/logging.h>

#include <algorithm>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/local/LocalData.h"
#include "utility/Time.h"

using channel::HistoryAlbumStruct;
using namespace channel::historyparser;

namespace history {

namespace {

// What was asked for before a deletion, or is uploaded during one, would bring the deleted back.
int deletions_begun = 0;
int deletions_running = 0;

constexpr std::uint64_t kFresh = 60'000; // milliseconds
constexpr std::uint64_t kPatience = 10'000;
std::uint64_t due_at = 0; // of utility::time::GetTickCountInMS

WatchHistory& Local()
{
    return CLocalData::GetInstance().GetWatchHistory();
}

// True when the service knew something new.
bool Merge(Records from_service)
{
    const std::string owner = std::to_string(GetViewer().userId);
    for (HistoryAlbumStruct& record : from_service)
        record.uid = owner;
    RemoveIncompleteHistory(from_service);

    return Local().Replace(MergeLocalHistory(from_service, Local().GetAll()));
}

void OnUploadHistoryResponse(const std::string& answer, const Records& sent)
{
    constexpr const char* failed = "upload history failed: ";
    const data::AnswerRules rules{.parser = "history::OnUploadHistoryResponse",
                                  .not_json = failed,
                                  .wrong_code = failed,
                                  .exception = failed,
                                  .needs_message = false};
    if (!data::Judge(rules, answer).good)
        return;

    // What was watched on meanwhile waits for the next upload.
    for (const HistoryAlbumStruct& row : sent) {
        const HistoryAlbumStruct* now = Local().Find(row.contentId);
        if (!now || now->timestamp > row.timestamp)
            continue;
        HistoryAlbumStruct uploaded = *now;
        uploaded.state = channel::HISTORY_STATE_UPLOADED;
        Local().Put(uploaded);
    }
}

// The answer to a deletion on the service.
CDataCenter::AnswerCallback ThenHere(std::function<void()> delete_here, Done done)
{
    ++deletions_begun;
    ++deletions_running;
    return [=, token = GetViewerToken()](const std::string& answer) {
        --deletions_running;
        const bool ok = !answer.empty() && ParseHistoryDeleteResponse(answer);
        if (ok && token == GetViewerToken())
            delete_here();
        done(ok ? nullptr : data::WhyNot(answer));
    };
}

} // namespace

Records Newest(std::size_t most)
{
    Records records = Local().GetAll();
    RemoveIncompleteHistory(records);
    records.resize(std::min(records.size(), most));
    for (HistoryAlbumStruct& record : records)
        record.state = {}; // an upload does not show
    return records;
}

void Sync(std::function<void(const std::string& answer)> done)
{
    const std::string token = GetViewerToken();
    due_at = utility::time::GetTickCountInMS() + kPatience;
    CDataCenter::GetInstance().RequestPlayHistoryFindLimit(
        token, [token, done, deletions = deletions_begun - deletions_running](const std::string& answer) {
            if (answer.empty()) {
                LOG(ERROR) << "history::OnHistoryResponse get history data empty.";
            } else if (!token.empty() && token == GetViewerToken() && deletions == deletions_begun) {
                bool is_news = false;
                if (auto records = ParseHistoryData(answer)) {
                    is_news = Merge(std::move(*records));
                    Local().TakeAlong();
                    due_at = utility::time::GetTickCountInMS() + kFresh;
                }
                if (Upload() || is_news)
                    CEventBus::Instance().NotifyNumber(EVENT_ID_HISTORY_RENEWED, 0);
            }
            done(answer);
        });
}

bool IsSyncDue()
{
    return IsViewerSignedIn() && utility::time::GetTickCountInMS() >= due_at;
}

bool Upload()
{
    const std::string token = GetViewerToken();
    Records rows;
    std::ranges::copy_if(Local().GetAll(), std::back_inserter(rows),
                         [](const auto& row) { return row.state == channel::HISTORY_STATE_LOCAL; });
    if (token.empty() || deletions_running > 0 || rows.empty())
        return false;
    CDataCenter::GetInstance().UploadPlayHistoryBatch(token, rows,
                                                      [token, rows](const std::string& answer, const auto&) {
                                                          if (token == GetViewerToken())
                                                              OnUploadHistoryResponse(answer, rows);
                                                      });
    return true;
}

void Delete(const HistoryAlbumStruct& record, Done done)
{
    const auto delete_here = [record] {
        Records deleted{record};
        CEventBus::Instance().Notify(EVENT_ID_HISTORY_ITEM_DELETED, &deleted);
    };
    if (GetOwner().empty())
        return delete_here(), done(nullptr);
    CDataCenter::GetInstance().RequestPlayHistoryDelBatch(GetViewerToken(), {{record.contentId, record.category}},
                                                          ThenHere(delete_here, std::move(done)));
}

void Clear(Done done)
{
    const auto delete_here = [] {
        login::UserInfo user = GetViewer();
        CEventBus::Instance().Notify(EVENT_ID_HISTORY_CLEARED, &user);
    };
    if (GetOwner().empty())
        return delete_here(), done(nullptr);
    CDataCenter::GetInstance().RequestPlayHistoryDelBatchAll(GetViewerToken(), ThenHere(delete_here, std::move(done)));
}

} // namespace history
