/*
 * Gives tests a finger and a pen by writing packets to the sockets of Xorg's inputtest driver. The
 * constructor makes a temporary folder and leaves a pointer to itself in the_screen; through that
 * ServerCommand, which is static, writes the server's configuration into the folder and notes the
 * screen size. So the object has to be there before the server is started, and the size before the
 * first gesture. Put, Slide and Lift all end in Send, which opens the socket at its first use and
 * waits for the server's answer.
 */
#include "tests/desktop/TouchScreen.h"

#include <X11/extensions/XI2.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>

namespace desktop {

namespace {

TouchScreen* the_screen = nullptr;

// What Xorg's driver "inputtest" reads from its socket: a length, a kind, some numbers, and the axes.
enum Kind : std::uint32_t { kVersion = 0, kSync = 1, kMotion = 2, kButton = 4, kTouch = 6 };
constexpr double kMostPlace = 0xFFFF;
constexpr double kMostPenPressure = 1000;
constexpr double kMostFingerPressure = 2047;

// Goes out byte for byte, so the order and size of these fields are the wire format. Bit n of mask
// says that values[n] counts.
struct Axes {
    std::uint32_t has_unaccelerated = 0;
    std::uint8_t mask[8] = {};
    double values[64] = {};
    double unaccelerated[64] = {};
};

void Write(int socket, Kind kind, std::vector<std::uint32_t> numbers, const Axes* axes = nullptr)
{
    // Length and kind take 8 bytes; a motion's single number would end at 12, and the added zero
    // brings that to 16.
    if (axes && numbers.size() % 2)
        numbers.push_back(0); // the axes begin at a multiple of eight
    const std::size_t length = 8 + 4 * numbers.size() + (axes ? sizeof *axes : 0);
    numbers.insert(numbers.begin(), {static_cast<std::uint32_t>(length), kind});
    std::string packet(reinterpret_cast<const char*>(numbers.data()), 4 * numbers.size());
    if (axes)
        packet.append(reinterpret_cast<const char*>(axes), sizeof *axes);
    // A server that has ended shows up as an error here; without MSG_NOSIGNAL the signal SIGPIPE
    // would end the test process.
    if (send(socket, packet.data(), packet.size(), MSG_NOSIGNAL) < 0)
        throw std::runtime_error("the touch screen has gone");
}

void ReadAnswer(int socket)
{
    char answer[64];
    if (recv(socket, answer, sizeof answer, 0) <= 0)
        throw std::runtime_error("the touch screen does not answer");
}

} // namespace

TouchScreen::TouchScreen()
{
    char folder[] = "/tmp/vemo-touch-XXXXXX";
    folder_ = mkdtemp(folder);
    the_screen = this;
}

TouchScreen::~TouchScreen()
{
    the_screen = nullptr;
    for (const int socket : sockets_)
        close(socket);
    std::filesystem::remove_all(folder_);
}

std::vector<std::string> TouchScreen::ServerCommand(SIZE size)
{
    if (!the_screen)
        return {};
    the_screen->size_ = size;
    const std::string& folder = the_screen->folder_;
    std::ofstream file(folder + "/xorg.conf");
    // Mode and virtual screen get the same size that Send divides by, so a place in pixels arrives
    // at that pixel.
    file << R"(Section "ServerFlags"
Option "AutoAddDevices" "false"
Option "AutoAddGPU" "false"
EndSection
Section "Device"
Identifier "card"
Driver "dummy"
VideoRam 65536
EndSection
Section "Monitor"
Identifier "monitor"
HorizSync 5-1000
VertRefresh 5-200
Modeline "only" 100 )"
         << size.cx << " 4000 4001 4002 " << size.cy << R"( 2000 2001 2002
EndSection
Section "Screen"
Identifier "screen"
Device "card"
Monitor "monitor"
DefaultDepth 24
SubSection "Display"
Depth 24
Modes "only"
Virtual )"
         << size.cx << ' ' << size.cy << R"(
EndSubSection
EndSection
Section "ServerLayout"
Identifier "layout"
Screen "screen"
InputDevice "Touch"
InputDevice "PointerAbsolute"
EndSection
)";
    for (const char* type : {"Touch", "PointerAbsolute"})
        file << "Section \"InputDevice\"\nIdentifier \"" << type << "\"\nDriver \"inputtest\"\nOption \"DeviceType\" \""
             << type << "\"\nOption \"PointerHasPressure\" \"true\"\nOption \"SocketPath\" \"" << folder << '/' << type
             << "\"\nEndSection\n";
    return {"/usr/lib/xorg/Xorg", "-config", folder + "/xorg.conf", "-configdir", folder, "-logfile", folder + "/log"};
}

int TouchScreen::Device(Tip tip)
{
    // Both fingers share the first socket. The reference keeps the new connection for later calls.
    int& device = sockets_[tip == Pen];
    if (device != -1)
        return device;
    sockaddr_un address{AF_UNIX, {}};
    (folder_ + (tip == Pen ? "/PointerAbsolute" : "/Touch")).copy(address.sun_path, sizeof address.sun_path - 1);
    device = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (connect(device, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0)
        throw std::runtime_error("the desktop has no touch screen");
    Write(device, kVersion, {0x00010001});
    ReadAnswer(device);
    return device;
}

void TouchScreen::Send(Tip tip, Phase phase)
{
    constexpr std::uint32_t absolute = 1;
    constexpr std::uint32_t touches[] = {XI_TouchBegin, XI_TouchUpdate, XI_TouchEnd};
    const int device = Device(tip);
    Axes axes;
    axes.mask[0] = 0b10011;
    // The half aims at the middle of a pixel, away from its edges: x = 0 on a width of 1280
    // becomes 0.5 * 65535 / 1280, about 25.6.
    axes.values[0] = (places_[tip].x + 0.5) * kMostPlace / size_.cx;
    axes.values[1] = (places_[tip].y + 0.5) * kMostPlace / size_.cy;
    axes.values[4] = pressure_ * (tip == Pen ? kMostPenPressure : kMostFingerPressure);
    if (tip != Pen)
        Write(device, kTouch, {tip + 1u, touches[phase]}, &axes);
    else
        Write(device, kMotion, {absolute}, &axes);
    // The pen has moved by now, so its button goes down or up at the new place; an Update only
    // moves it.
    if (tip == Pen && phase != Update)
        Write(device, kButton, {absolute, 1, phase == Begin}, &axes);
    // Packets are read in order, so the answer to this one means that those before it have been
    // read.
    Write(device, kSync, {});
    ReadAnswer(device);
}

void TouchScreen::Put(Tip tip, POINT place, double pressure)
{
    places_[tip] = place;
    // One pressure serves all tips: putting down a second finger also changes what the first sends
    // afterwards.
    pressure_ = pressure;
    Send(tip, Begin);
}

void TouchScreen::Slide(Tip tip, POINT place)
{
    places_[tip] = place;
    Send(tip, Update);
}

void TouchScreen::Lift(Tip tip)
{
    Send(tip, End);
}

void TouchScreen::Tap(Tip tip, POINT place)
{
    Put(tip, place);
    Lift(tip);
}

void TouchScreen::Stroke(Tip tip, POINT from, POINT to)
{
    constexpr int steps = 10;
    Put(tip, from);
    for (int i = 1; i <= steps; ++i) {
        RunFor(10);
        // Multiplied before it is divided: from 0 to 25 the first step is 2 and the last exactly
        // 25, while i / steps alone would be 0 until the end.
        Slide(tip, {from.x + (to.x - from.x) * i / steps, from.y + (to.y - from.y) * i / steps});
    }
    RunFor(10);
    Lift(tip);
}

} // namespace desktop
