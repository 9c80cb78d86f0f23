#include "ZQClient/data/ipc/RuntimeFolder.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "utility/FileSystem.h"
#include "utility/String.h"

using utility::fs::FileSystem;

namespace ipc {

namespace {

// Made by us or not, it must be a real folder of this user's that is closed to others.
bool MakePrivate(const std::string& folder)
{
    mkdir(folder.c_str(), 0700);
    struct stat status;
    return lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
           (status.st_mode & 077) == 0;
}

} // namespace

std::string GetRuntimeFolder()
{
    const char* session = std::getenv("XDG_RUNTIME_DIR");
    if (session && *session == '/' && MakePrivate(session + std::string("/vemo")))
        return session + std::string("/vemo/");
    const std::string temporary = "/tmp/vemo-" + std::to_string(geteuid());
    if (MakePrivate(temporary))
        return temporary + "/";
    // Another user can have taken that name first, but none of these.
    const std::string own = utility::string::ws2s(FileSystem::get_appdata_dir());
    std::error_code ignored;
    std::filesystem::create_directories(own, ignored);
    return MakePrivate(own + "run") ? own + "run/" : std::string();
}

} // namespace ipc
