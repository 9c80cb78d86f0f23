/*
 * Keeps the rectangle in each record in step with the X server and tells the window procedure
 * about changes. A child's rectangle counts from its parent, a top-level window's from the screen.
 * SetWindowPos fills in what the caller left out, lets the window alter the request through
 * WM_WINDOWPOSCHANGING, then hands the result to TakeRectangle, which stores it, sends it to the
 * server and reports it by messages. A handler may destroy its window during a message, so alive
 * is checked again before later steps. The functions at the end turn the stored rectangles into
 * screen and client coordinates.
 */
#include "platform/window/x11/Subjects.h"

#include <algorithm>

// Where a window is.
namespace platform {

using namespace x11;

namespace {

// A carried pop-up keeps its size and its place in the stack, so the flags leave only the move to
// be seen.
void TellCarried(const Record& record)
{
    WINDOWPOS place{record->handle,
                    nullptr,
                    record->rectangle.left,
                    record->rectangle.top,
                    record->Width(),
                    record->Height(),
                    SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE};
    SendMessage(record->handle, WM_WINDOWPOSCHANGED, 0, reinterpret_cast<LPARAM>(&place));
    TellMove(record);
}

} // namespace

namespace x11 {

void PlaceXWindow(::Window id, const RECT& place)
{
    // X refuses a width or height of 0 and carries sizes in 16 bits, so an empty span such as 10
    // to 10 is sent as 1.
    const auto length = [](int from, int to) { return static_cast<unsigned>(std::clamp(to - from, 1, 32767)); };
    XMoveResizeWindow(TheDisplay(), id, place.left, place.top, length(place.left, place.right),
                      length(place.top, place.bottom));
}

void SendRectangle(const Record& record)
{
    if (!record->id)
        return;
    if (record->Has(WS_VISIBLE))
        AwaitManager(record);
    // An X window is placed relative to the one it lies in. With the host at 100,50, a rectangle
    // at 130,90 goes out as 30,40; without a host record it goes out unchanged.
    const Record head = Find(record->host);
    PlaceXWindow(record->id,
                 head ? Moved(record->rectangle, {-head->rectangle.left, -head->rectangle.top}) : record->rectangle);
}

void TellSize(const Record& record)
{
    if (!record->alive)
        return;
    // Set before the message, so code that runs inside the WM_SIZE handler already finds it true.
    record->size_told = true;
    // WS_MINIMIZE is tested first, so a window that is both minimized and maximized reports
    // SIZE_MINIMIZED.
    const WPARAM kind = record->Has(WS_MINIMIZE)   ? SIZE_MINIMIZED
                        : record->Has(WS_MAXIMIZE) ? SIZE_MAXIMIZED
                                                   : SIZE_RESTORED;
    SendMessage(record->handle, WM_SIZE, kind, MAKELPARAM(record->Width(), record->Height()));
}

void TellMove(const Record& record)
{
    if (record->alive)
        SendMessage(record->handle, WM_MOVE, 0, MAKELPARAM(record->rectangle.left, record->rectangle.top));
}

void TakeRectangle(const Record& record, const RECT& next, WINDOWPOS place, bool tell_server)
{
    // These comparisons need the old rectangle and so must stand before it is overwritten. Going
    // from 10,10,110,60 to 30,10,130,60 gives by = 20,0: moved, but not sized.
    const POINT by{next.left - record->rectangle.left, next.top - record->rectangle.top};
    const bool moved = by.x != 0 || by.y != 0;
    const bool sized = next.right - next.left != record->Width() || next.bottom - next.top != record->Height();
    const bool shown = place.flags & (SWP_SHOWWINDOW | SWP_HIDEWINDOW);
    record->rectangle = next;
    // Elsewhere than at its normal place the window keeps the old value, which GetNormalRect goes
    // on returning.
    if (record->IsAtNormalPlace())
        record->normal = next;
    if (tell_server && (moved || sized))
        SendRectangle(record);
    if (sized && record->HasFrame())
        PlaceXWindow(record->canvas, GetClientRect(record->handle));
    // The pop-ups are collected here but told at the very end, after the window has had its own
    // messages.
    const std::vector<Record> carried = CarryPopUps(record, by);
    if (sized)
        InvalidateRect(record->handle, nullptr);
    const Record parent = Find(record->parent);
    if (parent && (moved || sized || shown))
        ShapeForChildren(parent);
    // A change of stacking order or frame is still reported even when the rectangle stays the
    // same.
    if (!moved && !sized && !shown && (place.flags & SWP_NOZORDER) && !(place.flags & SWP_FRAMECHANGED))
        return;

    place.x = next.left;
    place.y = next.top;
    place.cx = record->Width();
    place.cy = record->Height();
    // The two flags are set anew from what really happened: a request to move to the present
    // position reaches the window with SWP_NOMOVE.
    place.flags &= ~(SWP_NOMOVE | SWP_NOSIZE);
    place.flags |= (moved ? 0 : SWP_NOMOVE) | (sized ? 0 : SWP_NOSIZE);
    SendMessage(record->handle, WM_WINDOWPOSCHANGED, 0, reinterpret_cast<LPARAM>(&place));
    if (moved)
        TellMove(record);
    if (sized)
        TellSize(record);
    std::ranges::for_each(carried, TellCarried);
}

// Climbs through the parents and adds up their offsets: a child at 5,5 in a child at 10,20 of a
// top-level window at 100,100 begins at 115,125.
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

} // namespace x11

void SetWindowExtendedStyle(HWND window, UINT style)
{
    const Record record = Find(window);
    if (!record)
        return;
    // Exclusive or leaves just the bits that differ, so setting the same style again does nothing.
    // The new style is stored first because the calls below get nothing but the record.
    const UINT changed = record->extended_style ^ style;
    record->extended_style = style;
    if (changed & WS_EX_TOPMOST)
        TellManagerState(record);
    if (changed & WS_EX_TRANSPARENT)
        ShapeAnew(record);
}

bool SetWindowPos(HWND window, HWND insert_after, int x, int y, int width, int height, UINT flags)
{
    const Record record = Find(window);
    if (!record)
        return PlaceForeign(window, x, y, width, height, flags);
    // The handler of WM_WINDOWPOSCHANGING thus sees the present position and size instead of
    // whatever the caller passed beside the flags.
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
    if (record->Has(WS_VISIBLE) && !(place.flags & SWP_NOSIZE))
        PublishLimits(record);
    // The handler may have destroyed the window; this is where one of our own windows gives false.
    if (!record->alive)
        return false;
    if (!(place.flags & SWP_NOZORDER))
        Restack(record, place.hwndInsertAfter);

    // Position comes first, since the size is measured from the new corner. From 0,0,100,50, a
    // request for 20,30 and 200 by 80 gives 20,30,120,80 and then 20,30,220,110.
    RECT next = record->rectangle;
    if (!(place.flags & SWP_NOMOVE))
        next = {place.x, place.y, place.x + record->Width(), place.y + record->Height()};
    if (!(place.flags & SWP_NOSIZE)) {
        next.right = next.left + place.cx;
        next.bottom = next.top + place.cy;
    }
    // Showing and hiding are taken out of the request and done after it, so a window appears at
    // its new place already.
    const UINT show = place.flags & (SWP_SHOWWINDOW | SWP_HIDEWINDOW);
    place.flags &= ~show;
    TakeRectangle(record, next, place, true);
    if (record->alive && (show & SWP_SHOWWINDOW))
        Show(record, !(flags & SWP_NOACTIVATE));
    if (record->alive && (show & SWP_HIDEWINDOW))
        Hide(record);

    const bool comes_forward = (show & SWP_SHOWWINDOW) || !(place.flags & SWP_NOZORDER);
    if (record->alive && comes_forward && !(flags & SWP_NOACTIVATE) && !record->IsChild() && record->Has(WS_VISIBLE))
        ActivateShown(record);
    return true;
}

bool MoveWindow(HWND window, int x, int y, int width, int height, bool repaint)
{
    // With SWP_NOZORDER the null insert_after has no effect.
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
    const Record record = Find(window);
    if (record) // also when it lies in a window of another process, whose place the server would have to tell
        return {0, 0, record->Width(), record->Height()};
    const RECT rectangle = ForeignRect(ToId(window));
    return {0, 0, rectangle.right - rectangle.left, rectangle.bottom - rectangle.top};
}

RECT GetNormalRect(HWND window)
{
    const Record record = Find(window);
    return record ? record->normal : RECT();
}

POINT ScreenToClient(HWND window, POINT point)
{
    // The client area begins at the window's own corner, so the same rectangle serves both
    // directions: with the window at 100,50, screen point 130,90 is client point 30,40.
    const RECT rectangle = GetWindowRect(window);
    return {point.x - rectangle.left, point.y - rectangle.top};
}

POINT ClientToScreen(HWND window, POINT point)
{
    const RECT rectangle = GetWindowRect(window);
    return {point.x + rectangle.left, point.y + rectangle.top};
}

} // namespace platform
