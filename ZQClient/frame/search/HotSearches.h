#pragma once

#include <array>
#include <string>
#include <vector>

#include "ZQClient/data/search/SearchStruct.h"
#include "platform/nbase/WeakCallback.h"

// What other viewers search for: in all, and by kind. Each list that arrives is announced with
// EVENT_ID_HOT_SEARCH_LOADED; one that does not arrive stays as it was. They are asked for again every hour.
class CHotSearches : public nbase::SupportWeakCallback {
public:
    using List = std::vector<search::HotSearchItem>; // only entries with an id, ranked from 1

    static constexpr std::array<const char*, 4> kCodes = {"", "TV", "MOVIE", "COMIC"}; // in the order of their tabs

    void RequestHotSearchLists();
    const List& Get(const std::string& code = {}) const; // empty for an unknown code

private:
    void OnHotSearchListResponse(std::size_t index, const std::string& answer);

    std::array<List, kCodes.size()> lists_;
    nbase::WeakCallbackFlag next_request_;
};
