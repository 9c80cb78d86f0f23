/*
 * Reads the options of the category page and the dramas that a choice of them lets through.
 * ParseFilter reads channels, their rows and the options in these, then walks all three levels to
 * add what the JSON doesn't hold: the channel of each option and its label. ParseFilteredDrama
 * needs no such second pass, as the table alone fills its records.
 */
#include "ZQClient/data/channel/DramaFilterStruct.h"

#include "ZQClient/data/channel/BadgeTable.h"
#include "ZQClient/data/json/Answer.h"

namespace channel {

using namespace data;

constexpr auto Table(Of<DramaFilterItemStruct>)
{
    using R = DramaFilterItemStruct;
    return Record{
        kBecomesDefault,
        Member("name", &R::name),
        Member("params", &R::params),
        Member("screeningType", &R::screeningType),
    };
}

constexpr auto Table(Of<DramaFilterGroupStruct>)
{
    using R = DramaFilterGroupStruct;
    return Record{
        kBecomesDefault,
        Member("id", &R::id, 0),
        Member("name", &R::name),
        List("items", &R::items, Need::Right),
    };
}

constexpr auto Table(Of<DramaFilterChannelStruct>)
{
    using R = DramaFilterChannelStruct;
    return Record{
        kBecomesDefault,
        Member("id", &R::id, 0),
        Member("name", &R::name),
        Member("params", &R::params),
        List("screeningItems", &R::screeningItems, Need::NullOrRight).AtMost(20),
    };
}

constexpr auto Table(Of<FilteredDramaStruct>)
{
    using R = FilteredDramaStruct;
    // `rankInfo` is looked at twice: once to note whether the object is there and once to read it.
    // Without the flag, a drama with no rank would look the same as one whose rank holds default
    // values.
    return Record{
        kBecomesDefault,
        Member("id", &R::id),
        Member("domainType", &R::domainType, 0),
        Member("ifErotic", &R::ifErotic),
        Member("ifSameSex", &R::ifSameSex),
        Member("coverVerticalUrl", &R::coverVerticalUrl),
        Member("name", &R::name),
        Member("score", &R::score),
        Member("sort", &R::sort),
        HasObject("rankInfo", &R::hasRankInfo),
        Object("rankInfo", &R::rankInfo),
        Member("resourceStatus", &R::resourceStatus),
        Member("resourceNum", &R::resourceNum),
        List("cornerInfoList", &R::cornerInfoList).AtMost(kMostBadges),
    };
}

namespace {

// An option that asks for nothing stands for all; only without subtitles is a choice of its own.
void Label(DramaFilterItemStruct& item)
{
    // An option with empty `params` and the type "year" is labelled as all. With the type
    // "subtitles" it keeps its own name and has no language key, as does any option whose `params`
    // aren't empty.
    const bool all = item.params.empty() && item.screeningType != "subtitles";
    item.text = all ? "全部" : item.name;
    item.textId = all ? L"STRID_ALL" : L"";
}

} // namespace

std::optional<std::vector<DramaFilterChannelStruct>> drama_filter_parser::ParseFilter(const std::string& answer)
{
    auto channels =
        ParseList<DramaFilterChannelStruct>({.parser = "channel::drama_filter_parser::ParseFilter"}, answer);
    // No value means that the answer couldn't be used; an answer with an empty list passes on as
    // an empty vector.
    if (!channels)
        return {};
    for (DramaFilterChannelStruct& channel : *channels) {
        for (DramaFilterGroupStruct& group : channel.screeningItems) {
            for (DramaFilterItemStruct& item : group.items) {
                // An option has no link to the channel that holds it, so it carries the id itself
                // and can be used apart from the tree.
                item.channelId = channel.id;
                Label(item);
            }
        }
    }
    return channels;
}

std::optional<std::vector<FilteredDramaStruct>> drama_filter_parser::ParseFilteredDrama(const std::string& answer)
{
    return ParseList<FilteredDramaStruct>({.parser = "channel::drama_filter_parser::ParseFilteredDrama"}, answer);
}

} // namespace channel
