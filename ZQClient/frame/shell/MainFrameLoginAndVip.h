#pragma once

#include "ZQClient/frame/shell/MainFramePopWnd.h"

// The layer of the signed-in viewer: restoring, refreshing and ending the sign-in, membership and messages.
class CMainFrameLoginAndVip : public CMainFramePopWnd {
public:
    // ---- CLoginInterface
    bool IsLoggedIn() override;
    std::string GetToken() override;
    std::string GetStoredToken() override;
    bool IsVip() override;
    login::UserInfo GetUserInfo() override;
    login::SavedUserInfo GetSavedUserInfo() override;
    void RefreshUserInfo(bool force, int retry_window_ms) override;
    bool Login(HWND parent, CModalParentWindow* owner) override;
    void Logout(bool skip_token_save, bool reopen_login) override;
    bool IsUserInfoUnreachable() override;
    bool GetVipRechargeContinueInfo(login::VipRechargeContinueInfo& info) override;
    void SetVipRechargeContinueInfo(const login::VipRechargeContinueInfo& info) override;
    bool CheckPlayDiscountQuota() override;
    void CountPlayDiscountShown() override;

    // ---- CMainInterface
    bool IsLoginWindowVisible(bool reserved = false) override;
    bool ShowUserMessageFullWindow(bool show) override;
    bool RequestZimZimVIPPayWndInfo(HWND parent, const PingbackModularClickEvent& entry, BeforePurchase prepare,
                                    AfterPurchase on_finished, const pay::VipDiscountGoods& discount,
                                    const PreferentialKey& key) override;

protected:
    bool InitWnd() override;
    bool OnTimer(std::uintptr_t timer) override;
    void RequestUninstallerCancelVip() override;
    void UpdateLoginButton(bool signed_in, const std::string& token, const std::string& head_image_url) override;
    void DoLoginSucceed(bool request_vip, bool restored_at_start) override;
    bool OnLogoutSucceed() override;

    // Half hours since the service was last asked for the viewer; asking begins it anew.
    int validate_vip_ticks_ = 0;
};
