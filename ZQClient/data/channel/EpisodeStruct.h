#pragma once

#include "uikit/core/UserDataBase.h"

#include <cstdint>
#include <string>
#include <vector>

namespace channel {

// A quality in which an episode can be played. Every other `definition` or `quality` is its code: in requests and
// answers, in the settings, in the local database. Only viewers and usage events get the description.
struct DefinitionStruct {
    std::string code;        // such as "QUIBO_LD"
    std::string description; // such as "360P"
    bool is1080 = false;
};

struct SubTitleStruct : ui::UserDataBase {
    int trackId = -1; // the media engine's track, once the file was added to it
    int translateType = 0;
    std::string language; // display name
    std::string languageAbbr;
    std::string subtitlingUrl;
};

struct EpisodeStruct : ui::UserDataBase {
    std::uint32_t totalTime = 0;
    int seriesNo = 0; // the number shown in lists
    int category = 3; // of the drama
    int paidMode = 1;
    std::string id;
    std::string dramaId;
    std::string name;
    std::string vid;
    std::vector<DefinitionStruct> definitionList;
    std::vector<SubTitleStruct> subtitlingList;
};

} // namespace channel
