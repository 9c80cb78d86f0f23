/*
 * Reads the albums a viewer has reserved, and judges the answer to a request that deletes launched
 * ones. The list is built by the table, one record per entry, while the deletion needs nothing but
 * a yes or no.
 */
#include "ZQClient/data/channel/SubscribeStruct.h"

#include "ZQClient/data/channel/BadgeTable.h"
#include "ZQClient/data/json/Answer.h"

namespace channel {

using namespace data;

constexpr auto Table(Of<SubscribeAlbumStruct>)
{
    using R = SubscribeAlbumStruct;
    return Record{
        kIsLeftOut,
        Member("category", &R::category),
        Member("id", &R::id),
        Member("contentId", &R::contentId),
        Member("title", &R::title),
        Member("coverHorizontalUrl", &R::coverHorizontalUrl),
        Member("status", &R::status),
        Member("resourceStatus", &R::resourceStatus),
        Member("resourceNum", &R::resourceNum),
        Member("score", &R::score, 0),
        List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges),
    };
}

std::optional<std::vector<SubscribeAlbumStruct>> subscribe_parser::parse(const std::string& answer)
{
    return ParseList<SubscribeAlbumStruct>(
        {.parser = "channel::subscribe_parser::parse", .exception = nullptr, .needs_message = false}, answer, 1000);
}

// Builds no record: of what Judge finds out, only the verdict goes back to the caller, so a
// refusal and its reason can't be told apart here.
bool subscribe_parser::BatchDelLaunchedSubscribeIsSuccess(const std::string& answer)
{
    return Judge({.parser = "channel::subscribe_parser::BatchDelLaunchedSubscribeIsSuccess"}, answer).good;
}

} // namespace channel
