#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/window/Window.h"
#include "platform/window/x11/Server.h"

// The table of this process's windows. Only the UI thread looks into a record. Any handler may destroy any window:
// whoever sends a message holds the record's pointer and asks `alive` afterwards.
namespace platform::x11 {

struct ManagerState {
    bool minimized = false;
    bool maximized = false;
    bool full_screen = false;
    bool above = false;

    bool operator==(const ManagerState&) const = default;
};

// What has passed between a window and the window manager.
struct ManagerNotes {
    ManagerState told;       // by either side
    bool unanswered = false; // we have asked for that state, and it has not come about yet
    POINT least;             // the limits that it knows
    POINT most;
    std::int64_t asked_at = 0;  // for anything
    std::int64_t placed_at = 0; // by its own will
    RECT normal_before;         // that
    unsigned look = 0;          // waits for its answer
};

struct WindowRecord {
    HWND handle = nullptr;
    ::Window id = NoXid;     // none for a window that only receives messages
    ::Window canvas = NoXid; // what it paints on and its children lie in: the same, or the lowest child of its frame
    WindowClass window_class;
    std::wstring title;
    UINT style = 0;
    UINT extended_style = 0;
    void* data = nullptr;

    HWND parent = nullptr;      // of a child; may belong to another process
    HWND owner = nullptr;       // of a pop-up
    HWND host = nullptr;        // in whose frame this pop-up lies
    HWND last_active = nullptr; // of the family that this window is the head of
    std::vector<HWND> children;
    std::vector<HWND> owned;

    RECT rectangle;                  // on the screen, of a child in its parent
    RECT shadow;                     // how wide it is on each side of a pop-up
    RECT normal;                     // what a maximised window goes back to
    RECT fitted;                     // where a smaller screen has put it
    RECT before_fitted;              // and from where
    bool must_fit = false;           // the screen has changed since it was last at its normal place
    RECT update;                     // what has to be painted
    unsigned long whole_picture = 0; // the request that last gave the server all of it

    bool alive = true;
    bool destroying = false;
    bool managed = false;   // the window manager places it
    bool drop_down = false; // never that, and the keys do not come back to it
    bool shown_active = false;
    bool lies_over_all = false; // in its frame
    bool full_screen = false;
    bool translucent = false; // has a visual with alpha
    bool mapped = false;      // the server shows it
    bool size_told = false;   // WM_SIZE has been sent since its creation
    bool hidden_with_owner = false;
    bool wants_leave = false;
    bool takes_text = false; // what is written while it has the focus is for the input method
    SIZE corners;            // of the ellipse that cuts it
    ::Cursor cursor = NoXid;
    ManagerNotes manager;

    bool HasFrame() const { return id && canvas != id; }
    bool IsAtNormalPlace() const { return !Has(WS_MAXIMIZE | WS_MINIMIZE) && !full_screen; }
    bool IsChild() const { return style & WS_CHILD; }
    bool Has(UINT bit) const { return style & bit; }
    int Width() const { return rectangle.right - rectangle.left; }
    int Height() const { return rectangle.bottom - rectangle.top; }
};

using Record = std::shared_ptr<WindowRecord>;

// None for a dead handle or a window of another process.
Record Find(HWND window);
Record FindById(::Window id); // also that of its canvas
const std::map<HWND, Record>& AllWindows();
// Top-level windows, front-most first, as far as this process orders them.
std::vector<HWND>& TopLevels();

inline HWND ToHandle(::Window id)
{
    return reinterpret_cast<HWND>(static_cast<std::uintptr_t>(id));
}
// The X window of a handle, also of another process; none for special values and message-only windows.
::Window ToId(HWND window);

inline bool IsEmpty(const RECT& r)
{
    return r.right <= r.left || r.bottom <= r.top;
}
inline bool Contains(const RECT& r, POINT p)
{
    return p.x >= r.left && p.x < r.right && p.y >= r.top && p.y < r.bottom;
}
inline bool Same(const RECT& a, const RECT& b)
{
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}
inline RECT Moved(const RECT& r, POINT by)
{
    return {r.left + by.x, r.top + by.y, r.right + by.x, r.bottom + by.y};
}
RECT Union(const RECT& a, const RECT& b);
RECT Intersection(const RECT& a, const RECT& b);

std::int64_t NowMilliseconds();

} // namespace platform::x11
