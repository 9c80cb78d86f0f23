#pragma once

#include <cstdint>
#include <functional>

#include "platform/window/Window.h"

namespace platform::x11 {

// Judges each press by the one before it, whoever makes it: a mouse, a finger or a pen.
//
// Who presses twice quickly means what lay there the first time. The second press is never for what has come to lie
// there since: the poster under an arrow that has gone, the window below one that has closed, the dialog that has
// opened. What stands in exactly the same place takes over: the other half of a switch, the next row's button.
//
// A press that nobody heard, because nothing lay there, has changed nothing: only the other half of its double click
// is lost with it, and whoever goes on clicking is heard.
class Clicks {
public:
    enum class Kind { First, Second, Stray }; // Second: of a double click
    struct Press {
        HWND window = nullptr;
        unsigned button = 0;
        POINT place;            // on the screen
        std::uint32_t time = 0; // milliseconds
        int reach = 0;          // pixels that may lie between two presses in the same place
    };
    using Finder = std::function<ClickTarget(POINT place)>; // in that window

    Kind Judge(const Press& press, const Finder& find, std::uint32_t double_click_time = 400);
    void Release(std::uint32_t time) { released_at_ = time; }
    void Forget() { target_ = {}, kind_ = Kind::Stray; } // as if nothing had lain there, a while ago
    bool IsSecond() const { return kind_ == Kind::Second; }

private:
    Press last_; // that was no stray one
    ClickTarget target_;
    std::uint32_t pressed_at_ = 0;
    std::uint32_t released_at_ = 0;
    Kind kind_ = Kind::First;
};

Clicks& GetClicks();

} // namespace platform::x11
