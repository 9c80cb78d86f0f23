/*
 * Reads the answers about paying, discounts, redeemed codes and subscriptions, and describes the
 * requests that are written as JSON. Lists and plain records are filled by helpers that work from
 * the Table of the wanted type. The parsers for a pay link, a code and a payment instead give
 * Judge a callback that looks at the data, and then interpret the verdict themselves.
 */
#include "ZQClient/data/pay/VipPayStruct.h"

#include "ZQClient/data/json/Answer.h"

namespace pay {

using namespace data;

constexpr auto Table(Of<PayChannel>)
{
    using R = PayChannel;
    return Record{
        kIsLeftOut,
        Member("channelCode", &R::channelCode),
        Member("channelName", &R::channelName),
        Member("id", &R::id, 0),
        Member("logo", &R::logo),
        Member("payScene", &R::payScene),
        Member("payTypeCode", &R::payTypeCode),
        Member("pingPongWallet", &R::pingPongWallet),
        Member("scene", &R::scene, 0),
        Member("sort", &R::sort, 0),
    };
}

constexpr auto Table(Of<VipPayLink>)
{
    using R = VipPayLink;
    return Record{
        kBreaksAll,
        Member("orderSn", &R::orderSn),
        Member("paymentUrl", &R::paymentUrl),
    };
}

// noTimeLimit is no key of the answer; the closing step derives it from limitedTime once that is
// read: 0 gives true, 1700000000000 gives false.
constexpr auto Table(Of<VipDiscountGoods>)
{
    using R = VipDiscountGoods;
    return Record{
        kBreaksAll,
        Member("vipLevelId", &R::vipLevelId, 0),
        Member("popupTitle", &R::popupTitle),
        Member("popupSubtitle", &R::popupSubtitle),
        Member("marketGoodsId", &R::marketGoodsId, 0),
        Member("preferentialId", &R::preferentialId, 0),
        Member("goodsId", &R::goodsId, 0),
        Member("goodsCode", &R::goodsCode),
        Member("subscript", &R::subscript),
        Member("localUnit", &R::localUnit),
        Member("planCode", &R::planCode),
        Member("localPrice", &R::localPrice),
        Member("underlinedPrice", &R::underlinedPrice),
        Member("limitedTime", &R::limitedTime),
        Then{[](R& offer) { offer.noTimeLimit = offer.limitedTime == 0; }},
    };
}

constexpr auto Table(Of<SubscribedGoods>)
{
    using R = SubscribedGoods;
    return Record{
        kBreaksAll,
        Member("expiredTime", &R::expiredTime),
        Member("goodsName", &R::goodsName),
        Member("signChannel", &R::signChannel),
        Member("signNo", &R::signNo),
    };
}

constexpr auto Table(Of<VipPrePayRequest>)
{
    using R = VipPrePayRequest;
    return Record{
        kBreaksAll,
        Member("goodsCode", &R::goodsCode),
        Member("goodsId", &R::goodsId),
        Member("localUnit", &R::localUnit),
        Member("marketId", &R::marketId),
        Member("packageName", &R::packageName),
        Member("payMethod", &R::payMethod),
        Member("planCode", &R::planCode),
        Member("price", &R::price),
    };
}

constexpr auto Table(Of<PreferentialAckItem>)
{
    using R = PreferentialAckItem;
    return Record{
        kBreaksAll,
        Member("endTime", &R::endTime),
        Member("marketVipGoodsId", &R::marketVipGoodsId),
        Member("preferentialId", &R::preferentialId),
        Member("startTime", &R::startTime),
        Member("userId", &R::userId),
    };
}

// The items go into an object under the key list, not into a bare array, and each has the table of
// PreferentialAckItem above.
constexpr auto Table(Of<PreferentialAckRequest>)
{
    return Record{
        kBreaksAll,
        List("list", &PreferentialAckRequest::list),
    };
}

constexpr auto Table(Of<VipCodeRequest>)
{
    using R = VipCodeRequest;
    return Record{
        kBreaksAll,
        Member("code", &R::code),
        Member("userId", &R::userId),
    };
}

namespace vip_pay_parser {

std::optional<std::vector<PayChannel>> ParsePayChannels(const std::string& answer)
{
    return ParseList<PayChannel>({.parser = "pay::vip_pay_parser::ParsePayChannels"}, answer);
}

VipPayLink ParseVipGoodPayLink(const std::string& answer, std::string& message)
{
    VipPayLink link;
    const Judgement judgement =
        Judge({.parser = "pay::vip_pay_parser::ParseVipGoodPayLink"}, answer, [&](const JsonValue& data) {
            // Data that is no object leaves the link empty, and the false returned below tells
            // Judge that it did not fit.
            if (data.is_object())
                ReadValue(data, link);
            return data.is_object();
        });
    // Without a message from the service the caller's string keeps its old text. The link is
    // returned whatever the verdict, so check its fields before using it.
    if (!judgement.message.empty())
        message = judgement.message;
    return link;
}

int IsSubmitVipSuccess(const std::string& answer, std::wstring& text_id)
{
    const AnswerRules rules{
        .parser = "pay::vip_pay_parser::IsSubmitVipSuccess", .wrong_code = nullptr, .needs_message = false};
    // Set first, so that codes without a text of their own have one to fall back on and back()
    // below has a character to replace. It is set on success too, so look at the returned days
    // before using it.
    text_id = L"STRID_VIP_REDEEM_ERR_0";
    int days = -1;
    const Judgement judgement = Judge(rules, answer, [&](const JsonValue& data) {
        // Data that is no number is accepted but leaves days at -1, which counts as failed.
        if (data.is_number())
            ReadValue(data, days);
        return true;
    });

    // B10000 to B10004 each have a text of their own.
    const std::string& code = judgement.code;
    // The length check admits exactly one character after the prefix, which then replaces the last
    // one of text_id: B10003 gives STRID_VIP_REDEEM_ERR_3, while B10005 and B100012 keep the
    // ending 0.
    if (code.size() == 6 && code.starts_with("B1000") && code.back() >= '0' && code.back() <= '4')
        text_id.back() = code.back();
    else if (code == kSignInAgain)
        text_id = WhyNot(answer);
    else if (!judgement.good && !code.empty() && code != rules.success)
        LogAnswer(rules, "parse json failed: ", answer);
    return days;
}

int IsVipPaySuccess(const std::string& answer)
{
    const AnswerRules rules{
        .parser = "pay::vip_pay_parser::IsVipPaySuccess", .wrong_code = nullptr, .needs_message = false};
    int state = 0;
    const Judgement judgement = Judge(rules, answer, [&](const JsonValue& data) {
        // Data that is no bool leaves state at 0, so the caller asks again instead of giving the
        // order up.
        if (data.is_bool())
            state = data.get_bool() ? 1 : -1;
        return true;
    });
    // These two answers are not taken as a verdict on the order, so they do not turn it into a
    // failed one.
    const bool is_of_order = answer != "invalidate" && judgement.code != kSignInAgain;
    // A refusal of the order outranks the data: it gives -1 even where state is 0 or 1.
    return WorthOf(answer) == Worth::Refused && is_of_order ? -1 : state;
}

VipDiscountGoods ParsePlayEndExpriedVipDiscount(const std::string& answer)
{
    return ParseRecord<VipDiscountGoods>({.parser = "pay::vip_pay_parser::ParsePlayEndExpriedVipDiscount"}, answer);
}

VipDiscountGoods ParseVipDiscountNews(const std::string& answer)
{
    return ParseAnswer<VipDiscountGoods>(
        {.parser = "pay::vip_pay_parser::ParseVipDiscountNews"}, answer,
        [](const JsonValue& data, VipDiscountGoods& offer) {
            if (!data.is_object())
                return false;
            // The table goes first because it handles preferentialId under its usual key; in the
            // other order that read could replace the id taken from the special key.
            ReadValue(data, offer);
            // Here the offer's id goes by another name.
            Member("marketVipGoodsPreferentialId", &VipDiscountGoods::preferentialId, 0).Read(data.get_object(), offer);
            return true;
        });
}

std::optional<std::vector<SubscribedGoods>> ParseSubscribedVipGoods(const std::string& answer)
{
    return ParseList<SubscribedGoods>({.parser = "pay::vip_pay_parser::ParseSubscribedVipGoods"}, answer);
}

// Judge gets no callback here, so the verdict alone decides and the data are not examined.
bool IsSubscribedVipGoodCancelSuccess(const std::string& answer)
{
    return Judge({.parser = "pay::vip_pay_parser::IsSubscribedVipGoodCancelSuccess"}, answer).good;
}

} // namespace vip_pay_parser

} // namespace pay

// The tables that these three need exist only in this file, so the functions are instantiated here
// for callers elsewhere to link to. They stand outside namespace pay because the template belongs
// to data.
template std::string data::ToJson(const pay::VipPrePayRequest&);
template std::string data::ToJson(const pay::PreferentialAckRequest&);
template std::string data::ToJson(const pay::VipCodeRequest&);
