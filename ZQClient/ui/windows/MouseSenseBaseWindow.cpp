#include "ZQClient/ui/windows/MouseSenseBaseWindow.h"

#include <utility>

#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"

LRESULT CMouseSenseBaseWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // The toolkit answers a leave with a move to nowhere; asking again then would bring leaves without end.
    if (message == WM_MOUSEMOVE && lParam != MAKELPARAM(-1, -1) && !std::exchange(tracks_mouse_, true))
        platform::TrackMouseLeave(GetHWND());
    if (message == WM_MOUSELEAVE)
        tracks_mouse_ = false;
    // At the start of its fade it is empty, so it loses a mouse that is there already.
    const bool has_left = message == WM_MOUSELEAVE && !GetContentRect(GetHWND()).Contains(platform::GetCursorPos());
    if (message == WM_KILLFOCUS || has_left)
        platform::ShowWindow(GetHWND(), SW_HIDE);
    return WindowImplBase::HandleMessage(message, wParam, lParam);
}
