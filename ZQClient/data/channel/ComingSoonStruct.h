#pragma once

#include "ZQClient/data/channel/BadgeStruct.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace channel {

// A drama that is coming soon and can be reserved.
struct ComingSoonStruct {
    std::uint64_t id = 0;
    int category = 0;
    std::string coverHorizontalUrl;
    std::string coverVerticalUrl;
    std::string imageUrl;
    std::string mediaUrl;
    int releaseTime = -1;
    std::wstring introduction;
    std::string onlineTime;
    std::string reserveNum = "\xFF"; // how many viewers wait for it, as display text; "\xFF" until it was read
    int reserveNumVal = 0;
    bool reserved = false;
    std::vector<TagStruct> tagList;
    std::wstring title;
    CornerInfoMap cornerInfoList;
};

namespace coming_soon_list_parser {
std::optional<std::vector<ComingSoonStruct>> ParseComingSoonListData(const std::string& answer);
}

} // namespace channel
