#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <vector>

#include "platform/nbase/Thread.h"

using GSource = struct _GSource;

namespace nbase {

// The tasks of one thread, ordered by when they are due, and the loop that works them off.
class FrameworkThread::Loop {
public:
    explicit Loop(LoopKind kind) : kind_(kind) {}

    // From Open to Close tasks are taken; false when it is open already.
    bool Open();
    void Close();
    bool IsOpen() const;
    void WaitUntilClosed();

    // A task that is not taken is destroyed on the thread that posts it.
    void Post(Task task, std::int64_t delay_microseconds);
    void Run();
    void Quit();
    bool IsQuitting() const;

private:
    struct Entry {
        std::int64_t due; // microseconds of the monotonic clock
        std::uint64_t number;
        Task task;
    };
    // For a heap whose first entry is the one that runs next.
    static bool IsLater(const Entry& left, const Entry& right);
    struct UiSource;

    void RunTasks();
    void RunUiTasks();
    Task TakeDueTask();
    void WakeUpAtNextTask();

    const LoopKind kind_;
    mutable std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<Entry> queue_;
    std::uint64_t posted_ = 0;
    bool open_ = false;
    bool quitting_ = false;
    GSource* ui_source_ = nullptr;
};

} // namespace nbase
