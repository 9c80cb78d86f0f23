#include "ZQClient/data/channel/ChannelPageStruct.h"

#include "ZQClient/core/Constants.h"
#include "ZQClient/data/channel/BadgeTable.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/json/Digits.h"

namespace channel {

using namespace data;

namespace {

// A score comes as a number or as text.
struct AlbumScore {
    static void Read(const JsonValue* from, float& to)
    {
        if (from && from->is_number())
            to = static_cast<float>(from->to_number<double>());
        else if (from && from->is_string() && BeginsWithDigit(from->get_string()))
            to = LeadingFloat(from->get_string());
    }
};

bool LeadsToWebPage(const AlbumStruct& album)
{
    return album.contentType == "html" || album.jumpAddress.starts_with(kJumpOuterPrefix);
}

} // namespace

constexpr auto Table(Of<AlbumStruct>)
{
    using R = AlbumStruct;
    return Record{
        kBecomesDefault,
        Member("id", &R::id),
        Member("category", &R::category),
        Member("contentType", &R::contentType),
        Member("title", &R::title),
        Member("imageUrl", &R::imageUrl),
        Member("jumpType", &R::jumpType),
        Member("jumpAddress", &R::jumpAddress),
        Then{[](R& album) {
            if (!LeadsToWebPage(album)) // whose address has parameters of its own
                ReadJumpAddress(album.jumpAddress, false, album.id, album.category);
        }},
        Member("year", &R::year),
        Member("releaseTime", &R::releaseTime),
        Member("introduction", &R::introduction),
        Member("coverHorizontalUrl", &R::coverHorizontalUrl),
        List("tagList", &R::tagList),
        HasObject("rankInfo", &R::hasRankInfo),
        Object("rankInfo", &R::rankInfo),
        As<AlbumScore>("score", &R::score),
        Member("resourceStatus", &R::resourceStatus),
        Member("resourceNum", &R::resourceNum),
        List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges),
        Member("reserveNum", &R::reserveNum, ""),
        Member("onlineTime", &R::onlineTime),
        Member("reserved", &R::reserved),
    };
}

constexpr auto Table(Of<HomeSectionStruct>)
{
    using R = HomeSectionStruct;
    return Record{
        kBecomesDefault,
        Member("homeSectionId", &R::homeSectionId, 0),
        Member("homeSectionName", &R::homeSectionName),
        Member("cnName", &R::cnName),
        Member("homeSectionType", &R::homeSectionType),
        Member("bannerProportion", &R::bannerProportion, 0),
        List("recommendContentVOList", &R::recommendContentVOList, Need::Right).AtMost(100),
    };
}

constexpr auto Table(Of<ChannelPageStruct>)
{
    using R = ChannelPageStruct;
    return Record{
        kBreaksAll,
        Required{"page"},
        Member("page", &R::page),
        List("recommendItems", &R::recommendItems, Need::NullOrRight).AtMost(40),
    };
}

std::optional<ChannelPageStruct> page_parser::Parse(const std::string& answer)
{
    return ParsePage<ChannelPageStruct>({.parser = "channel::page_parser::Parse", .wrong_data = "parse json failed: "},
                                        answer);
}

BannerItemStruct MakeBannerItem(const AlbumStruct& album)
{
    return {
        .id = album.id,
        .category = album.category,
        .title = album.title,
        .imageUrl = album.imageUrl,
        .coverUrl = album.imageUrl,
        .jumpAddress = album.jumpAddress,
        .contentType = album.contentType,
        .year = album.year,
        .introduction = album.introduction,
        .tagList = album.tagList,
        .rankType = album.rankInfo.rankType,
        .rankDesc = album.rankInfo.rankDesc,
    };
}

} // namespace channel
