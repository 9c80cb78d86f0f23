#pragma once

#include "ZQClient/data/channel/BadgeStruct.h"

#include <cstdint>
#include <string>
#include <vector>

namespace channel {

struct HistoryAlbumStruct;

// What every album card holds: read from a home section, or made by the cards from another record.
struct AlbumStruct {
    std::uint64_t id = 0;
    int category = 0;
    std::string contentType;
    std::string episodeId; // on a history card: the episode watched last
    std::wstring title;
    std::wstring subTitle;     // on a history card: how much was watched
    std::wstring episodeLabel; // on a history card: the number of the episode
    std::string imageUrl;
    std::string jumpType;
    std::string jumpAddress;
    float score = 0;
    int year = -1;
    std::string introduction;
    std::vector<std::string> tagList;
    bool hasRankInfo = false;
    RankInfoStruct rankInfo; // when hasRankInfo
    int resourceStatus = -1;
    int resourceNum = 0;
    CornerInfoMap cornerInfoList;
    std::string reserveNum = "\xFF"; // how many viewers wait for it, as display text; "\xFF" until it was read
    std::string onlineTime;
    bool reserved = false;
    int releaseTime = -1;
    std::string coverHorizontalUrl;
    const HistoryAlbumStruct* sourceRecord = nullptr; // the record that a history card was made from; not owned
};

// One item of the carousel at the top of a channel page.
struct BannerItemStruct {
    std::uint64_t id = 0;
    int category = 0;
    std::wstring title;
    std::string imageUrl; // the wide background
    std::string coverUrl; // the small poster
    std::string jumpAddress;
    std::string contentType;
    int year = -1;
    std::string introduction;
    std::vector<std::string> tagList;
    int rankType = -1;
    std::string rankDesc;
};

struct BannerListStruct {
    std::wstring title;
    std::vector<BannerItemStruct> items;
};

BannerItemStruct MakeBannerItem(const AlbumStruct& album);

} // namespace channel
