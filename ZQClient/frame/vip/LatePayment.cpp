/*
 * Goes on asking for orders and membership time that may arrive late. Expect notes an order,
 * OnPaid and Await note that time is due, and Watch runs a chain of delayed questions through Ask.
 * Ask compares the viewer's expiry time with time_before_ before it turns to the open orders. The
 * chain ends when nothing is awaited any more or the last question has been put.
 */
#include "ZQClient/frame/vip/LatePayment.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <utility>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"

using namespace std::chrono_literals;

namespace {

// Each question waits longer than the one before: an hour in all.
constexpr auto kLongerEachTime = 2s;
// The waits of 2, 4, up to 120 seconds add up to 2 * 1830 = 3660 seconds.
constexpr int kMostQuestions = 60;

login::UserInfo GetViewer()
{
    CLoginInterface* login = GetLoginInterface();
    return login ? login->GetUserInfo() : login::UserInfo();
}

} // namespace

CLatePayment& CLatePayment::GetInstance()
{
    // Never deleted, so answers and tasks that come late at the exit still find the object.
    static CLatePayment& payment = *new CLatePayment;
    return payment;
}

void CLatePayment::Expect(const std::string& order_sn)
{
    const login::UserInfo viewer = GetViewer();
    // Must come before push_back: for another viewer SetPayer empties the list.
    SetPayer(viewer.userId, viewer.userVipInfo.expireTime);
    orders_.push_back(order_sn);
}

void CLatePayment::OnPaid(const std::string& order_sn)
{
    std::erase(orders_, order_sn);
    Await(payer_, time_before_, Time::Comes);
}

void CLatePayment::Await(std::uint64_t viewer, std::int64_t time_before, Time time)
{
    SetPayer(viewer, time_before);
    // Relies on the order Here, MayCome, Comes: a doubtful answer does not weaken a certain one.
    time_ = std::max(time_, time);
    Ask([](Word) {});
    Watch();
}

void CLatePayment::SetPayer(std::uint64_t viewer, std::int64_t time_before)
{
    const bool is_other = std::exchange(payer_, viewer) != viewer;
    if (is_other)
        orders_.clear();
    // If 100 was noted as the old expiry time and 130 comes now, the account has already received
    // the time.
    if (is_other || time_before > time_before_) // what was awaited has come
        time_ = Time::Here;
    time_before_ = time_before;
}

void CLatePayment::Watch(int question)
{
    // Only one chain runs: a new call replaces the question that is still pending.
    watch_.Cancel();
    if (question > kMostQuestions) {
        time_ = Time::Here;
        orders_.clear();
    }
    if (time_ == Time::Here && orders_.empty())
        return;
    const auto ask = watch_.ToWeakCallback([this, question] {
        // is_known is taken before the question, because a paid order sets time_ to Comes through
        // OnPaid. Time that was known to be due must not be reported as a new payment.
        Ask([this, is_known = time_ == Time::Comes](Word word) {
            if (word == Paid && !is_known && on_paid)
                on_paid();
        });
        Watch(question + 1);
    });
    nbase::PostDelayedTaskToThread(uthread::UI, ask, question * kLongerEachTime);
}

void CLatePayment::Ask(std::function<void(Word word)> on_word)
{
    const login::UserInfo viewer = GetViewer();
    // The orders belong to payer_, so for anybody else, or with nobody signed in, the answer comes
    // at once.
    if (viewer.userId == 0 || viewer.userId != payer_)
        return on_word(NotPaid);
    if (viewer.userVipInfo.expireTime > time_before_)
        time_ = Time::Here;
    if (time_ != Time::Here)
        RefreshViewer();
    if (time_ == Time::Comes)
        return on_word(Paid);
    AskForOrders(std::move(on_word));
}

void CLatePayment::AskForOrders(std::function<void(Word word)> on_word)
{
    if (orders_.empty())
        return on_word(NotPaid);
    struct Answers {
        std::size_t awaited;
        Word word = NotPaid;
    };
    // Shared by the answers to all orders. The last one to arrive calls on_word, once, and Paid
    // outweighs Unknown, which outweighs NotPaid.
    const auto answers = std::make_shared<Answers>(orders_.size());
    const std::int64_t time = GetViewer().userVipInfo.expireTime;
    for (const std::string& order : orders_) {
        const auto on_answer = [this, order, time, answers, on_word](const std::string& answer) {
            const int state = pay::vip_pay_parser::IsVipPaySuccess(answer);
            if (state > 0) {
                answers->word = Paid;
                OnPaid(order);
            } else if (state < 0) {
                std::erase(orders_, order);
            } else if (answers->word == NotPaid && data::WorthOf(answer) == data::Worth::Missing) {
                answers->word = Unknown;
            }
            if (--answers->awaited > 0)
                return;
            if (answers->word == NotPaid)
                time_before_ = time; // what was added until then came from elsewhere
            on_word(answers->word);
        };
        CDataCenter::GetInstance().RequestVipDeliverStatus(GetViewerToken(), order, on_answer);
    }
}
