#pragma once

#include <string>

namespace update {

// Whether there is a newer version, and where.
struct UpdateInfo {
    int updateStatus = 0;
    std::string updateStatusDesc;
    std::string updateUrl;
};

namespace parser {
UpdateInfo ParseUpdateInfo(const std::string& answer);
}

} // namespace update
