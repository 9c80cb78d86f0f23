/*
 * Makes the child window that holds a preview's picture, passes its messages to a listener and
 * takes it down in steps. Retire only hides it and cuts off the listener, so the window still has
 * to be destroyed afterwards. RetireUntilEmpty leaves that to a timer.
 */
#include "SimplePlayer/preview/PreviewAnchorWindow.h"

#include "player/PlayerMessages.h"

namespace {

constexpr std::uintptr_t kEmptyTimer = 1;
constexpr int kWait = 1000; // milliseconds
constexpr int kMostWaits = 15;

} // namespace

CPreviewAnchorWindow* CPreviewAnchorWindow::CreateIn(HWND parent, const std::wstring& title, Listener listener)
{
    if (!platform::IsWindow(parent))
        return nullptr;
    auto* window = new CPreviewAnchorWindow;
    const UINT style = WS_CHILD | WS_CLIPCHILDREN;
    if (!window->Create(parent, title, style, WS_EX_TRANSPARENT, false, platform::GetClientRect(parent)))
        return nullptr;
    // Set after Create, so messages sent during creation do not reach the listener.
    window->listener_ = std::move(listener);
    return window;
}

void CPreviewAnchorWindow::Retire()
{
    listener_ = nullptr;
    ShowWindow(false);
}

void CPreviewAnchorWindow::RetireUntilEmpty()
{
    Retire();
    platform::SetTimer(GetHWND(), kEmptyTimer, kWait);
}

LRESULT CPreviewAnchorWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // The message hands over a char array that is freed here. The exchange leaves 0 in wParam, so
    // neither the listener nor the base class sees the freed pointer.
    if (message == UWM_PLAYER_STATE_CHANGED && (lParam == player::Ended || lParam == player::Failed))
        delete[] reinterpret_cast<char*>(std::exchange(wParam, 0)); // the engine has it in its own log
    if (message == WM_TIMER && wParam == kEmptyTimer) {
        // While a child remains, each tick adds one to waits_; the 15th destroys the window
        // regardless, after about 15 seconds.
        if (!platform::GetFirstChild(GetHWND()) || ++waits_ == kMostWaits)
            platform::DestroyWindow(GetHWND());
        return 0;
    }
    if (message == WM_NCHITTEST)
        return HTCLIENT;
    // Calls a copy, because the listener may lead to Retire, which clears listener_ while the call
    // is still running.
    if (const Listener listener = listener_;
        listener && (message >= WM_USER || message == WM_TIMER || message == WM_DESTROY))
        listener(message, wParam, lParam);
    return WindowImplBase::HandleMessage(message, wParam, lParam);
}
