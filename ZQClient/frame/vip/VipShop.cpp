/*
 * Keeps the goods on sale and decides which offer sets the price of each. Fill merges the offer
 * the viewer came for, then notes for each item the position of its shop offer; terms, orders and
 * GetNextEnd all follow that position. FindRetainOffer proposes another offer to who leaves, and
 * TakeOffer makes it the one that holds. Because Item::offer is an index, an item's
 * preferentialList must not be reordered after Fill.
 */
#include "ZQClient/frame/vip/VipShop.h"

#include <algorithm>

using pay::VipGoods;
using Offer = pay::VipGoodsPreferential;

namespace {

constexpr int kPaysRenewing = 2; // bits of a channel's scene
constexpr int kPaysOnce = 4;
constexpr std::uint64_t kTimeToDecide = 20'000;

// Gives the first match or -1. The member may also be a function: with a test as member and true
// as value, it finds the first element that passes.
template <typename Range, typename Value, typename Member>
int IndexOf(const Range& range, const Value& value, Member member)
{
    const auto found = std::ranges::find(range, value, member);
    return found == range.end() ? -1 : static_cast<int>(found - range.begin());
}

pay::VipDiscountGoods ToDiscount(std::int64_t goods_id, const Offer& offer)
{
    // An end of 0 means no limit and must be passed on as noTimeLimit, or MergeDiscountGoods would
    // take it for long past.
    return {.popupTitle = offer.popupDesc,
            .popupSubtitle = offer.popupSubtitle,
            .marketGoodsId = goods_id,
            .preferentialId = offer.preferentialId,
            .goodsId = offer.subscribeGoodsId,
            .goodsCode = offer.subscribeGoodsCode,
            .subscript = offer.subscript,
            .localUnit = offer.localUnit,
            .planCode = offer.planCode,
            .localPrice = offer.localPrice,
            .underlinedPrice = offer.localCrossedPrice,
            .limitedTime = offer.limitedTime,
            .noTimeLimit = offer.limitedTime == 0};
}

Offer ToOffer(const VipGoods& goods, const pay::VipDiscountGoods& discount)
{
    // Starts from the goods' own terms, so whatever a discount does not carry keeps the goods'
    // value.
    Offer offer = pay::GetTerms(goods, -1);
    offer.limitedTime = discount.limitedTime;
    offer.localCrossedPrice = discount.underlinedPrice;
    offer.localPrice = discount.localPrice;
    offer.localUnit = discount.localUnit;
    offer.planCode = discount.planCode;
    offer.popupDesc = discount.popupTitle;
    offer.popupSubtitle = discount.popupSubtitle;
    offer.preferentialId = discount.preferentialId;
    offer.subscribeGoodsCode = discount.goodsCode;
    offer.subscribeGoodsId = discount.goodsId;
    offer.subscript = discount.subscript;
    return offer;
}

} // namespace

// A scene of 6 has both bits and takes any goods; a scene of 2 takes only goods that renew.
bool CVipShop::Item::CanBePaidBy(const pay::PayChannel& channel) const
{
    return (channel.scene & (goods.subscribe ? kPaysRenewing : kPaysOnce)) != 0;
}

pay::VipPrePayRequest CVipShop::Item::MakeOrder(const pay::PayChannel& channel) const
{
    // The same terms that are shown, so the price ordered is the price seen.
    const Offer terms = GetTerms();
    return {.goodsCode = goods.goodsCode,
            .goodsId = goods.goodsId,
            .localUnit = terms.localUnit,
            .marketId = goods.marketGoodsId,
            .packageName = {},
            .payMethod = channel.channelCode,
            .planCode = terms.planCode,
            .price = terms.localPrice};
}

void CVipShop::Fill(std::vector<VipGoods> goods, pay::VipDiscountGoods discount, const Key& key, std::uint64_t now)
{
    const int named = IndexOf(goods, key.first, &VipGoods::marketGoodsId);
    // A key counts only when the discount has no plan of its own. For the key {7, "A"}, the offer
    // with plan "A" of goods 7 becomes the discount; if there is none, the discount stays as it
    // came.
    if (named >= 0 && !key.second.empty() && discount.planCode.empty()) {
        const std::vector<Offer>& offers = goods[named].preferentialList;
        if (const int plan = IndexOf(offers, key.second, &Offer::planCode); plan >= 0)
            discount = ToDiscount(key.first, offers[plan]);
    }
    MergeDiscountGoods(goods, discount, now);

    items_.clear();
    for (VipGoods& one : goods) {
        // Comes after the merge, which changes positions, and before the goods are moved into the
        // item.
        const int offer = IndexOf(one.preferentialList, int{SCENE_SHOP}, &Offer::useScene);
        items_.push_back({std::move(one), offer});
    }
}

void CVipShop::MergeDiscountGoods(std::vector<VipGoods>& goods, const pay::VipDiscountGoods& discount,
                                  std::uint64_t now)
{
    discount_ = {};
    const int index = IndexOf(goods, discount.marketGoodsId, &VipGoods::marketGoodsId);
    // While the clock is unknown, now is 0 and no discount counts as over.
    if (discount.marketGoodsId < 1 || index < 0 || (!discount.noTimeLimit && discount.limitedTime < now))
        return;
    discount_ = discount;
    std::vector<Offer>& offers = goods[index].preferentialList;
    // An offer already in the list keeps its listed terms and only changes places. With offers 11,
    // 12, 13 and discount 13 the order becomes 13, 12, 11. It has to be in front because Fill
    // takes the first offer for the shop.
    if (const int known = IndexOf(offers, discount.preferentialId, &Offer::preferentialId); known >= 0)
        std::swap(offers.front(), offers[known]);
    else
        offers.insert(offers.begin(), ToOffer(goods[index], discount));
    offers.front().useScene = SCENE_SHOP;
}

int CVipShop::Find(std::int64_t goods_id) const
{
    return IndexOf(items_, goods_id, [](const Item& item) { return item.goods.marketGoodsId; });
}

std::uint64_t CVipShop::GetNextEnd(std::uint64_t now) const
{
    std::uint64_t next = 0;
    const auto consider = [&](std::uint64_t end) {
        // Ends of 0 drop out, since now is at least 1 here. With now at 100 and ends at 0, 90, 250
        // and 180, the result is 180.
        if (now != 0 && end >= now && (next == 0 || end < next))
            next = end;
    };
    consider(discount_.limitedTime);
    for (const Item& item : items_)
        consider(item.GetTerms().limitedTime);
    return next;
}

CVipShop::Item CVipShop::FindRetainOffer(const std::vector<OfferId>& seen, std::uint64_t now) const
{
    for (const Item& item : items_) {
        const VipGoods& goods = item.goods;
        // With now at 100000, an offer that ends at 120000 is too short and one that ends at
        // 120001 will do.
        const auto is_fit = [&](const Offer& offer) {
            return offer.useScene == SCENE_LEAVING &&
                   (offer.limitedTime == 0 || offer.limitedTime > now + kTimeToDecide) &&
                   std::ranges::count(seen, OfferId{goods.marketGoodsId, offer.preferentialId}) == 0;
        };
        // Goods that carry the discount the viewer came for are passed over, whatever other offers
        // they have.
        const bool has_discount = discount_.marketGoodsId > 0 && goods.marketGoodsId == discount_.marketGoodsId;
        if (const int offer = IndexOf(goods.preferentialList, true, is_fit); offer >= 0 && !has_discount)
            return {goods, offer};
    }
    return {};
}

int CVipShop::TakeOffer(const OfferId& id, std::uint64_t now)
{
    const int index = Find(id.first);
    if (index < 0)
        return -1;
    const std::vector<Offer>& offers = items_[index].goods.preferentialList;
    const int offer = IndexOf(offers, id.second, &Offer::preferentialId);
    // Checked again, because the offer may have ended while the viewer was deciding.
    if (offer < 0 || (offers[offer].limitedTime != 0 && offers[offer].limitedTime < now))
        return -1;
    // Changes the item's terms, so a GetNextEnd asked for earlier may no longer hold.
    items_[index].offer = offer;
    return index;
}

// Fills pages from the left. Widths 40, 50, 30 on a page of 100 give 0, 0, 1, as 90 + 30 does not
// fit. A channel wider than the page gets one to itself, and the check of used keeps an empty page
// from coming before it.
std::vector<int> PaginatePayments(const std::vector<int>& widths, int page_width)
{
    std::vector<int> pages;
    int page = 0;
    int used = 0;
    for (const int width : widths) {
        if (used > 0 && used + width > page_width) {
            ++page;
            used = 0;
        }
        used += width;
        pages.push_back(page);
    }
    return pages;
}
