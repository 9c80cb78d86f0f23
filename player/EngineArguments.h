#pragma once

#include <string>
#include <vector>

namespace player {

struct EngineSettings;

// A log file of this start, whose name begins so; those of earlier starts go. Empty without a log folder.
std::string EngineLogFile(const std::string& name, bool keep_others);

// What a new engine is told. An argument that it does not know would leave us without an engine.
std::vector<std::string> EngineArguments(const EngineSettings& settings);

// What it is told about one media.
std::vector<std::string> MediaOptions(const std::string& location, bool hardware_decoding);

} // namespace player
