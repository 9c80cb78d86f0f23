/*
 * Settles whether this process goes on as the client, then prepares folders, settings, an identity
 * and the facts about the machine. BecomeTheClient has to come first: it reads the command line
 * into the shared CZQClientEnvManager, and from there the request to a running client is built. A
 * folder that can't be made is logged and the start goes on. ChooseDownloadFolder needs the
 * settings that FillEnvironment loads, and gets its answer later from a worker thread.
 */
#include "ZQClient/main/StartUp.h"

#include <glog/logging.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <thread>

#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/ipc/IPCMessage.h"
#include "ZQClient/data/json/ToJson.h"
#include "ZQClient/pipe/PipeClient.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/Client.h"
#include "utility/FileSystem.h"
#include "utility/String.h"
#include "utility/System.h"
#include "utility/Time.h"

using utility::fs::FileSystem;
using utility::string::ws2s;

namespace startup {

namespace {

// Longer than the splash of a client that has just begun, whose service is silent.
constexpr std::chrono::seconds kHandOverPatience(10);
// At 50 ms a round, ten seconds allow some 200 attempts at most, fewer as each attempt takes time,
// too.
constexpr std::chrono::milliseconds kHandOverPause(50);

CZQClientEnvManager& Environment()
{
    return CZQClientEnvManager::GetInstance();
}

// True when the folder is there now.
bool MakeFolder(const std::wstring& folder)
{
    // A folder call that throws counts as a folder that is not there, so the callers have one
    // result to check.
    try {
        return FileSystem::path_file_exists(folder) || FileSystem::create_diretory(folder);
    } catch (const std::exception&) {
        return false;
    }
}

// The setting changes only once the folder exists; on failure the old value stays.
void UseOwnDownloadFolder()
{
    const std::wstring folder = FileSystem::get_video_dir();
    if (MakeFolder(folder))
        Environment().ChangeSettings([&](env::ClientSettings& settings) { settings.app.video_cache_dir = folder; });
    else
        LOG(ERROR) << "wWinMain create app data dir failed.";
}

// A file to open goes first, whatever the mode argument says, and its path travels with the
// message. The two other requests carry an empty text.
ipc::IPCMessage RequestOfThisStart()
{
    if (Environment().launch_mode == LAUNCH_FILE_OPEN)
        return {ipc::kPlay, ws2s(Environment().file_to_open)};
    return {Environment().mode_argument == "uninstaller" ? ipc::kCancelVip : ipc::kOpen, ""};
}

// The value behind "model name : " of the first processor.
std::string ReadProcessorName()
{
    std::ifstream file("/proc/cpuinfo");
    for (std::string line; std::getline(file, line);) {
        // A tab stands before the colon: in "model name\t: X1" the ": " is at index 11, so the
        // name is taken from index 13 on. Without such a line, as on many ARM machines, the result
        // is empty.
        const std::size_t colon = line.find(": ");
        if (line.starts_with("model name") && colon != std::string::npos)
            return line.substr(colon + 2);
    }
    return {};
}

} // namespace

bool BecomeTheClient(int count, const char* const* arguments)
{
    auto keys = utility::string::parse_cmdline(count, arguments);
    Environment().ReadCommandLine(keys);
    const bool is_helper = keys[L"type"] == L"renderer" || keys[L"type"] == L"utility";
    // The lock is only tried, on a temporary object that is gone at the end of the statement.
    // Helpers go on even while it is held by another.
    const bool installer_works = !CNamedLock().Take(kInstallerLock);
    if (installer_works && !is_helper)
        return false;
    // A client that has just begun can't answer yet, and one that ends does not want to any more.
    const auto end = std::chrono::steady_clock::now() + kHandOverPatience;
    // Each round tries the lock before the message. If the other client ends, this process gets
    // the lock and takes its place; if the other is still starting, a later round reaches it. The
    // steady clock keeps the limit right when the system time is changed.
    while (std::chrono::steady_clock::now() < end) {
        if (Environment().instance_mutex.Take(kInstanceLock) || is_helper)
            return true;
        if (SendToRunningInstance(data::ToJson(RequestOfThisStart())))
            return false;
        std::this_thread::sleep_for(kHandOverPause);
    }
    // Reached only when the lock stayed taken and no request got through until the time was up.
    utility::system::StartProgram({ws2s(FileSystem::GetCurrentProcessDirectory()) + "Tindrel", "--mode=SILENCE"});
    return false;
}

void CheckCacheDirs()
{
    const struct {
        std::wstring folder;
        const char* name;
    } folders[] = {
        {FileSystem::get_appdata_dir(), "app data"},
        {FileSystem::get_album_cache_dir(), "album cache data"},
        {FileSystem::get_user_cache_dir(), "user cache data"},
        {FileSystem::get_history_cache_dir(), "history cache data"},
        {FileSystem::get_search_cache_dir(), "search cache data"},
        {FileSystem::get_update_cache_dir(), "update cache data"},
        {FileSystem::get_danmu_cache_dir(), "danmu cache data"},
        {FileSystem::get_simplified_danmu_cache_dir(), "simplified danmu cache data"},
        {FileSystem::get_log_dir(), "log data"},
        {FileSystem::get_dump_dir(), "dump"},
        {FileSystem::get_subtitle_cache_dir(), "subtitle"},
        {FileSystem::get_news_cache_dir(), "news"},
    };
    // One folder that fails does not keep the others from being made, and only a folder that is
    // there gets cleared.
    for (const auto& row : folders) {
        if (!MakeFolder(row.folder))
            LOG(ERROR) << "CheckCacheDirs create " << row.name << " dir failed.";
        else
            FileSystem::clear_directory(row.folder, L".vemo.tmp");
    }
}

void FillEnvironment()
{
    Environment().extra_log = FileSystem::path_file_exists(FileSystem::get_appinstall_dir() + L"/show.extra.log");
    Environment().time_zone = utility::time::GetTimezoneString();
    Environment().load_settings();
    Environment().ChooseLanguage();
}

void CheckClientID()
{
    std::string id = utility::client::ReadClientID();
    const bool is_new = id.empty();
    // Stays true for a stored id, so the log says "write failed" only when a new one could not be
    // stored. The start goes on even then.
    bool was_written = true;
    if (is_new) {
        id = utility::client::GenerateClientID();
        was_written = utility::client::WriteClientID(id);
    }
    const auto version = utility::client::GetClientVersion();
    LOG(INFO) << "wWinMain  VemoClient " << version.major << '.' << version.minor << '.' << version.build << '.'
              << version.revision << " start. Client ID=" << id << (is_new ? " generated," : ",")
              << (was_written ? "." : " write failed.");
}

SystemInfo GetSystemInfo()
{
    const SystemInfo info{ReadProcessorName(), utility::system::GetSystemNumbers() + ".0 Linux"};
    // Dividing by 1024 before multiplying keeps the product in kilobytes instead of bytes. 4194304
    // pages of 4096 bytes give 4096, then 16777216, then 16384 MB.
    const long megabytes = sysconf(_SC_PHYS_PAGES) / 1024 * sysconf(_SC_PAGESIZE) / 1024;
    LOG(INFO) << "SysInfoGet::ExportCPUMemInfoToLog Machine Info:  CPU:" << info.processor
              << ";Cores:" << sysconf(_SC_NPROCESSORS_ONLN) << ";Mem:" << megabytes << "MB;";
    LOG(INFO) << "SysInfoGet::GetSysVersionInfo System Version: " << info.version;
    return info;
}

void ChooseDownloadFolder()
{
    const std::wstring chosen = Environment().GetSettings().app.video_cache_dir;
    if (chosen.empty())
        return UseOwnDownloadFolder();
    // An empty setting was settled above without this check. The task holds its own copy of the
    // path, as it may run after this function has returned.
    uthread::AskThread(
        uthread::DOWNLOAD_DISK, [chosen] { return FileSystem::path_file_exists(chosen); },
        [](bool is_there) {
            if (!is_there)
                UseOwnDownloadFolder();
        });
}

} // namespace startup
