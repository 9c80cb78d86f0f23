/*
 * Answers which window is the parent, owner, child or neighbour of another and which lies under a
 * point. For windows with a record the parent and owner come from the record; for the others, and
 * for the order of children, the X server is asked. Lists of children run from back to front, as
 * XQueryTree gives them, and the functions that walk them rely on that. A question that fails ends
 * in an empty list, an empty rectangle or a null handle.
 */
#include "platform/window/x11/Subjects.h"

#include <algorithm>

// How windows belong together, also with those of other processes and libraries.
namespace platform {

using namespace x11;

namespace x11 {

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
    // The mask tells X which fields of changes to read. With both SWP_NOMOVE and SWP_NOSIZE it is
    // 0 and no request is made.
    const unsigned mask = (flags & SWP_NOMOVE ? 0 : CWX | CWY) | (flags & SWP_NOSIZE ? 0 : CWWidth | CWHeight);
    if (mask)
        XConfigureWindow(TheDisplay(), id, mask, &changes);
    if (flags & SWP_SHOWWINDOW)
        XMapWindow(TheDisplay(), id);
    if (flags & SWP_HIDEWINDOW)
        XUnmapWindow(TheDisplay(), id);
    // True means that the requests were issued, not that the other side has followed them.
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
    // The attributes give a position relative to the parent, so the window's own point 0,0 is
    // translated to the root instead.
    XTranslateCoordinates(TheDisplay(), id, GetServer().root, 0, 0, &x, &y, &child);
    return {x, y, x + attributes.width, y + attributes.height};
}

} // namespace x11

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
    // Written on failure too, as NoXid. Since id is a copy, a caller may pass the same variable
    // for both, as ForeignParent does.
    if (parent)
        *parent = above;
    return result;
}

// The children of a window, backmost first. Those that others have made for a window with a frame lie beside its
// canvas.
std::vector<::Window> ChildrenOf(HWND window)
{
    const Record record = Find(window);
    std::vector<::Window> children = QueryChildren(ToId(window));
    if (!record || !record->HasFrame())
        return children;
    // What has a record is dropped from the outer list, which leaves the windows of others. The
    // canvas's children then go in front of them, which means further back in the stack.
    std::erase_if(children, FindById);
    const std::vector<::Window> own = QueryChildren(record->canvas);
    children.insert(children.begin(), own.begin(), own.end());
    return children;
}

// What a window of another process lies in. Only top-level windows have a class, and a canvas takes no messages.
HWND ForeignParent(HWND window)
{
    ::Window parent = ToId(window);
    if (!parent || !IsConnected() || !ReadText(parent, XA_WM_CLASS).empty())
        return nullptr;
    // Two steps are enough to get past a canvas: the first may end on it, the second on the window
    // that holds it.
    for (int step = 0; step < 2; ++step) {
        QueryChildren(parent, &parent);
        if (TakesMessages(ToHandle(parent)))
            return ToHandle(parent);
    }
    return nullptr;
}

} // namespace

HWND GetParent(HWND window)
{
    const Record record = Find(window);
    // A window without a record gets its owner from the transient-for hint, and only when no
    // parent was found.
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

// Climbs until it meets one of our windows that is no child, or a window for which ForeignParent
// finds nothing.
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
    const auto children = ChildrenOf(window);
    // The last in the list is the frontmost, which counts as the first child.
    return children.empty() ? nullptr : ToHandle(children.back());
}

HWND GetNextSibling(HWND window)
{
    const Record record = Find(window);
    if (record && !record->IsChild())
        return nullptr;
    ::Window parent = NoXid;
    QueryChildren(ToId(window), &parent);
    // When the server's parent belongs to a record, its handle is used, so that ChildrenOf joins
    // the children of frame and canvas into one list.
    const Record own_parent = FindById(parent);
    const auto siblings = ChildrenOf(own_parent ? own_parent->handle : ToHandle(parent));
    const auto self = std::find(siblings.begin(), siblings.end(), ToId(window));
    // Next means one further back. In the list A, B, C the sibling after B is A, and after A there
    // is none.
    return self == siblings.begin() || self == siblings.end() ? nullptr : ToHandle(*(self - 1));
}

HWND WindowFromPoint(POINT point)
{
    if (!IsConnected())
        return nullptr;
    HWND found = nullptr;
    ::Window at = GetServer().root;
    // Goes down from the root, each time to the child that contains the point. A deeper record
    // replaces one found before, while windows without a record leave the result as it was.
    while (at) {
        int x;
        int y;
        ::Window child = NoXid;
        if (!XTranslateCoordinates(TheDisplay(), GetServer().root, at, point.x, point.y, &x, &y, &child))
            break;
        if (const Record record = FindById(child))
            found = record->handle;
        at = child;
    }
    return found;
}

} // namespace platform
