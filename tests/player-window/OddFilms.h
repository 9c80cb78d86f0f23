#pragma once

#include <string>

#include "tests/support/StandIn.h"

// Films as services have them. Each is made once, by ffmpeg, and served in place of an episode of "Lantern Tide" (1001)
// until the service's weather clears. They are plain blue, and twelve seconds long where nothing else is said.
namespace odd_films {

inline constexpr const char* kUsual = "usual";
inline constexpr const char* kOwnSubtitles = "own-subtitles"; // English, which shows by itself, and German
inline constexpr const char* kShortSound = "short-sound";     // eight seconds shorter than the picture
inline constexpr const char* kNoSound = "no-sound";
inline constexpr const char* kNoLength = "no-length"; // stated, and no index: as written to a pipe
inline constexpr const char* kNoIndex = "no-index";   // ten minutes
// Two minutes each, as transport streams and as fragments of MP4, with a whole picture every two seconds.
inline constexpr const char* kInPieces = "in-pieces";
inline constexpr const char* kInFragments = "in-fragments";
inline constexpr int kTurnsGreenMs = 60'000; // longer films do

// The path of the film's file.
std::string Make(const StandIn& service, const std::string& film);

// The service says that it is that long, whatever the film itself says.
void Serve(const StandIn& service, const std::string& film, int episode, int seconds);

// A subtitle file of the episode's list. The client keeps those that it has had.
void ServeSubtitles(const StandIn& service, int episode, const std::string& language, const std::string& text);

} // namespace odd_films
