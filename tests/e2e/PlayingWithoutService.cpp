#include <doctest/doctest.h>

#include <thread>

#include "tests/e2e/Films.h"

TEST_CASE("A film goes on by itself after twenty seconds without the service")
{
    e2e::Viewer viewer;
    viewer.service.Spoil(R"({"path": "/films/*", "rate": 400000})"); // or the engine would have all of it at once
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    REQUIRE(e2e::WaitForPicture(viewer, film));
    // The client gives up a film that barely began much sooner.
    REQUIRE(e2e::WaitUntil([&] { return e2e::ClockOf(viewer) > 0; }, 60000));

    viewer.service.Stop();
    // To a place that the engine does not have yet.
    REQUIRE(e2e::WaitUntil(
        [&] {
            viewer.screen.Key("Right");
            return static_cast<bool>(viewer.reader.Find("loading_box", 1500));
        },
        60000));
    std::this_thread::sleep_for(std::chrono::seconds(20));
    const int stood_at = e2e::ClockOf(viewer);
    viewer.service.Start();
    CHECK(e2e::WaitUntil([&] { return e2e::ClockOf(viewer) > stood_at + 2; }, 90000));
    CHECK(e2e::WaitForPicture(viewer, film));
}
