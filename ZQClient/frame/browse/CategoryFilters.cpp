#include "ZQClient/frame/browse/CategoryFilters.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr int kPageSize = 40;

} // namespace

void CCategoryFilters::SetChannels(std::vector<Channel> channels)
{
    channels_ = std::move(channels);
}

const CCategoryFilters::Channel& CCategoryFilters::GetChannel() const
{
    static const Channel none;
    const auto chosen = std::ranges::find(channels_, channel_id_, &Channel::id);
    return chosen != channels_.end() ? *chosen : channels_.empty() ? none : channels_.front();
}

const CCategoryFilters::Item* CCategoryFilters::GetChosen(const std::string& screening_type) const
{
    const auto choices = choices_.find(GetChannel().id);
    const bool has_choice = choices != choices_.end() && choices->second.contains(screening_type);
    const Item* first = nullptr;
    for (const channel::DramaFilterGroupStruct& group : GetChannel().screeningItems) {
        for (const Item& item : group.items) {
            if (item.screeningType != screening_type)
                continue;
            if (has_choice && item.params == choices->second.at(screening_type))
                return &item;
            first = first ? first : &item;
        }
    }
    return first;
}

CategoryFilterQuery CCategoryFilters::MakeQuery() const
{
    const auto params = [this](const char* type) { return GetChosen(type) ? GetChosen(type)->params : std::string(); };
    CategoryFilterQuery query;
    query.params = GetChannel().params;
    query.area = params("area");
    query.category = params("category");
    query.year = params("year");
    query.order = params("order");
    query.size = kPageSize;
    const std::string subtitles = params("subtitles");
    std::from_chars(subtitles.data(), subtitles.data() + subtitles.size(), query.subtitles);
    return query;
}

std::string CCategoryFilters::GetSummary() const
{
    std::string summary = GetChannel().name;
    for (const char* type : {"area", "category", "year", "subtitles", "order"})
        if (const Item* item = GetChosen(type); item && !item->params.empty() && !item->name.empty())
            summary += (summary.empty() ? "" : "·") + item->name;
    return summary;
}
