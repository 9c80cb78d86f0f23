/*
 * Checks the pages that list titles: categories, rankings, search, and what the viewer follows.
 * The service is told to hold, delay or spoil answers, and the page is then judged by three
 * things: the titles it shows, the requests it has made, and where its elements stand. Most steps
 * depend on order, so a case waits for a request or an element before it acts again. Lists are
 * compared by their first titles, and scrolling by the top of the list.
 */
#include <doctest/doctest.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "tests/e2e/AccountSteps.h"
#include "tests/e2e/Pages.h"
#include "tests/e2e/Searching.h"
#include "tests/e2e/SignIn.h"

using e2e::kLong;

namespace {

constexpr char kTitles[] = "/cms/pc/search/screen/list";
constexpr char kRecommendations[] = "/cms/pc/movieDrama/bingeWatchingLikeList";

// The first few.
std::vector<std::string> Titles(const e2e::Viewer& viewer)
{
    // Six at most, so that a list stays equal to itself after further pages have been added. A
    // shorter list is not padded, and an empty one means that no titles are there yet.
    std::vector<std::string> titles = TextsIn(viewer, "album_content", "title");
    titles.resize(std::min<std::size_t>(titles.size(), 6));
    return titles;
}

// Looks at the last request for the path alone, so an earlier one that fits does not count.
bool Asks(e2e::Viewer& viewer, const std::string& path, const std::string& part)
{
    return LastRequest(viewer, path).find(part) != std::string::npos;
}

void Open(e2e::Viewer& viewer, const std::string& option)
{
    // Waits for the window, then the bar, then the option, because they appear one after another
    // and a click needs the last.
    REQUIRE(viewer.MainWindow(60000));
    REQUIRE(viewer.reader.Find("navigator_101", kLong));
    REQUIRE(viewer.reader.Find(option, kLong));
    REQUIRE(viewer.Click(option));
}

// True when there was a grey shape, and the page's ground around it.
bool ShowedShape(const desktop::Picture& picture, const RECT& place)
{
    constexpr int kBeside = 5;
    const int x = (place.left + place.right) / 2;
    const int y = (place.top + place.bottom) / 2;
    // Compares one pixel on each side of an edge. For a left edge at 100, right is -5: the pixel
    // at 105 must be the shape's grey and the one at 95 the ground, each within a tolerance of 2.
    const auto changes = [&](POINT edge, int right, int down) {
        return desktop::IsNear(picture.At(edge.x - right, edge.y - down), 0x1C1E20, 2) &&
               desktop::IsNear(picture.At(edge.x + right, edge.y + down), 0x141516, 2);
    };
    return changes({place.left, y}, -kBeside, 0) && changes({place.right, y}, kBeside, 0) &&
           changes({x, place.top}, 0, -kBeside) && changes({x, place.bottom}, 0, kBeside);
}

// The viewer follows seven of them.
void FollowSeries(e2e::Viewer& viewer, bool held = false)
{
    boost::json::array followed;
    // Ids 1039 to 1045. The last of them is the one that the recommendations are checked for
    // further down.
    for (int id = 1039; id < 1046; ++id)
        followed.push_back({{"contentId", std::to_string(id)}, {"category", 1}, {"contentTitle", "Followed"}});
    viewer.service.Spoil(boost::json::serialize(boost::json::value{
        {"path", "/user/behavior/pc/history/getBingeWatching"}, {"data", followed}, {"held", held}}));
}

} // namespace

TEST_CASE("The grey shapes of a page stand where its titles will stand")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    // Held answers stay away until they are released, which leaves the grey shapes up for as long
    // as the test needs.
    FollowSeries(viewer, true);
    for (const std::string path : {"/home/pc/getHomeRank", kTitles, "/cms/pc/reserve/more", e2e::kSearch})
        viewer.service.Spoil(R"({"path": ")" + path + R"(", "held": true})");
    e2e::Client client;
    const auto show_titles = [&] { viewer.service.Control("release", "{}"); };
    // Releases at each try, because the client may ask only after the first release. The entry
    // appears in the bar once the followed series have come.
    REQUIRE(e2e::WaitUntil([&] { return show_titles(), bool(viewer.reader.Find("navigator_99999999", 500)); }, 60000));
    std::this_thread::sleep_for(std::chrono::milliseconds(700)); // no click counts while the bar makes room for it

    // A page without an option is the search, which is opened by typing.
    struct {
        const char* option;
        const char* card;
    } const pages[] = {{"navigator_107", "poster"},
                       {"all_category_opt", "poster"},
                       {"navigator_108", "album_bk"},
                       {"navigator_99999999", "poster"},
                       {nullptr, "poster"}};
    for (const auto& page : pages) {
        const std::string name = page.option ? page.option : "search";
        CAPTURE(name);
        if (page.option)
            Open(viewer, page.option);
        else
            e2e::Search(viewer, L"night");
        const desktop::Element shapes = viewer.reader.Find("card_shapes", kLong);
        REQUIRE(shapes);
        RECT view{};
        desktop::Picture picture;
        // The place is read again at each try, together with a new picture, so that both belong to
        // the same layout.
        CHECK(e2e::WaitUntil([&] {
            view = shapes.Place(); // the filters above them may come a moment later
            picture = viewer.screen.Look();
            return desktop::IsNear(picture.At(view.left + 40, view.top + 60), 0x1C1E20, 2);
        }));
        std::this_thread::sleep_for(std::chrono::milliseconds(400)); // the page before may have been as grey there
        picture = viewer.screen.Look();
        // Checked after the picture was taken and before the release, so the picture cannot
        // already contain titles.
        REQUIRE(shapes.Has("showing"));
        show_titles();
        REQUIRE(e2e::WaitUntil([&] { return !shapes.Has("showing"); }, kLong));

        int cards = 0;
        // The cards on the page now are compared with the picture from before. Those within 10
        // pixels of the view's lower edge, or beyond it, are left out, since the check needs
        // ground below the card.
        for (const desktop::Element& card : shapes.Window().FindAll(page.card))
            if (const RECT place = card.Place(); card.Has("showing") && place.bottom + 10 < view.bottom) {
                CAPTURE(place.left);
                CAPTURE(place.top);
                CHECK(ShowedShape(picture, place));
                ++cards;
            }
        // Without this the loop would also pass if it had found no card to compare.
        CHECK(cards > 0);
    }
}

TEST_CASE("Of two filters only the later one shows its titles, and paging goes on from them")
{
    e2e::Viewer viewer;
    e2e::Client client;
    Open(viewer, "all_category_opt");
    std::vector<std::string> all;
    REQUIRE(e2e::WaitUntil([&] { return !(all = Titles(viewer)).empty(); }, kLong));

    // The answer for Japan comes when the viewer waits for that for all countries.
    viewer.service.Spoil(R"({"path": "/cms/pc/search/screen/list", "times": 2, "delay": 3000})");
    // The place is noted before the first click, so the second click can follow without a search
    // for the element.
    const desktop::Element everywhere = viewer.reader.Find("area_");
    const POINT second = e2e::MiddleOf(everywhere);
    REQUIRE(viewer.Click("area_japan"));
    // The request for Japan has to be out before the second click. If it leaves at 0 s and the
    // other at 0.5 s, the answers come at 3 s and 3.5 s, and the outdated one is first.
    REQUIRE(e2e::WaitUntil([&] { return Asks(viewer, kTitles, R"("area":"japan")"); }, kLong));
    viewer.screen.Click(second);
    REQUIRE(e2e::WaitUntil([&] { return everywhere.Has("checked"); }, kLong));
    std::vector<std::string> shown;
    // Takes the first titles that appear. Had those for Japan been let in, they would be caught
    // here and differ from the list seen at the start.
    REQUIRE(e2e::WaitUntil([&] { return !(shown = Titles(viewer)).empty(); }, kLong));
    CHECK(shown == all);

    const POINT cards{second.x + 300, second.y + 500};
    // The three choices so far, all, Japan and all again, account for three requests. A fourth
    // comes from scrolling.
    CHECK(e2e::WaitUntil([&] { return viewer.screen.Wheel(cards, -3), viewer.service.CountRequests(kTitles) > 3; },
                         kLong));
    CHECK(Asks(viewer, kTitles, R"("area":"")"));
    // Either value will do, as the wheel may have fetched a further page before the count was
    // read.
    CHECK((Asks(viewer, kTitles, R"("sort":"40")") || Asks(viewer, kTitles, R"("sort":"80")")));

    // The filters have scrolled away, and come back over the list.
    REQUIRE(viewer.Click("unfold_filter"));
    REQUIRE(viewer.reader.Find("filter_container_activity", kLong));
    REQUIRE(viewer.Click("area_japan"));
    CHECK(e2e::WaitUntil([&] { return Asks(viewer, kTitles, R"("area":"japan")"); }, kLong));

    // That more did not come is no news once the viewer has chosen others.
    REQUIRE(viewer.Click("area_"));
    // The full list has to be back before the service is spoiled, or the failure would hit the
    // list itself and not its next page.
    REQUIRE(e2e::WaitUntil([&] { return Titles(viewer) == all; }, kLong));
    viewer.service.Spoil(R"({"path": "/cms/pc/search/screen/list", "code": "A0404"})");
    REQUIRE(
        e2e::WaitUntil([&] { return viewer.screen.Wheel(cards, -3), bool(viewer.reader.Find("label2", 0)); }, kLong));
    // The new choice fails as well, but now as a whole page. The small notice about further titles
    // must be gone by then.
    REQUIRE(viewer.Click("unfold_filter"));
    REQUIRE(viewer.Click("area_japan"));
    REQUIRE(viewer.reader.Find("net_refresh", kLong));
    CHECK_FALSE(viewer.reader.Find("label2", 0));
}

TEST_CASE("The rankings say that the service is absent, come when it is back, and keep their tab")
{
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(viewer.MainWindow(60000));
    REQUIRE(viewer.reader.Find("poster", kLong));
    // Stopped after the first posters have come, so the client has started well and the rankings
    // are the first to miss the service.
    viewer.service.Stop();
    Open(viewer, "navigator_107");
    REQUIRE(viewer.reader.Find("net_refresh", kLong));

    viewer.service.Start();
    REQUIRE(viewer.Click("net_refresh"));
    std::vector<std::string> all;
    REQUIRE(e2e::WaitUntil([&] { return (all = Titles(viewer)).size() > 5; }, kLong));

    REQUIRE(viewer.Click("ranking_4"));
    std::vector<std::string> anime;
    // A different first title shows that the new tab's list has replaced the old one. The size
    // alone would not, as both lists are long enough.
    REQUIRE(e2e::WaitUntil([&] { return (anime = Titles(viewer)).size() > 5 && anime[0] != all[0]; }, kLong));
    const int asked = viewer.service.CountRequests("/home/pc/getHomeRank");
    REQUIRE(viewer.Click("main_refresh_btn"));
    // The count from before the click is the base, so the requests made while the tab was opened
    // do not satisfy the wait.
    REQUIRE(viewer.service.WaitForRequest("/home/pc/getHomeRank", asked + 2, kLong));
    CHECK(e2e::WaitUntil([&] { return Titles(viewer) == anime; }, kLong));
}

TEST_CASE("A page is up to date once its titles have come, and blames no network when the service has a fault")
{
    e2e::Viewer viewer;
    e2e::Client client;
    // The beginning of a JSON object, left open. The fault code and the closing brace are added
    // once the page has its titles. The subcases run one at a time, each from the top with a new
    // viewer and client.
    std::string titles = R"({"path": "/cms/pc/search/screen/list", )";
    SUBCASE("categories")
    {
        Open(viewer, "all_category_opt");
    }
    SUBCASE("a later ranking")
    {
        Open(viewer, "navigator_107");
        REQUIRE(viewer.reader.Find("ranking_4", kLong));
        REQUIRE(viewer.Click("ranking_4"));
        // The fault is bound to ranking 4, so other rankings are still answered properly.
        titles = R"({"path": "/home/pc/getHomeRank", "query": "rankingId=4", )";
    }
    std::vector<std::string> shown;
    REQUIRE(e2e::WaitUntil([&] { return (shown = Titles(viewer)).size() > 5; }, kLong));

    viewer.service.Spoil(titles + R"("code": "B0001"})");
    REQUIRE(viewer.Click("main_refresh_btn"));
    bool is_up_to_date = false;
    const auto says_failure = [&] {
        // Gathers over all polls, because a toast may come and go before the failure is shown.
        // Looking once at the end could overlook it.
        is_up_to_date |= viewer.reader.Find("toast_tip", 0).Text().find("up to date") != std::string::npos;
        return viewer.reader.Find("label1", 0).Text().starts_with("That did not work");
    };
    CHECK(e2e::WaitUntil(says_failure, kLong));
    CHECK_FALSE(is_up_to_date);
    CHECK(e2e::Goes(viewer, "tip")); // the loading toast
    // A failed refresh must leave the old titles in place.
    CHECK(Titles(viewer) == shown);

    // With the fault removed the same button has to succeed, which shows that the toast was absent
    // for the right reason.
    viewer.service.Clear("weather");
    REQUIRE(viewer.Click("main_refresh_btn"));
    CHECK(e2e::Says(viewer, "toast_tip", "up to date"));
    CHECK(Titles(viewer) == shown);
}

TEST_CASE("Pages that load again by themselves stay where the viewer has scrolled to")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    // While this fails the client does not learn who is signed in. Clearing the fault later makes
    // the pages load again with no click.
    viewer.service.Spoil(R"({"path": "/auth/pc/userInfo", "code": "B0001"})"); // who it is turns out late
    viewer.service.Control("wishes", R"({"page": 25})");
    e2e::Client client;
    // Becomes negative as the list is scrolled up out of its frame.
    const auto top = [&] { return viewer.reader.Find("album_content", 0).Place().top; };
    const auto scroll = [&](int steps) {
        const RECT window = platform::GetWindowRect(viewer.MainWindow());
        viewer.screen.Wheel({(window.left + window.right) / 2, window.bottom - 200}, steps);
    };
    Open(viewer, "all_category_opt");
    // Turns the wheel until the list has moved by more than 2400 pixels, so a reload that brings
    // back just the first page could not keep the place.
    REQUIRE(e2e::WaitUntil([&] { return scroll(-40), top() < -2400; }, kLong)); // more than one page of them
    const int titles = top();
    Open(viewer, "navigator_107");
    REQUIRE(viewer.Click("ranking_4"));
    CHECK(e2e::WaitUntil([&] { return scroll(-9), top() < 0; }, kLong));
    const int ranking = top();

    const int asked = viewer.service.CountRequests("/home/pc/getHomeRank");
    // No button is clicked from here to the next check: the requests that follow are the client's
    // own.
    viewer.service.Clear("weather");
    REQUIRE(viewer.service.WaitForRequest("/home/pc/getHomeRank", asked + 2, 60000));
    // Watches for two whole seconds and expects no change. A single look could come before the
    // page jumps.
    CHECK_FALSE(e2e::WaitUntil([&] { return top() != ranking; }, 2000));
    const int lists = viewer.service.CountRequests(kTitles);
    Open(viewer, "all_category_opt");
    // Several requests are awaited, because the place can hold only if the pages scrolled through
    // are loaded again too.
    REQUIRE(viewer.service.WaitForRequest(kTitles, lists + 3, kLong));
    CHECK_FALSE(e2e::WaitUntil([&] { return top() != titles; }, 2000));
}

TEST_CASE("Recommendations for what the viewer follows are asked for again when they did not come")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    FollowSeries(viewer);
    viewer.service.Spoil(
        R"({"path": "/cms/pc/movieDrama/bingeWatchingLikeList", "times": 1, "delay": 5200, "part": 0})");
    e2e::Client client;
    REQUIRE(e2e::OpenFollowing(viewer));
    const desktop::Element title = viewer.reader.Find("row_title", kLong);
    REQUIRE(title);
    REQUIRE(viewer.reader.Find("label2", kLong)); // "Try again"

    const POINT page = e2e::MiddleOf(title);
    // Scrolls on until a request names 1045, the last series followed. The recommendations are
    // thus asked for to the end of the page, even though the first answer failed.
    CHECK(e2e::WaitUntil([&] { return viewer.screen.Wheel(page, -5), Asks(viewer, kRecommendations, "1045"); }, kLong));
    CHECK(e2e::WaitUntil([&] { return title.Parent().Parent().Parent().Parent().Children().size() == 8; }, kLong));
    CHECK(e2e::WaitUntil([&] { return !viewer.reader.Find("label2", 0); }));

    // The page goes with the viewer, and is no way back.
    e2e::Search(viewer, L"lantern");
    REQUIRE(viewer.reader.Find("return", kLong));
    e2e::SignOut(viewer);
    e2e::Use(viewer, "close");
    // The click on the way back has to wait until the closed window is gone.
    REQUIRE(e2e::Goes(viewer, "close"));
    REQUIRE(viewer.Click("return"));
    // The page of followed series belongs to the viewer who has signed out, so the way back must
    // end at the first page.
    CHECK(e2e::WaitUntil([&] { return viewer.reader.Find("navigator_101", 0).Has("checked"); }, kLong));
}

TEST_CASE("Once the viewer has signed in the navigation bar hears them, however quickly they click")
{
    e2e::Viewer viewer;
    FollowSeries(viewer); // the bar makes room for it
    e2e::Client client;
    e2e::WaitForFirstPage(viewer);
    // The place is taken before the sign-in, and the mouse then stays there, whatever the bar does
    // in the meantime.
    const POINT entry = e2e::MiddleOf(viewer.reader.Find("navigator_106"));
    e2e::Use(viewer, "main_login_btn");
    REQUIRE(viewer.ScanQrCode());
    viewer.screen.MoveMouse(entry);
    CHECK(e2e::WaitUntil(
        [&] {
            // Sixteen clicks 250 ms apart make about four seconds in which the bar gets no rest.
            // It is looked at after each such round; once the first entry is no longer checked, a
            // click has been heard.
            for (int clicks = 0; clicks < 16; ++clicks) {
                viewer.screen.PressAgain();
                viewer.screen.Release();
                std::this_thread::sleep_for(std::chrono::milliseconds(250));
            }
            return !viewer.reader.Find("navigator_101", 0).Has("checked");
        },
        kLong));
}
