/*
 * Gets the bullet comments of an episode from two independent sources and hands each result to the
 * same callback. The file of comments comes from a disk cache, which is refilled by a download
 * once it is a day old; the live list is requested each time. Work on files is done on the file
 * thread. A new Load first cancels the callbacks of the one before.
 */
#include "ZQClient/frame/player/cover/DanmuLoader.h"

#include <chrono>
#include <filesystem>

#include "ZQClient/data/http/DataCenter.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/Encrypt.h"
#include "utility/FileSystem.h"
#include "utility/ServiceConfig.h"
#include "utility/String.h"

using utility::fs::FileSystem;

namespace {

constexpr std::chrono::hours kFreshFor{24}; // what is newer is in the live list
// 16 MiB. A larger file isn't read, and the parser gets an empty text.
constexpr std::int64_t kMostBytes = 16 << 20;

// A file that doesn't exist sets the error instead of throwing, and so counts as not fresh. One
// written 23 hours ago is fresh, one of 25 hours is not.
bool IsFresh(const std::wstring& path)
{
    std::error_code error;
    const auto written = std::filesystem::last_write_time(utility::string::ws2s(path), error);
    return !error && std::filesystem::file_time_type::clock::now() - written < kFreshFor;
}

void ReadFile(const std::wstring& path, const CDanmuLoader::Callback& callback)
{
    const auto read = [path] {
        std::string text;
        if (FileSystem::get_file_size(path) <= kMostBytes)
            FileSystem::load_local_string_file(path, text);
        channel::DanmuMap comments = channel::danmu_parser::ParseDanmu(text);
        std::error_code ignored;
        if (comments.empty()) // the next start fetches it anew
            std::filesystem::remove(utility::string::ws2s(path), ignored);
        return comments;
    };
    uthread::AskThread(uthread::FILE, read, [callback](const channel::DanmuMap& comments) {
        if (!comments.empty())
            callback(comments);
    });
}

void LoadFile(const std::string& album_id, const std::string& episode_id, bool selection,
              const CDanmuLoader::Callback& callback)
{
    using utility::encrypt::url::UrlEncode;
    // Without a host there is no file to fetch, but Load still asks for the live list.
    const std::string& host = utility::GetServiceConfig().bullet_comment_host;
    if (host.empty())
        return;
    const std::string url = "https://" + host + "/danmu/" + UrlEncode(album_id) + "/" + UrlEncode(episode_id) +
                            (selection ? ".simplified.json" : ".json");
    // The name is made from the address, so album, episode and the simplified variant are kept
    // apart in the cache.
    const std::wstring path =
        (selection ? FileSystem::get_simplified_danmu_cache_dir() : FileSystem::get_danmu_cache_dir()) +
        FileSystem::generate_file_name(url, {});
    // Captures copies, since the task runs after this function has returned.
    nbase::PostTaskToThread(uthread::FILE, [=] {
        if (IsFresh(path))
            return ReadFile(path, callback);
        // Where that fails, an older file is better than none.
        CDataCenter::GetInstance().DownloadFileWithID(url, episode_id, path,
                                                      [path, callback](auto&&...) { ReadFile(path, callback); });
    });
}

} // namespace

void CDanmuLoader::Load(const std::string& album_id, const std::string& episode_id, bool selection, Callback callback)
{
    // Has to come before the new callbacks are bound to the flag, or it would cancel them too.
    // Both bound callbacks may run, in either order, so the receiver has to add the comments and
    // not replace what it has.
    Cancel();
    LoadFile(album_id, episode_id, selection, loading_.ToWeakCallback(callback));
    CDataCenter::GetInstance().RequestDanmuRealTimeList(album_id, episode_id,
                                                        loading_.ToWeakCallback([callback](const std::string& answer) {
                                                            callback(channel::danmu_parser::ParseRealTimeDanmu(answer));
                                                        }),
                                                        "EPISODE", selection);
}
