#include "ZQClient/frame/vip/OpenOrders.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/frame/vip/VipService.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"

using namespace std::chrono_literals;
using pay::Order;
using std::chrono::milliseconds;

namespace {

constexpr milliseconds kPayable = 1h;
constexpr milliseconds kForgotten = 24h;     // when the service can't tell: it holds up whoever wants to pay
constexpr milliseconds kFirstQuestion = 15s; // nobody pays faster
constexpr milliseconds kBetweenOrderQuestions = 5s;

milliseconds AgeOf(const Order& order)
{
    return milliseconds(static_cast<std::int64_t>(vip::GetServiceTime()) - order.made);
}

// The membership ends at another time than when the order was made. That may even be earlier: the operator can take
// days away.
bool HasNewTime(const login::UserInfo& viewer, const Order& order)
{
    const std::int64_t end = viewer.userVipInfo.expireTime;
    return viewer.userId == order.userId && end != order.expireTime && end > std::int64_t(vip::GetServiceTime());
}

// What was paid for came and ended while the client did not run: that is no news.
bool IsTimeOver(const login::UserInfo& viewer, const Order& order)
{
    return viewer.userVipInfo.HasExpired() && viewer.userVipInfo.expireTime != order.expireTime;
}

} // namespace

COpenOrders& COpenOrders::GetInstance()
{
    static COpenOrders& orders = *new COpenOrders;
    return orders;
}

COpenOrders::COpenOrders() : orders_(CLocalData::GetInstance().LoadOrders())
{
    // Not for another picture, whose address may be a new one in each answer: that would ask without end.
    WhenViewerChanges(*this, [this](const ViewerChange& change) {
        if (change.IsOtherViewer() || change.before.userVipInfo != change.now.userVipInfo)
            Ask([](Word) {});
    });
}

void COpenOrders::Add(const std::string& order_sn)
{
    const login::UserInfo viewer = GetViewer();
    orders_.push_back({.orderSn = order_sn,
                       .userId = viewer.userId,
                       .made = static_cast<std::int64_t>(vip::GetServiceTime()),
                       .expireTime = viewer.userVipInfo.expireTime});
    CLocalData::GetInstance().SaveOrder(orders_.back());
    AskLater();
}

void COpenOrders::DropDecided()
{
    std::erase_if(orders_, [this, viewer = GetViewer()](const Order& order) {
        const bool has_come = order.is_paid && HasNewTime(viewer, order);
        if (has_come)
            paid_until_ = viewer.userVipInfo.expireTime;
        const bool is_decided = has_come || (order.is_paid && AgeOf(order) > kPayable);
        if (is_decided)
            CLocalData::GetInstance().DeleteOrder(order.orderSn);
        return is_decided;
    });
}

std::vector<Order> COpenOrders::GetViewersOwn() const
{
    std::vector<Order> own = orders_;
    std::erase_if(own, [viewer = GetViewer().userId](const Order& order) { return order.userId != viewer; });
    return own;
}

bool COpenOrders::IsTimeOnItsWay() const
{
    return std::ranges::any_of(GetViewersOwn(), [viewer = GetViewer()](const Order& order) {
        return order.is_paid && !HasNewTime(viewer, order);
    });
}

void COpenOrders::Ask(std::function<void(Word word)> on_word)
{
    DropDecided();
    const std::vector<Order> own = GetViewersOwn();
    if (own.empty())
        return on_word(NotPaid);
    if (IsTimeOnItsWay()) {
        vip::AwaitTime();
        return on_word(Paid);
    }
    // Nobody waits for an earlier round any more: its "no" may be older than the payment.
    next_question_.Cancel();
    round_.Cancel();
    waiting_.push_back(std::move(on_word));
    const std::function<void(Round)> end = round_.ToWeakCallback([this](const Round& round) { EndRound(round); });
    // It goes with the last question, also when an answer was lost.
    const std::shared_ptr<Round> round(new Round{own.size()}, [end](Round* round) {
        nbase::PostTaskToThread(uthread::UI, [end, last = *std::unique_ptr<Round>(round)] { end(last); });
    });
    for (const Order& order : own) {
        const auto on_answer = [=, this, order_sn = order.orderSn, age = AgeOf(order)](const std::string& answer) {
            round->word = std::max(round->word, Learn(order_sn, age, answer));
            --round->awaited;
        };
        CDataCenter::GetInstance().RequestVipDeliverStatus(GetViewerToken(), order.orderSn,
                                                           round_.ToWeakCallback(on_answer));
    }
}

void COpenOrders::EndRound(const Round& round)
{
    AskLater(); // not before: a slow service would get ever more to answer
    if (round.awaited > 0)
        return;
    for (const auto& on_word : std::exchange(waiting_, {}))
        on_word(round.word);
}

// The older the newest order is, the longer the pause before the next question.
void COpenOrders::AskLater()
{
    const std::vector<Order> own = GetViewersOwn();
    if (own.empty())
        return;
    const milliseconds age = AgeOf(own.back());
    const milliseconds pause =
        age < kFirstQuestion ? kFirstQuestion : std::clamp(age / 60, kBetweenOrderQuestions, kPayable / 60);
    next_question_.Cancel();
    nbase::PostDelayedTaskToThread(uthread::UI, next_question_.ToWeakCallback([this] { Ask([](Word) {}); }), pause);
}

// A "no" is as old as the question: the order may have been paid since.
COpenOrders::Word COpenOrders::Learn(const std::string& order_sn, milliseconds age, const std::string& answer)
{
    const int state = pay::vip_pay_parser::IsVipPaySuccess(answer);
    const data::Worth worth = data::WorthOf(answer);
    const login::UserInfo viewer = GetViewer();
    const auto order = std::ranges::find(orders_, order_sn, &Order::orderSn);
    const bool is_news = order != orders_.end() && order->userId == viewer.userId && !order->is_paid;
    if (state > 0 && !(is_news && IsTimeOver(viewer, *order))) {
        if (is_news) {
            order->is_paid = true;
            CLocalData::GetInstance().SaveOrder(*order);
            vip::AwaitTime(); // also when there is some: it may have come from elsewhere
            CEventBus::Instance().NotifyNumber(EVENT_ID_ORDER_PAID, 0);
        }
        return Paid;
    }
    if (is_news && worth == data::Worth::Good && HasNewTime(viewer, *order) &&
        viewer.userVipInfo.expireTime == paid_until_) {
        order->expireTime = paid_until_; // another order has brought it
        CLocalData::GetInstance().SaveOrder(*order);
    }
    if (is_news && !login::check_token::IsTokenInvalid(answer) &&
        age > (worth == data::Worth::Missing ? kForgotten : kPayable)) {
        CLocalData::GetInstance().DeleteOrder(order_sn);
        orders_.erase(order);
    }
    std::string number = order_sn;
    if (state < 0 && age >= kFirstQuestion)
        CEventBus::Instance().Notify(EVENT_ID_ORDER_FAILED, &number);
    if (worth != data::Worth::Missing)
        return NotPaid;
    why_unknown_ = data::WhyNot(answer);
    return Unknown;
}
