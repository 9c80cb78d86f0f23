#include "tests/e2e/Films.h"
#include "tests/e2e/SignIn.h"
#include "tests/e2e/UpdateOffers.h"

using namespace packages;

namespace {

constexpr char kNews[] = "/config/pc/home/popup";

void OfferNews(e2e::Viewer& viewer, std::uint64_t id, const std::string& link, int times_a_day = 1)
{
    const boost::json::object item{{"id", id},
                                   {"img", ServiceAddress() + "/pictures/lantern-tide/poster.en.jpg"},
                                   {"url", link},
                                   {"needLogin", 0},
                                   {"displayFrequency", times_a_day}};
    viewer.service.Control("wishes", serialize(boost::json::object{{"news", boost::json::array{item}}}));
}

bool WaitForNews(e2e::Viewer& viewer)
{
    return WaitForPopUp(viewer, "news");
}

// The file holds what is left for today and not what the service offers. An offer of 2 is stored
// as 2, and becomes 1 and then 0 as the news is shown.
bool WaitUntilLeftToday(int times)
{
    const std::string count = "\"displayFrequency\":" + std::to_string(times);
    return e2e::WaitUntil(
        [&] { return ReadFile(e2e::DataFolder() / "VemoNews.json").find(count) != std::string::npos; }, kPatience);
}

bool WaitUntilPlayed(e2e::Viewer& viewer, const std::string& album)
{
    const std::string asked = std::string("requests?path=") + e2e::kAddresses;
    return e2e::WaitUntil([&] { return viewer.service.Control(asked).find("contentId=" + album) != std::string::npos; },
                          kPatience);
}

} // namespace

TEST_CASE("After a start in the tray the update comes first and the news after it; the day's count outlives a start")
{
    e2e::Viewer viewer;
    e2e::Browser browser;
    Offer(viewer, 1);
    OfferNews(viewer, 7, "pimpim://jump/outer?url=https%3A%2F%2Fexample.org%2Fa", 2);
    {
        // This start shows no window. The news and the update are both fetched, but neither may
        // appear yet.
        e2e::Client client({"--mode=fsopen", "--file=/nothing.mkv"});
        REQUIRE(WaitUntilLeftToday(2));
        REQUIRE(viewer.service.WaitForRequest("/updates/vemo-update.run", 1, kPatience));
        CHECK_FALSE(viewer.reader.Find("update", 0));
        // A second start ends by itself with 0, and the client that is already running comes
        // forward.
        REQUIRE(e2e::Client().WaitForEnd(kPatience) == 0);

        REQUIRE(WaitForPrompt(viewer));
        // The news has to wait until the update is answered. Were both shown at once, this would
        // find it.
        CHECK_FALSE(viewer.reader.Find("news", 0));
        REQUIRE(viewer.Click("cancel_update"));
        REQUIRE(WaitForNews(viewer));
        REQUIRE(viewer.Click("image"));
        // The address in the link is percent-encoded and must reach the browser decoded.
        CHECK(e2e::WaitUntil([&] { return browser.Links() == "https://example.org/a\n"; }, kPatience));
        CHECK(WaitUntilLeftToday(1));
        CHECK(viewer.service.CountRequests(kNews) == 1);
    }
    viewer.service.Control("wishes", R"({"update": null})");
    // The same id as before, so the 1 left from the first start counts and not the 2 offered here.
    // After this showing it is 0.
    OfferNews(viewer, 7, "pimpim://jump/outer?url=/usr/bin/id", 2);
    e2e::Client client;
    REQUIRE(WaitForNews(viewer));
    REQUIRE(viewer.Click("image")); // no web page: the picture stays
    REQUIRE(viewer.Click("close_btn"));
    CHECK(WaitUntilLeftToday(0));
    // Still the one link from the first start: the file path was not handed to the browser.
    CHECK(browser.Links() == "https://example.org/a\n");
}

TEST_CASE("A news picture leads into its series, its film or the membership")
{
    // The third target has no album, which marks it as the one that opens the membership and not a
    // film.
    const std::pair<std::string, std::string> links[] = {
        {"Drama?id=", "1001"}, {"Movie?id=", "1002"}, {"vip_charge", ""}};
    for (const auto& [target, album] : links) {
        const std::string link = "pimpim://jump/inner/" + target + album;
        CAPTURE(link);
        // A new viewer for each link, so that the count starts again at 1 and ends at 0 each time.
        e2e::Viewer viewer;
        e2e::SignIn(viewer);
        OfferNews(viewer, 1, link);
        e2e::Client client;
        REQUIRE(WaitForNews(viewer));
        REQUIRE(viewer.Click("image"));
        if (album.empty())
            CHECK(viewer.reader.Find("membership_code_btn", kPatience));
        else
            CHECK(WaitUntilPlayed(viewer, album));
        CHECK(WaitUntilLeftToday(0));
    }
}
