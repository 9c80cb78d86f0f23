#include "ZQClient/data/channel/ComingSoonStruct.h"

#include "ZQClient/data/channel/BadgeTable.h"
#include "ZQClient/data/json/Answer.h"

namespace channel {

using namespace data;

constexpr auto Table(Of<ComingSoonStruct>)
{
    using R = ComingSoonStruct;
    return Record{
        kBecomesDefault,
        Member("id", &R::id),
        Member("category", &R::category),
        Member("coverHorizontalUrl", &R::coverHorizontalUrl),
        Member("coverVerticalUrl", &R::coverVerticalUrl),
        Member("imageUrl", &R::imageUrl),
        Member("mediaUrl", &R::mediaUrl),
        Member("introduction", &R::introduction),
        Member("releaseTime", &R::releaseTime),
        Member("onlineTime", &R::onlineTime),
        Member("reserveNum", &R::reserveNum, ""),
        Member("reserveNumVal", &R::reserveNumVal),
        Member("reserved", &R::reserved),
        Member("title", &R::title),
        List("tagList", &R::tagList),
        List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges),
    };
}

std::optional<std::vector<ComingSoonStruct>> coming_soon_list_parser::ParseComingSoonListData(const std::string& answer)
{
    return ParseList<ComingSoonStruct>({.parser = "channel::coming_soon_list_parser::ParseComingSoonListData"}, answer);
}

} // namespace channel
