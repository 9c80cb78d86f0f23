/*
 * Follows the ways that lead from a film to the purchase: the gift tip, the side bar, a members'
 * quality and the download. Each test starts a film first and then checks what becomes of it, or
 * of the wish that led to the purchase, once the purchase is closed. BecomeMemberAndLeave is the
 * shared middle part for tests in which the viewer does become a member.
 */
#include "tests/e2e/Shopping.h"
#include "tests/e2e/SignIn.h"

using namespace e2e;

namespace {

// Over an offer for those who leave.
void BecomeMemberAndLeave(Viewer& viewer)
{
    REQUIRE(ClickWhenFree(viewer, "membership_code_btn"));
    REQUIRE(viewer.reader.Find("code_edit", 20000));
    viewer.screen.Type(L"VEMO-30-PLAYER");
    viewer.screen.Key("Return");
    REQUIRE(Says(viewer, "vip_time", "20"));
    // One Escape may only bring up the offer, so the key is pressed until the pay button stays
    // away for half a second.
    REQUIRE(WaitUntil([&] { return viewer.screen.Key("Escape"), !viewer.reader.Find("pay_btn", 500); }));
}

} // namespace

TEST_CASE("The gift tip of a trial leads to its goods")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    BeginTrial(viewer);
    REQUIRE(Says(viewer, "player_vip_good_tip_price", "USD 49.99"));
    REQUIRE(viewer.reader.Find("player_vip_good_tip_open").Press()); // it moves when another tip comes
    CHECK(Says(viewer, "pay_btn_price", "49.99"));
    CHECK(Says(viewer, "player_vip_good_tip_gift", "Plus 14 days"));
    // The tip and the purchase both show these goods, yet one request has to do for both.
    CHECK(viewer.service.CountRequests("/commodity/pc/market/vip/goods/most_favorable") == 1);
}

TEST_CASE("The side bar and a members' quality lead to the purchase, and the film waits no longer than that lasts")
{
    Viewer viewer;
    Client client;
    const Film film = ClickFirstPoster(viewer);
    REQUIRE(WaitForPicture(viewer, film));

    // Only this request fails, so the way over the quality further down finds the goods again.
    Spoil(viewer, kGoods, R"("times": 1, "status": 500, "body": "")");
    REQUIRE(ClickWhenFree(viewer, "selector_vip_btn"));
    REQUIRE(Says(viewer, "toast_tip", "No connection"));
    CHECK(PlaysOn(viewer));
    CHECK(Shows(viewer, film.colour));

    REQUIRE(ClickInPlayer(viewer, "definition_ctrl"));
    Choose(viewer, "definition_popup", 0);
    REQUIRE(ClickWhenFree(viewer, "wnd_close"));
    CHECK(PlaysOn(viewer));
    CHECK(Shows(viewer, film.colour));
}

TEST_CASE("Who becomes a member for a quality gets it, and an offer that has waited behind the film is no more")
{
    constexpr const char* news = "/user/pc/popup/expiredVipDiscount/info";
    Viewer viewer;
    SignIn(viewer);
    viewer.service.Control("sign-in", R"({"email": "mira@example.org", "days": -20})");
    Spoil(viewer, news, R"("times": 1, "delay": 15000)");
    Client client;
    REQUIRE(WaitForPicture(viewer, ClickFirstPoster(viewer)));
    // The question must be out before the membership begins. Its answer is held back for 15
    // seconds and then offers a discount to somebody who no longer needs it.
    REQUIRE(viewer.service.WaitForRequest(news, 1, 40000));

    REQUIRE(ClickInPlayer(viewer, "definition_ctrl"));
    Choose(viewer, "definition_popup", 0);
    BecomeMemberAndLeave(viewer);
    const std::string asked = std::string("requests?path=") + kAddresses;
    // The proof is a request for addresses that names the quality, not what the player writes on
    // its button.
    CHECK(WaitUntil([&] { return viewer.service.Control(asked).find("=QUIBO_FD") != std::string::npos; }));
    REQUIRE(ClosePlayer(viewer));
    CHECK(!viewer.reader.Find("open_vip", 5000));
}

TEST_CASE("Who is no member and wants to download is led to the purchase, and from there to the download")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    REQUIRE(WaitForPicture(viewer, ClickFirstPoster(viewer)));
    REQUIRE(ClickWhenFree(viewer, "download_btn"));
    CHECK(Says(viewer, "pay_btn_price", "6.99"));
    BecomeMemberAndLeave(viewer);
    // Nobody clicks the download button a second time; the first click has to be remembered across
    // the purchase.
    CHECK(Comes(viewer, "start_download"));
}
