/*
 * Runs a private X server, session bus, window manager and compositor as child processes and
 * drives them over one X connection: XTest for mouse and keys, RandR for screen sizes, XGetImage
 * for pixels. Bus and server each report their address through a pipe, and it is put into the
 * environment before the next program starts and inherits it. The input methods share the place of
 * the mouse and the time and place of the last press, by which they keep separate clicks apart.
 * Windows of the test's own process react only while its message loop runs, as in WaitUntil and
 * RunFor.
 */
#include "tests/desktop/Desktop.h"

#include <X11/XKBlib.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <X11/extensions/Xrandr.h>
#include <cairo.h>
#include <fcntl.h>
#include <glib.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <map>
#include <stdexcept>
#include <string_view>
#include <thread>

#include "platform/window/Window.h"
#include "tests/desktop/TouchScreen.h"

namespace desktop {

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto kNextAct = std::chrono::milliseconds(100); // of a quick hand

void Pause(int milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

// Without running any loop: for what other programs do.
template <typename Condition>
void Await(const char* what, Condition condition)
{
    const auto deadline = Clock::now() + std::chrono::seconds(30);
    while (!condition()) {
        if (Clock::now() > deadline)
            throw std::runtime_error(std::string("the virtual desktop has no ") + what);
        Pause(5);
    }
}

// Reads byte by byte, so nothing after the line is taken from the pipe. The end of the pipe also
// ends the line: a program that dies before it writes gives an empty string, provided the caller
// has closed its own writing end.
std::string ReadLine(int descriptor)
{
    std::string line;
    char character;
    while (read(descriptor, &character, 1) == 1 && character != '\n')
        line += character;
    return line;
}

// Waits until the child is gone, then sets its id to 0, so that a second call does nothing. The
// check for 0 matters, because kill with 0 would signal the test's own process group.
void End(pid_t& program, int signal = SIGTERM)
{
    if (!program)
        return;
    kill(program, signal);
    waitpid(program, nullptr, 0);
    program = 0;
}

// What VEMO_DESKTOP may name; the first when it names none.
struct Manager {
    std::string_view name;
    std::vector<std::string> command;
    bool with_picom = false;
};

Manager ChooseManager()
{
    const char* home = std::getenv("HOME");
    const std::string i3_config = std::string(home ? home : "/tmp") + "/i3.config";
    const Manager managers[] = {
        {"openbox-picom", {"openbox", "--sm-disable"}, true},
        {"openbox", {"openbox", "--sm-disable"}},
        {"xfwm4", {"xfwm4", "--sm-client-disable", "--vblank=off"}},
        {"mutter", {"mutter", "--x11", "--sm-disable"}},
        {"i3", {"i3", "-c", i3_config}},
        {"marco", {"marco", "--sm-disable"}},
        {"kwin", {"kwin_x11"}},
    };
    const char* wanted = std::getenv("VEMO_DESKTOP");
    // An unset variable becomes "", which matches no name. An unknown name, or "bare" with a
    // desktop made as Full, also ends at the first entry.
    const Manager* manager = std::ranges::find(managers, wanted ? wanted : "", &Manager::name);
    if (manager == std::end(managers))
        return managers[0];
    if (manager->name == "i3") // or it would ask how it is to be set up
        std::ofstream(i3_config) << "# i3 config file (v4)\nfont pango:monospace 8\n";
    return *manager;
}

} // namespace

// Owns the X connection and remembers which key codes were given to characters the keyboard lacks.
// The codes are handed out downwards from 255.
struct Desktop::Connection {
    Display* display = nullptr;
    std::map<KeySym, KeyCode> made; // keys for characters that the keyboard lacks
    int next_free = 256;            // codes from here on are taken

    ~Connection()
    {
        if (display)
            XCloseDisplay(display);
    }

    // All in one go: after each change of the keyboard a window manager reads all of it anew, which takes a while.
    void MakeKeys(std::vector<KeySym> symbols)
    {
        // Each symbol gets one code, so repeated ones and those made earlier are dropped first.
        std::ranges::sort(symbols);
        symbols.erase(std::unique(symbols.begin(), symbols.end()), symbols.end());
        std::erase_if(symbols, [this](KeySym symbol) { return made.contains(symbol); });
        if (symbols.empty())
            return;
        // Three new symbols on a fresh connection take the codes 253 to 255, and two more after
        // them 251 and 252. The block must be contiguous, as one request sets it whole.
        next_free -= static_cast<int>(symbols.size());
        for (std::size_t i = 0; i < symbols.size(); ++i)
            made[symbols[i]] = static_cast<KeyCode>(next_free + static_cast<int>(i));
        XChangeKeyboardMapping(display, next_free, 1, symbols.data(), static_cast<int>(symbols.size()));
        XSync(display, False);
    }
    KeyCode FindKey(KeySym symbol)
    {
        if (const KeyCode code = XKeysymToKeycode(display, symbol))
            return code;
        MakeKeys({symbol});
        return made[symbol];
    }
};

// ---- Pictures

std::uint32_t Picture::At(int x, int y) const
{
    if (x < 0 || y < 0 || x >= width || y >= height)
        return 0;
    return pixels[static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x)];
}

void Picture::Save(const std::string& png_file) const
{
    // Cairo draws on the vector's own memory without a copy, so the surface must go before the
    // pixels do. Its RGB24 format takes 32 bits a pixel, which is why a row is width * 4 bytes.
    cairo_surface_t* surface =
        cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(const_cast<std::uint32_t*>(pixels.data())),
                                            CAIRO_FORMAT_RGB24, width, height, width * 4);
    cairo_surface_write_to_png(surface, png_file.c_str());
    cairo_surface_destroy(surface);
}

bool IsNear(std::uint32_t color, std::uint32_t other, int tolerance)
{
    // Goes through blue, green and red in turn. 0x3DDBC4 and 0x3DDBCD differ by 9 in blue, so they
    // are not near at a tolerance of 8.
    for (int shift = 0; shift < 24; shift += 8) {
        const int difference = static_cast<int>((color >> shift) & 0xFF) - static_cast<int>((other >> shift) & 0xFF);
        if (std::abs(difference) > tolerance)
            return false;
    }
    return true;
}

// ---- Programs

pid_t Desktop::Start(const std::vector<std::string>& command, int kept_descriptor)
{
    // These are pointers into the caller's strings, gathered before the fork so that the child has
    // little left to do before it becomes the other program.
    std::vector<char*> arguments;
    for (const std::string& word : command)
        arguments.push_back(const_cast<char*>(word.c_str()));
    arguments.push_back(nullptr);
    const pid_t parent = getpid();
    const pid_t program = fork();
    if (program == -1)
        throw std::runtime_error("no process for " + command[0]);
    if (program == 0) {
        prctl(PR_SET_PDEATHSIG, SIGTERM); // also when the test crashes
        // A parent that died before the prctl call sends no signal any more; the child notices by
        // its changed parent and leaves.
        if (getppid() != parent)
            _exit(1);
        const int nowhere = open("/dev/null", O_RDWR);
        for (const int descriptor : {0, 1, 2})
            dup2(nowhere, descriptor);
        // Both ends of the pipe close on exec. The one that the program is to write to loses that
        // flag, and only in the child.
        if (kept_descriptor != -1)
            fcntl(kept_descriptor, F_SETFD, 0);
        // Returns only when the program can't be started. _exit then ends the child without
        // running the exit handlers it has from the test.
        execvp(arguments[0], arguments.data());
        _exit(127);
    }
    return program;
}

void Desktop::StartBus()
{
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        throw std::runtime_error("no pipe");
    // What it starts, the screen reader's registry above all, is to look for no display.
    programs_.push_back(Start(
        {"env", "-u", "DISPLAY", "dbus-daemon", "--session", "--nofork", "--print-address=" + std::to_string(ends[1])},
        ends[1]));
    // With this end still open here, ReadLine would wait forever for a daemon that died without a
    // word.
    close(ends[1]);
    const std::string address = ReadLine(ends[0]);
    close(ends[0]);
    setenv("DBUS_SESSION_BUS_ADDRESS", address.c_str(), 1);
}

void Desktop::StartServer(SIZE size)
{
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        throw std::runtime_error("no pipe");
    const std::string mode = std::to_string(size.cx) + "x" + std::to_string(size.cy) + "x24";
    // An empty command means that there is no touch screen to serve, and plain Xvfb is started.
    std::vector<std::string> command = TouchScreen::ServerCommand(size);
    if (command.empty())
        command = {"Xvfb", "-screen", "0", mode};
    // With -displayfd the server picks a free display number itself and writes it to the pipe, so
    // several desktops can start at once. With -noreset it keeps its state when the last client
    // leaves.
    command.insert(command.end(),
                   {"-displayfd", std::to_string(ends[1]), "-nolisten", "tcp", "-noreset", "-dpi", "96"});
    server_ = Start(command, ends[1]);
    close(ends[1]);
    display_name_ = ":" + ReadLine(ends[0]);
    close(ends[0]);
    setenv("DISPLAY", display_name_.c_str(), 1);
    connection_->display = XOpenDisplay(display_name_.c_str());
    if (!connection_->display)
        throw std::runtime_error("no virtual X server");
    // A test may kill it before it closes this connection.
    XSetIOErrorExitHandler(
        connection_->display, [](Display*, void*) {}, nullptr);
}

// Until it takes care of windows: its properties stand there earlier.
void Desktop::WaitForManager()
{
    Display* display = connection_->display;
    // A window manager puts this property on a window that it manages, so its appearance on the
    // probe shows that the manager is at work.
    const Atom state = XInternAtom(display, "WM_STATE", False);
    const ::Window probe = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0);
    Await("window manager", [&] {
        Atom type = 0;
        int format;
        unsigned long count;
        unsigned long rest;
        unsigned char* value = nullptr;
        XMapWindow(display, probe);
        XGetWindowProperty(display, probe, state, 0, 1, False, AnyPropertyType, &type, &format, &count, &rest, &value);
        if (value)
            XFree(value);
        // The type stays 0 as long as the probe lacks the property.
        return type != 0;
    });
    XDestroyWindow(display, probe);
    XSync(display, False);
}

void Desktop::StartCompositor()
{
    // The empty configuration keeps a user's own settings out.
    compositor_ = Start({"picom", "--config", "/dev/null", "--backend", "xrender", "--no-fading-openclose"});
    // By convention the compositor of screen 0 owns this selection, so an owner means that it has
    // taken up its work.
    const Atom selection = XInternAtom(connection_->display, "_NET_WM_CM_S0", False);
    Await("compositor", [&] { return XGetSelectionOwner(connection_->display, selection) != 0; });
}

void Desktop::HoldManager()
{
    // A manager that is stopped while it has grabbed the server would lock out the other clients,
    // this one included. So after each stop the server must prove that it still answers; if it
    // doesn't, the manager runs on for a moment and is stopped anew.
    Display* display = connection_->display;
    XEvent note{};
    note.xclient.type = ClientMessage;
    note.xclient.format = 32;
    const ::Window probe = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0);
    const auto server_answers = [&] {
        // With an empty event mask the event goes to the client that created the window, which is
        // this connection. It comes back only if the server handles requests, and gets 50 times 10
        // ms for it.
        XSendEvent(display, probe, False, 0, &note);
        for (int i = 0; i < 50 && XPending(display) == 0; ++i)
            Pause(10);
        return XPending(display) > 0 && XNextEvent(display, &note) == 0;
    };
    Await("window manager that can be held", [&] {
        kill(manager_, SIGSTOP);
        if (server_answers() && server_answers())
            return true;
        kill(manager_, SIGCONT); // it had the server for itself
        // Also throws away a probe event that came late, or the next try would take it for an
        // answer.
        XSync(display, True);
        return false;
    });
    XDestroyWindow(display, probe);
}

void Desktop::LetManagerGo()
{
    kill(manager_, SIGCONT);
}

void Desktop::HoldClicks()
{
    Display* display = connection_->display;
    // The synchronous grab freezes the pointer at the next left press, and the server keeps what
    // follows until LetClicksGo.
    XGrabButton(display, Button1, AnyModifier, DefaultRootWindow(display), False, ButtonPressMask, GrabModeSync,
                GrabModeAsync, 0, 0);
    XSync(display, False);
}

void Desktop::LetClicksGo()
{
    Display* display = connection_->display;
    // This ends the grab for later presses only. One that is already frozen needs the replay,
    // which passes it on as if the grab had not been there.
    XUngrabButton(display, Button1, AnyModifier, DefaultRootWindow(display));
    XAllowEvents(display, ReplayPointer, CurrentTime);
    XSync(display, True);
}

void Desktop::KillCompositor()
{
    // The id is 0 afterwards, so the destructor passes over it and StartCompositor can start
    // another.
    End(compositor_);
}

void Desktop::SetSize(SIZE size)
{
    Display* display = connection_->display;
    const ::Window root = DefaultRootWindow(display);
    const std::unique_ptr<XRRScreenResources, decltype(&XRRFreeScreenResources)> screen(
        XRRGetScreenResources(display, root), XRRFreeScreenResources);
    std::string name = std::to_string(size.cx) + "x" + std::to_string(size.cy);
    // A mode made by an earlier call is found again by its name, so going back to a size creates
    // no second one.
    const auto* known = std::find_if(screen->modes, screen->modes + screen->nmode,
                                     [&](const XRRModeInfo& mode) { return name == mode.name; });
    RRMode mode = 0;
    if (known != screen->modes + screen->nmode) {
        mode = known->id;
    } else {
        // The totals equal the visible size, because a virtual screen needs no blanking. The name
        // is only pointed to and must outlive XRRCreateMode.
        XRRModeInfo made{};
        made.width = made.hSyncStart = made.hSyncEnd = made.hTotal = static_cast<unsigned>(size.cx);
        made.height = made.vSyncStart = made.vSyncEnd = made.vTotal = static_cast<unsigned>(size.cy);
        made.name = name.data();
        made.nameLength = static_cast<unsigned>(name.size());
        mode = XRRCreateMode(display, root, &made);
        XRRAddOutputMode(display, screen->outputs[0], mode);
    }
    const RRCrtc crtc = screen->crtcs[0];
    // The order counts: the server refuses a screen too small for an active CRTC, and a CRTC that
    // reaches beyond the screen. So it is switched off, the screen resized, and only then the new
    // mode set.
    XRRSetCrtcConfig(display, screen.get(), crtc, CurrentTime, 0, 0, None, RR_Rotate_0, nullptr, 0);
    // The size in millimetres is a quarter of the pixels: 1280 become 320 mm, about 102 dpi.
    XRRSetScreenSize(display, root, size.cx, size.cy, size.cx / 4, size.cy / 4);
    XRRSetCrtcConfig(display, screen.get(), crtc, CurrentTime, 0, 0, mode, RR_Rotate_0, screen->outputs, 1);
    XSync(display, False);
}

void Desktop::SplitScreen(bool split)
{
    Display* display = connection_->display;
    const ::Window root = DefaultRootWindow(display);
    // On a screen 1280 wide, the left monitor covers columns 0 to 639 and the right one starts at
    // 640.
    const int width = DisplayWidth(display, 0) / 2;
    for (int i = 0; i < 2; ++i) {
        XRRMonitorInfo monitor{};
        monitor.name = XInternAtom(display, i == 0 ? "left" : "right", False);
        monitor.x = i * width;
        monitor.width = width;
        monitor.height = DisplayHeight(display, 0);
        const std::unique_ptr<XRRScreenResources, decltype(&XRRFreeScreenResources)> screen(
            XRRGetScreenResources(display, root), XRRFreeScreenResources);
        // An output can belong to one monitor only, so the left one takes it and the right one
        // goes without.
        monitor.noutput = i == 0 ? 1 : 0;
        monitor.outputs = screen->outputs;
        if (split)
            XRRSetMonitor(display, root, &monitor);
        else
            XRRDeleteMonitor(display, root, monitor.name);
    }
    XSync(display, False);
}

void Desktop::KillServer()
{
    // SIGKILL leaves the server no time to remove its socket and lock file, which would keep the
    // display number taken. For ":5" the socket is X5, hence the substr that drops the colon.
    End(server_, SIGKILL);
    // Its own last acts.
    unlink(("/tmp/.X11-unix/X" + display_name_.substr(1)).c_str());
    unlink(("/tmp/.X" + display_name_.substr(1) + "-lock").c_str());
}

Kind DefaultKind()
{
    const char* wanted = std::getenv("VEMO_DESKTOP");
    return wanted && std::string_view(wanted) == "bare" ? Kind::Bare : Kind::Full;
}

Desktop::Desktop(Kind kind, SIZE size) : kind_(kind), connection_(std::make_unique<Connection>())
{
    // Has to come before any other call to Xlib.
    XInitThreads();
    StartBus();
    StartServer(size);
    // manager_ stays 0 on a bare desktop, so HoldManager and LetManagerGo are for full ones.
    if (kind == Kind::Bare)
        return;
    const Manager manager = ChooseManager();
    // Kept twice: in the list, by which the destructor ends it, and by itself for holding it.
    programs_.push_back(manager_ = Start(manager.command));
    if (manager.with_picom)
        StartCompositor();
    WaitForManager();
}

Desktop::~Desktop()
{
    for (pid_t& program : programs_)
        End(program);
    End(compositor_);
    // The connection closes while the server still runs, and the server goes last, as the others
    // are its clients.
    connection_.reset();
    End(server_);
}

// ---- Mouse and keys

void Desktop::MoveMouse(POINT place)
{
    mouse_ = place;
    XTestFakeMotionEvent(connection_->display, 0, place.x, place.y, 0);
    XSync(connection_->display, False);
}

// Who presses twice in one place so soon means a double click, and tests seldom do. Of two clicks within a few
// milliseconds, as no hand makes them, a busy window manager loses the second one; after a click and such a key it may
// keep the mouse to itself.
void Desktop::WaitForNewClick()
{
    constexpr auto double_click = std::chrono::milliseconds(650);
    // The same place means less than 12 pixels away on both axes. After a click at (100, 100), one
    // at (111, 100) waits out the 650 ms, while one at (112, 100) waits only 100 ms.
    const bool is_there = std::abs(mouse_.x - pressed_at_.x) < 12 && std::abs(mouse_.y - pressed_at_.y) < 12;
    // Counts from the last press or release; if that is long ago, this returns at once.
    std::this_thread::sleep_until(pressed_ + (is_there ? double_click : kNextAct));
    pressed_at_ = mouse_;
    pressed_ = std::chrono::steady_clock::now();
}

void Desktop::Press(int button)
{
    WaitForNewClick();
    PressAgain(button);
}

void Desktop::PressAgain(int button)
{
    pressed_ = std::chrono::steady_clock::now();
    XTestFakeButtonEvent(connection_->display, static_cast<unsigned>(button), True, 0);
    XSync(connection_->display, False);
}

void Desktop::Release(int button)
{
    // The pause before the next click thus starts at the end of this one, however long the button
    // was held.
    pressed_ = std::chrono::steady_clock::now();
    XTestFakeButtonEvent(connection_->display, static_cast<unsigned>(button), False, 0);
    XSync(connection_->display, False);
}

void Desktop::Click(POINT place, int button)
{
    MoveMouse(place);
    Press(button);
    Release(button);
}

void Desktop::DoubleClick(POINT place)
{
    MoveMouse(place);
    // Keeps the pair apart from an earlier click, with which it could make a triple one.
    WaitForNewClick();
    // In one go, so that a busy machine can't put them apart.
    for (const int pressed : {True, False, True, False})
        XTestFakeButtonEvent(connection_->display, 1, pressed, 0);
    XSync(connection_->display, False);
}

void Desktop::Drag(POINT from, POINT to)
{
    constexpr int steps = 10;
    MoveMouse(from);
    Press();
    // Runs the loop instead of sleeping, since the window under the mouse may be the test's own
    // and has to handle the press.
    RunFor(50);
    for (int i = 1; i <= steps; ++i) {
        // Multiplying before dividing keeps the steps even and ends exactly on the goal: from 0 to
        // 25, step 3 gives 7 and step 10 gives 25.
        MoveMouse({from.x + (to.x - from.x) * i / steps, from.y + (to.y - from.y) * i / steps});
        RunFor(10);
    }
    // A window manager that takes the drag over late must still see the pointer move.
    for (const int tremble : {1, 0, 1, 0}) {
        // The last tremble is 0, so the button is released exactly at the goal.
        RunFor(60);
        MoveMouse({to.x + tremble, to.y});
    }
    Release();
    RunFor(150); // or it takes the next move for a part of this drag
}

void Desktop::Wheel(POINT place, int notches)
{
    MoveMouse(place);
    // X11 reports the wheel as buttons 4 and 5. Press treats each notch as a new click in the same
    // place, so three notches take at least 1.3 seconds.
    for (int i = 0; i < std::abs(notches); ++i) {
        Press(notches > 0 ? 4 : 5);
        Release(notches > 0 ? 4 : 5);
    }
}

void Desktop::SendKey(unsigned code, bool down)
{
    XTestFakeKeyEvent(connection_->display, code, down, 0);
    XSync(connection_->display, False);
}

namespace {

KeySym SymbolOf(const std::string& name)
{
    // Short names stand for the left key of each pair; other names go to X11 unchanged.
    static const std::map<std::string, std::string> short_names = {
        {"Control", "Control_L"}, {"Shift", "Shift_L"}, {"Alt", "Alt_L"}, {"Super", "Super_L"}};
    const auto full = short_names.find(name);
    const KeySym symbol = XStringToKeysym(full == short_names.end() ? name.c_str() : full->second.c_str());
    if (symbol == NoSymbol)
        throw std::runtime_error("no key is called " + name);
    return symbol;
}

} // namespace

void Desktop::HoldKey(const std::string& name)
{
    SendKey(connection_->FindKey(SymbolOf(name)), true);
}

void Desktop::ReleaseKey(const std::string& name)
{
    SendKey(connection_->FindKey(SymbolOf(name)), false);
}

void Desktop::Key(const std::string& combination)
{
    // Holds the first key, handles the rest by calling itself, then lets go. "Control+Shift+a" is
    // thus released as a, Shift, Control. Since '+' separates, the plus key has to be named
    // "plus".
    const std::size_t plus = combination.find('+');
    const std::string first = combination.substr(0, plus);
    std::this_thread::sleep_until(pressed_ + kNextAct);
    HoldKey(first);
    if (plus != std::string::npos)
        Key(combination.substr(plus + 1));
    ReleaseKey(first);
}

void Desktop::Type(const std::wstring& text)
{
    Display* display = connection_->display;
    const auto symbol_of = [](wchar_t character) {
        // Up to 0xFF a key symbol equals the character's code. Beyond that X11 adds 0x1000000, so
        // U+044F becomes 0x100044F.
        return static_cast<KeySym>(character) | (character > 0xFF ? 0x1000000 : 0);
    };
    // Whether it is written by that key with or without Shift.
    const auto writes = [display](KeySym symbol, int level) {
        const KeyCode code = XKeysymToKeycode(display, symbol);
        return code && XkbKeycodeToKeysym(display, code, 0, level) == symbol;
    };
    // Gathers what no key writes, with or without Shift, so that the whole text changes the
    // keyboard at most once.
    std::vector<KeySym> missing;
    for (const wchar_t character : text)
        if (const KeySym symbol = symbol_of(character); !writes(symbol, 0) && !writes(symbol, 1))
            missing.push_back(symbol);
    connection_->MakeKeys(missing);
    std::this_thread::sleep_until(pressed_ + kNextAct);
    for (const wchar_t character : text) {
        const KeySym symbol = symbol_of(character);
        const auto made = connection_->made.find(symbol);
        // Made keys are looked up in our own map first, as Xlib's copy of the keyboard may not
        // know them yet. They carry a single symbol and need no Shift.
        const KeyCode code = made != connection_->made.end() ? made->second : XKeysymToKeycode(display, symbol);
        const bool shifted = made == connection_->made.end() && !writes(symbol, 0);
        if (shifted)
            HoldKey("Shift");
        SendKey(code, true);
        SendKey(code, false);
        if (shifted)
            ReleaseKey("Shift");
    }
}

// ---- Pixels

Picture Desktop::Look()
{
    Display* display = connection_->display;
    return Look({0, 0, DisplayWidth(display, 0), DisplayHeight(display, 0)});
}

Picture Desktop::Look(const RECT& rectangle)
{
    Display* display = connection_->display;
    const RECT part{std::max(rectangle.left, 0), std::max(rectangle.top, 0),
                    std::min(rectangle.right, DisplayWidth(display, 0)),
                    std::min(rectangle.bottom, DisplayHeight(display, 0))};
    Picture picture{part.right - part.left, part.bottom - part.top, {}};
    // A part wholly off the screen gives an empty picture, which At reads as black; ColorAt relies
    // on this.
    if (picture.width <= 0 || picture.height <= 0)
        return {};
    XImage* image =
        XGetImage(display, DefaultRootWindow(display), part.left, part.top, static_cast<unsigned>(picture.width),
                  static_cast<unsigned>(picture.height), AllPlanes, ZPixmap);
    if (!image)
        throw std::runtime_error("no picture of the screen");
    picture.pixels.resize(static_cast<std::size_t>(picture.width) * static_cast<std::size_t>(picture.height));
    for (int y = 0; y < picture.height; ++y) {
        // Rows may be padded, so each start comes from bytes_per_line and not from the width.
        const auto* row = reinterpret_cast<std::uint32_t*>(image->data + y * image->bytes_per_line);
        // The top byte of a pixel is unused and may hold anything; it is cleared so that colors
        // compare equal to 0xRRGGBB.
        std::transform(row, row + picture.width,
                       picture.pixels.begin() + static_cast<std::ptrdiff_t>(y) * picture.width,
                       [](std::uint32_t pixel) { return pixel & 0xFFFFFF; });
    }
    XDestroyImage(image);
    return picture;
}

std::uint32_t Desktop::ColorAt(int x, int y)
{
    return Look({x, y, x + 1, y + 1}).At(0, 0);
}

// ---- The loop

bool WaitUntil(const std::function<bool()>& condition, int milliseconds)
{
    const auto deadline = Clock::now() + std::chrono::milliseconds(milliseconds);
    // GetMessage sleeps while nothing happens. Waking it every 5 ms lets the condition and the
    // deadline be looked at even when no message comes.
    const guint alarm = g_timeout_add(
        5,
        [](gpointer) -> gboolean {
            platform::WakeMessageLoop();
            return G_SOURCE_CONTINUE;
        },
        nullptr);
    // Asked once before the loop, so a condition that already holds returns true without handling
    // a message.
    bool holds = condition();
    MSG message;
    // GetMessage returning false also ends the wait, before the time is up.
    while (!holds && Clock::now() < deadline && platform::GetMessage(message)) {
        platform::DispatchMessage(message);
        holds = condition();
    }
    // The timer repeats until it is removed and would go on waking later loops.
    g_source_remove(alarm);
    return holds;
}

void RunFor(int milliseconds)
{
    // The condition never holds, so the loop runs for the whole time, and the result says nothing.
    WaitUntil([] { return false; }, milliseconds);
}

} // namespace desktop
