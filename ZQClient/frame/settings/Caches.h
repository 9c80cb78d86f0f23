#pragma once

#include <cstdint>

// What "Clear cache" counts and deletes: never the database, the settings or a download. Not for the UI thread.
namespace caches {

std::int64_t GetSize(); // bytes
void Clear();

} // namespace caches
