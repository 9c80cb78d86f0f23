#pragma once

#include "ZQClient/frame/account/ResetPasswdWindow.h"

// A new account: address and password (step 0), then the code that went to the address (step 1). The answer that signs
// the viewer in goes out on EVENT_ID_REGISTER_LOGIN_SUCCEEDED.
class CRegisterWindow : public CResetPasswdWindow {
public:
    std::wstring GetSkinFile() const override { return L"ZimRegisterAccountUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientLoginRegisterAccountUI"; }

protected:
    void InitWindow() override;
    void OnOpened() override;
    void OnVerifyBtnClicked() override;
    void OnCommitBtnClicked() override;
    void SendCode() override;
    void ShowStep(int step) override;

private:
    void OnCheckEmailAccountResponse(const std::string& answer);
    void OnSendEmailRegisterCodeResponse(const std::string& answer);
    void OnRegisterAndLoginResponse(const std::string& answer);

    ui::RichEdit* email_edit_ = nullptr;
    ui::Control* email_box_ = nullptr;
    ui::Control* passwd_box_ = nullptr;
    ui::Control* user_policy_box_ = nullptr;
    nbase::WeakCallbackFlag code_is_sent_; // leads on; cancelled when the viewer goes back
};
