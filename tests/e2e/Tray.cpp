/*
 * Checks what closing the window means with a tray, without one, and with one that comes late.
 * Viewer starts with a tray, which a test removes or replaces before or after the client starts.
 * With an icon to come back by, the client hides and stays; without one it has to end, or nobody
 * could reach it any more. The tests therefore tell a hidden window from an ended process, and
 * wait for the icon before they click it.
 */
#include <doctest/doctest.h>

#include <algorithm>

#include "tests/desktop/OtherProgram.h"
#include "tests/e2e/Films.h"

TEST_CASE("Without a tray the client ends with its last window")
{
    e2e::Viewer viewer;
    viewer.tray.reset();
    SUBCASE("the main window, where there is one that takes no icon of ours")
    {
        // A tray is there but gives the client no place, which must count as having none.
        viewer.tray.emplace(desktop::Tray::Mood::RefusesIcons);
        e2e::Client client;
        REQUIRE(viewer.MainWindow(60000));
        REQUIRE(viewer.Click("main_close_btn"));
        CHECK(client.WaitForEnd(30000) == 0);
    }
    SUBCASE("the player, which plays on when the main window is closed")
    {
        e2e::Client client;
        const HWND main = viewer.MainWindow(60000);
        const e2e::Film film = e2e::ClickFirstPoster(viewer);
        REQUIRE(e2e::WaitForPicture(viewer, film, 90000));
        REQUIRE(viewer.reader.Find("main_close_btn").Press());
        // The main window is gone first, so that the clock below shows the player keeping the
        // client alive by itself.
        REQUIRE(e2e::WaitUntil([&] { return !platform::IsWindowVisible(main); }, 20000));
        const int seen = e2e::ClockOf(viewer);
        CHECK(e2e::WaitUntil([&] { return e2e::ClockOf(viewer) > seen + 2; }, 30000));
        REQUIRE(viewer.reader.FindNow("close_player_btn").Press());
        CHECK(client.WaitForEnd(30000) == 0);
    }
}

TEST_CASE("A client that the desktop starts beside its panel waits for the tray when it is closed before that has come")
{
    e2e::Viewer viewer;
    viewer.tray.reset();
    e2e::Client client({"--mode=autorun"});
    REQUIRE(viewer.MainWindow(60000));
    REQUIRE(viewer.Click("main_close_btn"));
    REQUIRE(viewer.WaitUntilHidden(20000));
    // Hidden, without an icon and still running: the start mode lets it hope for a tray that is
    // yet to come.
    CHECK_FALSE(client.WaitForEnd(5000));
    SUBCASE("and is in it then")
    {
        viewer.tray.emplace();
        REQUIRE(e2e::WaitUntil([&] { return viewer.tray->HasIcon(); }, 20000));
        viewer.tray->Click();
        CHECK(viewer.MainWindow(20000));
    }
    SUBCASE("and ends when none comes")
    {
        // Waits far longer than the other ends here, because the client first gives the tray time
        // to come.
        CHECK(client.WaitForEnd(90000) == 0);
    }
}

TEST_CASE(
    "The tray's icon brings the window back as it was, and a tray that shows the menu by itself can quit the client")
{
    e2e::Viewer viewer;
    desktop::OtherProgram desk;
    e2e::Client client;
    const HWND main = viewer.MainWindow(60000);
    REQUIRE(main);
    const auto is_maximised = [&] { return desk.HasState(main, "_NET_WM_STATE_MAXIMIZED_VERT"); };
    // Used after closing and after minimising, since the icon has to undo both.
    const auto comes_back = [&] {
        viewer.tray->Click();
        return e2e::WaitUntil([&] { return platform::IsWindowVisible(main); }, 20000);
    };
    REQUIRE(viewer.Click("maxbtn"));
    REQUIRE(e2e::WaitUntil(is_maximised, 20000));
    REQUIRE(viewer.Click("main_close_btn"));
    REQUIRE(viewer.WaitUntilHidden(20000));
    // The icon may come a moment after the window has gone, and a click before that would have
    // nothing to meet.
    REQUIRE(e2e::WaitUntil([&] { return viewer.tray->HasIcon(); }, 20000));
    REQUIRE(comes_back());
    CHECK(e2e::WaitUntil(is_maximised, 20000));
    viewer.screen.Key("space"); // the button that closed it no longer has the keyboard
    CHECK_FALSE(e2e::WaitUntil([&] { return !platform::IsWindowVisible(main); }, 2000));

    REQUIRE(viewer.Click("restorebtn"));
    REQUIRE(e2e::WaitUntil([&] { return !is_maximised(); }, 20000));
    // The second round starts from a restored window, to show that the icon does not simply
    // maximise whatever it brings back.
    desk.Minimize(main);
    REQUIRE(e2e::WaitUntil([&] { return !platform::IsWindowVisible(main); }, 20000));
    REQUIRE(comes_back());
    CHECK_FALSE(e2e::WaitUntil(is_maximised, 1000));

    CHECK(viewer.tray->ReadMenu() == std::vector<std::string>{"Vemo", "Quit Vemo"});
    // Counts from 0, so 1 is the second entry, the one that quits.
    viewer.tray->Choose(1);
    CHECK(client.WaitForEnd(30000) == 0);
}

TEST_CASE("The menu of a tray in a top panel opens below it, and its Exit ends the client")
{
    e2e::Viewer viewer;
    desktop::OtherProgram desk;
    desk.OpenTopPanel(32, 0x123456);
    e2e::Client client;
    REQUIRE(viewer.MainWindow(60000));
    REQUIRE(viewer.Click("main_close_btn"));
    REQUIRE(viewer.WaitUntilHidden(20000));
    REQUIRE(e2e::WaitUntil([&] { return viewer.tray->HasIcon(); }, 20000));

    HWND menu = nullptr;
    // Looks the menu up anew on every call and leaves the handle in menu, which is why its place
    // can be read once this has been true.
    const auto is_up = [&] {
        return platform::IsWindowVisible(menu = platform::FindWindow(L"ZQClientTrayMenuUI", {}));
    };
    // Inside the panel, half way down its 32 pixels and 10 from the right edge of the screen.
    viewer.screen.MoveMouse({1910, 16});
    viewer.tray->RightClick();
    REQUIRE(e2e::WaitUntil(is_up, 20000));
    const RECT place = platform::GetWindowRect(menu);
    CHECK_FALSE(e2e::WaitUntil([&] { return !is_up(); }, 1500)); // the mouse rests on the icon
    // Into the middle of the menu, so that the mouse rests on it while the text is awaited.
    viewer.screen.MoveMouse({(place.left + place.right) / 2, (place.top + place.bottom) / 2});
    CHECK(place.top >= 32);
    CHECK(place.right <= 1920);
    // Almost white pixels are the writing; until they show, the menu is up but not yet drawn.
    const auto shows_text = [&] {
        return std::ranges::any_of(viewer.screen.Look(place).pixels,
                                   [](std::uint32_t pixel) { return desktop::IsNear(pixel, 0xFFFFFF, 60); });
    };
    REQUIRE(e2e::WaitUntil(shows_text, 20000));
    REQUIRE(viewer.Click("exit_app_btn"));
    CHECK(client.WaitForEnd(30000) == 0);
}
