#pragma once

#include <cstdint>
#include <string>

namespace channel {

// A stretch of an episode: the intro (markType 0) or the credits. In seconds.
struct MarkStruct {
    std::uint32_t markStarTimeIndex = 0;
    std::uint32_t markEndTimeIndex = 0;
    int markType = 0;
};

// How to play one episode in one definition. Durations are in seconds.
struct PlayInfoStruct {
    std::string currentDefinition;
    std::string episodeId;
    std::string mediaUrl;
    std::uint64_t totalDuration = 0;
    std::uint64_t freeDuration = 0; // what a viewer without membership may watch
    int businessType = 9;
    MarkStruct introMark;
    MarkStruct creditsMark;
};

// A silent preview on a card. Durations are in seconds.
struct PreviewStruct {
    std::string playUrl;
    std::uint64_t totalDuration = 0;
    std::uint64_t tryDuration = 0;
};

// Where to download an episode.
struct DownloadStruct {
    std::string url; // enciphered, as Base64 text
    std::string currentQuality;
    std::string size;
    std::int64_t mediaId = 0;
    std::string ptype;
    std::string newSign; // needed to decipher `url`
};

namespace drama_parser {
PlayInfoStruct ParsePlay(const std::string& answer);
PreviewStruct ParsePreview(const std::string& answer);
DownloadStruct ParseDownloadSruct(const std::string& answer);
} // namespace drama_parser

} // namespace channel
