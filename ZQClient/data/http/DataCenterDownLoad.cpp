#include "ZQClient/data/http/DataCenterDownLoad.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <memory>

#include <glog/logging.h>

#include "ZQClient/core/AppGlobalState.h"
#include "ZQClient/net/NetManager.h"
#include "uikit/render/PictureDecoder.h"
#include "utility/FileSystem.h"
#include "utility/Log.h"
#include "utility/String.h"
#include "utility/Time.h"
#include "utility/Url.h"

namespace {

using namespace utility::net;

constexpr std::int64_t kMostBytes = 20 * 1024 * 1024; // no picture and no subtitle has more

std::array<std::atomic<int>, uthread::kThreadCount> under_way; // on each thread

// Of three neighbouring threads the one with the least to do: another may be kept by a server that never answers.
uthread::ThreadId NextOf(uthread::ThreadId first)
{
    const auto begin = under_way.begin() + first;
    return static_cast<uthread::ThreadId>(std::min_element(begin, begin + 3) - under_way.begin());
}

// No callback means to go on; one whose owner is gone, to stop.
DownloadCallback StopWhenQuitting(DownloadCallback callback)
{
    return [callback = std::move(callback)](auto&&... report) {
        if (GetAppGlobalState().quitting || nbase::IsExpired(callback))
            return DownloadCallbackState::Stop;
        return callback ? callback(report...) : DownloadCallbackState::Continue;
    };
}

} // namespace

void CDataCenterDownLoad::DownloadFile(const std::string& url, const std::wstring& path, FileDownloadCallback callback)
{
    PostUnlessQuitting(uthread::FILE, [=, this] {
        std::string failure;
        std::string body = CNetManager::GetInstance().Get(url, {}, failure);
        if (!failure.empty()) {
            LOG(INFO) << "CDataCenterDownLoad::DownloadFile " << utility::log::Masked(url) << " failed: " << failure;
            body.clear();
        }
        PostUnlessQuitting(uthread::UI, [=, body = std::move(body)] {
            if (callback)
                callback(body, path, url);
        });
    });
}

void CDataCenterDownLoad::DownloadLargeFile(const std::string& url, const std::wstring& path, DownloadCallback callback,
                                            const std::string& referrer)
{
    PostUnlessQuitting(uthread::LARGE_FILE, [=, callback = StopWhenQuitting(std::move(callback))] {
        CNetManager::GetInstance().GetDownloadClient().Download(EscapeUrlSpaces(url), path, 0, callback, referrer);
    });
}

void CDataCenterDownLoad::DownloadVideoFile(const std::string& url, const std::wstring& path, std::int64_t offset,
                                            DownloadCallback callback, const std::string& referrer,
                                            const std::string& tag)
{
    PostUnlessQuitting(uthread::VIDEO_DOWNLOAD, [=, callback = StopWhenQuitting(std::move(callback))] {
        const std::int64_t start =
            offset == kFromEndOfFile ? std::max<std::int64_t>(utility::fs::FileSystem::get_file_size(path), 0) : offset;
        CNetManager::GetInstance().GetDownloadClient().Download(EscapeUrlSpaces(url), path, start, callback, referrer,
                                                                tag);
    });
}

void CDataCenterDownLoad::DownloadPosterImage(const std::string& url, const std::wstring& path,
                                              PictureDownloadCallback callback, bool aside)
{
    DownloadWhole(aside ? uthread::POSTER_IMAGE_ASIDE : NextOf(uthread::POSTER_IMAGE_1),
                  {"DownloadPosterImageOnPoster download poster image", url, url, path, 1, true}, std::move(callback));
}

void CDataCenterDownLoad::DownloadFileWithID(const std::string& url, const std::string& id, const std::wstring& path,
                                             PictureDownloadCallback callback)
{
    DownloadWhole(NextOf(uthread::POSTER_IMAGE_1),
                  {"DownloadFileWithIDOnPoster download file on poster", url, id, path}, std::move(callback));
}

void CDataCenterDownLoad::DownloadSubtitle(const std::string& url, const std::string& id, const std::wstring& path,
                                           PictureDownloadCallback callback)
{
    DownloadWhole(NextOf(uthread::SUBTITLE_1),
                  {.name = "DownloadSubtitle download subtitle",
                   .url = url,
                   .key = id,
                   .path = path,
                   .attempts = 3,
                   .never_changes = true},
                  std::move(callback));
}

void CDataCenterDownLoad::DownloadWhole(uthread::ThreadId thread, WholeFile file, PictureDownloadCallback callback)
{
    ++under_way[thread];
    const std::shared_ptr<void> end(nullptr, [thread](void*) { --under_way[thread]; });
    PostUnlessQuitting(thread, [this, end, file = std::move(file), callback = std::move(callback)] {
        if (nbase::IsExpired(callback))
            return;
        const std::uint64_t start = utility::time::GetTickCountInMS();
        auto& client = CNetManager::GetInstance().GetDownloadClient();
        std::int64_t size = 0; // of what came, also when it is refused
        const auto is_good = [&](const std::wstring& came) {
            size = utility::fs::FileSystem::get_file_size(came);
            return !file.is_picture || ui::IsPicture(utility::string::ws2s(came));
        };
        bool ok = file.never_changes && utility::fs::FileSystem::path_file_exists(file.path);
        for (int attempt = 0; !ok && attempt < file.attempts && !GetAppGlobalState().quitting; ++attempt)
            ok = DownloadWholeFile(client, EscapeUrlSpaces(file.url), file.path, {}, {kMostBytes, is_good});
        const std::string server = utility::url::ServerOf(file.url);
        const std::string outcome =
            utility::log::Outcome(file.url, start, ok ? std::string() : DownloadFailure(), server);
        LOG_IF(INFO, !outcome.empty()) << "CDataCenterDownLoad::" << file.name << ' ' << outcome;

        PostUnlessQuitting(uthread::UI, [=, key = file.key, path = file.path] {
            if (callback)
                callback(ok, size, key, path);
        });
    });
}
