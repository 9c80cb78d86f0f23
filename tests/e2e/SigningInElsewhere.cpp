/*
 * Runs the real client against a service that the test steers, and has the viewer sign in from
 * places other than the start page: over the player, over the purchase window, in front of the
 * shop, or because the service has ended the session. The cases end a session with the service's
 * "sign-out" and then touch something that makes the client ask who the viewer is. They then check
 * who gets asked, and what is still there behind the login window afterwards. Two accounts serve
 * for this, so that the same viewer coming back can be told from somebody else taking over.
 */
#include <algorithm>
#include <vector>

#include "tests/desktop/OtherProgram.h"
#include "tests/e2e/Shopping.h"
#include "tests/e2e/SignIn.h"

using namespace e2e;

// Asks twice and signs in once. The first request has to go with the login window that Escape
// closes, and the second is carried out after the sign-in.
TEST_CASE("The uninstaller's request waits for the sign-in, and is forgotten with the login window")
{
    constexpr const char* kGift = "/behavior/v4/user/uninstall/cancel";
    Viewer viewer;
    Client client;
    WaitForFirstPage(viewer);
    CHECK(Client({"--mode=uninstaller"}).WaitForEnd(kPatience));
    TypeInto(viewer, "login_email_edit", "", "Escape");
    // The first login window must be gone before the next request, or the second could meet it
    // still open and nothing would have been forgotten.
    REQUIRE(Goes(viewer, "login_btn"));

    CHECK(Client({"--mode=uninstaller"}).WaitForEnd(kPatience));
    SignInByKeyboard(viewer, "tor@example.org", "ropes777");
    CHECK(Says(viewer, "vip_awarded_days", "7"));
    Use(viewer, "ok_btn");
    REQUIRE(Goes(viewer, "ok_btn"));
    SignOut(viewer); // the main window takes the mouse again
    REQUIRE(Comes(viewer, "quick_login_login_btn"));
    // One request stands for the second start alone. If the first had been kept, or the sign-out
    // had set it off again, the count would be higher.
    CHECK(viewer.service.CountRequests(kGift) == 1);
}

TEST_CASE("Signing in over the player holds the film, also at the end of a trial, and gives the input back")
{
    Viewer viewer;
    Client client;
    const Film film = ClickFirstPoster(viewer);
    REQUIRE(WaitForPicture(viewer, film));

    Use(viewer, "download_btn");
    REQUIRE(Comes(viewer, "login_btn"));
    // Read once the login window is up, so this is the place where the film is held. Both checks
    // below measure from it.
    const int time = ClockOf(viewer);
    // More than one second further: from 30 the clock has to reach 32. A last tick just after the
    // reading does not count as playing.
    const auto plays_on = [&] { return ClockOf(viewer) > time + 1; };
    CHECK_FALSE(WaitUntil(plays_on, 4000));
    TypeInto(viewer, "login_email_edit", "", "Escape");
    REQUIRE(Goes(viewer, "login_btn"));
    CHECK(WaitUntil(plays_on, kPatience));

    for (desktop::Element button : viewer.reader.Find("selector_episode_list").Children())
        if (button.Text() == "11")
            button.Press();
    REQUIRE(WaitForPicture(viewer, FilmOf(viewer, film.id, 11)));
    // Skips forward until the trial runs out. The comma makes every round press the key first and
    // then give the button half a second to appear.
    REQUIRE(WaitUntil([&] { return viewer.screen.Key("Right"), bool(viewer.reader.Find("login_min", 500)); }, 60000));

    REQUIRE(viewer.WaitForUninvited("login_min"));
    // Opened and given up once, then opened again: after Escape the button at the trial's end
    // still has to take input.
    Use(viewer, "login_min");
    TypeInto(viewer, "login_email_edit", "", "Escape");
    REQUIRE(Goes(viewer, "login_btn"));
    Use(viewer, "login_min");
    SignInByKeyboard(viewer, "tor@example.org", "ropes777");
    CHECK(Goes(viewer, "login_btn"));
    CHECK(Goes(viewer, "login_min"));
    CHECK(WaitForPicture(viewer, FilmOf(viewer, film.id, 11))); // a member watches on

    // A sign-in that the service has ended takes no film away, and waits for a viewer who is in another program.
    desktop::OtherProgram desk;
    const HWND editor = desk.Open({0, 0, 200, 200}, 0x654321);
    // Asks for the activation anew in every round, and counts it as done only when the window
    // really is the active one.
    const auto bring_up = [&](HWND window) {
        return WaitUntil([&] { return desk.Activate(window), desk.ActiveWindow() == window; }, kPatience);
    };
    // Asks the client's own windows, not the desktop: what matters is that the client has noticed
    // that it lost the keyboard.
    const auto knows_viewer_is_gone = [&] {
        const std::vector<desktop::Element> windows = viewer.reader.Windows();
        return std::ranges::none_of(windows, [](const desktop::Element& window) { return window.Has("active"); });
    };
    // Keeps back the answer that would tell the client of the ended sign-in, so that the test
    // decides where the viewer is when it arrives.
    viewer.service.Spoil(R"({"path": "/auth/pc/userInfo", "held": true})");
    viewer.service.Control("sign-out", R"({"email": "tor@example.org"})");
    const int questions = viewer.service.CountRequests("/auth/pc/userInfo");
    int episode = 1;
    REQUIRE(WaitUntil(
        [&] {
            // Switches between 1 and 2, beginning with 2, so that a repeated round is a real
            // change of episode. The last value is the episode that has to be playing further
            // down.
            episode = 3 - episode;
            for (desktop::Element button : viewer.reader.FindNow("selector_episode_list").Children())
                if (button.Text() == std::to_string(episode))
                    button.Press();
            // The editor comes to the front before the question is waited for. If either fails,
            // the whole round is repeated with the other episode.
            return bring_up(editor) && viewer.service.WaitForRequest("/auth/pc/userInfo", questions + 1, 5000);
        },
        60000));
    // Without this wait the answer could reach a client that still believes itself in front, which
    // might then ask for the sign-in at once.
    REQUIRE(WaitUntil(knows_viewer_is_gone, kPatience));
    // The spoiling is taken back before the held answer is let go, so that later questions to the
    // same path are not held as well.
    viewer.service.Clear("weather");
    viewer.service.Control("release", "{}");
    CHECK(WaitForPicture(viewer, FilmOf(viewer, film.id, episode)));
    CHECK_FALSE(viewer.reader.Find("password_edit", 2000));
    desk.Close(editor);
    // Coming back to the player is what brings up the question for the password, which the two
    // seconds above had to pass without.
    REQUIRE(bring_up(platform::FindWindow(L"ZQClientPlayerUI", L"")));
    REQUIRE(viewer.WaitForUninvited("password_edit", kPatience));
    SignInByKeyboard(viewer, "tor@example.org", "ropes777");
    CHECK(WaitForPicture(viewer, FilmOf(viewer, film.id, episode)));

    // Nobody else gets it: it would take their own place in it away.
    viewer.service.Control("sign-out", R"({"email": "tor@example.org"})");
    const auto is_asked = [&] { return bool(viewer.reader.Find("password_edit", 1000)); }; // maybe before any click
    // Clicks only while nobody is asked yet. The click counts as false whatever it gives, so the
    // next round looks for the password field before it clicks again.
    REQUIRE(WaitUntil([&] { return is_asked() || (viewer.Click("selector_collect"), false); }, kPatience));
    REQUIRE(viewer.WaitForUninvited("password_edit"));
    SignInByKeyboard(viewer, "mira@example.org", "lantern7");
    REQUIRE(GetsSignedIn(viewer));
    // With another account signed in, the player with its controls has to be gone.
    CHECK_FALSE(viewer.reader.Find("selector_collect", 3000));
}

TEST_CASE("Whose sign-in has ended while the client was closed is asked to sign in again, once")
{
    Viewer viewer;
    SignIn(viewer);
    // The session ends at the service while the client's database still holds its token, which is
    // how a sign-in ends behind a closed client.
    viewer.service.Control("sign-out", R"({"email": "mira@example.org"})");
    {
        Client client;
        CHECK(Says(viewer, "login_failed_tip", "Your sign-in has ended"));
        REQUIRE(viewer.WaitForUninvited("password_edit"));
    }
    Client client;
    // Waits for the page first, so that the five seconds below are spent on a client that has
    // finished starting.
    REQUIRE(viewer.reader.Find("banner_btn", kPatience));
    CHECK_FALSE(viewer.reader.Find("password_edit", 5000));
}

TEST_CASE("Signing in over the purchase window gives that the keyboard back")
{
    Viewer viewer;
    Client client;
    WaitForFirstPage(viewer);
    Use(viewer, "vip_recharge_btn");
    Use(viewer, "go_vip");
    Use(viewer, "login_tip_btn");
    // Counted before the sign-in, so that one request more means the home page was loaded again
    // for the new viewer.
    const int pages = viewer.service.CountRequests("/home/pc/getHome");
    SignInByKeyboard(viewer, "mira@example.org", "lantern7");
    REQUIRE(Goes(viewer, "login_btn"));
    REQUIRE(viewer.service.WaitForRequest("/home/pc/getHome", pages + 1, kPatience));
    REQUIRE(Goes(viewer, "tip"));
    CHECK(Says(viewer, "nick_name", "Mira Solenne"));
    // Escape may close the purchase window, one fewer, or open a question, one more. Either shows
    // that the key arrived there, so any change in the number will do.
    const std::size_t windows = viewer.reader.Windows().size();
    viewer.screen.Key("Escape"); // it goes, or asks to stay
    CHECK(WaitUntil([&] { return viewer.reader.Windows().size() != windows; }, kPatience));
}

TEST_CASE("A sign-in that ends in front of the shop is asked for there, and the purchase goes on")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    AskForPurchase(viewer);
    REQUIRE(Comes(viewer, "pay_btn"));
    viewer.service.Control("sign-out", R"({"email": "mira@example.org"})");
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    REQUIRE(Says(viewer, "login_failed_tip", "Your sign-in has ended"));
    REQUIRE(viewer.WaitForUninvited("password_edit"));
    SignInByKeyboard(viewer, "mira@example.org", "lantern7");
    REQUIRE(Goes(viewer, "login_btn"));
    // The click is repeated until the code shows, since one made too early may come to nothing.
    CHECK(WaitUntil([&] { return viewer.Click("pay_btn") && viewer.reader.Find("qr_image", 1000); }, kPatience));
    viewer.screen.Key("Escape");

    // Somebody else does not see the first one's subscriptions.
    Spoil(viewer, "/order/h5/vip/user/subscribe_goods", R"("data": [{"goodsName": "VIP, 1 month", "signNo": "S1"}])");
    REQUIRE(ClickWhenFree(viewer, "manage_subscription_btn"));
    REQUIRE(Comes(viewer, "billing_date"));
    viewer.service.Control("sign-out", R"({"email": "mira@example.org"})");
    // The second pair of parentheses is needed: doctest takes the expression apart and does not
    // accept a bare && in it.
    REQUIRE((ClickWhenFree(viewer, "cancel") && ClickWhenFree(viewer, "confirm")));
    REQUIRE(viewer.WaitForUninvited("password_edit"));
    SignInByKeyboard(viewer, "tor@example.org", "ropes777");
    CHECK(Goes(viewer, "billing_date"));
    CHECK(Says(viewer, "nick_name", "Tor Aske"));
}

TEST_CASE("Without a renewal the stored sign-in has to do, and nobody is signed in over what another types")
{
    Viewer viewer;
    SignIn(viewer);
    // Kept by itself because it is used twice: together with the profile at the start, and alone
    // once the profile is answered again.
    const std::string no_renewal = R"({"path": "/auth/pc/refreshToken", "part": 0})";
    viewer.service.Spoil("[" + no_renewal + R"(, {"path": "/auth/pc/userInfo", "part": 0}])");
    Client client;
    WaitForFirstPage(viewer);
    Use(viewer, "main_login_btn");
    REQUIRE(Comes(viewer, "password_edit"));
    const int questions = viewer.service.CountRequests("/auth/pc/userInfo");
    // One further question may still be on its way when the window opens. A second within the time
    // would mean that the client goes on trying behind the person who types.
    CHECK_FALSE(viewer.service.WaitForRequest("/auth/pc/userInfo", questions + 2, 1500));
    viewer.service.Clear("weather");
    // From here on the profile is answered but the renewal is not, so what brings the viewer in
    // after Escape is the stored token.
    viewer.service.Spoil(no_renewal);
    viewer.screen.Key("Escape");
    CHECK(GetsSignedIn(viewer));
}
