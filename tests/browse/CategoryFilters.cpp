/*
 * Feeds CCategoryFilters with small hand-made channels and reads its state back through the
 * summary and the query. The steps build on each other, since what was chosen earlier must survive
 * or fall when the channels are set again.
 */
#include "ZQClient/frame/browse/CategoryFilters.h"

#include <doctest/doctest.h>

namespace {

CCategoryFilters::Item Item(const char* type, const char* params)
{
    CCategoryFilters::Item item;
    item.screeningType = type;
    // One text for both, so the summary and the query can be checked against the same word.
    item.name = item.params = params;
    return item;
}

CCategoryFilters::Channel Channel(int id, const char* name, const char* year)
{
    CCategoryFilters::Channel channel;
    channel.id = id;
    channel.name = channel.params = name;
    channel.screeningItems.resize(3);
    // The first item of a group holds until another is chosen. Its empty name stays out of the
    // summary, which therefore reads all·heat without a gap.
    channel.screeningItems[0].items = {Item("year", ""), Item("year", year)};
    channel.screeningItems[1].items = {Item("subtitles", ""), Item("subtitles", "3")};
    channel.screeningItems[2].items = {Item("order", "heat"), Item("order", "score")};
    return channel;
}

} // namespace

TEST_CASE("Each channel keeps its choices, as long as the service offers them")
{
    CCategoryFilters filters;
    filters.SetChannels({Channel(1, "all", "2024"), Channel(2, "films", "2024")});
    CHECK(filters.GetSummary() == "all·heat");

    filters.ChooseChannel(2);
    filters.Choose(Item("year", "2024"));
    filters.Choose(Item("subtitles", "3"));
    CHECK(filters.MakeQuery().params == "films");
    CHECK(filters.MakeQuery().year == "2024");
    CHECK(filters.MakeQuery().subtitles == 3);
    filters.ChooseChannel(1);
    CHECK(filters.GetSummary() == "all·heat");

    filters.ChooseChannel(2);
    filters.SetChannels({Channel(1, "all", "2025"), Channel(2, "films", "2025")});
    // The year 2024 is no longer offered and falls back to the first item, while the subtitles
    // keep their 3.
    CHECK(filters.GetSummary() == "films·3·heat");
    filters.SetChannels({Channel(1, "all", "2025")});
    // The chosen channel 2 is gone, so channel 1 takes over.
    CHECK(filters.MakeQuery().params == "all");
}
