/*
 * Adds up and empties the cache folders. GetSize and Clear both take their list from Folders, so
 * they work on the same ones, and a folder that contains the application data or the downloads is
 * left out of both. Clear finishes pending writes first, hands the log folder to ClearLogs and
 * empties the others whole.
 */
#include "ZQClient/frame/settings/Caches.h"

#include <glog/logging.h>

#include <filesystem>
#include <vector>

#include "ZQClient/data/env/EnvManager.h"
#include "utility/FileSystem.h"
#include "utility/FileWriter.h"
#include "utility/String.h"

namespace caches {

namespace {

namespace fs = std::filesystem;
using utility::fs::FileSystem;
using utility::fs::FileWriter;
using utility::string::ws2s;

// With a margin for the coarse clocks of file systems.
const fs::file_time_type kStartOfRun = fs::file_time_type::clock::now() - std::chrono::minutes(1);

// Wherever links lead.
bool Holds(const std::wstring& folder, const std::wstring& other)
{
    std::error_code error;
    // The empty last part adds a slash, so /a/b holds itself and /a/b/c but not /a/bc. A path that
    // cannot be resolved gives false.
    const std::string outer = fs::canonical(ws2s(folder), error) / "";
    return !error && (fs::canonical(ws2s(other), error) / "").string().starts_with(outer);
}

std::vector<std::wstring> Folders()
{
    std::vector<std::wstring> folders{FileSystem::get_user_cache_dir(),
                                      FileSystem::get_history_cache_dir(),
                                      FileSystem::get_search_cache_dir(),
                                      FileSystem::get_danmu_cache_dir(),
                                      FileSystem::get_simplified_danmu_cache_dir(),
                                      FileSystem::get_log_dir(),
                                      FileSystem::get_dump_dir(),
                                      FileSystem::get_subtitle_cache_dir(),
                                      FileSystem::get_news_cache_dir()};
    const std::wstring downloads = CZQClientEnvManager::GetInstance().GetSettings().app.video_cache_dir;
    std::erase_if(folders, [&](const std::wstring& folder) {
        return Holds(folder, FileSystem::get_appdata_dir()) || Holds(folder, downloads);
    });
    return folders;
}

// The files that the programs of this run may hold open are emptied, or they would go on writing where nobody can read.
void ClearLogs()
{
    // Buffered lines are written out first, or they would turn up in the emptied files afterwards.
    google::FlushLogFiles(google::GLOG_INFO);
    std::error_code error;
    fs::recursive_directory_iterator entry(ws2s(FileSystem::get_log_dir()),
                                           fs::directory_options::skip_permission_denied, error);
    for (; entry != fs::recursive_directory_iterator(); entry.increment(error)) {
        // symlink_status does not follow links, so a link is passed over and its target stays as
        // it is.
        if (!fs::is_regular_file(entry->symlink_status(error)))
            continue;
        // In a run begun at 12:00, a file last written at 11:59 or later is emptied and an older
        // one deleted.
        if (entry->last_write_time(error) >= kStartOfRun)
            fs::resize_file(*entry, 0, error);
        else
            fs::remove(*entry, error);
    }
}

} // namespace

std::int64_t GetSize()
{
    std::int64_t size = 0;
    for (const std::wstring& folder : Folders())
        size += FileSystem::get_directory_size(folder);
    return size;
}

void Clear()
{
    FileWriter::GetInstance().Finish(); // what is on its way there would come back
    for (const std::wstring& folder : Folders()) {
        if (folder == FileSystem::get_log_dir())
            ClearLogs();
        else
            FileSystem::clear_directory(folder);
    }
    // Logged after the clearing, or this line would be wiped with the rest.
    LOG(INFO) << "CSettingsWindow::OnClearCacheClicked the caches were cleared.";
    google::FlushLogFiles(google::GLOG_INFO);
}

} // namespace caches
