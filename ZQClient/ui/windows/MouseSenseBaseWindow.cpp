#include "ZQClient/ui/windows/MouseSenseBaseWindow.h"

#include <utility>

#include "platform/window/Window.h"

LRESULT CMouseSenseBaseWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_MOUSEMOVE && !std::exchange(tracks_mouse_, true))
        platform::TrackMouseLeave(GetHWND());
    if (message == WM_MOUSELEAVE)
        tracks_mouse_ = false;
    if (message == WM_KILLFOCUS || message == WM_MOUSELEAVE)
        platform::ShowWindow(GetHWND(), SW_HIDE);
    return WindowImplBase::HandleMessage(message, wParam, lParam);
}
