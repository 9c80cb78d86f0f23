/*
 * Reads a channel's rankings from the service's answer. ParseRankListData passes the answer to
 * ParseList, which builds one RankListStruct per ranking by the second table; that table reads the
 * entries in "rankingContents" by the first.
 */
#include "ZQClient/data/channel/RankListStruct.h"

#include "ZQClient/data/channel/BadgeTable.h"
#include "ZQClient/data/json/Answer.h"

namespace channel {

using namespace data;

constexpr auto Table(Of<RankContentStruct>)
{
    using R = RankContentStruct;
    // The step that calls ReadJumpAddress works on jumpAddress, contentId and category together.
    // It stands behind all three so that it finds them read; moved up, it would see an empty
    // address, and a category read later could replace the one it had set.
    return Record{
        kBecomesDefault,
        As<DecimalText>("contentId", &R::contentId),
        Member("category", &R::category, 0),
        Member("title", &R::title),
        Member("rankingValue", &R::rankingValue, 0),
        Member("verticalImage", &R::verticalImage),
        Member("jumpAddress", &R::jumpAddress),
        Then{[](R& entry) { ReadJumpAddress(entry.jumpAddress, true, entry.contentId, entry.category); }},
        Member("resourceStatus", &R::resourceStatus),
        Member("resourceNum", &R::resourceNum),
        List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges),
        Member("score", &R::score, 0),
    };
}

constexpr auto Table(Of<RankListStruct>)
{
    using R = RankListStruct;
    return Record{
        kBecomesDefault,
        Member("endFlag", &R::endFlag, false),
        Member("homeSectionName", &R::homeSectionName),
        Member("cnName", &R::cnName),
        Member("rankingId", &R::rankingId, 0),
        Member("title", &R::title),
        Member("cnTitle", &R::cnTitle),
        Member("totalElements", &R::totalElements),
        List("rankingContents", &R::rankingContents, Need::Right),
    };
}

std::optional<std::vector<RankListStruct>> rank_list_parser::ParseRankListData(const std::string& answer)
{
    return ParseList<RankListStruct>({.parser = "channel::rank_list_parser::ParseRankListData"}, answer);
}

} // namespace channel
