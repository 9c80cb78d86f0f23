#pragma once

#include <optional>
#include <set>
#include <vector>

#include "ZQClient/data/env/News.h"

// Which news picture comes next: each has its turn before any comes again, and none comes more often in a day than
// the service allows. It knows neither windows nor files.
class CNewsRotation {
public:
    using Item = env::news::NewsItem;

    explicit CNewsRotation(const env::news::NewsFile& stored);

    // The service's list. What is left of an item's showings survives it until the day changes.
    void Replace(std::vector<Item> items, const env::news::NewsDate& today);
    std::optional<Item> SelectNews(bool is_signed_in);
    // None when the list has lost it, or it may not be shown any more.
    std::optional<Item> FindToShow(std::uint64_t id, bool is_signed_in) const;
    void CountShown(std::uint64_t id);

    std::vector<Item> currentNews;
    std::set<std::uint64_t> showedIds;        // in this round
    std::set<std::uint64_t> showedUnloginIds; // in the round of those that need no sign-in
    env::news::NewsDate newsDate;             // that the counts belong to

private:
    std::vector<Item> Candidates(bool is_signed_in) const;
};
