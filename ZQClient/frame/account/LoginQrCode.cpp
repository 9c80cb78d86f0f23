#include "ZQClient/frame/account/LoginQrCode.h"

#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/login/FormAnswer.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/windows/QrCodeBox.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/core/TimerQueue.h"
#include "utility/Time.h"

namespace {

constexpr unsigned kBetweenQuestions = 1500;         // milliseconds
constexpr std::uint64_t kUntilAnswerIsLost = 30'000; // none comes while the window is hidden

} // namespace

bool CLoginQrCode::Init(ui::Box* skin, OnGranted on_granted)
{
    on_granted_ = std::move(on_granted);
    return FindParts(skin, {{L"login_qr", code_}, {L"login_qr_loading", loading_}, {L"login_qr_failed", failed_}}) &&
           WhenClicked(skin, L"login_qr_retry", [this] { RequestLoginQrCode(); });
}

void CLoginQrCode::RequestLoginQrCode()
{
    Stop();
    ShowOnly(loading_);
    CDataCenter::GetInstance().RequestQrCodeInfo(
        running_.ToWeakCallback([this](const std::string& answer) { OnLoginQrCodeResponse(answer); }));
}

void CLoginQrCode::OnLoginQrCodeResponse(const std::string& answer)
{
    const login::QrCodeInfo info = login::ParseQrCodeInfo(answer);
    if (info.oauthKey.empty() || !code_->SetContent(info.url))
        return ShowOnly(failed_);
    ShowOnly(code_);
    oauth_key_ = info.oauthKey;
    next_question_ = 0;
    ui::TimerQueue::Instance()->AddTimer(
        running_.GetWeakFlag(), [this] { AskForState(); }, kBetweenQuestions, ui::TimerQueue::kForever);

    PingbackContentExposureEvent event;
    event.contentName = "登录二维码";
    event.exposurePage = "登录页";
    pingback::SendContentExposure(event);
}

// One question at a time: a slow service must not get a queue of them before the viewer's password.
void CLoginQrCode::AskForState()
{
    const std::uint64_t now = utility::time::GetTickCountInMS();
    if (now < next_question_)
        return;
    next_question_ = now + kUntilAnswerIsLost;
    CDataCenter::GetInstance().RequestQrCodeState(
        oauth_key_,
        running_.ToWeakCallback([this](const std::string& answer) { OnQrCodeLoginStatusResponse(answer); }));
}

void CLoginQrCode::OnQrCodeLoginStatusResponse(const std::string& answer)
{
    if (data::WorthOf(answer) == data::Worth::Missing) {
        next_question_ = utility::time::GetTickCountInMS() + before_next_try_.Next().count();
        return;
    }
    next_question_ = 0;
    before_next_try_.Reset();
    bool is_granted = false;
    if (login::ParseQrCodeState(answer, is_granted).code == login::kQrCodeExpired)
        return RequestLoginQrCode();
    if (!is_granted)
        return;
    Stop();
    on_granted_(answer);
}

void CLoginQrCode::ShowOnly(const ui::Control* shown)
{
    for (ui::Control* control : {static_cast<ui::Control*>(code_), loading_, failed_})
        control->SetVisible(control == shown);
}
