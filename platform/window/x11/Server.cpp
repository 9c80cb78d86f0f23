/*
 * Opens the connection to the X server, keeps what is known about it in one shared Server, and
 * offers helpers for properties, client messages and text. OpenDisplay makes a single attempt and
 * fills in the root window, atoms and visuals before FindDesktop, which needs them to look for a
 * compositor, a window manager and the double-click time. Failed requests are logged and passed
 * over. When the connection is lost, IsConnected turns false at once, while clearing the window
 * ids and quitting are left to a later turn of the message loop.
 */
#include "platform/window/x11/Server.h"

#include <X11/XKBlib.h>
#include <X11/extensions/XShm.h>
#include <X11/extensions/Xfixes.h>
#include <X11/extensions/Xrandr.h>
#include <glib.h>
#include <glog/logging.h>
#include <unistd.h>

#include <atomic>
#include <cctype>
#include <cerrno>
#include <clocale>
#include <cstdlib>
#include <cstring>
#include <iostream>
#include <string>

#include "platform/window/x11/Subjects.h"

namespace platform {

using namespace x11;

namespace {

Server server;
// Atomic because IgnoreLoss may read it on a thread other than the one that sets it.
std::atomic<Display*> second_display = nullptr;
// Set at the first attempt, so a failed connection is not tried again.
bool tried = false;
std::function<void()> lost_handler;

// Windows of other programs may die at any moment, so a request that fails is nothing special: functions that ask
// something say by their result that there was no answer.
int IgnoreError(Display*, XErrorEvent* error)
{
    // Returning at all is what matters: Xlib's default handler would end the program.
    VLOG(1) << "Server::IgnoreError request " << int(error->request_code) << " code " << int(error->error_code)
            << " id 0x" << std::hex << error->resourceid;
    return 0;
}

// For a connection that is not ours, which is the media engine's, Xlib would go on to call exit, and so destroy what
// the engine's other threads still use. That thread waits instead until the program has saved its things and ends.
int IgnoreLoss(Display* display)
{
    // The loop is needed because pause returns after any handled signal. For our own display it
    // ends at once, and Xlib goes on to LoseServer, the exit handler set in OpenDisplay.
    while (display != server.display && display != second_display && !IsUiThread())
        pause();
    return 0;
}

void LoseServer(Display*, void*)
{
    // Marks the loss immediately, so IsConnected is false before the queued work runs, and lets
    // that work be queued only once.
    if (std::exchange(server.lost, true))
        return;
    LOG(ERROR) << "Server::LoseServer the X server has gone";
    // Not from here: Xlib is in the middle of a request.
    RunLater(0, [] {
        // Without an id, functions such as SendRectangle return before they make a request.
        for (const auto& [handle, record] : AllWindows())
            record->id = NoXid;
        if (lost_handler)
            lost_handler();
        PostQuitMessage(1);
    });
}

void FindLooks()
{
    Display* display = server.display;
    const int screen = DefaultScreen(display);
    server.opaque = {DefaultVisual(display, screen), DefaultDepth(display, screen), DefaultColormap(display, screen)};
    XVisualInfo found;
    // A window whose visual differs from its parent's needs a colormap made for that visual, hence
    // one of its own here. If the screen has no such visual, translucent stays as it was.
    if (XMatchVisualInfo(display, screen, 32, TrueColor, &found))
        server.translucent = {found.visual, 32, XCreateColormap(display, server.root, found.visual, AllocNone)};
}

void FindAtoms()
{
    struct Name {
        // A pointer to member, so that one table can say both what to ask for and which field
        // takes the answer.
        Atom Atoms::*atom;
        const char* name;
    };
// Makes the field and the text from the same word, so the two can't drift apart. TEXT_PLAIN is
// written out by hand because its text is not a valid identifier.
#define VEMO_ATOM(name)                                                                                                \
    {                                                                                                                  \
        &Atoms::name, #name                                                                                            \
    }
    static const Name names[] = {
        VEMO_ATOM(WM_PROTOCOLS),
        VEMO_ATOM(WM_DELETE_WINDOW),
        VEMO_ATOM(WM_STATE),
        VEMO_ATOM(_NET_WM_PING),
        VEMO_ATOM(_NET_WM_PID),
        VEMO_ATOM(_NET_WM_NAME),
        VEMO_ATOM(_NET_WM_ICON),
        VEMO_ATOM(UTF8_STRING),
        VEMO_ATOM(_MOTIF_WM_HINTS),
        VEMO_ATOM(_NET_WM_USER_TIME),
        VEMO_ATOM(_NET_ACTIVE_WINDOW),
        VEMO_ATOM(_NET_RESTACK_WINDOW),
        VEMO_ATOM(_NET_SUPPORTING_WM_CHECK),
        VEMO_ATOM(_NET_SUPPORTED),
        VEMO_ATOM(_NET_WM_MOVERESIZE),
        VEMO_ATOM(_NET_WORKAREA),
        VEMO_ATOM(_NET_CLIENT_LIST),
        VEMO_ATOM(_NET_WM_STRUT_PARTIAL),
        VEMO_ATOM(_NET_CURRENT_DESKTOP),
        VEMO_ATOM(_NET_WM_DESKTOP),
        VEMO_ATOM(_NET_WM_STATE),
        VEMO_ATOM(_NET_WM_STATE_MAXIMIZED_HORZ),
        VEMO_ATOM(_NET_WM_STATE_MAXIMIZED_VERT),
        VEMO_ATOM(_NET_WM_STATE_FULLSCREEN),
        VEMO_ATOM(_NET_WM_STATE_HIDDEN),
        VEMO_ATOM(_NET_WM_STATE_ABOVE),
        VEMO_ATOM(_NET_WM_STATE_SKIP_TASKBAR),
        VEMO_ATOM(_NET_WM_STATE_SKIP_PAGER),
        VEMO_ATOM(_NET_WM_WINDOW_TYPE),
        VEMO_ATOM(_NET_WM_WINDOW_TYPE_NORMAL),
        VEMO_ATOM(_NET_WM_WINDOW_TYPE_DROPDOWN_MENU),
        VEMO_ATOM(_NET_WM_WINDOW_TYPE_TOOLTIP),
        VEMO_ATOM(CLIPBOARD),
        VEMO_ATOM(TARGETS),
        VEMO_ATOM(TEXT),
        {&Atoms::TEXT_PLAIN, "text/plain;charset=utf-8"},
        VEMO_ATOM(VEMO_CLIPBOARD),
        VEMO_ATOM(VEMO_CHANNEL),
        VEMO_ATOM(VEMO_INK),
        VEMO_ATOM(_XSETTINGS_SETTINGS),
        VEMO_ATOM(_XWAYLAND_ALLOW_COMMITS),
    };
#undef VEMO_ATOM
    std::vector<char*> texts;
    for (const Name& name : names)
        texts.push_back(const_cast<char*>(name.name));
    std::vector<Atom> atoms(texts.size());
    // Asks for all atoms in one call instead of waiting for the server once for each. The answers
    // come in the order of names, which the loop below depends on.
    XInternAtoms(server.display, texts.data(), static_cast<int>(texts.size()), False, atoms.data());
    for (std::size_t i = 0; i < atoms.size(); ++i)
        server.atoms.*names[i].atom = atoms[i];
}

// Whoever owns one of them does that for this screen.
Atom ScreenSelection(const char* prefix)
{
    // The screen's number ends the name: for screen 0 the compositor's selection is _NET_WM_CM_S0.
    const std::string name = prefix + std::to_string(DefaultScreen(server.display));
    return XInternAtom(server.display, name.c_str(), False);
}
constexpr char kCompositor[] = "_NET_WM_CM_S";
constexpr char kSettings[] = "_XSETTINGS_S";

// The settings stand one after another: kind, length of the name, the name filled up to fours, a serial, the value.
void FindDoubleClickTime()
{
    // The text contains zero bytes, so its length must be given. The name has 19 letters, filled
    // up to 20; with the four bytes before it that makes 24.
    constexpr std::string_view setting{"\0\0\x13\0Net/DoubleClickTime\0", 24};
    constexpr std::size_t serial = 4;
    const ::Window owner = XGetSelectionOwner(server.display, ScreenSelection(kSettings));
    if (owner == NoXid)
        return;
    // Asked for before the property is read, so a change that comes in between is still announced.
    XSelectInput(server.display, owner, PropertyChangeMask);
    const std::string all = ReadText(owner, server.atoms._XSETTINGS_SETTINGS);
    const std::size_t at = all.find(setting);
    std::uint32_t value = 0;
    // Serial and value must both lie within the text: a setting found at 12 needs 12 + 24 + 4 + 4
    // = 44 bytes. Otherwise the double-click time stays as it was.
    if (at == std::string::npos || at + setting.size() + serial + sizeof value > all.size())
        return;
    // Copied byte by byte, since the place in the text need not be aligned for a number.
    std::memcpy(&value, all.data() + at + setting.size() + serial, sizeof value);
    // Extreme values are pulled into range: 50 becomes 100, and 5000 becomes 2000.
    server.double_click_time = std::clamp<Time>(value, 100, 2000);
}

} // namespace

namespace x11 {

Server& GetServer()
{
    return server;
}

bool IsConnected()
{
    return server.display && !server.lost;
}

void FindDesktop()
{
    server.has_compositor = XGetSelectionOwner(server.display, ScreenSelection(kCompositor)) != NoXid;
    FindDoubleClickTime();

    // The property outlives a window manager that was killed; its window does not.
    const auto window = ReadNumbers(server.root, server.atoms._NET_SUPPORTING_WM_CHECK);
    XWindowAttributes attributes;
    server.has_window_manager = !window.empty() && XGetWindowAttributes(server.display, window[0], &attributes);
    // Emptied first, so that nothing remains of a manager that has gone.
    server.manager_knows.clear();
    if (server.has_window_manager)
        server.manager_knows = ReadNumbers(server.root, server.atoms._NET_SUPPORTED);
}

namespace {

// Calls with the value's bytes and their number of items when the property has this format.
template <typename Function>
void ReadProperty(Display* display, ::Window window, Atom property, Atom type, int wanted_format, Function function)
{
    Atom actual;
    int format = 0;
    unsigned long count = 0;
    unsigned long rest;
    unsigned char* value = nullptr;
    // Counted in units of four bytes, which comes to 0x7FFFFFFC bytes, so the whole value arrives
    // in one call.
    constexpr long all = 0x1FFFFFFF;
    XGetWindowProperty(display, window, property, 0, all, False, type, &actual, &format, &count, &rest, &value);
    // A missing property comes back with format 0 and a failed request leaves value null, so in
    // both cases the function is not called.
    if (value && format == wanted_format)
        function(value, count);
    if (value)
        XFree(value);
}

} // namespace

// An empty result can mean an empty property, a missing one or a failed request.
std::string ReadText(::Window window, Atom property, Atom type)
{
    std::string text;
    ReadProperty(server.display, window, property, type, 8, [&](unsigned char* value, unsigned long count) {
        text.assign(reinterpret_cast<char*>(value), count);
    });
    return text;
}

std::vector<unsigned long> ReadNumbers(::Window window, Atom property, Display* display)
{
    std::vector<unsigned long> numbers;
    ReadProperty(display, window, property, AnyPropertyType, 32, [&](unsigned char* value, unsigned long count) {
        // Xlib hands over items of format 32 as unsigned long, even where that has eight bytes.
        // Reading them as 32-bit numbers would take the halves for items.
        const auto* first = reinterpret_cast<unsigned long*>(value);
        numbers.assign(first, first + count);
    });
    return numbers;
}

// The event names the window it is about but is sent to the root, where these two masks bring it
// to the window manager.
void SendToRoot(::Window window, Atom type, long first, long second, long third, long fourth, long fifth)
{
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = type;
    event.xclient.format = 32;
    event.xclient.data.l[0] = first;
    event.xclient.data.l[1] = second;
    event.xclient.data.l[2] = third;
    event.xclient.data.l[3] = fourth;
    event.xclient.data.l[4] = fifth;
    XSendEvent(server.display, server.root, False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
}

void SetAtoms(::Window window, Atom property, const Atom* values, int count)
{
    XChangeProperty(server.display, window, property, XA_ATOM, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(values), count);
}

void SetCardinal(::Window window, Atom property, unsigned long value)
{
    // For format 32 Xlib reads a whole long per item, so the value must be an unsigned long and
    // not a 32-bit type.
    XChangeProperty(server.display, window, property, XA_CARDINAL, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(&value), 1);
}

std::string ToUtf8(const std::wstring& text)
{
    std::string result;
    for (const wchar_t character : text) {
        char bytes[6];
        // The function returns how many bytes it wrote and adds no closing zero, so exactly that
        // many are appended: é gives two.
        result.append(bytes, static_cast<std::size_t>(g_unichar_to_utf8(static_cast<gunichar>(character), bytes)));
    }
    return result;
}

std::wstring FromUtf8(const std::string& text)
{
    // Broken sequences are replaced first, because g_utf8_next_char trusts the lead byte and could
    // otherwise step past the end. The copy belongs to GLib and is released with g_free.
    std::unique_ptr<char, decltype(&g_free)> valid(g_utf8_make_valid(text.data(), static_cast<gssize>(text.size())),
                                                   g_free);
    std::wstring result;
    for (const char* at = valid.get(); *at; at = g_utf8_next_char(at))
        result += static_cast<wchar_t>(g_utf8_get_char(at));
    return result;
}

void SetSecondDisplay(Display* display)
{
    second_display = display;
}

} // namespace x11

bool OpenDisplay()
{
    if (tried)
        return IsConnected();
    tried = true;
    BecomeUiThread();
    // Has to come before the display is opened, as a connection made earlier would have no locks.
    XInitThreads(); // the media engine and the senders of messages work beside us
    server.display = XOpenDisplay(nullptr);
    if (!server.display)
        return false;
    // Input methods and keys beyond ASCII need to know the character set. But libraries compare names by their small
    // letters, and in Turkish that of I is not i.
    for (const char* locale : {"", "C.UTF-8"}) {
        if (std::strcmp(std::setlocale(LC_CTYPE, nullptr), "C") == 0 || std::tolower('I') != 'i')
            std::setlocale(LC_CTYPE, locale);
    }

    XkbSetDetectableAutoRepeat(server.display, True, nullptr); // a held key is let go once
    XkbKeycodeToKeysym(server.display, 8, 0, 0); // Xlib hears of changes to the keys only after it has read them once

    XSetErrorHandler(IgnoreError);
    XSetIOErrorHandler(IgnoreLoss);
    // This handler belongs to the one display, whereas the two above hold for all connections of
    // the process.
    XSetIOErrorExitHandler(server.display, LoseServer, nullptr);
    server.root = DefaultRootWindow(server.display);
    FindAtoms();
    FindLooks();
    XSelectInput(server.display, server.root, PropertyChangeMask | StructureNotifyMask);
    int first_event;
    int first_error;
    // Reports a new owner, a destroyed owner window and an owner whose client has closed. Without
    // the extension only the state found by FindDesktop below is known at first.
    if (XFixesQueryExtension(server.display, &first_event, &first_error))
        for (const char* prefix : {kCompositor, kSettings})
            XFixesSelectSelectionInput(server.display, server.root, ScreenSelection(prefix),
                                       XFixesSetSelectionOwnerNotifyMask | XFixesSelectionWindowDestroyNotifyMask |
                                           XFixesSelectionClientCloseNotifyMask);
    // Comes after the selections are watched, so that a change during the look-up is not missed.
    FindDesktop();
    WatchConnection();
    return true;
}

// Returns only with an open display; otherwise it says why on the error stream and ends the
// program with status 1.
void RequireDisplay()
{
    if (OpenDisplay()) {
        if (!XShmQueryExtension(server.display)) // the media engine draws nothing on such a server
            std::cerr << program_invocation_short_name
                      << " plays films without their picture here, because the display does not trust it. Over ssh, "
                         "connect with ssh -Y instead of ssh -X.\n";
        return;
    }
    const char* name = std::getenv("DISPLAY");
    // An empty DISPLAY counts as none.
    if (name && *name)
        std::cerr << program_invocation_short_name << " can't open its window: the display " << name
                  << " does not answer.\n";
    else
        std::cerr << program_invocation_short_name << " can't open its window: there is no display.\n";
    std::exit(1);
}

bool HasCompositor()
{
    // Opens the display if nobody has yet, so this may be asked first. Without a connection the
    // answer is false.
    return OpenDisplay() && server.has_compositor;
}

void SetDisplayLostHandler(std::function<void()> handler)
{
    // Replaces any earlier handler. LoseServer calls it after the ids are cleared and before the
    // quit message is posted.
    lost_handler = std::move(handler);
}

} // namespace platform
