/*
 * Plays a film until some progress is stored, kills the X server under the client, and checks that
 * it exits with code 0 and stores a later position.
 */
#include <doctest/doctest.h>

#include "ZQClient/data/local/LocalData.h"
#include "tests/e2e/Films.h"
#include "utility/FileSystem.h"

// The last file by its name: the desktop of this process is gone afterwards.
TEST_CASE("When the X server goes away the client ends in order and knows how far the film was watched")
{
    const auto watched = [] {
        const auto rows =
            CLocalData(utility::fs::FileSystem::get_appdata_dir() + L"zqclient.db").GetWatchHistory().GetAll();
        return rows.empty() ? 0 : rows.front().progress;
    };
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer)));
    REQUIRE(e2e::WaitUntil([&] { return watched() > 0; }, 60000));
    const int saved = watched();
    // The clock must pass the saved value first; otherwise the final comparison could fail
    // although the client saved properly at its end.
    REQUIRE(e2e::WaitUntil([&] { return e2e::ClockOf(viewer) > saved + 1; }, 60000));

    viewer.screen.KillServer();
    CHECK(client.WaitForEnd() == 0);
    CHECK(watched() > saved);
}
