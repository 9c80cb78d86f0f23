#pragma once

#include "ZQClient/core/LoginInterface.h"

inline bool IsViewerVip()
{
    CLoginInterface* login = GetLoginInterface();
    return login && login->IsLoggedIn() && login->IsVip();
}

// Signed in and no member: such a viewer gets offers, and marks on the episodes that need membership.
inline bool LacksVip()
{
    CLoginInterface* login = GetLoginInterface();
    return login && login->IsLoggedIn() && !login->IsVip();
}
