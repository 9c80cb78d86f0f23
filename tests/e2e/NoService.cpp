/*
 * Starts the client on a damaged configuration, or beside a service that is absent or hangs, and
 * reads what its main window says about it. In both tests the Viewer comes first, then the damage,
 * and the Client last, since it has to meet the damage when it starts. The first test ends with
 * the message; the second goes on to the recovery, with the same client running throughout.
 */
#include <doctest/doctest.h>

#include <boost/json.hpp>

#include "tests/support/Packages.h"

using namespace packages;

TEST_CASE("A service.json that is missing or does not fit is named in the window")
{
    e2e::Viewer viewer;
    const Path file = Path(std::getenv("XDG_CONFIG_HOME")) / "vemo/service.json";
    boost::json::object service = boost::json::parse(ReadFile(file)).as_object();
    // The path stays the expected text only where the file is removed; the other subcases put
    // their own text here. doctest runs the test anew for each subcase, so no damage adds to
    // another.
    std::string fault = file;
    SUBCASE("no file")
    {
        remove(file);
    }
    SUBCASE("a member is missing")
    {
        fault = "configuration_host";
        service.erase(fault);
        WriteFile(file, boost::json::serialize(service));
    }
    SUBCASE("an address in place of a host")
    {
        fault = "configuration_host";
        service[fault] = "https://" + boost::json::value_to<std::string>(service[fault]);
        WriteFile(file, boost::json::serialize(service));
    }
    SUBCASE("the key of something else")
    {
        fault = "domain_list_key";
        service[fault] = service["request_key"];
        WriteFile(file, boost::json::serialize(service));
    }
    SUBCASE("the key of another service, which only the service can tell")
    {
        fault = "The service answers, but refuses this client.";
        service["request_key"] = service["domain_list_key"];
        WriteFile(file, boost::json::serialize(service));
    }
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    const auto names_fault = [&] {
        // Find gets no time of its own, as WaitUntil repeats the whole question until the text
        // fits.
        return viewer.reader.Find("empty_box_tip", 0).Text().find(fault) != std::string::npos;
    };
    CHECK(e2e::WaitUntil(names_fault, 20000));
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
    e2e::Client client; // shows its first picture for ten seconds while it waits
    REQUIRE(viewer.MainWindow(60000));
    CHECK(viewer.reader.Find("empty_box_tip", 20000).Text().starts_with("The service does not answer"));
    for (const char* way_back : {"default_navigator_1", "all_category_opt"}) {
        CHECK(viewer.Click("main_download_btn")); // what lies on this computer
        // "join" has to show first, or its absence after the way back would prove nothing.
        CHECK(viewer.reader.Find("join"));
        CHECK(viewer.Click(way_back));
        CHECK(e2e::WaitUntil([&] { return !viewer.reader.Find("join", 0); }));
    }
    CHECK(viewer.Click("main_search_edit"));
    CHECK(e2e::WaitUntil([&] { return viewer.reader.Find("main_search_edit").Has("focused"); }));
    viewer.screen.Type(L"moss");
    CHECK(e2e::WaitUntil([&] { return viewer.reader.Find("main_search_edit").Text() == "moss"; }));
    // This also ends the hanging service, so that both subcases go on from a fresh start.
    viewer.service.Stop();
    viewer.service.Start();
    CHECK(viewer.reader.Find("poster", 30000));
    CHECK(viewer.reader.Find("main_search_edit").Text() == "moss"); // nobody has left a page
    CHECK(e2e::WaitUntil([&] { return !viewer.reader.Find("empty_box_tip", 0); }));
}
