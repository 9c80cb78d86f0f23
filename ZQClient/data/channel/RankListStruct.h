#pragma once

#include "ZQClient/data/channel/BadgeStruct.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace channel {

// One entry of a ranking.
struct RankContentStruct {
    std::uint64_t contentId = 0;
    int category = -1;
    int rankingValue = -1;
    std::wstring title;
    std::string verticalImage;
    int resourceStatus = -1;
    int resourceNum = 0;
    CornerInfoMap cornerInfoList;
    double score = -1.0;
    std::string jumpAddress; // names the album to open: its "id" and "type" are `contentId` and `category`
};

// One ranking of a channel, its entries in order.
struct RankListStruct {
    bool endFlag = true;
    std::string homeSectionName;
    std::string cnName;
    std::vector<RankContentStruct> rankingContents;
    int rankingId = -1;
    std::string title;
    std::string cnTitle;
    int totalElements = 0;
};

namespace rank_list_parser {
std::optional<std::vector<RankListStruct>> ParseRankListData(const std::string& answer);
}

} // namespace channel
