#pragma once

#include <memory>
#include <string>

#include "ZQClient/data/login/SavedUserInfo.h"
#include "ZQClient/frame/account/LoginQrCode.h"
#include "ZQClient/frame/account/ResetPasswdWindow.h"
#include "ZQClient/ui/windows/HeadImage.h"
#include "uikit/controls/Option.h"
#include "uikit/controls/TabBox.h"

class CLoadingCover;

// Signing in: with one click as the last viewer, by e-mail address or phone number with a password, or by a code for
// the phone. It announces the token on EVENT_ID_LOGIN_WINDOW_SUCCEEDED, and ends as Accepted when the main window has
// found out whose it is.
class CLoginWindow : public CAccountFormWindow {
public:
    // The reason says why the viewer has to sign in; none when they asked for it.
    explicit CLoginWindow(std::wstring reason_id = {});
    ~CLoginWindow() override;

    // Over the dialog or the player that the asking window belongs to, or else over the main window.
    bool ShowFor(HWND asking, OnResult on_result);

    std::wstring GetSkinFile() const override { return L"LoginUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientLoginWindow"; }

protected:
    void InitWindow() override;
    void OnOpened() override;
    void Submit() override;

private:
    bool FindControls();
    void BindControls();
    void PutPlusFirst();
    void Listen();
    static void ReportPageView();

    // ---- As the last viewer
    bool InitQuickLoginPage(); // false when there is nobody to offer
    void SetQuickLoginPoster();
    void ShowQuickLoginPage();
    void OnQuickLoginBtnClicked();
    void OnQuickLoginResponse(const std::string& answer);
    void GiveUpQuickLogin();

    // ---- With a password
    void ShowPasswordPage();
    void SetEmailMode(bool is_email);
    ui::RichEdit* GetAccountEdit() const;
    AccountRecord GetAccount() const;
    bool CheckAccount();
    void OnLoginClicked();
    void OnLoginResponse(const std::string& answer, const AccountRecord& account);
    void ShowLoginFailedTip(const login::FormAnswer& answer);

    // ---- The windows over this one
    void OnForgotPasswordClicked();
    void OnCheckAccountResponse(const std::string& answer);
    void ShowVerifyCodeWindow();
    void ShowCreateAccountWindow();
    void OnRegisterLoginSucceeded(const std::string& answer);

    // ---- Every way
    void SignInWith(const std::string& answer, int account_type, const char* login_type);
    void Announce(login::LoginInfo info);
    void DropAttempt();
    void OnUserInfoFailed();
    void SayNoConnection(const wchar_t* text_id = L"STRID_NETWORK_FAILED"); // the viewer may try again as before
    void ShowCoverWnd(); // with the loading toast, for ten seconds at most
    void HideCoverWnd();

    const std::wstring reason_id_;
    bool is_built_ = false;
    ui::TabBox* main_tab_ = nullptr;
    ui::Control* quick_login_page_ = nullptr;
    ui::Control* quick_login_btn_ = nullptr;
    ui::Control* back_quick_login_ = nullptr;
    ui::Option* email_mode_ = nullptr;
    ui::Option* phone_mode_ = nullptr;
    ui::Control* email_box_ = nullptr;
    ui::Control* phone_box_ = nullptr;
    ui::RichEdit* email_edit_ = nullptr;
    ui::RichEdit* area_code_edit_ = nullptr;
    ui::RichEdit* phone_num_edit_ = nullptr;
    ui::RichEdit* password_edit_ = nullptr;
    ui::Label* login_failed_tip_ = nullptr;
    ui::Control* reset_succeed_tip_ = nullptr;

    login::SavedUserInfo last_user_;
    CHeadImage head_;
    CWantedPicture poster_;
    bool has_chosen_poster_ = false;
    CLoginQrCode qr_code_;

    nbase::WeakCallbackFlag attempt_; // to sign in
    bool is_announced_ = false;       // to the main window, which asks the service whose it is
    std::unique_ptr<CLoadingCover> loading_cover_;
    nbase::WeakCallbackFlag loading_timeout_;
    nbase::WeakCallbackFlag failed_tip_timer_;
};
