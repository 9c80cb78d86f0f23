/*
 * Plays the first film and checks two things that outlast a single click: the stored position and
 * the keyboard focus. The position is read through LastWatched, apart from the window, so it can
 * be compared across two runs of the client.
 */
#include <doctest/doctest.h>

#include "tests/e2e/Films.h"
#include "tests/e2e/Watched.h"

using e2e::LastWatched;

TEST_CASE("A click on a poster plays the film, and a killed client goes on where it stopped")
{
    e2e::Viewer viewer;
    int seen = 0;
    {
        e2e::Client client;
        const e2e::Film film = e2e::ClickFirstPoster(viewer);
        REQUIRE(e2e::WaitForPicture(viewer, film));
        REQUIRE(e2e::WaitUntil([&] { return (seen = LastWatched().progress) >= 6; }, 60000));
        // A killed client can't save anything on its way out, so the position must have been
        // stored while the film ran.
        client.Kill();
    }
    e2e::Client client;
    REQUIRE(e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer)));
    CHECK(e2e::WaitUntil([&] { return LastWatched().progress > seen; }, 60000));
}

TEST_CASE("A button of the player that changes its window by key leaves the focus to the one that changes it back")
{
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer)));
    for (const auto& [button, other] :
         {std::pair{"max_player_btn", "restore_player_btn"}, {"player_topmost_open_btn", "player_topmost_close_btn"}}) {
        REQUIRE(viewer.reader.Find(button).TakeFocus());
        // Focus is set once per pair. The first Return must pass it to the other button, and the
        // second must bring it back.
        for (const std::string next : {other, button}) {
            CAPTURE(next);
            viewer.screen.Key("Return");
            CHECK(e2e::WaitUntil([&] { return viewer.reader.Find(next, 0).Has("focused"); }, 10000));
        }
    }
}
