/*
 * Feeds the client oversized texts and broken or stalled pictures in the answer for its first
 * page, and checks that the window still reacts. ShowOnce prepares that answer, so it has to run
 * before the client starts or refreshes. The second case puts a good picture in the row after the
 * bad ones and takes its colour on the screen as the sign that loading went on.
 */
#include <doctest/doctest.h>

#include <boost/json.hpp>

#include "ZQClient/data/http/PictureLoader.h"
#include "tests/e2e/Pages.h"
#include "tests/e2e/UpdateOffers.h"
#include "tests/support/BadPictures.h"
#include "utility/String.h"

namespace json = boost::json;

namespace {

// The first page will have a row for each of these lists of titles.
void ShowOnce(e2e::Viewer& viewer, std::initializer_list<json::array> rows)
{
    json::array sections;
    for (const json::array& albums : rows)
        sections.push_back(json::object{{"homeSectionType", "SINGLE_ALBUM"}, {"recommendContentVOList", albums}});
    // The rule is spent on a single request, so the next page that is asked for is an ordinary one
    // again.
    viewer.service.Spoil(
        json::serialize(json::object{{"path", "/home/pc/getHome"},
                                     {"times", 1},
                                     {"data", json::object{{"page", 1}, {"recommendItems", std::move(sections)}}}}));
}

} // namespace

TEST_CASE("Endless titles and rows do not freeze the window")
{
    json::array albums;
    // One title has 100,000 line breaks, the other piles 100,000 combining accents on a single
    // letter. Plain titles then fill the row up to 20,000 albums.
    for (const char* text : {"a\n", "\u0301"})
        albums.push_back(json::object{{"id", 1}, {"title", "x" + bad_pictures::Repeated(text, 100'000)}});
    while (albums.size() < 20'000)
        albums.push_back(json::object{{"id", 1}, {"title", "x"}});

    e2e::Viewer viewer;
    ShowOnce(viewer, {albums});
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    const auto is_spoilt = [&] { return viewer.reader.Find("title", 0).Text().starts_with("x"); };
    REQUIRE(e2e::WaitUntil(is_spoilt, 20000));
    // The click has an effect only if the window still handles input, and the second request for a
    // page proves it.
    REQUIRE(viewer.Click("navigator_105"));
    CHECK(viewer.service.WaitForRequest("/home/pc/getHome", 2));
}

TEST_CASE("A bad file in place of a poster harms nothing and holds up no other picture")
{
    constexpr int kBad = 6; // all that are loaded of a row; the good one is in the next
    e2e::Viewer viewer;
    const packages::Path files = packages::ServiceFolder() / "files";
    const std::string address = packages::ServiceAddress() + "/files/";
    std::vector<bad_pictures::File> cases = bad_pictures::All();
    cases.push_back({"slow.png", std::string(50'000, 'p')});
    viewer.service.Spoil(R"({"path": "/files/slow.png", "rate": 20})");
    cases.push_back({"silent.png", ""});
    viewer.service.Spoil(R"({"path": "/files/silent.png", "delay": 3600000})");

    // One client lives through all cases: the first case starts it, the later ones refresh its
    // page.
    std::optional<e2e::Client> client;
    std::uint32_t colour = 0x204060;
    for (const auto& [name, bytes] : cases) {
        CAPTURE(name);
        packages::WriteFile(files / name, bytes);
        json::array bad;
        // The number behind the question mark makes six different addresses of one file, so that
        // each poster is a picture of its own to the client.
        for (int i = 0; i < kBad; ++i)
            bad.push_back(json::object{{"id", 1}, {"imageUrl", address + name + "?" + std::to_string(i)}});
        // An earlier client has kept one of them.
        packages::WriteFile(utility::string::ws2s(PictureCachePath(address + name + "?0")), bytes);
        // Every case gets a new colour, so the good picture of the case before can't pass for this
        // one. The first is 0x204060 + 0x181008 = 0x385068, kept as 3690600.png.
        colour += 0x181008;
        const std::string good = std::to_string(colour) + ".png";
        desktop::Picture{191, 267, std::vector<std::uint32_t>(191 * 267, colour)}.Save(files / good);

        ShowOnce(viewer, {bad, {json::object{{"id", 1}, {"imageUrl", address + good}}}});
        if (client)
            REQUIRE(viewer.Click("main_refresh_btn"));
        else
            client.emplace();
        std::chrono::steady_clock::duration longest_silence{};
        const auto shows_good = [&] {
            // Times each reading of the window, since a window that is busy answers late; the
            // longest one counts.
            const auto asked = std::chrono::steady_clock::now();
            const std::vector<desktop::Element> posters = viewer.reader.Find("main_frame", 0).FindAll("poster");
            longest_silence = std::max(longest_silence, std::chrono::steady_clock::now() - asked);
            // Index 6 is the good poster, so fewer than seven means that the second row is not
            // there yet.
            if (posters.size() <= kBad)
                return false;
            const POINT middle = e2e::MiddleOf(posters[kBad]);
            return desktop::IsNear(viewer.screen.ColorAt(middle.x, middle.y), colour);
        };
        REQUIRE(e2e::WaitUntil(shows_good, 60000));
        CHECK(longest_silence < std::chrono::seconds(5)); // a busy machine's second
    }
}
