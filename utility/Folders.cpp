#include "utility/Folders.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <vector>

#include "utility/String.h"

namespace utility {

namespace {

std::string HomeFolder()
{
    if (const char* home = std::getenv("HOME"); home && *home == '/')
        return home;
    const passwd* user = getpwuid(getuid());
    return user && user->pw_dir ? user->pw_dir : "/tmp";
}

} // namespace

std::wstring BaseFolder(const char* variable, const char* below_home)
{
    const char* value = std::getenv(variable);
    return string::s2ws(value && *value == '/' ? std::string(value) : HomeFolder() + below_home) + L"/";
}

std::wstring ConfigFolder()
{
    return BaseFolder("XDG_CONFIG_HOME", "/.config") + L"vemo/";
}

void KeepNewest(const std::wstring& folder, std::size_t count,
                const std::function<bool(const std::string& name)>& is_one)
{
    std::error_code ignored;
    std::vector<std::pair<std::filesystem::file_time_type, std::filesystem::path>> files;
    std::filesystem::directory_iterator entry(string::ws2s(folder), ignored);
    for (; entry != std::filesystem::directory_iterator(); entry.increment(ignored))
        if (entry->is_regular_file(ignored) && is_one(entry->path().filename()))
            files.emplace_back(entry->last_write_time(ignored), entry->path());
    std::sort(files.rbegin(), files.rend());
    for (std::size_t i = count; i < files.size(); ++i)
        std::filesystem::remove(files[i].second, ignored);
}

} // namespace utility
