#pragma once

#include <map>
#include <string>

namespace channel {

// A keyword shown with an album.
struct TagStruct {
    int id = 0;
    std::string name;
};

// A short label drawn on the corner of a poster. Written with data::ToJson, alone or as a list.
struct CornerInfoStruct {
    int id = -1;
    std::string name;
    int sort = -1;

    bool operator==(const CornerInfoStruct&) const = default;
};

// The corner badges of one album by their `sort`; of two with the same `sort` the later one stays.
using CornerInfoMap = std::map<int, CornerInfoStruct>;

// The place of an album in a rank list, shown as an icon and a text.
struct RankInfoStruct {
    int rankType = -1;
    std::string rankDesc;
};

// The text in which the local database keeps an album's badges. Text that holds none gives an empty map.
std::string CornerInfoToText(const CornerInfoMap& badges);
CornerInfoMap CornerInfoFromText(const std::string& text);

} // namespace channel
