/*
 * Keeps a list of monitors, each with its whole area and the part free of panels, and uses it to
 * find the monitor nearest to a point and to fit rectangles into it. The list is read when
 * Monitors finds it empty, so ForgetMonitors is all it takes to have it read anew. FollowScreen
 * does that, marks windows with must_fit and starts a timer; when it fires, KeepInside moves the
 * marked windows that do not fit.
 */
#include "platform/window/x11/Subjects.h"

#include <X11/extensions/Xrandr.h>

#include <algorithm>
#include <optional>
#include <string>

#include "platform/window/DesktopState.h"

namespace platform {

using namespace x11;

namespace {

constexpr int kManagerSettles = 1000; // milliseconds

std::vector<Monitor> monitors;

RECT ToRect(const std::vector<unsigned long>& numbers, std::size_t first)
{
    // Four numbers are x, y, width and height; 10, 20, 300, 200 become the edges 10, 20, 310, 220.
    // The caller makes sure that four are there.
    const auto at = [&](std::size_t i) { return static_cast<int>(numbers[first + i]); };
    return {at(0), at(1), at(0) + at(2), at(1) + at(3)};
}

// What the panels of other programs leave; nothing when there are none.
std::optional<RECT> WithoutPanels(const RECT& monitor)
{
    const Server& server = GetServer();
    const RECT screen = ForeignRect(server.root);
    std::optional<RECT> area;
    for (const unsigned long window : ReadNumbers(server.root, server.atoms._NET_CLIENT_LIST)) {
        const auto strut = ReadNumbers(window, server.atoms._NET_WM_STRUT_PARTIAL);
        // Twelve numbers: the thickness at left, right, top and bottom, then the first and last
        // pixel that each of these strips covers along its edge.
        if (strut.size() < 12)
            continue;
        // One panel anywhere is enough for an answer, even if it lies on another monitor: then
        // this one is free as a whole, and _NET_WORKAREA is not asked.
        if (!area)
            area = monitor;
        const auto at = [&](std::size_t i) { return static_cast<int>(strut[i]); };
        const auto covers = [&](const RECT& panel) { return !IsEmpty(Intersection(monitor, panel)); };
        // Struts count from the edge of the whole screen, not of the monitor. On a screen 1440
        // high, a panel of 40 at the bottom of a monitor that ends at 1080 reserves 400, and
        // bottom becomes 1040.
        const int right = screen.right - at(1);
        const int bottom = screen.bottom - at(3);
        // The last pixel is included, hence the + 1. Taking the larger edge lets several panels on
        // one side add up to the widest.
        if (covers({0, at(4), at(0), at(5) + 1}))
            area->left = std::max(area->left, at(0));
        if (covers({right, at(6), screen.right, at(7) + 1}))
            area->right = std::min(area->right, right);
        if (covers({at(8), 0, at(9) + 1, at(2)}))
            area->top = std::max(area->top, at(2));
        if (covers({at(10), bottom, at(11) + 1, screen.bottom}))
            area->bottom = std::min(area->bottom, bottom);
    }
    return area;
}

// The part of a monitor that no panel covers. _NET_WORKAREA is one for all monitors: beside a lower one with a panel
// they would lose that strip, too.
RECT ReadWorkArea(const RECT& monitor)
{
    const Server& server = GetServer();
    if (!server.has_window_manager)
        return monitor;
    const auto desktop = ReadNumbers(server.root, server.atoms._NET_CURRENT_DESKTOP);
    const std::string of_each = "_GTK_WORKAREAS_D" + std::to_string(desktop.empty() ? 0 : desktop[0]);
    const auto areas = ReadNumbers(server.root, XInternAtom(server.display, of_each.c_str(), False));
    // The first area that lies wholly within the monitor is taken as its own; one that reaches
    // beyond it belongs elsewhere.
    for (std::size_t i = 0; i + 4 <= areas.size(); i += 4)
        if (const RECT area = ToRect(areas, i); Same(Intersection(monitor, area), area))
            return area;
    if (const std::optional<RECT> area = WithoutPanels(monitor))
        return *area;
    const auto of_all = ReadNumbers(server.root, server.atoms._NET_WORKAREA);
    return of_all.size() < 4 ? monitor : Intersection(monitor, ToRect(of_all, 0));
}

// Steps across plus steps down to the area, 0 inside. The right and bottom edges are outside: with
// right at 1920, x = 1919 gives 0 and x = 1920 gives 1.
int Distance(const RECT& area, POINT point)
{
    const int x = std::max({area.left - point.x, 0, point.x - area.right + 1});
    const int y = std::max({area.top - point.y, 0, point.y - area.bottom + 1});
    return x + y;
}

// Leaves at least one monitor in the list, and at least one that is primary. MonitorFromPoint and
// MonitorFromWindow dereference what they find and count on both.
void ReadMonitors()
{
    Server& server = GetServer();
    monitors.clear();
    if (IsConnected()) {
        int count = 0;
        const std::unique_ptr<XRRMonitorInfo[], decltype(&XRRFreeMonitors)> found(
            XRRGetMonitors(server.display, server.root, True, &count), XRRFreeMonitors);
        for (int i = 0; i < count; ++i) {
            const XRRMonitorInfo& info = found[static_cast<std::size_t>(i)];
            Monitor monitor{{info.x, info.y, info.x + info.width, info.y + info.height}, {}, info.primary != 0};
            monitor.work_area = ReadWorkArea(monitor.area);
            // FitToScreen would shrink a window to nothing in an empty work area.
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

// A laptop that has left its large monitor would have the window's own buttons outside. Back there it lies as before.
void KeepInside(const Record& record)
{
    // The order matters: a window that is not at its normal place keeps its mark for a later
    // round, while any other uses it up here.
    if (!record->IsAtNormalPlace() || !std::exchange(record->must_fit, false))
        return;
    // A window still lying where it was fitted wants its earlier place. Moved from x = 2500 to
    // 1000 when a monitor went, it returns to 2500 with the monitor; if it was moved since, its
    // present place counts.
    const RECT wanted = Same(record->rectangle, record->fitted) ? record->before_fitted : record->rectangle;
    const RECT place = FitToScreen(wanted);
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
    ForgetMonitors();
    for (const auto& [window, record] : AllWindows())
        record->must_fit = record->managed && !record->owner;
    FitWindows();
}

void FitWindows()
{
    static unsigned settling = 0;
    // Each call starts the wait again, so a burst of changes ends in one round after the last of
    // them.
    StopLater(settling);
    settling = RunLater(kManagerSettles, [] { // some window managers see to it themselves
        settling = 0;
        // A copy, so that the loop does not walk the table of windows itself while KeepInside
        // moves them.
        const auto windows = AllWindows();
        for (const auto& [window, record] : windows)
            KeepInside(record);
    });
}

void FetchFromOutside(const Record& record)
{
    const RECT& place = record->normal;
    const POINT middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    // Only the middle counts: a window that sticks out over an edge stays, one whose middle is on
    // no monitor is fetched.
    if (Distance(MonitorFromPoint(middle).area, middle) == 0)
        return;
    record->must_fit = true;
    FitWindows();
}

void ForgetMonitors()
{
    monitors.clear();
}

} // namespace x11

const std::vector<Monitor>& Monitors()
{
    // Comes first because ReadMonitors falls back to a made-up monitor when there is no
    // connection.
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
    // Of equally near monitors the first in the list wins.
    return *std::min_element(Monitors().begin(), Monitors().end(), nearer);
}

RECT FitToScreen(const RECT& wanted)
{
    const RECT area = MonitorFromPoint({(wanted.left + wanted.right) / 2, (wanted.top + wanted.bottom) / 2}).work_area;
    const int width = std::min(wanted.right - wanted.left, area.right - area.left);
    const int height = std::min(wanted.bottom - wanted.top, area.bottom - area.top);
    // Too far right is corrected first, too far left last. In a work area from 0 to 1920, a window
    // from 1800 to 2200 keeps its width of 400 and goes to 1520.
    const int left = std::max(area.left, std::min(wanted.left, area.right - width));
    const int top = std::max(area.top, std::min(wanted.top, area.bottom - height));
    return {left, top, left + width, top + height};
}

Monitor MonitorFromWindow(HWND window)
{
    if (!IsWindow(window))
        return *std::find_if(Monitors().begin(), Monitors().end(), [](const Monitor& m) { return m.primary; });
    const RECT rectangle = GetWindowRect(window);
    return MonitorFromPoint({(rectangle.left + rectangle.right) / 2, (rectangle.top + rectangle.bottom) / 2});
}

} // namespace platform
