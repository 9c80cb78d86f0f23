#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// What the VIP shop sells. All prices are in hundredths of the currency unit `localUnit`.
namespace pay {

struct VipBanner {
    int displayWords = 0;
    std::int64_t id = 0;
    std::string img;
    std::string jumpType;
    int needLogin = 0;
    std::string parameter;
    std::string url;
    std::string words;
};

// A gift that comes with goods.
struct GiveConfig {
    int giveQuantity = -1;
    int giveType = -1;
};

// A preferential offer of goods.
struct VipGoodsPreferential {
    std::string desc;
    std::string description;
    std::uint64_t limitedTime = 0; // end of the offer on the server's clock in milliseconds; 0: no end
    int localCrossedPrice = 0;
    int localPrice = 0;
    std::string localUnit;
    int offerType = 0;
    std::string oldPurchaseToken;
    std::string planCode;
    std::string popupDesc;
    std::string popupSubtitle;
    std::int64_t preferentialId = 0;
    std::string subscribeGoodsCode;
    std::int64_t subscribeGoodsId = 0;
    std::string subscript; // short label
    int useScene = 0;
};

struct VipGoods {
    std::string desc;
    std::string description;
    bool eligibled = false;
    std::vector<GiveConfig> giveConfigs;
    std::string goodsCode;
    std::int64_t goodsId = -1;
    std::string goodsName;
    std::string interval;
    int localPrice = -1;
    std::string localUnit;
    std::int64_t marketGoodsId = -1;
    int num = -1;
    std::vector<VipGoodsPreferential> preferentialList;
    int sort = -1;
    bool subscribe = false;
    std::string subscript; // short label
    int vipLevelId = -1;
};

// The shop's page; both lists of goods are in the order of their `sort`.
struct VipGoodsPage {
    std::vector<VipBanner> banners;
    std::vector<VipGoods> basicVipGoods;
    bool canManageSub = false;
    std::vector<VipGoods> standardVipGoods;
};

// What the player offers to a member whose time has run out.
struct FavorableVipGoods {
    std::int64_t marketGoodsId = -1;
    std::string goodsName;
    std::string subscript;
    std::string desc;
    std::string localUnit;
    std::string planCode;
    int localPrice = 0;
    int underlinedPrice = 0;
    std::vector<GiveConfig> giveConfigs;
};

// The price and texts of the goods' offer with that index; for any other index their own, without plan or end.
VipGoodsPreferential GetTerms(const VipGoods& goods, int offer);

// A price for display, without its unit.
std::wstring FormatLocalPrice(int price, const std::string& unit);

namespace vip_pay_parser {
std::optional<VipGoodsPage> ParseVipGoods(const std::string& answer);
FavorableVipGoods ParsePlayingBottomLeftExpriedVipDiscount(const std::string& answer);
} // namespace vip_pay_parser

} // namespace pay
