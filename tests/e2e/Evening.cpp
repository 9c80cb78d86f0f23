/*
 * Plays one long visit through two runs of the client: a trial that ends, a new account, a
 * purchase, the rest of the episode, a download, and after a restart the history and the sign-out.
 * The helpers depend on their order, since each begins with the window that the step before has
 * brought up. The clock reading in `seen` is what the second run is measured against.
 */
#include "tests/e2e/Downloading.h"
#include "tests/e2e/Searching.h"
#include "tests/e2e/Shopping.h"

using namespace e2e;

namespace {

constexpr UINT kQuitFromInstaller = 0x8400;
constexpr int kFreePart = 60; // seconds

// Skips on until the free part ends.
void WatchTrial(Viewer& viewer, const Film& episode)
{
    Search(viewer, L"lantern tide");
    REQUIRE(FirstResultIs(viewer, "Lantern Tide"));
    Use(viewer, "play");
    REQUIRE(WaitForPicture(viewer, FilmOf(viewer, episode.id, 1)));
    for (desktop::Element button : viewer.reader.Find("selector_episode_list").Children())
        if (button.Text() == "11")
            button.Press();
    REQUIRE(WaitForPicture(viewer, episode));
    // The comma makes one attempt of two steps: press the key, then look up to 300 ms for the
    // replay button. Only the second step decides whether to go on skipping.
    REQUIRE(WaitUntil([&] { return viewer.screen.Key("Right"), !!viewer.reader.Find("replay", 300); }, 60000));
}

void Register(Viewer& viewer)
{
    REQUIRE(viewer.WaitForUninvited("login_min"));
    Use(viewer, "login_min");
    Use(viewer, "create_account");
    TypeInto(viewer, "create_account_email_edit", "ida@example.org", "Tab");
    TypeInto(viewer, "new_passwd_edit", "quiet ferry 7", "Return");
    REQUIRE(Comes(viewer, "verify_code_edit"));
    TypeInto(viewer, "verify_code_edit", CodeSentTo(viewer, "ida@example.org"), "Return");
    REQUIRE(GetsSignedIn(viewer));
}

void Buy(Viewer& viewer)
{
    REQUIRE(viewer.WaitForUninvited("open_vip"));
    REQUIRE(ClickWhenFree(viewer, "open_vip"));
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    PayByCode(viewer);
    // The button's text is polled because the payment shows there only after a while; until it
    // starts with "Renew" the windows stay open.
    REQUIRE(WaitUntil([&] { return viewer.reader.Find("vip_recharge_btn", 0).Text().starts_with("Renew"); }, 60000));

    // An offer for who leaves comes first.
    REQUIRE(ClickWhenFree(viewer, "wnd_close"));
    REQUIRE(Comes(viewer, "buy_now_btn"));
    REQUIRE(ClickWhenFree(viewer, "close_btn"));
    REQUIRE(Goes(viewer, "buy_now_btn"));
    REQUIRE(ClickWhenFree(viewer, "wnd_close"));
    REQUIRE(Goes(viewer, "pay_btn"));
}

} // namespace

TEST_CASE("A viewer's evening with the installed programs")
{
    Viewer viewer;
    const Installation installation;
    const Film episode = FilmOf(viewer, "1001", 11);
    int seen = 0;
    {
        Client client;
        WaitForStart(viewer);
        const HWND main_window = viewer.MainWindow();
        WatchTrial(viewer, episode);
        Register(viewer);
        Buy(viewer);
        REQUIRE(WaitForPicture(viewer, episode));
        REQUIRE(PlaysOn(viewer));
        AskForDownload(viewer, 2);
        // The assignment keeps the last reading for the second run. It is above 65, so the film
        // has passed the point where the trial ended.
        REQUIRE(WaitUntil([&] { return (seen = ClockOf(viewer)) > kFreePart + 5; }, kPatience));
        REQUIRE(ClosePlayer(viewer));
        REQUIRE(WaitUntil([] { return CountFinishedDownloads() == 1; }, kWholeEpisode));
        // Posting returns at once, so the exit code is what tells that the client has really gone,
        // and without an error.
        platform::PostMessage(main_window, kQuitFromInstaller, 0, 0);
        REQUIRE(client.WaitForEnd(kPatience) == 0);
    }

    Client client;
    ShowDownloads(viewer);
    CHECK(Comes(viewer, "expand_sub_episodes"));
    Use(viewer, "watch_history");
    REQUIRE(Goes(viewer, "expand_sub_episodes"));
    REQUIRE(Says(viewer, "title_text_1", "Lantern Tide"));
    Use(viewer, "poster");
    REQUIRE(WaitForPicture(viewer, episode));
    // A film begun at zero can't pass at normal speed: `seen` is at least 66 seconds, and the wait
    // lasts only 10.
    CHECK(WaitUntil([&] { return ClockOf(viewer) >= seen; }, 10000));
    REQUIRE(ClosePlayer(viewer));

    SignOut(viewer);
    CHECK(WaitUntil([&] { return !IsSignedIn(viewer); }, kPatience));
    CHECK(Goes(viewer, "title_text_1")); // the trial, watched before there was an account, as well
}
