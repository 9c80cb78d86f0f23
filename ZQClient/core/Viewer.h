#pragma once

#include <string>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/login/SavedUserInfo.h"

// Who is here. Each may be asked at any time, from any thread.

inline login::UserInfo GetViewer() // without an id: nobody
{
    CLoginInterface* login = GetLoginInterface();
    return login ? login->GetUserInfo() : login::UserInfo();
}

// Whose history, searches and downloads this computer shows: the viewer's, also while the service can't say whether
// they are still signed in. Empty for nobody.
inline std::string GetOwner()
{
    CLoginInterface* login = GetLoginInterface();
    if (login && login->IsLoggedIn())
        return std::to_string(login->GetUserInfo().userId);
    const login::SavedUserInfo last = login ? login->GetSavedUserInfo() : login::SavedUserInfo();
    return last.token.empty() ? "" : std::to_string(last.userId);
}

inline bool IsViewerVip()
{
    CLoginInterface* login = GetLoginInterface();
    return login && login->IsLoggedIn() && login->IsVip();
}

// Signed in and no member: such a viewer gets offers, and marks on the episodes that need membership.
inline bool LacksVip()
{
    return IsViewerSignedIn() && !IsViewerVip();
}
