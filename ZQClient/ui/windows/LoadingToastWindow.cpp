/*
 * Shows a loading notice that the viewer may or may not be able to close. The close button, Esc
 * and a close request meet in CloseByViewer, which hides the window, posts WM_CLOSE and then tells
 * the callbacks. When the notice is not closable, Esc stays unhandled and GetCloseParent names the
 * parent to be closed instead.
 */
#include "ZQClient/ui/windows/LoadingToastWindow.h"

#include "ZQClient/ui/windows/NothingWindow.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"
#include "uikit/controls/Button.h"

CLoadingToastWindow::CLoadingToastWindow(bool closable, std::wstring text_id, Callback on_close)
    : close_callbacks{std::move(on_close)}, closable_(closable), text_id_(std::move(text_id))
{
}

void CLoadingToastWindow::ShowWindow(bool show, bool take_focus)
{
    WindowImplBaseSysCmdCloseThis::ShowWindow(show, take_focus);
    // Draws at once instead of waiting for the next paint message, so the notice is seen even if
    // the thread is busy next.
    if (show)
        Paint();
}

void CLoadingToastWindow::InitWindow()
{
    auto* close = GetRoot()->FindSubControl<ui::Button>(L"close_btn");
    auto* tip = GetRoot()->FindSubControl<ui::Label>(L"tip");
    if (!close || !tip)
        return;
    WhenClicked(*close, [this] { CloseByViewer(); });
    close->SetFadeVisible(closable_);
    tip->SetTextId(text_id_);
    tip->SetFadeVisible(!text_id_.empty());
}

// It goes at any moment, and the click for its button would hit what was waited for.
LRESULT CLoadingToastWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // For this message wParam is zero when the window is about to hide. It comes before that
    // happens, so the button's place on the screen can still be read.
    const ui::Control* close = closable_ && message == WM_SHOWWINDOW && !wParam ? FindControl(L"close_btn") : nullptr;
    if (close)
        platform::IgnorePresses(GetScreenRect(*close));
    return WindowImplBaseSysCmdCloseThis::HandleMessage(message, wParam, lParam);
}

// Who closes one that can't be closed closes the window that waits.
HWND CLoadingToastWindow::GetCloseParent(HWND window) const
{
    const bool is_passed = window == GetHWND() || dynamic_cast<CNothingWindow*>(ui::Window::FromHandle(window));
    return !closable_ && is_passed ? platform::GetParent(window) : nullptr;
}

LRESULT CLoadingToastWindow::OnKeyDown(UINT, WPARAM key, LPARAM, bool& handled)
{
    handled = key == VK_ESCAPE && closable_;
    if (handled)
        CloseByViewer();
    return 0;
}

LRESULT CLoadingToastWindow::OnCloseRequest(UINT, WPARAM, LPARAM, bool&)
{
    CloseByViewer();
    return 0;
}

void CLoadingToastWindow::CloseByViewer()
{
    // The loop below works on a local list, because a callback may destroy this object. Moving the
    // list also means that those who wait are not called a second time.
    std::vector<Callback> callbacks = std::move(close_callbacks);
    callbacks.insert(callbacks.begin(), on_closed);
    platform::ShowWindow(GetHWND(), SW_HIDE);
    PostMessage(WM_CLOSE);
    for (const Callback& callback : callbacks) {
        if (callback)
            callback();
    }
}

bool IsLoadingToast(HWND window)
{
    return dynamic_cast<CLoadingToastWindow*>(ui::Window::FromHandle(window));
}
