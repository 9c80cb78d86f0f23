/*
 * Checks the rules of CVipShop and its companions without windows or a service, by handing them
 * made-up goods and a fixed time. Small helpers build goods with offers and fill a shop with them;
 * the cases then ask which offer is ordered, when a price runs out, what a leaving viewer is
 * offered and how often a reminder may come. Counters and days live in records that the caller
 * passes in, so the order of the calls within a case matters.
 */
#include <doctest/doctest.h>

#include "ZQClient/frame/vip/OfferLimits.h"

namespace {

// In seconds, for the calls that reckon in days; kNow is the same moment in milliseconds, the unit
// in which offers end.
constexpr std::time_t kNoon = 1'700'000'000;
constexpr std::time_t kDay = 86'400;
constexpr std::uint64_t kNow = kNoon * 1000;

// In the cases below an offer of scene 1 shows by itself, while one of scene 2 has to be brought
// in by a key, by TakeOffer or by a viewer who leaves. An end of 0 means that it does not end.
pay::VipGoodsPreferential Offer(std::int64_t id, int scene, int price, std::uint64_t end = 0)
{
    pay::VipGoodsPreferential offer;
    offer.preferentialId = id;
    offer.planCode = "plan" + std::to_string(id);
    offer.useScene = scene;
    offer.localPrice = price;
    offer.localUnit = "EUR";
    offer.limitedTime = end;
    return offer;
}

pay::VipGoods Goods(std::int64_t id, std::vector<pay::VipGoodsPreferential> offers)
{
    pay::VipGoods goods;
    goods.marketGoodsId = id;
    goods.goodsId = id + 100;
    goods.localPrice = 999;
    goods.localUnit = "USD";
    goods.preferentialList = std::move(offers);
    return goods;
}

pay::VipDiscountGoods Discount(std::int64_t goods, std::int64_t offer, std::uint64_t end)
{
    pay::VipDiscountGoods discount;
    discount.marketGoodsId = goods;
    discount.preferentialId = offer;
    discount.planCode = "news";
    discount.localPrice = 111;
    discount.localUnit = "GBP";
    discount.limitedTime = end;
    discount.noTimeLimit = end == 0;
    return discount;
}

CVipShop ShopOf(std::vector<pay::VipGoods> goods, const pay::VipDiscountGoods& discount = {})
{
    CVipShop shop;
    shop.Fill(std::move(goods), discount, {-1, ""}, kNow);
    return shop;
}

} // namespace

TEST_CASE("What is ordered is the offer that the viewer has come for, while it lasts")
{
    // The order reads plan code, unit and price. A discount that the list has too is ordered at
    // the list's terms; one that it lacks at its own, GBP 111, provided that its end is not past
    // and its goods are sold. Otherwise the choice falls back to offer 2 at EUR 700.
    const struct {
        const char* what;
        pay::VipDiscountGoods discount;
        CVipShop::Key key;
        std::string order;
    } cases[] = {
        {"no wish", {}, {-1, ""}, "plan2 EUR 700"},
        {"an offer of the list", Discount(12, 3, 0), {12, "news"}, "plan3 EUR 500"},
        {"one that the list lacks", Discount(12, 9, kNow + 1), {12, "news"}, "news GBP 111"},
        {"one that has ended", Discount(12, 9, kNow - 1), {12, "news"}, "plan2 EUR 700"},
        {"one for goods that are not sold", Discount(13, 9, 0), {13, "news"}, "plan2 EUR 700"},
        {"a plan", {}, {12, "plan3"}, "plan3 EUR 500"},
        {"a plan of other goods", {}, {11, "plan3"}, "plan2 EUR 700"},
    };
    const auto order_of = [](const CVipShop::Item& item) {
        const pay::VipPrePayRequest order = item.MakeOrder({});
        return order.planCode + " " + order.localUnit + " " + std::to_string(order.price);
    };
    for (const auto& one : cases) {
        CAPTURE(one.what);
        CVipShop shop;
        shop.Fill({Goods(11, {Offer(1, 2, 300)}), Goods(12, {Offer(2, 1, 700), Offer(3, 2, 500)})}, one.discount,
                  one.key, kNow);
        // The one offer of goods 11 is of scene 2 and nobody asks for it, so the goods' own price
        // holds and the plan code is empty.
        CHECK(order_of(shop.GetItems()[0]) == " USD 999");
        CHECK(order_of(shop.GetItems()[1]) == one.order);
    }
}

TEST_CASE("The prices are asked for again when an offer that shows ends")
{
    CVipShop shop = ShopOf({Goods(11, {Offer(1, 1, 1, kNow - 5)}), Goods(12, {Offer(2, 1, 1, kNow + 900)}),
                            Goods(13, {Offer(3, 2, 1, kNow + 400)})});
    // The offer of goods 11 is over and that of goods 13 does not show yet, which leaves the end
    // at 900.
    CHECK(shop.GetNextEnd(kNow) == kNow + 900);
    CHECK(shop.GetNextEnd(0) == 0);
    CHECK(shop.TakeOffer({13, 3}, kNow + 401) == -1);
    CHECK(shop.TakeOffer({13, 4}, kNow) == -1);
    // The result is the place of the goods, counted from 0. From then on the offer shows, so its
    // nearer end at 400 becomes the next one.
    CHECK(shop.TakeOffer({13, 3}, kNow) == 2);
    CHECK(shop.GetNextEnd(kNow) == kNow + 400);
}

TEST_CASE("Who leaves is offered what lasts, and nothing for the goods that have a discount")
{
    const auto offered = [](const CVipShop& shop) { return shop.FindRetainOffer({}, kNow).GetTerms().preferentialId; };
    // Offer 1 shows in the shop already, and the 15 s left of offer 2 are too few, while the 21 s
    // of offer 3 are enough. A discount on goods 11 rules out offer 3 as well, and offer 4 comes
    // up.
    const std::vector goods{Goods(11, {Offer(1, 1, 1), Offer(2, 2, 1, kNow + 15'000), Offer(3, 2, 1, kNow + 21'000)}),
                            Goods(12, {Offer(4, 2, 1)})};
    CHECK(offered(ShopOf(goods)) == 3);
    CHECK(offered(ShopOf(goods, Discount(11, 1, 0))) == 4);
}

TEST_CASE("Two windows a day hold the viewer back, each with a few pop-ups")
{
    const CVipShop shop = ShopOf({Goods(11, {Offer(1, 2, 1), Offer(2, 2, 1), Offer(3, 2, 1)})});
    login::VipRechargeContinueInfo record;
    record.VEBWS = 1;
    // What one window shows until it lets go: Offer, Ask.
    const auto leave = [&](std::time_t now, bool has_paid = false) {
        CLeaveCheck window;
        std::string shown;
        while (const auto answer = window.Check(shop, has_paid, record, now, kNow))
            shown += answer == CLeaveCheck::MakeOffer ? 'O' : 'A';
        return shown;
    };
    // These calls share one record: the first window of the day makes three offers, the second
    // two, and the third lets go at once. Who has paid is not asked at the end.
    CHECK(leave(kNoon) == "OOOA");
    CHECK(record.VEBWS == 0);
    CHECK(leave(kNoon + 1) == "OOA");
    CHECK(leave(kNoon + 2) == "");
    CHECK(leave(kNoon + kDay, true) == "OOO");
    // With a leap day in between, this day has the same number within its year as kNoon + kDay,
    // the day noted last, so the year has to be compared too.
    CHECK(leave(kNoon + 366 * kDay) == "OOOA");
}

TEST_CASE("A discount comes twice on a day")
{
    int count = 0;
    std::tm day{};
    // CheckDailyQuota only permits; the caller counts, here after a yes. A new day sets the count
    // back to 0, so it ends at 1 and not at 3.
    const auto show = [&](std::time_t now) { return CheckDailyQuota(count, day, now) && ++count; };
    CHECK(show(kNoon));
    CHECK(show(kNoon + 1));
    CHECK(!show(kNoon + 2));
    CHECK(show(kNoon + kDay));
    CHECK(count == 1);
}

TEST_CASE("A membership that has ended is recalled for a week, with the pop-up once")
{
    using enum ExpiryReminder;
    // The counter goes up with a pop-up alone: after 5 hours the same user gets a banner and it
    // stays 0, after 36 hours the pop-up makes it 1. Hour 168, seven full days, is the last that
    // recalls. A membership that still runs, with its end 72 hours ahead, sets the counter back
    // from 1 to 0.
    const struct {
        int status, hours_ago, pop_ups;
        bool is_same_user;
        ExpiryReminder reminder;
        int pop_ups_after;
    } cases[] = {
        {2, 72, 0, false, PopUp, 1}, {2, 72, 1, false, Banner, 1}, {2, 5, 0, true, Banner, 0},
        {2, 36, 0, true, PopUp, 1},  {2, 168, 0, false, PopUp, 1}, {2, 169, 0, false, None, 0},
        {0, 72, 0, false, None, 0},  {1, -72, 1, false, None, 0},
    };
    for (const auto& one : cases) {
        CAPTURE(one.hours_ago);
        login::UserVipInfo vip;
        vip.status = one.status;
        vip.expireTime = (kNoon - one.hours_ago * 3600) * 1000;
        login::VipRechargeContinueInfo record{.VEBWS = one.pop_ups};
        CHECK(ChooseExpiryReminder(vip, one.is_same_user, record, kNoon) == one.reminder);
        CHECK(record.VEBWS == one.pop_ups_after);
    }
}
