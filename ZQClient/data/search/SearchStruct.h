#pragma once

#include "ZQClient/data/channel/BadgeStruct.h"
#include "uikit/core/UserDataBase.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace search {

struct CategoryTag {
    int id = -1;
    std::wstring name;
};

// An episode button of a result's card.
struct EpisodeStructInSearchAlbum : ui::UserDataBase {
    bool ellipsis = false; // stands for the episodes left out
    int paidMode = 1;
    int seriesNo = 0;
};

// One album found by a keyword.
struct SearchResultItem {
    std::uint64_t id = UINT64_MAX; // all bits set: could not be read
    int domainType = -1;           // the category
    std::wstring name;
    std::string coverVerticalUrl;
    std::string coverHorizontalUrl;
    std::string releaseTime;
    double score = -1.0;
    std::wstring introduction;
    std::string sort; // where the next page goes on
    std::string subType;
    int resourceStatus = -1;
    int resourceNum = 0;
    channel::CornerInfoMap cornerInfoList;
    std::vector<EpisodeStructInSearchAlbum> episodeVo;
    bool hasRankInfo = false;
    channel::RankInfoStruct rankInfo;
    std::vector<CategoryTag> categoryTag;
    int position = 0; // in the list shown, from 1; set by the page
};

struct SearchResultPage {
    std::vector<SearchResultItem> results;
    std::wstring keyword; // set by whoever asked
};

// One entry of a hot-search list.
struct HotSearchItem : ui::UserDataBase {
    int category = 0;
    std::string id;
    std::string title;
    std::string viewCount;
    std::string coverVerticalUrl;
    std::string introduction;
    std::string releaseTime;
    double score = -1.0;
    std::vector<channel::TagStruct> tagList;
    int resourceStatus = -1;
    int resourceNum = 0;
    channel::CornerInfoMap cornerInfoList;
    bool hasRankInfo = false;
    channel::RankInfoStruct rankInfo;
    int rank = 0; // in the list shown, from 1; set by its owner
};

// A text shown in the empty search box.
struct SearchPlaceHolder {
    std::string language;
    std::string placeHolder;
};

// One episode of an album found by a search.
struct SearchAlbumEpisodeInfo : ui::UserDataBase {
    std::uint64_t id = 0;
    std::string name;
    int seriesNo = -1;
    int paidMode = 1;
};

namespace search_parser {
std::optional<SearchResultPage> ParseSearchResult(const std::string& answer);
std::optional<std::vector<std::wstring>> ParseSearchLenovo(const std::string& answer); // suggestions while typing
std::optional<std::vector<HotSearchItem>> ParseHotSearchList(const std::string& answer);
std::optional<std::vector<SearchPlaceHolder>> ParseSearchPlaceHolder(const std::string& answer);
std::optional<std::vector<SearchAlbumEpisodeInfo>> ParseSearchAlbumEpisodeInfo(const std::string& answer);
} // namespace search_parser

} // namespace search
