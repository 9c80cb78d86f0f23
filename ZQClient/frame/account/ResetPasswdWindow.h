#pragma once

#include <string>

#include "ZQClient/frame/account/AccountFormWindow.h"
#include "ZQClient/ui/windows/CountDown.h"

// An account as the requests for a code name it.
struct AccountRecord {
    enum Type { NotSet = 0, Phone = 1, Email = 2 };

    Type type = NotSet;
    std::string account; // address or number
    std::string area_code;
    std::string captcha;
    std::string invitation_code;
};

// Sends a code to the account, checks it (step 0) and takes a new password (step 1). Accepted: the password is saved.
class CResetPasswdWindow : public CAccountFormWindow {
public:
    void SetAccountInfo(AccountRecord account) { account_ = std::move(account); }

    std::wstring GetSkinFile() const override { return L"ZimResetPasswdUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientLoginResetPasswdUI"; }

protected:
    void InitWindow() override;
    void OnOpened() override;
    void Submit() override;

    // ---- What a window with other steps replaces
    virtual void OnVerifyBtnClicked(); // the main button of step 0
    virtual void OnCommitBtnClicked(); // and of step 1
    virtual void SendCode();
    virtual void ShowStep(int step);

    bool InitSteps(std::vector<ui::RichEdit*> further_edits); // false when the layout lacks something
    void ShowButtonsOfStep(int step);
    // For the request of a main button. Until the answer neither that nor the way back can be used.
    std::function<void(const std::string&)> Awaited(std::function<void(const std::string&)> on_answer);
    void StartCountDown();
    void StopCountDown();
    bool CheckCode();
    bool CheckPasswordLength();

    ui::Label* title_ = nullptr;
    ui::Label* intro_tip_ = nullptr;
    ui::Control* verify_code_box_ = nullptr;
    ui::RichEdit* verify_code_edit_ = nullptr;
    ui::RichEdit* new_passwd_edit_ = nullptr;
    bool is_built_ = false;

private:
    void OnSendCodeResponse(const std::string& answer);
    void OnVerifyCodeResponse(const std::string& answer);
    void OnNewPasswdResponse(const std::string& answer);

    AccountRecord account_;
    CCountDown until_resend_;
    ui::Control* verify_btn_ = nullptr;
    ui::Control* commit_btn_ = nullptr;
    ui::Control* back_ = nullptr;
    ui::Control* resend_code_ = nullptr;
    ui::Label* send_code_countdown_ = nullptr;
    ui::Control* reset_passwd_box_ = nullptr;
};
