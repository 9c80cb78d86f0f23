#include "platform/window/x11/Subjects.h"

#include <algorithm>
#include <cstdlib>

// The user moves or resizes a window. There is no inner loop: pointer events come here instead of to a window until the
// button is up. The window manager takes over as soon as the pointer has really moved, so a click on a caption stays
// ours; without one, for a finger and for a pop-up in a frame, we go on ourselves.
namespace platform::x11 {

namespace {

constexpr int Threshold = 4; // pixels that a hand moves in a click

// What a part of the border moves: -1 the left or top edge, 1 the right or bottom one.
struct Grip {
    LRESULT hit;
    int x;
    int y;
    long direction; // as the window manager calls it
};

constexpr Grip Grips[] = {{HTTOPLEFT, -1, -1, 0},   {HTTOP, 0, -1, 1},        {HTTOPRIGHT, 1, -1, 2},
                          {HTRIGHT, 1, 0, 3},       {HTBOTTOMRIGHT, 1, 1, 4}, {HTBOTTOM, 0, 1, 5},
                          {HTBOTTOMLEFT, -1, 1, 6}, {HTLEFT, -1, 0, 7},       {HTCAPTION, 0, 0, 8}};
constexpr long CancelDirection = 11;

struct Drag {
    HWND window = nullptr;
    Grip grip{};
    POINT start;
    RECT rectangle;
    bool moving = false;
    bool handed_over = false;
    bool taken = false; // by the window manager
} drag;

// False when the click is over already.
bool GrabHeldPointer(const Record& record)
{
    return IsKeyDownNow(VK_LBUTTON) &&
           XGrabPointer(TheDisplay(), record->canvas, False, ButtonPressMask | ButtonReleaseMask | PointerMotionMask,
                        GrabModeAsync, GrabModeAsync, NoXid, NoXid, CurrentTime) == GrabSuccess;
}

void EndDrag()
{
    if (IsConnected() && !drag.handed_over)
        XUngrabPointer(TheDisplay(), CurrentTime);
    drag = {};
}

int Limit(int length, int least, int most)
{
    if (most > 0)
        length = std::min(length, most);
    return std::max(length, std::max(least, 1));
}

RECT Resized(const Record& record, POINT by)
{
    MINMAXINFO info;
    SendMessage(record->handle, WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&info));
    RECT next = drag.rectangle;
    const int width = Limit(next.right - next.left + drag.grip.x * by.x, info.ptMinTrackSize.x, info.ptMaxTrackSize.x);
    const int height = Limit(next.bottom - next.top + drag.grip.y * by.y, info.ptMinTrackSize.y, info.ptMaxTrackSize.y);
    if (drag.grip.x < 0)
        next.left = next.right - width;
    else
        next.right = next.left + width;
    if (drag.grip.y < 0)
        next.top = next.bottom - height;
    else
        next.bottom = next.top + height;
    return next;
}

// A pop-up stays in its frame.
RECT MovedWithin(const Record& record, POINT by)
{
    const RECT& from = drag.rectangle;
    if (const Record head = Find(record->host)) {
        const RECT& frame = head->rectangle;
        by.x = std::max(std::min(by.x, frame.right - from.right), frame.left - from.left);
        by.y = std::max(std::min(by.y, frame.bottom - from.bottom), frame.top - from.top);
    }
    return Moved(from, by);
}

void Follow(const Record& record, POINT pointer)
{
    const POINT by{pointer.x - drag.start.x, pointer.y - drag.start.y};
    const bool moves = drag.grip.hit == HTCAPTION;
    const RECT next = moves ? MovedWithin(record, by) : Resized(record, by);
    SetWindowPos(record->handle, nullptr, next.left, next.top, next.right - next.left, next.bottom - next.top,
                 SWP_NOZORDER | SWP_NOACTIVATE | (moves ? SWP_NOSIZE : 0));
}

// A maximised window that is dragged by its caption comes down to its normal size, the pointer still on it.
void RestoreUnderPointer(const Record& record)
{
    const int width = record->normal.right - record->normal.left;
    const int grip = (drag.start.x - record->rectangle.left) * width / std::max(record->Width(), 1);
    const int top = record->rectangle.top;
    ShowWindow(record->handle, SW_RESTORE);
    SetWindowPos(record->handle, nullptr, drag.start.x - grip, top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    drag.rectangle = record->rectangle;
}

void AskManager(const Record& record, long direction)
{
    constexpr long from_a_program = 1;
    // Some grab the pointer with the time of the last event that they saw, and the server refuses one from before our
    // own grab. This is such an event.
    SetCardinal(record->id, GetServer().atoms._NET_WM_USER_TIME, GetServer().last_event_time);
    SendToRoot(record->id, GetServer().atoms._NET_WM_MOVERESIZE, drag.start.x, drag.start.y, direction, Button1,
               from_a_program);
    XFlush(TheDisplay());
}

void BeginMoving(const Record& record)
{
    drag.moving = true;
    if (record->Has(WS_MAXIMIZE))
        RestoreUnderPointer(record);
    PublishLimits(record);
    if (!record->alive || !IsManagedNow(record) || !ManagerKnows(GetServer().atoms._NET_WM_MOVERESIZE) ||
        IsFingerDown() || !IsKeyDownNow(VK_LBUTTON))
        return;
    drag.handed_over = true;
    XUngrabPointer(TheDisplay(), CurrentTime);
    AskManager(record, drag.grip.direction);
}

} // namespace

bool StartDrag(const Record& record, LRESULT hit, LPARAM press)
{
    const Grip* grip = std::ranges::find(Grips, hit, &Grip::hit);
    if (!record->id || grip == std::end(Grips) || record->full_screen || (hit != HTCAPTION && record->Has(WS_MAXIMIZE)))
        return false;
    if (!IsFingerDown() && !GrabHeldPointer(record))
        return false;
    TakeMouseFromWindows();
    drag = {.window = record->handle,
            .grip = *grip,
            .start = press ? PointFromLParam(press) : GetCursorPos(), // the pointer has moved on since the press
            .rectangle = record->rectangle};
    return true;
}

bool ContinueDrag(const XEvent& event, POINT pointer, bool is_held)
{
    const Record record = Find(drag.window);
    if (!record)
        return false;
    if (drag.handed_over) {
        // Under Wayland a release comes to us too, when the pointer is back. When that has left the window before the
        // window manager takes it, no other leave comes than that of our own grab's end.
        const bool has_left = event.type == LeaveNotify &&
                              (event.xcrossing.mode != NotifyUngrab || !Contains(record->rectangle, pointer));
        drag.taken = drag.taken || has_left;
        if (event.type == ButtonRelease && !drag.taken) { // the window manager would wait for it for ever
            AskManager(record, CancelDirection);
            Follow(record, pointer);
        }
        const bool is_over = !is_held || event.type == ButtonPress;
        if (is_over)
            EndDrag();
        return !is_over || event.type == ButtonRelease;
    }
    if (!drag.moving && std::max(std::abs(pointer.x - drag.start.x), std::abs(pointer.y - drag.start.y)) >= Threshold)
        BeginMoving(record);
    if (drag.moving && !drag.handed_over)
        Follow(record, pointer);
    if (!is_held)
        EndDrag();
    return true;
}

void ForgetDrag(HWND window)
{
    if (drag.window == window)
        EndDrag();
}

} // namespace platform::x11
