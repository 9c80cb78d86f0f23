/*
 * Follows the side bar of the player while its content changes. The next episode has to leave its
 * texts on the screen, which is judged by pixels; another album has to replace them, which is
 * judged by the elements and their texts. For the second, the service first refuses the details of
 * the new album, so that the empty bar can be looked at, and delivers them after a retry.
 */
#include <doctest/doctest.h>

#include <algorithm>

#include "tests/e2e/Films.h"

TEST_CASE("The next episode leaves the side bar where it is")
{
    e2e::Viewer viewer;
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    REQUIRE(e2e::WaitForPicture(viewer, film));
    // Beside the picture, below the buttons that the player itself has there.
    const RECT player = platform::GetWindowRect(platform::FindWindow(L"ZQClientPlayerUI", L""));
    // For a player from 0 to 1200 across and 0 to 700 down this is 900 to 1200 and 60 to 700.
    const RECT sidebar{player.right - 300, player.top + 60, player.right, player.bottom};
    const auto shows_texts = [&] {
        const std::vector<std::uint32_t> pixels = viewer.screen.Look(sidebar).pixels;
        // One pixel close to white is enough to count as text.
        return std::ranges::any_of(pixels, [](std::uint32_t pixel) { return desktop::IsNear(pixel, 0xFFFFFF, 60); });
    };
    REQUIRE(e2e::WaitUntil(shows_texts, 60000));
    REQUIRE(e2e::ClickInPlayer(viewer, "skip_ctrl"));
    REQUIRE(e2e::WaitForPicture(viewer, e2e::FilmOf(viewer, film.id, 2)));
    CHECK(e2e::WaitUntil(shows_texts, 60000));
}

TEST_CASE("A second album in the open player shows its own side bar")
{
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer)));
    // Closes the introduction again after reading its title, so that it can be called once for
    // each album.
    const auto read_introduction = [&] {
        REQUIRE(viewer.reader.Find("selector_top_short_desc_btn", 20000).Press());
        const auto titles = viewer.reader.Find("short_desc_parent", 20000).FindAll("short_desc_title");
        REQUIRE(titles.size() == 1);
        const std::string title = titles[0].Text();
        REQUIRE(viewer.reader.Find("player_short_desc_close").Press());
        return title;
    };
    const std::string first = read_introduction();

    // While the details of the other one are on their way, nothing is left of the first.
    viewer.service.Spoil(R"({"path": "/cms/pc/movieDrama/get", "code": "B0001"})");
    desktop::Element other = viewer.reader.Find("selector_recommendation", 20000).FindAll("title").at(0);
    // Read before the press, while the list still belongs to the first album; the introduction at
    // the end must bear this title.
    const std::string second = other.Text();
    REQUIRE(second != first);
    REQUIRE(other.Press());
    REQUIRE(viewer.reader.Find("retry", 60000));
    CHECK(viewer.reader.Find("invalid_reason").Text().starts_with("This episode can't be played"));
    CHECK(viewer.reader.FindNow("selector_episode_list").Children().empty());
    CHECK(viewer.reader.FindNow("selector_side_bar_box").FindShowing().empty()); // no headings without anything below
    CHECK(viewer.reader.FindNow("short_desc_title").Text().empty());

    viewer.service.Stop();
    viewer.service.Start(); // its bad day is over
    REQUIRE(viewer.Click("retry"));
    REQUIRE(viewer.service.WaitForRequest(e2e::kAddresses, 1, 60000));
    CHECK(read_introduction() == second);
}
