#pragma once

#include <string>

// Whoever names a package can change it at any moment. So only a copy in the service's own folder is ever run, and it
// is the copy that is proved. The key is that of config/service.json beside the program; while an ordinary user could
// change that file, or a folder above it, nothing is proved. One thread at a time.
namespace ZQTVService {

struct PackageCopy {
    std::string path;        // empty when there is none
    bool is_refused = false; // for want of proof, not for a fault of ours
};
PackageCopy CopyProvedPackage(const std::string& path); // the log says why not

} // namespace ZQTVService
