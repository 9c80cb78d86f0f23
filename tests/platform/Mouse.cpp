/*
 * Plays a hand at the mouse and checks what windows are told of it: clicks, double clicks, the
 * wheel, capture, hover and leave, and moving or resizing by the frame. The screen object makes
 * the input, the server and the window manager pass it on, and the window gets it when the test
 * runs its loop in WaitUntil or RunFor. Sleeping instead of running the loop plays a busy client.
 * Since timing decides what a double click is, some cases try again when the machine was too slow.
 */
#include <doctest/doctest.h>

#include <chrono>
#include <memory>
#include <string>
#include <thread>

#include "platform/window/DesktopState.h"
#include "platform/window/x11/Server.h"
#include "tests/platform/TestWindow.h"

using namespace platform;
using namespace std::string_literals;
using desktop::RunFor;
using desktop::WaitUntil;

namespace {

// Shown and painted, so that the server knows it. The window of the test before may still look the same.
void ShowAndWait(TestWindow& window)
{
    window.Show();
    const RECT place = GetWindowRect(window);
    CHECK(WaitUntil([&] { return IsWindowOnScreen(window); }));
    // Looks two pixels inside the lower right corner, so a window given to this helper needs the
    // usual colour there.
    CHECK(
        WaitUntil([&] { return desktop::IsNear(TheDesktop().ColorAt(place.right - 2, place.bottom - 2), 0x3DDBC4); }));
}

} // namespace

TEST_CASE("buttons, double clicks and the wheel")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 400, 400}, 0xFF3DDBC4, WS_POPUP, 0, nullptr, true);
    ShowAndWait(window);
    screen.DoubleClick({120, 130});
    CHECK(WaitUntil([&] { return window.Order({WM_LBUTTONUP}).size() == 2; }));
    // The second press comes as WM_LBUTTONDBLCLK in place of a second WM_LBUTTONDOWN, and each
    // press has its own release.
    CHECK(window.Order({WM_LBUTTONDOWN, WM_LBUTTONDBLCLK, WM_LBUTTONUP}) ==
          std::vector<UINT>{WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK, WM_LBUTTONUP});
    // Button messages count from the client area: 120 - 100 and 130 - 100.
    CHECK(window.Last(WM_LBUTTONDOWN).lParam == MAKELPARAM(20, 30));
    CHECK(window.Last(WM_LBUTTONDOWN).wParam == MK_LBUTTON);
    // The keys are those held after the event, so the button that was just let go is missing.
    CHECK(window.Last(WM_LBUTTONUP).wParam == 0);

    screen.Click({200, 200}, 3);
    CHECK(WaitUntil([&] { return window.Got(WM_CONTEXTMENU); }));
    // The context menu and the wheel report screen coordinates, unlike the button messages above.
    CHECK(window.Last(WM_CONTEXTMENU).lParam == MAKELPARAM(200, 200));

    screen.HoldKey("Shift");
    screen.Wheel({200, 210}, -1);
    CHECK(WaitUntil([&] { return window.Got(WM_MOUSEWHEEL); }));
    // Let go only after the message is there, so that Shift is surely down while the wheel turns.
    screen.ReleaseKey("Shift");
    // One notch is 120, and it is negative when the wheel turns towards the hand.
    CHECK(WheelDelta(window.Last(WM_MOUSEWHEEL).wParam) == -120);
    CHECK(LOWORD(window.Last(WM_MOUSEWHEEL).wParam) == MK_SHIFT);
    CHECK(window.Last(WM_MOUSEWHEEL).lParam == MAKELPARAM(200, 210));
}

TEST_CASE("a double click may move a little, and of two buttons pressed together the first one counts")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 400, 400}, 0xFF3DDBC4, WS_POPUP, 0, nullptr, true);
    ShowAndWait(window);
    CHECK(WaitUntil([&] { // a busy machine can put the clicks apart, or hold the second one
        screen.Click({120, 130});
        screen.MoveMouse({129, 122});
        screen.PressAgain();
        screen.Release();
        // Keeps the clicks of one try from being paired with those of the next.
        RunFor(700);
        return window.Got(WM_LBUTTONDBLCLK);
    }));

    screen.MoveMouse({250, 250});
    // Whichever button is let go first, the window sees one left press and one left release, and
    // nothing of the right button.
    for (const bool is_first_let_go : {true, false}) {
        CAPTURE(is_first_let_go);
        RunFor(700);
        window.messages.clear();
        screen.Press(1);
        screen.PressAgain(3);
        screen.Release(is_first_let_go ? 1 : 3);
        screen.Release(is_first_let_go ? 3 : 1);
        CHECK(WaitUntil([&] { return window.Got(WM_LBUTTONUP); }));
        // A stray message cannot be waited for, so it gets some time to turn up before the check.
        RunFor(200);
        CHECK(window.Order({WM_LBUTTONDOWN, WM_LBUTTONDBLCLK, WM_LBUTTONUP, WM_RBUTTONDOWN, WM_RBUTTONUP}) ==
              std::vector<UINT>{WM_LBUTTONDOWN, WM_LBUTTONUP});
    }
}

TEST_CASE("how fast a double click is, the desktop's settings tell")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 400, 400}, 0xFF3DDBC4, WS_POPUP, 0, nullptr, true);
    ShowAndWait(window);
    // Their keeper is another program.
    const std::unique_ptr<Display, decltype(&XCloseDisplay)> keeper(XOpenDisplay(nullptr), XCloseDisplay);
    // A connection of its own makes this a foreign client to the server. When it closes at the end
    // of the case, the window and the selection made through it go as well.
    Display* display = keeper.get();
    const ::Window owner = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0);
    const Atom property = XInternAtom(display, "_XSETTINGS_SETTINGS", False);
    const auto publish = [&](char low, char high) {
        // The s suffix keeps the zero bytes; as a plain literal the text would end at the first
        // one. The low byte of the time comes first: 0xD0 + 256 * 0x07 = 2000, and later 0x90 +
        // 256 * 0x01 = 400.
        const std::string settings =
            "\0\0\0\0\0\0\0\0\1\0\0\0\0\0\x13\0Net/DoubleClickTime\0\0\0\0\0"s + low + high + "\0\0"s;
        XChangeProperty(display, owner, property, property, 8, PropModeReplace,
                        reinterpret_cast<const unsigned char*>(settings.data()), static_cast<int>(settings.size()));
        // Waits until the server has handled the change, as Xlib may otherwise keep it in its
        // buffer.
        XSync(display, False);
    };
    // The property is filled before the selection is claimed, so whoever notices the new owner
    // already finds a value.
    publish('\xD0', '\x07'); // two seconds
    XSetSelectionOwner(display, XInternAtom(display, "_XSETTINGS_S0", False), owner, CurrentTime);
    XSync(display, False);
    CHECK(WaitUntil([] { return x11::GetServer().double_click_time == 2000; }));

    screen.Click({120, 130});
    screen.Click({120, 130}); // a new one by our own measure
    CHECK(WaitUntil([&] { return window.Got(WM_LBUTTONDBLCLK); }));
    // The owner stays the same this time, so the change of the property alone must be noticed.
    publish('\x90', '\x01');
    CHECK(WaitUntil([] { return x11::GetServer().double_click_time == 400; }));
}

TEST_CASE("the second click of a double click is not for the window that the first one has laid bare")
{
    auto& screen = TheDesktop();
    TestWindow below({100, 100, 400, 400});
    ShowAndWait(below);
    TestWindow above({150, 150, 450, 450});
    // Hides itself on the release, so the window below lies bare under the pointer when the second
    // press comes.
    above.handler = [&](UINT message, WPARAM, LPARAM, LRESULT&) {
        if (message == WM_LBUTTONUP)
            ShowWindow(above, SW_HIDE);
        return false;
    };
    std::chrono::steady_clock::duration took;
    int tries = 0;
    do { // a busy machine can put the clicks apart
        // Ends the case when the machine stays too slow, instead of trying for ever.
        REQUIRE(++tries <= 60);
        ShowAndWait(above);
        below.messages.clear();
        screen.MoveMouse({200, 200});
        screen.Press();
        RunFor(300); // a slow hand, and not a steady one
        screen.MoveMouse({208, 198});
        screen.Release();
        const auto begin = std::chrono::steady_clock::now();
        // This point belongs to the upper window alone, as the lower one ends at 400. Once its
        // colour is gone, the window has really left the screen.
        REQUIRE(WaitUntil([&] { return !desktop::IsNear(screen.ColorAt(440, 440), 0x3DDBC4); }));
        // Puts the second press late, about 420 ms after the first release. If the pair was done
        // only after more than 500 ms, the try says nothing and is repeated.
        std::this_thread::sleep_until(begin + std::chrono::milliseconds(420));
        screen.PressAgain();
        screen.Release();
        took = std::chrono::steady_clock::now() - begin;
        // Gives a wrongly delivered click time to arrive, and sets the next click apart from this
        // pair.
        RunFor(500);
    } while (took > std::chrono::milliseconds(500));
    CHECK(below.Order({WM_LBUTTONDOWN, WM_LBUTTONUP}).empty());
    // Only the second click is kept away; a later one must reach the window again.
    screen.Click({200, 200});
    CHECK(WaitUntil([&] { return below.Got(WM_LBUTTONUP); }));
}

TEST_CASE("a click on a pop-up that closes just then leaves the keys where they are")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 400, 400});
    ShowAndWait(window);
    TestWindow popup({150, 150, 300, 300}, 0xFF101010, WS_POPUP, 0, window);
    // Shown without activation, so the keys belong to the owner when the click comes.
    ShowWindow(popup, SW_SHOWNOACTIVATE);
    REQUIRE(WaitUntil([&] { return IsWindowOnScreen(popup) && GetFocus() == window; }));
    RunFor(100);
    screen.Click({200, 200});
    // A sleep and not RunFor: the loop must stand still, so that the click is still unread when
    // the pop-up hides.
    std::this_thread::sleep_for(std::chrono::milliseconds(200)); // the client is busy
    ShowWindow(popup, SW_HIDE);
    RunFor(200);
    CHECK(GetFocus() == window);
}

TEST_CASE("a click that the window manager holds stays where it was, though the mouse has gone on")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 400, 400});
    ShowAndWait(window);
    screen.HoldClicks();
    screen.Click({120, 130});
    screen.MoveMouse({300, 310});
    screen.LetClicksGo();
    // The click is delivered while the pointer is already at (300, 310). Both messages must still
    // say (20, 30), where it was made, and not (200, 210).
    CHECK(WaitUntil([&] { return window.Got(WM_LBUTTONUP); }));
    CHECK(window.Last(WM_LBUTTONDOWN).lParam == MAKELPARAM(20, 30));
    CHECK(window.Last(WM_LBUTTONUP).lParam == MAKELPARAM(20, 30));
}

TEST_CASE("a captured mouse reports places outside the window")
{
    auto& screen = TheDesktop();
    TestWindow window({300, 300, 500, 500});
    TestWindow other({100, 100, 250, 250});
    ShowAndWait(other);
    ShowAndWait(window);
    // The window captures the mouse on the press and asks to be told of a leave. That leave is due
    // only after the release has ended the capture.
    window.handler = [&](UINT message, WPARAM, LPARAM, LRESULT&) {
        if (message == WM_LBUTTONDOWN) {
            SetCapture(window);
            TrackMouseLeave(window);
        }
        if (message == WM_LBUTTONUP)
            ReleaseCapture();
        return false;
    };
    screen.MoveMouse({310, 310});
    screen.Press();
    CHECK(WaitUntil([&] { return GetCapture() == window; }));
    other.messages.clear();
    screen.MoveMouse({200, 210});
    // 200 - 300 and 210 - 300. The coordinates are signed 16-bit halves, so a reader has to extend
    // their sign.
    CHECK(WaitUntil([&] { return window.Last(WM_MOUSEMOVE).lParam == MAKELPARAM(-100, -90); }));
    screen.Release();
    CHECK(WaitUntil([&] { return GetCapture() == nullptr; }));
    CHECK(window.Last(WM_LBUTTONUP).lParam == MAKELPARAM(-100, -90));
    CHECK_FALSE(other.Got(WM_LBUTTONUP));
    // With the capture gone, the pointer counts as being over the other window, and both must hear
    // of it without another move.
    CHECK(WaitUntil([&] { return window.Got(WM_MOUSELEAVE) && other.Got(WM_MOUSEMOVE); }));
}

TEST_CASE("where the mouse is does not have to be asked at each of its steps")
{
    auto& screen = TheDesktop();
    TestWindow window({300, 300, 500, 500});
    ShowAndWait(window);
    screen.MoveMouse({310, 310});
    REQUIRE(WaitUntil([&] { return window.Got(WM_MOUSEMOVE); }));
    RunFor(400);
    POINT told;
    // Asks for the pointer in the messages that come with a move, at least once for each step.
    window.handler = [&](UINT message, WPARAM, LPARAM, LRESULT&) {
        if (message == WM_NCHITTEST || message == WM_SETCURSOR)
            told = GetCursorPos();
        return false;
    };
    // Xlib numbers the requests of a connection, so the difference of two such numbers is how many
    // were sent in between.
    const unsigned long before = NextRequest(x11::TheDisplay());
    for (int x = 311; x <= 330; ++x) {
        screen.MoveMouse({x, 320});
        // Waiting at each step keeps moves from being merged. One question to the server for each
        // of the 20 steps would break the limit of 5 below.
        CHECK(WaitUntil([&] { return told.x == x && told.y == 320; }));
    }
    CHECK(NextRequest(x11::TheDisplay()) - before < 5);
}

TEST_CASE("hover comes once after a rest, leave once for each request")
{
    auto& screen = TheDesktop();
    TestWindow window({300, 300, 500, 500});
    ShowAndWait(window);
    screen.MoveMouse({350, 350});
    CHECK(WaitUntil([&] { return window.Got(WM_MOUSEMOVE); }));
    TrackMouseLeave(window);
    TrackMouseHover(window, 100);
    CHECK(WaitUntil([&] { return window.Got(WM_MOUSEHOVER); }));
    // In client coordinates: 350 - 300 for both.
    CHECK(window.Last(WM_MOUSEHOVER).lParam == MAKELPARAM(50, 50));

    // Another window that opens under the pointer is a leave too.
    TestWindow menu({340, 340, 400, 400}, 0xFF3DDBC4, WS_POPUP, WS_EX_TOOLWINDOW, window);
    ShowWindow(menu, SW_SHOWNOACTIVATE);
    CHECK(WaitUntil([&] { return window.Got(WM_MOUSELEAVE); }));
    CHECK(WaitUntil([&] { return menu.Got(WM_MOUSEMOVE); })); // without a move of the hand
    TrackMouseHover(menu, 50);
    RunFor(200);
    CHECK_FALSE(menu.Got(WM_MOUSEHOVER)); // a hand that does nothing asks for no tip
    // Two pixels are enough to count as a move of the hand, and the hover that was asked for
    // earlier now comes.
    screen.MoveMouse({352, 350});
    CHECK(WaitUntil([&] { return menu.Got(WM_MOUSEHOVER); }));
    DestroyWindow(menu);
    screen.MoveMouse({700, 700});
    RunFor(200);
    // One leave and one hover since the case began: going out again without a new request adds
    // nothing.
    CHECK(window.Order({WM_MOUSELEAVE, WM_MOUSEHOVER}).size() == 2);
    // A request made while the pointer is outside has no leave to wait for, so it must be answered
    // at once and not lost.
    TrackMouseLeave(window); // already outside
    CHECK(WaitUntil([&] { return window.Order({WM_MOUSELEAVE}).size() == 2; }));
}

TEST_CASE("disabled windows get no mouse")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 400, 400});
    TestWindow child({0, 0, 100, 100}, 0xFFFFFFFF, WS_CHILD | WS_VISIBLE | WS_DISABLED, 0, window);
    ShowAndWait(window);
    // Within the child, which covers the screen from 100 to 200. Being disabled, it leaves the
    // click to its parent.
    screen.Click({150, 150});
    CHECK(WaitUntil([&] { return window.Got(WM_LBUTTONUP); })); // the parent does
    EnableWindow(window, false);
    window.messages.clear();
    // Outside the child, so it would be the window's own click if the window were not disabled.
    screen.Click({350, 350});
    RunFor(200);
    CHECK_FALSE(window.Got(WM_LBUTTONDOWN));
    CHECK(child.Order({WM_LBUTTONDOWN, WM_MOUSEMOVE}).empty());
}

TEST_CASE("the caption moves a window, its edges resize it within their limits")
{
    auto& screen = TheDesktop();
    TestWindow window({300, 300, 600, 500}, 0xFF3DDBC4, WS_POPUP | WS_MAXIMIZEBOX);
    TestWindow pop_up({320, 320, 360, 360}, 0xFFFFFFFF, WS_POPUP, 0, window);
    window.handler = [&](UINT message, WPARAM, LPARAM lParam, LRESULT& result) {
        if (message == WM_NCHITTEST) {
            const POINT point = ScreenToClient(window, PointFromLParam(lParam));
            const RECT area = GetClientRect(window);
            const bool right = point.x > area.right - 10;
            const bool bottom = point.y > area.bottom - 10;
            // The corner is tested first, as it would otherwise fall to the rules after it. Then
            // come ten pixels at the left and thirty at the top; the rest is client area.
            result = right && bottom ? HTBOTTOMRIGHT : point.x < 10 ? HTLEFT : point.y < 30 ? HTCAPTION : HTCLIENT;
            return true;
        }
        if (message == WM_GETMINMAXINFO) {
            auto* info = reinterpret_cast<MINMAXINFO*>(lParam);
            info->ptMinTrackSize = {200, 150};
            info->ptMaxTrackSize = {400, 350};
        }
        // The pop-up is set to a fixed distance from its owner at each change, so this also tests
        // moving a second window in the midst of a drag.
        if (message == WM_WINDOWPOSCHANGED && pop_up) {
            const RECT place = GetWindowRect(window);
            SetWindowPos(pop_up, nullptr, place.left + 20, place.top + 20, 0, 0,
                         SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
        }
        return false;
    };
    ShowAndWait(window);
    ShowWindow(pop_up, SW_SHOWNOACTIVATE);
    CHECK(WaitUntil([&] { return screen.ColorAt(340, 340) == 0xFFFFFF; }));

    // The press lies ten pixels below the top edge, in the caption. The window goes by (50, -20),
    // from (300, 300) to (350, 280), and the pop-up to 350 + 20 = 370.
    screen.Drag({400, 310}, {450, 290});
    CHECK(WaitUntil([&] { return GetWindowRect(window).left == 350 && GetWindowRect(window).top == 280; }));
    CHECK(GetWindowRect(pop_up).left == 370);
    CHECK_FALSE(window.Got(WM_LBUTTONDOWN));
    CHECK(WaitUntil([&] {
        // One picture for all three points, so they show the same moment: the new place filled,
        // the old one given up and the pop-up carried along.
        const auto picture = screen.Look();
        return picture.At(355, 285) == 0x3DDBC4 && picture.At(305, 495) != 0x3DDBC4 && picture.At(390, 320) == 0xFFFFFF;
    }));

    // Free of limits the client area would grow to 555 by 425; the largest size allowed stops it
    // at 400 by 350.
    screen.Drag({645, 475}, {900, 700});
    CHECK(WaitUntil([&] { return GetClientRect(window).right == 400 && GetClientRect(window).bottom == 350; }));
    // The left edge is pulled 348 to the right, which would leave a width of 52. The least width
    // of 200 holds it at 550, with the right edge at 750.
    screen.Drag({352, 400}, {700, 400});
    CHECK(WaitUntil([&] { return GetClientRect(window).right == 200; }));
    CHECK(GetWindowRect(window).right == 750); // the other edge stays
    RunFor(400);
    CHECK(GetWindowRect(window).right == 750);

    SetWindowStyle(window, WS_POPUP);
    // In the caption of a window without WS_MAXIMIZEBOX: the double click is reported, but must
    // not maximise.
    screen.DoubleClick({700, 290});
    CHECK(WaitUntil([&] { return window.Got(WM_NCLBUTTONDBLCLK); }));
    CHECK_FALSE(IsZoomed(window));
    SetWindowStyle(window, WS_POPUP | WS_MAXIMIZEBOX);
    screen.DoubleClick({650, 290});
    CHECK(WaitUntil([&] { return IsZoomed(window); }));
    // Dragging a maximised window by its caption brings it down to its normal size.
    RunFor(500);
    screen.Drag({200, 10}, {200, 200}); // a window manager keeps it within its limits even so
    CHECK(WaitUntil([&] { return !IsZoomed(window) && GetWindowRect(window).top > 150; }));
    // The width from before maximising is back, so the drag did not take the size of the screen
    // along.
    CHECK(GetClientRect(window).right == 200);
}

TEST_CASE("a press on a page's edge that is posted to its parent resizes the parent")
{
    auto& screen = TheDesktop();
    TestWindow window({300, 300, 600, 500});
    // Covers the whole client area of its parent, so the mouse meets the page at the edge and not
    // the parent.
    TestWindow page({0, 0, 300, 200}, 0xFF3DDBC4, WS_CHILD | WS_VISIBLE, 0, window);
    page.handler = [&](UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
        // The parameter holds screen coordinates, hence the comparison with the window's rectangle
        // and not with its client area.
        if (message == WM_NCHITTEST)
            result = PointFromLParam(lParam).x > GetWindowRect(page).right - 10 ? HTRIGHT : HTCLIENT;
        else if (message == WM_NCLBUTTONDOWN)
            PostMessage(window, message, wParam, lParam);
        return message == WM_NCHITTEST || message == WM_NCLBUTTONDOWN;
    };
    ShowAndWait(window);
    // The press is in the page's last ten pixels, and 60 to the right turns a width of 300 into
    // 360.
    screen.Drag({595, 400}, {655, 400});
    CHECK(WaitUntil([&] { return GetClientRect(window).right == 360; }));
}
