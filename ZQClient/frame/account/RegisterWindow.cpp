/*
 * Registers an account on top of the steps, buttons and countdown of CResetPasswdWindow. The main
 * button of step 0 has the service check the address; if it is free, SendCode asks for a code, and
 * a good answer leads to step 1. There the commit button sends address, password and code
 * together, and an answer with a token ends the form and is announced on the bus. Whether
 * email_box_ is visible tells the answers which step is showing.
 */
#include "ZQClient/frame/account/RegisterWindow.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/http/WebPages.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/ui/windows/FieldBox.h"
#include "ZQClient/ui/windows/Skin.h"

void CRegisterWindow::InitWindow()
{
    // The base InitWindow is not called: it wants the reset box and sends a code at once.
    // FindParts has to come before InitSteps, which is handed the email_edit_ it fills in.
    is_built_ = FindParts(GetRoot(), {{L"create_account_email_edit", email_edit_},
                                      {L"email_box", email_box_},
                                      {L"passwd_box", passwd_box_},
                                      {L"user_policy_box", user_policy_box_}}) &&
                InitSteps({email_edit_});
    if (!is_built_)
        return;
    BindPasswordEye(new_passwd_edit_);
    WhenClicked(GetRoot(), L"open_user_policy", OpenUserAgreement);
    WhenClicked(GetRoot(), L"open_private_policy", OpenPrivacyPolicy);
}

void CRegisterWindow::OnOpened()
{
    if (is_built_)
        email_edit_->SetFocus();
}

void CRegisterWindow::ShowStep(int step)
{
    ShowButtonsOfStep(step);
    title_->SetTextId(step == 0 ? L"STRID_LOGIN_REGISTER_TITLE" : L"STRID_LOGIN_VERIFY_CODE_TITLE");
    for (ui::Control* box : {email_box_, passwd_box_, user_policy_box_})
        box->SetVisible(step == 0);
    intro_tip_->SetVisible(step == 1);
    verify_code_box_->SetVisible(step == 1);
    verify_code_edit_->SetText({});
    if (step == 0) {
        // A further code can be asked for in step 1 without blocking the way back. Its answer,
        // arriving in step 0, would find email_box_ visible and throw the viewer forward again.
        code_is_sent_.Cancel();
        StopCountDown();
    }
    (step == 0 ? email_edit_ : verify_code_edit_)->SetFocus();
}

void CRegisterWindow::OnVerifyBtnClicked()
{
    if (CheckEmailFormat(email_edit_) && CheckPasswordLength())
        CDataCenter::GetInstance().RequestRegisterCheck(
            TypedText(*email_edit_), Awaited(AnswerTo(&CRegisterWindow::OnCheckEmailAccountResponse)));
}

void CRegisterWindow::OnCheckEmailAccountResponse(const std::string& text)
{
    bool has_account = false;
    const login::FormAnswer answer =
        login::ParseAccountCheck("CRegisterWindow::OnCheckEmailAccountResponse", text, has_account);
    if (!answer.good)
        ComplainOf(answer, email_edit_);
    else if (has_account)
        Complain(email_edit_, L"STRID_LOGIN_ACCOUNT_REGISTERED");
    else
        SendCode();
}

void CRegisterWindow::SendCode()
{
    if (email_edit_->GetTextLength() == 0)
        return;
    const std::function<void(const std::string&)> then =
        code_is_sent_.ToWeakCallback(AnswerTo(&CRegisterWindow::OnSendEmailRegisterCodeResponse));
    // Nobody has to wait for the answer about a further code: that may be there sooner.
    CDataCenter::GetInstance().RequestRegisterCaptchaSend(TypedText(*email_edit_),
                                                          email_box_->IsVisible() ? Awaited(then) : then);
    // Starts with the request, not with its answer, so the resend button is gone at once. A bad
    // answer brings it back.
    StartCountDown();
}

void CRegisterWindow::OnSendEmailRegisterCodeResponse(const std::string& text)
{
    const login::FormAnswer answer = login::JudgeFormAnswer("CRegisterWindow::OnSendEmailRegisterCodeResponse", text);
    if (!answer.good) {
        StopCountDown();
        ComplainOf(answer, email_edit_);
    } else if (email_box_->IsVisible()) { // else the code may be half typed
        ShowStep(1);
    }
}

void CRegisterWindow::OnCommitBtnClicked()
{
    if (CheckEmailFormat(email_edit_) && CheckPasswordLength() && CheckCode())
        CDataCenter::GetInstance().RequestRegisterAndLogin(
            TypedText(*email_edit_), new_passwd_edit_->GetUTF8Text(), TypedText(*verify_code_edit_),
            Awaited(AnswerTo(&CRegisterWindow::OnRegisterAndLoginResponse)));
}

void CRegisterWindow::OnRegisterAndLoginResponse(const std::string& text)
{
    const login::FormAnswer answer = login::JudgeFormAnswer("CRegisterWindow::OnRegisterAndLoginResponse", text);
    // A good answer without a token signs nobody in, so it counts as a failure.
    if (!answer.good || login::login_parser::ParseLoginInfo(text).token.empty())
        return ComplainOf(answer, verify_code_edit_);
    End(Accepted);
    // Handlers get a pointer to this local copy, so they must be done with it when Notify returns.
    std::string announced = text;
    CEventBus::Instance().Notify(EVENT_ID_REGISTER_LOGIN_SUCCEEDED, &announced);
}
