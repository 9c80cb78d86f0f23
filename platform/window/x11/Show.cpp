/*
 * Moves a window between hidden, shown, minimised, maximised and full screen. The state lives in
 * the style bits and flags of the record; the X server, the window manager and the window
 * procedure are told from there. ShowWindow turns a command into calls of Show, Hide, Minimize,
 * Unminimize and SetMaximized, while SetFullScreen goes straight to TakePlaceOfState. Messages
 * sent on the way run the window's own code, which may destroy the window or change its state, so
 * alive and the style bits are looked at again afterwards. Owned windows go away with a minimised
 * owner and come back with it, by way of hidden_with_owner.
 */
#include "platform/window/x11/Subjects.h"

#include "platform/window/DesktopState.h"

// Whether a window shows, and as what: minimised, maximised, in full screen or none of them.
namespace platform {

using namespace x11;

namespace {

// Hide turns this reason into hidden_with_owner, which ShowOwned looks for later.
constexpr LPARAM ParentClosing = 1; // with WM_SHOWWINDOW: because its owner is minimised or comes back
constexpr LPARAM ParentOpening = 3;

// A managed window is withdrawn rather than just unmapped: XWithdrawWindow also sends the root a
// notice, by which the manager lets go of a window that is already unmapped because it is
// minimised.
void Unmap(const Record& record)
{
    if (!record->id)
        return;
    AwaitManager(record);
    if (record->managed)
        XWithdrawWindow(TheDisplay(), record->id, DefaultScreen(TheDisplay()));
    else
        XUnmapWindow(TheDisplay(), record->id);
    KeepMovesFromManager(record);
}

// GNOME holds back a window that leaves the full screen, and for good when it is hidden meanwhile.
void MapReleased(const Record& record)
{
    // This has to precede the mapping, or the window would appear while its content is still held
    // back.
    if (record->managed)
        XDeleteProperty(TheDisplay(), record->id, GetServer().atoms._XWAYLAND_ALLOW_COMMITS);
    XMapWindow(TheDisplay(), record->id);
}

// Goes down to the innermost owned windows first. One that is hidden already gets no mark, so it
// stays hidden when the owner returns.
void HideOwned(const Record& record)
{
    // Works on a copy, since Hide sends messages whose handlers may create or destroy owned
    // windows. Find then drops those that died meanwhile.
    for (const HWND window : std::vector(record->owned)) {
        const Record owned = Find(window);
        if (!owned)
            continue;
        HideOwned(owned);
        if (owned->Has(WS_VISIBLE))
            Hide(owned, ParentClosing);
    }
}

// From the back: each comes in front of those before it.
void ShowOwned(const Record& record)
{
    // A reversed copy: with owned {C, B, A}, A is shown first and C last.
    for (const HWND window : std::vector(record->owned.rbegin(), record->owned.rend())) {
        const Record owned = Find(window);
        if (owned && owned->hidden_with_owner)
            Show(owned, false, ParentOpening);
        // Its own owned windows are visited even if it was not hidden with its owner itself.
        if (owned && owned->alive)
            ShowOwned(owned);
    }
}

// The proposal is the work area, relative to the monitor, and the window may change it. With a
// monitor from 1920,0 to 3840,1080 and a panel of 30 at the top, it is position 0,30 and size 1920
// x 1050, which gives {1920, 30, 3840, 1080}.
RECT MaximizedRectangle(const Record& record)
{
    const Monitor monitor = MonitorFromWindow(record->handle);
    MINMAXINFO info;
    info.ptMaxPosition = {monitor.work_area.left - monitor.area.left, monitor.work_area.top - monitor.area.top};
    info.ptMaxSize = {monitor.work_area.right - monitor.work_area.left,
                      monitor.work_area.bottom - monitor.work_area.top};
    SendMessage(record->handle, WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&info));
    const int left = monitor.area.left + info.ptMaxPosition.x;
    const int top = monitor.area.top + info.ptMaxPosition.y;
    return {left, top, left + info.ptMaxSize.x, top + info.ptMaxSize.y};
}

// The window takes at once the place that its state is expected to give it; the window manager has the last word.
void TakePlaceOfState(const Record& record)
{
    // Full screen wins over maximised, and that over the normal rectangle. A maximised window that
    // leaves the full screen is therefore maximised again.
    const RECT next = record->full_screen        ? MonitorFromWindow(record->handle).area
                      : record->Has(WS_MAXIMIZE) ? MaximizedRectangle(record)
                                                 : record->normal;
    // Both this and the question for the maximised size run the window's code, hence the test of
    // alive after them.
    PublishLimits(record);
    if (!record->alive)
        return;
    // When the manager derives the place from the state, the rectangle is noted here but not sent
    // to the server as a request of its own.
    const bool by_manager = TellManagerState(record);
    // Has to be compared before TakeRectangle notes the new size in the record.
    const bool same_size = next.right - next.left == record->Width() && next.bottom - next.top == record->Height();
    TakeRectangle(record, next, {record->handle, nullptr, 0, 0, 0, 0, SWP_NOZORDER | SWP_FRAMECHANGED}, !by_manager);
    if (same_size)
        TellSize(record); // its kind has changed all the same
}

void SetMaximized(const Record& record, bool maximized)
{
    if (record->Has(WS_MAXIMIZE) == maximized)
        return;
    // The test above makes sure that the bit differs, so flipping it sets the wanted value.
    record->style ^= WS_MAXIMIZE;
    TakePlaceOfState(record);
}

} // namespace

namespace x11 {

void Map(const Record& record, bool activate)
{
    if (!record->id)
        return;
    if (record->managed) {
        WriteManagerState(record);
        // A user time of 0 asks the manager not to give the window the focus when it is mapped.
        // Without the property an earlier 0 no longer holds it back.
        if (activate)
            XDeleteProperty(TheDisplay(), record->id, GetServer().atoms._NET_WM_USER_TIME);
        else
            SetCardinal(record->id, GetServer().atoms._NET_WM_USER_TIME, 0);
    }
    // No manager stacks such a window, so it has to come to the front by itself.
    if (!record->IsChild() && !IsManagedNow(record))
        Raise(record);
    MapReleased(record);
    if (record->managed) // the window manager can work while the window paints
        XFlush(TheDisplay());
}

// The window hears WM_SHOWWINDOW before anything changes. The bit is set before Map, and
// InvalidateRect and the closing TakeRectangle then find the window visible.
void Show(const Record& record, bool activate, LPARAM reason)
{
    if (record->Has(WS_VISIBLE))
        return;
    SendMessage(record->handle, WM_SHOWWINDOW, 1, reason);
    PublishLimits(record);
    if (!record->alive || record->Has(WS_VISIBLE))
        return;
    // ShowOwned passes false for activate, which must not overwrite how the window was shown the
    // first time.
    if (reason != ParentOpening)
        record->shown_active = activate;
    HousePopUp(record);
    record->style |= WS_VISIBLE;
    record->hidden_with_owner = false;
    Map(record, activate && MayTakeKeys(record));
    InvalidateRect(record->handle, nullptr);
    // The rectangle is the present one: this tells the window that it shows, and the server
    // nothing.
    TakeRectangle(record, record->rectangle, {record->handle, nullptr, 0, 0, 0, 0, SWP_SHOWWINDOW | SWP_NOZORDER},
                  false);
    if (record->alive && !record->size_told) {
        TellMove(record);
        TellSize(record);
    }
}

// The mark is set ahead of the visibility test, so a plain Hide also reaches a window that went
// away with its owner: it clears the mark and returns.
void Hide(const Record& record, LPARAM reason)
{
    // One that ends while its owner is minimised does not come back with it.
    record->hidden_with_owner = reason == ParentClosing;
    if (!record->Has(WS_VISIBLE))
        return;
    SendMessage(record->handle, WM_SHOWWINDOW, 0, reason);
    // The handler may have destroyed the window or hidden it itself, and then the work is done.
    if (!record->alive || !record->Has(WS_VISIBLE))
        return;
    record->style &= ~WS_VISIBLE;
    Unmap(record);
    HideTooltip(record->handle);
    LeaveFocusOf(record);
    if (record->alive)
        TakeRectangle(record, record->rectangle,
                      {record->handle, nullptr, 0, 0, 0, 0, SWP_HIDEWINDOW | SWP_NOZORDER | SWP_NOACTIVATE}, false);
}

// WS_VISIBLE stays set while a window is minimised. With tell_server false, the window itself is
// neither iconified nor unmapped here.
void Minimize(const Record& record, bool tell_server)
{
    if (record->Has(WS_MINIMIZE))
        return;
    // Hiding the owned windows passes through LeaveFocusOf, which may change last_active, so the
    // old value is put back afterwards.
    const HWND last_active = record->last_active;
    HideOwned(record);
    if (!record->alive)
        return;
    record->last_active = last_active;
    record->style |= WS_MINIMIZE;
    if (tell_server && record->id && record->Has(WS_VISIBLE)) {
        TellManagerState(record);
        if (IsManagedNow(record))
            XIconifyWindow(TheDisplay(), record->id, DefaultScreen(TheDisplay()));
        else
            XUnmapWindow(TheDisplay(), record->id);
    }
    LeaveFocusOf(record);
    TellSize(record);
}

// Back from the task bar, to a maximised window when it was one.
void Unminimize(const Record& record, bool tell_server)
{
    if (!record->Has(WS_MINIMIZE))
        return;
    record->style &= ~WS_MINIMIZE;
    if (tell_server && record->id && record->Has(WS_VISIBLE)) {
        TellManagerState(record);
        // Mapping is also how a client asks the manager to bring back an iconified window.
        MapReleased(record);
        ForgetKeys(record);
    }
    TellSize(record);
    // The pop-ups come back before the focus does, since it may belong to one of them.
    if (record->alive)
        ShowOwned(record);
    if (record->alive)
        ReturnFocus(record);
}

void HideForDestruction(const Record& record)
{
    const Record parent = Find(record->parent);
    if (parent && parent->destroying)
        LeaveFocusOf(record); // it disappears with its parent
    else
        Hide(record);
}

} // namespace x11

// Returns whether the window was visible before, not whether the command worked. For a window of
// another program it is false.
bool ShowWindow(HWND window, int command)
{
    const Record record = Find(window);
    if (!record) {
        const ::Window id = ToId(window);
        if (id && IsConnected() && IsWindow(window))
            command == SW_HIDE ? XUnmapWindow(TheDisplay(), id) : XMapWindow(TheDisplay(), id);
        return false;
    }
    const bool was_visible = record->Has(WS_VISIBLE);
    if (command == SW_HIDE) {
        Hide(record);
        return was_visible;
    }
    const bool minimize = command == SW_MINIMIZE || command == SW_SHOWMINIMIZED || command == SW_SHOWMINNOACTIVE;
    const bool activate = !minimize && command != SW_SHOWNOACTIVATE && command != SW_SHOWNA;
    if (minimize) {
        // Shown first, so that WS_VISIBLE is set and Minimize passes the state on to the server.
        Show(record, false);
        if (record->alive)
            Minimize(record, true);
        return was_visible;
    }
    const bool was_minimized = record->Has(WS_MINIMIZE);
    // SW_SHOW and SW_SHOWNA leave a minimised window minimised.
    if (command != SW_SHOW && command != SW_SHOWNA)
        Unminimize(record, true);
    if (record->alive && command == SW_MAXIMIZE)
        SetMaximized(record, true);
    // SW_RESTORE undoes one step: a maximised window that was minimised comes back maximised, and
    // a second SW_RESTORE makes it normal.
    const bool restore = command == SW_SHOWNORMAL || (command == SW_RESTORE && !was_minimized);
    if (record->alive && restore)
        SetMaximized(record, false);
    if (record->alive)
        Show(record, activate);
    if (!record->alive || !activate || record->IsChild() || record->Has(WS_MINIMIZE))
        return was_visible;
    // After a return from the task bar the keys go to the window in use, which may be a pop-up.
    if (was_minimized && WindowInUse(window))
        SetForegroundWindow(WindowInUse(window));
    else
        ActivateShown(record);
    return was_visible;
}

// A minimised window counts as visible, as its bit stays set. The climb ends at a parent that has
// no record.
bool IsWindowVisible(HWND window)
{
    const Record record = Find(window);
    if (!record) {
        XWindowAttributes attributes;
        const ::Window id = ToId(window);
        return id && IsConnected() && XGetWindowAttributes(TheDisplay(), id, &attributes) &&
               attributes.map_state != IsUnmapped;
    }
    const Record parent = Find(record->parent);
    return record->Has(WS_VISIBLE) && (!parent || IsWindowVisible(record->parent));
}

// Stricter than IsWindowVisible: the window and its ancestors must be mapped, and a parent without
// a record makes the answer false.
bool IsWindowOnScreen(HWND window)
{
    const Record record = Find(window);
    return record && record->mapped && IsWindowVisible(window) && (!record->parent || IsWindowOnScreen(record->parent));
}

bool IsIconic(HWND window)
{
    const Record record = Find(window);
    return record && record->Has(WS_MINIMIZE);
}

void SetFullScreen(HWND window, bool full_screen)
{
    const Record record = Find(window);
    // The flag changes before TakePlaceOfState reads it, and an unchanged value does nothing.
    if (record && std::exchange(record->full_screen, full_screen) != full_screen)
        TakePlaceOfState(record);
}

bool IsFullScreen(HWND window)
{
    const Record record = Find(window);
    return record && record->full_screen;
}

// Stays true while the window is minimised or in full screen, since those states are kept apart
// from this bit.
bool IsZoomed(HWND window)
{
    const Record record = Find(window);
    return record && record->Has(WS_MAXIMIZE);
}

} // namespace platform
