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

struct WindowRecord {
    HWND handle = nullptr;
    ::Window id = NoXid; // none for a window that only receives messages
    WindowClass window_class;
    std::wstring title;
    UINT style = 0;
    UINT extended_style = 0;
    void* data = nullptr;

    HWND parent = nullptr; // of a child; may belong to another process
    HWND owner = nullptr;  // of a pop-up
    std::vector<HWND> children;
    std::vector<HWND> owned;

    RECT rectangle; // on the screen, of a child in its parent
    RECT normal;    // what a maximised window goes back to
    RECT update;    // what has to be painted

    bool alive = true;
    bool destroying = false;
    bool managed = false;     // the window manager places it
    bool translucent = false; // has a visual with alpha
    bool mapped = false;      // the server shows it
    bool size_told = false;   // WM_SIZE has been sent since its creation
    bool hidden_with_owner = false;
    bool wants_leave = false;
    SIZE corners; // of the ellipse that cuts it
    ::Cursor cursor = NoXid;

    // What the window manager was told last, and until when it may still be working on that.
    bool told_maximized = false;
    bool told_full_screen = false;
    std::int64_t awaiting_manager_until = 0;
    bool look_again = false;

    bool IsChild() const { return style & WS_CHILD; }
    bool Has(UINT bit) const { return style & bit; }
    int Width() const { return rectangle.right - rectangle.left; }
    int Height() const { return rectangle.bottom - rectangle.top; }
};

using Record = std::shared_ptr<WindowRecord>;

// None for a dead handle or a window of another process.
Record Find(HWND window);
Record FindById(::Window id);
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
RECT Union(const RECT& a, const RECT& b);
RECT Intersection(const RECT& a, const RECT& b);

std::int64_t NowMilliseconds();

} // namespace platform::x11
