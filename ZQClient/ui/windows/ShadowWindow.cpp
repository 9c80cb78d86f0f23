/*
 * Takes its place from another window's rectangle, widened on every side, and repaints if it is
 * visible. It reads that rectangle afresh at each update; without a living window to follow, it
 * stays where it is.
 */
#include "ZQClient/ui/windows/ShadowWindow.h"

#include "platform/window/Window.h"

namespace {

constexpr int kReach = 24; // of the shadow, on every side

} // namespace

void CShadowWindow::UpdatePosition()
{
    if (!platform::IsWindow(shadowed_window_))
        return;
    const RECT place = platform::GetWindowRect(shadowed_window_);
    // A window of 400 by 300 at (100, 100) gives 448 by 348 at (76, 76).
    platform::SetWindowPos(GetHWND(), nullptr, place.left - kReach, place.top - kReach,
                           place.right - place.left + 2 * kReach, place.bottom - place.top + 2 * kReach,
                           SWP_NOZORDER | SWP_NOACTIVATE);
    if (platform::IsWindowVisible(GetHWND()))
        Paint();
}

void CShadowWindow::ShowWindow(bool show, bool take_focus)
{
    WindowImplBase::ShowWindow(show, take_focus);
    if (!show || !platform::IsWindow(shadowed_window_))
        return;
    platform::SetWindowPos(shadowed_window_, GetHWND(), 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    Paint();
}
