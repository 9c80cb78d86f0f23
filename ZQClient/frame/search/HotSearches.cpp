/*
 * Fetches the four lists of hot searches, keeps the latest good answer for each and announces
 * every one that is stored. A request sends out one call per code and plans the next round; the
 * answers come separately, each carrying the index that ties it to its code and its place in
 * lists_. Readers get a reference into lists_, whose content the next good answer replaces.
 */
#include "ZQClient/frame/search/HotSearches.h"

#include <glog/logging.h>

#include <algorithm>
#include <chrono>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/cards/SearchActions.h"
#include "platform/nbase/WorkerThreads.h"

using namespace std::chrono_literals;

namespace {

constexpr auto kBetweenLists = 1h;

// Reads the rank, so it must have been set before.
void ReportExposure(const search::HotSearchItem& item)
{
    PingbackContentExposureEvent event;
    event.contentName = item.title;
    event.contentId = item.id;
    event.contentType = pingback::CategoryName(item.category);
    event.exposurePage = kSearchPageName;
    event.exposureSection = kHotSearchSection;
    event.exposureLocation = std::to_string(item.rank);
    pingback::SendContentExposure(event);
}

} // namespace

void CHotSearches::RequestHotSearchLists()
{
    for (std::size_t index = 0; index < kCodes.size(); ++index) {
        const auto answer =
            ToWeakCallback([this, index](const std::string& text) { OnHotSearchListResponse(index, text); });
        // The list over all kinds has an empty code and a request of its own.
        if (index == 0)
            CDataCenter::GetInstance().RequestHotSearch(GetViewerToken(), answer);
        else
            CDataCenter::GetInstance().RequestHotSearchClassify(GetViewerToken(), kCodes[index], answer);
    }
    // A call from outside may come while a round is already planned. Without this, each such call
    // would start one more hourly chain.
    next_request_.Cancel();
    nbase::PostDelayedTaskToThread(uthread::UI, next_request_.ToWeakCallback([this] { RequestHotSearchLists(); }),
                                   kBetweenLists);
}

const CHotSearches::List& CHotSearches::Get(const std::string& code) const
{
    static const List nothing;
    // "MOVIE" is found at 2 and gives lists_[2]; without an argument the code is empty and gives
    // lists_[0].
    const auto found = std::ranges::find(kCodes, code);
    return found == kCodes.end() ? nothing : lists_[static_cast<std::size_t>(found - kCodes.begin())];
}

void CHotSearches::OnHotSearchListResponse(std::size_t index, const std::string& answer)
{
    auto answered = search::search_parser::ParseHotSearchList(answer);
    if (!answered) {
        LOG(ERROR) << "CHotSearches::OnHotSearchListResponse no answer for the list '" << kCodes[index] << "'.";
        return;
    }
    List& list = lists_[index];
    list = std::move(*answered);
    // Removed before the ranks are given, so these have no gaps: of three entries where the second
    // has no id, the others become 1 and 2.
    std::erase_if(list, [](const search::HotSearchItem& item) { return item.id.empty(); });
    LOG_IF(ERROR, list.empty()) << "CHotSearches::OnHotSearchListResponse the list '" << kCodes[index] << "' is empty.";
    for (int rank = 0; search::HotSearchItem & item : list) {
        item.rank = ++rank;
        ReportExposure(item);
    }
    // Comes last, as listeners read the list from within it. An answer that could be read but
    // holds no entries is announced too.
    CEventBus::Instance().Notify(EVENT_ID_HOT_SEARCH_LOADED);
}
