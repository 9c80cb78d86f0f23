#include <doctest/doctest.h>

#include "tests/e2e/Films.h"
#include "tests/e2e/Watched.h"

using e2e::LastWatched;

TEST_CASE("A stream that breaks off or whose address has expired goes on by itself")
{
    e2e::Viewer viewer;
    // It breaks off once near its beginning, and never comes much faster than it is watched.
    viewer.service.Spoil(R"([{"path": "/films/*", "part": 0.004, "times": 1}, {"path": "/films/*", "rate": 100000}])");
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    REQUIRE(e2e::WaitForPicture(viewer, film));
    REQUIRE(e2e::WaitUntil([&] { return LastWatched().progress > 0; }, 60000));

    // Every stream ends, and every address given so far is worth nothing from now on.
    const int seen = LastWatched().progress;
    viewer.service.Stop();
    viewer.service.Start();
    viewer.service.Control("wishes", R"({"expired": "now"})");
    CHECK(viewer.service.WaitForRequest(e2e::kAddresses, 1, 60000));
    CHECK(e2e::WaitUntil([&] { return LastWatched().progress > seen + 15; }, 60000));
    CHECK(e2e::Shows(viewer, film.colour));
}

TEST_CASE("On a slow line a start that still gets data is left to go on")
{
    e2e::Viewer viewer;
    viewer.service.Spoil(R"({"path": "/films/*", "rate": 60000})");
    e2e::Client client;
    CHECK(e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer), 120000));
}
