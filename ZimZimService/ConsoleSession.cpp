#include "ZimZimService/ConsoleSession.h"

#include <pwd.h>
#include <unistd.h>

#include "ZimZimService/SystemBus.h"
#include "utility/System.h"

namespace ZQTVService {

namespace {

using Variables = std::vector<std::string>;

constexpr char kLogind[] = "org.freedesktop.login1";

bool AddConsoleSession(Variables& variables)
{
    SystemBus bus;
    const SystemBus::Object seat{kLogind, "/org/freedesktop/login1/seat/seat0", "org.freedesktop.login1.Seat"};
    const char* id = nullptr;
    const char* path = nullptr;
    if (!bus || !bus.GetProperty(seat, "ActiveSession", "(so)", &id, &path) || !*id)
        return false;
    variables.push_back("XDG_SEAT=seat0");
    variables.push_back(std::string("XDG_SESSION_ID=") + id);
    const char* display = nullptr;
    if (bus.GetProperty({kLogind, path, "org.freedesktop.login1.Session"}, "Display", "s", &display) && *display)
        variables.push_back(std::string("DISPLAY=") + display);
    return true;
}

bool AddOwnAccount(Variables& variables)
{
    passwd entry = {};
    passwd* account = nullptr;
    char texts[4096];
    if (getpwuid_r(geteuid(), &entry, texts, sizeof texts, &account) != 0 || !account)
        return false;
    variables.push_back("PATH=/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin");
    variables.push_back(std::string("HOME=") + account->pw_dir);
    variables.push_back(std::string("USER=") + account->pw_name);
    variables.push_back(std::string("LOGNAME=") + account->pw_name);
    variables.push_back(std::string("SHELL=") + account->pw_shell);
    return true;
}

} // namespace

bool RunInConsoleSession(const std::vector<std::string>& program_and_arguments)
{
    Variables variables;
    return AddConsoleSession(variables) && AddOwnAccount(variables) &&
           utility::system::StartProgram(program_and_arguments, variables) == 0;
}

} // namespace ZQTVService
