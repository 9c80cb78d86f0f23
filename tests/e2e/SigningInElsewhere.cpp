#include "tests/e2e/AccountSteps.h"
#include "tests/e2e/Films.h"

using namespace e2e;

TEST_CASE("The uninstaller's request waits for the sign-in, and is forgotten with the login window")
{
    constexpr const char* kGift = "/behavior/v4/user/uninstall/cancel";
    Viewer viewer;
    Client client;
    WaitForFirstPage(viewer);
    CHECK(Client({"--mode=uninstaller"}).WaitForEnd(kPatience));
    TypeInto(viewer, "login_email_edit", "", "Escape");
    REQUIRE(Goes(viewer, "login_btn"));

    CHECK(Client({"--mode=uninstaller"}).WaitForEnd(kPatience));
    SignInByKeyboard(viewer, "tor@example.org", "ropes777");
    CHECK(Says(viewer, "vip_awarded_days", "7"));
    Use(viewer, "ok_btn");
    REQUIRE(Goes(viewer, "ok_btn"));
    SignOut(viewer); // the main window takes the mouse again
    REQUIRE(Comes(viewer, "quick_login_login_btn"));
    CHECK(viewer.service.CountRequests(kGift) == 1);
}

TEST_CASE("The end of a trial asks to sign in over the player, which takes input again after it")
{
    Viewer viewer;
    Client client;
    const Film film = ClickFirstPoster(viewer);
    REQUIRE(WaitForPicture(viewer, film));
    for (desktop::Element button : viewer.reader.Find("selector_episode_list").Children())
        if (button.Text() == "11")
            button.Press();
    REQUIRE(WaitForPicture(viewer, FilmOf(viewer, film.id, 11)));
    REQUIRE(WaitUntil([&] { return viewer.screen.Key("Right"), bool(viewer.reader.Find("login_min", 500)); }, 60000));

    Use(viewer, "login_min");
    TypeInto(viewer, "login_email_edit", "", "Escape");
    REQUIRE(Goes(viewer, "login_btn"));
    Use(viewer, "login_min");
    SignInByKeyboard(viewer, "tor@example.org", "ropes777");
    CHECK(Goes(viewer, "login_btn"));
    CHECK(Goes(viewer, "login_min"));
    CHECK(WaitForPicture(viewer, FilmOf(viewer, film.id, 11))); // a member watches on

    // A sign-in that the service has ended takes no film away.
    viewer.service.Spoil(R"({"path": "/auth/pc/userInfo", "times": 1, "code": "A0230"})");
    int episode = 1;
    REQUIRE(WaitUntil(
        [&] {
            episode = 3 - episode;
            for (desktop::Element button : viewer.reader.FindNow("selector_episode_list").Children())
                if (button.Text() == std::to_string(episode))
                    button.Press();
            return bool(viewer.reader.Find("password_edit", 5000));
        },
        60000));
    SignInByKeyboard(viewer, "tor@example.org", "ropes777");
    CHECK(WaitForPicture(viewer, FilmOf(viewer, film.id, episode)));
}

TEST_CASE("Signing in over the purchase window gives that the keyboard back")
{
    Viewer viewer;
    Client client;
    WaitForFirstPage(viewer);
    Use(viewer, "vip_recharge_btn");
    Use(viewer, "go_vip");
    Use(viewer, "login_tip_btn");
    const int pages = viewer.service.CountRequests("/home/pc/getHome");
    SignInByKeyboard(viewer, "mira@example.org", "lantern7");
    REQUIRE(Goes(viewer, "login_btn"));
    REQUIRE(viewer.service.WaitForRequest("/home/pc/getHome", pages + 1, kPatience));
    REQUIRE(Goes(viewer, "tip"));
    CHECK(Says(viewer, "nick_name", "Mira Solenne"));
    const std::size_t windows = viewer.reader.Windows().size();
    viewer.screen.Key("Escape"); // it goes, or asks to stay
    CHECK(WaitUntil([&] { return viewer.reader.Windows().size() != windows; }, kPatience));
}
