#pragma once

#include "ZQClient/data/channel/BadgeStruct.h"
#include "ZQClient/data/channel/EpisodeStruct.h"

#include <cstdint>
#include <string>
#include <vector>

namespace channel {

// The id of a recommended or related drama that could not be read.
constexpr std::uint64_t kNoDramaId = UINT64_MAX;

struct DramaTypeStruct {
    std::string drameName;
    std::string drameType;
};

struct UpdateInfoStruct {
    int updateStatus = -1;
};

// A member of the cast.
struct StarStruct {
    std::int64_t starId = -1;
    std::string image;
    std::wstring roleName;
    std::wstring localName;
};

// A recommended drama.
struct LikeDramaStruct {
    std::uint64_t id = kNoDramaId;
    int category = -1;
    std::string name;
    std::string coverHorizontalUrl;
    std::string coverVerticalUrl;
    std::string introduction;
    float score = 0;
    int year = 0;
    bool collect = false;
    RankInfoStruct rankInfo;
    DramaTypeStruct drameTypeVo;
    std::vector<TagStruct> tagList;
    std::vector<TagStruct> areaList;
    int resourceStatus = -1;
    int resourceNum = 0;
    CornerInfoMap cornerInfoList;
};

// A related series, such as another season.
struct RefDramaStruct {
    std::uint64_t id = kNoDramaId;
    std::string name;
    std::string coverVerticalUrl;
    std::string coverHorizontalUrl;
    int category = -1;
    int seriesNo = -1;
    std::string seriesName;
    DramaTypeStruct drameTypeVo;
    std::string subType;
    std::string websiteParam;
    CornerInfoMap cornerInfoList;
    int resourceStatus = -1;
    int resourceNum = 0;
};

// Everything known about one film or series. One without episodes could not be read.
struct DramaDetailStruct {
    int category = 3;
    int episodeCount = 0;
    float score = 0;
    int seriesNo = 0;
    int year = 0;
    std::string id;
    std::string name;
    std::string coverHorizontalUrl;
    std::string coverVerticalUrl;
    std::string introduction;
    DramaTypeStruct drameTypeVo;
    UpdateInfoStruct updateInfo;
    std::vector<StarStruct> starList;
    std::vector<TagStruct> tagList;
    std::vector<TagStruct> areaList;
    std::vector<EpisodeStruct> episodeVo;
    std::vector<LikeDramaStruct> likeList;
    std::vector<RefDramaStruct> refList;
    bool collect = false; // a favourite of the viewer
    CornerInfoMap cornerInfoList;
    bool reserved = false;
    std::string reserveNum; // how many viewers wait for it, as display text
};

// What plays of a title that is yet to come is its trailer.
inline bool IsComing(const DramaDetailStruct& detail)
{
    return detail.updateInfo.updateStatus == 1;
}

// It may have no episode that plays.
inline bool IsComingSeries(const DramaDetailStruct& detail)
{
    return detail.category == 1 && IsComing(detail);
}

namespace drama_parser {
DramaDetailStruct ParseDetail(const std::string& answer);
}

} // namespace channel
