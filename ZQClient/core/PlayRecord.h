#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "ZQClient/data/channel/EpisodeStruct.h"

// Where a play request came from, for usage events.
struct PlaySourceInfo {
    std::string page;
    std::string channelPrefix;
    std::string channel;
    std::string sectionPrefix;
    std::string section;
    std::string title;
};

// The media that an engine plays.
struct PlayRecord {
    std::string dramaId;
    std::string episodeId;
    int episodeIndex = -1;
    int category = 0;
    std::string url;
    std::string uuid; // of the play request
    std::string definition;
    bool isOnline = true;
    bool isTracked = true;
    bool isFullScreen = false;
    bool isContinuousPlay = false;   // follows another episode without a click
    std::uint32_t trialPosition = 0; // ms; 0: no trial
    std::wstring title;
    int durationMs = 0;
    std::uint32_t startMs = 0;  // where playing began
    std::uint64_t playedMs = 0; // how long it has played
    PlaySourceInfo source;

    bool hasAddedSubtitle = false;
    std::vector<channel::SubTitleStruct> subtitles;
    std::vector<std::string> addedSubtitleUrls;

    // Milliseconds since 1970
    std::int64_t requestTime = 0;
    std::int64_t responseTime = 0;
    std::int64_t firstFrameTime = 0;
    std::int64_t lastErrorReportTime = 0;
};
