/*
 * Buys VIP in a running client by order, gift code and subscription, with refusals and lost
 * answers put in between. Each case signs in before the client starts and then opens the purchase
 * window. Payments are made by taking the address out of the code on the screen and opening it as
 * a phone would. Checks of the window are paired with counts and bodies of requests, which show
 * that nothing was ordered twice and that the right choice was sent.
 */
#include "tests/e2e/Shopping.h"
#include "tests/e2e/SignIn.h"

using namespace e2e;

TEST_CASE("A refused order and a failed payment say so, and leave the choice as it was")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    AskForPurchase(viewer);
    Choose(viewer, "goods_list", 3);
    REQUIRE(Says(viewer, "pay_btn_price", "2.49"));
    CHECK(viewer.reader.Find("pay_btn").Window().Name() == "Get VIP");
    Choose(viewer, "payment_box", 2);

    Spoil(viewer, kOrders, R"("times": 1, "body": "{\"code\": \"A0440\", \"msg\": \"Sold out\"}")");
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    REQUIRE(Says(viewer, "toast_tip", "Sold out"));
    // The click is repeated until the code appears, as the button may not be ready again right
    // after the refusal.
    REQUIRE(WaitUntil([&] { return viewer.Click("pay_btn") && viewer.reader.Find("qr_image", 1000); }, 30000));
    // The refused order and one more: the repeated clicks made no others.
    CHECK(viewer.service.CountRequests(kOrders) == 2);
    CHECK(LastBody(viewer, kOrders).at("payMethod") == "transfer");

    PayByCode(viewer, "&fail=1");
    REQUIRE(Says(viewer, "toast_tip", "The payment did not"));
    // The goods are loaded again after the failure. Checked earlier, the lines below would only
    // see the page from before.
    REQUIRE(viewer.service.WaitForRequest(kGoods, 2));
    REQUIRE(Goes(viewer, "tip"));
    CHECK(Says(viewer, "pay_btn_price", "2.49"));
    CHECK(Says(viewer, "detail_payment_desc", "Transfer"));
    CHECK(Says(viewer, "vip_time", "No VIP"));
}

TEST_CASE("A code adds its days, and a wrong one says why not")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    AskForPurchase(viewer);
    desktop::Listener listener; // who can't see the words hears them
    REQUIRE(ClickWhenFree(viewer, "membership_code_btn"));
    REQUIRE(viewer.reader.Find("code_edit", 20000));
    viewer.screen.Type(L"NOTHING");
    viewer.screen.Key("Return");
    REQUIRE(Says(viewer, "edit_err_tip", "There is no such code"));
    CHECK(listener.Hears("There is no such code"));

    // Selects the wrong code, so that the next typing replaces it.
    viewer.screen.Key("Control+a");
    viewer.screen.Type(L" VEMO-30-GIFT");                                        // a blank was copied along
    Spoil(viewer, "/user/pc/vipcode/submitVipCode", R"("times": 1, "part": 0)"); // the days come without the answer
    REQUIRE(ClickWhenFree(viewer, "redeem_btn"));
    CHECK(Says(viewer, "toast_tip", "30 days of VIP added"));
    CHECK(listener.Hears("30 days of VIP added"));
    // Without VIP this control says "No VIP", which has no 20 in it.
    CHECK(Says(viewer, "vip_time", "20"));
}

TEST_CASE("A subscription is paid, and ends when the service has agreed and only then")
{
    constexpr const char* list = "/order/h5/vip/user/subscribe_goods";
    constexpr const char* cancel = "/order/h5/vip/subscription/cancel";
    Viewer viewer;
    SignIn(viewer);
    Client client;
    AskForPurchase(viewer);
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    REQUIRE(Comes(viewer, "qr_image"));
    // Kept because the window is closed before the payment is made.
    const std::string payment = viewer.ReadQrCode();
    viewer.screen.Key("Escape");
    REQUIRE(Goes(viewer, "qr_image"));
    // Who pays now is not asked to pay again.
    REQUIRE(viewer.OpenOnPhone(payment));
    REQUIRE(WaitUntil(
        [&] {
            return viewer.Click("pay_btn") &&
                   viewer.reader.Find("toast_tip", 1000).Text().find("Paid") != std::string::npos;
        },
        30000));
    // Clicking again found the paid order and made no new one.
    CHECK(viewer.service.CountRequests(kOrders) == 1);
    REQUIRE(Says(viewer, "vip_time", "20"));
    REQUIRE(viewer.service.WaitForRequest(kGoods, 2));

    // A refusal is not an empty list.
    Spoil(viewer, list, R"("times": 1, "code": "B0001")");
    REQUIRE(ClickWhenFree(viewer, "manage_subscription_btn"));
    REQUIRE(Says(viewer, "toast_tip", "did not work"));
    // The next toast uses the same control, so the old words must be gone before it is read.
    REQUIRE(Goes(viewer, "toast_tip"));
    REQUIRE(ClickWhenFree(viewer, "manage_subscription_btn"));
    REQUIRE(Says(viewer, "billing_date", "Next payment on"));

    // The inner parentheses are needed because doctest can't take an && apart.
    const auto stop = [&] { REQUIRE((ClickWhenFree(viewer, "cancel") && ClickWhenFree(viewer, "confirm"))); };
    Spoil(viewer, cancel, R"("times": 1, "code": "B0001")");
    stop();
    REQUIRE(Says(viewer, "toast_tip", "did not work"));
    // After a refusal the subscription must still be shown as running.
    CHECK(viewer.reader.Find("billing_date"));
    REQUIRE(Goes(viewer, "toast_tip"));

    // A list that can't be read does not say that it has ended.
    Spoil(viewer, cancel, R"("times": 1, "body": "{\"code\": \"A0440\", \"msg\": \"Not today\"}")");
    Spoil(viewer, list, R"("times": 1, "data": null)");
    stop();
    // The reason for the refusal has to win over the trouble with the list.
    REQUIRE(Says(viewer, "toast_tip", "Not today"));
    CHECK(viewer.reader.Find("billing_date"));
    REQUIRE(Goes(viewer, "toast_tip"));

    Spoil(viewer, cancel, R"("times": 1, "body": "{\"code\": \"00000\"}")");
    // Without "times" the list stays unanswered from here on, so the end shown below can only come
    // from the agreement to cancel.
    Spoil(viewer, list, R"("part": 0)");
    stop();
    CHECK(Says(viewer, "toast_tip", "Renewal stopped"));
    CHECK(Goes(viewer, "billing_date"));
    CHECK(LastBody(viewer, cancel).at("signNo").as_string().starts_with("SVO"));
}
