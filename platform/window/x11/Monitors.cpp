#include "platform/window/x11/Subjects.h"

#include <X11/extensions/Xrandr.h>

#include <algorithm>

namespace platform {

using namespace x11;

namespace {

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

} // namespace

namespace x11 {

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
