#include <doctest/doctest.h>

#include <filesystem>

#include "tests/e2e/Viewer.h"

TEST_CASE("Without service.json the client says what is missing and where it looked")
{
    e2e::Viewer viewer;
    const std::filesystem::path file = std::filesystem::path(std::getenv("XDG_CONFIG_HOME")) / "vemo/service.json";
    REQUIRE(std::filesystem::remove(file));
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    const auto names_file = [&] {
        return viewer.reader.Find("empty_box_tip", 0).Text().find(file) != std::string::npos;
    };
    CHECK(e2e::WaitUntil(names_file, 20000));
}

TEST_CASE("A service that does not answer is named, and the client goes on by itself when it is back")
{
    e2e::Viewer viewer;
    SUBCASE("absent")
    {
        viewer.service.Stop();
    }
    SUBCASE("hanging")
    {
        viewer.service.Spoil(R"({"path": "/*", "delay": 60000})");
    }
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    CHECK(viewer.reader.Find("empty_box_tip", 20000).Text().starts_with("The service does not answer"));
    viewer.service.Stop();
    viewer.service.Start();
    CHECK(viewer.reader.Find("poster", 30000));
    CHECK(e2e::WaitUntil([&] { return !viewer.reader.Find("empty_box_tip", 0); }));
}
