#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "ZQClient/data/channel/DownloadTask.h"
#include "ZQClient/frame/download/DownloadFiles.h"

// One try to bring the rest of an episode into its partial file. The bytes move on the download thread, one transfer
// after another, so two never write to one file. Destroying it stops it, and nothing is heard of it from then on.
class CDownloadTransfer {
public:
    struct Progress {
        std::int64_t total = 0; // of the whole file; 0 while the server has not said it
        std::int64_t done = 0;
        std::int64_t received = 0; // of these, by this transfer
        std::string tag;
    };
    enum class End {
        Whole,
        AddressExpired,
        Refused,     // the server has no such file
        FileChanged, // what is on the disk does not fit what the server has now
        DiskFull,
        FileFailed,
        NetworkFailed,
    };
    using OnProgress = std::function<void(const Progress& progress)>;
    using OnEnd = std::function<void(End end, const Progress& last)>;

    // Both are called on the UI thread: the first a few times a second, the second once, and it may destroy this.
    CDownloadTransfer(const channel::DownloadTask& task, const download::Files& files, OnProgress on_progress,
                      OnEnd on_end);
    ~CDownloadTransfer();
    CDownloadTransfer(const CDownloadTransfer&) = delete;
    CDownloadTransfer& operator=(const CDownloadTransfer&) = delete;

private:
    struct Shared;
    std::shared_ptr<Shared> shared_;
};
