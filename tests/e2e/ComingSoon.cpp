/*
 * Opens the page of titles that are still to come and checks its cards, its reminder and its
 * trailer, and then what it says when it is empty or out of reach. The first test stays with one
 * card, whose controls are looked up again for each check because their text and place change.
 * Spoiled answers last until their count is used up or the service is started again, and both
 * tests use this to go from failure to success.
 */
#include <doctest/doctest.h>

#include "tests/e2e/Previews.h"
#include "tests/e2e/SignIn.h"

namespace {

constexpr const char* kList = "/cms/pc/reserve/more";

// The page, once it has its cards.
desktop::Element OpenPage(e2e::Viewer& viewer)
{
    // The steps depend on each other from left to right, and the first that fails gives an empty
    // element, which the caller's REQUIRE catches.
    if (!viewer.MainWindow() || !viewer.reader.Find("navigator_108", 20000) || !viewer.Click("navigator_108"))
        return {};
    return viewer.reader.Find("album_bk", 20000);
}

bool Shows(const desktop::Element& card, const char* control)
{
    return e2e::WaitUntil([&] { return card.FindAll(control).front().Has("showing"); }, 10000);
}

POINT MiddleOf(const desktop::Element& card, const char* control)
{
    const RECT place = card.FindAll(control).front().Place();
    return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
}

int CountIn(std::string text)
{
    // The commas between thousands go first, as stoi stops at the first character that is no
    // digit: "1,234 subscribed" would give 1, but gives 1234 this way.
    std::erase(text, ',');
    return std::stoi(text);
}

} // namespace

TEST_CASE("A title that comes soon takes a reminder, and shows its trailer after a failure too")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    e2e::Client client;
    REQUIRE(viewer.service.WaitForRequest("/auth/pc/userInfo", 1, 30000));
    desktop::Element card = OpenPage(viewer);
    REQUIRE(card);
    CHECK(card.FindAll("up_time").front().Text().starts_with("20"));
    const std::string waiting = card.FindAll("sub_count").front().Text();
    CHECK(waiting.ends_with(" subscribed"));

    viewer.screen.Click(MiddleOf(card, "subscribe"));
    CHECK(Shows(card, "un_subscribe"));
    CHECK(CountIn(card.FindAll("sub_count").front().Text()) == CountIn(waiting) + 1);
    // The card itself does not tell which title it is, so the id is taken from the last reminder
    // request the service has seen.
    const std::string asked =
        boost::json::serialize(e2e::Ask(viewer, "requests?path=/user/behavior/pc/reserve*").as_array().back());
    // Finds the first digit after "contentId" and cuts up to the next character that is no digit,
    // so 1001 is read whether it stands in quotes or not.
    const std::size_t id = asked.find_first_of("0123456789", asked.find("contentId"));
    const e2e::Film film = e2e::FilmOf(viewer, asked.substr(id, asked.find_first_not_of("0123456789", id) - id), 1);

    // Three tries fail; the fourth is the viewer's.
    viewer.service.Spoil(R"({"path": "/films/*", "status": 404})");
    viewer.screen.MoveMouse(MiddleOf(card, "poster"));
    REQUIRE(viewer.reader.Find("retry", 40000));
    const int tries = viewer.service.CountRequests("/films/*");
    CHECK(tries >= 3);
    viewer.service.Stop();
    // Starting the service anew ends the 404 answers, which were set without a limit.
    viewer.service.Start(); // on a good day
    REQUIRE(viewer.Click("retry"));
    const std::optional<RECT> picture = e2e::WaitForPreview(viewer, film);
    REQUIRE(picture);

    // It stays on its card while the page scrolls, and out of the page's title.
    viewer.screen.Wheel({picture->left + 100, picture->top + 40}, -1);
    // After the scroll the preview must lie higher than before, end where its poster ends, begin
    // no higher than the lower edge of the page's title, and still show the right film. All four
    // must hold in the same try, since the page may still be moving.
    CHECK(e2e::WaitUntil([&] {
        const RECT cover = viewer.reader.Find("click_check_bk", 0).Place();
        return cover.bottom < picture->bottom && cover.bottom == card.FindAll("poster").front().Place().bottom &&
               cover.top >= viewer.reader.Find("page_title", 0).Place().bottom && e2e::HasRibbon(viewer, cover, film);
    }));

    REQUIRE(viewer.Click("click_check_bk"));
    CHECK(e2e::WaitUntil([&] { return !viewer.reader.FindNow("click_check_bk"); }));
    CHECK(viewer.reader.Find("close_player_btn", 20000));
}

TEST_CASE("The page of what comes soon says when it has nothing, or cannot be loaded")
{
    e2e::Viewer viewer;
    // Empty for one request only, so the page can fill once the service is back.
    viewer.service.Spoil(R"({"path": "/cms/pc/reserve/more", "data": [], "times": 1})");
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    REQUIRE(viewer.reader.Find("navigator_108", 20000));
    REQUIRE(viewer.Click("navigator_108"));
    REQUIRE(viewer.service.WaitForRequest(kList));
    CHECK(viewer.reader.Find("empty_text", 20000).Text() == "No titles here yet.");

    viewer.service.Stop();
    REQUIRE(viewer.Click("main_refresh_btn"));
    REQUIRE(viewer.reader.Find("net_refresh", 20000));
    CHECK(e2e::WaitUntil([&] { return !viewer.reader.Find("tip", 0); })); // of the loading toast

    viewer.service.Start();
    REQUIRE(viewer.Click("net_refresh"));
    CHECK(viewer.reader.Find("album_bk", 20000));
    // The message of the empty page may not stay beside the cards.
    CHECK_FALSE(viewer.reader.Find("empty_text", 0));
}
