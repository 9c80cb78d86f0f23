#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <list>
#include <optional>
#include <string>
#include <vector>

#include "ZQClient/core/GrowingPause.h"
#include "ZQClient/data/channel/DownloadTask.h"
#include "ZQClient/frame/download/DownloadTransfer.h"
#include "platform/nbase/WeakCallback.h"

// Runs the unfinished downloads of the signed-in viewer, one at a time. All that it needs after a restart is in the
// database and in the partial files. A task that fails says why and lets the others go first; only while the network is
// away it keeps its place. What fails all night asks the service ever more seldom, and for want of room not at all.
// UI thread.
class CDownloadScheduler {
public:
    using Entry = channel::DownloadProgress;
    using Status = channel::DownloadStatus;

    // An entry keeps its address until on_removed has been called with it.
    struct Listener {
        std::function<void(Entry& entry)> on_added;
        std::function<void(Entry& entry)> on_changed;
        std::function<void(Entry& entry)> on_removed;
    };

    explicit CDownloadScheduler(Listener listener) : listener_(std::move(listener)) {}

    // Takes up the rows that it does not have yet, and starts one when none is current.
    void LoadDownloadTask();
    void Clear(); // the viewer has signed out: everything waits for the next time

    void StartDownloadTask(Entry& entry); // in the place of the current one
    void PauseDownloadTask(Entry& entry);
    void DeleteDownloadTask(Entry& entry);
    void StartAll();
    void PauseAll();
    void DeleteAll();

    const std::list<Entry>& GetEntries() const { return entries_; }
    const Entry* GetCurrent() const { return current_; }

private:
    void TakeNameOf(const channel::DownloadTask& task, Entry& entry);
    void AskHowFar(std::vector<channel::DownloadTask> added); // they came before the client was started
    void ContinueDownloadTask();                              // unless one is under way
    Entry* FindNext();
    void Begin(Entry& entry);
    void StopDownloadTask(Entry& entry, bool paused);
    void DropCurrent();
    void Delete(Entry& entry);
    void Remove(Entry& entry);
    void Show(Entry& entry, Status status);

    // ---- The steps of the current task
    void Proceed();
    void FetchDownloadUrl(const std::filesystem::path& folder);
    void OnDownloadUrl(const std::string& answer, const std::filesystem::path& folder);
    void StartTransfer(const download::Files& files);
    void OnProgress(const CDownloadTransfer::Progress& progress);
    bool HasGotFurther() const;
    void OnTransferEnd(CDownloadTransfer::End end, const CDownloadTransfer::Progress& last);
    void WaitForNetwork(std::chrono::milliseconds pause);
    void PassOver(Status failure);
    void ContinueLater(std::chrono::milliseconds pause);
    void FinishDownloadTask();
    void OnFinished(const download::Files& files);
    void TryAgain(void (CDownloadScheduler::*step)(), Status failure);

    Listener listener_;
    std::list<Entry> entries_; // oldest first
    Entry* current_ = nullptr;
    std::optional<CDownloadTransfer> transfer_;
    nbase::WeakCallbackFlag step_; // what the current task waits for
    nbase::WeakCallbackFlag how_far_;
    // After a try that has brought nothing; the viewer, or a new byte, begins it anew.
    GrowingPause rest_{std::chrono::seconds(10), std::chrono::minutes(5)};
    int tries_ = 0;               // one after another without a new byte
    std::int64_t begun_at_ = 0;   // bytes that were there when the transfer began
    bool begins_anew_ = false;    // the server has another file, or no ranges: what was there is given up
    bool is_address_new_ = false; // the service has just given it, so the network is there
};
