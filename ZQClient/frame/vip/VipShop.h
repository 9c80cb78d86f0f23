#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "ZQClient/data/pay/VipGoodsStruct.h"
#include "ZQClient/data/pay/VipPayStruct.h"

// What the purchase window sells, and at which price. It knows no windows. Times are milliseconds of the service's
// clock, 0 while that is unknown.
class CVipShop {
public:
    enum Scene { SCENE_SHOP = 1, SCENE_LEAVING = 2 };      // where an offer is made
    using Key = std::pair<std::int64_t, std::string>;      // goods, and the plan of one of their offers
    using OfferId = std::pair<std::int64_t, std::int64_t>; // goods and offer

    struct Item {
        pay::VipGoods goods;
        int offer = -1; // the one that holds

        // The price and texts that are shown and ordered: the offer's, or else the goods' own.
        pay::VipGoodsPreferential GetTerms() const { return pay::GetTerms(goods, offer); }
        bool CanBePaidBy(const pay::PayChannel& channel) const;
        pay::VipPrePayRequest MakeOrder(const pay::PayChannel& channel) const;
    };

    // The offer that the viewer has come for goes into its goods, while it lasts; a key may name it instead.
    void Fill(std::vector<pay::VipGoods> goods, pay::VipDiscountGoods discount, const Key& key, std::uint64_t now);

    const std::vector<Item>& GetItems() const { return items_; }
    const pay::VipDiscountGoods& GetDiscount() const { return discount_; }
    int Find(std::int64_t goods_id) const; // -1: not sold
    // The first moment after now at which a price changes; 0: none.
    std::uint64_t GetNextEnd(std::uint64_t now) const;

    // For who leaves: an offer that is not among those seen and lasts long enough to be read. Without one, offer is -1.
    Item FindRetainOffer(const std::vector<OfferId>& seen, std::uint64_t now) const;
    // Makes it the offer that holds and gives the goods' index; -1 when it is gone or over.
    int TakeOffer(const OfferId& id, std::uint64_t now);

private:
    void MergeDiscountGoods(std::vector<pay::VipGoods>& goods, const pay::VipDiscountGoods& discount,
                            std::uint64_t now);

    std::vector<Item> items_;
    pay::VipDiscountGoods discount_;
};

// The page of each payment channel in a row of these widths.
std::vector<int> PaginatePayments(const std::vector<int>& widths, int page_width);
