#include "ZQClient/frame/download/DownloadScheduler.h"

#include <glog/logging.h>

#include <algorithm>
#include <chrono>
#include <map>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/frame/download/DownloadFiles.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

using namespace std::chrono_literals;

using namespace channel;
using utility::string::ws2s;

namespace {

constexpr std::int64_t kRoomToBegin = 500 * 1024 * 1024;
constexpr std::chrono::milliseconds kBeforeTry[] = {0ms, 500ms, 2s};
constexpr std::chrono::seconds kAfterCut{2};     // of a line that has brought something
constexpr std::chrono::seconds kInSilence{10};   // while nobody answers, which costs the service nothing
constexpr std::chrono::seconds kBeforeOthers{1}; // mostly enough to hear whether the viewer is still a member

// Which waiting task goes first. One that is paused is never chosen.
constexpr int kPreference[] = {DOWNLOAD_STATE_RECEIVING, DOWNLOAD_STATE_DOWNLOADING, DOWNLOAD_STATE_WAITING,
                               DOWNLOAD_STATE_NEW, DOWNLOAD_STATE_RESET};

CLocalData& Data()
{
    return CLocalData::GetInstance();
}

void SetState(DownloadTask& task, int state)
{
    if (std::exchange(task.state, state) != state)
        Data().UpdateDownloadTaskState(task);
}

bool WaitsForDisk(const DownloadProgress& entry)
{
    return entry.status == DownloadStatus::DiskFull || entry.status == DownloadStatus::FileFailed;
}

bool HasFailed(const DownloadProgress& entry)
{
    return WaitsForDisk(entry) || entry.status == DownloadStatus::NetworkFailed ||
           entry.status == DownloadStatus::Refused;
}

// A task that found no room to begin its file keeps all from beginning one.
bool KeepsNewOnesOut(const DownloadProgress& entry)
{
    return WaitsForDisk(entry) && entry.task.localPath.empty();
}

struct Disk {
    download::Files files;
    std::filesystem::path folder; // where they are, or will be
    std::error_code error;
    std::int64_t lacks = 0; // bytes that must become free first
};

Disk LookAtDisk(const DownloadTask& task, const std::wstring& folder_for_new)
{
    const bool is_new = task.localPath.empty();
    Disk disk{.files = download::FindFiles(task)};
    disk.folder = is_new ? std::filesystem::path(ws2s(utility::fs::LocalPath(folder_for_new)))
                         : std::filesystem::path(ws2s(disk.files.partial)).parent_path();
    std::filesystem::create_directories(disk.folder, disk.error);
    if (disk.error)
        return disk;
    const auto free = static_cast<std::int64_t>(std::filesystem::space(disk.folder, disk.error).available);
    const auto size = static_cast<std::int64_t>(task.fileSize); // if it is known
    const std::int64_t to_come = size - disk.files.bytes;
    if (is_new || to_come > 0) // no more than its transfer will ask for
        disk.lacks = (is_new ? kRoomToBegin : to_come + std::min(size, utility::net::kLeftFree)) - free;
    return disk;
}

} // namespace

// ---- The list

void CDownloadScheduler::LoadDownloadTask()
{
    std::vector<DownloadTask> tasks;
    if (!IsViewerSignedIn() || !Data().LoadDownloadTasksNotState(GetOwner(), tasks))
        return;

    std::map<std::pair<std::string, std::string>, Entry*> known;
    for (Entry& entry : entries_)
        known[{entry.task.episodeId, entry.task.quality}] = &entry;
    std::vector<DownloadTask> added;
    for (const DownloadTask& task : tasks) {
        if (task.state == DOWNLOAD_STATE_DELETED) { // the client may have ended before the files had gone
            download::DeleteTask(task);
            continue;
        }
        if (const auto found = known.find({task.episodeId, task.quality}); found != known.end()) {
            TakeNameOf(task, *found->second);
            continue;
        }
        added.push_back(task);
        const Status status = task.state == DOWNLOAD_STATE_PAUSED ? Status::Paused : Status::Waiting;
        listener_.on_added(entries_.emplace_back(task, status));
    }
    if (!added.empty())
        AskHowFar(std::move(added));
    ContinueDownloadTask(); // also after a failure
}

// The series may have been renamed since.
void CDownloadScheduler::TakeNameOf(const DownloadTask& task, Entry& entry)
{
    if (entry.task.title == task.title && entry.task.cover == task.cover)
        return;
    entry.task.title = task.title;
    entry.task.cover = task.cover;
    listener_.on_changed(entry);
}

void CDownloadScheduler::AskHowFar(std::vector<DownloadTask> added)
{
    uthread::AskThread(
        uthread::DOWNLOAD_DISK, [added = std::move(added)] { return download::MeasureFiles(added); },
        how_far_.ToWeakCallback([this](const std::map<std::string, std::int64_t>& sizes) {
            for (Entry& entry : entries_) {
                const auto found = sizes.find(entry.task.localPath);
                if (found == sizes.end() || entry.done > 0)
                    continue;
                entry.done = found->second;
                listener_.on_changed(entry);
            }
        }));
}

void CDownloadScheduler::Clear()
{
    if (current_)
        StopDownloadTask(*current_, false);
    while (!entries_.empty())
        Remove(entries_.front());
}

void CDownloadScheduler::Remove(Entry& entry)
{
    if (current_ == &entry)
        DropCurrent();
    const auto found = std::ranges::find(entries_, &entry, [](Entry& item) { return &item; });
    std::list<Entry> removed;
    removed.splice(removed.end(), entries_, found);
    listener_.on_removed(entry);
}

void CDownloadScheduler::Show(Entry& entry, Status status)
{
    entry.status = status;
    listener_.on_changed(entry);
}

// ---- What the viewer asks for

void CDownloadScheduler::ContinueDownloadTask()
{
    if (current_ && current_->status == Status::Running)
        return;
    Entry* next = FindNext();
    // Who waits for the disk has another turn when no others are left: the viewer may have made room.
    if (!next || (next != current_ && HasFailed(*next))) {
        for (Entry& entry : entries_)
            if (WaitsForDisk(entry))
                Show(entry, Status::Waiting);
        next = FindNext();
    }
    if (next)
        Begin(*next);
}

CDownloadScheduler::Entry* CDownloadScheduler::FindNext()
{
    const bool can_begin = std::ranges::none_of(entries_, KeepsNewOnesOut);
    for (const int state : kPreference)
        for (Entry& entry : entries_)
            if (entry.task.state == state && !WaitsForDisk(entry) && (can_begin || !entry.task.localPath.empty()))
                return &entry;
    return nullptr;
}

void CDownloadScheduler::StartDownloadTask(Entry& entry)
{
    rest_.Reset();
    Begin(entry);
}

void CDownloadScheduler::Begin(Entry& entry)
{
    if (current_)
        StopDownloadTask(*current_, false);
    step_.Cancel(); // nothing is left to wait for
    current_ = &entry;
    tries_ = 0;
    begins_anew_ = is_address_new_ = false;
    if (!IsViewerVip()) {
        LOG(ERROR) << "CDownloadScheduler::StartDownloadTask can only start download task of vip users.";
        for (Entry& other : entries_) // they may have been refused only for want of a membership
            if (other.status == Status::Refused)
                Show(other, Status::Waiting);
        return Show(entry, Status::NeedsVip);
    }
    if (entry.task.state == DOWNLOAD_STATE_PAUSED)
        SetState(entry.task, DOWNLOAD_STATE_WAITING);
    Show(entry, Status::Running);
    // Posted, not called: many tasks whose files are there already would each start the next one inside itself.
    nbase::PostTaskToThread(uthread::UI, step_.ToWeakCallback([this] { Proceed(); }));
}

void CDownloadScheduler::DropCurrent()
{
    current_ = nullptr;
    transfer_.reset();
    step_.Cancel();
}

void CDownloadScheduler::StopDownloadTask(Entry& entry, bool paused)
{
    if (current_ == &entry)
        DropCurrent();
    SetState(entry.task, paused ? DOWNLOAD_STATE_PAUSED : DOWNLOAD_STATE_WAITING);
    Show(entry, paused ? Status::Paused : Status::Waiting);
}

void CDownloadScheduler::PauseDownloadTask(Entry& entry)
{
    StopDownloadTask(entry, true);
    ContinueDownloadTask();
}

void CDownloadScheduler::Delete(Entry& entry)
{
    const DownloadTask task = entry.task;
    Remove(entry); // its transfer ends before the files go
    download::DeleteTask(task);
}

void CDownloadScheduler::DeleteDownloadTask(Entry& entry)
{
    Delete(entry);
    ContinueDownloadTask();
}

void CDownloadScheduler::StartAll()
{
    rest_.Reset();
    for (Entry& entry : entries_) {
        if (entry.task.state != DOWNLOAD_STATE_PAUSED && (&entry == current_ || !HasFailed(entry)))
            continue;
        SetState(entry.task, DOWNLOAD_STATE_WAITING);
        Show(entry, Status::Queued);
    }
    ContinueDownloadTask();
}

void CDownloadScheduler::PauseAll()
{
    for (Entry& entry : entries_)
        StopDownloadTask(entry, true);
}

void CDownloadScheduler::DeleteAll()
{
    for (auto entry = entries_.begin(); entry != entries_.end();)
        Delete(*entry++);
}

// ---- The steps of the current task

// The disk is asked first: while it has no room the service need not hear of it.
void CDownloadScheduler::Proceed()
{
    uthread::AskThread(
        uthread::DOWNLOAD_DISK,
        [task = current_->task, folder = CZQClientEnvManager::GetInstance().GetSettings().app.video_cache_dir] {
            return LookAtDisk(task, folder);
        },
        step_.ToWeakCallback([this](const Disk& disk) {
            if (disk.files.is_whole)
                return FinishDownloadTask();
            const bool is_said = rest_.HasGrown(); // on a full disk the log must not grow all night
            if (disk.error) {
                LOG_IF(ERROR, !is_said) << "CDownloadScheduler::Proceed there's no video cache dir available. "
                                        << disk.folder << ": " << disk.error.message();
                return PassOver(Status::FileFailed);
            }
            if (disk.lacks > 0) {
                LOG_IF(ERROR, !is_said) << "CDownloadScheduler::Proceed " << disk.lacks << " bytes more must be free.";
                return PassOver(Status::DiskFull);
            }
            const DownloadTask& task = current_->task;
            if (task.downloadUrl.empty() || task.localPath.empty())
                return FetchDownloadUrl(disk.folder);
            StartTransfer(disk.files);
        }));
}

void CDownloadScheduler::FetchDownloadUrl(const std::filesystem::path& folder)
{
    const DownloadTask& task = current_->task;
    CDataCenter::GetInstance().RequestDramaDownload(
        GetViewerToken(), {.seasonId = task.seasonId, .episodeId = task.episodeId, .quality = task.quality},
        step_.ToWeakCallback(
            [=, this](const std::string& answer, const DramaDownloadParams&) { OnDownloadUrl(answer, folder); }));
}

void CDownloadScheduler::OnDownloadUrl(const std::string& answer, const std::filesystem::path& folder)
{
    DownloadTask& task = current_->task;
    const std::string address = download::ReadAddress(answer);
    if (address.empty()) {
        if (answer.empty())
            return WaitForNetwork(kInSilence);
        if (answer == "invalidate")
            return WaitForNetwork(rest_.Next());
        if (data::WorthOf(answer, "0000") == data::Worth::Missing)
            return PassOver(Status::NetworkFailed);
        TellOfRefusal();
        return PassOver(Status::Refused);
    }
    is_address_new_ = true;
    task.downloadUrl = task.srcUrl = address;
    if (task.localPath.empty())
        task.localPath = folder / download::MakeFileName(task, address);
    task.state = DOWNLOAD_STATE_WAITING;
    if (!Data().StartDownloadTask(task)) // a file that no row names would stay for ever
        return PassOver(Status::FileFailed);
    Proceed();
}

void CDownloadScheduler::StartTransfer(const download::Files& files)
{
    DownloadTask& task = current_->task;
    LOG(INFO) << "CDownloadScheduler::StartDownloadTask start download video file:" << task.episodeId << ' '
              << task.quality << ", " << files.bytes << " bytes are there.";
    SetState(task, DOWNLOAD_STATE_DOWNLOADING);
    current_->done = begun_at_ = files.bytes;
    current_->received = 0;
    transfer_.emplace(
        task, files, [this](const CDownloadTransfer::Progress& progress) { OnProgress(progress); },
        [this](CDownloadTransfer::End end, const CDownloadTransfer::Progress& last) { OnTransferEnd(end, last); });
}

void CDownloadScheduler::OnProgress(const CDownloadTransfer::Progress& progress)
{
    DownloadTask& task = current_->task;
    const auto size = static_cast<std::uint64_t>(progress.total);
    // Also when the file has changed on the server and began anew.
    if (task.etag != progress.tag || task.fileSize != size) {
        task.etag = progress.tag;
        task.fileSize = size;
        Data().UpdateDownloadTask(task);
    }
    current_->done = progress.done;
    current_->received = progress.received;
    if (HasGotFurther() && progress.done != progress.total) {
        tries_ = 0;
        rest_.Reset();
    }
    listener_.on_changed(*current_);
}

// A server without ranges sends the same bytes after each cut: they are no progress.
bool CDownloadScheduler::HasGotFurther() const
{
    return !begins_anew_ && current_->done > begun_at_;
}

void CDownloadScheduler::OnTransferEnd(CDownloadTransfer::End end, const CDownloadTransfer::Progress& last)
{
    using End = CDownloadTransfer::End;
    current_->done = last.done;
    current_->received = last.received;
    transfer_.reset();
    DownloadTask& task = current_->task;
    switch (end) {
    case End::Whole:
        return FinishDownloadTask();
    case End::AddressExpired:
        task.downloadUrl.clear();
        return TryAgain(&CDownloadScheduler::Proceed, Status::Refused);
    case End::Refused:
        return PassOver(Status::Refused);
    case End::FileChanged:
        begins_anew_ = true;
        task.etag.clear();
        task.fileSize = 0;
        Data().UpdateDownloadTask(task);
        return TryAgain(&CDownloadScheduler::Proceed, Status::NetworkFailed);
    case End::DiskFull:
        if (last.total > 0)
            OnProgress(last); // notes its size, by which the next try knows whether there is room
        return PassOver(Status::DiskFull);
    case End::FileFailed:
        return PassOver(Status::FileFailed);
    case End::NetworkFailed:
        task.downloadUrl.clear(); // the next try asks where the file is now
        if (HasGotFurther())
            return WaitForNetwork(kAfterCut);
        return is_address_new_ ? PassOver(Status::NetworkFailed) : WaitForNetwork(kInSilence);
    }
}

void CDownloadScheduler::WaitForNetwork(std::chrono::milliseconds pause)
{
    Show(*current_, Status::NetworkFailed);
    ContinueLater(pause);
}

// Nobody knows whether it will ever come. It says why, and has another turn when the others are there.
void CDownloadScheduler::PassOver(Status failure)
{
    Entry& failed = *current_;
    DropCurrent();
    failed.task.downloadUrl.clear();
    Show(failed, failure);
    if (!KeepsNewOnesOut(failed)) {
        SetState(failed.task, DOWNLOAD_STATE_RESET);
        entries_.splice(entries_.end(), entries_,
                        std::ranges::find(entries_, &failed, [](Entry& item) { return &item; }));
    } else if (Entry* other = FindNext()) { // only the disk was asked: that was nobody's turn
        return Begin(*other);
    }
    // One film's server may be away. When a second one says the same, the rest will hardly do better.
    const bool is_general =
        failure == Status::NetworkFailed && std::ranges::count(entries_, failure, &Entry::status) > 1;
    const Entry* next = FindNext();
    ContinueLater(is_general || !next || HasFailed(*next) ? rest_.Next() : kBeforeOthers);
}

void CDownloadScheduler::ContinueLater(std::chrono::milliseconds pause)
{
    nbase::PostDelayedTaskToThread(uthread::UI, step_.ToWeakCallback([this] { ContinueDownloadTask(); }), pause);
}

void CDownloadScheduler::TryAgain(void (CDownloadScheduler::*step)(), Status failure)
{
    if (tries_ >= std::ssize(kBeforeTry))
        return PassOver(failure);
    nbase::PostDelayedTaskToThread(uthread::UI, step_.ToWeakCallback([this, step] { (this->*step)(); }),
                                   kBeforeTry[tries_++]);
}

void CDownloadScheduler::FinishDownloadTask()
{
    uthread::AskThread(
        uthread::DOWNLOAD_DISK, [task = current_->task] { return download::FinishFiles(task); },
        step_.ToWeakCallback([this](const download::Files& files) { OnFinished(files); }));
}

void CDownloadScheduler::OnFinished(const download::Files& files)
{
    DownloadTask& task = current_->task;
    if (!files.is_whole && files.bytes == 0) {
        LOG(ERROR) << "CDownloadScheduler::FinishDownloadTask download task was reset, episode:" << task.episodeId;
        task.downloadUrl = task.srcUrl = task.etag = "";
        task.fileSize = task.downloadedSize = 0;
        task.state = DOWNLOAD_STATE_RESET;
        Data().ResetDownloadTask(task);
        return TryAgain(&CDownloadScheduler::Proceed, Status::FileFailed);
    }
    if (!files.is_whole)
        return TryAgain(&CDownloadScheduler::FinishDownloadTask, Status::FileFailed);

    DownloadTask finished = task;
    finished.state = DOWNLOAD_STATE_FINISHED;
    finished.fileSize = finished.downloadedSize = static_cast<std::uint64_t>(files.bytes);
    if (!Data().UpdateDownloadTask(finished))
        return TryAgain(&CDownloadScheduler::FinishDownloadTask, Status::FileFailed);
    LOG(INFO) << "CDownloadScheduler::FinishDownloadTask complete download task: episode " << task.episodeId;
    ShowByItself([this] {
        Remove(*current_);
        CEventBus::Instance().Notify(EVENT_ID_DOWNLOAD_TASK_FINISHED);
    });
    ContinueDownloadTask();
}
