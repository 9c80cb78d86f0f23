/*
 * Taps twice in quick succession on controls that vanish at the first tap, and checks that the
 * second tap does nothing to what lies beneath. It goes from the settings over the posters to the
 * player and its controls, then closes the player over the main window. On the picture itself the
 * two taps must count together and switch the full screen on and off.
 */
#include <doctest/doctest.h>

#include <thread>

#include "tests/desktop/TouchScreen.h"
#include "tests/e2e/Films.h"
#include "tests/e2e/Pages.h"

namespace {

constexpr int kPatience = 30000;

desktop::TouchScreen& Glass()
{
    // Made at the first call and then shared by every tap, which lets the test case choose the
    // moment by calling this early.
    static desktop::TouchScreen glass;
    return glass;
}

// As fast as in a double click, and not quite in the same place.
void TapTwice(POINT place)
{
    Glass().Tap(desktop::TouchScreen::Finger, place);
    std::this_thread::sleep_for(std::chrono::milliseconds(150));
    Glass().Tap(desktop::TouchScreen::Finger, {place.x + 9, place.y + 5});
}

} // namespace

TEST_CASE("A double tap is one tap and hits nothing that it has laid bare; on the film it is a double click")
{
    Glass(); // before the desktop
    e2e::Viewer viewer;
    e2e::Client client;
    const auto tap_twice = [&](const std::string& control) {
        const desktop::Element element = viewer.reader.Find(control, kPatience);
        REQUIRE(element);
        TapTwice(e2e::MiddleOf(element));
    };
    // An unwanted effect has no event to wait for, so it gets two seconds to appear before the
    // next check.
    const auto look_on = [] { std::this_thread::sleep_for(std::chrono::seconds(2)); };

    REQUIRE(viewer.reader.Find("poster", 90000));
    REQUIRE(viewer.Click("main_setting_btn"));
    REQUIRE(viewer.reader.Find("settings", kPatience));
    tap_twice("wnd_close");
    CHECK(e2e::WaitUntil([&] { return !viewer.reader.FindNow("settings"); }, kPatience));
    look_on();
    CHECK(viewer.service.CountRequests(e2e::kAddresses) == 0);

    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    REQUIRE(e2e::WaitForPicture(viewer, film));
    const HWND player = platform::FindWindow(L"ZQClientPlayerUI", L"");
    const auto fills_screen = [&] { return platform::GetWindowRect(player).bottom == 1080; };
    const RECT place = platform::GetWindowRect(player);
    const POINT picture{(place.left + place.right) / 2 - 200, (place.top + place.bottom) / 2};
    // The first pair of taps must fill the screen and the second must undo it; the check after the
    // pause catches a window that switches back late.
    for (const bool is_full : {true, false}) {
        TapTwice(picture);
        CHECK(e2e::WaitUntil([&] { return fills_screen() == is_full; }, kPatience));
        look_on();
        CHECK(fills_screen() == is_full);
    }

    viewer.screen.MoveMouse(picture);
    tap_twice("player_topmost_open_btn");
    look_on();
    viewer.screen.MoveMouse({picture.x + 20, picture.y});
    // The other button is there only after an odd number of switches; two would have brought back
    // the first.
    CHECK(viewer.reader.Find("player_topmost_close_btn", kPatience));
    tap_twice("close_player_btn");
    CHECK(e2e::WaitUntil([&] { return !platform::IsWindowVisible(player); }, kPatience));
    look_on();
    CHECK(client.IsRunning());
    CHECK(viewer.MainWindow());
}
