#pragma once

#include <string>

#include "ZQClient/main/InterfaceComponent.h"
#include "platform/window/Types.h"

namespace login {
struct SavedUserInfo;
struct UserInfo;
struct VipRechargeContinueInfo;
} // namespace login
class CModalParentWindow;

// Who is signed in, registered as "login". The getters may be called from any thread, the rest from the UI thread.
class CLoginInterface : public CInterface {
public:
    virtual bool IsLoggedIn() = 0;
    virtual std::string GetToken() = 0;
    virtual std::string GetStoredToken() = 0; // with which the login was restored at the start
    virtual bool IsVip() = 0;
    virtual login::UserInfo GetUserInfo() = 0;
    virtual login::SavedUserInfo GetSavedUserInfo() = 0;
    virtual bool IsUserInfoUnreachable() = 0; // the last request for it got no answer

    virtual void RefreshUserInfo(bool force, int retry_window_ms) = 0;
    virtual bool Login(HWND parent, CModalParentWindow* owner) = 0; // opens the login window and returns at once
    virtual void Logout(bool skip_token_save, bool reopen_login) = 0;

    virtual bool GetVipRechargeContinueInfo(login::VipRechargeContinueInfo& info) = 0;
    virtual void SetVipRechargeContinueInfo(const login::VipRechargeContinueInfo& info) = 0;
    virtual bool CheckPlayDiscountQuota() = 0; // the player's discount may still be shown today
    virtual void CountPlayDiscountShown() = 0;
};

inline CLoginInterface* GetLoginInterface()
{
    return FindInterface<CLoginInterface>("login");
}
