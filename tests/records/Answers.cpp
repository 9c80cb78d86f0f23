/*
 * Feeds the parsers with the texts a server or a broken connection may give, and checks what comes
 * out and what is logged. Answer() puts its text as the data into a successful answer, while the
 * other answers are written out in full. LoggedErrors collects what the parsers log, and Take()
 * hands over what has come since it was last asked, so each check sees only the lines of its own
 * answer.
 */
#include "Support.h"

#include "ZQClient/data/channel/CollectStruct.h"
#include "ZQClient/data/channel/DanmuStruct.h"
#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "ZQClient/data/channel/HistoryStruct.h"
#include "ZQClient/data/channel/NavigatorStruct.h"
#include "ZQClient/data/channel/PlayInfoStruct.h"
#include "ZQClient/data/channel/RankListStruct.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/data/update/UpdateStruct.h"

#include <doctest/doctest.h>

#include <functional>

// Each parser judges the same unusable answers, and each logs or keeps silent in its own way.
TEST_CASE("unusable answers give nothing and are logged as each parser does")
{
    using Parse = std::function<bool(const std::string&)>; // whether anything came of it
    // The parsers show failure in their own ways: no value, an empty list or text, or a zero
    // number. Each lambda turns its parser's way into false.
    const Parse ranks = [](const auto& text) { return channel::rank_list_parser::ParseRankListData(text).has_value(); };
    const Parse navigation = [](const auto& text) { return channel::navigator_parser::Parse(text).has_value(); };
    const Parse history = [](const auto& text) { return channel::historyparser::ParseHistoryData(text).has_value(); };
    const Parse comments = [](const auto& text) { return !channel::danmu_parser::ParseRealTimeDanmu(text).empty(); };
    const Parse detail = [](const auto& text) { return !channel::drama_parser::ParseDetail(text).episodeVo.empty(); };
    const Parse download = [](const auto& text) {
        return !channel::drama_parser::ParseDownloadSruct(text).newSign.empty();
    };
    const Parse user = [](const auto& text) { return login::login_parser::ParsePersonalInfo(text).userId != 0; };
    const Parse refresh = [](const auto& text) { return !login::refresh_token::ParseRefreshToken(text).empty(); };
    const Parse version = [](const auto& text) { return update::parser::ParseUpdateInfo(text).updateStatus != 0; };

    // Success has no common code: "0000" is wrong for the rank list but right for the download,
    // and "00000" is wrong for the comments. A missing msg matters too: with a wrong code the rank
    // list then logs an exception, while the history logs an ordinary failure.
    const struct {
        const char* what;
        Parse parse;
        std::string answer;
        std::string logged; // how the line begins; empty: none
    } cases[] = {
        {"not JSON", ranks, "<html>", ""},
        {"not JSON, user", user, "<html>", "login::login_parser::ParsePersonalInfo parse json failed: <html>"},
        {"no object", ranks, "[]", "channel::rank_list_parser::ParseRankListData parse json exception: "},
        {"no object, refresh", refresh, "[]", ""},
        {"no code", ranks, R"({"data":[]})", "channel::rank_list_parser::ParseRankListData parse json exception: "},
        {"code is a number", ranks, R"({"code":0,"data":[]})",
         "channel::rank_list_parser::ParseRankListData parse json exception: "},
        {"wrong code", ranks, R"({"code":"0000","msg":"m","data":[]})",
         R"(channel::rank_list_parser::ParseRankListData parse json failed: {"code":"0000","msg":"m","data":[]})"},
        {"wrong code without msg", ranks, R"({"code":"A1"})",
         "channel::rank_list_parser::ParseRankListData parse json exception: "},
        {"wrong code without msg, history", history, R"({"code":"A1"})",
         "channel::historyparser::ParseHistoryData parse json failed: "},
        {"wrong code, refresh", refresh, R"({"code":"A1","msg":"m"})",
         "login::refresh_token::ParseRefreshToken parse json wrong code: "},
        {"another parser's success", comments, R"({"code":"00000","msg":"","data":{"danmuList":[]}})",
         "channel::danmu_parser::ParseRealTimeDanmu parse json failed: "},
        {"no data", ranks, R"({"code":"00000"})",
         "channel::rank_list_parser::ParseRankListData parse json exception: "},
        {"no data, history", history, R"({"code":"00000"})", ""},
        {"data of another kind", ranks, Answer("{}"), ""},
        {"data of another kind, navigation", navigation, Answer("null"),
         "channel::navigator_parser::Parse parse json failed, get empty data.\n"},
        {"data of another kind, detail", detail, Answer("null"),
         "channel::drama_parser::ParseDetail parse json failed, null data: {"},
        {"no address, download", download, R"({"code":"0000","data":{"newSign":"x"}})",
         "channel::drama_parser::ParseDownloadSruct parse json key failed: "},
        {"broken record, version", version, Answer(R"({"updateInfo":{"updateStatus":"2"}})"), ""},
        {"invalidated", user, "invalidate", "login::login_parser::ParsePersonalInfo parse json failed: "},
    };
    // Silent rows follow logging ones, so Take() must be called in every round or a line would be
    // charged to the next row.
    LoggedErrors errors;
    for (const auto& one : cases) {
        CAPTURE(one.what);
        CHECK_FALSE(one.parse(one.answer));
        const std::string logged = errors.Take();
        CAPTURE(logged);
        CHECK(logged.starts_with(one.logged));
        // Every text starts with an empty one, so the check above says nothing about rows that
        // should be silent. This one catches a line they log after all.
        CHECK(logged.empty() == one.logged.empty());
    }
}

TEST_CASE("only who got no answer is told to look after the network")
{
    // Only the empty answer blames the network. An error page from a gateway or a code from the
    // server shows that something did answer, and a good code with null data counts as a failure
    // as well. A0230 has a text of its own.
    const struct {
        const char* answer;
        const wchar_t* text_id;
    } cases[] = {
        {"", L"STRID_NETWORK_FAILED"},
        {R"({"code":"B0001","msg":"Busy"})", L"STRID_LOGIN_ERROR_STH_FAILED"},
        {R"({"code":"A0404","msg":"No such title"})", L"STRID_LOGIN_ERROR_STH_FAILED"},
        {R"({"code":"00000","data":null})", L"STRID_LOGIN_ERROR_STH_FAILED"}, // which can't be read
        {"<html>502 Bad Gateway</html>", L"STRID_LOGIN_ERROR_STH_FAILED"},
        {R"({"code":"A0230","msg":"Sign in again."})", L"STRID_SIGN_IN_ENDED"},
    };
    for (const auto& one : cases) {
        CAPTURE(one.answer);
        CHECK(data::WhyNot(one.answer) == std::wstring(one.text_id));
    }
}

TEST_CASE("a list goes without what can't be read, and one that can't be read is not an empty one")
{
    // Gives -1 for no page at all, to tell it from the 0 of a page without entries.
    const auto favourites = [](const std::string& answer) {
        const auto page = channel::collect_parser::ParseCollectFind(answer);
        return page ? static_cast<int>(page->content.size()) : -1;
    };
    const auto content = [](const std::string& list) { return Answer(R"({"content":)" + list + "}"); };
    CHECK(favourites(content("[]")) == 0);
    CHECK(favourites(content("null")) == 0);
    // The second record goes because its id is text. The third stays although its corner list
    // holds something unreadable, which leaves two.
    CHECK(favourites(content(R"([{"id":1},{"id":"2"},{"id":3,"cornerInfoList":[7]}])")) == 2);
    // A list that lost its only record must not look like an empty one, so it gives no page, just
    // like content that is missing or of the wrong kind.
    for (const std::string& lost : {content(R"([{"id":"2"}])"), content("{}"), Answer("{}"), Answer("null"),
                                    std::string("<html>"), std::string(R"({"code":"B0001","msg":""})")})
        CHECK(favourites(lost) == -1);

    // What goes on costing money is never left out.
    using pay::vip_pay_parser::ParseSubscribedVipGoods;
    CHECK(ParseSubscribedVipGoods(Answer("[]")).value().empty());
    CHECK_FALSE(ParseSubscribedVipGoods(Answer("null")));
    // One unreadable record discards the whole list here, where the favourites above would merely
    // drop it. A shortened list would hide a subscription that is still being paid for.
    CHECK_FALSE(ParseSubscribedVipGoods(Answer(R"([{"signNo":"1"},{"signNo":2}])")));
}

TEST_CASE("a sign-in token never reaches the log")
{
    LoggedErrors errors;
    // The first two answers fail by their code. The third has the right code but lacks the
    // address, so its parser complains while it holds the secret.
    login::refresh_token::ParseRefreshToken(R"({"code":"A1","msg":"m","data":"secret"})");
    login::login_parser::ParseLoginInfo(R"({"code":"A1","msg":"m","data":{"token":"secret","jwtToken":"secret"}})");
    channel::drama_parser::ParseDownloadSruct(R"({"code":"0000","data":{"newSign":"secret"}})");
    const std::string logged = errors.Take();
    // Finding the code proves that something was logged; otherwise the next check would also pass
    // on an empty log.
    CHECK(logged.find("A1") != std::string::npos);
    CHECK(logged.find("secret") == std::string::npos);
}

TEST_CASE("yes or no")
{
    using namespace channel::collect_parser;
    CHECK(CollectAddDelIsSuccess(R"({"code":"00000"})"));
    CHECK_FALSE(CollectAddDelIsSuccess(R"({"code":"A1","msg":""})"));
    CHECK(IsCollected(Answer("true")));
    CHECK_FALSE(IsCollected(Answer("false")));
    // Only the JSON value true counts, not a number that could be taken for it.
    CHECK_FALSE(IsCollected(Answer("1")));
    CHECK(login::check_token::IsTokenInvalid(R"({"code":"A0230","msg":""})"));
    // The code has to match as a whole; one that merely begins with A0230 is another code.
    CHECK_FALSE(login::check_token::IsTokenInvalid(R"({"code":"A02300","msg":""})"));
    CHECK_FALSE(login::check_token::IsTokenInvalid(Answer("null")));
}

TEST_CASE("what became of an order and of a redeemed code")
{
    using namespace pay::vip_pay_parser;
    // 1 means paid, -1 refused and 0 not known. Data that is neither true nor false leaves the
    // order unknown, while the code A1 refuses it even with true beside it.
    CHECK(IsVipPaySuccess(Answer("true")) == 1);
    CHECK(IsVipPaySuccess(Answer("false")) == -1);
    CHECK(IsVipPaySuccess(Answer("null")) == 0);
    CHECK(IsVipPaySuccess(Answer("1")) == 0);
    CHECK(IsVipPaySuccess(R"({"code":"A1","data":true})") == -1);
    // None of these says what became of the order, whether the answer is empty, cut short or an
    // error of the server or the sign-in. They must give 0, since -1 would call an order refused
    // that may have been paid.
    for (const char* lost : {"", "invalidate", "<html>Bad gateway</html>", R"({"code":"00000","da)", "{}",
                             R"({"code":"B0001","msg":"Busy"})", R"({"code":"A0230","msg":"Sign in again."})"})
        CHECK(IsVipPaySuccess(lost) == 0);

    // The result is the number of days, or -1. Days given as text are not accepted. B10003 and
    // A0230 have texts of their own and are not logged, while unknown codes get the general text
    // and a line in the log. B1003 shows that a similar code is not mistaken for B10003.
    const struct {
        std::string answer;
        int days;
        std::wstring text_id;
        bool logged;
    } cases[] = {
        {Answer("30"), 30, L"STRID_VIP_REDEEM_ERR_0", false},
        {Answer("\"30\""), -1, L"STRID_VIP_REDEEM_ERR_0", false},
        {R"({"code":"B10003"})", -1, L"STRID_VIP_REDEEM_ERR_3", false},
        {R"({"code":"A0230","msg":""})", -1, L"STRID_SIGN_IN_ENDED", false},
        {R"({"code":"B10005","msg":""})", -1, L"STRID_VIP_REDEEM_ERR_0", true},
        {R"({"code":"B1003","msg":""})", -1, L"STRID_VIP_REDEEM_ERR_0", true},
    };
    LoggedErrors errors;
    for (const auto& one : cases) {
        CAPTURE(one.answer);
        // It is new in each round, so a text left from the row before can't satisfy the check.
        std::wstring text_id;
        CHECK(IsSubmitVipSuccess(one.answer, text_id) == one.days);
        CHECK(text_id == one.text_id);
        CHECK(errors.Take().empty() != one.logged);
    }

    std::string message;
    // The server's msg comes out through the second argument, and the empty order number marks the
    // failure.
    CHECK(ParseVipGoodPayLink(R"({"code":"A1","msg":"busy"})", message).orderSn.empty());
    CHECK(message == "busy");
}

TEST_CASE("what could do harm is cut or refused where it enters")
{
    // Sends the same address through both parsers and checks that they agree, so each address
    // below is tested for playing and for the preview.
    const auto address = [](const std::string& url) {
        const std::string answer = Answer(R"({"mediaUrl":")" + url + R"(","playUrl":")" + url + R"("})");
        CHECK(channel::drama_parser::ParsePlay(answer).mediaUrl == channel::drama_parser::ParsePreview(answer).playUrl);
        return channel::drama_parser::ParsePlay(answer).mediaUrl;
    };
    // Other schemes and bare paths are refused, and so is an https address with a single slash.
    // What is refused comes out empty.
    for (const char* url : {"file:///etc/passwd", "/home/a.mkv", "screen://", "https:/a"})
        CHECK(address(url).empty());
    // The scheme is recognised in capitals too, and the address is passed on as it was written.
    CHECK(address("HTTP://a/b.mkv") == "HTTP://a/b.mkv");

    // The single "a" puts the three-byte characters out of step with the limit. The name that is
    // kept has 1 + 2730 * 3 = 8191 bytes and one more character would make 8194, so a blunt cut at
    // 8192 bytes would split a character.
    std::string name = "a";
    std::string items = R"({"id":1})";
    for (int i = 0; i < 10'000; ++i) {
        name += "夜";
        items += R"(,{"id":2})";
    }
    const auto channels = channel::navigator_parser::Parse(
        Answer(R"({"navigationBarItemList":[{"id":7,"name":")" + name + R"("},)" + items + "]}"));
    // Of 10,002 records 200 are kept. They are taken from the front, so the one with the long name
    // is still the first.
    REQUIRE(channels.value().size() == 200);
    CHECK(channels->front().name == L"a" + std::wstring(2730, L'夜'));
}
