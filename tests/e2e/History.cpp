/*
 * Checks that the watch history stays the same on this machine, at the service and on the viewer's
 * other devices. The cases watch in the player, let the service record something as if from
 * elsewhere, or write rows into the local database, and then compare what the pages show with what
 * play_history holds. An account is signed in before the client starts, so that the client finds
 * it there. The helpers poll the window and report failure as false, which lets a case stop at the
 * step that went wrong.
 */
#include <doctest/doctest.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <thread>

#include "tests/desktop/OtherProgram.h"
#include "tests/e2e/Films.h"
#include "tests/e2e/Pages.h"
#include "tests/e2e/SignIn.h"
#include "tests/e2e/StoredHistory.h"

namespace {

const std::string kHistory = "/user/behavior/pc/history/";
const std::string kDetail = "/cms/pc/movieDrama/get";
constexpr int kLong = 40000;

bool OpenHistory(e2e::Viewer& viewer)
{
    // The channel button is the sign that the main window is ready; the button that clears the
    // history shows that the page has opened.
    return viewer.reader.Find("navigator_101", kLong) && viewer.Click("main_history_btn") &&
           viewer.reader.Find("clear_history", kLong);
}

// The titles on the cards of the personal centre, with a comma behind each.
bool Shows(e2e::Viewer& viewer, const std::string& titles)
{
    // Kept outside the lambda so that the check below prints the last reading beside the expected
    // one when the time runs out. A lookup by argument also finds e2e::Shows, but that one takes a
    // colour, so a string chooses this function.
    std::string shown;
    const bool is_so = e2e::WaitUntil(
        [&] {
            shown.clear();
            for (const desktop::Element& window : viewer.reader.Windows())
                for (const desktop::Element& title : window.FindAll("title_text_1"))
                    shown += title.Has("showing") ? title.Text() + "," : "";
            return shown == titles;
        },
        kLong);
    CHECK(shown == titles);
    return is_so;
}

bool Confirm(e2e::Viewer& viewer)
{
    // Waits until the dialog has gone, since it would otherwise still be in the way of the next
    // click.
    return viewer.reader.Find("msg_box_btn_ok", kLong) && viewer.Click("msg_box_btn_ok") &&
           e2e::WaitUntil([&] { return !viewer.reader.Find("msg_box_btn_ok", 0); }, kLong);
}

// Deletes the first card by way of the button that appears while the mouse is over it. True means
// only that the question was confirmed: a deletion that the service refuses returns true as well,
// so callers check the rows or the toast afterwards.
bool DeleteFirst(e2e::Viewer& viewer)
{
    const RECT title = viewer.reader.Find("title_text_1").Place();
    int step = 0;
    const auto shows_button = [&] {
        // The mouse goes to and fro between two neighbouring points, 40 pixels above the title,
        // because a pointer that stays put sends no new movement.
        viewer.screen.MoveMouse({title.left + 20 + ++step % 2, title.top - 40});
        return static_cast<bool>(viewer.reader.Find("btn_del_history", 300));
    };
    return e2e::WaitUntil(shows_button, kLong) && viewer.Click("btn_del_history") && Confirm(viewer);
}

// And waits until the toast is gone.
bool Says(e2e::Viewer& viewer, const char* failure)
{
    // Waiting for the toast to go keeps a later call from reading this message again.
    return viewer.reader.Find("toast_tip", kLong).Text().starts_with(failure) &&
           e2e::WaitUntil([&] { return !viewer.reader.Find("toast_tip", 0); }, kLong);
}

int CountRows(const std::string& which = "1")
{
    // The argument is put into the statement as an SQL condition; the default "1" holds for every
    // row.
    return e2e::AskDatabase("SELECT COUNT(*) FROM play_history WHERE " + which);
}

bool WatchAWhile(e2e::Viewer& viewer, int until_second)
{
    // One attempt is a key press and up to half a second for the clock to follow. The skips can
    // carry the film past the wanted second, so callers read the real place afterwards.
    const auto is_there = [&] {
        viewer.screen.Key("Right");
        return e2e::WaitUntil([&] { return e2e::ClockOf(viewer) >= until_second; }, 500);
    };
    return e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer)) && e2e::WaitUntil(is_there, kLong);
}

bool OpenDropDown(e2e::Viewer& viewer)
{
    const RECT button = viewer.reader.Find("main_history_btn").Place();
    int step = 0;
    return e2e::WaitUntil(
        [&] {
            // The list opens under the mouse and not by a click, hence the small moves to and fro
            // until it is there.
            viewer.screen.MoveMouse({button.left + 10 + ++step % 2, button.top + 20});
            return static_cast<bool>(viewer.reader.Find("history_client", 2000));
        },
        kLong);
}

} // namespace

TEST_CASE("What was watched on one machine goes on at the same second on another")
{
    e2e::Viewer viewer;
    int stopped = 0;
    {
        e2e::SignIn(viewer);
        e2e::Client client;
        REQUIRE(WatchAWhile(viewer, 30));
        REQUIRE(viewer.reader.FindNow("close_player_btn").Press());
        // Adding 0 makes the database compare numbers: were the position kept as text, '9' would
        // count as more than '30'.
        REQUIRE(e2e::WaitUntil([] { return CountRows("STATE=1 AND POSITION+0>=30") == 1; }, kLong));
        stopped = e2e::AskDatabase("SELECT POSITION FROM play_history");
    }
    // Without its data folder this machine is like a new one. The client has ended with the block
    // above, and the sign-in has to be made again. The count of zero then proves that the place
    // can only come from the service.
    std::filesystem::remove_all(utility::fs::FileSystem::get_appdata_dir());
    e2e::SignIn(viewer);
    REQUIRE(CountRows() == 0);

    e2e::Client client;
    CHECK(viewer.reader.Find("mask_btn", kLong)); // offered unasked
    REQUIRE(OpenHistory(viewer));
    REQUIRE(viewer.reader.Find("title_text_1", kLong));
    CHECK(e2e::WaitUntil([&] { return CountRows("POSITION=" + std::to_string(stopped)) == 1; }, kLong));
    REQUIRE(viewer.Click("title_text_1"));
    int first = 0;
    // ClockOf gives 0 while there is no time to read, so the first value above 0 is where the film
    // began. Had it stopped at 34, anything from 33 to 39 would pass.
    REQUIRE(e2e::WaitUntil([&] { return (first = e2e::ClockOf(viewer)) > 0; }, kLong));
    CHECK(first >= stopped - 1);
    CHECK(first <= stopped + 5);
}

TEST_CASE("The first series that somebody watches is followed as soon as the player closes")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    e2e::Client client;
    REQUIRE(WatchAWhile(viewer, 10));
    viewer.screen.Key("space");
    REQUIRE(e2e::WaitUntil([] { return CountRows("STATE=1") == 1; }, kLong)); // the service knows of it
    REQUIRE(e2e::ClosePlayer(viewer));
    CHECK(e2e::OpenFollowing(viewer));
}

TEST_CASE("A title that was watched on elsewhere goes on there, though this machine has a place of its own")
{
    e2e::Viewer viewer;
    const auto watch_elsewhere = [&](const std::string& episode) {
        viewer.service.Control("watch", R"({"email": "tor@example.org", "id": 1001, "progress": 50, "episode": )" +
                                            episode + "}");
    };
    e2e::SignIn(viewer, "tor@example.org");
    watch_elsewhere("1");
    e2e::Client client;
    // The older place must be stored here before episode 3 is recorded. Otherwise the client could
    // fetch episode 3 at once, and there would be no place of its own to overrule.
    REQUIRE(e2e::WaitUntil([] { return CountRows("EPISODE_SORT=1") == 1; }, kLong));
    watch_elsewhere("3");
    REQUIRE(e2e::OpenFollowing(viewer));
    REQUIRE((viewer.reader.Find("row_title", kLong) && viewer.Click("desc")));
    // The colour tells that it is episode 3, and the clock that it began near second 50 instead of
    // at the start.
    REQUIRE(e2e::WaitForPicture(viewer, e2e::FilmOf(viewer, "1001", 3)));
    CHECK(e2e::ClockOf(viewer) >= 49);
}

TEST_CASE("The service is asked what was watched elsewhere when the viewer comes back")
{
    e2e::Viewer viewer;
    desktop::OtherProgram desk;
    e2e::SignIn(viewer);
    viewer.service.Spoil(R"({"path": ")" + kHistory + R"(findLimit", "code": "A0404"})"); // none yet
    e2e::Client client;
    const HWND main = viewer.MainWindow(kLong);
    REQUIRE(viewer.service.WaitForRequest(kHistory + "findLimit", 1, kLong));
    int moves = 0;
    // doctest runs the case anew for each SUBCASE, so exactly one of the three blocks fills this
    // in per run.
    std::function<void()> come_back;
    SUBCASE("to the window")
    {
        come_back = [&] {
            desk.Minimize(main);
            std::this_thread::sleep_for(std::chrono::milliseconds(500));
            desk.Activate(main);
        };
    }
    SUBCASE("to the mouse; the window was in front all the time")
    {
        const RECT place = viewer.reader.Find("main_refresh_btn", kLong).Place();
        // The rectangle is copied because it belongs to this block, while the function is called
        // after the block has ended. The counter lives outside and may be taken by reference.
        come_back = [&, place] { viewer.screen.MoveMouse({place.left + ++moves % 2, place.bottom + 20}); };
    }
    SUBCASE("to the mouse over a page that is a window of its own")
    {
        REQUIRE((viewer.reader.Find("navigator_107", kLong) && viewer.Click("navigator_107")));
        REQUIRE(viewer.reader.Find("other_page_client", kLong));
        const RECT page = viewer.reader.Find("other_page_client").Place();
        come_back = [&, page] { viewer.screen.MoveMouse({page.right - 30 + ++moves % 2, page.bottom - 60}); };
    }
    viewer.service.Control("watch", R"({"email": "mira@example.org", "id": 1001, "progress": 50, "episode": 2})");
    // Until here the service has refused to tell the history. The count of zero below shows that
    // the row can only come from a return that follows.
    viewer.service.Clear("weather");
    CHECK(CountRows() == 0);
    const auto comes_back = [&] {
        come_back();
        return e2e::WaitUntil([&] { return CountRows("POSITION=50") == 1; }, 3000);
    };
    // Each attempt comes back once more and gives the row three seconds to arrive.
    CHECK(e2e::WaitUntil(comes_back, kLong));
}

TEST_CASE("What a phone watches shows everywhere when the viewer is back, and never comes under a click")
{
    using Clock = std::chrono::steady_clock;
    e2e::Viewer viewer;
    const auto watch_on_phone = [&](int id, int episode) {
        viewer.service.Control("watch", R"({"email": "mira@example.org", "progress": 50, "id": )" + std::to_string(id) +
                                            R"(, "episode": )" + std::to_string(episode) + "}");
    };
    const auto come_back = [&] {
        // The window has to be hidden before the tray icon is clicked, so that the click brings it
        // back as it would for a viewer.
        REQUIRE((viewer.Click("main_close_btn") && viewer.WaitUntilHidden(kLong)));
        viewer.tray->Click();
    };
    const auto follows = [&](const std::vector<std::string>& episodes) {
        const auto is_of = [](const std::string& text, const std::string& episode) {
            // The line break ends the number: without it "Episode 1" would also match "Episode
            // 11".
            return text.starts_with("Episode " + episode + "\n");
        };
        return e2e::WaitUntil(
            [&] { return std::ranges::equal(e2e::TextsIn(viewer, "card_container", "desc"), episodes, is_of); }, kLong);
    };
    e2e::SignIn(viewer);
    e2e::Client client;
    REQUIRE(viewer.reader.Find("navigator_101", kLong));
    REQUIRE(viewer.service.WaitForRequest(kHistory + "getBingeWatching", 1, kLong)); // nothing is followed
    watch_on_phone(1001, 1);
    come_back();
    REQUIRE(e2e::OpenFollowing(viewer));
    REQUIRE(follows({"1"}));
    watch_on_phone(1003, 2);
    watch_on_phone(1001, 7);
    come_back();
    CHECK(e2e::WaitUntil([&] { // it was offered as this machine knew it
        const auto offered = viewer.reader.Find("mask_btn", 0).Parent().FindAll("title");
        return !offered.empty() && offered[0].Text() == "Lantern Tide (Episode\u00A07)";
    }));
    // The order counts too: episode 7 was watched after the other series, so it stands first.
    CHECK(follows({"7", "2"}));

    REQUIRE(OpenHistory(viewer));
    REQUIRE(Shows(viewer, "Lantern Tide,Dust Choir,"));
    // Remembered while Lantern Tide still stands there; the click further down goes to this place
    // after the titles have changed.
    const POINT first = e2e::MiddleOf(viewer.reader.Find("title_text_1"));
    viewer.service.Spoil(R"({"path": ")" + kHistory + R"(findLimit", "delay": 3000})");
    watch_on_phone(1003, 3);
    come_back();
    REQUIRE(Shows(viewer, "Lantern Tide,Dust Choir,")); // as before, until the service has answered
    Clock::time_point changed;
    REQUIRE(e2e::WaitUntil(
        [&, looked = Clock::now()]() mutable {
            // Keeps the time of the look before this one, when the old title was still there. With
            // looks at 0, 100 and 200 ms and the new title found at the last, the result is 100.
            // The change can't be older than that, so a click less than 450 ms later surely came
            // soon after it.
            changed = std::exchange(looked, Clock::now());
            return viewer.reader.Find("title_text_1", 0).Text() == "Dust Choir";
        },
        kLong));
    viewer.screen.Click(first);
    if (Clock::now() - changed < std::chrono::milliseconds(450)) // later it is meant for what stands there now
        CHECK_FALSE(viewer.service.WaitForRequest(e2e::kAddresses, 1, 3000));
}

TEST_CASE("The offer to watch on stays while the mouse is on its way over it")
{
    using Clock = std::chrono::steady_clock;
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    viewer.service.Control("watch", R"({"email": "mira@example.org", "id": 1003, "progress": 50, "episode": 2})");
    // Has to listen before the client starts, or the announcement could be missed.
    desktop::Listener listener;
    e2e::Client client;
    REQUIRE(viewer.reader.Find("mask_btn", kLong));
    const auto came = Clock::now();
    CHECK(listener.Hears("Continue watching, Dust Choir")); // who can't see it hears it
    const POINT offer = e2e::MiddleOf(viewer.reader.Find("mask_btn"));
    // For 5.6 seconds the mouse drifts up to 39 pixels to the left and jumps back, one step every
    // 30 ms. The offer must still be there for the click after that.
    for (int step = 0; Clock::now() - came < std::chrono::milliseconds(5600); ++step) {
        viewer.screen.MoveMouse({offer.x - step % 40, offer.y});
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
    }
    viewer.screen.Click(offer);
    CHECK(e2e::WaitForPicture(viewer, e2e::FilmOf(viewer, "1003", 2)));
}

TEST_CASE("The offer to watch on outlasts a film that never comes")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    viewer.service.Control("watch", R"({"email": "mira@example.org", "id": 1003, "progress": 50, "episode": 2})");
    viewer.service.Spoil(R"({"path": ")" + kHistory + R"(findLimit", "delay": 6000})"); // the offer waits for it
    viewer.service.Spoil(R"({"path": ")" + kDetail + R"(", "delay": 60000})");
    e2e::Client client;
    REQUIRE(viewer.MainWindow(90000));
    REQUIRE(viewer.Click("poster"));
    REQUIRE(viewer.service.WaitForRequest(kDetail, 1, kLong));
    // The player closes long before the minute's delay of the film's details is over, so no
    // picture has come that would make the offer needless.
    REQUIRE(e2e::ClosePlayer(viewer));
    CHECK(viewer.reader.Find("mask_btn", kLong));
}

TEST_CASE("What is deleted from the history is followed no more")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    for (const std::string id : {"1001", "1003"})
        viewer.service.Control("watch",
                               R"({"email": "mira@example.org", "progress": 50, "episode": 2, "id": )" + id + "}");
    e2e::Client client;
    const auto follows = [&](std::size_t count) {
        return e2e::WaitUntil([&] { return e2e::TextsIn(viewer, "card_container", "title").size() == count; }, kLong);
    };
    REQUIRE(e2e::OpenFollowing(viewer));
    REQUIRE(follows(2));
    REQUIRE(OpenHistory(viewer));
    REQUIRE(viewer.reader.Find("title_text_1", kLong));
    REQUIRE(DeleteFirst(viewer));
    // The row must be gone from the database before the followed titles are counted, so that the
    // page is judged by the finished deletion.
    REQUIRE(e2e::WaitUntil([] { return CountRows() == 1; }, kLong));
    REQUIRE(viewer.Click("navigator_99999999"));
    CHECK(follows(1));
}

TEST_CASE("The history shows without the service, and only what the service has deleted goes")
{
    e2e::Viewer viewer;
    e2e::StoreHistory(std::to_string(e2e::SignIn(viewer, "tor@example.org").userId), 1001, 3);
    e2e::Client client;
    // State 1 on all three rows shows that the service has taken them over. Only then can it be
    // stopped and later name the same titles itself.
    REQUIRE(e2e::WaitUntil([] { return CountRows("STATE=1") == 3; }, kLong));
    REQUIRE(viewer.reader.Find("poster", kLong));

    viewer.service.Stop();
    REQUIRE(OpenHistory(viewer));
    REQUIRE(Shows(viewer, "Album 1001,Album 1002,Album 1003,"));
    REQUIRE(DeleteFirst(viewer));
    CHECK(Says(viewer, "No connection"));
    // A deletion that could not reach the service must leave the local rows alone, or the two
    // would differ from then on.
    CHECK(CountRows() == 3);

    viewer.service.Start();
    REQUIRE(viewer.Click("watch_history"));
    REQUIRE(Shows(viewer, "Lantern Tide,Saltbird,Dust Choir,")); // as the service calls them
    REQUIRE(DeleteFirst(viewer));
    REQUIRE(e2e::WaitUntil([] { return CountRows() == 2; }, kLong));
    REQUIRE(viewer.Click("watch_history"));
    REQUIRE(Shows(viewer, "Saltbird,Dust Choir,"));

    // The refusal is good for one request: the first attempt to clear the history must change
    // nothing, and the second, with the same clicks, must empty it.
    viewer.service.Spoil(R"({"path": ")" + kHistory + R"(delBatch", "code": "B0001", "times": 1})");
    REQUIRE((viewer.Click("clear_history") && Confirm(viewer)));
    CHECK(Says(viewer, "That did not work"));
    CHECK(Shows(viewer, "Saltbird,Dust Choir,"));
    REQUIRE((viewer.Click("clear_history") && Confirm(viewer)));
    CHECK(e2e::WaitUntil([] { return CountRows() == 0; }, kLong));
    CHECK(Shows(viewer, ""));
    CHECK(!viewer.reader.Find("clear_history").Has("enabled"));

    REQUIRE(viewer.Click("navigator_101")); // the channel that showed before leads back
    CHECK(viewer.reader.Find("poster", kLong));
}

TEST_CASE("After a sign-out in the middle of a film nothing of the viewer's is left, and the machine's own can go")
{
    e2e::Viewer viewer;
    const std::string user = std::to_string(e2e::SignIn(viewer).userId);
    // Two rows belong to the account and one, with an empty UID, to the machine itself. The
    // machine's row is set back ten days, at 86,400,000 ms a day. The download gives the account
    // something that must also disappear from view at the sign-out.
    e2e::StoreHistory(user, 1050, 2);
    e2e::StoreHistory("", 1060, 1);
    e2e::AskDatabase("UPDATE play_history SET LOCAL_TIMESTAMP=LOCAL_TIMESTAMP-10*86400000 WHERE UID=''");
    e2e::AskDatabase("INSERT INTO download SELECT " + user +
                     ",1001,1001001,'Lantern Tide','',1,'','QUIBO_LD',6,'','','0','0','','',CURRENT_TIMESTAMP,''");
    e2e::Client client;
    REQUIRE(WatchAWhile(viewer, 5));
    REQUIRE(viewer.reader.FindNow("main_history_btn").Press()); // behind the player
    REQUIRE(viewer.reader.Find("logout", kLong).Press());
    REQUIRE(viewer.reader.Find("msg_box_btn_ok", kLong).Press());
    REQUIRE(viewer.reader.Find("quick_login_login_btn", kLong));
    REQUIRE(viewer.Click("close"));

    CHECK(Shows(viewer, "Album 1060,"));
    CHECK(viewer.reader.Find("nick_name").Text() == "Sign in");
    CHECK(!viewer.reader.Find("account_mgr", 0));
    REQUIRE(viewer.Click("main_download_btn"));
    CHECK(viewer.reader.Find("join").Text() == "Sign in"); // an empty list would say that there were no downloads
    CHECK(!viewer.reader.Find("delete_season", 0));
    REQUIRE(viewer.Click("watch_history"));
    REQUIRE(OpenDropDown(viewer));
    // Searched within the drop-down only, as other parts of the window have titles too.
    const std::vector<desktop::Element> in_drop_down = viewer.reader.Find("history_client").FindAll("title");
    REQUIRE(in_drop_down.size() == 1);
    CHECK(in_drop_down[0].Text().starts_with("Album 1060"));

    REQUIRE(DeleteFirst(viewer));
    CHECK(Shows(viewer, ""));
    CHECK(CountRows("UID=''") == 0);
    // The row belonged to no account, so deleting it must stay on this machine and send the
    // service nothing.
    CHECK(viewer.service.CountRequests(kHistory + "delBatch") == 0);
}

TEST_CASE("Favourites that did not load are not said to be none")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    viewer.service.Control("watch", R"({"email": "mira@example.org", "id": 1001, "episode": 1, "progress": 60})");
    viewer.service.Spoil(R"({"path": "/user/behavior/pc/favorites/findNew", "code": "A0404"})");
    e2e::Client client;
    REQUIRE(viewer.service.WaitForRequest("/user/behavior/pc/history/findLimit", 1, 60000));
    REQUIRE(OpenDropDown(viewer));
    REQUIRE(viewer.Click("opt_collect"));
    // A failed answer must lead to the offer to load again; the text for an empty list may come
    // only once the service has really answered.
    REQUIRE(viewer.reader.Find("net_refresh", kLong));
    viewer.service.Clear("weather");
    REQUIRE(viewer.Click("net_refresh"));
    CHECK(
        e2e::WaitUntil([&] { return viewer.reader.Find("empty_text", 0).Text().starts_with("No favourites"); }, kLong));
}
