#include "platform/window/x11/Subjects.h"

// Where a pop-up lies. Every window manager stacks, moves and focuses a family of windows in its own way, so it gets to
// see one: the frame of the family's head, which holds the head's canvas and, above it, every pop-up that fits. One
// that reaches out is a window of the desktop.
namespace platform::x11 {

namespace {

unsigned long last_removal = 0; // the request that took a pop-up away, to show it again at once

bool IsUp(const Record& record)
{
    return record->Has(WS_VISIBLE) && !record->Has(WS_MINIMIZE);
}

// The head of a pop-up's family, if that has a frame.
Record FramedHead(const Record& record)
{
    const Record head = HeadOf(record);
    return head != record && record->id && head->HasFrame() ? head : nullptr;
}

// The nearest of its owners that shows outside the frame; it has to lie above that one.
Record OwnerOutside(const Record& record)
{
    for (Record owner = Find(record->owner); owner && owner->owner; owner = Find(owner->owner)) {
        if (!owner->host && owner->Has(WS_VISIBLE))
            return owner;
    }
    return nullptr;
}

bool Fits(const Record& record, const Record& head)
{
    const RECT& place = record->rectangle;
    const RECT& shadow = record->shadow;
    const RECT content{place.left + shadow.left, place.top + shadow.top, place.right - shadow.right,
                       place.bottom - shadow.bottom};
    return IsEmpty(content) || Same(Intersection(content, head->rectangle), content);
}

// Windows place their pop-ups when they are laid out, which is when they paint.
bool MayBePlacedSoon(const Record& record)
{
    for (Record owner = Find(record->owner); owner; owner = Find(owner->owner)) {
        if (IsUp(owner) && !IsEmpty(owner->update))
            return true;
    }
    return false;
}

// The window must not be mapped.
void PutInside(const Record& record, const Record& head)
{
    const bool was_inside = std::exchange(record->host, head->handle);
    if (std::exchange(record->managed, false))
        DescribeKind(*record);
    if (!was_inside) {
        XReparentWindow(TheDisplay(), record->id, head->id, 0, 0);
        ShapeAnew(record);
    }
    SendRectangle(record);
}

// A window manager gets what is worked with, and what dims it, since that has a window over it. Others come and go
// without a click, and some window managers would put them below their owner.
bool IsForManager(const Record& record)
{
    const Record owner = OwnerOutside(record);
    const bool dims = record->lies_over_all && record->Has(WS_DISABLED);
    return (record->shown_active || dims) && !record->drop_down && (!owner || owner->managed);
}

void PutOutside(const Record& record)
{
    if (!IsHeldByManager(record))
        record->managed = IsForManager(record);
    if (std::exchange(record->host, nullptr)) {
        XReparentWindow(TheDisplay(), record->id, GetServer().root, 0, 0);
        ShapeAnew(record);
    }
    DescribeKind(*record);
    SendRectangle(record);
}

void Rehouse(const Record& record, const Record& head, bool inside)
{
    last_removal = NextRequest(TheDisplay());
    XUnmapWindow(TheDisplay(), record->id);
    if (inside)
        PutInside(record, head);
    else
        PutOutside(record);
    Map(record, GetForegroundWindow() == record->handle);
    RenewKeys(record);
}

} // namespace

Record HeadOf(const Record& record)
{
    const Record owner = Find(record->owner);
    return owner ? HeadOf(owner) : record;
}

// Many a pop-up is shown first and placed then, so whether it fits is not asked yet.
void HousePopUp(const Record& record)
{
    const Record head = FramedHead(record);
    if (!head)
        return;
    if (OwnerOutside(record) || IsHeldByManager(record))
        PutOutside(record);
    else
        PutInside(record, head);
}

// The window manager would pass them on when it gets to it, and by then the pop-up may lie in the frame again.
void KeepMovesFromManager(const Record& record)
{
    XSetWindowAttributes attributes{};
    attributes.override_redirect = True;
    if (FramedHead(record))
        XChangeWindowAttributes(TheDisplay(), record->id, CWOverrideRedirect, &attributes);
}

void SettlePopUps()
{
    for (const auto& [window, record] : AllWindows()) {
        if (!record->owner || !record->Has(WS_VISIBLE) || IsManagedNow(record) || window == GetCapture())
            continue;
        const Record head = FramedHead(record);
        if (!head || !IsUp(head) || MayBePlacedSoon(record))
            continue;
        const bool inside = Fits(record, head) && !OwnerOutside(record);
        if (inside != (record->host != nullptr))
            Rehouse(record, head, inside);
    }
}

bool IsCausedByRehousing(const XEvent& event)
{
    return event.xany.serial == last_removal;
}

std::vector<Record> CarryPopUps(const Record& head, POINT by)
{
    std::vector<Record> carried;
    if (!head->HasFrame() || (by.x == 0 && by.y == 0))
        return carried;
    for (const auto& [window, record] : AllWindows()) {
        if (record->host != head->handle)
            continue;
        if (!record->Has(WS_VISIBLE) && !record->hidden_with_owner) {
            SendRectangle(record); // it keeps its place on the screen
            continue;
        }
        record->normal = record->rectangle = Moved(record->rectangle, by);
        carried.push_back(record);
    }
    return carried;
}

} // namespace platform::x11
