#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

namespace standin {

std::int64_t Now(); // milliseconds since 1970

// The same number for the same text, on every machine.
unsigned Number(std::string_view text);

// Replaces a file as a whole, readable only by its owner: a reader sees the old text or the new one.
void WriteWhole(const std::filesystem::path& file, const std::string& text);
std::string ReadWhole(const std::filesystem::path& file);

} // namespace standin
