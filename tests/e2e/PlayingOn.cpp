/*
 * Checks that a film which reaches its end goes on with episode 2. A first client plays only to
 * leave a row in the history, and its block ends before the row is moved close to the end; the
 * second client then starts from there.
 */
#include <doctest/doctest.h>

#include <soci/soci.h>

#include "tests/e2e/Films.h"
#include "tests/e2e/Watched.h"
#include "utility/String.h"

using e2e::LastWatched;

TEST_CASE("After the end of an episode the next one plays")
{
    e2e::Viewer viewer;
    std::string album;
    {
        e2e::Client client;
        album = e2e::ClickFirstPoster(viewer).id;
        REQUIRE(e2e::WaitUntil([&] { return LastWatched().contentId == album; }, 60000));
    }
    // The viewer had come to the last seconds.
    soci::session("sqlite3", utility::string::ws2s(e2e::DatabaseFile()))
        << "UPDATE play_history SET POSITION = DURATION - 14";
    e2e::Client client;
    REQUIRE(e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer)));
    CHECK(e2e::WaitForPicture(viewer, e2e::FilmOf(viewer, album, 2)));
    CHECK(e2e::WaitUntil([] { return LastWatched().episodeNo == 2; }, 60000));
}
