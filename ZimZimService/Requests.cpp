#include "ZimZimService/Requests.h"

#include <unistd.h>

#include <chrono>
#include <mutex>
#include <thread>

#include "ZimZimService/ConsoleSession.h"
#include "ZimZimService/Log.h"
#include "ZimZimService/Packages.h"

namespace ZQTVService {

namespace {

constexpr std::u16string_view kExecuted = u"executed system.";
constexpr std::u16string_view kNoPackage = u"request update file not exists";
constexpr std::chrono::seconds kTimeToLeave(3); // for the updater, whose files the package replaces
constexpr int kQuitCode = 1024;

// No copy is being written while another is started: the new process would hold it open for a moment, and it could not
// be run then.
std::mutex one_package;

PackageCopy TakeCopy(const std::string& request)
{
    const std::lock_guard lock(one_package);
    return request.starts_with('/') ? CopyProvedPackage(request) : PackageCopy{.is_refused = true};
}

} // namespace

std::u16string_view GetAnswerToRequest(const std::string& request)
{
    Log("Client Request String: " + request);
    if (request == "QUIT NOW!")
        _exit(kQuitCode);
    const PackageCopy copy = TakeCopy(request);
    if (copy.is_refused)
        return kNoPackage;

    Log("Client Request exists, do system call with /S: " + request);
    std::this_thread::sleep_for(kTimeToLeave);
    const std::lock_guard lock(one_package);
    if (copy.path.empty() || !RunInConsoleSession({copy.path, "/S"})) {
        Print("CreateProcess failed");
        return {};
    }
    Log("Client Request executed, return: ");
    return kExecuted;
}

} // namespace ZQTVService
