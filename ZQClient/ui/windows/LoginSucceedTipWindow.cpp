/*
 * Closes a window by a timer that starts when it shows and stops when it hides. When the time is
 * up, EndByTimer hides it, passes the foreground on if it had it, and destroys it.
 */
#include "ZQClient/ui/windows/LoginSucceedTipWindow.h"

#include "platform/window/Window.h"

namespace {

constexpr std::uintptr_t kEndTimer = 1;

} // namespace

LRESULT CLoginSucceedTipWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_TIMER && wParam == kEndTimer) {
        EndByTimer();
        // Nothing may follow here, since the window has been destroyed.
        return 0;
    }
    if (message == WM_SHOWWINDOW && wParam)
        platform::SetTimer(GetHWND(), kEndTimer, duration_);
    else if (message == WM_SHOWWINDOW)
        platform::KillTimer(GetHWND(), kEndTimer);
    return CModalWindowImplBase::HandleMessage(message, wParam, lParam);
}

void CLoginSucceedTipWindow::EndByTimer()
{
    const HWND window = GetHWND();
    // Asked before hiding, after which another window may be in front.
    const bool was_in_front = platform::GetForegroundWindow() == window;
    platform::KillTimer(window, kEndTimer);
    platform::ShowWindow(window, SW_HIDE);
    if (was_in_front) {
        HWND next = platform::GetParent(window);
        // Goes up past hidden parents, which could not usefully come to the front.
        while (next && !platform::IsWindowVisible(next))
            next = platform::GetParent(next);
        platform::SetForegroundWindow(next);
    }
    platform::DestroyWindow(window);
}
