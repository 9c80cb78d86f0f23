/*
 * Reads the details of one film or series, with its episodes, cast and related dramas, from an
 * answer of the service. ParseDetail starts from the table of DramaDetailStruct, whose nested
 * lists and objects are described by the tables above it. Values that the JSON doesn't hold are
 * worked out by the `Then` steps, which stand after the members they use. CompleteEpisodes is the
 * largest of them and leaves the episodes unique, numbered and linked to their drama.
 */
#include "ZQClient/data/channel/DramaDetailStruct.h"

#include <unordered_set>

#include "ZQClient/data/channel/BadgeTable.h"
#include "ZQClient/data/json/Answer.h"

namespace channel {

using namespace data;

constexpr auto Table(Of<DefinitionStruct>)
{
    using R = DefinitionStruct;
    // `is1080` comes from the description, not from the code: "1080P" sets it and "720P" doesn't.
    // The step therefore stands below the member that fills `description`.
    return Record{
        kIsLeftOut,
        Member("code", &R::code),
        Member("description", &R::description),
        Then{[](R& definition) { definition.is1080 = definition.description.find("1080") != std::string::npos; }},
    };
}

constexpr auto Table(Of<SubTitleStruct>)
{
    using R = SubTitleStruct;
    return Record{
        kIsLeftOut,
        Member("translateType", &R::translateType),
        Member("language", &R::language),
        Member("languageAbbr", &R::languageAbbr),
        Member("subtitlingUrl", &R::subtitlingUrl),
    };
}

constexpr auto Table(Of<EpisodeStruct>)
{
    using R = EpisodeStruct;
    // The id is a number in the JSON but is kept as text, the form in which CompleteEpisodes
    // compares ids. `dramaId` and `category` aren't read here; they are copied from the drama once
    // its episodes are there.
    return Record{
        kIsLeftOut, // without an id it can't be played
        As<NumberAsText<std::uint64_t>>("id", &R::id),
        Member("totalTime", &R::totalTime),
        Member("seriesNo", &R::seriesNo),
        Member("name", &R::name),
        Member("vid", &R::vid),
        Member("paidMode", &R::paidMode),
        List("definitionList", &R::definitionList, Need::Key).AtMost(20),
        List("subtitlingList", &R::subtitlingList, Need::Key).AtMost(50),
    };
}

constexpr auto Table(Of<DramaTypeStruct>)
{
    using R = DramaTypeStruct;
    return Record{
        kBecomesDefault,
        Member("drameName", &R::drameName),
        Member("drameType", &R::drameType),
    };
}

constexpr auto Table(Of<UpdateInfoStruct>)
{
    // Only status 1 counts as coming, so the -1 of a default record makes the title an ordinary
    // one.
    return Record{
        kBecomesDefault,
        Member("updateStatus", &UpdateInfoStruct::updateStatus, 0),
    };
}

constexpr auto Table(Of<StarStruct>)
{
    using R = StarStruct;
    return Record{
        kIsLeftOut,
        Member("starId", &R::starId, 0),
        Member("image", &R::image),
        Member("roleName", &R::roleName),
        Member("localName", &R::localName),
    };
}

constexpr auto Table(Of<LikeDramaStruct>)
{
    using R = LikeDramaStruct;
    // The id is kept as a 64-bit number here, while the drama's own id in DramaDetailStruct is
    // text; comparing the two takes a conversion.
    return Record{
        kBecomesDefault,
        As<DecimalText>("id", &R::id),
        Member("category", &R::category, 0),
        Member("name", &R::name),
        Member("coverHorizontalUrl", &R::coverHorizontalUrl),
        Member("coverVerticalUrl", &R::coverVerticalUrl),
        Member("score", &R::score),
        Member("year", &R::year),
        Member("collect", &R::collect),
        Member("introduction", &R::introduction),
        Object("rankInfo", &R::rankInfo),
        Object("drameTypeVo", &R::drameTypeVo),
        List("tagList", &R::tagList),
        List("areaList", &R::areaList),
        Member("resourceStatus", &R::resourceStatus),
        Member("resourceNum", &R::resourceNum),
        List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges),
    };
}

constexpr auto Table(Of<RefDramaStruct>)
{
    using R = RefDramaStruct;
    return Record{
        kBecomesDefault,
        As<DecimalText>("id", &R::id),
        Member("name", &R::name),
        Member("coverVerticalUrl", &R::coverVerticalUrl),
        Member("coverHorizontalUrl", &R::coverHorizontalUrl),
        Member("category", &R::category, 0),
        Member("seriesNo", &R::seriesNo, 0),
        Member("seriesName", &R::seriesName),
        Member("subType", &R::subType),
        Member("websiteParam", &R::websiteParam),
        Object("drameTypeVo", &R::drameTypeVo),
        Member("resourceStatus", &R::resourceStatus),
        Member("resourceNum", &R::resourceNum),
        List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges),
    };
}

namespace {

// An episode is found by its id, so one that is listed again would lead back to where it stood first. Some series come
// without numbers. Every episode also tells which drama it belongs to.
void CompleteEpisodes(DramaDetailStruct& detail)
{
    std::unordered_set<std::string> ids;
    // insert() reports false for an id already in the set, so the first of equal episodes stays
    // and the order is kept. This comes before the numbering, so that numbers have no gaps: ids 5,
    // 7, 5 become 5, 7 and are numbered 1, 2.
    std::erase_if(detail.episodeVo, [&](const EpisodeStruct& episode) { return !ids.insert(episode.id).second; });
    // The last episode decides for the whole list. If its number is 0 or less, all episodes are
    // numbered anew from 1, including those that had a number; if it is 12, say, every number
    // stays as it came. back() may not be called on an empty list, hence the check before it.
    const bool unnumbered = !detail.episodeVo.empty() && detail.episodeVo.back().seriesNo <= 0;
    int number = 0;
    for (EpisodeStruct& episode : detail.episodeVo) {
        if (unnumbered)
            episode.seriesNo = ++number;
        episode.dramaId = detail.id;
        episode.category = detail.category;
    }
}

} // namespace

constexpr auto Table(Of<DramaDetailStruct>)
{
    using R = DramaDetailStruct;
    // CompleteEpisodes copies the id and category of the drama into its episodes, so `id`,
    // `category` and `episodeVo` must all stand above it. A member moved below that step would
    // reach the episodes with its default, such as category 3.
    return Record{
        kBreaksAll,
        Member("category", &R::category, 0),
        Member("episodeCount", &R::episodeCount),
        Member("score", &R::score),
        Member("seriesNo", &R::seriesNo),
        Member("year", &R::year),
        Member("id", &R::id),
        Member("name", &R::name),
        Member("coverHorizontalUrl", &R::coverHorizontalUrl),
        Member("coverVerticalUrl", &R::coverVerticalUrl),
        Member("introduction", &R::introduction),
        Member("collect", &R::collect),
        List("starList", &R::starList).AtMost(100),
        List("tagList", &R::tagList, Need::Key),
        List("areaList", &R::areaList),
        List("episodeVo", &R::episodeVo, Need::Key).AtMost(kMostEpisodes),
        Then{CompleteEpisodes},
        Object("drameTypeVo", &R::drameTypeVo, Need::Key),
        List("likeList", &R::likeList).AtMost(100),
        List("refList", &R::refList).AtMost(100),
        Object("updateInfo", &R::updateInfo),
        Member("reserved", &R::reserved),
        Member("reserveNum", &R::reserveNum),
        Then{[](R& detail) {
            if (detail.reserveNum.empty())
                detail.reserveNum = "1.0K";
        }},
    };
}

// The result is a plain record and not an optional, so callers tell failure by looking at
// `episodeVo`, not by a separate flag.
DramaDetailStruct drama_parser::ParseDetail(const std::string& answer)
{
    return ParseRecord<DramaDetailStruct>(
        {.parser = "channel::drama_parser::ParseDetail", .wrong_data = "parse json failed, null data: "}, answer);
}

} // namespace channel
