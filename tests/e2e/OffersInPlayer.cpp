#include "tests/e2e/Shopping.h"
#include "tests/e2e/SignIn.h"

using namespace e2e;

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
    CHECK(viewer.service.CountRequests("/commodity/pc/market/vip/goods/most_favorable") == 1);
}

TEST_CASE("The side bar and a members' quality lead to the purchase, and the film waits no longer than that lasts")
{
    Viewer viewer;
    Client client;
    const Film film = ClickFirstPoster(viewer);
    REQUIRE(WaitForPicture(viewer, film));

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

TEST_CASE("Who is no member and wants to download is led to the purchase")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    REQUIRE(WaitForPicture(viewer, ClickFirstPoster(viewer)));
    REQUIRE(ClickWhenFree(viewer, "download_btn"));
    CHECK(Says(viewer, "pay_btn_price", "6.99"));
}
