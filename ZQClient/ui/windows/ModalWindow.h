#pragma once

#include "platform/window/Types.h"
#include "uikit/core/WindowImplBase.h"

class CModalParentWindow;

// What a window needs to run over another one, which takes no input meanwhile.
class CModalWindow {
public:
    virtual ~CModalWindow() = default;
    virtual HWND GetHWND() const = 0;

    // Shows the window and returns at once; EndModal takes that back. Without a parent its owner is disabled.
    int ShowModal(CModalParentWindow* parent);
    int EndModal();

    // Runs the message loop until a WM_CLOSE is posted to the window, and gives the code that came with it: by custom
    // 0 for "OK" and 1 for "cancel", which is also what the end of the client means. The window lives on, and whoever
    // made it destroys it; 0 when it is gone already.
    int DoModal(CModalParentWindow* parent);
    int DoModal(HWND parent);

    // Cancels all windows that DoModal shows. False when there was none; otherwise their callers get their results
    // before long, in tasks and messages to come.
    static bool CancelAll();

private:
    CModalParentWindow* modal_parent_ = nullptr;
};

class CModalWindowImplBase : public CModalWindow, public ui::WindowImplBase {
public:
    HWND GetHWND() const override { return Window::GetHWND(); }
};
