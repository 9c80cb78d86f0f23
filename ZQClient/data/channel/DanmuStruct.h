#pragma once

#include <map>
#include <string>
#include <vector>

namespace channel {

// A viewer's comment that flies across the video.
struct DanmuStruct {
    std::string d; // the text
    std::string p; // attributes separated by commas; the first is the time in seconds
    std::string a;
    std::string e;
    int time = 0; // whole second of the episode at which the comment is shown
};

// The comments of an episode by their second, in the order in which they came.
using DanmuMap = std::map<int, std::vector<DanmuStruct>>;

namespace danmu_parser {
DanmuMap ParseDanmu(const std::string& file_text);
DanmuMap ParseRealTimeDanmu(const std::string& answer);
} // namespace danmu_parser

} // namespace channel
