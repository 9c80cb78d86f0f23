#include "platform/window/x11/Clicks.h"
#include "platform/window/x11/Subjects.h"

#include <X11/cursorfont.h>

#include <algorithm>
#include <array>
#include <cstdlib>

// From pointer events to mouse messages: which window gets them, hit tests, double clicks, hover and leave, and
// the cursor.
namespace platform {

using namespace x11;

namespace {

constexpr int MouseReach = 10;  // that an unsteady hand moves between two clicks in the same place
constexpr int FingerReach = 25; // a pen's, too
constexpr int HoverDistance = 4;
constexpr int LateFor = 500; // milliseconds
constexpr int WheelNotch = 120;

HWND capture = nullptr;
bool is_grabbed = false;      // for that window; the server tells at the end where the pointer is then
HWND under = nullptr;         // whose client area the pointer is in
HWND cursor_window = nullptr; // which window's cursor shows now
POINT pointer;                // as of the message that is handled
bool is_asking = false;       // a window about that place
bool rests = false;           // so does the pointer: a window has opened or closed there

unsigned leading = 0;     // the button that was pressed first; what a hand presses along with it does nothing
Clicks::Kind judgement{}; // of the press whose button is held
Time touched_at = 0;      // the contact that was judged last; its window may leave it to the mouse

std::int64_t last_move = 0; // as NowMilliseconds has it
RECT ignored;
std::int64_t ignored_until = 0;

struct Hover {
    HWND window = nullptr;
    int milliseconds = 0;
    POINT place;
    unsigned timer = 0;
} hover;

LPARAM ClientPoint(HWND window, POINT place)
{
    const POINT point = ScreenToClient(window, place);
    return MAKELPARAM(point.x, point.y);
}

// ---- Hover and leave

void StopHover()
{
    StopLater(hover.timer);
    hover.window = nullptr;
}

void StartHoverTimer()
{
    StopLater(hover.timer);
    hover.place = pointer;
    hover.timer = RunLater(hover.milliseconds, [] {
        hover.timer = 0;
        const HWND window = std::exchange(hover.window, nullptr);
        PostMessage(window, WM_MOUSEHOVER, HeldKeys(), ClientPoint(window, pointer));
    });
}

void SetUnder(HWND window)
{
    if (under == window)
        return;
    const Record before = Find(std::exchange(under, window));
    if (!before)
        return;
    if (hover.window == before->handle)
        StopHover();
    if (std::exchange(before->wants_leave, false))
        PostMessage(before->handle, WM_MOUSELEAVE, 0, 0);
}

void WatchHover()
{
    const bool moved =
        std::abs(pointer.x - hover.place.x) > HoverDistance || std::abs(pointer.y - hover.place.y) > HoverDistance;
    if (hover.window && (moved || (!hover.timer && !rests)))
        StartHoverTimer();
}

// ---- Buttons

Clicks::Kind Judge(const Record& record, const XButtonEvent& press, int reach)
{
    const POINT place{press.x_root, press.y_root};
    const bool is_ignored = NowMilliseconds() < ignored_until && Contains(ignored, place);
    const auto find = [&](POINT point) {
        const bool is_heard = !is_ignored && record->window_class.find;
        return is_heard ? record->window_class.find(record->handle, point) : ClickTarget();
    };
    const Clicks::Kind kind =
        GetClicks().Judge({record->handle, press.button, place, static_cast<std::uint32_t>(press.time), reach}, find,
                          static_cast<std::uint32_t>(GetServer().double_click_time));
    return is_ignored ? Clicks::Kind::Stray : kind;
}

// WM_NULL when the window is not to hear of it.
UINT ButtonMessage(const Record& record, const XButtonEvent& event, LRESULT hit)
{
    const bool is_press = event.type == ButtonPress;
    if (is_press && !(event.state & (Button1Mask | Button2Mask | Button3Mask)))
        leading = event.button;
    if (event.button != leading)
        return WM_NULL;
    if (!is_press)
        GetClicks().Release(static_cast<std::uint32_t>(event.time));
    else if (event.time != touched_at)
        judgement = Judge(record, event, MouseReach);
    if (judgement == Clicks::Kind::Stray)
        return WM_NULL;
    const bool is_second = is_press && judgement == Clicks::Kind::Second;
    if (hit != HTCLIENT)
        return event.button != Button1 ? WM_NULL
               : is_second             ? WM_NCLBUTTONDBLCLK
               : is_press              ? WM_NCLBUTTONDOWN
                                       : WM_NCLBUTTONUP;
    switch (event.button) {
    case Button1:
        return is_second && record->window_class.double_clicks ? WM_LBUTTONDBLCLK
               : is_press                                      ? WM_LBUTTONDOWN
                                                               : WM_LBUTTONUP;
    case Button2:
        return is_press ? WM_MBUTTONDOWN : WM_MBUTTONUP;
    default:
        return is_press ? WM_RBUTTONDOWN : WM_RBUTTONUP;
    }
}

// ---- Whom it concerns

struct Target {
    Record record;
    LRESULT hit = HTCLIENT;
};

// At each step of the mouse. Whoever wants to know its place for the answer need not ask the server, which may be far
// away.
LRESULT AskAboutPointer(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    is_asking = true;
    const LRESULT answer = SendMessage(window, message, wParam, lParam);
    is_asking = false;
    return answer;
}

// A disabled child leaves the mouse to its parent, and so does one that calls itself transparent.
Target FindTarget(Record record, POINT place)
{
    while (record) {
        if (record->IsChild() && record->Has(WS_DISABLED)) {
            record = Find(record->parent);
            continue;
        }
        if (!IsWindowEnabled(record->handle))
            return {};
        const LRESULT hit = AskAboutPointer(record->handle, WM_NCHITTEST, 0, MAKELPARAM(place.x, place.y));
        if (!record->alive)
            return {};
        if (hit != HTTRANSPARENT)
            return {record, hit};
        record = Find(record->parent);
    }
    return {};
}

// Events that were caught by a drag that is over by now name the window that dragged, and what really lay there.
Record FindSource(const XEvent& event)
{
    const Record inner = FindById(event.xbutton.subwindow);
    return inner ? inner : FindById(event.xany.window);
}

bool TranslateButton(const XButtonEvent& event, const Target& target, MSG& message)
{
    const HWND window = target.record->handle;
    const WPARAM keys = HeldKeys();
    if (event.button == Button4 || event.button == Button5) {
        if (event.type == ButtonRelease)
            return false;
        ForgetPress(); // what lies there now, the viewer has brought there
        const int turn = event.button == Button4 ? WheelNotch : -WheelNotch;
        message = {window, WM_MOUSEWHEEL, keys | (static_cast<WPARAM>(static_cast<std::uint16_t>(turn)) << 16),
                   MAKELPARAM(event.x_root, event.y_root)};
        return true;
    }
    if (event.button > Button3)
        return false;
    const UINT kind = ButtonMessage(target.record, event, target.hit);
    if (target.hit == HTCLIENT)
        message = {window, kind, keys, ClientPoint(window, {event.x_root, event.y_root})};
    else
        message = {window, kind, static_cast<WPARAM>(target.hit), MAKELPARAM(event.x_root, event.y_root)};
    return kind != WM_NULL;
}

// A window manager holds each click until it has seen it. Of a release that was held the server tells where the mouse
// has gone meanwhile, and the click would be lost: it was where the press or the last move before it was.
void MendRelease(XEvent& event)
{
    static POINT last;
    if (event.type == ButtonRelease) {
        event.xbutton.x_root = last.x;
        event.xbutton.y_root = last.y;
    } else if (event.type == ButtonPress || event.type == MotionNotify) {
        last = {event.xbutton.x_root, event.xbutton.y_root};
    }
}

// The state of an event is that before it; a message tells what is held after it.
unsigned StateAfter(const XEvent& event)
{
    if (event.type == MotionNotify)
        return event.xmotion.state;
    if (event.type == EnterNotify || event.type == LeaveNotify)
        return event.xcrossing.state;
    const unsigned bit = event.xbutton.button <= 5 ? Button1Mask << (event.xbutton.button - 1) : 0;
    return event.type == ButtonPress ? event.xbutton.state | bit : event.xbutton.state & ~bit;
}

} // namespace

namespace x11 {

bool TranslateMouse(XEvent& event, MSG& message)
{
    MendRelease(event);
    // These structures begin alike, but a crossing is no button.
    const bool crossing = event.type == EnterNotify || event.type == LeaveNotify;
    const bool button = event.type == ButtonPress || event.type == ButtonRelease;
    pointer = crossing ? POINT{event.xcrossing.x_root, event.xcrossing.y_root}
                       : POINT{event.xbutton.x_root, event.xbutton.y_root};
    if (event.type == MotionNotify)
        last_move = NowMilliseconds();
    GetServer().last_event_time = crossing ? event.xcrossing.time : event.xbutton.time;
    const unsigned state = StateAfter(event);
    SetModifiers(state);

    if (ContinueDrag(event, pointer, state & Button1Mask) || (crossing && IsCausedByRehousing(event)))
        return false;
    if (event.type == LeaveNotify) {
        if (event.xcrossing.mode != NotifyGrab && !capture && Find(under) == FindById(event.xcrossing.window))
            SetUnder(nullptr);
        return false;
    }
    Target target;
    if (capture)
        target.record = Find(capture);
    else
        target = FindTarget(FindSource(event), pointer);
    if (event.type == ButtonPress && event.xbutton.button <= Button3) {
        // Also when the window is disabled: its dialog comes forward then.
        const Record clicked = target.record ? target.record : FindSource(event);
        if (clicked)
            ActivateByClick(clicked);
        if (target.record && !target.record->alive)
            return false;
    }
    if (!target.record) {
        SetUnder(nullptr);
        return false;
    }

    const HWND window = target.record->handle;
    SetUnder(target.hit == HTCLIENT ? window : nullptr);
    rests = event.type == EnterNotify; // a real move follows its crossing
    WatchHover();
    if (!capture) {
        cursor_window = window;
        const UINT kind = button ? (event.type == ButtonPress ? WM_LBUTTONDOWN : WM_LBUTTONUP) : WM_MOUSEMOVE;
        AskAboutPointer(window, WM_SETCURSOR, reinterpret_cast<WPARAM>(window),
                        MAKELPARAM(static_cast<int>(target.hit), static_cast<int>(kind)));
        if (!target.record->alive)
            return false;
    }
    if (button)
        return TranslateButton(event.xbutton, target, message);
    if (target.hit != HTCLIENT)
        return false;
    message = {window, WM_MOUSEMOVE, HeldKeys(), ClientPoint(window, pointer)};
    return true;
}

void ForgetMouse(HWND window)
{
    if (capture == window)
        ReleaseCapture();
    if (under == window)
        under = nullptr;
    if (cursor_window == window)
        cursor_window = nullptr;
    if (hover.window == window)
        StopHover();
}

HWND FindTouched(const XEvent& press)
{
    pointer = {press.xbutton.x_root, press.xbutton.y_root};
    GetServer().last_event_time = press.xbutton.time;
    const Target target = capture ? Target() : FindTarget(FindSource(press), pointer);
    if (!target.record)
        return nullptr;
    touched_at = press.xbutton.time;
    judgement = Judge(target.record, press.xbutton, FingerReach);
    if (judgement == Clicks::Kind::Stray || target.hit != HTCLIENT)
        return nullptr;
    ActivateByClick(target.record);
    return target.record->handle;
}

void TakeMouseFromWindows()
{
    SetUnder(nullptr);
    capture = nullptr;
}

} // namespace x11

void SetCapture(HWND window)
{
    const Record record = Find(window);
    if (!record || !record->id || capture == window)
        return;
    capture = window;
    under = window;
    // While a button is held the server sends us everything anyway; this is for the other cases.
    is_grabbed = !IsFingerDown() && XGrabPointer(TheDisplay(), record->canvas, True,
                                                 ButtonPressMask | ButtonReleaseMask | PointerMotionMask, GrabModeAsync,
                                                 GrabModeAsync, NoXid, NoXid, CurrentTime) == GrabSuccess;
}

void ReleaseCapture()
{
    if (!capture)
        return;
    const HWND before = std::exchange(capture, nullptr);
    if (!IsConnected())
        return;
    XUngrabPointer(TheDisplay(), CurrentTime);
    if (std::exchange(is_grabbed, false))
        return;
    const HWND now = WindowFromPoint(pointer);
    if (now != before)
        SetUnder(now);
}

HWND GetCapture()
{
    return capture;
}

void ForgetPress()
{
    GetClicks().Forget();
}

void IgnorePresses(const RECT& place)
{
    ignored = place;
    ignored_until = NowMilliseconds() + LateFor;
}

int MillisecondsSinceMove()
{
    return static_cast<int>(std::min<std::int64_t>(NowMilliseconds() - last_move, INT_MAX));
}

void TrackMouseLeave(HWND window)
{
    const Record record = Find(window);
    if (!record)
        return;
    if (under != window && WindowFromPoint(GetCursorPos()) == window)
        under = window;
    if (under == window)
        record->wants_leave = true;
    else
        PostMessage(window, WM_MOUSELEAVE, 0, 0);
}

void TrackMouseHover(HWND window, int milliseconds)
{
    if (!Find(window) || under != window)
        return;
    hover.window = window;
    hover.milliseconds = milliseconds;
    if (rests) // under Wayland the pointer may be far away, where the server can't see it
        hover.place = pointer;
    else
        StartHoverTimer();
}

POINT GetCursorPos()
{
    ::Window root;
    ::Window child;
    POINT place = pointer;
    POINT inside;
    unsigned state;
    if (IsConnected() && !is_asking)
        XQueryPointer(TheDisplay(), GetServer().root, &root, &child, &place.x, &place.y, &inside.x, &inside.y, &state);
    return place;
}

void SetCursor(Cursor cursor)
{
    static std::array<::Cursor, 10> cursors{};
    const Record record = Find(cursor_window);
    if (!record || !record->id)
        return;
    ::Cursor& native = cursors.at(static_cast<std::size_t>(cursor));
    Display* display = TheDisplay();
    if (!native && cursor == Cursor::Hidden) {
        XColor black{};
        const char nothing = 0;
        const Pixmap empty = XCreateBitmapFromData(display, record->id, &nothing, 1, 1);
        native = XCreatePixmapCursor(display, empty, empty, &black, &black, 0, 0);
        XFreePixmap(display, empty);
    } else if (!native) {
        constexpr unsigned shapes[] = {
            XC_left_ptr,         XC_hand2, XC_xterm, XC_sb_h_double_arrow, XC_sb_v_double_arrow, XC_top_left_corner,
            XC_top_right_corner, XC_fleur, XC_watch};
        native = XCreateFontCursor(display, shapes[static_cast<std::size_t>(cursor)]);
    }
    if (record->cursor == native)
        return;
    record->cursor = native;
    XDefineCursor(display, record->canvas, native);
}

} // namespace platform
