/*
 * Takes a viewer to the end of a trial and checks that the film goes on once the account has VIP,
 * bought in the player or given from outside. Both tests press Right until the replay button
 * shows, which is how the free part is brought to its end.
 */
#include "tests/e2e/Shopping.h"
#include "tests/e2e/SignIn.h"

using namespace e2e;

TEST_CASE("At the end of a trial the viewer buys the offer, pays while polls get lost, and the film goes on")
{
    Viewer viewer;
    const std::uint64_t user = SignIn(viewer).userId;
    Spoil(viewer, kPolls, R"("times": 1, "status": 502, "body": "Bad gateway")");
    // Two polls are spoiled once each, so the third is the first that can tell of the payment;
    // hence the count of 3 below.
    Spoil(viewer, kPolls, R"("times": 1, "part": 0)");
    Client client;
    const Film film = BeginTrial(viewer);
    REQUIRE(
        WaitUntil([&] { return viewer.screen.Key("Right"), viewer.reader.Find("replay", 300) ? true : false; }, 40000));
    REQUIRE(Says(viewer, "expired_vip_price", "3.49"));

    REQUIRE(viewer.WaitForUninvited("open_vip"));
    REQUIRE(ClickWhenFree(viewer, "open_vip"));
    REQUIRE(Says(viewer, "pay_btn_price", "3.49"));
    const RECT button = viewer.reader.Find("pay_btn").Place();
    // Two clicks in quick succession must still leave one order, which is counted after the
    // payment.
    viewer.screen.DoubleClick({button.left + 20, button.top + 20});
    AnswerAsBefore(viewer, user, 8); // the account does not know of it at first
    PayByCode(viewer);
    CHECK(viewer.service.CountRequests(kOrders) == 1);
    // The order holds the price in hundredths: 3.49 on the button is 349 here.
    CHECK(LastBody(viewer, kOrders).at("price") == 349);

    REQUIRE(viewer.service.WaitForRequest(kPolls, 2, 60000));
    REQUIRE(Says(viewer, "toast_tip", "Paid"));
    CHECK(viewer.service.CountRequests(kPolls) == 3);
    CHECK(Says(viewer, "vip_time", "20"));
    CHECK(Says(viewer, "vip_recharge_btn", "Renew"));
    CHECK(Goes(viewer, "selector_vip_btn"));

    REQUIRE(ClickWhenFree(viewer, "wnd_close"));
    CHECK(WaitForPicture(viewer, film));
    CHECK(PlaysOn(viewer));
}

TEST_CASE("A film whose free part has ended goes on when its viewer becomes a member on a phone")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    BeginTrial(viewer);
    REQUIRE(WaitUntil([&] { return viewer.screen.Key("Right"), bool(viewer.reader.Find("replay", 300)); }, 40000));
    viewer.service.Control("sign-in", R"({"email": "mira@example.org", "days": 31})");
    CHECK(Goes(viewer, "replay"));
    CHECK(PlaysOn(viewer));
}
