#pragma once

#include <string>
#include <vector>

namespace player {

// What to play.
struct OnlineMedia {
    std::string url;                    // a stream's address or "file:///..."; empty: nothing to play
    std::vector<std::string> subtitles; // locations of subtitle files that come with it
};

enum class PlayerError {
    None = 0,
    NothingToPlay = 1,   // the address is empty; nothing was done
    NotPrepared = 2,     // no engine, or it refused the media
    SubtitleRefused = 3, // it plays, without one of its subtitles at least
    NotStarted = 4,
};

} // namespace player
