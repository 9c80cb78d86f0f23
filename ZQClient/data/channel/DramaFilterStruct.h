#pragma once

#include "ZQClient/data/channel/BadgeStruct.h"
#include "uikit/core/UserDataBase.h"

#include <optional>
#include <string>
#include <vector>

namespace channel {

// One option of the category page, such as a year.
struct DramaFilterItemStruct : ui::UserDataBase {
    int channelId = -1;
    std::string name;
    std::string text;    // the label
    std::wstring textId; // language key of the label, when it has one
    std::string params;
    std::string screeningType;
};

// One row of options.
struct DramaFilterGroupStruct : ui::UserDataBase {
    int id = -1;
    std::string name;
    std::vector<DramaFilterItemStruct> items;
};

// The rows of one channel.
struct DramaFilterChannelStruct : ui::UserDataBase {
    int id = -1;
    std::string name;
    std::string params;
    std::vector<DramaFilterGroupStruct> screeningItems;
};

// One drama that the chosen options let through.
struct FilteredDramaStruct {
    std::string id;
    int domainType = -1; // the category
    bool ifErotic = false;
    bool ifSameSex = false;
    std::string name;
    std::string score;
    std::string sort; // where the next page goes on
    std::string coverVerticalUrl;
    bool hasRankInfo = false;
    RankInfoStruct rankInfo;
    int resourceStatus = -1;
    int resourceNum = 0;
    CornerInfoMap cornerInfoList;
};

namespace drama_filter_parser {
std::optional<std::vector<DramaFilterChannelStruct>> ParseFilter(const std::string& answer);
std::optional<std::vector<FilteredDramaStruct>> ParseFilteredDrama(const std::string& answer);
} // namespace drama_filter_parser

} // namespace channel
