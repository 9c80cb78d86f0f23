#include <doctest/doctest.h>

#include <functional>

#include "ZQClient/data/channel/ChannelPageStruct.h"
#include "ZQClient/data/channel/CollectStruct.h"
#include "ZQClient/data/channel/ComingSoonStruct.h"
#include "ZQClient/data/channel/DanmuStruct.h"
#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "ZQClient/data/channel/DramaFilterStruct.h"
#include "ZQClient/data/channel/FollowingStruct.h"
#include "ZQClient/data/channel/HistoryStruct.h"
#include "ZQClient/data/channel/NavigatorStruct.h"
#include "ZQClient/data/channel/PlayInfoStruct.h"
#include "ZQClient/data/channel/RankListStruct.h"
#include "ZQClient/data/channel/SubscribeStruct.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/data/pay/VipGoodsStruct.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/data/search/SearchStruct.h"
#include "ZQClient/data/setting/SettingStruct.h"
#include "tests/standin/Client.h"

namespace json = boost::json;

// The client's own readers are the judges: one member of a wrong kind would empty their record.
TEST_CASE("the client can read every answer")
{
    StandIn service;
    Client client(service);
    client.language = "zh_CN";
    client.token = json::value_to<std::string>(
        json::parse(service.Control("POST", "sign-in", R"({"email":"mira@example.org","days":-3})")).at("token"));
    client.Post("/user/behavior/pc/history/addBatchLog",
                R"([{"category":1,"contentEpisodeId":1001003,"contentId":"1001","definition":"QUIBO_HD","episodeNo":3,)"
                R"("progress":77,"timestamp":1700000000000,"totalDuration":240}])",
                "110010031001QUIBO_HD3771700000000000240");
    client.Post("/user/behavior/pc/favorites/add", R"({"contentId":"1002","type":0})", "10020");
    client.Post("/user/behavior/pc/reserve/operation",
                R"({"category":1,"contentId":"1018","registrationToken":"","status":true})", "11018true");

    using Parameters = Client::Parameters;
    const auto get = [&](const char* path, const Parameters& parameters = {}) {
        json::value answer = client.Get(path, parameters);
        REQUIRE(answer.is_object());
        if (answer.at("data").is_string())
            answer.at("data") = json::parse(
                Client::Decrypt(client.key, Client::FromBase64(json::value_to<std::string>(answer.at("data"))), true));
        return json::serialize(answer);
    };
    const auto post = [&](const char* path, const char* body = "", const char* text = "") {
        return json::serialize(client.Post(path, body, text));
    };

    const auto channels = channel::navigator_parser::Parse(get("/home/pc/navigationBar")).value();
    REQUIRE(!channels.empty());
    for (const auto& one : channels) {
        if (one.redirectContentType == "RANK" || one.redirectContentType == "MOVIE_RESERVE")
            continue; // these have requests of their own
        const auto page =
            channel::page_parser::Parse(get("/home/pc/getHome", {{"navigationId", one.idText}, {"page", "0"}})).value();
        REQUIRE(page.recommendItems.size() > 8);
        for (const auto& section : page.recommendItems) {
            for (const auto& album : section.recommendContentVOList) {
                CHECK(!album.title.empty());
                if (section.homeSectionType == "BLOCK_GROUP") // a collection is a picture with a name
                    continue;
                CHECK(album.id > 0);
                CHECK(!album.tagList.empty());
                CHECK((album.score > 5) == (section.homeSectionType != "MOVIE_RESERVE"));
            }
        }
    }

    const Parameters title{{"category", "1"}, {"id", "1001"}, {"origin", ""}};
    const auto detail = channel::drama_parser::ParseDetail(get("/cms/pc/movieDrama/get", title));
    CHECK(detail.id == "1001");
    CHECK(detail.episodeVo.size() == 12);
    CHECK(detail.episodeVo.at(2).subtitlingList.size() == 5);
    CHECK(detail.starList.size() == 6);
    CHECK(detail.likeList.size() == 12);
    CHECK(channel::drama_parser::ParsePreview(get("/cms/pc/movieDrama/getSimplePlayInfo", title)).totalDuration > 0);
    const auto play = channel::drama_parser::ParsePlay(get("/media/pc/getPlayInfo", {{"category", "1"},
                                                                                     {"contentId", "1001"},
                                                                                     {"definition", "QUIBO_HD"},
                                                                                     {"episodeId", "1001009"},
                                                                                     {"formats", ""},
                                                                                     {"tryCode", "0"}}));
    CHECK(play.freeDuration > 0);
    CHECK(play.freeDuration < play.totalDuration); // the membership has run out
    CHECK(play.introMark.markEndTimeIndex > 0);
    CHECK(!channel::danmu_parser::ParseRealTimeDanmu(
               get("/danmu/5.1-version/realTimeList",
                   {{"choiceDanmu", "0"}, {"dramaId", "1001"}, {"type", "EPISODE"}, {"typeId", "1001001"}}))
               .empty());
    CHECK(!channel::danmu_parser::ParseDanmu(service.Ask("GET", "/danmu/1001/1001001.json").body).empty());

    const auto history = channel::historyparser::ParseHistoryData(get("/user/behavior/pc/history/findLimit")).value();
    REQUIRE(history.size() == 1);
    CHECK(history[0].contentEpisodeId == "1001003");
    const auto following =
        channel::following_relate_list_parser::ParseFollowingListData(get("/user/behavior/pc/history/getBingeWatching"))
            .value();
    REQUIRE(following.size() == 1);
    CHECK(following[0].contentId == 1001);
    const auto collected = channel::collect_parser::ParseCollectFind(post("/user/behavior/pc/favorites/findNew",
                                                                          R"({"orders":[],"page":0,"size":10})", "010"))
                               .value();
    REQUIRE(collected.content.size() == 1);
    CHECK(collected.content[0].contentId == "1002");
    const auto reminders = channel::subscribe_parser::parse(get("/user/behavior/pc/reserve/myReserveList")).value();
    REQUIRE(reminders.size() == 1);
    CHECK(reminders[0].contentId == "1018");
    CHECK(reminders[0].status == 0);
    CHECK(channel::coming_soon_list_parser::ParseComingSoonListData(
              get("/cms/pc/reserve/more", {{"navigationId", "108"}}))
              .value()
              .size() > 5);
    CHECK(channel::following_relate_list_parser::ParseFollowingRelateData(
              post("/cms/pc/movieDrama/likeList", R"({"contentId":"1001","category":1,"size":6})", "110016"))
              .value()
              .size() == 6);
    CHECK(channel::following_relate_list_parser::ParseFollowingRelateListData(
              post("/cms/pc/movieDrama/bingeWatchingLikeList", R"({"contentVo":[{"contentId":"1001","category":1}]})",
                   "11001"))
              .value()
              .size() == 1);

    const auto rankings =
        channel::rank_list_parser::ParseRankListData(
            get("/home/pc/getHomeRank", {{"navigationId", "107"}, {"page", "0"}, {"rankingId", "0"}, {"size", "50"}}))
            .value();
    REQUIRE(rankings.size() > 3);
    CHECK(rankings[0].rankingContents.at(49).contentId > 0);
    CHECK(channel::drama_filter_parser::ParseFilter(get("/cms/pc/search/screen/condition")).value().size() == 7);
    CHECK(channel::drama_filter_parser::ParseFilteredDrama(
              post("/cms/pc/search/screen/list", R"({"params":"anime","order":"score","sort":"","size":10})",
                   "scoreanime10"))
              .value()
              .size() == 10);

    const auto found = search::search_parser::ParseSearchResult(
                           post("/cms/pc/search/searchWithKeyWord",
                                R"({"from":"","searchKeyWord":"lantern","size":3,"sort":""})", "lantern3"))
                           .value();
    REQUIRE(found.results.size() == 3);
    const std::string sort = found.results.back().sort;
    const std::string next = R"({"from":"","searchKeyWord":"lantern","size":3,"sort":")" + sort + "\"}";
    const auto more = search::search_parser::ParseSearchResult(
                          post("/cms/pc/search/searchWithKeyWord", next.c_str(), ("lantern3" + sort).c_str()))
                          .value();
    REQUIRE(!more.results.empty());
    CHECK(more.results[0].id != found.results[0].id);
    CHECK(search::search_parser::ParseHotSearchList(post("/cms/pc/search/hot", "{}")).value().size() == 10);
    CHECK(!search::search_parser::ParseSearchLenovo(
               post("/cms/pc/search/searchLenovo", R"({"searchKeyWord":"moth","size":10})", "moth10"))
               .value()
               .empty());
    CHECK(search::search_parser::ParseSearchPlaceHolder(get("/cms/pc/search/placeHolder/list")).value().size() == 5);
    CHECK(search::search_parser::ParseSearchAlbumEpisodeInfo(
              get("/cms/pc/movieDrama/queryEpisodeList", {{"category", "1"}, {"id", "1001"}}))
              .value()
              .size() == 12);

    const auto goods = pay::vip_pay_parser::ParseVipGoods(get("/commodity/pc/market/vip/goods/list")).value();
    REQUIRE(goods.basicVipGoods.size() == 5);
    CHECK(goods.basicVipGoods[1].preferentialList.size() == 1);
    CHECK(pay::vip_pay_parser::ParsePayChannels(get("/order/h5/pay_channel/list", {{"payScene", "vip"}}))
              .value()
              .size() == 4);
    CHECK(
        pay::vip_pay_parser::ParsePlayEndExpriedVipDiscount(get("/commodity/pc/market/vip/goods/playVipDiscountPopup"))
            .preferentialId > 0);
    CHECK(pay::vip_pay_parser::ParseVipDiscountNews(get("/user/pc/popup/expiredVipDiscount/info")).preferentialId > 0);
    CHECK(pay::vip_pay_parser::ParsePlayingBottomLeftExpriedVipDiscount(
              get("/commodity/pc/market/vip/goods/most_favorable"))
              .giveConfigs.size() == 1);

    CHECK(login::login_parser::ParsePersonalInfo(post("/auth/pc/userInfo")).userVipInfo.status == 2);
    CHECK(setting::setting_parser::parse_shield_msg(get("/user/pc/shield/getInfo")).value().size() == 2);
    CHECK(login::user_message::ParseUserMessagePage(
              get("/user/message",
                  {{"actionType", "system_message"}, {"page", "1"}, {"rows", "20"}, {"vipExtension", "true"}}))
              .value()
              .results.size() == 4);
}
