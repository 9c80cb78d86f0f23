/*
 * Passes hand-written JSON through the parsers of the client's data and checks how far a fault in
 * it spreads: to a single item, which is dropped or replaced by a default one, or to the whole
 * answer, which is then refused. Answer puts a payload into the envelope most parsers expect; a
 * few inputs are written out whole or have no envelope. Defaults are chosen so that a replaced
 * item can be told from one that was read but lacked the field, and many checks rest on that
 * difference. The last cases go the other way, from structures to JSON and back. The cases don't
 * depend on each other's order.
 */
#include "Support.h"

#include "ZQClient/data/channel/ChannelPageStruct.h"
#include "ZQClient/data/channel/CollectStruct.h"
#include "ZQClient/data/channel/DanmuStruct.h"
#include "ZQClient/data/channel/DownloadTask.h"
#include "ZQClient/data/channel/DramaDetailStruct.h"
#include "ZQClient/data/channel/DramaFilterStruct.h"
#include "ZQClient/data/channel/FollowingStruct.h"
#include "ZQClient/data/channel/NavigatorStruct.h"
#include "ZQClient/data/channel/PlayInfoStruct.h"
#include "ZQClient/data/channel/RankListStruct.h"
#include "ZQClient/data/env/ClientSettings.h"
#include "ZQClient/data/ipc/IPCMessage.h"
#include "ZQClient/data/json/Digits.h"
#include "ZQClient/data/json/ToJson.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/data/pay/VipGoodsStruct.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/data/search/SearchStruct.h"

#include <doctest/doctest.h>

namespace {

// The albums of a channel page with one section.
std::vector<channel::AlbumStruct> Albums(const std::string& list)
{
    // Throws if the whole page is refused, so a caller gets a list only when damage stayed within
    // its albums.
    const auto page =
        channel::page_parser::Parse(Answer(R"({"page":0,"recommendItems":[{"recommendContentVOList":)" + list + "}]}"))
            .value();
    REQUIRE(page.recommendItems.size() == 1);
    return page.recommendItems[0].recommendContentVOList;
}

} // namespace

TEST_CASE("a number must fit its field exactly")
{
    // Only the value matters, not the notation: 3.0 and 1e3 are whole and accepted, and null reads
    // as 0. A fraction, a text, a boolean or 2147483648, one above the largest int, breaks the
    // item.
    const struct {
        const char* id;
        int read; // -1: the item is broken
    } cases[] = {
        {"3", 3},    {"3.0", 3},    {"null", 0},        {"-5", -5},    {"2147483647", 2147483647},
        {"3.5", -1}, {"\"3\"", -1}, {"2147483648", -1}, {"1e3", 1000}, {"true", -1},
    };
    for (const auto& one : cases) {
        CAPTURE(one.id);
        const auto items =
            channel::navigator_parser::Parse(
                Answer(R"({"navigationBarItemList":[{"name":"Фильмы","id":)" + std::string(one.id) + R"(},{"id":7}]})"))
                .value();
        REQUIRE(items.size() == 2);
        CHECK(items[0].id == one.read);
        // A broken item is replaced as a whole, so its good name goes too. The second item, with
        // id 7, shows that its neighbour is untouched.
        CHECK(items[0].name == (one.read == -1 ? L"" : L"Фильмы"));
        CHECK(items[0].idText == (one.read == -1 ? "" : std::to_string(one.read)));
        CHECK(items[1].id == 7);
    }
}

TEST_CASE("an id is a whole number, or none")
{
    // The entire text must be digits: a leading blank, a sign or trailing letters give 0, and so
    // does the last one, which is above the 64-bit maximum of 18446744073709551615. Callers
    // therefore can't tell a real 0 from no id.
    for (const char* text : {"", "12abc", "abc", " 12", "-12", "1.2", "99999999999999999999"}) {
        CAPTURE(text);
        CHECK(data::WholeNumber(text) == 0);
    }
    CHECK(data::WholeNumber("5000000012") == 5'000'000'012);
}

TEST_CASE("a broken album becomes an empty one and keeps its place")
{
    // In turn: no object at all, a negative id, a number for a title, a number among the tags, a
    // score beyond the range of float, and a jump address whose id is empty.
    const char* broken[] = {
        R"(1)",
        R"({"id":-1})",
        R"({"id":5,"title":7})",
        R"({"id":5,"tagList":["a",1]})",
        R"({"id":5,"score":"9e99"})",
        R"({"id":5,"jumpAddress":"x?id=&type=1"})",
    };
    for (const char* album : broken) {
        CAPTURE(album);
        const auto albums = Albums("[" + std::string(album) + R"(,{"id":6}])");
        REQUIRE(albums.size() == 2);
        CHECK(albums[0].id == 0);
        // The default album carries this byte, which can't occur in UTF-8 text, while an album
        // that was read without the field has an empty text. That tells a replaced album from a
        // sparse one.
        CHECK(albums[0].reserveNum == "\xFF");
        CHECK(albums[1].id == 6);
        CHECK(albums[1].reserveNum.empty());
    }
}

TEST_CASE("an album's own forms")
{
    const auto albums = Albums(R"([
        {"id":12, "category":1, "jumpAddress":"https://a/b?id=18446744073709551615&type=2", "score":7.5,
         "tagList":"none", "rankInfo":{}, "year":null,
         "cornerInfoList":[{"name":"new","sort":2},{"name":"free"},{"name":"vip","sort":2}]},
        {"id":12, "jumpAddress":"https://a/b", "score":"8.5 of 10", "rankInfo":null},
        {"id":12, "score":8},
        {"id":12, "contentType":"html", "jumpAddress":"https://a/sale?id=7&type=winter"},
        {"id":12, "jumpAddress":"pimpim://jump/outer?url=https://a/sale?page=1&id=7&type=2"}])");
    // The jump address outranks the album's own fields: id 12 and category 1 give way to its id
    // and type. The id is the largest 64-bit value, so it must not pass through a signed or
    // floating type.
    CHECK(albums[0].id == 18446744073709551615u);
    CHECK(albums[0].category == 2);
    CHECK(albums[0].score == 7.5f);
    // A text in place of the tag list counts as no tags, whereas a list with a wrong element
    // breaks the album.
    CHECK(albums[0].tagList.empty());
    // An empty object counts as rank info and is filled with defaults; null, as in the next album,
    // counts as none.
    CHECK(albums[0].hasRankInfo);
    CHECK(albums[0].rankInfo.rankType == -1);
    CHECK(albums[0].year == -1);
    // The badges are keyed by their sort. "new" and "vip" both have 2 and the later one stays;
    // "free" has none and goes under 0, which leaves two of three.
    REQUIRE(albums[0].cornerInfoList.size() == 2);
    CHECK(albums[0].cornerInfoList.at(2).name == "vip");
    CHECK(albums[0].cornerInfoList.at(0).id == 0);
    CHECK(albums[1].id == 12);
    // A score given as text is read up to the first character that is no part of a number, so "8.5
    // of 10" is 8.5.
    CHECK(albums[1].score == 8.5f);
    CHECK_FALSE(albums[1].hasRankInfo);
    CHECK(albums[2].score == 8);
    // Album 3 is marked as html and album 4 wraps a page in url=. The id=7 in both belongs to that
    // page, so the album keeps 12 and takes no category from the address.
    for (const int web_page : {3, 4}) { // has parameters of its own
        CHECK(albums[web_page].id == 12);
        CHECK(albums[web_page].category == 0);
    }
}

TEST_CASE("a text of the service has no blanks and line breaks at its ends, the path of a file keeps them")
{
    // The \n and \r here are JSON escapes, since the literal is raw; the parser sees real line
    // breaks. Only those at the ends go, and the one inside the title stays.
    const auto albums = Albums(R"([{"id":1,"title":"\n Lantern\nTide \r\n","imageUrl":"https://a/b\n"},
                                   {"id":2,"title":" \n"}])");
    CHECK(albums[0].title == L"Lantern\nTide");
    CHECK(albums[0].imageUrl == "https://a/b");
    CHECK(albums[1].title.empty());
    CHECK(ipc::parse(R"({"cmd":"play ","param":"/films/a "})").param == "/films/a ");
    // The blank has to survive both writing and reading: a folder name may end in one, and without
    // it the path would name another folder.
    const std::string settings = env::SerializeSettings({.app = {.video_cache_dir = L"/films "}});
    CHECK(env::ParseSettings(settings).app.video_cache_dir == L"/films ");
}

TEST_CASE("a section without its albums is a default one")
{
    const auto page = channel::page_parser::Parse(Answer(R"({"page":1,"recommendItems":[
        {"homeSectionId":5,"homeSectionName":"New","recommendContentVOList":[]},
        {"homeSectionId":6,"homeSectionName":"Lost"}]})"))
                          .value();
    CHECK(page.page == 1);
    REQUIRE(page.recommendItems.size() == 2);
    CHECK(page.recommendItems[0].homeSectionName == L"New");
    // A section that was read without a proportion has 0.0, a default section 1.0. The second
    // section lost its name and id because the album list is absent; an empty list is enough to
    // keep the first.
    CHECK(page.recommendItems[0].bannerProportion == 0.0);
    CHECK(page.recommendItems[1].homeSectionId == -1);
    CHECK(page.recommendItems[1].bannerProportion == 1.0);
    CHECK(channel::page_parser::Parse(Answer(R"({"page":1,"recommendItems":null})")).value().page == 1);
    // Null in place of the sections means there are none, but an object there refuses the whole
    // page.
    CHECK_FALSE(channel::page_parser::Parse(Answer(R"({"page":1,"recommendItems":{}})")));
}

TEST_CASE("filter options without parameters stand for all, but for subtitles")
{
    const auto channels = channel::drama_filter_parser::ParseFilter(Answer(R"([{"id":7,"screeningItems":[{"items":[
        {"name":"any year","screeningType":"year"},
        {"name":"without","screeningType":"subtitles"},
        {"name":"2024","screeningType":"year","params":"2024"}]},{"name":"lost","items":null}]}])"))
                              .value();
    REQUIRE(channels.size() == 1);
    REQUIRE(channels[0].screeningItems.size() == 2);
    const auto& items = channels[0].screeningItems[0].items;
    // Without params the option's own name is replaced by the common text for all. Subtitles are
    // excepted and keep "without", which there is a choice of its own.
    CHECK(items[0].textId == L"STRID_ALL");
    // The items carry no channel id in the JSON; it is handed down from the channel around them.
    CHECK(items[0].channelId == 7);
    CHECK(items[1].text == "without");
    CHECK(items[2].text == "2024");
    CHECK(channels[0].screeningItems[1].name.empty());
}

TEST_CASE("the jump address of a ranked entry names the album")
{
    const auto ranks = channel::rank_list_parser::ParseRankListData(Answer(R"([{"rankingContents":[
        {"contentId":"5","category":1,"jumpAddress":"a?id=88&type=2","score":9},
        {"contentId":"5","category":1,"jumpAddress":"a?id=88"},
        {"contentId":5,"jumpAddress":"a?id=88&type=2"}]},{"title":"lost"}])"))
                           .value();
    REQUIRE(ranks.size() == 2);
    const auto& entries = ranks[0].rankingContents;
    CHECK_FALSE(ranks[0].endFlag);
    // The address counts only with both id and type. Entry 1 lacks the type and entry 2 has a
    // number where a text is expected; both end with 0, not with their own 5.
    CHECK(entries[0].contentId == 88);
    CHECK(entries[0].category == 2);
    CHECK(entries[0].score == 9.0);
    CHECK(entries[1].contentId == 0);
    CHECK(entries[2].contentId == 0);
    // The second list has no entries field and becomes a default one, whose end flag is set; a
    // list that was read without the flag has it cleared.
    CHECK(ranks[1].endFlag);
    CHECK(ranks[1].title.empty());
}

TEST_CASE("comments lie under the second at which they fly")
{
    // The second is the number before the first comma, with its fraction cut off: 12.7 gives 12
    // and 7abc gives 7. No comma, no number, a negative value or one too big for int puts the
    // comment at 0.
    const struct {
        const char* attributes;
        int second;
    } cases[] = {
        {"12.7,1", 12}, {"0.5,1", 0}, {"1e2,1", 100}, {"7abc,1", 7}, {"12", 0},
        {"", 0},        {",5", 0},    {"-3,1", 0},    {"abc,1", 0},  {"1e10,1", 0},
    };
    for (const auto& one : cases) {
        CAPTURE(one.attributes);
        const auto comments =
            channel::danmu_parser::ParseDanmu(R"([{"d":"hi","p":")" + std::string(one.attributes) + R"("}])");
        CHECK(comments.contains(one.second));
    }
    // 1e39 is above the largest float, about 3.4e38, and costs the whole list, the comment before
    // it included; 1e10 above still fits a float and costs nothing.
    CHECK(channel::danmu_parser::ParseDanmu(R"([{"p":"1,"},{"p":"1e39,"}])").empty());
    CHECK(channel::danmu_parser::ParseDanmu(R"({"d":"hi"})").empty());

    const auto live = channel::danmu_parser::ParseRealTimeDanmu(
        R"({"code":"0000","data":{"danmuList":[{"d":"a","p":"12.2,"},{"d":"b","p":"12.9,"}]}})");
    // 12.2 and 12.9 share second 12 and keep the order in which they came.
    REQUIRE(live.at(12).size() == 2);
    CHECK(live.at(12)[1].d == "b");

    std::string many = "[{}";
    for (int i = 0; i < 100'000; ++i)
        many += ",{}";
    // 100'001 comments without attributes all fall to second 0, and 50'000 of them are kept.
    CHECK(channel::danmu_parser::ParseDanmu(many + "]").at(0).size() == 50'000);
}

TEST_CASE("a drama's episodes")
{
    // The drama around the episodes is fixed, so the checks below differ only in the list of
    // episodes. Its two likes test ids: one given as a number, one as a text with a blank and a
    // letter.
    const auto detail = [](const std::string& episodes) {
        return channel::drama_parser::ParseDetail(Answer(
            R"({"id":"9","category":1,"tagList":null,"drameTypeVo":null,"likeList":[{"id":42},{"id":" 42x"}],"episodeVo":)" +
            episodes + "}"));
    };
    const auto numbers = [&](const std::string& episodes) {
        std::vector<int> result;
        for (const auto& episode : detail(episodes).episodeVo)
            result.push_back(episode.seriesNo);
        return result;
    };
    const std::string lists = R"("definitionList":[{"description":"1080P"}],"subtitlingList":[{"language":1}])";
    const auto episode = [&](int id, int number) {
        return R"({"id":)" + std::to_string(id) + R"(,"seriesNo":)" + std::to_string(number) + "," + lists + "}";
    };
    // Numbers 5, 0 are replaced by the positions 1, 2, while a 0 in front, as in 0, 7, is kept: a
    // series may have an episode zero.
    CHECK(numbers("[" + episode(1, 5) + "," + episode(2, 0) + "]") == std::vector{1, 2});
    CHECK(numbers("[" + episode(1, 0) + "," + episode(2, 7) + "]") == std::vector{0, 7});
    // Each is there once; one that can't be read is not.
    CHECK(numbers("[" + episode(1, 1) + "," + episode(2, 2) + "," + episode(2, 2) + "," + episode(3, 3) + "]") ==
          std::vector{1, 2, 3});
    // The first has a text for its id and no number; the second has neither a number nor a
    // definition list. Both are dropped without a trace, unlike broken albums, which keep their
    // place.
    const std::string broken = R"({"id":"1",)" + lists + R"(},{"id":2,"subtitlingList":[]})";
    CHECK(numbers("[" + episode(1, 4) + "," + broken + "]") == std::vector{4});

    const auto drama = detail("[" + episode(1234, 1) + "," + episode(5, 2) + "]");
    REQUIRE(drama.episodeVo.size() == 2);
    CHECK(drama.episodeVo[0].id == "1234");
    // Not a field of the JSON: it is derived from the description, "1080P".
    CHECK(drama.episodeVo[0].definitionList.at(0).is1080);
    CHECK(drama.episodeVo[0].subtitlingList.empty()); // a broken one costs no episode
    // Drama id and category stand only at the drama and are copied into each episode, so that an
    // episode can be used without it.
    for (const auto& one : drama.episodeVo) {
        CHECK(one.dramaId == "9");
        CHECK(one.category == 1);
    }
    CHECK(drama.reserveNum == "1.0K");
    // An id given as a number is no id here, while the text " 42x" is read as 42. This is looser
    // than data::WholeNumber, which would give 0 for it.
    CHECK(drama.likeList.at(0).id == channel::kNoDramaId);
    CHECK(drama.likeList.at(1).id == 42);

    // This answer, with no category, no likes and no episodes, yields a default drama with an
    // empty id, not an error.
    CHECK(channel::drama_parser::ParseDetail(Answer(R"({"id":"9","tagList":null,"episodeVo":[]})")).id.empty());
}

TEST_CASE("how to play, preview and download an episode")
{
    const auto play =
        channel::drama_parser::ParsePlay(Answer(R"({"mediaUrl":"https://u","totalDuration":1500,"markList":[
        {"markStarTimeIndex":10,"markEndTimeIndex":90},{"markStarTimeIndex":1300,"markType":1},
        {"markStarTimeIndex":20,"markEndTimeIndex":95}]})"));
    // Marks without a type belong to the intro, and of the two the later one, at 20, replaces the
    // one at 10. Type 1 marks the credits.
    CHECK(play.introMark.markStarTimeIndex == 20);
    CHECK(play.creditsMark.markStarTimeIndex == 1300);
    CHECK(play.businessType == 0);
    // A negative duration refuses the answer, and 9 is what the default structure holds; an answer
    // that was read without the field has 0. The preview is refused for a duration given as text.
    CHECK(channel::drama_parser::ParsePlay(Answer(R"({"mediaUrl":"https://u","totalDuration":-1})")).businessType == 9);
    CHECK(
        channel::drama_parser::ParsePreview(Answer(R"({"playUrl":"https://u","totalDuration":"1"})")).playUrl.empty());

    const auto download = channel::drama_parser::ParseDownloadSruct(
        R"({"code":"0000","data":{"m3u8":{"url":"u","size":5},"newSign":"s"}})");
    CHECK(download.url.empty());
    CHECK(download.newSign == "s");
}

TEST_CASE("downloads are grouped by album, the one added last first")
{
    const auto task = [](const char* season, int number, std::uint64_t added) {
        channel::DownloadTask task;
        task.seasonId = season;
        task.title = season + std::to_string(number);
        task.sort = number;
        task.timestamp = added;
        return task;
    };
    const auto albums =
        channel::GroupDownloadedTasks({task("a", 2, 1), task("b", 1, 2), task("a", 1, 3), task("b", 2, 4)});
    // Album a leads although b2 has the largest timestamp, 4. Its title is that of a2 while a1
    // heads its tasks, so the title can't be taken from the finished list's first task.
    REQUIRE(albums.size() == 2);
    CHECK(albums[0].title == "a2");
    CHECK(albums[0].tasks[0].sort == 1);
    CHECK(albums[1].seasonId == "b");
}

TEST_CASE("who signed in")
{
    using namespace login::login_parser;
    // "token" is preferred and "jwtToken" stands in when it is absent. The user id, 2 to the power
    // of 32, doesn't fit 32 bits.
    CHECK(ParseLoginInfo(Answer(R"({"userId":4294967296,"jwtToken":"a","token":"b"})")).token == "b");
    CHECK(ParseLoginInfo(Answer(R"({"userId":4294967296,"jwtToken":"a"})")).token == "a");
    CHECK(ParseLoginInfo(Answer(R"({"userId":5,"token":null})")).userId == 0);

    const auto user = ParsePersonalInfo(Answer(R"({"userId":5,"nickName":"Жан 😀","userVipInfo":{"status":1}})"));
    CHECK(user.nickName == L"Жан 😀");
    CHECK(user.userVipInfo.IsMember());
    // Null says the user has no membership and is fine; if the field is absent, the whole user is
    // refused and the id is 0.
    CHECK(ParsePersonalInfo(Answer(R"({"userId":5,"userVipInfo":null})")).userId == 5);
    CHECK(ParsePersonalInfo(Answer(R"({"userId":5})")).userId == 0);

    // Must exist before the parsing, as it collects only what is logged during its life. The
    // second message has a number for isRead: it becomes an empty one, and the fault shows up in
    // the log instead of in the result.
    LoggedErrors errors;
    const auto page = login::user_message::ParseUserMessagePage(
                          R"({"code":"0000","data":{"isEnd":true,"results":[{"id":1},{"id":2,"isRead":1},{"id":3}]}})")
                          .value();
    REQUIRE(page.results.size() == 3);
    CHECK(page.results[1].id == 0);
    CHECK(page.results[2].id == 3);
    CHECK(errors.Take().starts_with("login::tag_invoke parse json exception: "));
}

TEST_CASE("search results")
{
    using namespace search::search_parser;
    const auto results =
        ParseSearchResult(Answer(R"([{"id":"12ab"},{"id":"x"},{"id":"5000000000"},{"id":"5","episodeVo":{}}])"))
            .value()
            .results;
    REQUIRE(results.size() == 4);
    // Leading digits are enough for an id: "12ab" is 12. "x" has none, so that result is a default
    // one, known by its score of -1.0, where one read without a score has 0.0.
    CHECK(results[0].id == 12);
    CHECK(results[0].score == 0.0);
    CHECK(results[1].score == -1.0);
    CHECK(results[2].id == 5000000000);
    CHECK(results[3].id == UINT64_MAX);
    // A broken object costs only itself, but an element that is no object refuses the whole list.
    CHECK_FALSE(ParseSearchResult(Answer(R"([{"id":"12"},7])")));

    CHECK(ParseSearchLenovo(Answer(R"({"searchResults":["a","","b"]})")).value() ==
          std::vector<std::wstring>{L"a", L"b"});
    CHECK(ParseHotSearchList(Answer(R"([{"id":"1","viewCount":-3}])")).value().at(0).viewCount == "-3");
    CHECK(ParseHotSearchList(Answer(R"([{"id":"1"}])")).value().at(0).releaseTime == "0");
    // The broken entry is left out here, not replaced by a default one.
    CHECK(ParseHotSearchList(Answer(R"([{"id":"1"},{"viewCount":1.5}])")).value().size() == 1);
}

TEST_CASE("the shop's goods and prices")
{
    const auto page =
        pay::vip_pay_parser::ParseVipGoods(
            Answer(
                R"({"basicVipGoods":[{"goodsId":1,"sort":2},{"goodsId":2},{"goodsId":3,"sort":2},{"goodsId":4,"sort":1}],"standardVipGoods":{}})"))
            .value();
    std::string order;
    for (const auto& goods : page.basicVipGoods)
        order += std::to_string(goods.goodsId);
    // Goods are ordered by sort, and a missing one counts as lowest, so 2 comes first, then 4.
    // Goods 1 and 3 are equal and must keep the order of the answer.
    CHECK(order == "2413");
    // Prices come as whole numbers of hundredths; a fraction refuses the whole answer.
    CHECK_FALSE(pay::vip_pay_parser::ParseVipGoods(Answer(R"({"basicVipGoods":[{"localPrice":19.99}]})")));
    CHECK(pay::vip_pay_parser::ParseVipGoods(Answer(R"({"basicVipGoods":null})"))); // nothing is sold now

    using namespace pay::vip_pay_parser;
    // Where both ids are given, the market one is taken.
    CHECK(ParseVipDiscountNews(Answer(R"({"marketVipGoodsPreferentialId":7,"preferentialId":8})")).preferentialId == 7);
    CHECK(ParsePlayEndExpriedVipDiscount(Answer(R"({"preferentialId":8})")).noTimeLimit);
    CHECK(ParsePlayEndExpriedVipDiscount(Answer(R"({"limitedTime":-1})")).marketGoodsId == -1);

    // Hundredths become units by integer arithmetic. IDR is shown without its fraction, cut and
    // not rounded: 1999 gives 19. The match is case-sensitive, so "idr" keeps two digits. For -1
    // the sign must be written separately, because -1 / 100 is 0 and would lose it.
    const struct {
        int price;
        const char* unit;
        const wchar_t* text;
    } prices[] = {
        {1999, "USD", L"19.99"}, {1999, "IDR", L"19"}, {5000000, "IDR", L"50000"},
        {0, "", L"0.00"},        {5, "idr", L"0.05"},  {-1, "USD", L"-0.01"},
    };
    for (const auto& one : prices)
        CHECK(pay::FormatLocalPrice(one.price, one.unit) == one.text);
}

TEST_CASE("what is sent to the service")
{
    using data::ToJson;
    // An empty list is written as [] and not left out.
    CHECK(ToJson(channel::CollectFindRequest{{}, 2, 60}) == R"({"orders":[],"page":2,"size":60})");
    CHECK(ToJson(channel::CollectDeleteRequest{{{"1", 2}}}) == R"({"deleteFavorites":[{"contentId":"1","type":2}]})");
    CHECK(ToJson(channel::BingeWatchingLikeListRequest{{{"1", 2}}}) ==
          R"({"contentVo":[{"contentId":"1","category":2}]})");
    // Quote and backslash must be escaped, and the largest id must not turn negative or lose
    // digits.
    CHECK(ToJson(pay::VipCodeRequest{"a\"\\", UINT64_MAX}) == R"({"code":"a\"\\","userId":18446744073709551615})");
}

TEST_CASE("what is stored comes back")
{
    // The map's key isn't written to the text. Here it equals the badge's sort, from which it can
    // be restored.
    const channel::CornerInfoMap badges{{1, {3, "новое", 1}}, {2, {4, "", 2}}};
    const std::string text = channel::CornerInfoToText(badges);
    CHECK(text == R"([{"id":3,"name":"новое","sort":1},{"id":4,"name":"","sort":2}])");
    CHECK(channel::CornerInfoToText(channel::CornerInfoFromText(text)) == text);
    for (const char* none : {"", "{}", "[]", "[1]"})
        CHECK(channel::CornerInfoFromText(none).empty());

    using login::login_parser::ParseVipRechargeContinueInfo;
    const std::string counters = R"({"VEBWS":1,"VECTT":5000000000,"RWCCST":3,"RWCSPG":4,"RWCBCSC":5})";
    // Compared as text, so the order of the keys has to match as well as the values.
    CHECK(data::ToJson(ParseVipRechargeContinueInfo(counters)) == counters);
    CHECK(ParseVipRechargeContinueInfo("").VEBWS == 0);
    // The counters are taken together or not at all: the good VEBWS is dropped with the rest.
    CHECK(ParseVipRechargeContinueInfo(R"({"VEBWS":1,"VECTT":-1})").VEBWS == 0);
}
