/*
 * Puts fingers and a pen on a test touch screen and checks what the windows receive. In the first
 * test the window handles WM_POINTERDOWN and gets pointer messages without mouse messages; in the
 * second it leaves the contact alone and gets mouse buttons or is moved. The input arrives some
 * time after the call that makes it, so the tests wait after a step before they check it.
 */
#include <doctest/doctest.h>

#include "platform/window/Touch.h"
#include "tests/desktop/TouchScreen.h"
#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::TouchScreen;
using desktop::WaitUntil;

namespace {

TouchScreen& Glass()
{
    // Made ahead of the TheDesktop call below, so if nothing has used the desktop yet, the touch
    // screen exists first.
    static TouchScreen glass;
    TheDesktop();
    return glass;
}

void ShowAndWait(TestWindow& window)
{
    window.Show();
    const RECT place = GetWindowRect(window);
    // Works for windows of the default colour, which the screen reports without its alpha. Right
    // and bottom lie just outside the window, so for {100, 100, 500, 400} the point tested is
    // (498, 398).
    REQUIRE(WaitUntil([&] { return TheDesktop().ColorAt(place.right - 2, place.bottom - 2) == 0x3DDBC4; }));
}

} // namespace

TEST_CASE("a finger and a pen come as pointer messages, to the pop-up that they touch")
{
    TouchScreen& glass = Glass();
    TestWindow window({100, 100, 500, 400}, 0xFF0000FF);
    TestWindow pop_up({200, 200, 300, 300}, 0xFF3DDBC4, WS_POPUP, 0, window);
    window.Show();
    ShowAndWait(pop_up);
    PointerInfo info;
    pop_up.handler = [&](UINT message, WPARAM, LPARAM, LRESULT&) {
        if (message == WM_POINTERDOWN) {
            info = GetPointerInfo();
            // The slide ends at (400, 350), outside the pop-up's 200 to 300, and the capture keeps
            // the contact's messages coming here.
            SetCapture(pop_up);
        }
        if (message == WM_POINTERUP)
            ReleaseCapture();
        // Returning true claims the contact, so no mouse messages are made from it.
        return message == WM_POINTERDOWN;
    };
    for (const auto tip : {TouchScreen::Finger, TouchScreen::Pen}) {
        CAPTURE(tip);
        pop_up.messages.clear();
        glass.Put(tip, {250, 260}, 0.25);
        REQUIRE(WaitUntil([&] { return pop_up.Got(WM_POINTERDOWN); }));
        // Pointer messages carry screen coordinates; in client coordinates this would be (50, 60).
        CHECK(pop_up.Last(WM_POINTERDOWN).lParam == MAKELPARAM(250, 260));
        CHECK(info.type == (tip == TouchScreen::Pen ? PointerType::Pen : PointerType::Touch));
        CHECK(info.pressure == doctest::Approx(0.25).epsilon(0.01));
        // A second finger during the contact must add no down or up of its own, which the order
        // below would show.
        if (tip == TouchScreen::Finger)
            glass.Tap(TouchScreen::SecondFinger, {220, 220});
        glass.Slide(tip, {400, 350});
        CHECK(WaitUntil([&] { return pop_up.Last(WM_POINTERUPDATE).lParam == MAKELPARAM(400, 350); }));
        glass.Lift(tip);
        CHECK(WaitUntil([&] { return pop_up.Got(WM_POINTERUP); }));
        CHECK(pop_up.Order({WM_POINTERDOWN, WM_POINTERUP, WM_LBUTTONDOWN, WM_LBUTTONUP}) ==
              std::vector<UINT>{WM_POINTERDOWN, WM_POINTERUP});
    }
    TheDesktop().Click({250, 250}); // the mouse is no pen for that
    CHECK(WaitUntil([&] { return pop_up.Got(WM_LBUTTONUP); }));
}

TEST_CASE("a contact that nobody handles becomes the mouse, and a finger moves a window by its caption")
{
    TouchScreen& glass = Glass();
    TestWindow window({100, 100, 500, 400});
    window.handler = [&](UINT message, WPARAM, LPARAM lParam, LRESULT& result) {
        // Screen y 110 gives client y 10, the caption; 160 gives 60, the client area.
        if (message == WM_NCHITTEST)
            result = ScreenToClient(window, PointFromLParam(lParam)).y < 30 ? HTCAPTION : HTCLIENT;
        return message == WM_NCHITTEST;
    };
    ShowAndWait(window);
    for (const auto tip : {TouchScreen::Finger, TouchScreen::Pen}) {
        CAPTURE(tip);
        window.messages.clear();
        glass.Tap(tip, {150, 160});
        CHECK(WaitUntil([&] { return window.Got(WM_LBUTTONUP); }));
        // Mouse messages carry client coordinates: (150, 160) less the corner (100, 100).
        CHECK(window.Last(WM_LBUTTONDOWN).lParam == MAKELPARAM(50, 60));
        window.messages.clear();
        glass.Stroke(tip, {200, 200}, {300, 300});
        CHECK(WaitUntil([&] { return window.Last(WM_LBUTTONUP).lParam == MAKELPARAM(200, 200); }));
        CHECK(window.Order({WM_LBUTTONDOWN, WM_LBUTTONUP}) == std::vector<UINT>{WM_LBUTTONDOWN, WM_LBUTTONUP});
        CHECK(window.Last(WM_LBUTTONDOWN).lParam == MAKELPARAM(100, 100));
    }
    // Starts in the caption and goes 100 right and 100 down, so the window ends at {200, 200, 600,
    // 500}. The point (598, 498) is inside it only after the move.
    glass.Stroke(TouchScreen::Finger, {200, 110}, {300, 210});
    CHECK(WaitUntil([&] { return GetWindowRect(window).left == 200 && TheDesktop().ColorAt(598, 498) == 0x3DDBC4; }));
}
