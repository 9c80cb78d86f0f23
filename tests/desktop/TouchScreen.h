#pragma once

#include <string>
#include <vector>

#include "tests/desktop/Desktop.h"

namespace desktop {

// A finger and a pen for a desktop that is made after this. Its server is Xorg then, since Xvfb has neither.
class TouchScreen {
public:
    TouchScreen();
    ~TouchScreen();
    TouchScreen(const TouchScreen&) = delete;
    TouchScreen& operator=(const TouchScreen&) = delete;

    // The start of that server's command line; empty without a touch screen.
    static std::vector<std::string> ServerCommand(SIZE size);

    enum Tip { Finger, SecondFinger, Pen };
    void Put(Tip tip, POINT place, double pressure = 0.5);
    void Slide(Tip tip, POINT place);
    void Lift(Tip tip);
    void Tap(Tip tip, POINT place);
    void Stroke(Tip tip, POINT from, POINT to);

private:
    enum Phase { Begin, Update, End };
    void Send(Tip tip, Phase phase);
    int Device(Tip tip);

    std::string folder_;
    SIZE size_;
    int sockets_[2] = {-1, -1}; // of the fingers, of the pen
    POINT places_[3];
    double pressure_ = 0;
};

} // namespace desktop
