#pragma once

#include <memory>
#include <mutex>

#include "ZQClient/data/login/SavedUserInfo.h"
#include "ZQClient/frame/shell/MainFramePopWnd.h"
#include "ZQClient/ui/windows/HeadImage.h"
#include "uikit/core/Ref.h"

class CLoginTipWindow;
class CLoginWindow;
class CMessageButton;
class CMembership;

// The layer of the signed-in viewer: restoring, refreshing and ending the sign-in, membership and messages.
//
// The start restores the sign-in of the last run: its token is refreshed before the main window comes, and who it
// belongs to is asked after that. Signed in means to have a token.
class CMainFrameLoginAndVip : public CMainFramePopWnd {
public:
    CMainFrameLoginAndVip();
    ~CMainFrameLoginAndVip() override;

    // ---- CLoginInterface
    bool IsLoggedIn() override { return !GetToken().empty(); }
    std::string GetToken() override;
    std::string GetStoredToken() override;
    bool IsVip() override;
    login::UserInfo GetUserInfo() override;
    login::SavedUserInfo GetSavedUserInfo() override;
    void RefreshUserInfo(bool force, int retry_window_ms) override;
    void OnRefused() override;
    bool Login(HWND parent, CModalParentWindow* owner) override;
    void Logout(bool skip_token_save, bool reopen_login) override;
    bool IsUserInfoUnreachable() override { return is_user_info_unreachable_; }
    bool GetVipRechargeContinueInfo(login::VipRechargeContinueInfo& info) override;
    void SetVipRechargeContinueInfo(const login::VipRechargeContinueInfo& info) override;
    bool CheckPlayDiscountQuota() override;
    void CountPlayDiscountShown() override;

    // ---- CMainInterface
    void Exit() override;
    bool IsLoginWindowVisible(bool reserved = false) override;
    bool ShowUserMessageFullWindow(bool show) override;
    bool RequestZimZimVIPPayWndInfo(HWND parent, const PingbackModularClickEvent& entry, BeforePurchase prepare,
                                    AfterPurchase on_finished, const pay::VipDiscountGoods& discount,
                                    const PreferentialKey& key) override;

protected:
    bool InitControls() override;
    bool RegisterInterfaces() override;
    bool InitWnd() override;
    void InitWnd_NeedNet() override;
    bool StartServices() override;
    void OnMainShown() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    bool OnTimer(std::uintptr_t timer) override;
    void RequestUninstallerCancelVip() override;
    // The service has said who is signed in; it is asked with each film, too.
    virtual void DoLoginSucceed(bool request_vip);
    virtual int GetPersonalCenterModule() const = 0;
    std::string GetOwnToken(); // also while the start has yet to restore the sign-in

private:
    // What other threads read too. Written on the UI thread.
    struct Viewer {
        std::string token;
        std::string stored_token;    // with which the sign-in is restored
        login::UserInfo user;        // empty: signed out
        login::SavedUserInfo stored; // who is signed in, or will be once that can be restored
    };
    template <typename Function>
    auto WithViewer(Function function)
    {
        const std::lock_guard lock(viewer_mutex_);
        return function(viewer_);
    }

    login::SavedUserInfo LoadStoredUser();
    void LoadUserInfo(StartStep::Then then);
    void OnTokenRefreshed(const std::string& answer);
    // Asks whose token it is, and again until that time while nothing good comes. A later question takes its place.
    void RequestUserInfo(const std::string& token, std::uint64_t until,
                         std::function<void(const std::string& answer)> then);
    void OnAutoLoginUserInfoResponse(const std::string& token, const std::string& answer);
    void OnLoginWindowSucceeded(const login::LoginInfo& info);
    void ForgetLogin();
    void OnUserInfoResponse(const std::string& answer);
    void OnLogoutResponse(const std::string& answer, bool skip_token_save, bool reopen_login);
    // The last step runs when it has closed, whatever the viewer did. The viewer of the last run, who could not be
    // asked for yet, waits meanwhile.
    bool OpenLoginWindow(HWND over, const std::wstring& reason_id, std::function<void()> then);
    void CloseLoginWindow();
    void OnSignInEnded();
    void OnSignInNotRestored();
    void AskToSignInAgain(std::function<void()> then);
    void OnUninstallerCancelVIPResponse(const std::string& answer);
    void SetUserInfoReachable(bool reachable);
    void TakeUser(const std::string& token, login::UserInfo user, int account_type); // as the service has told
    void SetNobody();
    // Who is watching changes here, and nowhere else; see WhenViewerChanges.
    void SetViewer(const std::string& token, const login::UserInfo& user);
    void UpdateLoginButton();
    bool OnLogoutSucceed();
    void SaveUserInfo();
    std::unique_ptr<CMembership> CreateMembership();
    void SendColdStart();                         // once in a run
    void ShowHeadImage(const std::wstring& path); // none: the general picture
    void ShowLoginTipWindow();
    void HideLoginTipWindow();

    std::unique_ptr<CMessageButton> messages_;

    std::mutex viewer_mutex_;
    Viewer viewer_;
    login::LoginInfo last_login_;                 // what the login window gave
    login::VipRechargeContinueInfo vip_recharge_; // both are kept for each user
    login::VipLocalDiscountInfoStruct vip_discount_;
    std::unique_ptr<CMembership> membership_;

    bool cold_start_sent_ = false;
    std::uint64_t first_renewal_ = 0; // of GetAwakeTimeInMS

    std::uint64_t last_refresh_ = 0;    // ticks; 0: never
    std::uint64_t last_refusal_ = 0;    // the last one after which the service was asked who the viewer is
    nbase::WeakCallbackFlag question_;  // while it is under way
    GrowingPause before_next_try_;      // also when another question follows one that got no answer
    nbase::WeakCallbackFlag later_try_; // while the viewer of the last run is still unknown
    GrowingPause before_later_try_{std::chrono::seconds(11), std::chrono::seconds(11)};
    nbase::WeakCallbackFlag sign_out_; // while it is under way
    nbase::WeakCallbackFlag film_plays_on_;
    bool is_user_info_unreachable_ = false;

    ui::Button* main_login_btn_ = nullptr; // may be missing
    std::string head_address_;             // of what the button is to show
    CHeadImage head_;
    CLoginTipWindow* login_tip_ = nullptr; // from the first hover on
    ui::Ref<CLoginWindow> login_window_;
};
