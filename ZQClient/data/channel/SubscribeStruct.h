#pragma once

#include "ZQClient/data/channel/BadgeStruct.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace channel {

// An album that the viewer has reserved.
struct SubscribeAlbumStruct {
    int category = 0;
    std::int64_t id = 0; // of the subscription; an entry with 0 is not shown
    std::string contentId;
    std::string title;
    std::string coverHorizontalUrl;
    int resourceStatus = -1;
    int resourceNum = 0;
    CornerInfoMap cornerInfoList;
    int status = 0; // 1 launched, 0 not yet
    double score = -1.0;

    bool operator==(const SubscribeAlbumStruct&) const = default;
};

namespace subscribe_parser {
std::optional<std::vector<SubscribeAlbumStruct>> parse(const std::string& answer);
bool BatchDelLaunchedSubscribeIsSuccess(const std::string& answer);
} // namespace subscribe_parser

} // namespace channel
