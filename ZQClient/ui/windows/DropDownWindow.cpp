/*
 * Shows one pop-up at a time beside a button and takes it away again. ShowUnder makes the window
 * if need be, hides another one that shows, places this one and starts a timer. At each tick
 * WatchMouse compares the mouse and the owner with the rectangles that ShowUnder stored, and calls
 * Hide when it is time. Hiding keeps the native window, so the next ShowUnder uses it again.
 */
#include "ZQClient/ui/windows/DropDownWindow.h"

#include <algorithm>

#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"

namespace {

constexpr std::uintptr_t kWatchTimer = 0x4444;
constexpr int kWatchEvery = 100; // milliseconds
constexpr int kGap = 8;

// Hide does not clear it, so GetShown tests that the window is visible and of this class.
HWND shown_last = nullptr;

} // namespace

ui::UiRect PlaceList(const ui::UiRect& button, ui::CSize size, const ui::UiRect& room)
{
    const int below = room.bottom - button.bottom - kGap;
    const int above = button.top - kGap - room.top;
    // Up only if the list does not fit below and there is more room above. In a room from 0 to 400
    // with a list 300 high, a button at 300 to 330 leaves 62 below and 292 above: the list opens
    // up, cut to 292, with its top at 0.
    const bool opens_up = below < std::min(size.cy, above);
    size.cy = std::min(size.cy, opens_up ? above : below);
    const int top = opens_up ? button.top - kGap - size.cy : button.bottom + kGap;
    return {{room.PlaceInside(size, button.GetCenter()).x, top}, size};
}

bool CDropDownWindow::Prepare(const ui::Control& button)
{
    return GetHWND() || Create(button.GetWindow()->GetHWND(), GetWindowClassName(), kPopupStyle,
                               WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE);
}

bool CDropDownWindow::ShowUnder(const ui::Control& button)
{
    const HWND owner = platform::GetTopLevel(button.GetWindow()->GetHWND());
    if (!platform::IsWindowEnabled(owner) || !Prepare(button))
        return false;
    // Must come before shown_last changes, because GetShown reads it.
    if (CDropDownWindow* other = GetShown(); other && other != this)
        other->Hide();
    shown_last = GetHWND();
    const bool was_shown = IsShown();
    button_ = GetScreenRect(button);
    owner_ = platform::GetWindowRect(owner);
    const ui::UiRect shadow = GetShadowCorner();
    const ui::UiRect screen = platform::MonitorFromPoint(button_.GetCenter()).work_area;
    // Sideways the pop-up keeps to the owner's window; up and down it may use the whole work area
    // of the screen.
    ui::UiRect room = ui::Intersection(owner_, screen);
    room = {room.left + std::max(shadow.left, kGap), screen.top, room.right - std::max(shadow.right, kGap),
            screen.bottom};
    const ui::CSize size = GetContentRect(GetHWND()).GetSize();
    const ui::CPoint corner = room.PlaceInside(size, PlaceList(button_, size, room).GetCenter());
    platform::SetWindowPos(GetHWND(), HWND_TOP, corner.x - shadow.left, corner.y - shadow.top, 0, 0,
                           SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    button.GetWindow()->SkipTooltip();
    if (!was_shown) {
        away_ = 0;
        // Enter or Space still being down means that a key opened it. The mouse may be far away
        // then and must not close it.
        follows_mouse_ = !platform::IsKeyDown(VK_RETURN) && !platform::IsKeyDown(VK_SPACE);
        platform::SetTimer(GetHWND(), kWatchTimer, kWatchEvery);
    }
    if (button.IsFocused()) {     // it was pressed, not only pointed at
        SetFocusControl(nullptr); // it begins anew
        platform::SetFocus(GetHWND());
        Paint();
        GoOnByKey();
    }
    return true;
}

void CDropDownWindow::Hide()
{
    platform::KillTimer(GetHWND(), kWatchTimer);
    // Asked before hiding, which takes the focus away.
    const bool had_focus = platform::GetFocus() == GetHWND();
    // ShowWindow tells whether it was visible before, so a second Hide does not call OnHidden
    // again.
    if (!platform::ShowWindow(GetHWND(), SW_HIDE))
        return;
    if (const HWND owner = platform::GetOwner(GetHWND()); had_focus && platform::IsWindowVisible(owner))
        platform::SetFocus(owner);
    OnHidden();
}

bool CDropDownWindow::IsShown() const
{
    return platform::IsWindowVisible(GetHWND());
}

CDropDownWindow* CDropDownWindow::GetShown()
{
    return platform::IsWindowVisible(shown_last) ? dynamic_cast<CDropDownWindow*>(ui::Window::FromHandle(shown_last))
                                                 : nullptr;
}

LRESULT CDropDownWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_TIMER && wParam == kWatchTimer)
        return WatchMouse(), 0;
    if ((message == WM_KEYDOWN && wParam == VK_ESCAPE) || (message == WM_SYSCOMMAND && (wParam & 0xFFF0) == SC_CLOSE))
        return Hide(), 0;
    if (message == WM_KEYDOWN && MoveInMenu(wParam, GetRoot()))
        return 0;
    return WindowImplBase::HandleMessage(message, wParam, lParam);
}

bool CDropDownWindow::IsMouseNear() const
{
    const ui::CPoint mouse = platform::GetCursorPos();
    return button_.Contains(mouse) || GetContentRect(GetHWND()).Contains(mouse) || IsCaptured();
}

void CDropDownWindow::WatchMouse()
{
    const HWND owner = platform::GetOwner(GetHWND());
    // Once the owner has moved, button_ no longer matches the screen, so the pop-up hides without
    // lingering.
    if (!platform::IsWindowVisible(owner) || !platform::IsWindowEnabled(owner) ||
        ui::UiRect(platform::GetWindowRect(owner)) != owner_)
        return Hide();
    const bool is_near = IsMouseNear();
    // Stays true once set: after the first visit of the mouse, or the loss of the focus, a pop-up
    // opened by a key closes like one opened by the mouse. With linger_ at 500 and a tick of 100,
    // the fifth tick away in a row hides it.
    follows_mouse_ = follows_mouse_ || is_near || platform::GetFocus() != GetHWND();
    away_ = is_near || !follows_mouse_ ? 0 : away_ + kWatchEvery;
    if (away_ >= linger_)
        Hide();
}
