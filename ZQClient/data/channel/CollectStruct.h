#pragma once

#include "ZQClient/data/channel/BadgeStruct.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace channel {

// One album as the favourite requests name it. Written with data::ToJson.
struct CollectKey {
    std::string contentId;
    int type = 0;
};

// Written with data::ToJson.
struct CollectDeleteRequest {
    std::vector<CollectKey> deleteFavorites;
};

struct CollectOrder {
    std::string direction;
    std::string property;
};

// Asks for one page of favourites. Written with data::ToJson.
struct CollectFindRequest {
    std::vector<CollectOrder> orders;
    int page = 0;
    int size = 0;
};

// Asks whether an album is a favourite. Written with data::ToJson.
struct CollectCheckRequest {
    std::string contentId;
    int type = 0;
    std::uint64_t userId = 0;
};

// One favourite.
struct CollectAlbumStruct {
    std::string contentId; // the album's id, as CollectKey carries it
    std::string coverHorizontalUrl;
    std::string coverVerticalUrl;
    std::int64_t id = -1; // of the favourite itself
    int resourceNum = 0;
    int resourceStatus = -1;
    CornerInfoMap cornerInfoList;
    std::string subType;
    std::string title;
    int type = -1;
    double score = -1.0;

    bool operator==(const CollectAlbumStruct&) const = default;
};

struct CollectPageStruct {
    std::vector<CollectAlbumStruct> content;
    bool endFlag = true;
    int totalElements = 0; // in all pages
};

namespace collect_parser {
bool CollectAddDelIsSuccess(const std::string& answer);
bool IsCollected(const std::string& answer);
std::optional<CollectPageStruct> ParseCollectFind(const std::string& answer);
} // namespace collect_parser

} // namespace channel
