/*
 * Talks to the membership service for the signed-in viewer. RequestStock sends two questions at
 * once and joins their answers in a shared StockRequest; if the viewer has changed meanwhile, it
 * starts over. AwaitTime keeps refreshing the viewer on a timer until the account differs or the
 * questions run out.
 */
#include "ZQClient/frame/vip/VipService.h"

#include <glog/logging.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/net/NetManager.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"

using namespace std::chrono_literals;

namespace vip {

namespace {

// The pause before the next look is the question's number times this: 2 s, 4 s, up to 120 s for
// the 60th, together 3660 s.
constexpr auto kLongerEachTime = 2s;
constexpr int kMostQuestions = 60;

struct StockRequest {
    Stock stock;
    int awaited = 2;
    std::function<void(Stock)> on_answer;

    template <class List>
    void Take(const std::string& answer, std::optional<List> read, List& to, const char* what)
    {
        // A readable list is kept. A refusal that is not about the token leaves the list empty but
        // does not fail the stock. Anything else sets why_not.
        if (read) {
            to = std::move(*read);
        } else if (data::WorthOf(answer) != data::Worth::Refused || login::check_token::IsTokenInvalid(answer)) {
            LOG(ERROR) << "vip::RequestStock " << what << " list info return empty.";
            stock.why_not = data::WhyNot(answer);
        }
        // on_answer is emptied as it is called, so it runs once. If the first answer fails, the
        // caller hears at once, and the second finds no on_answer and ends here.
        if (on_answer && (--awaited == 0 || stock.why_not))
            std::exchange(on_answer, {})(std::exchange(stock, {}));
    }
};

} // namespace

std::uint64_t GetServiceTime()
{
    return CNetManager::GetInstance().GetHttpClient().GetServerTime();
}

std::chrono::milliseconds GetAddedTime(const ViewerChange& change)
{
    // Time is counted from now if the old membership had already run out: with an old end of 1000,
    // a clock of 5000 and a new end of 9000, 4000 was added, not 8000.
    const std::int64_t ended = std::max(change.before.userVipInfo.expireTime, std::int64_t(GetServiceTime()));
    const std::int64_t added = change.IsOtherViewer() ? 0 : change.now.userVipInfo.expireTime - ended;
    return std::chrono::milliseconds(std::max<std::int64_t>(added, 0));
}

void AwaitTime(int question)
{
    // Shared by all calls, so a new call cancels the pending question and there is one chain at a
    // time.
    static nbase::WeakCallbackFlag next_question;
    next_question.Cancel();
    RefreshViewer();
    const auto ask_again = [question, before = GetViewer()] {
        const login::UserInfo viewer = GetViewer();
        if (viewer.userId == before.userId && viewer.userVipInfo == before.userVipInfo && question < kMostQuestions)
            AwaitTime(question + 1);
    };
    nbase::PostDelayedTaskToThread(uthread::UI, next_question.ToWeakCallback(ask_again), question * kLongerEachTime);
}

void RequestStock(std::function<void(Stock)> on_answer)
{
    const auto request = std::make_shared<StockRequest>();
    // The new request remembers the new viewer, so this repeats until asker and viewer agree.
    request->on_answer = [asked_by = GetViewer().userId, on_answer = std::move(on_answer)](Stock stock) {
        if (asked_by == GetViewer().userId)
            on_answer(std::move(stock));
        else // prices can be personal
            RequestStock(on_answer);
    };
    CDataCenter::GetInstance().RequestVipGoodsList(GetViewerToken(), [request](const std::string& answer) {
        request->Take(answer, pay::vip_pay_parser::ParseVipGoods(answer), request->stock.page, "vip goods");
    });
    CDataCenter::GetInstance().RequestPayChannelList(GetViewerToken(), [request](const std::string& answer) {
        request->Take(answer, pay::vip_pay_parser::ParsePayChannels(answer), request->stock.channels,
                      "vip good payments");
    });
}

void AcknowledgeOffers(const std::vector<SeenOffer>& offers)
{
    if (offers.empty())
        return;
    pay::PreferentialAckRequest request;
    for (const SeenOffer& offer : offers)
        request.list.push_back({.endTime = offer.end,
                                .marketVipGoodsId = offer.goods_id,
                                .preferentialId = offer.offer_id,
                                .userId = GetViewer().userId});
    CDataCenter::GetInstance().RequestPreferentialLogAck(GetViewerToken(), request, {});
}

} // namespace vip
