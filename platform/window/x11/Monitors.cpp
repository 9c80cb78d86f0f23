#include "platform/window/x11/Subjects.h"

#include <X11/extensions/Xrandr.h>

#include <algorithm>

namespace platform {

using namespace x11;

namespace {

constexpr int kManagerSettles = 1000; // milliseconds

std::vector<Monitor> monitors;

// The part of the desktop that no panel covers.
RECT ReadWorkArea()
{
    const Server& server = GetServer();
    if (!server.has_window_manager)
        return {};
    const auto area = ReadNumbers(server.root, server.atoms._NET_WORKAREA);
    if (area.size() < 4)
        return {};
    const auto at = [&](std::size_t i) { return static_cast<int>(area[i]); };
    return {at(0), at(1), at(0) + at(2), at(1) + at(3)};
}

int Distance(const RECT& area, POINT point)
{
    const int x = std::max({area.left - point.x, 0, point.x - area.right + 1});
    const int y = std::max({area.top - point.y, 0, point.y - area.bottom + 1});
    return x + y;
}

// As near to the wanted place as can be, and not smaller than it may get.
RECT FitInto(const RECT& area, const RECT& wanted, POINT least)
{
    const int width = std::max(least.x, std::min(wanted.right - wanted.left, area.right - area.left));
    const int height = std::max(least.y, std::min(wanted.bottom - wanted.top, area.bottom - area.top));
    const int left = std::max(area.left, std::min(wanted.left, area.right - width));
    const int top = std::max(area.top, std::min(wanted.top, area.bottom - height));
    return {left, top, left + width, top + height};
}

// A laptop that has left its large monitor would have the window's own buttons outside. Back there it lies as before.
void KeepInside(const Record& record)
{
    if (!record->IsAtNormalPlace() || !std::exchange(record->must_fit, false))
        return;
    const RECT wanted = Same(record->rectangle, record->fitted) ? record->before_fitted : record->rectangle;
    const POINT middle{(wanted.left + wanted.right) / 2, (wanted.top + wanted.bottom) / 2};
    const RECT place = FitInto(MonitorFromPoint(middle).work_area, wanted, record->manager.least);
    if (Same(place, record->rectangle))
        return;
    record->before_fitted = wanted;
    record->fitted = place;
    MoveWindow(record->handle, place.left, place.top, place.right - place.left, place.bottom - place.top, false);
}

} // namespace

namespace x11 {

void FollowScreen()
{
    ReadMonitors();
    for (const auto& [window, record] : AllWindows())
        record->must_fit = record->managed && !record->owner;
    FitWindows();
}

void FitWindows()
{
    static unsigned settling = 0;
    StopLater(settling);
    settling = RunLater(kManagerSettles, [] { // some window managers see to it themselves
        settling = 0;
        const auto windows = AllWindows();
        for (const auto& [window, record] : windows)
            KeepInside(record);
    });
}

void ReadMonitors()
{
    Server& server = GetServer();
    monitors.clear();
    if (IsConnected()) {
        int count = 0;
        const std::unique_ptr<XRRMonitorInfo[], decltype(&XRRFreeMonitors)> found(
            XRRGetMonitors(server.display, server.root, True, &count), XRRFreeMonitors);
        const RECT work_area = ReadWorkArea();
        for (int i = 0; i < count; ++i) {
            const XRRMonitorInfo& info = found[static_cast<std::size_t>(i)];
            Monitor monitor{{info.x, info.y, info.x + info.width, info.y + info.height}, {}, info.primary != 0};
            monitor.work_area = Intersection(monitor.area, work_area);
            if (IsEmpty(monitor.work_area))
                monitor.work_area = monitor.area;
            monitors.push_back(monitor);
        }
    }
    if (monitors.empty()) {
        RECT area{0, 0, 1920, 1080};
        if (IsConnected())
            area = {0, 0, DisplayWidth(server.display, 0), DisplayHeight(server.display, 0)};
        monitors.push_back({area, area, true});
    }
    if (std::none_of(monitors.begin(), monitors.end(), [](const Monitor& monitor) { return monitor.primary; }))
        monitors.front().primary = true;
}

} // namespace x11

const std::vector<Monitor>& Monitors()
{
    OpenDisplay();
    if (monitors.empty())
        ReadMonitors();
    return monitors;
}

Monitor MonitorFromPoint(POINT point)
{
    const auto nearer = [&](const Monitor& a, const Monitor& b) {
        return Distance(a.area, point) < Distance(b.area, point);
    };
    return *std::min_element(Monitors().begin(), Monitors().end(), nearer);
}

Monitor MonitorFromWindow(HWND window)
{
    if (!IsWindow(window))
        return *std::find_if(Monitors().begin(), Monitors().end(), [](const Monitor& m) { return m.primary; });
    const RECT rectangle = GetWindowRect(window);
    return MonitorFromPoint({(rectangle.left + rectangle.right) / 2, (rectangle.top + rectangle.bottom) / 2});
}

} // namespace platform
