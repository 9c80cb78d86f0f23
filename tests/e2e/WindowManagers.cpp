/*
 * Plays a film in the client and puts its player through a table of window operations, comparing
 * real screen pixels, window rectangles and the screen reader's view. Evening holds the shared
 * state and the checks; each step works on it and must bring the player back to its normal
 * rectangle, from which the next one starts. A second test follows the keyboard focus when the
 * client is started automatically. Window managers act in their own time, so nearly every check
 * polls through Soon.
 */
#include <doctest/doctest.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <string_view>
#include <thread>

#include "tests/desktop/OtherProgram.h"
#include "tests/e2e/Films.h"

// Runs once under each window manager that the build names in VEMO_DESKTOP.
namespace {

constexpr int kPatience = 40000;
constexpr int kPanel = 32;
// Plain colours that are compared exactly, so one pixel tells whose window lies on top.
constexpr std::uint32_t kPanelColour = 0x123456;
constexpr std::uint32_t kOtherColour = 0x654321;

bool Soon(const std::function<bool()>& condition)
{
    return e2e::WaitUntil(condition, kPatience);
}

// As text, two rectangles can be compared at once, and a failed check prints both.
std::string Text(const RECT& r)
{
    return std::to_string(r.left) + "," + std::to_string(r.top) + " to " + std::to_string(r.right) + "," +
           std::to_string(r.bottom);
}

POINT Middle(const RECT& r)
{
    return {(r.left + r.right) / 2, (r.top + r.bottom) / 2};
}

// The viewer comes first because members are made in this order and its constructor sets up the
// desktop. The player and its normal rectangle are filled in by the test once the film shows; the
// checks depend on them.
struct Evening {
    e2e::Viewer viewer;
    desktop::OtherProgram desk;
    e2e::Film film;
    HWND player = nullptr;
    RECT normal;

    RECT Place() const { return platform::GetWindowRect(player); }
    std::uint32_t ColourAt(POINT p) { return viewer.screen.Look({p.x, p.y, p.x + 1, p.y + 1}).At(0, 0); }
    bool HasBright(const RECT& part)
    {
        // Looks at the green byte alone: 0x123456 gives 0x34 and is dark, while white gives 0xFF.
        // One bright pixel is enough to say that something is drawn there.
        return std::ranges::any_of(viewer.screen.Look(part).pixels,
                                   [](std::uint32_t pixel) { return (pixel >> 8 & 0xFF) > 0x90; });
    }

    // Samples three pixels inside the left edge at half height, away from the side bar, and allows
    // some difference from the film's colour.
    bool ShowsFilm() { return desktop::IsNear(ColourAt({Place().left + 3, Middle(Place()).y}), film.colour, 60); }
    bool ShowsSidebar()
    {
        const RECT list = viewer.reader.Find("selector_episode_list", 0).Place();
        // With the player's right edge at 1920 the list must begin right of 1590 and end by 1920.
        return list.left > Place().right - 330 && list.right <= Place().right && HasBright(list);
    }
    // The mouse wakes the controls. None when this one is not drawn inside the player.
    std::optional<POINT> Control(const char* name)
    {
        // The pointer shifts by a pixel from call to call, between 60 and 79 pixels from the left
        // edge, so that polling causes real mouse movement instead of repeating one position.
        static int step = 0;
        const RECT place = Place();
        viewer.screen.MoveMouse({place.left + 60 + ++step % 20, Middle(place).y});
        for (const desktop::Element& window : viewer.reader.Windows()) {
            for (const desktop::Element& control : window.FindAll(name)) {
                const RECT at = control.Place();
                // Being reported as showing is not enough: the control must lie wholly inside the
                // player and have bright pixels on the screen.
                if (control.Has("showing") && at.left >= place.left && at.right <= place.right && at.top >= place.top &&
                    at.bottom <= place.bottom && HasBright(at))
                    return Middle(at);
            }
        }
        return std::nullopt;
    }
    void Click(const char* name)
    {
        INFO(std::string(name));
        std::optional<POINT> place;
        // Keeps the position from the successful poll, so the click goes to where the control was
        // last seen.
        REQUIRE(Soon([&] { return (place = Control(name)).has_value(); }));
        viewer.screen.Click(*place);
    }

    void RequireAt(const RECT& place) const
    {
        // The result is dropped on purpose: the REQUIRE after it fails with both rectangles in its
        // message.
        Soon([&] { return Text(Place()) == Text(place); });
        REQUIRE(Text(Place()) == Text(place));
    }
    // Film, controls and side bar lie together in this rectangle.
    void CheckWholeAt(const RECT& place)
    {
        RequireAt(place);
        CHECK(Soon([&] { return ShowsFilm() && ShowsSidebar(); }));
        CHECK(Soon([&] {
            const auto button = Control("full_screen_ctrl");
            // The button sits left of a side bar 320 wide. For a player from (0, 32) to (1920,
            // 1080) its middle must have x between 1540 and 1660 and y below 1020.
            return button && button->y > place.bottom - 60 && std::abs(place.right - 320 - button->x) < 60;
        }));
    }
    void CheckFullScreen()
    {
        RequireAt({0, 0, 1920, 1080});
        // The point (960, 4) lies within the height of the top panel, so the panel's colour there
        // means that it still covers the player.
        CHECK(Soon([&] { return ShowsFilm() && ColourAt({960, 4}) != kPanelColour; }));
        CHECK(Soon([&] {
            const auto button = Control("full_screen_ctrl");
            // Without the side bar the button moves into the corner, unlike in CheckWholeAt.
            return button && button->y > 1020 && button->x > 1860;
        }));
    }

    // A window of another program that has the keys, over the middle of the player.
    HWND OpenOther()
    {
        const POINT middle = Middle(Place());
        const HWND other = desk.Open({middle.x - 100, middle.y - 100, middle.x + 100, middle.y + 100}, kOtherColour);
        // Activation is asked for anew at each poll, since one request may come too early or be
        // turned down by the window manager.
        REQUIRE(Soon([&] {
            desk.Activate(other);
            return desk.ActiveWindow() == other;
        }));
        return other;
    }
    bool Shows(HWND other) { return ColourAt(Middle(platform::GetWindowRect(other))) == kOtherColour; }
    // Hands the keys back to the player, so that later key presses such as Escape reach it.
    void Close(HWND other)
    {
        desk.Close(other);
        REQUIRE(Soon([&] {
            desk.Activate(player);
            return desk.ActiveWindow() == player;
        }));
    }
    void CheckOtherComesFirst()
    {
        const HWND other = OpenOther();
        CHECK(Soon([&] { return Shows(other); }));
        Close(other);
    }
};

// One row of the table below. The loop in the test calls take, then checks the normal rectangle
// itself, so a step need not do so after its last action.
struct Step {
    const char* name;
    bool needs_stacking; // a tiling window manager has no such thing
    void (*take)(Evening& evening);
};

// Each leaves the player as it found it.
const Step kSteps[] = {
    {"maximise and restore", true,
     [](Evening& e) {
         e.Click("max_player_btn");
         e.CheckWholeAt({0, kPanel, 1920, 1080});
         CHECK(e.desk.HasState(e.player, "_NET_WM_STATE_MAXIMIZED_VERT"));
         e.Click("full_screen_ctrl");
         e.CheckFullScreen();
         e.viewer.screen.Key("Escape");
         // Leaving full screen must lead back to the maximised state, not to the normal rectangle.
         e.CheckWholeAt({0, kPanel, 1920, 1080});
         e.Click("restore_player_btn");
         CHECK(Soon([&] { return !e.desk.HasState(e.player, "_NET_WM_STATE_MAXIMIZED_VERT"); }));
     }},
    {"full screen by a double click, and back by Esc", false,
     [](Evening& e) {
         e.viewer.screen.DoubleClick({e.normal.left + 200, Middle(e.normal).y});
         e.CheckFullScreen();
         e.viewer.screen.Key("Escape");
     }},
    {"full screen by the window manager, and back", false,
     [](Evening& e) {
         e.desk.SetFullScreen(e.player, true);
         e.CheckFullScreen();
         e.desk.SetFullScreen(e.player, false);
     }},
    {"another program in front, also of full screen", true,
     [](Evening& e) {
         e.CheckOtherComesFirst();
         e.Click("full_screen_ctrl");
         e.CheckFullScreen();
         e.CheckOtherComesFirst();
         e.Click("full_screen_ctrl");
     }},
    {"the pin", true,
     [](Evening& e) {
         e.Click("player_topmost_open_btn");
         REQUIRE(Soon([&] { return e.desk.HasState(e.player, "_NET_WM_STATE_ABOVE"); }));
         const HWND other = e.OpenOther();
         // The other window is active and lies over the player's middle, yet the pinned player
         // must stay in front.
         e.CheckWholeAt(e.normal);
         CHECK_FALSE(e.Shows(other));
         e.Click("player_topmost_close_btn");
         // With the pin gone, activating the same window must bring it to the front.
         CHECK(Soon([&] {
             e.desk.Activate(other);
             return e.Shows(other);
         }));
         e.Close(other);
     }},
    {"the small window", false,
     [](Evening& e) {
         e.Click("player_small_wnd_btn");
         CHECK(Soon([&] { return !e.viewer.reader.Find("selector_episode_list", 0); }));
         CHECK(Soon([&] { return e.Control("small_window_close") && e.ShowsFilm(); }));
         e.Click("small_window_restore");
     }},
    {"the small window comes again where it was, though the window manager has enlarged it", true,
     [](Evening& e) {
         e.Click("player_small_wnd_btn");
         REQUIRE(Soon([&] { return e.Control("small_window_close").has_value(); }));
         e.desk.Move(e.player, {1200, 700});
         REQUIRE(Soon([&] { return e.Place().left == 1200 && e.Place().top == 700; }));
         // Remembered after the move, as this is the place to which both Escape and the next small
         // window must return.
         const RECT small = e.Place();
         std::this_thread::sleep_for(std::chrono::milliseconds(500)); // no hand is quicker
         e.desk.SetFullScreen(e.player, true);
         e.RequireAt({0, 0, 1920, 1080});
         REQUIRE(Soon([&] { return e.Control("full_screen_ctrl").has_value(); }));
         e.viewer.screen.Key("Escape");
         e.RequireAt(small);
         e.Click("small_window_restore");
         e.CheckWholeAt(e.normal);
         e.Click("player_small_wnd_btn");
         e.RequireAt(small);
         e.Click("small_window_restore");
     }},
    {"a move by the window manager, and drags by title and edge", true,
     [](Evening& e) {
         const RECT from = e.normal;
         e.desk.Move(e.player, {from.left + 70, from.top + 40});
         e.CheckWholeAt({from.left + 70, from.top + 40, from.right + 70, from.bottom + 40});
         // As a hand does it: between press and release there are the mouse's own moves and nothing else.
         const POINT title{from.left + 700, from.top + 60};
         // The window now starts 70 further right and 40 lower, so this point is 630 from its left
         // and 20 below its top. Dragging by (-70, -40) undoes the move exactly.
         e.viewer.screen.Drag(title, {title.x - 70, title.y - 40});
         e.CheckWholeAt(from);
         const POINT edge{from.left + 1, Middle(from).y};
         e.viewer.screen.Drag(edge, {edge.x - 50, edge.y});
         // Only the left edge may move: the player grows by 50 while its other three edges stay.
         // The last drag takes the 50 back.
         e.CheckWholeAt({from.left - 50, from.top, from.right, from.bottom});
         e.viewer.screen.Drag({edge.x - 50, edge.y}, edge);
     }},
    {"a seek into what has not been played", false,
     [](Evening& e) {
         // Wakes the controls first, so that the seek bar is there to be measured.
         REQUIRE(Soon([&] { return e.Control("full_screen_ctrl").has_value(); }));
         const RECT bar = e.viewer.reader.Find("seek_bar").Place();
         e.viewer.screen.Click({bar.left + (bar.right - bar.left) * 3 / 4, Middle(bar).y});
         // The click lies at three quarters and the check asks for more than seven tenths: in a
         // film of 100 seconds it aims at 75 and passes above 70.
         CHECK(Soon([&] { return e2e::ClockOf(e.viewer) > e.film.seconds * 7 / 10; }));
     }},
};

} // namespace

TEST_CASE("The player stays whole under this window manager")
{
    const char* manager = std::getenv("VEMO_DESKTOP");
    const bool tiles = manager && std::string_view(manager) == "i3";
    Evening e;
    // The panel stands before the client starts, so the player is placed with it already there.
    e.desk.OpenTopPanel(kPanel, kPanelColour);
    e2e::Client client;
    e.film = e2e::ClickFirstPoster(e.viewer);
    REQUIRE(e2e::WaitForPicture(e.viewer, e.film, 90000));
    e.player = platform::FindWindow(L"ZQClientPlayerUI", L"");
    REQUIRE(Soon([&] { return e.ShowsSidebar(); }));
    // Measured once the side bar is there; every step is held to this rectangle.
    e.normal = e.Place();
    e.CheckWholeAt(e.normal);

    for (const Step& step : kSteps) {
        if (tiles && step.needs_stacking)
            continue;
        INFO(std::string(step.name));
        step.take(e);
        e.CheckWholeAt(e.normal);
        const std::vector<HWND> known = e.desk.ManagedWindows();
        // Leaves out windows that end within the panel's height. Two must remain, so a step can
        // neither lose a window nor leave an extra one behind.
        CHECK(std::ranges::count_if(known,
                                    [](HWND window) { return platform::GetWindowRect(window).bottom > kPanel; }) == 2);
    }
}

TEST_CASE("A client that the desktop starts leaves the keys to whoever types, and has them once the viewer wants it")
{
    e2e::Viewer viewer;
    // So that the splash shows, too.
    viewer.service.Spoil(R"({"path": "/home/pc/navigationBar", "delay": 1500, "times": 1})");
    desktop::OtherProgram desk;
    const HWND other = desk.Open({0, 0, 150, 80}, kOtherColour);
    const auto go_to_other = [&] { return desk.Activate(other), desk.ActiveWindow() == other; };
    viewer.screen.MoveMouse({75, 60}); // some window managers give the keys to what lies under it
    REQUIRE(Soon(go_to_other));

    e2e::Client client({"--mode=autorun"});
    HWND main = nullptr;
    int typed = 0;
    const auto type = [&] { viewer.screen.Key("a"), ++typed; };
    // Types one key per poll until the main window shows, so the whole start is covered.
    REQUIRE(Soon([&] { return type(), main = viewer.MainWindow(0); }));
    // The condition is never true: this simply goes on typing for five seconds after the window
    // has come.
    e2e::WaitUntil([&] { return type(), false; }, 5000);
    // Equal counts mean that no key went astray while the client was starting.
    CHECK(desk.CountKeys(other) == typed);
    CHECK(desk.ActiveWindow() == other);

    REQUIRE(viewer.Click("main_search_edit"));
    CHECK(Soon([&] { return desk.ActiveWindow() == main; }));
    viewer.screen.Type(L"abc");
    CHECK(Soon([&] { return viewer.reader.Find("main_search_edit").Text() == "abc"; }));

    REQUIRE(Soon(go_to_other));
    // Started without the autorun argument while the first client runs; the first one's window
    // must then get the keys.
    e2e::Client second;
    CHECK(Soon([&] { return desk.ActiveWindow() == main; }));
}
