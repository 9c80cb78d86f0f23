#pragma once

#include <string>

namespace player {

// A text track of the media that plays.
struct Subtitle {
    int id = -1; // for VLCPlayer::SetSubtitle; -1 is no subtitle
    std::string name;
    std::string location; // of the file that it came from; empty: the film's own
};

} // namespace player
