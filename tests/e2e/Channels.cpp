/*
 * Drives the main window from outside, through its named controls, keys and mouse, and checks
 * which page, title or message shows. Most of the tests set the stage before the client starts, by
 * spoiled answers, a saved sign-in or a settings file, since the start itself is often what they
 * look at. Others spoil, stop or start the service while the client runs. Pages are told apart by
 * their first title, so the helper that reads it carries much of the comparison.
 */
#include <doctest/doctest.h>

#include <filesystem>
#include <fstream>

#include <boost/json.hpp>

#include "ZQClient/data/env/ClientSettings.h"
#include "ZQClient/data/local/LocalData.h"
#include "tests/desktop/OtherProgram.h"
#include "tests/e2e/SignIn.h"
#include "utility/FileSystem.h"

namespace {

// The first title of the page, once it has one.
std::string FirstTitle(const e2e::Viewer& viewer)
{
    std::string title;
    // The title is stored by the condition itself, so the text that ended the wait is the one
    // returned. If none comes within ten seconds the result is empty, which callers use as the
    // sign of a page without titles.
    e2e::WaitUntil([&] { return !(title = viewer.reader.Find("title", 0).Text()).empty(); }, 10000);
    return title;
}

bool ShowChannel(e2e::Viewer& viewer, const std::string& id)
{
    return viewer.Click("navigator_" + id);
}

bool IsCovered(const e2e::Viewer& viewer)
{
    return static_cast<bool>(viewer.reader.Find("tip", 0)); // of the loading toast
}

} // namespace

TEST_CASE("Whoever changes channels quickly never sees the wrong page")
{
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    const std::string featured = FirstTitle(viewer);
    REQUIRE_FALSE(featured.empty());

    // The answer for the first page comes when the viewer has left it.
    const int before = viewer.service.CountRequests("/home/pc/getHome");
    // Holds back one answer by 1.5 seconds. That is the one for 105, asked first, so the answer
    // for 106 can overtake it.
    viewer.service.Spoil(R"({"path": "/home/pc/getHome", "times": 1, "delay": 1500})");
    REQUIRE(ShowChannel(viewer, "105"));
    REQUIRE(ShowChannel(viewer, "106"));
    // Both requests must have reached the service before the title is read, or the late answer
    // would not be in play yet.
    REQUIRE(viewer.service.WaitForRequest("/home/pc/getHome", before + 2));
    const std::string shows = FirstTitle(viewer);
    // The wait is meant to fail: a title that changes within this second would be the late page
    // taking the place of the chosen one.
    CHECK_FALSE(e2e::WaitUntil([&] { return FirstTitle(viewer) != shows; }, 1000));

    REQUIRE(ShowChannel(viewer, "105"));
    // Going to 105 and back shows that the title noted above really was that of 106. Without this,
    // a wrong page that simply stayed would pass.
    CHECK(e2e::WaitUntil([&] { return FirstTitle(viewer) != shows; }));
    REQUIRE(ShowChannel(viewer, "106"));
    CHECK(e2e::WaitUntil([&] { return FirstTitle(viewer) == shows; }));
    REQUIRE(ShowChannel(viewer, "101"));
    CHECK(e2e::WaitUntil([&] { return FirstTitle(viewer) == featured; }));
}

TEST_CASE("Page Down scrolls the page that a click has just opened")
{
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    // Pairs a button that opens a page with a control found on that page, so both kinds of page go
    // through the same steps.
    for (const auto& [page, card] :
         {std::pair<std::string, std::string>{"navigator_105", "title"}, {"all_category_opt", "album_content"}}) {
        CAPTURE(page);
        REQUIRE(viewer.Click(page));
        const desktop::Element first = viewer.reader.Find(card);
        const int top = first.Place().top;
        REQUIRE(top > 0);
        viewer.screen.Key("Next");
        // The same element is measured again, not a newly found one. If it stood at 500, it has to
        // come above 300.
        CHECK(e2e::WaitUntil([&] { return first.Place().top < top - 200; }, 10000));
    }
}

TEST_CASE("A page that cannot be loaded says so, and comes when the service is back")
{
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    const std::string title = FirstTitle(viewer);

    viewer.service.Stop();
    REQUIRE(viewer.Click("main_refresh_btn"));
    CHECK(viewer.reader.Find("tip"));
    CHECK(viewer.reader.Find("label2", 15000)); // "Try again"
    CHECK(e2e::WaitUntil([&] { return !IsCovered(viewer); }));
    CHECK(FirstTitle(viewer) == title); // what stood stays

    viewer.service.Start();
    REQUIRE(viewer.Click("label2"));
    CHECK(FirstTitle(viewer) == title);
    CHECK(e2e::WaitUntil([&] { return !IsCovered(viewer); }));

    // Where nothing stood there is one button.
    viewer.service.Spoil(R"({"path": "/home/pc/getHome", "times": 1, "code": "A0404"})");
    CHECK(ShowChannel(viewer, "104"));
    REQUIRE(viewer.reader.Find("refresh", 15000).Text() == "Try again");
    REQUIRE(viewer.Click("refresh"));
    CHECK(e2e::WaitUntil([&] { return !FirstTitle(viewer).empty() && FirstTitle(viewer) != title; }));
}

TEST_CASE("Who has opened a page before the channels came stays there, and one page shows at a time")
{
    e2e::Viewer viewer;
    // No limit of times is given, so the channels stay empty until the service is started again.
    viewer.service.Spoil(R"({"path": "/home/*", "data": {"navigationBarItemList": []}})");
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    REQUIRE(viewer.reader.Find("empty_box_tip"));
    // It opens once the start is over.
    REQUIRE(e2e::WaitUntil(
        [&] { return viewer.Click("main_history_btn") && bool(viewer.reader.Find("watch_history", 2000)); }));

    viewer.service.Stop();
    viewer.service.Start(); // on a good day
    REQUIRE(viewer.Click("main_refresh_btn"));
    REQUIRE(viewer.reader.Find("navigator_101"));
    // No title may come, so this takes the full ten seconds of FirstTitle. It also shows that the
    // arriving channels did not open a page of their own.
    CHECK(FirstTitle(viewer).empty());
    CHECK(viewer.reader.Find("watch_history"));

    REQUIRE(ShowChannel(viewer, "101"));
    CHECK_FALSE(FirstTitle(viewer).empty());
    // With a wait of 0 the old page must be gone by the time the new one has a title.
    CHECK_FALSE(viewer.reader.Find("watch_history", 0));
}

TEST_CASE("The client opens on the first channel that it can read")
{
    e2e::Viewer viewer;
    // The first entry has an id that is no number, so the client must pass over it and open 105,
    // the second in the list.
    viewer.service.Spoil(R"({"path": "/home/pc/navigationBar", "data": {"navigationBarItemList": [
        {"id": "x", "name": "?"}, {"id": 105, "name": "Anime"}, {"id": 104, "name": "Films"}]}})");
    e2e::Client client;
    REQUIRE(viewer.reader.Find("navigator_105"));
    CHECK_FALSE(FirstTitle(viewer).empty());
}

TEST_CASE("All titles of a row stay inside the window when that gets smaller")
{
    e2e::Viewer viewer;
    e2e::Client client;
    const HWND window = viewer.MainWindow();
    REQUIRE(window);
    REQUIRE(viewer.Click("more_album_box"));
    const desktop::Element close = viewer.reader.Find("wnd_close");
    REQUIRE(close);
    desktop::OtherProgram().Resize(window, {960, 560});
    const auto right_edge = [&] { return viewer.reader.Find("main_frame").Place().right; };
    // Waits until the window has really become narrower. Before that the close button would be
    // compared with the old edge.
    REQUIRE(e2e::WaitUntil([&] { return right_edge() < 1200; }));
    CHECK(e2e::WaitUntil([&] { return close.Place().right < right_edge(); }, 3000));
}

TEST_CASE("On a monitor of 21:9 the first page shows the carousel's button and what comes below it")
{
    e2e::Viewer viewer;
    viewer.screen.SetSize({1920, 800});
    e2e::Client client;
    // All three places are read while the screen is 800 high. The checks come after the old size
    // is set again, so a failure leaves no changed screen behind.
    const int below = viewer.reader.Find("more_album_box").Place().bottom;
    const int button = viewer.reader.Find("banner_btn").Place().bottom;
    const int window = viewer.reader.Find("main_frame").Place().bottom;
    viewer.screen.SetSize({1920, 1080});
    CHECK(button > 0);
    CHECK(button < below);
    CHECK(below < window);
}

TEST_CASE("All titles of a row, once opened over a dialog, open again without it")
{
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    REQUIRE(viewer.reader.Find("more_album_box"));
    REQUIRE(viewer.Click("main_setting_btn"));
    REQUIRE(viewer.reader.Find("more_clear_cache"));
    REQUIRE(viewer.reader.Find("more_album_box").Press()); // as a screen reader can
    REQUIRE(viewer.reader.Find("scrollbox"));
    viewer.screen.Key("Escape");
    // The first Escape may close only the titles. Waiting for that keeps the second one for the
    // dialog below.
    REQUIRE(e2e::WaitUntil([&] { return !viewer.reader.Find("scrollbox", 0); }));
    viewer.screen.Key("Escape");
    REQUIRE(e2e::WaitUntil([&] { return !viewer.reader.Find("more_clear_cache", 0); }));

    REQUIRE(viewer.Click("more_album_box"));
    CHECK(viewer.reader.Find("scrollbox"));
    CHECK(client.IsRunning());
}

TEST_CASE("Who was signed in is signed in again after a start, with a new token")
{
    e2e::Viewer viewer;
    const login::SavedUserInfo user = e2e::SignIn(viewer);
    const std::wstring database = utility::fs::FileSystem::get_appdata_dir() + L"zqclient.db";

    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    CHECK(viewer.service.WaitForRequest("/auth/pc/userInfo"));
    login::SavedUserInfo saved;
    // The database is opened anew on each try, so what the client has written meanwhile is seen.
    // The wait asks for a name too, as a record without one is not taken for the finished sign-in.
    CHECK(e2e::WaitUntil([&] { return CLocalData(database).LoadUser(saved) && !saved.name.empty(); }));
    CHECK(saved.userId == user.userId);
    CHECK(saved.account == "mira@example.org");
    // The account and its id stay the same while the token has to differ from the one stored
    // before the start.
    CHECK(saved.token != user.token);
    CHECK(viewer.reader.Find("main_login_btn"));

    // The pages are this viewer's own.
    CHECK(e2e::WaitUntil([&] {
        // The service's own list of requests is searched for the user's id, so it is the request
        // for the page that is checked and not what the page shows.
        const std::string requests = viewer.service.Control("requests?path=/home/pc/getHome");
        return requests.find(std::to_string(user.userId)) != std::string::npos;
    }));
}

TEST_CASE("In Arabic the whole window is mirrored")
{
    e2e::Viewer viewer;
    // The client has not run yet, and a file stream does not make missing folders.
    std::filesystem::create_directories(utility::fs::FileSystem::get_appdata_dir());
    env::ClientSettings settings;
    settings.lang.tag = "ar";
    // The stream is a temporary, so the file is closed at the end of this statement, before the
    // client starts and reads it.
    std::ofstream(std::filesystem::path(utility::fs::FileSystem::get_appdata_dir()) / "VemoClient.json")
        << env::SerializeSettings(settings);
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    REQUIRE_FALSE(FirstTitle(viewer).empty());
    const RECT window = viewer.reader.Find("main_frame").Place();
    // The first channel touches the right edge, the close button lies within 100 pixels of the
    // left one, and the first title begins in the right half.
    CHECK(viewer.reader.Find("navigator_101").Place().right == window.right);
    CHECK(viewer.reader.Find("main_close_btn").Place().left < window.left + 100);
    CHECK(viewer.reader.Find("title").Place().left > (window.left + window.right) / 2);
}

TEST_CASE("What the viewer follows stands in the navigation bar before the first page does, on a slow line too")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    viewer.service.Control("watch", R"({"email": "mira@example.org", "id": 1001, "progress": 50, "episode": 2})");
    viewer.service.Spoil(R"({"path": "*", "delay": 700})");
    e2e::Client client;
    // Every answer is 700 milliseconds late, hence the long wait.
    REQUIRE(viewer.reader.Find("poster", 60000));
    // A wait of 0 is the point here: the entry must already be there when the first poster is
    // found.
    CHECK(viewer.reader.Find("navigator_99999999", 0));
}
