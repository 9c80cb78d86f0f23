/*
 * Takes an account through a code to a new password, and lends its steps to windows derived from
 * it. InitWindow sends the code at once, the verify button has it checked, and a good answer opens
 * step 1, whose commit button sends code and password together. Requests go by mail address or by
 * phone number, depending on account_.type, and their answers return to the On...Response methods.
 * SetAccountInfo therefore has to be called before the window is built.
 */
#include "ZQClient/frame/account/ResetPasswdWindow.h"

#include <algorithm>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/ui/windows/FieldBox.h"
#include "ZQClient/ui/windows/OffUntilAnswer.h"
#include "ZQClient/ui/windows/Skin.h"

namespace {

constexpr int kBetweenCodes = 60'000; // milliseconds
constexpr std::size_t kShortestPassword = 8;

// As the service counts.
std::size_t CountUtf16Units(const std::wstring& text)
{
    // A letter above 0xFFFF takes two UTF-16 units. Where wchar_t has 32 bits, six plain letters
    // and one emoji are 7 + 1 = 8 units, just enough for a password. Where it has 16 bits nothing
    // exceeds the limit, and size() is already the answer.
    return text.size() + std::ranges::count_if(text, [](wchar_t letter) { return letter > 0xFFFF; });
}

} // namespace

void CResetPasswdWindow::InitWindow()
{
    is_built_ = FindParts(GetRoot(), {{L"reset_passwd_box", reset_passwd_box_}}) && InitSteps({});
    if (!is_built_)
        return;
    BindPasswordEye(new_passwd_edit_);
    SendCode();
}

bool CResetPasswdWindow::InitSteps(std::vector<ui::RichEdit*> further_edits)
{
    ui::Label* warning = nullptr;
    if (!FindParts(GetRoot(), {{L"title", title_},
                               {L"intro_tip", intro_tip_},
                               {L"verify_code_box", verify_code_box_},
                               {L"verify_code_edit", verify_code_edit_},
                               {L"send_code_countdown", send_code_countdown_},
                               {L"resend_code", resend_code_},
                               {L"new_passwd_edit", new_passwd_edit_},
                               {L"verify_warning_tip", warning},
                               {L"verify_btn", verify_btn_},
                               {L"commit_btn", commit_btn_},
                               {L"back", back_}}))
        return false;
    // The caller's fields come first, then code and password. The list is complete only here,
    // because the two pointers are filled in by FindParts above.
    further_edits.insert(further_edits.end(), {verify_code_edit_, new_passwd_edit_});
    InitForm(warning, std::move(further_edits));
    // Both buttons share one handler, which clears the old complaint before the new attempt. The
    // calls are virtual, so a derived window's own steps run.
    for (ui::Control* button : {verify_btn_, commit_btn_})
        WhenClicked(*button, [this, button] {
            ClearComplaint();
            button == verify_btn_ ? OnVerifyBtnClicked() : OnCommitBtnClicked();
        });
    WhenClicked(*back_, [this] { ShowStep(0); });
    WhenClicked(*resend_code_, [this] {
        ClearComplaint();
        verify_code_edit_->SetFocus();
        SendCode();
    });
    return true;
}

void CResetPasswdWindow::OnOpened()
{
    if (is_built_)
        verify_code_edit_->SetFocus();
}

// Relies on ShowButtonsOfStep, which leaves just one of the two buttons visible.
void CResetPasswdWindow::Submit()
{
    (verify_btn_->IsVisible() ? verify_btn_ : commit_btn_)->Activate();
}

std::function<void(const std::string&)> CResetPasswdWindow::Awaited(std::function<void(const std::string&)> on_answer)
{
    // The way back is off as well, or an answer that leads on could arrive after the viewer has
    // returned to step 0.
    return OffUntilAnswer({verify_btn_, commit_btn_, back_}, std::move(on_answer));
}

// ---- The steps

void CResetPasswdWindow::ShowStep(int step)
{
    ShowButtonsOfStep(step);
    title_->SetTextId(step == 0 ? L"STRID_LOGIN_VERIFY_CODE_TITLE" : L"STRID_LOGIN_RESET_PASSWD_TITLE");
    const bool changes_own = IsViewerSignedIn();
    const wchar_t* tip = changes_own ? L"STRID_CHANGE_PASSWORD_TIP" : L"STRID_LOGIN_RESET_PASSWD_INFO_TIP";
    // Step 0 starts without a tip. OnSendCodeResponse fills it in once the service has confirmed
    // the sending.
    intro_tip_->SetTextId(step == 0 ? L"" : tip);
    verify_code_box_->SetVisible(step == 0);
    reset_passwd_box_->SetVisible(step == 1);
    (step == 0 ? verify_code_edit_ : new_passwd_edit_)->SetFocus();
}

void CResetPasswdWindow::ShowButtonsOfStep(int step)
{
    ClearComplaint();
    verify_btn_->SetVisible(step == 0);
    commit_btn_->SetVisible(step == 1);
    back_->SetVisible(step == 1);
}

bool CResetPasswdWindow::CheckCode()
{
    return verify_code_edit_->GetTextLength() > 0 ||
           Complain(verify_code_edit_, L"STRID_LOGIN_ERROR_TIP_WRONG_VERIFY_CODE_FORMAT");
}

bool CResetPasswdWindow::CheckPasswordLength()
{
    return CountUtf16Units(new_passwd_edit_->GetText()) >= kShortestPassword ||
           Complain(new_passwd_edit_, L"STRID_LOGIN_ERROR_TIP_WRONG_PASSWD_BITS");
}

// ---- The code

void CResetPasswdWindow::SendCode()
{
    CDataCenter& service = CDataCenter::GetInstance();
    // Not wrapped in Awaited, so the viewer can type and check a code while this request is still
    // out.
    const auto then = AnswerTo(&CResetPasswdWindow::OnSendCodeResponse);
    if (account_.type == AccountRecord::Email)
        service.RequestForgotCaptchaSend(account_.account, account_.invitation_code, then);
    else if (account_.type == AccountRecord::Phone)
        service.RequestMobileForgotCaptchaSend(account_.account, account_.area_code, account_.captcha, then);
    StartCountDown();
}

void CResetPasswdWindow::OnSendCodeResponse(const std::string& text)
{
    const login::FormAnswer answer = login::JudgeFormAnswer("CResetPasswdWindow::OnSendCodeResponse", text);
    // Comes before the test of the step, so the countdown ends on a failure even when step 1 is
    // already showing. Only the messages below are left out then.
    if (!answer.good)
        StopCountDown(); // there is no code to wait for
    if (!verify_code_box_->IsVisible())
        return; // an earlier one has done
    if (!answer.good)
        return ComplainOf(answer, nullptr);
    intro_tip_->SetTextId(account_.type == AccountRecord::Email ? L"STRID_LOGIN_VERIFY_CODE_SENT2EMAIL"
                                                                : L"STRID_LOGIN_VERIFY_CODE_SENT2PHONE");
}

void CResetPasswdWindow::StartCountDown()
{
    resend_code_->SetVisible(false);
    send_code_countdown_->SetVisible(true);
    // Adding 1 keeps the last figure from being zero: 59 left reads 60S, and 0 left reads 1S.
    until_resend_.Start(
        kBetweenCodes, [this](std::int64_t left) { send_code_countdown_->SetText(std::to_wstring(left + 1) + L"S"); },
        [this] { StopCountDown(); });
}

void CResetPasswdWindow::StopCountDown()
{
    // Serves the end of the countdown as well as a failed request, so it stops a countdown that
    // may still be running before it shows the resend button.
    until_resend_.Stop();
    send_code_countdown_->SetVisible(false);
    resend_code_->SetVisible(true);
}

void CResetPasswdWindow::OnVerifyBtnClicked()
{
    if (!CheckCode())
        return;
    CDataCenter& service = CDataCenter::GetInstance();
    const std::string code = TypedText(*verify_code_edit_);
    const auto then = Awaited(AnswerTo(&CResetPasswdWindow::OnVerifyCodeResponse));
    if (account_.type == AccountRecord::Email)
        service.RequestForgotCaptchaCheck(account_.account, code, then);
    else if (account_.type == AccountRecord::Phone)
        service.RequestMobileForgotCaptchaCheck(account_.account, account_.area_code, code, then);
}

void CResetPasswdWindow::OnVerifyCodeResponse(const std::string& text)
{
    const login::FormAnswer answer = login::JudgeFormAnswer("CResetPasswdWindow::OnVerifyCodeResponse", text);
    if (answer.good)
        ShowStep(1);
    else
        ComplainOf(answer, verify_code_edit_);
}

// ---- The password

void CResetPasswdWindow::OnCommitBtnClicked()
{
    if (!CheckPasswordLength())
        return;
    CDataCenter& service = CDataCenter::GetInstance();
    // The code is read again from its field, which is hidden in step 1 but keeps its text.
    // ShowStep of this class must not empty it, or the reset would go out without a code.
    const std::string code = TypedText(*verify_code_edit_);
    const std::string password = new_passwd_edit_->GetUTF8Text();
    const auto then = Awaited(AnswerTo(&CResetPasswdWindow::OnNewPasswdResponse));
    if (account_.type == AccountRecord::Email)
        service.RequestPasswordReset(account_.account, code, password, then);
    else if (account_.type == AccountRecord::Phone)
        service.RequestMobilePasswordReset(account_.account, code, password, account_.area_code, then);
}

void CResetPasswdWindow::OnNewPasswdResponse(const std::string& text)
{
    // A refusal leaves the window in step 1 with the complaint at the password, so another one can
    // be tried with the same code still in its field.
    const login::FormAnswer answer = login::JudgeFormAnswer("CResetPasswdWindow::OnNewPasswdResponse", text);
    if (answer.good)
        End(Accepted);
    else
        ComplainOf(answer, new_passwd_edit_);
}
