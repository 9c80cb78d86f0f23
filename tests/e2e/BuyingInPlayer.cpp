#include "tests/e2e/Films.h"
#include "tests/e2e/Shopping.h"
#include "tests/e2e/SignIn.h"

using namespace e2e;

namespace {

// An episode for members, of which the first part is free.
Film BeginTrial(Viewer& viewer)
{
    const Film first = ClickFirstPoster(viewer);
    REQUIRE(WaitForPicture(viewer, first));
    for (desktop::Element button : viewer.reader.Find("selector_episode_list").Children())
        if (button.Text() == "11")
            button.Press();
    const Film paid = FilmOf(viewer, first.id, 11);
    REQUIRE(WaitForPicture(viewer, paid));
    return paid;
}

bool PlaysOn(Viewer& viewer)
{
    const int before = ClockOf(viewer);
    return WaitUntil([&] { return ClockOf(viewer) > before + 1; }, 30000);
}

} // namespace

TEST_CASE("At the end of a trial the viewer buys the offer, pays while polls get lost, and the film goes on")
{
    Viewer viewer;
    SignIn(viewer);
    Spoil(viewer, kPolls, R"("times": 1, "status": 502, "body": "Bad gateway")");
    Spoil(viewer, kPolls, R"("times": 1, "part": 0)");
    Client client;
    const Film film = BeginTrial(viewer);
    REQUIRE(
        WaitUntil([&] { return viewer.screen.Key("Right"), viewer.reader.Find("replay", 300) ? true : false; }, 40000));
    REQUIRE(Says(viewer, "expired_vip_price", "3.49"));

    REQUIRE(Use(viewer, "open_vip"));
    REQUIRE(Says(viewer, "pay_btn_price", "3.49"));
    const RECT button = viewer.reader.Find("pay_btn").Place();
    viewer.screen.DoubleClick({button.left + 20, button.top + 20});
    PayByCode(viewer);
    CHECK(viewer.service.CountRequests(kOrders) == 1);
    CHECK(LastBody(viewer, kOrders).at("price") == 349);

    REQUIRE(Says(viewer, "toast_tip", "Paid", 60000));
    CHECK(viewer.service.CountRequests(kPolls) == 3);
    CHECK(Says(viewer, "vip_time", "20"));
    CHECK(Says(viewer, "vip_recharge_btn", "Renew"));
    CHECK(IsGone(viewer, "selector_vip_btn"));

    REQUIRE(Use(viewer, "wnd_close"));
    CHECK(WaitForPicture(viewer, film));
    CHECK(PlaysOn(viewer));
}

TEST_CASE("The gift tip of a trial leads to its goods")
{
    Viewer viewer;
    SignIn(viewer);
    Client client;
    BeginTrial(viewer);
    REQUIRE(Says(viewer, "player_vip_good_tip_price", "USD 49.99"));
    REQUIRE(viewer.reader.Find("player_vip_good_tip_open").Press()); // it moves when another tip comes
    CHECK(Says(viewer, "pay_btn_price", "49.99"));
    CHECK(Says(viewer, "player_vip_good_tip_gift", "With 14"));
    CHECK(viewer.service.CountRequests("/commodity/pc/market/vip/goods/most_favorable") == 1);
}

TEST_CASE("The side bar and a members' quality lead to the purchase, and the film waits no longer than that lasts")
{
    Viewer viewer;
    Client client;
    const Film film = ClickFirstPoster(viewer);
    REQUIRE(WaitForPicture(viewer, film));

    Spoil(viewer, kGoods, R"("times": 1, "status": 500, "body": "")");
    REQUIRE(Use(viewer, "selector_vip_btn"));
    REQUIRE(Says(viewer, "toast_tip", "No connection"));
    CHECK(PlaysOn(viewer));
    CHECK(Shows(viewer, film.colour));

    const RECT side_bar = viewer.reader.Find("selector_vip_btn").Place();
    viewer.screen.MoveMouse({side_bar.left - 600, side_bar.top}); // the controls come
    REQUIRE(viewer.Click("definition_ctrl"));
    Choose(viewer, "definition_popup", 0);
    REQUIRE(Use(viewer, "wnd_close"));
    CHECK(PlaysOn(viewer));
    CHECK(Shows(viewer, film.colour));
}
