/*
 * Reads the dramas that a viewer follows and those related to them, and describes the requests
 * that ask for related ones. The first three tables serve the parsers, which return no value when
 * the answer can't be used. The last three serve data::ToJson, for which the two request types are
 * instantiated at the end.
 */
#include "ZQClient/data/channel/FollowingStruct.h"

#include "ZQClient/data/channel/BadgeTable.h"
#include "ZQClient/data/json/Answer.h"

namespace channel {

using namespace data;

constexpr auto Table(Of<FollowingDramaStruct>)
{
    using R = FollowingDramaStruct;
    // `contentId` goes through a conversion from decimal text to a 64-bit number, while
    // `contentEpisodeId` is read straight into one. `hasRankInfo` and `rankInfo` both come from
    // the key "rankInfo", so a missing rank can be told from one with default values.
    return Record{
        kBecomesDefault,
        As<DecimalText>("contentId", &R::contentId),
        Member("category", &R::category, 0),
        Member("subType", &R::subType),
        Member("copyrightType", &R::copyrightType),
        Member("seriesNo", &R::seriesNo),
        Member("seriesName", &R::seriesName),
        Member("contentEpisodeId", &R::contentEpisodeId),
        Member("contentEpisodeTitle", &R::contentEpisodeTitle),
        Member("episodeNo", &R::episodeNo),
        Member("contentTitle", &R::contentTitle),
        Member("progress", &R::progress),
        Member("totalDuration", &R::totalDuration),
        Member("definition", &R::definition),
        Member("timestamp", &R::timestamp),
        Member("verticalUrl", &R::verticalUrl),
        Member("horizontalUrl", &R::horizontalUrl),
        Member("resourceStatus", &R::resourceStatus),
        Member("resourceNum", &R::resourceNum, 0),
        HasObject("rankInfo", &R::hasRankInfo),
        Object("rankInfo", &R::rankInfo),
        List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges),
        Member("score", &R::score, 0),
        Member("collectStatus", &R::collectStatus, 0),
        Member("introduction", &R::introduction),
        Member("releaseTime", &R::releaseTime),
        List("tagList", &R::tagList),
    };
}

constexpr auto Table(Of<SingleFollowingRelateDrama>)
{
    using R = SingleFollowingRelateDrama;
    // The tags are plain strings here and in FollowingDramaStruct, not the TagStruct records that
    // the details of a drama use.
    return Record{
        kBecomesDefault,
        As<DecimalText>("contentId", &R::contentId),
        Member("category", &R::category, 0),
        Member("contentTitle", &R::contentTitle),
        Member("verticalUrl", &R::verticalUrl),
        Member("horizontalUrl", &R::horizontalUrl),
        HasObject("rankInfo", &R::hasRankInfo),
        Object("rankInfo", &R::rankInfo),
        Member("resourceStatus", &R::resourceStatus),
        Member("resourceNum", &R::resourceNum, 0),
        List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges),
        Member("score", &R::score, 0),
        Member("introduction", &R::introduction),
        Member("year", &R::year, -1),
        List("tagList", &R::tagList),
    };
}

constexpr auto Table(Of<FollowingRelateStruct>)
{
    using R = FollowingRelateStruct;
    // Each item of `likeContentVOList` is read by the table of SingleFollowingRelateDrama, the
    // same one that reads the flat list of ParseFollowingRelateData. A change to that table thus
    // shows in both answers.
    return Record{
        kBecomesDefault,
        As<DecimalText>("contentId", &R::contentId),
        Member("category", &R::category, 0),
        Member("name", &R::name),
        Member("cnName", &R::cnName),
        List("likeContentVOList", &R::likeContentVOList, Need::Right).AtMost(60),
    };
}

constexpr auto Table(Of<LikeListRequest>)
{
    using R = LikeListRequest;
    // The id is text in requests, although the records read above hold it as a number, so a caller
    // that starts from such a record has to convert it.
    return Record{
        kBreaksAll,
        Member("contentId", &R::contentId),
        Member("category", &R::category),
        Member("size", &R::size),
    };
}

constexpr auto Table(Of<ContentVoStruct>)
{
    using R = ContentVoStruct;
    return Record{
        kBreaksAll,
        Member("contentId", &R::contentId),
        Member("category", &R::category),
    };
}

constexpr auto Table(Of<BingeWatchingLikeListRequest>)
{
    // One drama with id "12" and category 1 is written as an object whose "contentVo" is a list of
    // one object, with "contentId" as the string "12" and "category" as the number 1.
    return Record{
        kBreaksAll,
        List("contentVo", &BingeWatchingLikeListRequest::contentVo),
    };
}

namespace following_relate_list_parser {

std::optional<std::vector<FollowingDramaStruct>> ParseFollowingListData(const std::string& answer)
{
    return ParseList<FollowingDramaStruct>({.parser = "channel::following_relate_list_parser::ParseFollowingListData"},
                                           answer);
}

// The records don't say which drama they are related to, so the caller has to remember the one it
// asked about.
std::optional<std::vector<SingleFollowingRelateDrama>> ParseFollowingRelateData(const std::string& answer)
{
    return ParseList<SingleFollowingRelateDrama>(
        {.parser = "channel::following_relate_list_parser::ParseFollowingRelateData"}, answer);
}

// Each entry names the drama that its related ones belong to, so the result can be matched by
// `contentId` and not by position.
std::optional<std::vector<FollowingRelateStruct>> ParseFollowingRelateListData(const std::string& answer)
{
    return ParseList<FollowingRelateStruct>(
        {.parser = "channel::following_relate_list_parser::ParseFollowingRelateListData"}, answer);
}

} // namespace following_relate_list_parser

} // namespace channel

// The header shows the request types but not their tables, so ToJson is instantiated here, where
// the tables can be seen. ContentVoStruct needs no line of its own, being written only as part of
// a request.
template std::string data::ToJson(const channel::LikeListRequest&);
template std::string data::ToJson(const channel::BingeWatchingLikeListRequest&);
