#pragma once

#include <cstdint>
#include <string>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/login/SavedUserInfo.h"

// Who is here. Each may be asked at any time, from any thread.

inline bool IsViewerSignedIn()
{
    CLoginInterface* login = GetLoginInterface();
    return login && login->IsLoggedIn();
}

inline login::UserInfo GetViewer() // without an id: nobody
{
    CLoginInterface* login = GetLoginInterface();
    return login ? login->GetUserInfo() : login::UserInfo();
}

// What a request carries; empty while nobody is signed in.
inline std::string GetViewerToken()
{
    CLoginInterface* login = GetLoginInterface();
    return login ? login->GetToken() : std::string();
}

inline bool IsViewerVip()
{
    return IsViewerSignedIn() && GetLoginInterface()->IsVip();
}

// Signed in and no member: such a viewer gets offers, and marks on the episodes that need membership.
inline bool LacksVip()
{
    return IsViewerSignedIn() && !IsViewerVip();
}

// Whose finished downloads this computer shows: the viewer's. Without the service, theirs who was here last and has not
// signed out, even when their sign-in has ended. Empty for nobody.
inline std::string GetOwnerOfDownloads()
{
    CLoginInterface* login = GetLoginInterface();
    if (!login)
        return {};
    const std::uint64_t id = login->IsLoggedIn() ? login->GetUserInfo().userId : login->GetSavedUserInfo().userId;
    return id == 0 ? "" : std::to_string(id);
}

// The same for history and searches, but not when their sign-in has ended.
inline std::string GetOwner()
{
    CLoginInterface* login = GetLoginInterface();
    const bool is_known = login && (login->IsLoggedIn() || !login->GetSavedUserInfo().token.empty());
    return is_known ? GetOwnerOfDownloads() : "";
}

// Somebody was here last, and whether they still are can't be told yet: the service has not answered.
inline bool IsViewerUnknown()
{
    return !IsViewerSignedIn() && !GetOwner().empty();
}
