/*
 * Gives a signed-in viewer's account VIP through a control request to the service, not through the
 * client's shop, and checks that the client comes to show it. Both tests wait for the first page
 * and the finished sign-in first, so that the client has already seen the account without VIP when
 * the days are added.
 */
#include "tests/e2e/Shopping.h"
#include "tests/e2e/SignIn.h"

// Who buys VIP on a phone finds it on the computer.
using namespace e2e;

namespace {

void BuyOnPhone(Viewer& viewer)
{
    viewer.service.Control("sign-in", R"({"email": "mira@example.org", "days": 31})");
}

} // namespace

TEST_CASE("VIP that was bought on a phone shows where the viewer looks, without a click")
{
    Viewer viewer;
    SignIn(viewer);
    // What is asked for each minute comes sooner then.
    Spoil(viewer, "/user/behavior/pc/history/findLimit", R"("code": "B0001")");
    // The client starts after the answer is spoiled, so even its first request for the limit can
    // get it.
    Client client;
    WaitForFirstPage(viewer);
    REQUIRE(GetsSignedIn(viewer));
    SUBCASE("on the card under their face")
    {
        OpenUserCard(viewer);
        REQUIRE(Says(viewer, "go_vip", "Get VIP"));
        BuyOnPhone(viewer);
        // The comma runs OpenUserCard first and hands on the comparison, so the card is opened
        // anew on each try before its button is read.
        CHECK(WaitUntil([&] { return OpenUserCard(viewer), viewer.reader.Find("go_vip", 0).Text() == "Renew VIP"; },
                        kPatience));
        CHECK(Says(viewer, "vip_time", "20"));
    }
    SUBCASE("on the button, while they move the mouse")
    {
        REQUIRE(Says(viewer, "vip_recharge_btn", "Get VIP"));
        BuyOnPhone(viewer);
        // Counted after the purchase, so that one more request within 15 seconds would fail the
        // next check.
        const int asked = viewer.service.CountRequests(kProfile);
        CHECK_FALSE(viewer.service.WaitForRequest(kProfile, asked + 1, 15000)); // for nobody
        const auto moves_mouse = [&, x = 600]() mutable {
            viewer.screen.MoveMouse({x = 1200 - x, 700});
            return viewer.reader.Find("vip_recharge_btn", 0).Text() == "Renew VIP";
        };
        CHECK(WaitUntil(moves_mouse, kPatience));
    }
}

TEST_CASE("A click on the downloads opens the shop, but not for who has just bought VIP on a phone")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    WaitForFirstPage(viewer);
    REQUIRE(GetsSignedIn(viewer));
    Use(viewer, "main_history_btn");
    Use(viewer, "downloading");
    REQUIRE(Comes(viewer, "pay_btn"));
    CHECK(WaitUntil([&] { return viewer.screen.Key("Escape"), !viewer.reader.Find("pay_btn", 500); }));
    CHECK(Comes(viewer, "join"));

    BuyOnPhone(viewer);
    REQUIRE(ClickWhenFree(viewer, "watch_history"));
    Use(viewer, "downloading");
    CHECK(Comes(viewer, "delete_all_download"));
    CHECK_FALSE(viewer.reader.Find("pay_btn", 5000));
}
