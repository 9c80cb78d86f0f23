#include "ZQClient/ui/windows/WindowTools.h"

#include <glog/logging.h>

#include <algorithm>
#include <limits>
#include <set>

#include "platform/window/Window.h"
#include "utility/Window.h"

namespace {

std::multiset<HWND> held_windows;

} // namespace

bool CreateWindowLogged(ui::Window& window, HWND parent, const std::wstring& name, UINT style, const char* caller,
                        bool layered)
{
    if (platform::IsWindow(window.Create(parent, name, style, 0, layered)))
        return true;
    LOG(ERROR) << caller << " Window create failed. error code:" << ui::Window::GetLastCreateError();
    return false;
}

void HoldInput(HWND window)
{
    held_windows.insert(window);
    platform::EnableWindow(window, false);
}

void ReleaseInput(HWND window)
{
    if (const auto hold = held_windows.find(window); hold != held_windows.end())
        held_windows.erase(hold);
    if (!held_windows.contains(window))
        platform::EnableWindow(window, true);
}

void LayOutNow(ui::Window& window)
{
    window.GetRoot()->SetPos(platform::GetClientRect(window.GetHWND()));
}

ui::CSize FitLabelToText(ui::Label& label, int width)
{
    bool again = false;
    label.SetFixedWidth(ui::kStretch);
    const ui::CSize size = label.EstimateText({width, 1080}, again);
    label.SetFixedWidth(size.cx);
    label.SetFixedHeight(size.cy);
    return size;
}

bool BelongsTo(HWND window, HWND owner)
{
    while (window && window != owner)
        window = platform::GetParent(window);
    return window != nullptr;
}

HWND GetFamilyHead(HWND window)
{
    while (const HWND owner = platform::GetParent(window))
        window = owner;
    return window;
}

ui::UiRect GetContentRect(HWND window)
{
    ui::UiRect place = platform::GetWindowRect(window);
    if (const ui::Window* object = ui::Window::FromHandle(window))
        place.Deflate(object->GetShadowCorner());
    return place;
}

ui::UiRect GetScreenRect(const ui::Control& control)
{
    ui::UiRect place = control.GetPos();
    const ui::CPoint scrolled = control.GetScrollOffset();
    const POINT origin = platform::ClientToScreen(control.GetWindow()->GetHWND(), {-scrolled.x, -scrolled.y});
    place.Offset(origin.x, origin.y);
    return place;
}

int DistanceFromView(const ui::Control& control)
{
    const ui::Window* window = control.GetWindow();
    if (!window || !control.IsVisible() || !platform::IsWindowVisible(window->GetHWND()))
        return std::numeric_limits<int>::max();
    const ui::CSize view = window->GetWindowPos(true).GetSize();
    const ui::UiRect place = control.GetPosWithScrollOffset();
    return std::max({0, place.left - view.cx, -place.right}) + std::max({0, place.top - view.cy, -place.bottom});
}

bool IsMouseOver(const ui::Control& control)
{
    return control.GetPartInSight().Contains(
        platform::ScreenToClient(control.GetWindow()->GetHWND(), platform::GetCursorPos()));
}

bool IsMouseOverWindow(HWND window)
{
    return platform::IsWindowVisible(window) &&
           utility::window::IsPtInRect(platform::GetCursorPos(), platform::GetWindowRect(window));
}
