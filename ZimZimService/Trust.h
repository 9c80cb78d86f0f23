#pragma once

#include <filesystem>

namespace ZQTVService {

// Whether only root and the service's own account can change what the path leads to, at this moment.
bool IsOutOfUsersReach(const std::filesystem::path& path);

} // namespace ZQTVService
