#include "standin/Accounts.h"
#include "standin/Records.h"

#include <algorithm>

#include "standin/Cipher.h"

// Membership: goods, offers, orders, codes and subscriptions.
namespace standin {

namespace json = boost::json;

namespace {

const json::object& Shop(const Call& call)
{
    return call.GetCatalogue().Membership();
}

std::string Said(const Call& call, const json::value& words)
{
    return json::value_to<std::string>(words.at(static_cast<std::size_t>(call.language)));
}

std::string CodeOf(const json::object& goods)
{
    return "vip" + json::serialize(goods.at("days"));
}

// Offers end a while after the hour in which they are asked for, so that every answer of that hour agrees.
std::int64_t Ends(const json::value& offer)
{
    constexpr std::int64_t hour = 3600 * 1000;
    return Now() / hour * hour + offer.at("hours").to_number<std::int64_t>() * hour;
}

int OfferId(const json::object& goods)
{
    return 500 + goods.at("id").to_number<int>();
}

json::object Offer(const Call& call, const json::object& goods)
{
    const json::value& offer = goods.at("offer");
    return {{"desc", Said(call, goods.at("desc"))},
            {"description", Said(call, Shop(call).at("description"))},
            {"limitedTime", Ends(offer)},
            {"localCrossedPrice", offer.at("crossed")},
            {"localPrice", offer.at("price")},
            {"localUnit", Shop(call).at("unit")},
            {"offerType", 1},
            {"oldPurchaseToken", ""},
            {"planCode", "plan-" + CodeOf(goods)},
            {"popupDesc", Said(call, offer.at("title"))},
            {"popupSubtitle", Said(call, offer.at("subtitle"))},
            {"preferentialId", OfferId(goods)},
            {"subscribeGoodsCode", CodeOf(goods)},
            {"subscribeGoodsId", goods.at("id")},
            {"subscript", Said(call, offer.at("subscript"))},
            {"useScene", offer.at("scene")}};
}

json::value GoodsList(Call& call)
{
    json::array list;
    int sort = 0;
    for (const json::value& value : Shop(call).at("goods").as_array()) {
        const json::object& goods = value.as_object();
        json::array gifts;
        if (goods.at("gift").to_number<int>() > 0)
            gifts.push_back({{"giveQuantity", goods.at("gift")}, {"giveType", 3}});
        json::array offers;
        if (goods.contains("offer"))
            offers.push_back(Offer(call, goods));
        list.push_back({{"goodsId", goods.at("id")},
                        {"goodsCode", CodeOf(goods)},
                        {"goodsName", Said(call, goods.at("name"))},
                        {"marketGoodsId", goods.at("id")},
                        {"localPrice", goods.at("price")},
                        {"localUnit", Shop(call).at("unit")},
                        {"sort", ++sort},
                        {"num", 1},
                        {"interval", json::serialize(goods.at("days"))},
                        {"subscribe", goods.at("renews")},
                        {"eligibled", true},
                        {"subscript", ""},
                        {"desc", Said(call, goods.at("desc"))},
                        {"description", Said(call, Shop(call).at("description"))},
                        {"vipLevelId", 1},
                        {"giveConfigs", gifts},
                        {"preferentialList", offers}});
    }
    return {{"banners", json::array()},
            {"basicVipGoods", list},
            {"standardVipGoods", json::array()},
            {"canManageSub", true}};
}

json::value PayChannels(Call& call)
{
    json::array list;
    for (const json::value& channel : Shop(call).at("channels").as_array()) {
        const std::string code = json::value_to<std::string>(channel.at("code"));
        const int number = static_cast<int>(list.size()) + 1;
        list.push_back({{"id", number},
                        {"channelCode", code},
                        {"channelName", Said(call, channel.at("name"))},
                        {"logo", call.Address("/pictures/" + code + "/logo.png")},
                        {"payScene", "vip"},
                        {"payTypeCode", code},
                        {"pingPongWallet", false},
                        {"scene", channel.at("scene")},
                        {"sort", number}});
    }
    return list;
}

const json::object& GoodsById(const Call& call, std::int64_t id)
{
    for (const json::value& goods : Shop(call).at("goods").as_array()) {
        if (goods.at("id").to_number<std::int64_t>() == id)
            return goods.as_object();
    }
    throw Refusal{"A0404", "This is no longer sold."};
}

json::value Order(Call& call)
{
    call.RequireUser();
    const json::object& goods = GoodsById(call, call.Number("goodsId"));
    const bool offered = goods.contains("offer") && !call.Text("planCode").empty();
    const std::int64_t price = (offered ? goods.at("offer").at("price") : goods.at("price")).to_number<std::int64_t>();
    if (call.Number("price") != price)
        throw Refusal{"A0440", "The price has changed."};
    const std::string number = "VO" + std::to_string(Now()) + cipher::ToHex(cipher::RandomBytes(3));
    call.service.GetStore().Change([&](accounts::State& state) {
        state.at("orders").as_object()[number] = {{"user", call.user},
                                                  {"goods", goods.at("id")},
                                                  {"channel", call.Text("payMethod")},
                                                  {"state", "open"},
                                                  {"made", Now()}};
    });
    return {{"orderSn", number}, {"paymentUrl", call.Address("/pc-pay-portlet?orderSn=" + number)}};
}

json::value OrderState(Call& call)
{
    call.RequireUser();
    return call.service.GetStore().Change([&](accounts::State& state) -> json::value {
        json::value* order = state.at("orders").as_object().if_contains(call.request.Parameter("orderSn"));
        if (!order || order->at("user") != json::value(call.user))
            return false;
        order->as_object()["asked"] = Now(); // so its code has come to the viewer
        if (order->at("state") == "open")
            return nullptr;
        return order->at("state") == "paid";
    });
}

// VEMO-<days>-<anything> is worth so many days, once.
json::value UseCode(Call& call)
{
    const std::string code = call.Text("code");
    const int days = code.starts_with("VEMO-") ? std::atoi(code.c_str() + 5) : 0;
    if (days < 1 || days > 400)
        throw Refusal{"B10001", "There is no such code."};
    call.RequireUser();
    return call.service.GetStore().Change([&](accounts::State& state) {
        json::value& used = state["usedCodes"];
        if (!used.is_object())
            used = json::object();
        if (used.as_object().contains(code))
            throw Refusal{"B10002", "This code was used before."};
        used.as_object()[code] = call.user;
        accounts::AddMembership(accounts::Get(state, call.user), days);
        return json::value(days);
    });
}

// The offer that a pop-up shows, under the names that its reader uses; null when the viewer is a member.
json::value PopUp(Call& call, std::int64_t goodsId, const char* offerName)
{
    const bool member = call.user != 0 && call.Look([](const json::object& user) {
        return user.at("vip").at("expireTime").to_number<std::int64_t>() > Now();
    });
    if (member)
        return nullptr;
    const json::object& goods = GoodsById(call, goodsId);
    const json::value& offer = goods.at("offer");
    return {{"vipLevelId", 1},
            {"popupTitle", Said(call, offer.at("title"))},
            {"popupSubtitle", Said(call, offer.at("subtitle"))},
            {"marketGoodsId", goods.at("id")},
            {offerName, OfferId(goods)},
            {"goodsId", goods.at("id")},
            {"goodsCode", CodeOf(goods)},
            {"subscript", Said(call, offer.at("subscript"))},
            {"localUnit", Shop(call).at("unit")},
            {"planCode", "plan-" + CodeOf(goods)},
            {"localPrice", offer.at("price")},
            {"underlinedPrice", offer.at("crossed")},
            {"limitedTime", Ends(offer)}};
}

json::value TrialEndOffer(Call& call)
{
    return PopUp(call, 11, "preferentialId");
}

// Only for who has been a member.
json::value ExpiredOffer(Call& call)
{
    if (call.user == 0 || call.Look([](const json::object& user) { return user.at("vip").at("level") == 0; }))
        return nullptr;
    return PopUp(call, 12, "marketVipGoodsPreferentialId");
}

json::value BestGoods(Call& call)
{
    const json::object& goods = GoodsById(call, 12);
    return {{"marketGoodsId", goods.at("id")},
            {"goodsName", Said(call, goods.at("name"))},
            {"subscript", Said(call, goods.at("offer").at("subscript"))},
            {"desc", Said(call, goods.at("desc"))},
            {"localUnit", Shop(call).at("unit")},
            {"planCode", "plan-" + CodeOf(goods)},
            {"localPrice", goods.at("offer").at("price")},
            {"underlinedPrice", goods.at("offer").at("crossed")},
            {"giveConfigs", {{{"giveQuantity", goods.at("gift")}, {"giveType", 3}}}}};
}

json::value Seen(Call&)
{
    return nullptr;
}

json::value Subscriptions(Call& call)
{
    return call.Look([&](const json::object& user) {
        json::array list;
        for (const json::value& subscription : user.at("subscriptions").as_array()) {
            const json::object& goods = GoodsById(call, subscription.at("goods").to_number<std::int64_t>());
            list.push_back({{"expiredTime", subscription.at("until")},
                            {"goodsName", "VIP, " + Said(call, goods.at("name"))},
                            {"signChannel", subscription.at("channel")},
                            {"signNo", subscription.at("signNo")}});
        }
        return list;
    });
}

json::value CancelSubscription(Call& call)
{
    call.Change([&](json::object& user) {
        json::array& list = user.at("subscriptions").as_array();
        const auto found = std::ranges::find_if(
            list, [&](const json::value& one) { return one.at("signNo") == json::value(call.Text("signNo")); });
        if (found == list.end())
            throw Refusal{"A0404", "There is no such subscription."};
        list.erase(found);
    });
    return nullptr;
}

constexpr Endpoint kEndpoints[] = {
    {"GET", "/commodity/pc/market/vip/goods/list", GoodsList},
    {"GET", "/order/h5/pay_channel/list", PayChannels},
    {"POST", "/order/h5/vip/aggregation/prePay", Order},
    {"GET", "/order/h5/vip/user/deliverStatus", OrderState},
    {"POST", "/user/pc/vipcode/submitVipCode", UseCode},
    {"GET", "/commodity/pc/market/vip/goods/playVipDiscountPopup", TrialEndOffer},
    {"GET", "/user/pc/popup/expiredVipDiscount/info", ExpiredOffer},
    {"GET", "/commodity/pc/market/vip/goods/most_favorable", BestGoods},
    {"POST", "/commodity/pc/preferentialLog/ack", Seen},
    {"GET", "/order/h5/vip/user/subscribe_goods", Subscriptions},
    {"POST", "/order/h5/vip/subscription/cancel", CancelSubscription},
};

} // namespace

std::span<const Endpoint> MembershipEndpoints()
{
    return kEndpoints;
}

bool Pay(Service& service, const std::string& orderNumber, bool succeeds, int late)
{
    return service.GetStore().Change([&](accounts::State& state) {
        json::value* order = state.at("orders").as_object().if_contains(orderNumber);
        if (!order || order->at("state") == "paid") // who has failed may try again
            return order != nullptr;
        order->at("state") = succeeds ? "paid" : "failed";
        if (!succeeds)
            return true;
        order->as_object()["charged"] = Now();
        order->as_object()["paid"] = Now() + late * 1000; // when the profile tells of it
        for (const json::value& goods : service.GetCatalogue().Membership().at("goods").as_array()) {
            if (goods.at("id") != order->at("goods"))
                continue;
            json::object& user = accounts::Get(state, order->at("user").to_number<std::uint64_t>());
            const json::value before = user.at("vip").at("expireTime");
            accounts::AddMembership(user, goods.at("days").to_number<int>() + goods.at("gift").to_number<int>());
            user.at("vip").as_object()["profile"] = {{"expireTime", before}, {"until", Now() + late * 1000}};
            if (goods.at("renews").as_bool())
                user.at("subscriptions")
                    .as_array()
                    .push_back({{"goods", goods.at("id")},
                                {"channel", order->at("channel")},
                                {"signNo", "S" + orderNumber},
                                {"until", user.at("vip").at("expireTime")}});
        }
        return true;
    });
}

} // namespace standin
