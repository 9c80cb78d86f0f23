#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// How goods are paid for, the offers around them, and what a user has subscribed to.
namespace pay {

struct PayChannel {
    std::string channelCode;
    std::string channelName;
    std::int64_t id = -1;
    std::string logo;
    std::string payScene;
    std::string payTypeCode;
    bool pingPongWallet = false;
    int scene = -1;
    int sort = -1;
};

struct VipPayLink {
    std::string orderSn;
    std::string paymentUrl;
};

// A discount shown in a pop-up; there is one when `marketGoodsId` is above 0.
struct VipDiscountGoods {
    int vipLevelId = -1;
    std::string popupTitle;
    std::string popupSubtitle;
    std::int64_t marketGoodsId = -1;
    std::int64_t preferentialId = -1;
    std::int64_t goodsId = -1;
    std::string goodsCode;
    std::string subscript;
    std::string localUnit;
    std::string planCode;
    int localPrice = 0;
    int underlinedPrice = 0;
    std::uint64_t limitedTime = 0; // end of the offer on the server's clock in milliseconds
    bool noTimeLimit = false;
};

struct SubscribedGoods {
    std::uint64_t expiredTime = 0;
    std::string goodsName;
    std::string signChannel;
    std::string signNo; // names the subscription when it is cancelled
};

// Orders goods. Written with data::ToJson.
struct VipPrePayRequest {
    std::string goodsCode;
    std::int64_t goodsId = -1;
    std::string localUnit;
    std::int64_t marketId = -1;
    std::string packageName;
    std::string payMethod;
    std::string planCode;
    int price = -1;
};

// A preferential offer that the user has seen.
struct PreferentialAckItem {
    std::uint64_t endTime = 0;
    std::int64_t marketVipGoodsId = 0;
    std::int64_t preferentialId = 0;
    std::uint64_t startTime = 0;
    std::uint64_t userId = 0;
};

// Written with data::ToJson.
struct PreferentialAckRequest {
    std::vector<PreferentialAckItem> list;
};

// Redeems a code. Written with data::ToJson.
struct VipCodeRequest {
    std::string code;
    std::uint64_t userId = UINT64_MAX;
};

namespace vip_pay_parser {

std::optional<std::vector<PayChannel>> ParsePayChannels(const std::string& answer);

// `message` gets the service's message when the order was refused.
VipPayLink ParseVipGoodPayLink(const std::string& answer, std::string& message);

// The days won by a redeemed code; below 1 it failed, and `text_id` names the text that tells why.
int IsSubmitVipSuccess(const std::string& answer, std::wstring& text_id);

// 1 paid and delivered, -1 failed, 0 ask again: it is not decided yet, or this is no answer of the service.
int IsVipPaySuccess(const std::string& answer);

VipDiscountGoods ParsePlayEndExpriedVipDiscount(const std::string& answer);
VipDiscountGoods ParseVipDiscountNews(const std::string& answer);
std::optional<std::vector<SubscribedGoods>> ParseSubscribedVipGoods(const std::string& answer);
bool IsSubscribedVipGoodCancelSuccess(const std::string& answer);

} // namespace vip_pay_parser

} // namespace pay
