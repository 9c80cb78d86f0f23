/*
 * Checks what becomes of windows, pop-ups and dialogs once a window manager, a compositor and
 * other programs have their say. A second client of the desktop plays the other program: it moves,
 * activates, resizes and paints over our windows and reads what the window manager has noted about
 * them. Results arrive late, so the tests poll for a pixel, a size or a state. Where something
 * must not happen, they let some time pass and look again. Some tests stop the window manager for
 * a while, to fix the order in which it gets to see our requests.
 */
#include <doctest/doctest.h>

#include <thread>

#include "platform/window/DesktopState.h"
#include "tests/desktop/OtherProgram.h"
#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::IsNear;
using desktop::WaitUntil;

namespace {

constexpr std::uint32_t Blue = 0xFF0000FF;
constexpr std::uint32_t White = 0xFFFFFFFF;

// The screen has no alpha, so that of the expected colour is cut off: 0xFF0000FF is looked for as
// 0x0000FF.
bool Shows(POINT place, std::uint32_t color)
{
    return WaitUntil([&] { return IsNear(TheDesktop().ColorAt(place.x, place.y), color & 0xFFFFFF); });
}

// A client area starts at 0, 0, so its right and bottom edges are its width and height.
bool HasSize(HWND window, SIZE size)
{
    return WaitUntil([&] { return GetClientRect(window).right == size.cx && GetClientRect(window).bottom == size.cy; });
}

} // namespace

TEST_CASE("a window that was held back when it was hidden shows again")
{
    TheDesktop();
    desktop::OtherProgram other;
    TestWindow window({100, 100, 300, 250}, Blue);
    for (const auto& [hide, show] : {std::pair(SW_HIDE, SW_SHOW), std::pair(SW_MINIMIZE, SW_RESTORE)}) {
        window.Show();
        ShowWindow(window, hide);
        other.HoldBack(window);
        // Without this the check below could pass for a window that was never held back.
        REQUIRE(other.IsHeldBack(window));
        ShowWindow(window, show);
        CHECK(WaitUntil([&] { return !other.IsHeldBack(window); }));
    }
}

TEST_CASE("the window manager knows a pop-up only while it is a dialog that reaches out of its owner")
{
    TheDesktop();
    desktop::OtherProgram other;
    const auto knows = [&](std::vector<HWND> windows) {
        return WaitUntil([&] { return other.ManagedWindows() == windows; });
    };
    TestWindow owner({100, 100, 500, 400}, Blue);
    owner.Show();
    TestWindow dialog({0, 0, 100, 100}, White, WS_POPUP, 0, owner);
    dialog.Show(); // and placed afterwards
    // From 200 to 300 both ways, well inside the owner, which spans 100 to 500 and 100 to 400.
    MoveWindow(dialog, 200, 200, 100, 100, true);
    CHECK(Shows({250, 250}, White));
    CHECK(knows({owner}));
    CHECK(FindWindow(L"TestWindow", L"") != nullptr);

    TestWindow hover({400, 300, 480, 380}, 0xFF00FF00, WS_POPUP, 0, owner);
    ShowWindow(hover, SW_SHOWNOACTIVATE);
    CHECK(Shows({450, 350}, 0x00FF00));
    MoveWindow(hover, 400, 300, 200, 200, true);
    // This point is outside the owner, which ends at 500, 400. The hover window reaches out and is
    // still not the window manager's business, as it was shown without being activated.
    CHECK(Shows({550, 450}, 0x00FF00));
    CHECK(knows({owner}));
    MoveWindow(hover, 110, 110, 50, 50, true);
    CHECK(Shows({120, 120}, 0x00FF00));
    other.Move(owner, {150, 100}); // it is in the frame again
    // The owner went 50 to the right and takes the pop-up along, from 110 to 160. It now ends at
    // 210, so 205 is blue unless it has followed.
    CHECK(Shows({205, 120}, 0x00FF00));

    MoveWindow(dialog, 50, 200, 600, 100, true);
    // The dialog now spans 50 to 650 and the owner 150 to 550, so 640 shows the part that sticks
    // out.
    CHECK(Shows({640, 250}, White));
    CHECK(knows({owner, dialog}));
    // The key is pressed anew with each look, because the focus may reach the dialog later than
    // the first press.
    CHECK(WaitUntil([&] {
        TheDesktop().Key("a");
        return dialog.Got(WM_CHAR);
    }));
}

TEST_CASE("a dialog in a frame gets accents wherever the pointer is, and the keys again after another program")
{
    auto& screen = TheDesktop();
    desktop::OtherProgram other;
    TestWindow owner({100, 100, 500, 400}, Blue);
    owner.Show();
    TestWindow dialog({200, 200, 300, 300}, White, WS_POPUP, 0, owner);
    dialog.Show();
    REQUIRE(Shows({250, 250}, White));
    // The dialog lies within its owner, so for the window manager the owner is the active window,
    // although the keys go to the dialog.
    REQUIRE(WaitUntil([&] { return other.ActiveWindow() == owner; }));
    // Over the dialog, over the owner beside it, and outside both.
    for (const POINT mouse : {POINT{250, 250}, POINT{120, 120}, POINT{700, 700}}) {
        // Otherwise the character of the round before would pass for this one.
        dialog.messages.clear();
        screen.MoveMouse(mouse);
        screen.Key("dead_acute");
        screen.Key("e");
        CHECK(WaitUntil([&] { return dialog.Last(WM_CHAR).wParam == L'é'; }));
    }
    other.Activate(other.Open({600, 100, 800, 300}, 0xFF0000));
    CHECK(WaitUntil([] { return GetFocus() == nullptr; }));
    other.Activate(owner);
    // The window manager activates the owner, and the focus has to be passed on to the dialog.
    CHECK(WaitUntil([&] { return GetFocus() == dialog; }));

    ShowWindow(owner, SW_MINIMIZE);
    REQUIRE(WaitUntil([&] { return other.HasState(owner, "_NET_WM_STATE_HIDDEN"); }));
    other.Activate(owner);
    CHECK(WaitUntil([&] { return GetFocus() == dialog; }));

    screen.Key("Alt+F4");
    CHECK(WaitUntil([&] { return !dialog; }));
    CHECK(IsWindow(owner));
}

TEST_CASE("what another process draws in a pop-up is blended while the UI thread is busy")
{
    auto& screen = TheDesktop();
    TestWindow owner({100, 100, 500, 400}, Blue);
    owner.Show();
    TestWindow hover({150, 150, 350, 350}, 0x01000000, WS_POPUP, WS_EX_LAYERED, owner);
    TestWindow veil({100, 100, 500, 400}, 0x80808080, WS_POPUP, WS_EX_LAYERED, owner);
    ShowWindow(hover, SW_SHOWNOACTIVATE);
    ShowWindow(veil, SW_SHOWNOACTIVATE);
    // Half-strength white over blue: red and green become 0x80, while blue stays at 0xFF. The
    // hover window below the veil adds next to nothing.
    REQUIRE(Shows({200, 200}, 0x8080FF));

    desktop::OtherProgram other;
    other.OpenChild(hover, {20, 20, 120, 120}, 0xFF0000);
    // The child starts at 150 + 20 = 170 and so covers 200, 200. Red under the same veil gives
    // 0xFF8080; plain red would mean that it was drawn above the veil.
    const auto is_veiled_red = [&] { return IsNear(screen.ColorAt(200, 200), 0xFF8080); };
    // Sleeps instead of using WaitUntil, so that this thread handles no messages between the
    // looks. 1000 rounds of 20 ms leave at least 20 seconds.
    for (int i = 0; i < 1000 && !is_veiled_red(); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    CHECK(is_veiled_red());
}

TEST_CASE("what the desktop's compositor has missed of a window is seen once a dialog has come or gone")
{
    auto& screen = TheDesktop();
    desktop::OtherProgram other;
    TestWindow owner({100, 100, 500, 400}, Blue);
    owner.Show();
    TestWindow dialog({150, 150, 250, 250}, White, WS_POPUP, 0, owner);
    // This point is in the owner but far from the dialog, which ends at 250, 250. Its colour can
    // come back only if more than the dialog's own area is brought up to date.
    REQUIRE(Shows({450, 350}, Blue));
    for (const int command : {SW_SHOW, SW_HIDE}) {
        CAPTURE(command);
        desktop::RunFor(1000); // until the last change has been drawn for good
        REQUIRE(WaitUntil([&] {
            other.PaintOver(owner, {300, 200, 400, 300}, 0xFF0000);
            return IsNear(screen.ColorAt(450, 350), 0xFF0000);
        }));
        ShowWindow(dialog, command);
        CHECK(Shows({450, 350}, Blue));
    }
}

TEST_CASE("the window manager keeps a window's limits, and its own maximising and full screen are followed")
{
    TheDesktop();
    desktop::OtherProgram other;
    TestWindow window({100, 100, 600, 500}, Blue);
    window.handler = [&](UINT message, WPARAM, LPARAM lParam, LRESULT&) {
        if (message == WM_GETMINMAXINFO)
            reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = {400, 300};
        return false;
    };
    window.Show();
    REQUIRE(Shows({590, 490}, Blue));
    other.Resize(window, {150, 100});
    // The request for 150 by 100 is raised to the least size the handler gives.
    CHECK(HasSize(window, {400, 300}));
    desktop::RunFor(300); // a step of its own

    other.SetMaximized(window, true);
    CHECK(WaitUntil([&] { return window.Last(WM_SIZE).wParam == SIZE_MAXIMIZED; }));
    other.SetFullScreen(window, true);
    CHECK(WaitUntil([&] { return window.Got(WM_DESKTOPSTATECHANGED); }));
    CHECK(IsFullScreen(window));
    SetFullScreen(window, false);
    // Leaving full screen leads back to the maximised state that came before it, not to the normal
    // size.
    CHECK(IsZoomed(window));
    ShowWindow(window, SW_RESTORE);
    CHECK(HasSize(window, {400, 300}));
    // At 400 by 300 the window ends at 500, 400: the first point has to be free of it and the
    // second still inside.
    CHECK(WaitUntil([&] { return TheDesktop().ColorAt(590, 490) != 0xFF && TheDesktop().ColorAt(490, 390) == 0xFF; }));
    CHECK_FALSE(other.HasState(window, "_NET_WM_STATE_MAXIMIZED_VERT"));
}

TEST_CASE("in full screen a window is as large as the screen, whoever wants that and whatever its limits are")
{
    desktop::OtherProgram other;
    TestWindow window({100, 100, 400, 300}, Blue);
    window.handler = [&](UINT message, WPARAM, LPARAM lParam, LRESULT&) {
        if (message == WM_GETMINMAXINFO)
            reinterpret_cast<MINMAXINFO*>(lParam)->ptMaxTrackSize = {500, 400};
        return false;
    };
    window.Show();
    // Its right and bottom edges serve as width and height below, which holds for a monitor that
    // starts at 0, 0.
    const RECT screen = MonitorFromWindow(window).area;
    for (const bool by_manager : {false, true})
        for (const bool full_screen : {true, false}) {
            CAPTURE(by_manager);
            CAPTURE(full_screen);
            desktop::RunFor(300); // a step of its own
            by_manager ? other.SetFullScreen(window, full_screen) : SetFullScreen(window, full_screen);
            // The limit of 500 by 400 must not hold in full screen, and afterwards the window is
            // back at its first 300 by 200.
            CHECK(HasSize(window, full_screen ? SIZE{screen.right, screen.bottom} : SIZE{300, 200}));
        }
}

TEST_CASE("a window that stays on top hides no other program while it is in full screen")
{
    desktop::OtherProgram other;
    TestWindow window({100, 100, 600, 500}, Blue);
    window.Show();
    SetWindowPos(window, HWND_TOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    const auto is_above = [&] { return other.HasState(window, "_NET_WM_STATE_ABOVE"); };
    REQUIRE(WaitUntil(is_above));
    for (const bool by_manager : {false, true})
        for (const bool full_screen : {true, false}) {
            CAPTURE(by_manager);
            CAPTURE(full_screen);
            by_manager ? other.SetFullScreen(window, full_screen) : SetFullScreen(window, full_screen);
            CHECK(WaitUntil([&] { return is_above() != full_screen; }));
            desktop::RunFor(500);
            // A second look, in case the state is set back after the first.
            CHECK(is_above() != full_screen);
            CHECK(IsFullScreen(window) == full_screen);
            // Our own style keeps the wish to stay on top, from which the state can be set again
            // after full screen.
            CHECK((GetWindowExtendedStyle(window) & WS_EX_TOPMOST));
        }
}

TEST_CASE("a window keeps the focus until a busy window manager has come to it")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 300, 300});
    // Held before the window is shown, so the request to show it stays unanswered.
    screen.HoldManager();
    window.Show();
    desktop::RunFor(1500);
    CHECK_FALSE(IsWindowOnScreen(window));
    screen.LetManagerGo();
    CHECK(WaitUntil([&] { return IsWindowOnScreen(window); }));
    CHECK(WaitUntil([&] {
        screen.Key("a");
        return window.Got(WM_KEYDOWN);
    }));
    // Covers the whole wait: the focus may not be lost and regained in between.
    CHECK_FALSE(window.Got(WM_KILLFOCUS));
}

TEST_CASE("a window that comes back before a busy window manager has minimised it stays")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 300, 300});
    window.Show();
    REQUIRE(WaitUntil([&] { return IsWindowOnScreen(window) && GetFocus() == window; }));
    desktop::RunFor(300); // until the window manager has nothing left to do
    screen.HoldManager();
    ShowWindow(window, SW_MINIMIZE);
    desktop::RunFor(300);
    ShowWindow(window, SW_RESTORE);
    desktop::RunFor(50);
    // The window manager now finds the minimising and the restoring one after the other.
    screen.LetManagerGo();
    // Long enough for a late minimising to take effect, which a look straight away would miss.
    desktop::RunFor(700);
    CHECK(WaitUntil([&] { return IsWindowOnScreen(window) && GetFocus() == window; }));
}

TEST_CASE("a window that is hidden before a busy window manager has its new limits comes back in its new size")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 300, 200}, Blue);
    SIZE least{200, 100};
    SIZE most{300, 200};
    window.handler = [&](UINT message, WPARAM, LPARAM lParam, LRESULT&) {
        if (message == WM_GETMINMAXINFO) {
            reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = {least.cx, least.cy};
            reinterpret_cast<MINMAXINFO*>(lParam)->ptMaxTrackSize = {most.cx, most.cy};
        }
        return false;
    };
    window.Show();
    REQUIRE(Shows({290, 190}, Blue));
    desktop::RunFor(300); // until the window manager has nothing left to do
    screen.HoldManager();
    // The handler reads both by reference, so they have to change before the window is moved. 700
    // by 500 is beyond the old limit of 300 by 200.
    least = {400, 300};
    most = {1000, 700};
    MoveWindow(window, 100, 100, 700, 500, true);
    ShowWindow(window, SW_HIDE);
    desktop::RunFor(50);
    screen.LetManagerGo();
    desktop::RunFor(300);

    window.Show();
    // The window should end at 800, 600. Under the old limits it would end at 400, 300 and leave
    // this point bare.
    CHECK(Shows({790, 590}, Blue));
    desktop::RunFor(700);
    CHECK(HasSize(window, {700, 500}));
    CHECK(screen.ColorAt(790, 590) == 0xFF);
}
