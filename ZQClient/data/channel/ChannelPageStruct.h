#pragma once

#include "ZQClient/data/channel/AlbumStruct.h"

#include <optional>
#include <string>
#include <vector>

namespace channel {

// A titled row of albums on a channel page.
struct HomeSectionStruct {
    int homeSectionId = -1;
    std::wstring homeSectionName;
    std::wstring cnName;
    std::wstring titleKey;         // language key of the title, on the rows that the client makes itself
    std::string homeSectionType;   // "BANNER" for the carousel
    double bannerProportion = 1.0; // width over height of its pictures
    std::vector<AlbumStruct> recommendContentVOList;
};

struct ChannelPageStruct {
    int page = 0;
    std::vector<HomeSectionStruct> recommendItems;
};

namespace page_parser {
std::optional<ChannelPageStruct> Parse(const std::string& answer);
}

} // namespace channel
