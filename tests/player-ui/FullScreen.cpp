/*
 * Takes one playing film from its window into full screen and back, and judges by window
 * rectangles and by pixels on the screen where the controls and the side bar are. The steps build
 * on one another: the side bar is called up anew before each way of sending it off, and full
 * screen must outlast them all. Windows move and paint with a delay, so most checks wait for their
 * condition.
 */
#include <doctest/doctest.h>

#include "tests/cards/CardPage.h"
#include "tests/player-window/Theatre.h"

namespace {

bool Same(const RECT& a, const RECT& b)
{
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}

// More than its ground is seen.
bool IsSeen(desktop::Desktop& screen, HWND sidebar)
{
    // Looks at the screen itself, since a window may count as visible before it has painted. Of
    // 10,000 pixels more than 500 must differ from the ground colour.
    const desktop::Picture picture = screen.Look(platform::GetWindowRect(sidebar));
    const auto drawn =
        std::ranges::count_if(picture.pixels, [](auto pixel) { return !desktop::IsNear(pixel, 0x1C1E20); });
    return drawn > static_cast<std::ptrdiff_t>(picture.pixels.size() / 20);
}

} // namespace

TEST_CASE("In full screen the controls lie over all of the film, the side bar when it is asked for")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop& screen, StandIn&) {
        const channel::ChannelPageStruct data = CardPage::AskForPage();
        const channel::AlbumStruct& album = data.recommendItems.at(1).recommendContentVOList.at(2);
        player.Play(std::to_string(album.id), album.category, "full screen", {}, 0);
        REQUIRE(Theatre::Plays(player));
        const HWND sidebar = player.GetSidebarHWND();
        const auto covers_film = [&] {
            return Same(platform::GetWindowRect(player.GetCoverHWND()),
                        platform::GetWindowRect(player.GetAnchorHWND()));
        };
        CHECK(desktop::WaitUntil([&] { return covers_film() && IsSeen(screen, sidebar); }));

        // Tab must lead from the player's window into the side bar; forty stops are the limit, so
        // a missing way fails the check below instead of hanging.
        for (int stops = 0; stops < 40 && platform::GetFocus() != sidebar; ++stops) {
            screen.Key("Tab");
            desktop::RunFor(50);
        }
        CHECK(platform::GetFocus() == sidebar);

        player.EnterFullScreen();
        CHECK(desktop::WaitUntil([&] {
            return covers_film() && Same(platform::GetWindowRect(player.GetCoverHWND()), {0, 0, 1600, 900});
        }));
        CHECK(!platform::IsWindowVisible(sidebar));
        player.ShowSidebar(true);
        CHECK(desktop::WaitUntil([&] { return IsSeen(screen, sidebar); }));
        screen.Click({500, 450}); // on the film, beside it
        CHECK(desktop::WaitUntil([&] { return !platform::IsWindowVisible(sidebar); }));
        player.ShowSidebar(true);
        CHECK(desktop::WaitUntil([&] { return IsSeen(screen, sidebar); }));
        // Escape takes away the side bar first and leaves full screen alone, as the check after
        // next makes sure.
        screen.Key("Escape");
        CHECK(desktop::WaitUntil([&] { return !platform::IsWindowVisible(sidebar); }));
        CHECK(player.IsFullScreen());
        player.ShowSidebar(true);
        CHECK(desktop::WaitUntil([&] { return IsSeen(screen, sidebar); }));

        player.ExitFullScreen();
        // A right edge below 1600 shows that the side bar is back inside the smaller window.
        CHECK(desktop::WaitUntil(
            [&] { return covers_film() && platform::GetWindowRect(sidebar).right < 1600 && IsSeen(screen, sidebar); }));
        player.ClosePlayer();
        desktop::RunFor(500);
    });
}
