/*
 * A window's state goes out in two ways: as properties before it is mapped, and as messages to the
 * root window afterwards. Both leave what was asked in manager.told and its time in
 * manager.asked_at. FollowServer reads the server's answer and puts it off while it may still be
 * about an earlier request. Once it counts, FollowState brings the styles, the full screen flag
 * and the rectangle in line with it and tells the window what changed. For a window that is not
 * managed now, FollowServer follows its place alone.
 */
#include "platform/window/x11/Subjects.h"

#include <unistd.h>

#include <algorithm>
#include <optional>

#include "platform/window/DesktopState.h"

// What the window manager is told, and what it decides by itself. It works on a request while we go on, so for a moment
// its answers are about what we wanted before.
namespace platform::x11 {

namespace {

constexpr int Patience = 250;      // milliseconds in which its answers may be about an earlier request
constexpr int LongPatience = 2000; // after which it has refused

// Each record has one timer, and a new look replaces the one that waits. The millisecond on top
// makes sure that the wait is over when FollowServer compares it: asked 100 ms ago, it looks again
// in 151 ms, at 251, which is no longer below Patience.
void LookAgain(const Record& record, std::int64_t milliseconds)
{
    StopLater(record->manager.look);
    record->manager.look = RunLater(static_cast<int>(milliseconds) + 1, [record] {
        // Cleared first, because FollowServer may come back to LookAgain and store a new timer
        // here.
        record->manager.look = 0;
        FollowServer(record);
    });
}

// What the window is to be, as far as this window manager knows such things.
ManagerState WantedState(const Record& record)
{
    const Atoms& atoms = GetServer().atoms;
    // What this window manager doesn't know stays false here even if the window has it. Otherwise
    // told would hold a wish that no answer can ever match.
    return {.minimized = record->Has(WS_MINIMIZE),
            .maximized = record->Has(WS_MAXIMIZE) && ManagerKnows(atoms._NET_WM_STATE_MAXIMIZED_HORZ),
            .full_screen = record->full_screen && ManagerKnows(atoms._NET_WM_STATE_FULLSCREEN),
            // Over the whole screen it would hide every program that comes to the front.
            .above = (record->extended_style & WS_EX_TOPMOST) && !record->full_screen &&
                     ManagerKnows(atoms._NET_WM_STATE_ABOVE)};
}

// None while the window manager has not taken the window.
std::optional<ManagerState> ReadState(const Record& record)
{
    const Atoms& atoms = GetServer().atoms;
    const auto shown = ReadNumbers(record->id, atoms.WM_STATE);
    if (shown.empty() || shown[0] == WithdrawnState)
        return std::nullopt;
    const auto flags = ReadNumbers(record->id, atoms._NET_WM_STATE);
    const auto has = [&](Atom flag) { return std::ranges::count(flags, flag) > 0; };
    // Maximized in one direction only counts as not maximized.
    ManagerState state{.minimized = shown[0] == IconicState,
                       .maximized = has(atoms._NET_WM_STATE_MAXIMIZED_HORZ) && has(atoms._NET_WM_STATE_MAXIMIZED_VERT),
                       .full_screen = has(atoms._NET_WM_STATE_FULLSCREEN),
                       .above = has(atoms._NET_WM_STATE_ABOVE)};
    if (state.full_screen) { // some put the others aside meanwhile
        // Keeping what was told last stops FollowState from taking these styles away for the time
        // of the full screen.
        state.maximized = record->manager.told.maximized;
        state.above = record->manager.told.above;
    }
    return state;
}

// In the root's coordinates for a top-level window, in the parent's for a child. If the server
// can't tell, the record's own rectangle comes back, which callers see as no change.
RECT ReadRectangle(const Record& record)
{
    ::Window other;
    int x;
    int y;
    unsigned width;
    unsigned height;
    unsigned border;
    unsigned depth;
    if (!XGetGeometry(TheDisplay(), record->id, &other, &x, &y, &width, &height, &border, &depth))
        return record->rectangle;
    // XGetGeometry counts from the parent, which may be a frame of the window manager's, so the
    // corner is translated to the root.
    if (!record->IsChild())
        XTranslateCoordinates(TheDisplay(), record->id, GetServer().root, 0, 0, &x, &y, &other);
    // An X window is at least one pixel wide and high. A record without width keeps 0: one of 0 x
    // 20 at (5, 5) reads as {5, 5, 5, 25} and not as changed.
    return {x, y, x + (record->Width() > 0 ? static_cast<int>(width) : 0),
            y + (record->Height() > 0 ? static_cast<int>(height) : 0)};
}

void FollowPlace(const Record& record)
{
    if (!record->alive || !record->id || record->Has(WS_MINIMIZE))
        return;
    if (record->must_fit && record->IsAtNormalPlace())
        FitWindows();
    const RECT now = ReadRectangle(record);
    if (Same(now, record->rectangle))
        return;
    // Changes that follow each other within Patience are one series, and normal_before keeps the
    // normal place from before it. After a quiet time, changes at 1000, 1100 and 1300 ms save it
    // only at 1000, since the later gaps are 100 and 200.
    if (NowMilliseconds() - std::exchange(record->manager.placed_at, NowMilliseconds()) > Patience)
        record->manager.normal_before = record->normal;
    TakeRectangle(record, now, {record->handle, nullptr, 0, 0, 0, 0, SWP_NOZORDER | SWP_NOACTIVATE}, false);
}

void FollowState(const Record& record, const ManagerState& state)
{
    const ManagerState before = std::exchange(record->manager.told, state);
    const bool grows = (state.maximized || state.full_screen) && record->IsAtNormalPlace();
    // If the big size came at 1000 and the state is read at 1100, FollowPlace has already taken
    // the big rectangle at what seemed the normal place. The saved one is put back, so that
    // restoring doesn't lead to the big size.
    if (grows && NowMilliseconds() - record->manager.placed_at < Patience)
        record->normal = record->manager.normal_before; // the new size came before the reason for it
    // Only a difference from what was told touches the style. A maximizing that the window manager
    // doesn't know was told as false and is read as false, so WS_MAXIMIZE stays.
    if (state.maximized != before.maximized)
        record->style = state.maximized ? record->style | WS_MAXIMIZE : record->style & ~WS_MAXIMIZE;
    if (state.full_screen != before.full_screen) {
        record->full_screen = state.full_screen;
        PublishLimits(record); // a small window's don't hold for the whole screen
    }
    if (state.above != before.above)
        record->extended_style = (record->extended_style & ~WS_EX_TOPMOST) | (state.above ? WS_EX_TOPMOST : 0);

    if (state.minimized)
        Minimize(record, false);
    else
        Unminimize(record, false);
    // It does nothing for a minimized window, so this has to be settled above.
    FollowPlace(record);
    // WantedState leaves "above" out during full screen. A topmost window thus has it removed on
    // the way in; WS_EX_TOPMOST stays in the style, so on the way out it is asked for again.
    if (state.full_screen != before.full_screen)
        TellManagerState(record); // that it is above the others, or no more
    if (state.maximized != before.maximized)
        TellSize(record);
    if (state.full_screen != before.full_screen || state.above != before.above)
        SendMessage(record->handle, WM_DESKTOPSTATECHANGED, 0, 0);
}

void WriteSizeHints(const WindowRecord& window)
{
    constexpr int any = 32767;
    const POINT least = window.manager.least;
    const POINT most = window.manager.most;
    XSizeHints hints{};
    hints.flags = USPosition | PPosition | USSize | PSize | PWinGravity;
    // A limit of zero is none. If only one direction has a limit, the other gets a value that
    // doesn't bind: most = {0, 600} is told as 32767 x 600.
    hints.flags |= (least.x || least.y ? PMinSize : 0) | (most.x || most.y ? PMaxSize : 0);
    hints.win_gravity = StaticGravity; // a place is ours, not that of a border around us
    hints.x = window.rectangle.left;
    hints.y = window.rectangle.top;
    hints.width = std::max(window.Width(), 1);
    hints.height = std::max(window.Height(), 1);
    hints.min_width = std::max(least.x, 1);
    hints.min_height = std::max(least.y, 1);
    hints.max_width = most.x ? most.x : any;
    hints.max_height = most.y ? most.y : any;
    XSetWMNormalHints(TheDisplay(), window.id, &hints);
}

} // namespace

// ---- What it is told

void DescribeToWindowManager(const WindowRecord& window)
{
    Server& server = GetServer();
    const Atoms& atoms = server.atoms;

    std::string instance = ToUtf8(window.window_class.name);
    char program[] = "Vemo";
    XClassHint names{instance.data(), program};
    XWMHints hints{};
    hints.flags = InputHint | StateHint;
    hints.input = True;
    hints.initial_state = NormalState;
    XSetWMProperties(server.display, window.id, nullptr, nullptr, nullptr, 0, nullptr, &hints, &names);

    // With these the window manager asks a window to close by a message instead of cutting the
    // connection, and can notice by a ping that we hang.
    Atom protocols[] = {atoms.WM_DELETE_WINDOW, atoms._NET_WM_PING};
    XSetWMProtocols(server.display, window.id, protocols, 2);
    SetCardinal(window.id, atoms._NET_WM_PID, static_cast<unsigned long>(getpid()));

    // The 2 says that the third number, the decorations, counts, and that is 0. Xlib takes data of
    // format 32 as longs, even where a long has 64 bits.
    const long no_border[] = {2, 0, 0, 0, 0};
    XChangeProperty(server.display, window.id, atoms._MOTIF_WM_HINTS, atoms._MOTIF_WM_HINTS, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(no_border), 5);
    DescribeKind(window);
}

void DescribeKind(const WindowRecord& window)
{
    const Atoms& atoms = GetServer().atoms;
    // This has to be set before the window is mapped, for it decides whether the window manager is
    // asked about the mapping.
    XSetWindowAttributes attributes{};
    attributes.override_redirect = !window.managed;
    XChangeWindowAttributes(TheDisplay(), window.id, CWOverrideRedirect, &attributes);
    SetAtoms(window.id, atoms._NET_WM_WINDOW_TYPE,
             window.managed ? &atoms._NET_WM_WINDOW_TYPE_NORMAL : &atoms._NET_WM_WINDOW_TYPE_DROPDOWN_MENU, 1);
    const Record owner = Find(window.owner);
    // The window manager doesn't know an unmanaged owner, such as a menu that opens a dialog. If
    // that owner has an owner itself, the hint names the head of the chain instead.
    const bool unknown_owner = window.managed && owner && owner->owner && !owner->managed;
    if (window.owner)
        XSetTransientForHint(TheDisplay(), window.id, unknown_owner ? HeadOf(owner)->id : ToId(window.owner));
}

bool ManagerKnows(Atom hint)
{
    return std::ranges::count(GetServer().manager_knows, hint) > 0;
}

bool IsManagedNow(const Record& record)
{
    return record->managed && record->id && GetServer().has_window_manager;
}

// For LongPatience after a request the window counts as held even without an answer; then WM_STATE
// decides. Asked at 1000 ms and never taken, it is held at 2500 and no longer at 3000. An asked_at
// of 0 means that nothing was asked.
bool IsHeldByManager(const Record& record)
{
    if (!IsManagedNow(record) || !record->manager.asked_at)
        return false;
    const auto state = ReadNumbers(record->id, GetServer().atoms.WM_STATE);
    return NowMilliseconds() - record->manager.asked_at < LongPatience ||
           (!state.empty() && state[0] != WithdrawnState);
}

// Begins both waits anew. The timer is for the case that nothing else calls FollowServer before
// the long one ends.
void AwaitManager(const Record& record)
{
    if (!IsManagedNow(record))
        return;
    record->manager.asked_at = NowMilliseconds();
    LookAgain(record, LongPatience);
}

void PublishLimits(const Record& record)
{
    if (!IsManagedNow(record))
        return;
    MINMAXINFO info;
    if (!record->full_screen)
        SendMessage(record->handle, WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&info));
    const auto renew = [](POINT& told, POINT now) {
        const POINT before = std::exchange(told, now);
        return before.x != now.x || before.y != now.y;
    };
    // Both are renewed before the test below. Joined by || in one expression, a changed minimum
    // would leave the old maximum in place.
    const bool least = renew(record->manager.least, info.ptMinTrackSize);
    const bool most = renew(record->manager.most, info.ptMaxTrackSize);
    // Asked only now, because the window's own handler has run meanwhile and may have destroyed
    // it.
    if (record->alive && record->id && (least || most))
        WriteSizeHints(*record);
}

// Before a window is mapped the window manager reads its state from these properties.
void WriteManagerState(const Record& record)
{
    const Atoms& atoms = GetServer().atoms;
    const ManagerState wanted = record->manager.told = WantedState(record);
    std::vector<Atom> state;
    if (wanted.maximized)
        state.insert(state.end(), {atoms._NET_WM_STATE_MAXIMIZED_HORZ, atoms._NET_WM_STATE_MAXIMIZED_VERT});
    if (wanted.full_screen)
        state.push_back(atoms._NET_WM_STATE_FULLSCREEN);
    if (wanted.above)
        state.push_back(atoms._NET_WM_STATE_ABOVE);
    if (record->owner || (record->extended_style & WS_EX_TOOLWINDOW))
        state.insert(state.end(), {atoms._NET_WM_STATE_SKIP_TASKBAR, atoms._NET_WM_STATE_SKIP_PAGER});
    SetAtoms(record->id, atoms._NET_WM_STATE, state.data(), static_cast<int>(state.size()));
    WriteSizeHints(*record);
    // The window manager takes the place at mapping for the one to return to, so a window that
    // starts big is put at its normal place.
    PlaceXWindow(record->id, wanted.maximized || wanted.full_screen ? record->normal : record->rectangle);
    record->manager.unanswered = true;
    AwaitManager(record);
}

bool TellManagerState(const Record& record)
{
    if (!IsManagedNow(record) || !record->Has(WS_VISIBLE))
        return false;
    const Atoms& atoms = GetServer().atoms;
    const ManagerState wanted = WantedState(record);
    const ManagerState told = std::exchange(record->manager.told, wanted);
    // Sends only what differs from the last request. Both directions of maximizing go in one
    // message, so that they change together.
    const auto tell = [&](bool ManagerState::*flag, Atom first, Atom second = NoXid) {
        constexpr long from_a_program = 1;
        if (wanted.*flag != told.*flag)
            SendToRoot(record->id, atoms._NET_WM_STATE, wanted.*flag, static_cast<long>(first),
                       static_cast<long>(second), from_a_program);
    };
    tell(&ManagerState::full_screen, atoms._NET_WM_STATE_FULLSCREEN);
    tell(&ManagerState::maximized, atoms._NET_WM_STATE_MAXIMIZED_HORZ, atoms._NET_WM_STATE_MAXIMIZED_VERT);
    tell(&ManagerState::above, atoms._NET_WM_STATE_ABOVE);
    // Without a difference asked_at stays, so that repeated calls don't put off the answer to an
    // earlier request.
    if (wanted != told) {
        record->manager.unanswered = true;
        AwaitManager(record);
    }
    // Tells the caller whether the window manager sees to the big size. It is false for a state
    // that it doesn't know, and for a window that is neither full screen nor maximized.
    return record->full_screen ? wanted.full_screen : wanted.maximized;
}

// ---- What it decides

void FollowServer(const Record& record)
{
    if (!record->alive || !record->id || record->host || !record->Has(WS_VISIBLE))
        return;
    if (!IsManagedNow(record))
        return FollowPlace(record);
    const std::int64_t waited = NowMilliseconds() - record->manager.asked_at;
    if (waited < Patience)
        return LookAgain(record, Patience - waited);
    const std::optional<ManagerState> state = ReadState(record);
    // An answer that matches ends the wait at once; another one may just be early. If maximizing
    // was asked 300 ms ago and doesn't show yet, the next look comes 1701 ms later, and what it
    // finds then is taken as the decision.
    if (record->manager.unanswered && state != record->manager.told && waited < LongPatience)
        return LookAgain(record, LongPatience - waited);
    if (!state)
        return;
    record->manager.unanswered = false;
    FollowState(record, *state);
}

} // namespace platform::x11

void platform::BringToThisDesktop(HWND window)
{
    using namespace x11;
    const Record record = Find(window);
    if (!record || !record->id)
        return;
    // The click that asks for it may have gone to another program. With the time of our own last one some window
    // managers would take the wish for an old one, and refuse the keys.
    GetServer().last_event_time = CurrentTime;
    FetchFromOutside(record);
    if (!IsManagedNow(record))
        return;
    const Atoms& atoms = GetServer().atoms;
    const auto here = ReadNumbers(GetServer().root, atoms._NET_CURRENT_DESKTOP);
    const auto there = ReadNumbers(record->id, atoms._NET_WM_DESKTOP);
    // A 32-bit value can arrive with its sign extended in a 64-bit long, so it is cut to 32 bits
    // before the comparison.
    const bool is_everywhere = !there.empty() && static_cast<std::uint32_t>(there[0]) == 0xFFFFFFFF;
    constexpr long from_a_pager = 2;
    // Without a current desktop on the root there is nowhere to send the window, and one that is
    // on every desktop would lose that.
    if (!here.empty() && there != here && !is_everywhere)
        SendToRoot(record->id, atoms._NET_WM_DESKTOP, static_cast<long>(here[0]), from_a_pager);
}
