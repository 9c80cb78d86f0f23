#pragma once

#include "ZQClient/data/channel/BadgeStruct.h"
#include "uikit/core/UserDataBase.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace channel {

// A drama that the viewer follows, with the episode watched last.
struct FollowingDramaStruct {
    std::uint64_t contentId = 0;
    int category = -1;
    std::string subType;
    std::string copyrightType;
    int seriesNo = 0;
    std::wstring seriesName;
    std::uint64_t contentEpisodeId = 0;
    std::wstring contentEpisodeTitle;
    int episodeNo = 0;
    std::wstring contentTitle;
    int progress = 0; // seconds watched
    int totalDuration = 0;
    std::string definition;
    std::uint64_t timestamp = 0;
    std::string verticalUrl;
    std::string horizontalUrl;
    bool hasRankInfo = false;
    RankInfoStruct rankInfo;
    CornerInfoMap cornerInfoList;
    int resourceStatus = -1;
    int resourceNum = -1;
    int collectStatus = -1;
    double score = -1.0;
    std::string introduction;
    int releaseTime = -1;
    std::vector<std::string> tagList;
};

// A drama related to another one.
struct SingleFollowingRelateDrama : ui::UserDataBase {
    std::uint64_t contentId = 0;
    int category = -1;
    std::wstring contentTitle;
    std::string verticalUrl;
    std::string horizontalUrl;
    CornerInfoMap cornerInfoList;
    bool hasRankInfo = false;
    RankInfoStruct rankInfo;
    int resourceStatus = -1;
    int resourceNum = -1;
    double score = -1.0;
    std::string introduction;
    int year = 0;
    std::vector<std::string> tagList;
};

// A followed drama and what is related to it.
struct FollowingRelateStruct {
    std::uint64_t contentId = 0;
    int category = -1;
    std::wstring name;
    std::string cnName;
    std::vector<SingleFollowingRelateDrama> likeContentVOList;
};

// Asks for dramas related to one. Written with data::ToJson.
struct LikeListRequest {
    std::string contentId;
    int category = -1;
    int size = 0;
};

struct ContentVoStruct {
    std::string contentId;
    int category = -1;
};

// Asks for dramas related to each of the followed ones. Written with data::ToJson.
struct BingeWatchingLikeListRequest {
    std::vector<ContentVoStruct> contentVo;
};

namespace following_relate_list_parser {
std::optional<std::vector<FollowingDramaStruct>> ParseFollowingListData(const std::string& answer);
std::optional<std::vector<SingleFollowingRelateDrama>> ParseFollowingRelateData(const std::string& answer);
std::optional<std::vector<FollowingRelateStruct>> ParseFollowingRelateListData(const std::string& answer);
} // namespace following_relate_list_parser

} // namespace channel
