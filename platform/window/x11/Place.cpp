#include <algorithm>

#include "platform/window/x11/Subjects.h"

// Where a window is, whether it shows, and what lies above it.
namespace platform {

using namespace x11;

namespace {

constexpr int ManagerPatience = 250; // milliseconds
constexpr LPARAM ParentClosing = 1;  // with WM_SHOWWINDOW: because its owner is minimised or comes back
constexpr LPARAM ParentOpening = 3;

Display* TheDisplay()
{
    return GetServer().display;
}

// The window manager answers for this window.
bool IsManagedNow(const Record& record)
{
    return record->managed && record->id && GetServer().has_window_manager;
}

void AwaitManager(const Record& record)
{
    if (IsManagedNow(record))
        record->awaiting_manager_until = NowMilliseconds() + ManagerPatience;
}

// False while the window manager may still be working on what we asked for; looks again later.
bool IsSettled(const Record& record, void (*look)(const Record&))
{
    const std::int64_t wait = record->awaiting_manager_until - NowMilliseconds();
    if (wait <= 0)
        return true;
    if (!std::exchange(record->look_again, true)) {
        RunLater(static_cast<int>(wait) + 1, [record, look] {
            record->look_again = false;
            if (record->alive && record->id)
                look(record);
        });
    }
    return false;
}

void ChangeManagerState(const Record& record, bool on, Atom first, Atom second = NoXid)
{
    SendToRoot(record->id, GetServer().atoms._NET_WM_STATE, on, static_cast<long>(first), static_cast<long>(second), 1);
}

// A window as large as its monitor is to cover the panels too.
bool FillsMonitor(const Record& record)
{
    return record->managed && !record->owner && Same(record->rectangle, MonitorFromWindow(record->handle).area);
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

void SendRectangle(const Record& record)
{
    if (!record->id)
        return;
    if (IsManagedNow(record) && record->Has(WS_VISIBLE)) {
        const Atoms& atoms = GetServer().atoms;
        const bool full_screen = FillsMonitor(record) && !record->told_maximized;
        if (full_screen != record->told_full_screen) {
            record->told_full_screen = full_screen;
            ChangeManagerState(record, full_screen, atoms._NET_WM_STATE_FULLSCREEN);
        }
    }
    AwaitManager(record);
    XMoveResizeWindow(TheDisplay(), record->id, record->rectangle.left, record->rectangle.top,
                      static_cast<unsigned>(std::clamp(record->Width(), 1, 32767)),
                      static_cast<unsigned>(std::clamp(record->Height(), 1, 32767)));
}

WPARAM SizeKind(const Record& record)
{
    if (record->Has(WS_MINIMIZE))
        return SIZE_MINIMIZED;
    return record->Has(WS_MAXIMIZE) ? SIZE_MAXIMIZED : SIZE_RESTORED;
}

void TellSize(const Record& record)
{
    record->size_told = true;
    if (record->alive)
        SendMessage(record->handle, WM_SIZE, SizeKind(record), MAKELPARAM(record->Width(), record->Height()));
}

void TellMove(const Record& record)
{
    if (record->alive)
        SendMessage(record->handle, WM_MOVE, 0, MAKELPARAM(record->rectangle.left, record->rectangle.top));
}

void TellPlace(const Record& record, WINDOWPOS place)
{
    SendMessage(record->handle, WM_WINDOWPOSCHANGED, 0, reinterpret_cast<LPARAM>(&place));
    if (!(place.flags & SWP_NOMOVE))
        TellMove(record);
    if (!(place.flags & SWP_NOSIZE))
        TellSize(record);
}

// Everything that moves or resizes a window ends here.
void TakeRectangle(const Record& record, const RECT& next, WINDOWPOS place, bool tell_server)
{
    const RECT before = record->rectangle;
    const bool moved = next.left != before.left || next.top != before.top;
    const bool sized = next.right - next.left != record->Width() || next.bottom - next.top != record->Height();
    record->rectangle = next;
    const Record parent = Find(record->parent);
    if (parent && (moved || sized || (place.flags & (SWP_SHOWWINDOW | SWP_HIDEWINDOW))))
        ShapeForChildren(parent);
    if (!record->Has(WS_MAXIMIZE | WS_MINIMIZE))
        record->normal = next;
    if (tell_server && (moved || sized))
        SendRectangle(record);
    place.x = next.left;
    place.y = next.top;
    place.cx = record->Width();
    place.cy = record->Height();
    place.flags |= (moved ? 0 : SWP_NOMOVE) | (sized ? 0 : SWP_NOSIZE);
    if (moved)
        place.flags &= ~SWP_NOMOVE;
    if (sized)
        place.flags &= ~SWP_NOSIZE;
    if (sized)
        InvalidateRect(record->handle, nullptr);
    constexpr UINT nothing = SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER;
    if ((place.flags & nothing) != nothing || (place.flags & (SWP_SHOWWINDOW | SWP_HIDEWINDOW | SWP_FRAMECHANGED)))
        TellPlace(record, place);
}

// ---- Order

void RaiseWithOwned(const Record& record)
{
    XRaiseWindow(TheDisplay(), record->id);
    for (auto owned = record->owned.rbegin(); owned != record->owned.rend(); ++owned) {
        const Record above = Find(*owned);
        if (above && above->id && above->Has(WS_VISIBLE))
            RaiseWithOwned(above);
    }
}

void RaiseTopmost()
{
    for (auto window = TopLevels().rbegin(); window != TopLevels().rend(); ++window) {
        const Record record = Find(*window);
        if (record->id && record->Has(WS_VISIBLE) && (record->extended_style & WS_EX_TOPMOST))
            RaiseWithOwned(record);
    }
}

// Behind that window, or in front of all without one.
void Reorder(std::vector<HWND>& order, HWND window, HWND above)
{
    std::erase(order, window);
    const auto place = above ? std::find(order.begin(), order.end(), above) : order.end();
    order.insert(place == order.end() ? order.begin() : place + 1, window);
}

void NoteOrder(const Record& record, HWND above)
{
    const Record parent = Find(record->parent);
    const Record owner = Find(record->owner);
    Reorder(parent ? parent->children : TopLevels(), record->handle, above);
    if (owner)
        Reorder(owner->owned, record->handle, above);
}

void PutBelow(const Record& record, HWND above)
{
    NoteOrder(record, above);
    if (IsManagedNow(record) && record->Has(WS_VISIBLE)) {
        constexpr long from_a_pager = 2; // which may order windows as it likes
        SendToRoot(record->id, GetServer().atoms._NET_RESTACK_WINDOW, from_a_pager, static_cast<long>(ToId(above)),
                   Below);
        return;
    }
    XWindowChanges changes{};
    changes.sibling = ToId(above);
    changes.stack_mode = Below;
    XConfigureWindow(TheDisplay(), record->id, CWSibling | CWStackMode, &changes);
}

void Raise(const Record& record)
{
    NoteOrder(record, nullptr);
    if (record->IsChild() || IsManagedNow(record)) {
        XRaiseWindow(TheDisplay(), record->id);
        return;
    }
    RaiseWithOwned(record);
    if (!(record->extended_style & WS_EX_TOPMOST))
        RaiseTopmost();
}

void Restack(const Record& record, HWND insert_after)
{
    if (!record->id)
        return;
    if (insert_after == HWND_TOPMOST || insert_after == HWND_NOTOPMOST) {
        const UINT style = record->extended_style & ~WS_EX_TOPMOST;
        SetWindowExtendedStyle(record->handle, insert_after == HWND_TOPMOST ? style | WS_EX_TOPMOST : style);
    }
    if (insert_after == HWND_BOTTOM)
        XLowerWindow(TheDisplay(), record->id);
    else if (ToId(insert_after))
        PutBelow(record, insert_after);
    else
        Raise(record);
}

// ---- Showing

void Map(const Record& record, bool activate)
{
    if (!record->id)
        return;
    if (record->managed) {
        WriteManagerState(record);
        AwaitManager(record);
        if (activate)
            XDeleteProperty(TheDisplay(), record->id, GetServer().atoms._NET_WM_USER_TIME);
        else
            SetCardinal(record->id, GetServer().atoms._NET_WM_USER_TIME, 0);
    }
    XMapWindow(TheDisplay(), record->id);
    if (!record->IsChild() && !IsManagedNow(record))
        Raise(record);
}

void Unmap(const Record& record)
{
    if (!record->id)
        return;
    if (record->managed)
        XWithdrawWindow(TheDisplay(), record->id, DefaultScreen(TheDisplay()));
    else
        XUnmapWindow(TheDisplay(), record->id);
}

void Show(const Record& record, bool activate, LPARAM reason = 0)
{
    if (record->Has(WS_VISIBLE))
        return;
    SendMessage(record->handle, WM_SHOWWINDOW, 1, reason);
    if (!record->alive || record->Has(WS_VISIBLE))
        return;
    record->style |= WS_VISIBLE;
    record->hidden_with_owner = false;
    Map(record, activate);
    InvalidateRect(record->handle, nullptr);
    TakeRectangle(record, record->rectangle, {record->handle, nullptr, 0, 0, 0, 0, SWP_SHOWWINDOW | SWP_NOZORDER},
                  false);
    if (record->alive && !record->size_told) {
        TellMove(record);
        TellSize(record);
    }
}

void Hide(const Record& record, LPARAM reason = 0)
{
    if (!record->Has(WS_VISIBLE))
        return;
    SendMessage(record->handle, WM_SHOWWINDOW, 0, reason);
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

void HideOwned(const Record& record)
{
    for (const HWND window : std::vector(record->owned)) {
        const Record owned = Find(window);
        if (!owned || !owned->Has(WS_VISIBLE))
            continue;
        HideOwned(owned);
        Hide(owned, ParentClosing);
        owned->hidden_with_owner = true;
    }
}

void ShowOwned(const Record& record)
{
    for (const HWND window : std::vector(record->owned)) {
        const Record owned = Find(window);
        if (!owned || !owned->hidden_with_owner)
            continue;
        Show(owned, false, ParentOpening);
        if (owned->alive)
            ShowOwned(owned);
    }
}

void Minimize(const Record& record, bool tell_server)
{
    if (record->Has(WS_MINIMIZE))
        return;
    HideOwned(record);
    if (!record->alive)
        return;
    record->style |= WS_MINIMIZE;
    if (tell_server && record->id && record->Has(WS_VISIBLE)) {
        AwaitManager(record);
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
        AwaitManager(record);
        XMapWindow(TheDisplay(), record->id);
    }
    TellSize(record);
    if (record->alive)
        ShowOwned(record);
}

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

void SetMaximized(const Record& record, bool maximized)
{
    if (record->Has(WS_MAXIMIZE) == maximized)
        return;
    const RECT next = maximized ? MaximizedRectangle(record) : record->normal;
    if (!record->alive)
        return;
    record->style ^= WS_MAXIMIZE;
    if (IsManagedNow(record) && record->Has(WS_VISIBLE) && record->told_maximized != maximized) {
        const Atoms& atoms = GetServer().atoms;
        record->told_maximized = maximized;
        ChangeManagerState(record, maximized, atoms._NET_WM_STATE_MAXIMIZED_HORZ, atoms._NET_WM_STATE_MAXIMIZED_VERT);
    }
    const bool same_size = next.right - next.left == record->Width() && next.bottom - next.top == record->Height();
    TakeRectangle(record, next, {record->handle, nullptr, 0, 0, 0, 0, SWP_NOZORDER | SWP_FRAMECHANGED}, true);
    if (same_size)
        TellSize(record); // its kind has changed all the same
}

// ---- Windows of other processes

bool PlaceForeign(HWND window, int x, int y, int width, int height, UINT flags)
{
    const ::Window id = ToId(window);
    if (!IsWindow(window))
        return false;
    XWindowChanges changes{};
    changes.x = x;
    changes.y = y;
    changes.width = std::max(width, 1);
    changes.height = std::max(height, 1);
    const unsigned mask = (flags & SWP_NOMOVE ? 0 : CWX | CWY) | (flags & SWP_NOSIZE ? 0 : CWWidth | CWHeight);
    if (mask)
        XConfigureWindow(TheDisplay(), id, mask, &changes);
    if (flags & SWP_SHOWWINDOW)
        XMapWindow(TheDisplay(), id);
    if (flags & SWP_HIDEWINDOW)
        XUnmapWindow(TheDisplay(), id);
    return true;
}

RECT ForeignRect(::Window id)
{
    XWindowAttributes attributes;
    if (!id || !IsConnected() || !XGetWindowAttributes(TheDisplay(), id, &attributes))
        return {};
    int x = 0;
    int y = 0;
    ::Window child;
    XTranslateCoordinates(TheDisplay(), id, GetServer().root, 0, 0, &x, &y, &child);
    return {x, y, x + attributes.width, y + attributes.height};
}

} // namespace

namespace x11 {

POINT ScreenOrigin(const Record& record)
{
    if (!record->IsChild())
        return {record->rectangle.left, record->rectangle.top};
    const Record parent = Find(record->parent);
    POINT origin;
    if (parent) {
        origin = ScreenOrigin(parent);
    } else {
        const RECT foreign = ForeignRect(ToId(record->parent));
        origin = {foreign.left, foreign.top};
    }
    return {origin.x + record->rectangle.left, origin.y + record->rectangle.top};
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
    if (!record->Has(WS_VISIBLE) || record->Has(WS_MINIMIZE) || !record->id ||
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
    if (IsSettled(record, ReadPlace))
        TakeRectangle(record, now, {record->handle, nullptr, 0, 0, 0, 0, SWP_NOZORDER | SWP_NOACTIVATE}, false);
}

void ReadState(const Record& record)
{
    if (!IsManagedNow(record) || !record->Has(WS_VISIBLE) || !IsSettled(record, ReadState))
        return;
    const Atoms& atoms = GetServer().atoms;
    const auto read = [&](Atom property, Atom type) {
        Atom actual;
        int format;
        unsigned long count = 0;
        unsigned long rest;
        unsigned char* value = nullptr;
        std::vector<unsigned long> values;
        if (XGetWindowProperty(TheDisplay(), record->id, property, 0, 64, False, type, &actual, &format, &count, &rest,
                               &value) == 0 &&
            format == 32)
            values.assign(reinterpret_cast<unsigned long*>(value), reinterpret_cast<unsigned long*>(value) + count);
        if (value)
            XFree(value);
        return values;
    };
    const auto state = read(atoms.WM_STATE, atoms.WM_STATE);
    if (!state.empty() && state[0] == IconicState)
        Minimize(record, false);
    else if (!state.empty() && state[0] == NormalState)
        Unminimize(record, false);
    if (!record->alive || !record->id)
        return;

    const auto flags = read(atoms._NET_WM_STATE, XA_ATOM);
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

void HideForDestruction(const Record& record)
{
    const Record parent = Find(record->parent);
    if (parent && parent->destroying)
        LeaveFocusOf(record); // it disappears with its parent
    else
        Hide(record);
}

} // namespace x11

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
        Show(record, false);
        if (record->alive)
            Minimize(record, true);
        return was_visible;
    }
    const bool was_minimized = record->Has(WS_MINIMIZE);
    if (command != SW_SHOW && command != SW_SHOWNA)
        Unminimize(record, true);
    if (record->alive && command == SW_MAXIMIZE)
        SetMaximized(record, true);
    const bool restore = command == SW_SHOWNORMAL || (command == SW_RESTORE && !was_minimized);
    if (record->alive && restore)
        SetMaximized(record, false);
    if (record->alive)
        Show(record, activate);
    if (record->alive && activate && !record->IsChild() && !record->Has(WS_MINIMIZE))
        SetForegroundWindow(window);
    return was_visible;
}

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

bool IsIconic(HWND window)
{
    const Record record = Find(window);
    return record && record->Has(WS_MINIMIZE);
}

bool IsZoomed(HWND window)
{
    const Record record = Find(window);
    return record && record->Has(WS_MAXIMIZE);
}

void SetWindowExtendedStyle(HWND window, UINT style)
{
    const Record record = Find(window);
    if (!record)
        return;
    const UINT changed = record->extended_style ^ style;
    record->extended_style = style;
    if ((changed & WS_EX_TOPMOST) && IsManagedNow(record) && record->Has(WS_VISIBLE))
        ChangeManagerState(record, style & WS_EX_TOPMOST, GetServer().atoms._NET_WM_STATE_ABOVE);
    if (changed & WS_EX_TRANSPARENT)
        ShapeForMouse(record);
}

bool SetWindowPos(HWND window, HWND insert_after, int x, int y, int width, int height, UINT flags)
{
    const Record record = Find(window);
    if (!record)
        return PlaceForeign(window, x, y, width, height, flags);
    if (flags & SWP_NOMOVE) {
        x = record->rectangle.left;
        y = record->rectangle.top;
    }
    if (flags & SWP_NOSIZE) {
        width = record->Width();
        height = record->Height();
    }
    WINDOWPOS place{window, insert_after, x, y, std::max(width, 0), std::max(height, 0), flags};
    SendMessage(window, WM_WINDOWPOSCHANGING, 0, reinterpret_cast<LPARAM>(&place));
    if (!record->alive)
        return false;
    if (!(place.flags & SWP_NOZORDER))
        Restack(record, place.hwndInsertAfter);

    RECT next = record->rectangle;
    if (!(place.flags & SWP_NOMOVE))
        next = {place.x, place.y, place.x + record->Width(), place.y + record->Height()};
    if (!(place.flags & SWP_NOSIZE)) {
        next.right = next.left + place.cx;
        next.bottom = next.top + place.cy;
    }
    const UINT show = place.flags & (SWP_SHOWWINDOW | SWP_HIDEWINDOW);
    place.flags &= ~show;
    TakeRectangle(record, next, place, true);
    if (record->alive && (show & SWP_SHOWWINDOW))
        Show(record, !(flags & SWP_NOACTIVATE));
    if (record->alive && (show & SWP_HIDEWINDOW))
        Hide(record);

    const bool comes_forward = (show & SWP_SHOWWINDOW) || !(place.flags & SWP_NOZORDER);
    if (record->alive && comes_forward && !(flags & SWP_NOACTIVATE) && !record->IsChild() && record->Has(WS_VISIBLE))
        SetForegroundWindow(window);
    return true;
}

bool MoveWindow(HWND window, int x, int y, int width, int height, bool repaint)
{
    const bool done = SetWindowPos(window, nullptr, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
    if (repaint)
        InvalidateRect(window, nullptr);
    return done;
}

RECT GetWindowRect(HWND window)
{
    const Record record = Find(window);
    if (!record)
        return ForeignRect(ToId(window));
    const POINT origin = ScreenOrigin(record);
    return {origin.x, origin.y, origin.x + record->Width(), origin.y + record->Height()};
}

RECT GetClientRect(HWND window)
{
    const RECT rectangle = GetWindowRect(window);
    return {0, 0, rectangle.right - rectangle.left, rectangle.bottom - rectangle.top};
}

RECT GetNormalRect(HWND window)
{
    const Record record = Find(window);
    return record ? record->normal : RECT();
}

POINT ScreenToClient(HWND window, POINT point)
{
    const RECT rectangle = GetWindowRect(window);
    return {point.x - rectangle.left, point.y - rectangle.top};
}

POINT ClientToScreen(HWND window, POINT point)
{
    const RECT rectangle = GetWindowRect(window);
    return {point.x + rectangle.left, point.y + rectangle.top};
}

HWND WindowFromPoint(POINT point)
{
    if (!IsConnected())
        return nullptr;
    HWND found = nullptr;
    ::Window at = GetServer().root;
    while (at) {
        int x;
        int y;
        ::Window child = NoXid;
        if (!XTranslateCoordinates(TheDisplay(), GetServer().root, at, point.x, point.y, &x, &y, &child))
            break;
        if (FindById(child))
            found = ToHandle(child);
        at = child;
    }
    return found;
}

// ---- Relations

namespace {

// Children of any process, backmost first; the parent too when asked for.
std::vector<::Window> QueryChildren(::Window id, ::Window* parent = nullptr)
{
    ::Window root;
    ::Window above = NoXid;
    ::Window* children = nullptr;
    unsigned count = 0;
    std::vector<::Window> result;
    if (id && IsConnected() && XQueryTree(TheDisplay(), id, &root, &above, &children, &count))
        result.assign(children, children + count);
    if (children)
        XFree(children);
    if (parent)
        *parent = above;
    return result;
}

// What a window of another process lies in; none for a top-level window, whose frame is the window manager's.
HWND ForeignParent(HWND window)
{
    ::Window parent = NoXid;
    QueryChildren(ToId(window), &parent);
    return TakesMessages(ToHandle(parent)) ? ToHandle(parent) : nullptr;
}

} // namespace

HWND GetParent(HWND window)
{
    const Record record = Find(window);
    if (record)
        return record->IsChild() ? record->parent : record->owner;
    ::Window owner = NoXid;
    const HWND parent = ForeignParent(window);
    if (!parent && ToId(window) && IsConnected())
        XGetTransientForHint(TheDisplay(), ToId(window), &owner);
    return parent ? parent : ToHandle(owner);
}

HWND GetOwner(HWND window)
{
    const Record record = Find(window);
    return record ? record->owner : nullptr;
}

HWND GetTopLevel(HWND window)
{
    const Record record = Find(window);
    if (record && !record->IsChild())
        return window;
    const HWND parent = record ? record->parent : ForeignParent(window);
    return parent ? GetTopLevel(parent) : window;
}

HWND GetFirstChild(HWND window)
{
    const auto children = QueryChildren(ToId(window));
    return children.empty() ? nullptr : ToHandle(children.back());
}

HWND GetNextSibling(HWND window)
{
    const Record record = Find(window);
    if (record && !record->IsChild())
        return nullptr;
    ::Window parent = NoXid;
    QueryChildren(ToId(window), &parent);
    const auto siblings = QueryChildren(parent);
    const auto self = std::find(siblings.begin(), siblings.end(), ToId(window));
    return self == siblings.begin() || self == siblings.end() ? nullptr : ToHandle(*(self - 1));
}

} // namespace platform
