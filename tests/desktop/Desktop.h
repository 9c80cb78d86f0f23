#pragma once

#include <sys/types.h>

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/window/Types.h"

// A desktop of a test's own: a virtual X server with a window manager, a compositor and a session bus, a real mouse and
// real keys, and what a viewer would see.
//
//     desktop::Desktop screen;
//     ... create and show a window at 100, 100 ...
//     screen.Click({120, 120});
//     CHECK(desktop::WaitUntil([&] { return clicked; }));
//     CHECK(screen.ColorAt(120, 120) == 0x3DDBC4);
//
// Several run side by side. Everything ends with the test, also when it crashes. Make one before the first window: the
// process's DISPLAY and session bus are those of its desktop from then on.
namespace desktop {

struct Picture {
    int width = 0;
    int height = 0;
    std::vector<std::uint32_t> pixels; // 0xRRGGBB

    std::uint32_t At(int x, int y) const; // black outside
    void Save(const std::string& png_file) const;
};

// Each channel differs by at most so much.
bool IsNear(std::uint32_t color, std::uint32_t other, int tolerance = 8);

enum class Kind {
    Full, // a window manager and a compositor
    Bare, // neither
};

// Full, unless the environment's VEMO_DESKTOP says "bare": a file of tests can run on both.
Kind DefaultKind();

class Desktop {
public:
    explicit Desktop(Kind kind = DefaultKind(), SIZE size = {1280, 800});
    ~Desktop();
    Desktop(const Desktop&) = delete;
    Desktop& operator=(const Desktop&) = delete;

    bool IsBare() const { return kind_ == Kind::Bare; }
    const std::string& DisplayName() const { return display_name_; } // for programs that a test starts

    // Buttons: 1 left, 2 middle, 3 right.
    void MoveMouse(POINT place);
    void Press(int button = 1);
    void PressAgain(int button = 1); // in the same place, as soon as in a double click
    void Release(int button = 1);
    void Click(POINT place, int button = 1);
    void DoubleClick(POINT place);
    void Drag(POINT from, POINT to);      // by steps, as a hand does
    void Wheel(POINT place, int notches); // positive: away from the user

    // Names as X11 has them ("Return", "Escape", "Left", "a"); with keys held: "Control+Shift+a".
    void Key(const std::string& combination);
    void HoldKey(const std::string& name);
    void ReleaseKey(const std::string& name);
    void Type(const std::wstring& text); // in any script

    Picture Look();                      // the whole screen
    Picture Look(const RECT& rectangle); // a part of it
    std::uint32_t ColorAt(int x, int y); // far quicker than a picture; black outside

    // For tests of bad days. A window manager that is held does nothing; a busy one keeps clicks for a while.
    void HoldManager();
    void LetManagerGo();
    void HoldClicks();
    void LetClicksGo();
    void SetSize(SIZE size);      // as when a laptop leaves its monitor, or is back there
    void SplitScreen(bool split); // into two monitors of the same size, side by side
    void KillServer();
    void KillCompositor();
    void StartCompositor();

private:
    struct Connection;

    pid_t Start(const std::vector<std::string>& command, int kept_descriptor = -1);
    void StartBus();
    void StartServer(SIZE size);
    void WaitForManager();
    void SendKey(unsigned code, bool down);
    void WaitForNewClick();

    Kind kind_;
    std::string display_name_;
    std::vector<pid_t> programs_;
    pid_t server_ = 0;
    pid_t manager_ = 0; // one of the programs
    pid_t compositor_ = 0;
    std::unique_ptr<Connection> connection_;
    POINT mouse_{};
    POINT pressed_at_{};
    std::chrono::steady_clock::time_point pressed_;
};

// Runs the message loop until the condition holds; false when it does not in time. The time is meant for a machine that
// runs many tests at once.
bool WaitUntil(const std::function<bool()>& condition, int milliseconds = 20000);
// Runs the message loop for a while, for what must not happen.
void RunFor(int milliseconds);

} // namespace desktop
