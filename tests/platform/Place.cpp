/*
 * Checks where windows are, in what order they lie and whether they are shown, after calls of the
 * program as well as after acts of the window manager, another program or a new screen size. A
 * call is first judged by what the library reports at once, then by the colours on the screen, and
 * often once more after RunFor, because a late answer of the window manager must not undo it.
 * Pop-ups are watched along with their owners, as they move, hide and return together.
 */
#include <doctest/doctest.h>

#include <chrono>
#include <cstdlib>
#include <string>
#include <thread>

#include "platform/window/DesktopState.h"
#include "platform/window/x11/Server.h"
#include "tests/desktop/OtherProgram.h"
#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::RunFor;
using desktop::WaitUntil;

namespace {

bool IsAt(HWND window, const RECT& place)
{
    const RECT now = GetWindowRect(window);
    return now.left == place.left && now.top == place.top && now.right == place.right && now.bottom == place.bottom;
}

} // namespace

TEST_CASE("SetWindowPos has done its work when it returns")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 300, 200});
    TestWindow child({10, 20, 60, 70}, 0xFFFFFFFF, WS_CHILD | WS_VISIBLE, 0, window);
    window.Show();
    REQUIRE(WaitUntil([&] { return screen.ColorAt(290, 190) == 0x3DDBC4; })); // a new desktop is slow at first
    window.messages.clear();
    window.handler = [&](UINT message, WPARAM, LPARAM lParam, LRESULT&) {
        // Asks for 40 more than the caller did, so a width of 210 becomes 250 and the right edge
        // 150 + 250 = 400.
        if (message == WM_WINDOWPOSCHANGING)
            reinterpret_cast<WINDOWPOS*>(lParam)->cx += 40;
        if (message == WM_SIZE) // children are placed again inside the handler
            MoveWindow(child, 0, 0, LOWORD(static_cast<std::uintptr_t>(lParam)), 50, false);
        return false;
    };
    SetWindowPos(window, nullptr, 150, 160, 210, 110, SWP_NOZORDER | SWP_NOACTIVATE);
    // Checked without running the loop: the place must be right as soon as the call returns, and
    // so must the child's, which was set inside WM_SIZE.
    CHECK(IsAt(window, {150, 160, 400, 270}));
    CHECK(IsAt(child, {150, 160, 400, 210}));
    CHECK(window.Order({WM_WINDOWPOSCHANGING, WM_WINDOWPOSCHANGED, WM_MOVE, WM_SIZE}) ==
          std::vector<UINT>{WM_WINDOWPOSCHANGING, WM_WINDOWPOSCHANGED, WM_MOVE, WM_SIZE});
    // With the handler still there, the next call would be widened by another 40 and would no
    // longer be without a change.
    window.handler = nullptr;
    window.messages.clear();
    MoveWindow(window, 150, 160, 250, 110, false);
    CHECK_FALSE(window.Got(WM_SIZE)); // nothing has changed

    CHECK(WaitUntil([&] { return screen.ColorAt(399, 269) == 0x3DDBC4 && screen.ColorAt(390, 200) == 0xFFFFFF; }));
    RunFor(400); // what the window manager answers changes nothing
    CHECK(IsAt(window, {150, 160, 400, 270}));
    CHECK_FALSE(window.Got(WM_MOVE));
}

TEST_CASE("maximise, minimise and restore")
{
    auto& screen = TheDesktop();
    TestWindow window({200, 150, 600, 450});
    TestWindow pop_up({250, 200, 300, 250}, 0xFFFFFFFF, WS_POPUP, 0, window);
    TestWindow loading({300, 200, 350, 250}, 0xFFFF0000, WS_POPUP, 0, window);
    window.Show();
    loading.Show();
    pop_up.Show();
    CHECK(WaitUntil([&] { return screen.ColorAt(270, 220) == 0xFFFFFF; }));

    // The low four bits of a system command are not part of it, so the added 2 must not keep it
    // from being known.
    SendMessage(window, WM_SYSCOMMAND, SC_MAXIMIZE | 2, 0);
    const Monitor monitor = MonitorFromWindow(window);
    CHECK(IsZoomed(window));
    CHECK(IsAt(window, monitor.work_area));
    CHECK(window.Last(WM_SIZE).wParam == SIZE_MAXIMIZED);
    // The place to go back to is kept apart from the maximised one.
    CHECK(GetNormalRect(window).left == 200);
    // It keeps its distance of 50 from the owner's corner, which is now at the origin.
    CHECK(IsAt(pop_up, {50, 50, 100, 100})); // it has come along
    // Far outside the old place, so this colour can only come from the maximised window.
    CHECK(WaitUntil([&] { return screen.ColorAt(1270, 790) == 0x3DDBC4; }));

    SendMessage(window, WM_SYSCOMMAND, SC_MINIMIZE, 0);
    CHECK(IsIconic(window));
    CHECK(window.Last(WM_SIZE).wParam == SIZE_MINIMIZED);
    CHECK_FALSE(IsWindowVisible(pop_up));
    CHECK(pop_up.Last(WM_SHOWWINDOW).wParam == 0);
    CHECK(WaitUntil([&] { return screen.ColorAt(1270, 790) != 0x3DDBC4 && screen.ColorAt(70, 70) != 0xFFFFFF; }));
    RunFor(400);
    CHECK(IsIconic(window));
    // Hiding the owner has hidden this one already, but the program now wants it hidden for
    // itself. Restoring the owner may bring back only pop-ups that were not put away in this
    // manner.
    ShowWindow(loading, SW_HIDE); // it ends while nobody looks

    ShowWindow(window, SW_RESTORE);
    CHECK_FALSE(IsIconic(window));
    CHECK(IsZoomed(window)); // as it was before
    CHECK(IsWindowVisible(pop_up));
    CHECK_FALSE(IsWindowVisible(loading));
    CHECK(WaitUntil([&] { return screen.ColorAt(1270, 790) == 0x3DDBC4 && screen.ColorAt(70, 70) == 0xFFFFFF; }));

    SendMessage(window, WM_SYSCOMMAND, SC_RESTORE, 0);
    CHECK_FALSE(IsZoomed(window));
    CHECK(IsAt(window, {200, 150, 600, 450}));
    CHECK(WaitUntil([&] { return screen.ColorAt(1270, 790) != 0x3DDBC4 && screen.ColorAt(590, 440) == 0x3DDBC4; }));
    RunFor(400);
    // Late answers to the maximising must not pull the window away from its restored place.
    CHECK(IsAt(window, {200, 150, 600, 450}));
}

TEST_CASE("a window in full screen covers everything, and goes back")
{
    auto& screen = TheDesktop();
    TestWindow window({200, 150, 600, 450});
    window.Show();
    CHECK(WaitUntil([&] { return screen.ColorAt(300, 300) == 0x3DDBC4; }));
    // The whole monitor, where maximising uses only its work area.
    const RECT area = MonitorFromWindow(window).area;
    SetFullScreen(window, true);
    CHECK(IsAt(window, area));
    CHECK(WaitUntil([&] { return screen.ColorAt(0, 0) == 0x3DDBC4 && screen.ColorAt(1279, 799) == 0x3DDBC4; }));
    RunFor(400);
    CHECK(IsAt(window, area));
    SetFullScreen(window, false);
    CHECK(IsAt(window, {200, 150, 600, 450}));
    // Moved directly after full screen ends, while the window manager may still be answering. The
    // last request has to win over the place from before.
    MoveWindow(window, 300, 200, 400, 300, true);
    CHECK(WaitUntil([&] { return screen.ColorAt(0, 0) != 0x3DDBC4 && screen.ColorAt(310, 210) == 0x3DDBC4; }));
    RunFor(400);
    CHECK(IsAt(window, {300, 200, 700, 500}));
}

TEST_CASE("on a smaller screen a window lies inside, and on the large one it is back in its place")
{
    auto& screen = TheDesktop();
    // The window is 1050 by 630. On a screen of 1000 by 700 it is cut to a width of 1000, and its
    // bottom goes up from 780 to 700, which puts the top at 70.
    const RECT place{200, 150, 1250, 780};
    TestWindow shown(place, 0xFF3DDBC4, WS_OVERLAPPEDWINDOW);
    TestWindow hidden(place, 0xFF3DDBC4, WS_OVERLAPPEDWINDOW);
    TestWindow film(place, 0xFF3DDBC4, WS_OVERLAPPEDWINDOW);
    shown.Show();
    film.Show();
    // In full screen during the change, so the new limits must also reach the place that it goes
    // back to.
    SetFullScreen(film, true);
    REQUIRE(WaitUntil([&] { return screen.ColorAt(0, 0) == 0x3DDBC4; }));
    const RECT inside{0, 70, 1000, 700};
    screen.SetSize({1000, 700});
    CHECK(WaitUntil([&] { return IsAt(shown, inside) && IsAt(hidden, inside); }));
    SetFullScreen(film, false);
    CHECK(WaitUntil([&] { return IsAt(film, inside); }));
    screen.SetSize({1280, 800});
    // The first place must have been remembered beside the one that was fitted to the small
    // screen.
    CHECK(WaitUntil([&] { return IsAt(shown, place) && IsAt(hidden, place) && IsAt(film, place); }));
}

TEST_CASE("a window that was dragged out of the screen is back on it when somebody asks for it")
{
    TestWindow window({1200, 780, 1600, 980}, 0xFF3DDBC4, WS_OVERLAPPEDWINDOW);
    TestWindow beside({1000, 600, 1400, 800}, 0xFF3DDBC4, WS_OVERLAPPEDWINDOW); // partly, as its viewer wants it
    for (TestWindow* one : {&window, &beside}) {
        one->Show();
        BringToThisDesktop(*one);
    }
    // Only 80 by 20 pixels were still on the screen. The size stays 400 by 200, and the window is
    // pushed back until it touches the lower right corner.
    CHECK(WaitUntil([&] { return IsAt(window, {880, 600, 1280, 800}); }));
    CHECK(IsAt(beside, {1000, 600, 1400, 800}));
}

TEST_CASE("a panel takes its strip from the monitor that it is on, and from no other")
{
    auto& screen = TheDesktop();
    if (screen.IsBare())
        return;
    screen.SplitScreen(true);
    {
        desktop::OtherProgram other;
        // 32 high and 640 wide, so it spans just the left one of the two monitors.
        other.OpenTopPanel(32, 0x123456, 640);
        CHECK(WaitUntil([] { return MonitorFromPoint({100, 100}).work_area.top == 32; }));
        CHECK(MonitorFromPoint({1000, 100}).area.left == 640);
        CHECK(MonitorFromPoint({1000, 100}).work_area.top == 0);
        screen.SplitScreen(false);
    }
    // The panel's program has ended with the block above, and its strip must be given back.
    CHECK(WaitUntil([] { return MonitorFromPoint({100, 100}).work_area.top == 0; }));
}

TEST_CASE("pop-ups stay above their owner in the order that was asked for")
{
    auto& screen = TheDesktop();
    TestWindow owner({100, 100, 500, 400}, 0xFF0000FF);
    TestWindow side_bar({150, 150, 300, 300}, 0xFF00FF00, WS_POPUP, 0, owner);
    TestWindow cover({150, 150, 400, 350}, 0xFFFF0000, WS_POPUP, 0, owner);
    owner.Show();
    side_bar.Show();
    cover.Show();
    CHECK(WaitUntil([&] { return screen.ColorAt(200, 200) == 0xFF0000; }));
    // The second argument is the window to lie directly above it, so this puts the cover beneath
    // the side bar.
    SetWindowPos(cover, side_bar, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    // The first point lies in both pop-ups and the second in the cover alone, so the cover is seen
    // to be lower but still above the owner.
    CHECK(WaitUntil([&] { return screen.ColorAt(200, 200) == 0x00FF00 && screen.ColorAt(350, 320) == 0xFF0000; }));
    // Raising the owner must neither cover its pop-ups nor change their order.
    SetForegroundWindow(owner);
    RunFor(300);
    CHECK(screen.ColorAt(200, 200) == 0x00FF00);
    CHECK(screen.ColorAt(350, 320) == 0xFF0000);

    TestWindow top({120, 120, 160, 160}, 0xFFFFFFFF);
    SetWindowPos(top, HWND_TOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    CHECK((GetWindowExtendedStyle(top) & WS_EX_TOPMOST));
    CHECK(WaitUntil([&] { return screen.ColorAt(125, 125) == 0xFFFFFF; }));
    // Activating an ordinary window must not bring it over a topmost one.
    SetForegroundWindow(owner);
    RunFor(300);
    CHECK(screen.ColorAt(125, 125) == 0xFFFFFF);
}

TEST_CASE("showing without activation leaves the focus where it is")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 300, 300});
    window.Show();
    CHECK(WaitUntil([&] { return screen.ColorAt(150, 150) == 0x3DDBC4; }));
    SetFocus(window);
    TestWindow toast({400, 100, 500, 200}, 0xFFFFFFFF);
    ShowWindow(toast, SW_SHOWNOACTIVATE);
    CHECK(WaitUntil([&] { return screen.ColorAt(450, 150) == 0xFFFFFF; }));
    // Time for the window manager to hand over the focus after all, if it is going to.
    RunFor(600);
    CHECK(GetForegroundWindow() == window);
    CHECK_FALSE(toast.Got(WM_ACTIVATE));
    CHECK_FALSE(window.Got(WM_KILLFOCUS));
    window.messages.clear();
    // A real key shows that the server too sends the keys to the old window, and not only that the
    // library says so.
    screen.Key("a");
    CHECK(WaitUntil([&] { return window.Got(WM_KEYDOWN); }));
}

TEST_CASE("what another program or the window manager does to a window reaches it")
{
    auto& screen = TheDesktop();
    if (screen.IsBare())
        return;
    TestWindow window({100, 100, 400, 300});
    TestWindow pop_up({150, 150, 200, 200}, 0xFFFFFFFF, WS_POPUP, 0, window);
    window.Show();
    ShowWindow(pop_up, SW_SHOWNOACTIVATE);
    CHECK(WaitUntil([&] { return screen.ColorAt(170, 170) == 0xFFFFFF; }));
    // Lets late answers to the showing pass, so that the messages recorded below come from the
    // other program alone.
    RunFor(400);
    const auto command = [&](const std::string& verb, const std::string& rest = "") {
        // The handle's value serves as the X window's number, which is what xdotool expects.
        const auto id = std::to_string(reinterpret_cast<std::uintptr_t>(HWND{window}));
        // This blocks the test's thread, so what the command has caused is handled only in the
        // next WaitUntil.
        return std::system(("xdotool " + verb + " " + id + " " + rest).c_str());
    };
    window.messages.clear();
    CHECK(command("windowmove", "300 200") == 0);
    CHECK(WaitUntil([&] { return IsAt(window, {300, 200, 600, 400}); }));
    // The owner went by (200, 100), and the pop-up has to follow by the same.
    CHECK(IsAt(pop_up, {350, 250, 400, 300}));
    CHECK(WaitUntil([&] { return screen.ColorAt(370, 270) == 0xFFFFFF; }));
    // Just one of each: moving the pop-up along must not report the owner's move again.
    CHECK(window.Order({WM_WINDOWPOSCHANGED, WM_MOVE}) == std::vector<UINT>{WM_WINDOWPOSCHANGED, WM_MOVE});
    CHECK(command("windowminimize") == 0);
    CHECK(WaitUntil([&] { return IsIconic(window); }));
    CHECK(window.Last(WM_SIZE).wParam == SIZE_MINIMIZED);
    CHECK_FALSE(IsWindowVisible(pop_up));
    CHECK(command("windowactivate") == 0);
    CHECK(WaitUntil([&] { return !IsIconic(window) && IsWindowVisible(pop_up); }));
    CHECK(WaitUntil([&] { return GetForegroundWindow() == window; }));
}

TEST_CASE("of many moves together only the last is asked for")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 400, 300});
    window.Show();
    REQUIRE(WaitUntil([&] { return screen.ColorAt(150, 150) == 0x3DDBC4; }));
    RunFor(400);
    desktop::OtherProgram other;
    for (int step = 1; step <= 100; ++step)
        other.Move(window, {100 + step, 100});
    // Only the last of the hundred moves, to x = 200, covers column 499. Sleeping leaves the
    // notices unread, so that they are all waiting together; the wait ends after about five
    // seconds at most.
    for (int wait = 0; wait < 500 && screen.ColorAt(499, 150) != 0x3DDBC4; ++wait) // while our own loop rests
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    const unsigned long before = NextRequest(x11::TheDisplay());
    CHECK(WaitUntil([&] { return IsAt(window, {200, 100, 500, 300}); }));
    RunFor(400);
    // A single request for each of the 100 moves would already be twice the limit.
    CHECK(NextRequest(x11::TheDisplay()) - before < 50);
}

TEST_CASE("a drop-down has the focus and stays above its owner until a click beside it")
{
    auto& screen = TheDesktop();
    TestWindow owner({100, 100, 500, 400}, 0xFF0000FF);
    owner.Show();
    CHECK(WaitUntil([&] { return screen.ColorAt(150, 150) == 0x0000FF; }));
    TestWindow list({200, 200, 300, 350}, 0xFFFFFFFF, WS_POPUP, WS_EX_TOOLWINDOW | WS_EX_LAYERED, owner);
    list.Show();
    // Time for anything that might take the focus away from the list again.
    RunFor(700);
    CHECK(screen.ColorAt(250, 250) == 0xFFFFFF);
    CHECK(GetFocus() == list);
    screen.Key("Down");
    CHECK(WaitUntil([&] { return list.Last(WM_KEYDOWN).wParam == VK_DOWN; }));
    screen.Click({250, 250});
    CHECK(WaitUntil([&] { return list.Got(WM_LBUTTONUP); }));
    CHECK_FALSE(list.Got(WM_KILLFOCUS));
    // Within the owner but outside the list: the list loses the focus, and the owner gets it.
    screen.Click({400, 380});
    CHECK(WaitUntil([&] { return list.Got(WM_KILLFOCUS); }));
    CHECK(GetFocus() == owner);
}

TEST_CASE("children that another library made are found in their order")
{
    TheDesktop();
    TestWindow window({100, 100, 300, 300});
    TestWindow below({0, 0, 10, 10}, 0, WS_CHILD, 0, window);
    TestWindow above({0, 0, 10, 10}, 0, WS_CHILD, 0, window);
    // The order runs from the top down, and the child made last lies on top.
    CHECK(GetFirstChild(window) == above);
    CHECK(GetNextSibling(above) == below);
    CHECK(GetNextSibling(below) == nullptr);
    // Raising a child must show in the order at once, although the parent has not been shown.
    SetWindowPos(below, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    CHECK(GetFirstChild(window) == below);
}
