#include "ZQClient/frame/download/DownloadTransfer.h"

#include <glog/logging.h>

#include <atomic>

#include "ZQClient/core/AppGlobalState.h"
#include "ZQClient/data/http/DataCenter.h"
#include "utility/Log.h"
#include "utility/Time.h"

using namespace utility::net;

namespace {

constexpr std::uint64_t kBetweenReports = 200; // milliseconds
constexpr std::uint32_t kDiskFull = 112;

} // namespace

// What the download thread works with; it may outlive the transfer's owner.
struct CDownloadTransfer::Shared : std::enable_shared_from_this<Shared> {
    std::atomic<bool> stopped = false;
    OnProgress on_progress;
    OnEnd on_end;
    std::int64_t known_size = 0;
    Progress latest;
    End end = End::NetworkFailed; // unless a report says more
    std::uint64_t last_report = 0;

    void TellUi(std::function<void(Shared&)> news)
    {
        nbase::PostTaskToThread(uthread::UI, [self = shared_from_this(), news = std::move(news)] {
            if (!self->stopped && !GetAppGlobalState().quitting)
                news(*self);
        });
    }

    void OnData(bool is_last, std::int64_t offset, std::int64_t total)
    {
        // Not every server gives its files a tag.
        if (offset > 0 && total > 0 && known_size > 0 && offset + total != known_size) {
            end = End::FileChanged;
            return;
        }
        if (is_last)
            end = End::Whole;
        const std::uint64_t now = utility::time::GetTickCountInMS();
        if (!is_last && now - last_report < kBetweenReports)
            return;
        last_report = now;
        TellUi([progress = latest](Shared& self) { self.on_progress(progress); });
    }

    void OnFailure(const std::string& url, std::int64_t offset, std::int64_t total, std::uint32_t error, int status)
    {
        if (error == DownloadError::ShutdownFailed) // the failure that led to it has been told
            return;
        if (error == DownloadError::RangeNotSatisfiable) {
            const std::int64_t size = total > 0 ? total : known_size;
            const bool is_other_size = known_size > 0 && size != known_size;
            end = offset > 0 && offset == size && !is_other_size ? End::Whole : End::FileChanged;
        } else if (error == DownloadError::BadStatus && status == 403)
            end = End::AddressExpired;
        else if (error == DownloadError::BadStatus && (status == 404 || status == 410))
            end = End::Refused;
        else if (error == DownloadError::BadStatus && status == 200) // the server sends whole files only
            end = End::FileChanged;
        else if (error < DownloadError::TransferFailed)
            end = error == kDiskFull ? End::DiskFull : End::FileFailed;
        if (end != End::Whole)
            LOG(ERROR) << "CDownloadTransfer::OnDownloadReport failed, error=" << error << " status=" << status << ": "
                       << utility::log::WithoutQueries(url) << ": " << DownloadFailure();
    }
};

CDownloadTransfer::CDownloadTransfer(const channel::DownloadTask& task, const download::Files& files,
                                     OnProgress on_progress, OnEnd on_end)
    : shared_(std::make_shared<Shared>())
{
    shared_->on_progress = std::move(on_progress);
    shared_->on_end = std::move(on_end);
    shared_->latest.done = files.bytes;
    shared_->known_size = static_cast<std::int64_t>(task.fileSize);
    const auto report = [shared = shared_](auto& url, auto&, auto&, DownloadState state, std::int64_t offset,
                                           std::int64_t total, std::int64_t downloaded, const std::string& tag,
                                           std::uint32_t error, int status) {
        if (state != DownloadState::Failed || error != 0) // else it is the call before connecting
            shared->latest = {total > 0 ? offset + total : 0, offset + downloaded, downloaded, tag};
        if (state != DownloadState::Failed)
            shared->OnData(state == DownloadState::Finished, offset, total);
        else if (error != 0)
            shared->OnFailure(url, offset, total, error, status);
        const bool stop = shared->stopped || shared->end == End::FileChanged;
        return stop ? DownloadCallbackState::Stop : DownloadCallbackState::Continue;
    };
    // Bytes of which neither tag nor size was noted may be those of another file.
    const bool can_resume = task.fileSize > 0 || !task.etag.empty();
    CDataCenter::GetInstance().DownloadVideoFile(task.downloadUrl, files.partial,
                                                 can_resume ? CDataCenter::kFromEndOfFile : 0, report,
                                                 kDownloadReferrer, task.etag);
    nbase::PostTaskToThread(uthread::VIDEO_DOWNLOAD, [shared = shared_] {
        shared->TellUi([](Shared& self) { self.on_end(self.end, self.latest); });
    });
}

CDownloadTransfer::~CDownloadTransfer()
{
    shared_->stopped = true;
}
