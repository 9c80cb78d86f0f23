/*
 * Checks what the shop does while the service's word on a payment and the state of the account
 * disagree. The tests order with Pay, pay by the code, and hold the account's answers back or add
 * days from outside at a chosen moment. Then they compare the toast, the VIP time, the code's
 * window and the number of orders. That number is the guard against paying twice, so the order of
 * the steps around it matters.
 */
#include "tests/e2e/Shopping.h"
#include "tests/e2e/SignIn.h"

// What was bought is in the account later than the service says so.
using namespace e2e;

TEST_CASE("Who has paid is not asked to pay again until the time comes, and the next viewer may pay")
{
    Viewer viewer;
    const std::uint64_t user = SignIn(viewer).userId;
    Client client;
    AskForPurchase(viewer);
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    // Set between the click on Pay and the payment, so the account still looks unpaid when the
    // toast says Paid.
    AnswerAsBefore(viewer, user, 1000);
    PayByCode(viewer);
    REQUIRE(Says(viewer, "toast_tip", "Paid"));
    // The wait is meant to fail: for 12 seconds clicks on Pay may not bring up a code. One code
    // found would end it at once and fail the check.
    CHECK(!WaitUntil([&] { return viewer.Click("pay_btn") && viewer.reader.Find("qr_image", 500); }, 12000));
    CHECK(viewer.reader.FindNow("vip_time").Text().starts_with("Paid"));
    viewer.service.Clear("weather");
    // Five profile answers are lost as well, and the date must still come without another order.
    Spoil(viewer, kProfile, R"("times": 5, "part": 0)");
    CHECK(Says(viewer, "vip_time", "20"));
    CHECK(viewer.service.CountRequests(kOrders) == 1);

    // Over an offer for those who leave.
    REQUIRE(WaitUntil([&] { return viewer.screen.Key("Escape"), !viewer.reader.Find("pay_btn", 500); }));
    Spoil(viewer, "/auth/pc/fastLogout", R"("part": 0)"); // without a quick sign-in
    SignOut(viewer);
    REQUIRE(Comes(viewer, "login_email_edit"));
    SignInByKeyboard(viewer, "tor@example.org", "ropes777");
    REQUIRE(GetsSignedIn(viewer));
    AskForPurchase(viewer);
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    CHECK(Comes(viewer, "qr_image"));
}

TEST_CASE("The days of a code come though the account does not know of them at first")
{
    Viewer viewer;
    const std::uint64_t user = SignIn(viewer).userId;
    Client client;
    AskForPurchase(viewer);
    REQUIRE(ClickWhenFree(viewer, "membership_code_btn"));
    REQUIRE(viewer.reader.Find("code_edit", 20000));
    // The empty subcase is needed: doctest runs the test once for each of the two, here with the
    // answer to the code left as it is.
    SUBCASE("as the service says") {}
    SUBCASE("as it would have said")
    {
        Spoil(viewer, "/user/pc/vipcode/submitVipCode", R"("part": 0)");
    }
    AnswerAsBefore(viewer, user, 3);
    viewer.screen.Type(L"VEMO-30-LATE");
    viewer.screen.Key("Return");
    REQUIRE(Says(viewer, "toast_tip", "30 days of VIP added"));
    // The days came from a code, not from a payment, so Pay must bring up a new order's code even
    // while the account lags behind.
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    CHECK(Comes(viewer, "qr_image"));
    CHECK(Says(viewer, "vip_time", "20"));
}

TEST_CASE("Time that was given elsewhere is no payment, and the next click on Pay orders")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    AskForPurchase(viewer);
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    REQUIRE(Comes(viewer, "qr_image"));
    viewer.service.Control("sign-in", R"({"email": "mira@example.org", "days": 40})");
    REQUIRE(Goes(viewer, "qr_image")); // or it would be paid for twice
    REQUIRE(Says(viewer, "vip_time", "20"));
    CHECK(viewer.reader.FindNow("toast_tip").Text().find("Paid") == std::string::npos);
    CHECK(WaitUntil([&] { return viewer.Click("pay_btn") && viewer.reader.Find("qr_image", 1000); }, 30000));
    // One order from the first click and one from the click after the time was given. The clicks
    // that were repeated until the code showed may not have added a third.
    CHECK(viewer.service.CountRequests(kOrders) == 2);

    PayByCode(viewer); // the client hears of it before the window with the code asks
    REQUIRE(Goes(viewer, "qr_image"));
    CHECK(Says(viewer, "toast_tip", "Paid"));
}

TEST_CASE("Who pays on a phone while the shop is open gets no code for it there")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    AskForPurchase(viewer);
    REQUIRE(Says(viewer, "vip_time", "No VIP"));
    viewer.service.Control("sign-in", R"({"email": "mira@example.org", "days": 31})");
    // The shop still said "No VIP" a moment ago, so this click is made on old knowledge of the
    // account.
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    CHECK(Says(viewer, "vip_time", "20"));
    CHECK(Goes(viewer, "qr_image"));
}

TEST_CASE("An old code is paid after time was given elsewhere: the account has both")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    AskForPurchase(viewer);
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    REQUIRE(Comes(viewer, "qr_image"));
    // Read while the window still shows it, as the window goes once the time is given and the code
    // is paid after that.
    const std::string code = viewer.ReadQrCode();
    viewer.service.Control("sign-in", R"({"email": "mira@example.org", "days": 40})");
    REQUIRE(Goes(viewer, "qr_image")); // or it would be paid for twice
    REQUIRE(Says(viewer, "vip_time", "20"));
    const std::string given = viewer.reader.FindNow("vip_time").Text();
    const int asked = viewer.service.CountRequests(kPolls);
    REQUIRE(viewer.service.WaitForRequest(kPolls, asked + 2)); // it is known to be unpaid until then
    REQUIRE(viewer.OpenOnPhone(code));
    REQUIRE(Says(viewer, "toast_tip", "Paid"));
    // The two times are compared as text. That follows the calendar only while the year comes
    // first and all parts have a fixed width, so another form of date would break this check.
    CHECK(WaitUntil([&] { return viewer.reader.FindNow("vip_time").Text() > given; }));
}

TEST_CASE("Whose sign-in ends finds the code and the choice again, and the next viewer sees neither")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    AskForPurchase(viewer);
    Choose(viewer, "goods_list", 3);
    Choose(viewer, "payment_box", 2);
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    REQUIRE(Comes(viewer, "qr_image"));
    // Ends the sign-in on the service's side. The client has to find that out and ask for the
    // password without a click from the viewer.
    const auto end_sign_in = [&] {
        viewer.service.Control("sign-out", R"({"email": "mira@example.org"})");
        REQUIRE(viewer.WaitForUninvited("password_edit", kPatience));
    };
    end_sign_in();
    SignInByKeyboard(viewer, "mira@example.org", "lantern7");
    REQUIRE(GetsSignedIn(viewer));
    // Nobody has clicked Pay since the new sign-in, so this works only if the old code is shown
    // again. The single order counted below confirms it.
    PayByCode(viewer);
    CHECK(Says(viewer, "toast_tip", "Paid"));
    CHECK(Says(viewer, "vip_time", "20"));
    CHECK(viewer.service.CountRequests(kOrders) == 1);
    CHECK(WaitUntil([&] { return viewer.Click("pay_btn") && viewer.reader.Find("qr_image", 1000); }, 30000));
    // The price and the way of payment chosen before the sign-in ended; the next viewer gets 6.99
    // instead.
    CHECK(Says(viewer, "pay_btn_price", "2.49"));
    CHECK(Says(viewer, "detail_payment_desc", "Transfer"));

    end_sign_in();
    SignInByKeyboard(viewer, "tor@example.org", "ropes777");
    REQUIRE(Says(viewer, "nick_name", "Tor"));
    CHECK(WaitUntil([&] { return !viewer.reader.Find("qr_image", 0); }, 2000));
    CHECK(Says(viewer, "pay_btn_price", "6.99"));
    CHECK(!viewer.reader.Find("toast_tip", 2000));
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    CHECK(Comes(viewer, "qr_image"));
}

TEST_CASE("An order is remembered over refusals and restarts, and holds nothing up once its time is there")
{
    Viewer viewer;
    const std::uint64_t user = SignIn(viewer).userId;
    std::string code;
    {
        // The inner block ends the first client, so the payment is made while no client runs and
        // the second one has to learn of it by itself. The code is declared outside because it is
        // needed after the block.
        Client client;
        AskForPurchase(viewer);
        REQUIRE(ClickWhenFree(viewer, "pay_btn"));
        Spoil(viewer, kPolls, R"("times": 2, "code": "A0500")");
        code = viewer.ReadQrCode();
        REQUIRE(Says(viewer, "toast_tip", "The payment did not"));
    }
    REQUIRE(viewer.OpenOnPhone(code));
    AnswerAsBefore(viewer, user, 1000);
    Client client;
    REQUIRE(Says(viewer, "toast_tip", "Paid")); // there is no purchase window to say it
    // The first toast has to be gone, or the check after the click on Pay could be met by the old
    // one.
    REQUIRE(Goes(viewer, "toast_tip"));
    AskForPurchase(viewer);
    REQUIRE(ClickWhenFree(viewer, "pay_btn"));
    CHECK(Says(viewer, "toast_tip", "Paid"));
    CHECK(viewer.service.CountRequests(kOrders) == 1);
    viewer.service.Clear("weather");
    CHECK(Says(viewer, "vip_time", "20"));
    // With the time in the account the remembered order no longer stands in the way, and Pay
    // brings up a code again.
    CHECK(WaitUntil([&] { return viewer.Click("pay_btn") && viewer.reader.Find("qr_image", 1000); }, 30000));
}
