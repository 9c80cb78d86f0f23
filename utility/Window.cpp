#include "utility/Window.h"

#include "platform/window/Window.h"

namespace utility::window {

int IsWindowVisible(HWND window)
{
    return window && platform::IsWindow(window) && (platform::GetWindowStyle(window) & WS_VISIBLE);
}

int ShowTaskbarIcon(HWND window, int show)
{
    if (!platform::IsWindow(window))
        return 0;
    const UINT style = platform::GetWindowExtendedStyle(window) & ~WS_EX_TOOLWINDOW;
    platform::SetWindowExtendedStyle(window, show ? style : style | WS_EX_TOOLWINDOW);
    return 1;
}

int IsPtInRect(POINT point, RECT rectangle)
{
    return point.x >= rectangle.left && point.x <= rectangle.right && point.y >= rectangle.top &&
           point.y <= rectangle.bottom;
}

void CenterShowWindow(HWND window)
{
    if (HWND parent = platform::GetParent(window))
        return CenterShowWindow(window, parent);
    if (!platform::IsWindow(window))
        return;
    // With neither parent nor owner, the monitor is the place to be in the middle of.
    const RECT area = platform::MonitorFromWindow(window).work_area;
    const RECT own = platform::GetWindowRect(window);
    platform::SetWindowPos(window, nullptr, (area.left + area.right - own.right + own.left) / 2,
                           (area.top + area.bottom - own.bottom + own.top) / 2, 0, 0,
                           SWP_SHOWWINDOW | SWP_NOACTIVATE | SWP_NOZORDER | SWP_NOSIZE);
}

void CenterShowWindow(HWND window, HWND reference)
{
    if (!platform::IsWindow(window) || !platform::IsWindow(reference))
        return;
    const RECT outer = platform::GetWindowRect(reference);
    const RECT own = platform::GetWindowRect(window);
    int x = (outer.right - outer.left) / 2 - (own.right - own.left) / 2;
    int y = (outer.bottom - outer.top) / 2 - (own.bottom - own.top) / 2;
    if (!(platform::GetWindowStyle(window) & WS_CHILD)) {
        x += outer.left;
        y += outer.top;
    }
    platform::SetWindowPos(window, nullptr, x, y, 0, 0, SWP_SHOWWINDOW | SWP_NOACTIVATE | SWP_NOZORDER | SWP_NOSIZE);
}

} // namespace utility::window
