#include "platform/window/x11/Subjects.h"

#include <algorithm>

// What the window manager is told, and what it decides by itself. It works on a request while we go on, so for a moment
// its answers are about what we wanted before.
namespace platform::x11 {

namespace {

constexpr int Patience = 250; // milliseconds

// False while the window manager may still be working on what we asked for; looks again later.
bool IsSettled(const Record& record)
{
    const std::int64_t wait = record->awaiting_manager_until - NowMilliseconds();
    if (wait <= 0)
        return true;
    if (!std::exchange(record->look_again, true)) {
        RunLater(static_cast<int>(wait) + 1, [record] {
            record->look_again = false;
            ReadState(record);
            ReadPlace(record);
        });
    }
    return false;
}

// A window as large as its monitor is to cover the panels too.
bool FillsMonitor(const Record& record)
{
    return record->managed && !record->owner && Same(record->rectangle, MonitorFromWindow(record->handle).area);
}

} // namespace

// The window manager answers for this window.
bool IsManagedNow(const Record& record)
{
    return record->managed && record->id && GetServer().has_window_manager;
}

void AwaitManager(const Record& record)
{
    if (IsManagedNow(record))
        record->awaiting_manager_until = NowMilliseconds() + Patience;
}

void ChangeManagerState(const Record& record, bool on, Atom first, Atom second)
{
    SendToRoot(record->id, GetServer().atoms._NET_WM_STATE, on, static_cast<long>(first), static_cast<long>(second), 1);
}

// Before a window is mapped the window manager reads its state from this property.
void WriteManagerState(const Record& record)
{
    const Atoms& atoms = GetServer().atoms;
    record->told_maximized = record->Has(WS_MAXIMIZE);
    record->told_full_screen = FillsMonitor(record) && !record->told_maximized;
    std::vector<Atom> state;
    if (record->told_maximized)
        state.insert(state.end(), {atoms._NET_WM_STATE_MAXIMIZED_HORZ, atoms._NET_WM_STATE_MAXIMIZED_VERT});
    if (record->told_full_screen)
        state.push_back(atoms._NET_WM_STATE_FULLSCREEN);
    if (record->extended_style & WS_EX_TOPMOST)
        state.push_back(atoms._NET_WM_STATE_ABOVE);
    if (record->owner || (record->extended_style & WS_EX_TOOLWINDOW))
        state.insert(state.end(), {atoms._NET_WM_STATE_SKIP_TASKBAR, atoms._NET_WM_STATE_SKIP_PAGER});
    SetAtoms(record->id, atoms._NET_WM_STATE, state.data(), static_cast<int>(state.size()));
}

void TellFullScreen(const Record& record)
{
    const bool full_screen = FillsMonitor(record) && !record->told_maximized;
    if (!IsManagedNow(record) || !record->Has(WS_VISIBLE) || full_screen == record->told_full_screen)
        return;
    record->told_full_screen = full_screen;
    ChangeManagerState(record, full_screen, GetServer().atoms._NET_WM_STATE_FULLSCREEN);
}

void ReadPlace(const Record& record)
{
    ::Window other;
    int x;
    int y;
    unsigned width;
    unsigned height;
    unsigned border;
    unsigned depth;
    if (!record->alive || !record->id || !record->Has(WS_VISIBLE) || record->Has(WS_MINIMIZE) ||
        !XGetGeometry(TheDisplay(), record->id, &other, &x, &y, &width, &height, &border, &depth))
        return;
    if (!record->IsChild())
        XTranslateCoordinates(TheDisplay(), record->id, GetServer().root, 0, 0, &x, &y, &other);
    const int right = x + (record->Width() > 0 ? static_cast<int>(width) : 0);
    const int bottom = y + (record->Height() > 0 ? static_cast<int>(height) : 0);
    const RECT now{x, y, right, bottom};
    if (Same(now, record->rectangle)) {
        record->awaiting_manager_until = 0;
        return;
    }
    if (IsSettled(record))
        TakeRectangle(record, now, {record->handle, nullptr, 0, 0, 0, 0, SWP_NOZORDER | SWP_NOACTIVATE}, false);
}

void ReadState(const Record& record)
{
    if (!record->alive || !IsManagedNow(record) || !record->Has(WS_VISIBLE) || !IsSettled(record))
        return;
    const Atoms& atoms = GetServer().atoms;
    const auto state = ReadNumbers(record->id, atoms.WM_STATE);
    if (!state.empty() && state[0] == IconicState)
        Minimize(record, false);
    else if (!state.empty() && state[0] == NormalState)
        Unminimize(record, false);
    if (!record->alive || !record->id)
        return;

    const auto flags = ReadNumbers(record->id, atoms._NET_WM_STATE);
    const bool maximized = std::count(flags.begin(), flags.end(), atoms._NET_WM_STATE_MAXIMIZED_HORZ) &&
                           std::count(flags.begin(), flags.end(), atoms._NET_WM_STATE_MAXIMIZED_VERT);
    if (maximized == record->told_maximized)
        return;
    record->told_maximized = maximized;
    if (record->Has(WS_MAXIMIZE) == maximized)
        return;
    record->style ^= WS_MAXIMIZE;
    TellSize(record);
    if (record->alive)
        ReadPlace(record);
}

} // namespace platform::x11
