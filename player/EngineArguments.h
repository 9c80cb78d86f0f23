#pragma once

#include <string>
#include <vector>

namespace player {

// What a new engine is told. An argument that it does not know would leave us without an engine.
std::vector<std::string> EngineArguments(const std::string& log_file, bool hardware_decoding);

// What it is told about one media.
std::vector<std::string> MediaOptions(const std::string& location, bool hardware_decoding);

} // namespace player
