#include "ZimZimService/Trust.h"

#include <sys/stat.h>
#include <unistd.h>

namespace ZQTVService {

bool IsOutOfUsersReach(const std::filesystem::path& path)
{
    for (std::filesystem::path place = path;; place = place.parent_path()) {
        struct stat status = {};
        if (!place.is_absolute() || lstat(place.c_str(), &status) != 0 || S_ISLNK(status.st_mode))
            return false;
        const bool is_ours = status.st_uid == 0 || status.st_uid == geteuid();
        // In a sticky folder others may add names, but not take ours away.
        const bool keeps_ours = place != path && (status.st_mode & S_ISVTX);
        if (!is_ours || ((status.st_mode & (S_IWGRP | S_IWOTH)) && !keeps_ours))
            return false;
        if (place == place.root_path())
            return true;
    }
}

} // namespace ZQTVService
