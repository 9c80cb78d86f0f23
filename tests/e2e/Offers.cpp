/*
 * Walks through the purchase as a viewer would and compares the price on the pay button with the
 * one in the order that reaches the service. The orders count in hundredths, so 3.49 has to arrive
 * as 349. Rules for a late or refused answer are set just before the step that sends the request,
 * because they hold for one request and an earlier one would use them up.
 */
#include "tests/e2e/Shopping.h"
#include "tests/e2e/SignIn.h"

using namespace e2e;

TEST_CASE("Who leaves the purchase gets an offer at the price that is then ordered, and is let go in the end")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;

    // Giving up the wait leaves nothing behind, and the late answer opens nothing twice.
    Spoil(viewer, kGoods, R"("times": 1, "delay": 3000)");
    // The first request for the goods hangs for three seconds, which leaves time to close the
    // waiting tip. The second is not held up, so the late first answer comes when a purchase has
    // already been asked for again.
    AskForPurchase(viewer);
    REQUIRE(viewer.reader.Find("tip"));
    REQUIRE(viewer.Click("close_btn"));
    AskForPurchase(viewer);

    REQUIRE(Says(viewer, "pay_btn_price", "6.99"));
    REQUIRE(ClickWhenFree(viewer, "wnd_close"));
    REQUIRE(ClickWhenFree(viewer, "buy_now_btn"));
    REQUIRE(Says(viewer, "pay_btn_price", "3.49"));
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    REQUIRE(viewer.reader.Find("qr_image", 20000));
    CHECK(LastBody(viewer, kOrders).at("price") == 349);
    REQUIRE(ClickWhenFree(viewer, "close_btn"));

    REQUIRE(Goes(viewer, "qr_image"));
    REQUIRE(ClickWhenFree(viewer, "wnd_close"));
    // The lower price was the first attempt to keep the viewer; the second attempt to leave brings
    // this button instead, and closing that ends the purchase.
    REQUIRE(viewer.reader.Find("return_btn", 20000));
    REQUIRE(ClickWhenFree(viewer, "close_btn"));
    REQUIRE(Goes(viewer, "pay_btn"));
    AskForPurchase(viewer);
    CHECK(viewer.reader.Find("pay_btn", 20000));
}

TEST_CASE("Who wants to pay without being signed in signs in, and goes on with what they chose")
{
    Viewer viewer;
    Client client;
    AskForPurchase(viewer);
    REQUIRE(ClickWhenFree(viewer, "manage_subscription_btn"));
    REQUIRE(Says(viewer, "toast_tip", "Sign in")); // not that there is none
    // This choice has to outlast the sign-in and the refused order: the order at the end must
    // carry 1799.
    Choose(viewer, "goods_list", 2);
    REQUIRE(Says(viewer, "pay_btn_price", "17.99"));
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    REQUIRE(viewer.ScanQrCode());
    REQUIRE(Says(viewer, "nick_name", "Mira"));
    REQUIRE(viewer.service.WaitForRequest(kGoods, 2));
    // Signing in brings the viewer back to the goods but must not order by itself.
    CHECK(viewer.service.CountRequests(kOrders) == 0);

    Spoil(viewer, kOrders, R"("times": 1, "code": "A0440")");
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    REQUIRE(viewer.service.WaitForRequest(kGoods, 3)); // it may have another price by now
    // A click may come while the goods are still being replaced, so each round clicks again and
    // gives the picture a second to appear.
    CHECK(WaitUntil([&] { return viewer.Click("pay_btn") && viewer.reader.Find("qr_image", 1000); }, 30000));
    CHECK(LastBody(viewer, kOrders).at("price") == 1799);
}

TEST_CASE("A membership that has ended is recalled by a pop-up, then by a banner; a discount comes twice a day")
{
    constexpr const char* news = "/user/pc/popup/expiredVipDiscount/info";
    Viewer viewer;
    SignIn(viewer);
    viewer.service.Control("sign-in", R"({"email": "mira@example.org", "days": -3})");
    {
        Client client;
        REQUIRE(viewer.WaitForUninvited("open_vip_btn", 40000));
        CHECK(!viewer.reader.Find("main_tip", 0));
        // The service belongs to the Viewer and counts across all three clients, so the numbers of
        // requests below build on this one.
        CHECK(viewer.service.CountRequests(news) == 1); // and it gives way
        CHECK(!viewer.reader.Find("open_vip", 0));
        REQUIRE(ClickWhenFree(viewer, "open_vip_btn"));
        CHECK(Says(viewer, "vip_time", "Ended"));
    }
    {
        Client client;
        REQUIRE(viewer.reader.Find("main_tip", 40000));
        REQUIRE(Says(viewer, "price", "49.99"));
        REQUIRE(viewer.WaitForUninvited("open_vip"));
        REQUIRE(ClickWhenFree(viewer, "open_vip"));
        CHECK(Says(viewer, "pay_btn_price", "49.99"));
    }
    Client client;
    REQUIRE(viewer.reader.Find("main_tip", 40000));
    // The first two clients account for two requests. A third within six seconds would mean that
    // this client had asked again on the same day.
    CHECK(!viewer.service.WaitForRequest(news, 3, 6000));
    for (const char* key : {"Shift+Tab", "Shift+Tab", "Return"}) // the banner is the last that Tab reaches
        viewer.screen.Key(key);
    // The banner leads to the usual price, not to the 49.99 of the discount.
    CHECK(Says(viewer, "pay_btn_price", "6.99"));
    CHECK(Goes(viewer, "main_tip"));
}
