#include "ZQClient/frame/vip/LatePayment.h"

#include <chrono>
#include <utility>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"

using namespace std::chrono_literals;

namespace {

constexpr auto kBetweenQuestions = 10s;

} // namespace

CLatePayment& CLatePayment::GetInstance()
{
    static CLatePayment& payment = *new CLatePayment;
    return payment;
}

void CLatePayment::Expect()
{
    if (CLoginInterface* login = GetLoginInterface())
        payer_ = login->GetUserInfo();
}

void CLatePayment::Watch(int questions)
{
    watch_.Cancel();
    if (questions == 0 || !payer_)
        return;
    const auto ask = watch_.ToWeakCallback([this, questions] {
        Ask({});
        Watch(questions - 1);
    });
    nbase::PostDelayedTaskToThread(uthread::UI, ask, kBetweenQuestions);
}

void CLatePayment::Ask(std::function<void(Word word)> on_word)
{
    const auto tell = [on_word = std::move(on_word)](Word word) {
        if (on_word)
            on_word(word);
    };
    const std::string token = GetViewerToken();
    if (!payer_ || token.empty())
        return tell(NotYet);
    CDataCenter::GetInstance().RequestUserInfo(token, [this, tell](const std::string&, const std::string& answer) {
        const login::UserInfo viewer = login::login_parser::ParsePersonalInfo(answer);
        if (payer_ && viewer.userId == payer_->userId &&
            viewer.userVipInfo.expireTime > payer_->userVipInfo.expireTime) {
            Forget();
            RefreshViewer();
            return tell(Arrived);
        }
        tell(data::WorthOf(answer) == data::Worth::Missing ? Unknown : NotYet);
    });
}
