#pragma once

#include <string>

#include "ZQClient/core/InterfaceComponent.h"
#include "platform/window/Types.h"

class CModalParentWindow;
namespace login {
struct SavedUserInfo;
struct UserInfo;
struct VipRechargeContinueInfo;
} // namespace login

// The signed-in viewer. Found by GetLoginInterface, null while there is no main window. Who only asks who is here asks
// core/Viewer.h. The getters may be called from any thread, the rest belongs to the UI thread.
class CLoginInterface : public CInterface {
public:
    virtual bool IsLoggedIn() = 0;
    virtual std::string GetToken() = 0;
    virtual std::string GetStoredToken() = 0; // with which the sign-in was restored at the start
    virtual bool IsVip() = 0;
    virtual login::UserInfo GetUserInfo() = 0;
    virtual login::SavedUserInfo GetSavedUserInfo() = 0;

    // Asks the service, and again for so long while nothing good comes. When not forced, once in ten seconds.
    virtual void RefreshUserInfo(bool force, int retry_window_ms) = 0;
    virtual void OnRefused() = 0; // see TellOfRefusal
    // Signed in: shows the personal page. Otherwise shows the login window over the parent and returns at once.
    virtual bool Login(HWND parent, CModalParentWindow* owner) = 0;
    virtual void Logout(bool skip_token_save, bool reopen_login) = 0;
    virtual bool IsUserInfoUnreachable() = 0; // the last question for the user got no answer

    virtual bool GetVipRechargeContinueInfo(login::VipRechargeContinueInfo& info) = 0;
    virtual void SetVipRechargeContinueInfo(const login::VipRechargeContinueInfo& info) = 0;
    virtual bool CheckPlayDiscountQuota() = 0; // the player's offer may still be shown today
    virtual void CountPlayDiscountShown() = 0;
    virtual void ReservedLoginOperation() {}
};

inline CLoginInterface* GetLoginInterface()
{
    return FindInterface<CLoginInterface>("login");
}

// After whatever may have changed who the viewer is or what they have: asks the service. WhenViewerChanges tells.
inline void RefreshViewer(bool force = true)
{
    constexpr int patience = 10'000; // milliseconds
    if (CLoginInterface* login = GetLoginInterface())
        login->RefreshUserInfo(force, patience);
}

// The service refuses the viewer what they should have: their sign-in or membership may have ended. Asks who they are
// now; one question serves all refusals of the next ten seconds. Where a token is refused, the data centre does it.
inline void TellOfRefusal()
{
    if (CLoginInterface* login = GetLoginInterface())
        login->OnRefused();
}
