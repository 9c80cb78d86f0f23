#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <string>

namespace standin {

// Runs ffmpeg with what "feed" writes as its input; false when it fails.
bool RunFfmpeg(const std::string& options, const std::filesystem::path& output, const std::function<void(int)>& feed);
void WriteAll(int file, const void* bytes, std::size_t size);

} // namespace standin
