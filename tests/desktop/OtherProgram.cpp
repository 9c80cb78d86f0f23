/*
 * Plays a second X client over a connection of its own, with X window ids carried in HWND values.
 * What it does to windows directly goes through Xlib calls, what it wants of the window manager
 * goes through Ask as a message to the root window, and properties go through Read and Write. The
 * requests end with XSync, so the X server has processed them on return; the window manager is a
 * separate program and may act later, so a test has to wait for its part.
 */
#include "tests/desktop/OtherProgram.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <sys/socket.h>

#include <algorithm>
#include <stdexcept>

namespace desktop {

namespace {

// The source indication in window manager messages; a manager may refuse to an ordinary
// application what it grants a pager.
constexpr unsigned long kFromAPager = 2;

Window Id(HWND window)
{
    return reinterpret_cast<Window>(window);
}

} // namespace

OtherProgram::OtherProgram() : display_(XOpenDisplay(nullptr))
{
    if (!display_)
        throw std::runtime_error("the other program finds no X server");
}

OtherProgram::~OtherProgram()
{
    // The server destroys this client's windows when the connection closes.
    XCloseDisplay(display_);
}

unsigned long OtherProgram::Name(const char* atom) const
{
    // False creates the atom if no program has used the name yet.
    return XInternAtom(display_, atom, False);
}

// ---- Its windows

unsigned long OtherProgram::Create(const RECT& place, std::uint32_t color)
{
    // Right and bottom lie outside: {10, 20, 110, 70} makes 100 by 50 pixels. The colour is the
    // window's background, so the server paints it and no expose events need handling.
    const Window window = XCreateSimpleWindow(display_, DefaultRootWindow(display_), place.left, place.top,
                                              static_cast<unsigned>(place.right - place.left),
                                              static_cast<unsigned>(place.bottom - place.top), 0, 0, color);
    XSizeHints size{};
    // A place that counts as the user's choice is one that window managers tend to keep instead of
    // finding their own.
    size.flags = USPosition | USSize;
    XWMHints hints{};
    hints.flags = InputHint;
    hints.input = True;
    XSetWMProperties(display_, window, nullptr, nullptr, nullptr, 0, &size, &hints, nullptr);
    // Without this no key would reach the queue that CountKeys reads.
    XSelectInput(display_, window, KeyPressMask);
    return window;
}

HWND OtherProgram::Open(const RECT& place, std::uint32_t color)
{
    const Window window = Create(place, color);
    XMapWindow(display_, window);
    XSync(display_, False);
    return reinterpret_cast<HWND>(window);
}

void OtherProgram::OpenChild(HWND parent, const RECT& place, std::uint32_t color)
{
    const Window child = Create(place, color);
    // Still unmapped, the window moves under its parent before the window manager could take it
    // for a top-level one. From here on its place is relative to the parent.
    XReparentWindow(display_, child, Id(parent), place.left, place.top);
    XMapWindow(display_, child);
    XSync(display_, False);
}

void OtherProgram::OpenTopPanel(int height, std::uint32_t color, int width)
{
    if (width == 0)
        width = DisplayWidth(display_, 0);
    const auto reach = static_cast<unsigned long>(height);
    // The strut holds left, right, top and bottom, then a start and an end for each edge. A panel
    // 30 high and 1280 wide reserves 30 at the top from x 0 to 1279, the end being inclusive.
    OpenPanel({0, 0, width, height}, {0, 0, reach, 0, 0, 0, 0, 0, 0, static_cast<unsigned long>(width - 1), 0, 0},
              color);
}

void OtherProgram::OpenBottomPanel(int height, std::uint32_t color)
{
    const int width = DisplayWidth(display_, 0);
    const int bottom = DisplayHeight(display_, 0);
    const auto reach = static_cast<unsigned long>(height);
    // On a screen 800 high, a panel of 40 covers y 760 to 800. The fourth value is the bottom's
    // height and the last two are its span.
    OpenPanel({0, bottom - height, width, bottom},
              {0, 0, 0, reach, 0, 0, 0, 0, 0, 0, 0, static_cast<unsigned long>(width - 1)}, color);
}

void OtherProgram::OpenPanel(const RECT& place, const std::vector<unsigned long>& strut, std::uint32_t color)
{
    const Window panel = Create(place, color);
    // Type and strut are there before the window is mapped, so that the window manager finds them
    // when it first looks.
    Write(panel, "_NET_WM_WINDOW_TYPE", XA_ATOM, {Name("_NET_WM_WINDOW_TYPE_DOCK")});
    Write(panel, "_NET_WM_STRUT_PARTIAL", XA_CARDINAL, strut);
    XMapWindow(display_, panel);
    XSync(display_, False);
}

void OtherProgram::Close(HWND window)
{
    XDestroyWindow(display_, Id(window));
    XSync(display_, False);
}

void OtherProgram::PaintOver(HWND window, const RECT& part, std::uint32_t color)
{
    XGCValues values{};
    values.foreground = color;
    // By default drawing leaves out the areas of child windows; this paints over them too.
    values.subwindow_mode = IncludeInferiors;
    const GC brush = XCreateGC(display_, Id(window), GCForeground | GCSubwindowMode, &values);
    XFillRectangle(display_, Id(window), brush, part.left, part.top, static_cast<unsigned>(part.right - part.left),
                   static_cast<unsigned>(part.bottom - part.top));
    XFreeGC(display_, brush);
    XSync(display_, False);
}

int OtherProgram::CountKeys(HWND window)
{
    // Fetches what the server has sent so far. Each match is then taken off the queue, so the next
    // count starts at zero, while events of other windows stay.
    XSync(display_, False);
    int count = 0;
    for (XEvent event; XCheckTypedWindowEvent(display_, Id(window), KeyPress, &event);)
        ++count;
    return count;
}

// ---- The window manager

void OtherProgram::Ask(HWND window, const char* request, const std::vector<unsigned long>& values)
{
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = Id(window);
    event.xclient.message_type = Name(request);
    event.xclient.format = 32;
    // There is room for five values at most; those not given stay 0.
    std::ranges::copy(values, event.xclient.data.l);
    XSendEvent(display_, DefaultRootWindow(display_), False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
    XSync(display_, False);
}

void OtherProgram::Activate(HWND window)
{
    Ask(window, "_NET_ACTIVE_WINDOW", {kFromAPager});
}

void OtherProgram::Move(HWND window, POINT corner)
{
    XMoveWindow(display_, Id(window), corner.x, corner.y);
    XSync(display_, False);
}

void OtherProgram::Resize(HWND window, SIZE size)
{
    XResizeWindow(display_, Id(window), static_cast<unsigned>(size.cx), static_cast<unsigned>(size.cy));
    XSync(display_, False);
}

void OtherProgram::SetFullScreen(HWND window, bool full_screen)
{
    // The first value is 1 to add the state and 0 to remove it; the 0 after the name says that
    // there is no second state.
    Ask(window, "_NET_WM_STATE", {full_screen, Name("_NET_WM_STATE_FULLSCREEN"), 0, kFromAPager});
}

void OtherProgram::SetMaximized(HWND window, bool maximized)
{
    Ask(window, "_NET_WM_STATE",
        {maximized, Name("_NET_WM_STATE_MAXIMIZED_HORZ"), Name("_NET_WM_STATE_MAXIMIZED_VERT"), kFromAPager});
}

std::vector<unsigned long> OtherProgram::Read(unsigned long window, const char* property) const
{
    Atom type;
    int format;
    unsigned long count = 0;
    unsigned long rest;
    unsigned char* value = nullptr;
    // Xlib hands out 32-bit items as longs, whatever a long's size, hence the cast below. At most
    // 1000 are read, and a property that is missing leaves value null.
    XGetWindowProperty(display_, window, Name(property), 0, 1000, False, AnyPropertyType, &type, &format, &count, &rest,
                       &value);
    if (!value)
        return {};
    const std::vector numbers(reinterpret_cast<unsigned long*>(value), reinterpret_cast<unsigned long*>(value) + count);
    XFree(value);
    return numbers;
}

void OtherProgram::Write(unsigned long window, const char* property, unsigned long type,
                         const std::vector<unsigned long>& values)
{
    XChangeProperty(display_, window, Name(property), type, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(values.data()), static_cast<int>(values.size()));
    XSync(display_, False);
}

void OtherProgram::HoldBack(HWND window)
{
    Write(Id(window), "_XWAYLAND_ALLOW_COMMITS", XA_CARDINAL, {0});
}

bool OtherProgram::IsHeldBack(HWND window) const
{
    const auto allowed = Read(Id(window), "_XWAYLAND_ALLOW_COMMITS");
    // A window without the property is not held back.
    return !allowed.empty() && allowed.front() == 0;
}

void OtherProgram::Minimize(HWND window)
{
    Ask(window, "WM_CHANGE_STATE", {IconicState});
}

void OtherProgram::SendToDesktop(HWND window, unsigned long desktop)
{
    Ask(window, "_NET_WM_DESKTOP", {desktop, kFromAPager});
}

void OtherProgram::KeepOneDesktop()
{
    Ask(reinterpret_cast<HWND>(DefaultRootWindow(display_)), "_NET_NUMBER_OF_DESKTOPS", {1});
}

std::vector<HWND> OtherProgram::ManagedWindows() const
{
    std::vector<HWND> windows;
    for (const unsigned long id : Read(DefaultRootWindow(display_), "_NET_CLIENT_LIST"))
        windows.push_back(reinterpret_cast<HWND>(id));
    return windows;
}

HWND OtherProgram::ActiveWindow() const
{
    const auto active = Read(DefaultRootWindow(display_), "_NET_ACTIVE_WINDOW");
    return active.empty() ? nullptr : reinterpret_cast<HWND>(active.front());
}

HWND OtherProgram::WindowAt(POINT place) const
{
    const Window root = DefaultRootWindow(display_);
    Window found = root;
    Window below = root;
    int x = 0;
    int y = 0;
    // Goes down one level a turn: found is the window asked about, and below becomes its child at
    // that place. With a frame around a client it goes root, frame, client, and stops when below
    // is 0, with found the innermost.
    while (below && XTranslateCoordinates(display_, root, found = below, place.x, place.y, &x, &y, &below)) {
    }
    return reinterpret_cast<HWND>(found);
}

bool OtherProgram::HasState(HWND window, const char* state) const
{
    return std::ranges::count(Read(Id(window), "_NET_WM_STATE"), Name(state)) > 0;
}

pid_t OtherProgram::ServerProcess() const
{
    ucred server{};
    socklen_t size = sizeof server;
    // For a local socket the kernel knows the process at the other end; if it cannot tell, the
    // answer is 0.
    getsockopt(ConnectionNumber(display_), SOL_SOCKET, SO_PEERCRED, &server, &size);
    return server.pid;
}

} // namespace desktop
