#pragma once

#include "ZQClient/data/channel/BadgeStruct.h"
#include "ZQClient/data/json/Record.h"

#include <string>

// The tables of the small records that nearly every album record holds, and what else those share.
namespace channel {

constexpr auto Table(data::Of<TagStruct>)
{
    using R = TagStruct;
    return data::Record{
        data::kBecomesDefault,
        data::Member("id", &R::id),
        data::Member("name", &R::name),
    };
}

constexpr auto Table(data::Of<CornerInfoStruct>)
{
    using R = CornerInfoStruct;
    return data::Record{
        data::kIsLeftOut,
        data::Member("id", &R::id, 0),
        data::Member("name", &R::name),
        data::Member("sort", &R::sort, 0),
    };
}

constexpr auto Table(data::Of<RankInfoStruct>)
{
    using R = RankInfoStruct;
    return data::Record{
        data::kBecomesDefault,
        data::Member("rankType", &R::rankType),
        data::Member("rankDesc", &R::rankDesc),
    };
}

// An album's jump address names it by its parameters "id" and "type". Throws when one that is there, or one that is
// required, is not a number.
void ReadJumpAddress(const std::string& address, bool required, std::uint64_t& id, int& category);

} // namespace channel
