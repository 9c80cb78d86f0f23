#pragma once

#include "platform/window/Types.h"

// A window over which another one runs modally: it takes no input meanwhile.
class CModalParentWindow {
public:
    virtual ~CModalParentWindow() = default;
    virtual HWND GetParentHWND() = 0;
    virtual void DisableForModal() = 0;
    virtual void EnableAfterModal() = 0;
};
