/*
 * Keeps the table of this program's windows and takes them from creation to destruction.
 * CreateWindow fills a record, GiveHandle gets it an X window or a bare number as handle, and the
 * record enters the table before the first message, so that the window procedure can already find
 * it. DestroyWindow goes the other way and ends in Forget, which clears the traces elsewhere.
 * Records are shared pointers: one that a caller still holds outlives its table entry, and alive
 * tells it so. Handles are X ids, which lets functions such as IsWindow take windows of other
 * programs too. DefaultWindowProcedure answers what a window leaves alone.
 */
#include "platform/window/x11/Table.h"

#include <glog/logging.h>

#include <algorithm>
#include <cerrno>

#include "platform/window/x11/Composer.h"
#include "platform/window/x11/Subjects.h"

// Creation, destruction and what a window remembers.
namespace platform {

using namespace x11;

namespace {

// Owns the records. Forget takes an entry out, after which Find gives null for the handle.
std::map<HWND, Record> windows;
// Leads from the inner X window, where mouse and paint events arrive, to the handle, which is the
// id of the frame.
std::map<::Window, HWND> canvases; // of frames
// New ones go to the front. Children and windows that only receive messages are not in it.
std::vector<HWND> top_levels;
// Ids of dead windows, by their lower part: the server hands them out again after some two million.
std::vector<bool> used_ids;
// An errno value, or 0. CreateWindow resets it at its start.
int last_create_error = 0;

// Handles of windows that only receive messages lie above all X ids.
constexpr std::uintptr_t MessageOnlyBase = std::uintptr_t{1} << 32;
std::uintptr_t next_message_only = MessageOnlyBase;

constexpr long PointerEvents = ButtonPressMask | ButtonReleaseMask | PointerMotionMask | OwnerGrabButtonMask;
constexpr long CanvasEvents = PointerEvents | ExposureMask | EnterWindowMask | LeaveWindowMask;
// Keys go to the window under the pointer if that asks for them, so children don't.
constexpr long TopLevelEvents =
    StructureNotifyMask | PropertyChangeMask | KeyPressMask | KeyReleaseMask | FocusChangeMask;
constexpr long ChildEvents = StructureNotifyMask | SubstructureNotifyMask;
constexpr long FrameEvents = TopLevelEvents | PointerEvents | SubstructureNotifyMask;

// Asking also marks the id as used, so a second question about the same id gives true. The index
// is the lower 21 bits: 0x4A00003 gives 3, and a list too short for it grows to 1027 entries.
bool WasUsed(::Window id)
{
    const std::size_t index = id & 0x1FFFFF;
    if (index >= used_ids.size())
        used_ids.resize(index + 1024);
    const bool used = used_ids[index];
    used_ids[index] = true;
    return used;
}

::Window CreateXWindow(const WindowRecord& window, ::Window parent, POINT corner, long events)
{
    Server& server = GetServer();
    // Visual, depth and colormap have to come from the same Looks. Together with the border pixel
    // they let a window differ in depth from its parent; otherwise the server would refuse it.
    const Looks& looks = window.translucent ? server.translucent : server.opaque;
    XSetWindowAttributes attributes{};
    attributes.border_pixel = 0;
    attributes.colormap = looks.colormap;
    attributes.bit_gravity = NorthWestGravity; // what stays visible need not be painted again
    attributes.event_mask = events;
    unsigned long mask = CWBorderPixel | CWColormap | CWBitGravity | CWEventMask;
    // The pixel is 0 from the initialisation of attributes, which with alpha is fully transparent.
    if (window.translucent)
        mask |= CWBackPixel; // empty until painted
    // X refuses a width or height of 0, so an empty window still gets one pixel. A length of 40000
    // becomes 32767. The record keeps the real size.
    const auto size = [](int length) { return static_cast<unsigned>(std::clamp(length, 1, 32767)); };
    return XCreateWindow(server.display, parent, corner.x, corner.y, size(window.Width()), size(window.Height()), 0,
                         looks.depth, InputOutput, looks.visual, mask, &attributes);
}

// Without a channel the property is left out altogether, rather than written empty.
void PublishChannel(const WindowRecord& window)
{
    const std::string channel = ChannelName();
    if (!channel.empty())
        XChangeProperty(TheDisplay(), window.id, GetServer().atoms.VEMO_CHANNEL, XA_STRING, 8, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(channel.data()), static_cast<int>(channel.size()));
}

// Sets handle, id and canvas. A window that only receives messages gets a number and no X window;
// a framed one gets two X windows, the canvas inside the frame; for the others canvas and id are
// the same.
bool GiveHandle(WindowRecord& window)
{
    // Needs no display, so such windows work without a server. The parent was just a marker and is
    // cleared, or it would later be taken for a real one.
    if (window.parent == HWND_MESSAGE) {
        window.handle = reinterpret_cast<HWND>(next_message_only++);
        window.parent = nullptr;
        return true;
    }
    if (!OpenDisplay()) {
        last_create_error = ENOTCONN;
        return false;
    }
    // A see-through window, like the splash, has no pop-ups that would be worth a frame.
    const bool framed = window.managed && !window.owner && !window.translucent && CanCompose();
    const Record own_parent = Find(window.parent);
    // A child goes into the canvas of its parent, not into the frame. A parent from another
    // program has no record and is used by its id.
    const ::Window parent = own_parent ? own_parent->canvas : window.IsChild() ? ToId(window.parent) : GetServer().root;
    // A frame hears of keys, focus and structure, its canvas of painting and the pointer crossing
    // it. A window without a frame has to listen for both.
    const long events = framed ? FrameEvents : CanvasEvents | (window.IsChild() ? ChildEvents : TopLevelEvents);
    // The id becomes the handle, so a reused one would make an old handle of a dead window name
    // this new one. Such a window is destroyed and another made until the id is fresh.
    do {
        if (window.id)
            XDestroyWindow(TheDisplay(), window.id);
        window.id = CreateXWindow(window, parent, {window.rectangle.left, window.rectangle.top}, events);
    } while (WasUsed(window.id));
    window.handle = ToHandle(window.id);
    window.canvas = window.id;
    if (framed) {
        Compose(window.id);
        // Fills the frame from its corner 0,0.
        window.canvas = CreateXWindow(window, window.id, {}, CanvasEvents);
        canvases[window.canvas] = window.handle;
        // It can be mapped at once, because it does not appear before the frame is mapped.
        XMapWindow(TheDisplay(), window.canvas);
    }
    WatchTouches(window.canvas);
    return true;
}

// New windows go to the front of the lists, which run from front to back. A window without an X id
// is left out of the top levels.
void Link(const Record& record)
{
    if (const Record parent = Find(record->parent))
        parent->children.insert(parent->children.begin(), record->handle);
    if (const Record owner = Find(record->owner))
        owner->owned.insert(owner->owned.begin(), record->handle);
    if (record->id && !record->IsChild())
        top_levels.insert(top_levels.begin(), record->handle);
}

void Unlink(const Record& record)
{
    if (const Record parent = Find(record->parent))
        std::erase(parent->children, record->handle);
    if (const Record owner = Find(record->owner))
        std::erase(owner->owned, record->handle);
    std::erase(top_levels, record->handle);
}

// Record must be the caller's own pointer, not a reference to the table entry, since the entry is
// erased halfway. Destroying the X window takes the canvas with it.
void Forget(const Record& record)
{
    Unlink(record);
    KillTimers(record->handle);
    StopLater(record->manager.look);
    ForgetMouse(record->handle);
    ForgetDrag(record->handle);
    ForgetInputMethod(record->handle);
    ForgetPainting(record);
    ForgetTooltip(record->handle);
    ForgetTrayIcons(record->handle);
    // Tells callers further up, who sent a message and still hold the record, that the window is
    // gone.
    record->alive = false;
    windows.erase(record->handle);
    canvases.erase(record->canvas);
    if (record->id)
        XDestroyWindow(TheDisplay(), record->id);
    SetReachable(record->handle, false);
}

// The innermost window of ours there.
HWND FindInside(const Record& record, POINT place)
{
    // The first hit wins, so the order of children decides between overlapping ones. Hidden and
    // disabled children are passed over, and the place then belongs to what lies around or behind
    // them. Inner is used without a test, which relies on Unlink taking dead children out of the
    // list.
    for (const HWND child : record->children) {
        const Record inner = Find(child);
        if (inner->Has(WS_VISIBLE) && !inner->Has(WS_DISABLED) && Contains(GetWindowRect(child), place))
            return FindInside(inner, place);
    }
    return record->handle;
}

// Whose the wheel is when a window leaves it alone: around a child its parent, below a pop-up what lies there in its
// owner, unless a dialog holds that.
HWND FindNextForWheel(const Record& record, POINT place)
{
    if (record->IsChild())
        return record->parent;
    const Record owner = Find(record->owner);
    // Place is in screen coordinates, like the rectangles it is compared with.
    const bool is_below = owner && IsWindowEnabled(owner->handle) && Contains(GetWindowRect(owner->handle), place);
    return is_below ? FindInside(owner, place) : nullptr;
}

} // namespace

namespace x11 {

// Null for a handle that is unknown, dead or of another program; callers use this to tell their
// own windows from foreign ones.
Record Find(HWND window)
{
    const auto found = windows.find(window);
    return found == windows.end() ? nullptr : found->second;
}

// Canvases are looked up first, as their ids are no handles. Other ids of ours are handles
// themselves.
Record FindById(::Window id)
{
    const auto canvas = canvases.find(id);
    return Find(canvas == canvases.end() ? ToHandle(id) : canvas->second);
}

const std::map<HWND, Record>& AllWindows()
{
    return windows;
}

std::vector<HWND>& TopLevels()
{
    return top_levels;
}

::Window ToId(HWND window)
{
    const auto value = reinterpret_cast<std::uintptr_t>(window);
    // Leaves out null, 1 and the handles from 2^32 upwards, which stand for no X window. Whether a
    // window with the id exists is not asked.
    return value > 1 && value < MessageOnlyBase ? value : NoXid;
}

RECT Union(const RECT& a, const RECT& b)
{
    // An empty rectangle must not count with its corner: {0, 0, 0, 0} and {50, 50, 80, 80} give
    // the second one, not {0, 0, 80, 80}.
    if (IsEmpty(a))
        return b;
    if (IsEmpty(b))
        return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

RECT Intersection(const RECT& a, const RECT& b)
{
    const RECT both{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                    std::min(a.bottom, b.bottom)};
    // Rectangles that lie apart would give edges in the wrong order: {0, 0, 10, 10} and {20, 0,
    // 30, 10} lead to {20, 0, 10, 10}, which becomes all zero here.
    return IsEmpty(both) ? RECT{} : both;
}

} // namespace x11

// The window procedure can refuse the window by 0 from WM_NCCREATE or -1 from WM_CREATE, and it
// may also destroy the window during any of these messages. In these cases the result is null.
HWND CreateWindow(const WindowClass& window_class, const std::wstring& title, UINT style, UINT extended_style,
                  const RECT& rectangle, HWND parent, void* creation_data)
{
    BecomeUiThread();
    last_create_error = 0;
    const auto record = std::make_shared<WindowRecord>();
    record->window_class = window_class;
    record->title = title;
    // WS_VISIBLE is held back, as Show would otherwise take the window for shown and return.
    // ShowWindow sets it at the end, once WM_CREATE has succeeded.
    record->style = style & ~WS_VISIBLE;
    record->extended_style = extended_style;
    record->rectangle = rectangle;
    // A right edge of 80 with a left edge of 100 becomes 100, so the width is 0 and not negative.
    record->rectangle.right = std::max(rectangle.right, rectangle.left);
    record->rectangle.bottom = std::max(rectangle.bottom, rectangle.top);
    record->normal = record->rectangle;
    // A child hangs on exactly the given window, while any other window is owned by the top-level
    // window around it.
    if (parent == HWND_MESSAGE || (style & WS_CHILD))
        record->parent = parent;
    else if (parent)
        record->owner = GetTopLevel(parent);
    // Nothing is registered yet, so there is nothing to undo.
    if ((style & WS_CHILD) && !IsWindow(parent)) {
        last_create_error = EINVAL;
        return nullptr;
    }
    record->drop_down = (style & WS_POPUP) && (extended_style & WS_EX_TOOLWINDOW) &&
                        (record->owner || (extended_style & WS_EX_NOACTIVATE));
    // A pop-up whose head has a frame can live inside that frame, where the window manager does
    // not see it.
    const bool has_framed_head = Find(record->owner) && HeadOf(Find(record->owner))->HasFrame();
    record->managed = !(style & WS_CHILD) && !record->drop_down && !has_framed_head; // until it has to leave the frame
    // OpenDisplay has to come before the look at the visual. Without a visual with alpha the
    // window is created opaque.
    record->translucent = (extended_style & WS_EX_LAYERED) && !(style & WS_CHILD) && parent != HWND_MESSAGE &&
                          OpenDisplay() && GetServer().translucent.visual;
    if (!GiveHandle(*record))
        return nullptr;

    const HWND window = record->handle;
    // Record, reachability and links must be in place before WM_NCCREATE, whose handler may
    // already use the handle or create children.
    windows[window] = record;
    SetReachable(window, true);
    Link(record);
    if (record->id) {
        PublishChannel(*record);
        if (!record->IsChild())
            DescribeToWindowManager(*record);
        SetWindowText(window, title);
        if (extended_style & WS_EX_TRANSPARENT)
            ShapeAnew(record);
        XSync(TheDisplay(), False); // the engine and other processes name it over connections of their own
    }

    CREATESTRUCT creation{creation_data,   parent,           rectangle.left, rectangle.top,
                          record->Width(), record->Height(), style,          extended_style};
    const auto argument = reinterpret_cast<LPARAM>(&creation);
    const bool accepted = SendMessage(window, WM_NCCREATE, 0, argument) != 0;
    if (!record->alive)
        return nullptr;
    if (!accepted || SendMessage(window, WM_CREATE, 0, argument) == -1) {
        DestroyWindow(window);
        // Set after DestroyWindow, because its messages may run another CreateWindow, which resets
        // the error.
        last_create_error = ECANCELED;
        return nullptr;
    }
    if (record->alive && (style & WS_VISIBLE))
        ShowWindow(window, style & WS_MAXIMIZE ? SW_MAXIMIZE : SW_SHOW);
    // The window may have ended itself in WM_CREATE or while it was first shown.
    if (record->alive)
        return window;
    last_create_error = ECANCELED;
    return nullptr;
}

int LastCreateError()
{
    return last_create_error;
}

// Owned windows die first and completely. Children still live during WM_DESTROY and are gone by
// WM_NCDESTROY, the last message sent here before the record is forgotten.
bool DestroyWindow(HWND window)
{
    const Record record = Find(window);
    if (!record || record->destroying)
        return false;
    // Turns away a second call from a message handler, and tells the children that they need not
    // be hidden one by one.
    record->destroying = true;
    HideForDestruction(record);
    // A copy, since Unlink takes the window out of this list during the loop.
    for (const HWND owned : std::vector(record->owned))
        DestroyWindow(owned);
    SendMessage(window, WM_DESTROY, 0, 0);
    for (const HWND child : std::vector(record->children))
        DestroyWindow(child);
    SendMessage(window, WM_NCDESTROY, 0, 0);
    Forget(record);
    return true;
}

bool IsWindow(HWND window)
{
    // Answers for our own windows, also those without an X id, and spares them a round trip to the
    // server.
    if (IsReachable(window))
        return true;
    const ::Window id = ToId(window);
    if (!id || !OpenDisplay())
        return false;
    XWindowAttributes attributes;
    return XGetWindowAttributes(TheDisplay(), id, &attributes);
}

LRESULT DefaultWindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    const Record record = Find(window);
    if (!record)
        return 0;
    switch (message) {
    // For WM_NCCREATE the 1 is essential: 0 would make CreateWindow give up.
    case WM_NCCREATE:
    case WM_ERASEBKGND:
    case WM_NCACTIVATE:
        return 1;
    case WM_CLOSE:
        DestroyWindow(window);
        return 0;
    case WM_PAINT:
        // Marks the window as painted, or it would go on asking for WM_PAINT.
        ValidateWindow(window);
        return 0;
    case WM_NCHITTEST:
        return HTCLIENT;
    case WM_MOUSEACTIVATE:
        return MA_ACTIVATE;
    case WM_POINTERDOWN:
        LeaveContactToMouse();
        return 0;
    case WM_RBUTTONUP: {
        // WM_CONTEXTMENU carries a screen point, so it can climb from child to parent unchanged.
        const POINT point = ClientToScreen(window, PointFromLParam(lParam));
        SendMessage(window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(window), MAKELPARAM(point.x, point.y));
        return 0;
    }
    case WM_CONTEXTMENU: // what a child leaves alone is its parent's
        return record->IsChild() ? SendMessage(record->parent, message, wParam, lParam) : 0;
    case WM_MOUSEWHEEL:
        // The receiver may end up here again, and so the wheel moves outwards until a window uses
        // it.
        return SendMessage(FindNextForWheel(record, PointFromLParam(lParam)), message, wParam, lParam);
    case WM_SYSKEYDOWN:
        // This is F4, which with Alt closes the top-level window even when a child has the keys.
        if (wParam == VK_F1 + 3)
            SendMessage(GetTopLevel(window), WM_SYSCOMMAND, SC_CLOSE, 0);
        return 0;
    case WM_SYSCOMMAND:
        // The lower four bits do not belong to the command: 0xF012 is treated as 0xF010.
        switch (wParam & ~WPARAM{0xF}) {
        case SC_CLOSE:
            // Goes through WM_CLOSE instead of destroying at once, so that the window can ask the
            // user or decline.
            SendMessage(window, WM_CLOSE, 0, 0);
            break;
        case SC_MINIMIZE:
            ShowWindow(window, SW_MINIMIZE);
            break;
        case SC_MAXIMIZE:
            ShowWindow(window, SW_MAXIMIZE);
            break;
        case SC_RESTORE:
            ShowWindow(window, SW_RESTORE);
            break;
        case SC_MOVE:
            StartDrag(record, HTCAPTION, 0);
            break;
        }
        return 0;
    case WM_NCLBUTTONDOWN:
        StartDrag(record, static_cast<LRESULT>(wParam), lParam);
        return 0;
    case WM_NCLBUTTONDBLCLK:
        if (static_cast<LRESULT>(wParam) == HTCAPTION && record->Has(WS_MAXIMIZEBOX))
            SendMessage(window, WM_SYSCOMMAND, IsZoomed(window) ? SC_RESTORE : SC_MAXIMIZE, 0);
        return 0;
    case WM_SETCURSOR: {
        static const std::map<LRESULT, Cursor> cursors = {
            {HTLEFT, Cursor::SizeHorizontal}, {HTRIGHT, Cursor::SizeHorizontal},  {HTTOP, Cursor::SizeVertical},
            {HTBOTTOM, Cursor::SizeVertical}, {HTTOPLEFT, Cursor::SizeFalling},   {HTBOTTOMRIGHT, Cursor::SizeFalling},
            {HTTOPRIGHT, Cursor::SizeRising}, {HTBOTTOMLEFT, Cursor::SizeRising},
        };
        // The low word is the hit code. Opposite corners share a cursor, and what is no edge gets
        // the arrow.
        const auto cursor = cursors.find(LOWORD(static_cast<std::uintptr_t>(lParam)));
        SetCursor(cursor == cursors.end() ? Cursor::Arrow : cursor->second);
        return 0;
    }
    }
    return 0;
}

void SetWindowData(HWND window, void* data)
{
    if (const Record record = Find(window))
        record->data = data;
}

void* GetWindowData(HWND window)
{
    const Record record = Find(window);
    return record ? record->data : nullptr;
}

UINT GetWindowStyle(HWND window)
{
    const Record record = Find(window);
    return record ? record->style : 0;
}

void SetWindowStyle(HWND window, UINT style)
{
    // Changes just the record; neither the server nor the window is told here.
    if (const Record record = Find(window)) // what ShowWindow and the relations decide stays as it is
        record->style = (style & ~(WS_VISIBLE | WS_CHILD)) | (record->style & (WS_VISIBLE | WS_CHILD));
}

UINT GetWindowExtendedStyle(HWND window)
{
    const Record record = Find(window);
    return record ? record->extended_style : 0;
}

void SetWindowText(HWND window, const std::wstring& text)
{
    const Record record = Find(window);
    if (!record)
        return;
    // Kept even without an X window, so GetWindowText works for every window with a record.
    record->title = text;
    if (!record->id)
        return;
    const std::string title = ToUtf8(text);
    // Written twice: the older name for managers that know no other, and _NET_WM_NAME, which is
    // defined as UTF-8.
    XStoreName(TheDisplay(), record->id, title.c_str());
    XChangeProperty(TheDisplay(), record->id, GetServer().atoms._NET_WM_NAME, GetServer().atoms.UTF8_STRING, 8,
                    PropModeReplace, reinterpret_cast<const unsigned char*>(title.data()),
                    static_cast<int>(title.size()));
}

// Answers from the record without asking the server, so the title of another program's window
// comes back empty.
std::wstring GetWindowText(HWND window)
{
    const Record record = Find(window);
    return record ? record->title : std::wstring();
}

} // namespace platform
