#pragma once

#include <string>
#include <vector>

#include "platform/window/Window.h"
#include "platform/window/x11/Xlib.h"

// The connection to the X server and what is known about the desktop behind it.
namespace platform::x11 {

struct Atoms {
    Atom WM_PROTOCOLS, WM_DELETE_WINDOW, WM_STATE, _NET_WM_PING, _NET_WM_PID, _NET_WM_NAME, _NET_WM_ICON, UTF8_STRING,
        _MOTIF_WM_HINTS, _NET_WM_USER_TIME, _NET_ACTIVE_WINDOW, _NET_RESTACK_WINDOW, _NET_SUPPORTING_WM_CHECK,
        _NET_SUPPORTED, _NET_WM_MOVERESIZE, _NET_WORKAREA, _NET_CLIENT_LIST, _NET_WM_STRUT_PARTIAL,
        _NET_CURRENT_DESKTOP, _NET_WM_DESKTOP, _NET_WM_STATE, _NET_WM_STATE_MAXIMIZED_HORZ,
        _NET_WM_STATE_MAXIMIZED_VERT, _NET_WM_STATE_FULLSCREEN, _NET_WM_STATE_HIDDEN, _NET_WM_STATE_ABOVE,
        _NET_WM_STATE_SKIP_TASKBAR, _NET_WM_STATE_SKIP_PAGER, _NET_WM_WINDOW_TYPE, _NET_WM_WINDOW_TYPE_NORMAL,
        _NET_WM_WINDOW_TYPE_DROPDOWN_MENU, _NET_WM_WINDOW_TYPE_TOOLTIP, CLIPBOARD, TARGETS, TEXT, TEXT_PLAIN,
        VEMO_CLIPBOARD, VEMO_CHANNEL, VEMO_INK, _XSETTINGS_SETTINGS, _XWAYLAND_ALLOW_COMMITS;
};

struct Looks {
    Visual* visual = nullptr;
    int depth = 0;
    Colormap colormap = NoXid;
};

struct Server {
    Display* display = nullptr;
    bool lost = false;
    ::Window root = NoXid;
    Atoms atoms{};
    Looks opaque;
    Looks translucent; // with alpha; without a visual when the server has none
    bool has_window_manager = false;
    std::vector<Atom> manager_knows;
    bool has_compositor = false;
    Time double_click_time = 400; // unless the desktop says another
    Time last_event_time = CurrentTime;
    std::int64_t last_key_press = 0; // as NowMilliseconds has it
};

Server& GetServer();
void FindDesktop(); // whether a window manager and a compositor run, and what the viewer has set for all programs
bool IsConnected(); // ask before anything that does not concern one of our X windows: those lose their id then

inline Display* TheDisplay()
{
    return GetServer().display;
}

// A property of any window; nothing when that is gone or has none.
std::string ReadText(::Window window, Atom property, Atom type = AnyPropertyType);
std::vector<unsigned long> ReadNumbers(::Window window, Atom property, Display* display = TheDisplay());

// Asks the window manager for something that concerns this window.
void SendToRoot(::Window window, Atom type, long first = 0, long second = 0, long third = 0, long fourth = 0,
                long fifth = 0);
void SetAtoms(::Window window, Atom property, const Atom* values, int count);
void SetCardinal(::Window window, Atom property, unsigned long value);

std::string ToUtf8(const std::wstring& text);
std::wstring FromUtf8(const std::string& text);

} // namespace platform::x11
