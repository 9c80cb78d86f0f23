#include "ZQClient/data/channel/CollectStruct.h"

#include "ZQClient/data/channel/BadgeTable.h"
#include "ZQClient/data/json/Answer.h"

namespace channel {

using namespace data;

constexpr auto Table(Of<CollectKey>)
{
    using R = CollectKey;
    return Record{
        kBreaksAll,
        Member("contentId", &R::contentId),
        Member("type", &R::type),
    };
}

constexpr auto Table(Of<CollectDeleteRequest>)
{
    return Record{
        kBreaksAll,
        List("deleteFavorites", &CollectDeleteRequest::deleteFavorites),
    };
}

constexpr auto Table(Of<CollectOrder>)
{
    using R = CollectOrder;
    return Record{
        kBreaksAll,
        Member("direction", &R::direction),
        Member("property", &R::property),
    };
}

constexpr auto Table(Of<CollectFindRequest>)
{
    using R = CollectFindRequest;
    return Record{
        kBreaksAll,
        List("orders", &R::orders),
        Member("page", &R::page),
        Member("size", &R::size),
    };
}

constexpr auto Table(Of<CollectCheckRequest>)
{
    using R = CollectCheckRequest;
    return Record{
        kBreaksAll,
        Member("contentId", &R::contentId),
        Member("type", &R::type),
        Member("userId", &R::userId),
    };
}

constexpr auto Table(Of<CollectAlbumStruct>)
{
    using R = CollectAlbumStruct;
    return Record{
        kIsLeftOut,
        Member("contentId", &R::contentId),
        Member("coverHorizontalUrl", &R::coverHorizontalUrl),
        Member("coverVerticalUrl", &R::coverVerticalUrl),
        Member("id", &R::id, 0),
        Member("resourceNum", &R::resourceNum),
        Member("resourceStatus", &R::resourceStatus, 0),
        Member("subType", &R::subType),
        Member("title", &R::title),
        Member("type", &R::type, 0),
        List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges),
        Member("score", &R::score, 0),
    };
}

constexpr auto Table(Of<CollectPageStruct>)
{
    using R = CollectPageStruct;
    return Record{
        kBreaksAll,
        Member("endFlag", &R::endFlag, false),
        Member("totalElements", &R::totalElements),
        MainList("content", &R::content, Need::NullOrRight).AtMost(1000),
    };
}

bool collect_parser::CollectAddDelIsSuccess(const std::string& answer)
{
    return Judge({.parser = "channel::collect_parser::CollectAddDelIsSuccess"}, answer).good;
}

bool collect_parser::IsCollected(const std::string& answer)
{
    return Judge({.parser = "channel::collect_parser::IsCollected"}, answer,
                 [](const JsonValue& data) { return data.is_bool() && data.get_bool(); })
        .good;
}

std::optional<CollectPageStruct> collect_parser::ParseCollectFind(const std::string& answer)
{
    return ParsePage<CollectPageStruct>({.parser = "channel::collect_parser::ParseCollectFind"}, answer);
}

} // namespace channel

template std::string data::ToJson(const channel::CollectKey&);
template std::string data::ToJson(const channel::CollectDeleteRequest&);
template std::string data::ToJson(const channel::CollectFindRequest&);
template std::string data::ToJson(const channel::CollectCheckRequest&);
