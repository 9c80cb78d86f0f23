/*
 * Passes on to its parent what the engine posts, and keeps mouse input from moving or sizing the
 * picture by itself. HandleMessage sorts engine messages first, then hit tests and clicks, and
 * leaves the rest to the base class. SetBack and Retire change where engine messages end up: under
 * shifted numbers, or nowhere.
 */
#include "ZQClient/frame/player/PlayerAnchorWindow.h"

#include "platform/window/Window.h"

namespace {

bool IsFromEngine(UINT message)
{
    return message == UWM_PLAYER_TIME_CHANGED || message == UWM_PLAYER_STATE_CHANGED ||
           message == UWM_PLAYER_BUFFERING || message == UWM_PLAYER_VOLUME_CHANGED ||
           message == UWM_PLAYER_MUTE_CHANGED;
}

// For Ended and Failed, wParam owns a char array that somebody must delete; for other states it is
// no pointer to free.
void FreeErrorText(WPARAM wParam, LPARAM lParam)
{
    if (lParam == player::Ended || lParam == player::Failed)
        delete[] reinterpret_cast<char*>(wParam);
}

} // namespace

void CPlayerAnchorWindow::Retire()
{
    is_retired_ = true;
    ShowWindow(false);
}

LRESULT CPlayerAnchorWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    const HWND player = platform::GetParent(GetHWND());
    if (IsFromEngine(message)) {
        // Just the state change can carry text, so the other messages travel without a clean-up
        // function. A retired window runs it at once, since no one further on will take the text.
        const auto dropped = message == UWM_PLAYER_STATE_CHANGED ? FreeErrorText : nullptr;
        if (!is_retired_)
            platform::PostMessage(player, message + (is_back_ ? kBackMessages : 0), wParam, lParam, dropped);
        else if (dropped)
            dropped(wParam, lParam);
        return 0;
    }
    switch (message) {
    case WM_NCHITTEST:
        if (display_mode_ == DISPLAY_MODE_FULL_SCREEN)
            return HTCLIENT;
        // The frame and the caption are the player's; here nothing is to be moved or sized.
        return platform::SendMessage(player, message, wParam, lParam);
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONUP:
        platform::PostMessage(player, message, wParam, lParam);
        return 0;
    case WM_LBUTTONDBLCLK:
    case WM_NCLBUTTONDBLCLK:
        return 0;
    default:
        return WindowImplBase::HandleMessage(message, wParam, lParam);
    }
}
