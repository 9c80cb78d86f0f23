/*
 * Turns the shop's answers into goods, offers and banners, and works out the terms and price texts
 * shown for them. Each Table overload pairs the keys of one JSON object with struct fields; its
 * unnamed argument only selects the overload by type. The two parsers name the outermost record,
 * and lists such as preferentialList lead on to the tables of their elements. No state is kept
 * between calls.
 */
#include "ZQClient/data/pay/VipGoodsStruct.h"

#include "ZQClient/data/json/Answer.h"

#include <algorithm>
#include <cstdlib>

namespace pay {

using namespace data;

constexpr auto Table(Of<VipBanner>)
{
    using R = VipBanner;
    return Record{
        kIsLeftOut,
        Member("displayWords", &R::displayWords),
        Member("id", &R::id),
        Member("img", &R::img),
        Member("jumpType", &R::jumpType),
        Member("needLogin", &R::needLogin),
        Member("parameter", &R::parameter),
        Member("url", &R::url),
        Member("words", &R::words),
    };
}

constexpr auto Table(Of<GiveConfig>)
{
    using R = GiveConfig;
    return Record{
        kBreaksAll,
        Member("giveQuantity", &R::giveQuantity, 0),
        Member("giveType", &R::giveType, 0),
    };
}

constexpr auto Table(Of<VipGoodsPreferential>)
{
    using R = VipGoodsPreferential;
    return Record{
        kBreaksAll,
        Member("desc", &R::desc),
        Member("description", &R::description),
        Member("limitedTime", &R::limitedTime),
        Member("localCrossedPrice", &R::localCrossedPrice),
        Member("localPrice", &R::localPrice),
        Member("localUnit", &R::localUnit),
        Member("offerType", &R::offerType),
        Member("oldPurchaseToken", &R::oldPurchaseToken),
        Member("planCode", &R::planCode),
        Member("popupDesc", &R::popupDesc),
        Member("popupSubtitle", &R::popupSubtitle),
        Member("preferentialId", &R::preferentialId),
        Member("subscribeGoodsCode", &R::subscribeGoodsCode),
        Member("subscribeGoodsId", &R::subscribeGoodsId),
        Member("subscript", &R::subscript),
        Member("useScene", &R::useScene),
    };
}

constexpr auto Table(Of<VipGoods>)
{
    using R = VipGoods;
    return Record{
        kIsLeftOut,
        Member("desc", &R::desc),
        Member("description", &R::description),
        Member("eligibled", &R::eligibled),
        List("giveConfigs", &R::giveConfigs),
        Member("goodsCode", &R::goodsCode),
        Member("goodsId", &R::goodsId, 0),
        Member("goodsName", &R::goodsName),
        Member("interval", &R::interval),
        Member("localPrice", &R::localPrice, 0),
        Member("localUnit", &R::localUnit),
        Member("marketGoodsId", &R::marketGoodsId, 0),
        Member("num", &R::num, 0),
        List("preferentialList", &R::preferentialList),
        Member("sort", &R::sort, 0),
        Member("subscribe", &R::subscribe),
        Member("subscript", &R::subscript),
        Member("vipLevelId", &R::vipLevelId, 0),
    };
}

constexpr auto Table(Of<VipGoodsPage>)
{
    using R = VipGoodsPage;
    return Record{
        kBreaksAll,
        List("banners", &R::banners),
        MainList("basicVipGoods", &R::basicVipGoods, Need::RightIfPresent),
        Member("canManageSub", &R::canManageSub),
        List("standardVipGoods", &R::standardVipGoods),
        Then{[](R& page) {
            // Equal sort values keep the order of the answer, because the sort is stable: 2, 1, 1
            // becomes 1, 1, 2 with the two ones as they came. This is the closing step since it
            // needs both lists filled.
            std::ranges::stable_sort(page.basicVipGoods, {}, &VipGoods::sort);
            std::ranges::stable_sort(page.standardVipGoods, {}, &VipGoods::sort);
        }},
    };
}

constexpr auto Table(Of<FavorableVipGoods>)
{
    using R = FavorableVipGoods;
    return Record{
        kBreaksAll,
        Member("marketGoodsId", &R::marketGoodsId, 0),
        Member("goodsName", &R::goodsName),
        Member("subscript", &R::subscript),
        Member("desc", &R::desc),
        Member("localUnit", &R::localUnit),
        Member("planCode", &R::planCode),
        Member("localPrice", &R::localPrice),
        Member("underlinedPrice", &R::underlinedPrice),
        List("giveConfigs", &R::giveConfigs),
    };
}

VipGoodsPreferential GetTerms(const VipGoods& goods, int offer)
{
    // std::ssize is signed, so a negative offer compares as expected. With two offers, 0 and 1
    // pick one of them, while -1 and 2 fall through to the goods' own terms.
    if (offer >= 0 && offer < std::ssize(goods.preferentialList))
        return goods.preferentialList[offer];
    // Fields not set below keep their defaults, among them limitedTime 0, an empty planCode and
    // preferentialId 0, so these terms carry no offer's identity.
    VipGoodsPreferential own;
    own.desc = goods.desc;
    own.description = goods.description;
    own.localPrice = goods.localPrice;
    own.localUnit = goods.localUnit;
    own.subscript = goods.subscript;
    return own;
}

std::wstring FormatLocalPrice(int price, const std::string& unit)
{
    // Rupiah are shown without decimals, and the division drops the remainder: 1500050 gives
    // 15000.
    if (unit == "IDR")
        return std::to_wstring(price / 100);
    // The sign is added by hand because -5 / 100 is 0 and would lose it; -5 has to give -0.05. A
    // single digit gets a zero before it, so 1205 gives 12.05 and not 12.5. Taking the absolute
    // value of the parts, not of the whole price, keeps the lowest int from overflowing.
    const std::wstring cents = std::to_wstring(std::abs(price % 100));
    return (price < 0 ? L"-" : L"") + std::to_wstring(std::abs(price / 100)) + (cents.size() < 2 ? L".0" : L".") +
           cents;
}

std::optional<VipGoodsPage> vip_pay_parser::ParseVipGoods(const std::string& answer)
{
    return ParsePage<VipGoodsPage>({.parser = "pay::vip_pay_parser::ParseVipGoods"}, answer);
}

// The result is no optional, so a caller has to judge by the fields; marketGoodsId is -1 in a
// record that nothing has filled.
FavorableVipGoods vip_pay_parser::ParsePlayingBottomLeftExpriedVipDiscount(const std::string& answer)
{
    return ParseRecord<FavorableVipGoods>({.parser = "pay::vip_pay_parser::ParsePlayingBottomLeftExpriedVipDiscount"},
                                          answer);
}

} // namespace pay
