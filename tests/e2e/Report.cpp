/*
 * Runs the program that reports a crash and checks how long its window stays. With a dump named in
 * the environment it stays until a newer report or a click ends it; beside a running client it
 * ends by itself.
 */
#include <doctest/doctest.h>

#include <cstdlib>

#include "tests/e2e/Viewer.h"
#include "utility/System.h"

TEST_CASE("After a crash a window says where the dump lies, until the viewer closes it")
{
    e2e::Viewer viewer;
    setenv(utility::system::kDumpVariable, "/dumps/today.DMP", 1);

    e2e::Program report("Tindrel", {});
    const desktop::Element place = viewer.reader.Find("place", 10000);
    CHECK(place.Text().find("/dumps/today.DMP") != std::string::npos);

    // The second report makes the first one end, so the click below can only meet the newer
    // window.
    e2e::Program newer("Tindrel", {});
    CHECK(report.WaitForEnd() == 0);
    REQUIRE(viewer.Click("close"));
    CHECK(newer.WaitForEnd() == 0);
}

TEST_CASE("A crash that the client survives is kept from the viewer")
{
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    e2e::Program report("Tindrel", {});
    CHECK(report.WaitForEnd(30000) == 0);
    CHECK(client.IsRunning());
}
