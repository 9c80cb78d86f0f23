// Full screen and the small window that stays on top.

#include "ZQClient/frame/player/PlayerWndChildWnd.h"

#include "ZQClient/frame/player/PlayerAnchorWindow.h"
#include "ZQClient/frame/player/cover/PlayerSimplifiedCoverWindow.h"
#include "ZQClient/frame/player/sidebar/PlayerSidebarWindow.h"
#include "platform/window/DesktopState.h"
#include "platform/window/Window.h"

// The mode is stored before the windows hear of it, because CreateAnchor hands display_mode_ to
// anchors that are made later. Anchor, cover and sidebar may each be missing.
void CPlayerWndChildWnd::SetDisplayMode(int mode)
{
    display_mode_ = mode;
    if (front_.anchor)
        front_.anchor->SetDisplayMode(mode);
    if (cover_)
        cover_->SetWindowMode(mode);
    if (sidebar_)
        sidebar_->SetDisplayMode(mode);
    UpdateAnchorLayout();
}

// The viewer has used the window manager's own keys or menu.
void CPlayerWndChildWnd::FollowDesktop()
{
    // Both calls return early when is_full_screen_ already agrees with the desktop, so this may
    // also run after changes that have nothing to do with full screen.
    if (platform::IsFullScreen(GetHWND()))
        EnterFullScreen();
    else
        ExitFullScreen();
    const bool topmost = platform::GetWindowExtendedStyle(GetHWND()) & WS_EX_TOPMOST;
    ShowTopmostButtons(topmost);
    if (display_mode_ != DISPLAY_MODE_SMALL_WINDOW)
        ShowMainFrameButton(!topmost);
}

void CPlayerWndChildWnd::EnterFullScreen()
{
    if (is_full_screen_)
        return;
    // FollowDesktop may come here with the window already full screen, so refusing means taking it
    // back out, not just returning.
    if (!cover_ || !cover_->HasControls()) // nothing would lead out of it
        return platform::SetFullScreen(GetHWND(), false);
    // Read before SetDisplayMode overwrites it. From the small window this is
    // DISPLAY_MODE_SMALL_WINDOW, to which ExitFullScreen then returns with the sidebar still
    // hidden.
    mode_before_full_screen_ = display_mode_;
    platform::SetFullScreen(GetHWND(), true);
    platform::SetForegroundWindow(GetHWND());
    ShowSidebarArea(false); // lays the picture out in its new size
    is_full_screen_ = true;
    front_.record.isFullScreen = true;
    SetDisplayMode(DISPLAY_MODE_FULL_SCREEN);
}

void CPlayerWndChildWnd::ExitFullScreen()
{
    if (!is_full_screen_)
        return;
    is_full_screen_ = false;
    front_.record.isFullScreen = false;
    if (cover_)
        cover_->ShowFullScreenSidebar(false);
    platform::SetFullScreen(GetHWND(), false);
    ShowSidebarArea(mode_before_full_screen_ == DISPLAY_MODE_NORMAL);
    SetDisplayMode(mode_before_full_screen_);
}

void CPlayerWndChildWnd::EnterSmallWindowMode()
{
    if (display_mode_ == DISPLAY_MODE_SMALL_WINDOW)
        return;
    // Leaving full screen first puts display_mode_ back: going from normal to full screen to the
    // small window leaves DISPLAY_MODE_NORMAL in mode_before_small_window_.
    if (is_full_screen_)
        ExitFullScreen();
    mode_before_small_window_ = display_mode_;
    if (cover_) {
        cover_->TogglePopup(false);
        for (const int tip : {CPlayerSimplifiedCoverWindow::TIP_VIP, CPlayerSimplifiedCoverWindow::TIP_LOGIN,
                              CPlayerSimplifiedCoverWindow::TIP_SKIP})
            cover_->HideTip(tip);
    }
    ShowSidebarArea(false);
    if (EnterSmallWindow())
        SetDisplayMode(DISPLAY_MODE_SMALL_WINDOW);
}

int CPlayerWndChildWnd::LeaveSmallWindow(bool closing)
{
    if (display_mode_ != DISPLAY_MODE_SMALL_WINDOW)
        return 1;
    RestoreWindowFromSmallWindow();
    ShowSidebarArea(mode_before_small_window_ == DISPLAY_MODE_NORMAL);
    SetDisplayMode(mode_before_small_window_);

    // Copied first, since ForgetAfterSmallWindow empties the member. It runs last, when window and
    // mode are restored, and is dropped when the window closes.
    const auto show = after_small_window_;
    ForgetAfterSmallWindow();
    if (show && !closing)
        show();
    return 1;
}

void CPlayerWndChildWnd::ShowInWholeWindow(std::function<void()> show)
{
    ExitFullScreen();
    // Checked only after ExitFullScreen, which may have led back to the small window. Then show
    // waits for LeaveSmallWindow, and a later request replaces one that still waits.
    if (display_mode_ != DISPLAY_MODE_SMALL_WINDOW)
        return show();
    after_small_window_ = std::move(show);
    if (cover_)
        cover_->ShowExitSmallWindow(true);
}

void CPlayerWndChildWnd::ForgetAfterSmallWindow()
{
    if (std::exchange(after_small_window_, nullptr) && cover_)
        cover_->ShowExitSmallWindow(false);
}
