#include "utility/Folders.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdlib>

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

} // namespace utility
