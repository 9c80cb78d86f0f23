#include "ZQClient/frame/notices/NewsRotation.h"

#include <algorithm>
#include <random>

namespace {

bool MayShow(const CNewsRotation::Item& item, bool is_signed_in)
{
    return item.displayFrequency > 0 && (is_signed_in || !item.needLogin);
}

} // namespace

CNewsRotation::CNewsRotation(const env::news::NewsFile& stored)
    : currentNews(stored.news),
      showedIds(stored.showed_id.begin(), stored.showed_id.end()),
      showedUnloginIds(stored.showed_unlogin_id.begin(), stored.showed_unlogin_id.end()),
      newsDate(stored.date)
{
}

void CNewsRotation::Replace(std::vector<Item> items, const env::news::NewsDate& today)
{
    const bool is_same_day = today.year == newsDate.year && today.mon == newsDate.mon && today.day == newsDate.day;
    for (Item& item : items) {
        const auto known = std::ranges::find(currentNews, item.id, &Item::id);
        if (is_same_day && known != currentNews.end())
            item.displayFrequency = known->displayFrequency;
    }
    currentNews = std::move(items);
    newsDate = today;
}

std::vector<CNewsRotation::Item> CNewsRotation::Candidates(bool is_signed_in) const
{
    const std::set<std::uint64_t>& showed = is_signed_in ? showedIds : showedUnloginIds;
    std::vector<Item> candidates = currentNews;
    std::erase_if(candidates,
                  [&](const Item& item) { return !MayShow(item, is_signed_in) || showed.contains(item.id); });
    return candidates;
}

std::optional<CNewsRotation::Item> CNewsRotation::SelectNews(bool is_signed_in)
{
    if (Candidates(is_signed_in).empty()) {
        showedUnloginIds.clear();
        if (is_signed_in || std::ranges::none_of(currentNews, &Item::needLogin))
            showedIds.clear();
    }
    const std::vector<Item> candidates = Candidates(is_signed_in);
    if (candidates.empty())
        return {};
    return candidates[std::random_device()() % candidates.size()];
}

std::optional<CNewsRotation::Item> CNewsRotation::FindToShow(std::uint64_t id, bool is_signed_in) const
{
    const auto item = std::ranges::find(currentNews, id, &Item::id);
    if (item == currentNews.end() || !MayShow(*item, is_signed_in))
        return {};
    return *item;
}

void CNewsRotation::CountShown(std::uint64_t id)
{
    const auto item = std::ranges::find(currentNews, id, &Item::id);
    if (item == currentNews.end())
        return;
    --item->displayFrequency;
    showedIds.insert(id);
    if (!item->needLogin)
        showedUnloginIds.insert(id);
}
