/*
 * Runs the tasks posted to one thread by due time, waiting either on a condition variable or as a
 * source in GLib's main loop. Post puts a task on a heap and wakes the loop only if that task is
 * now the first. The loop takes a due task under the mutex and runs it without, so the task itself
 * may post. Quit ends the loop even with tasks queued; Close then drops them and releases whoever
 * waits for the end.
 */
#include "platform/nbase/Loop.h"

#include <glib.h>

#include <algorithm>
#include <chrono>
#include <limits>
#include <tuple>
#include <utility>

#include "platform/window/Window.h"

namespace nbase {

// Serves the queue inside GLib's main loop, one task a turn: painting and input get theirs in between.
struct FrameworkThread::Loop::UiSource {
    // Must stay the first member: GLib hands back a GSource pointer, which is cast to the whole
    // struct.
    GSource base;
    Loop* loop;

    // noexcept: an error that a task lets go ends the program here, where the dump still shows its cause.
    static gboolean Dispatch(GSource* source, GSourceFunc, gpointer) noexcept
    {
        Loop* loop = reinterpret_cast<UiSource*>(source)->loop;
        if (Task task = loop->TakeDueTask())
            task();
        return G_SOURCE_CONTINUE;
    }
};

bool FrameworkThread::Loop::IsLater(const Entry& left, const Entry& right)
{
    // The standard heap puts the greatest entry first, so the order is turned round: of tasks 3
    // and 4, both due at 500, 4 is the later and 3 runs first.
    return std::tie(left.due, left.number) > std::tie(right.due, right.number);
}

bool FrameworkThread::Loop::Open()
{
    std::lock_guard lock(mutex_);
    if (open_)
        return false;
    open_ = true;
    quitting_ = false;
    return true;
}

void FrameworkThread::Loop::Close()
{
    std::vector<Entry> dropped; // destroyed without the lock: a task's owner may post again
    std::lock_guard lock(mutex_);
    dropped.swap(queue_);
    open_ = false;
    changed_.notify_all();
}

bool FrameworkThread::Loop::IsOpen() const
{
    std::lock_guard lock(mutex_);
    return open_;
}

void FrameworkThread::Loop::WaitUntilClosed()
{
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return !open_; });
}

void FrameworkThread::Loop::Post(Task task, std::int64_t delay_microseconds)
{
    if (!task)
        return;
    std::lock_guard lock(mutex_);
    if (!open_)
        return;
    // Read under the lock, so that tasks without a delay stay in the order of posting.
    const std::int64_t now = g_get_monotonic_time();
    const std::int64_t longest = std::numeric_limits<std::int64_t>::max() - now;
    // A negative delay counts as none, and a huge one is cut so that the sum can't overflow: with
    // now at 1000, the longest is the maximum minus 1000.
    const std::int64_t due = now + std::clamp<std::int64_t>(delay_microseconds, 0, longest);
    queue_.push_back({due, posted_++, std::move(task)});
    std::push_heap(queue_.begin(), queue_.end(), IsLater);
    if (queue_.front().number == posted_ - 1)
        WakeUpAtNextTask();
}

void FrameworkThread::Loop::WakeUpAtNextTask()
{
    if (ui_source_)
        g_source_set_ready_time(ui_source_, queue_.empty() || quitting_ ? -1 : queue_.front().due);
    else
        changed_.notify_all();
}

Task FrameworkThread::Loop::TakeDueTask()
{
    std::lock_guard lock(mutex_);
    Task task;
    if (!quitting_ && !queue_.empty() && queue_.front().due <= g_get_monotonic_time()) {
        std::pop_heap(queue_.begin(), queue_.end(), IsLater);
        task = std::move(queue_.back().task);
        queue_.pop_back();
    }
    // GLib leaves a ready time in place after it has passed, so without a new one the source would
    // fire again and again.
    if (ui_source_)
        WakeUpAtNextTask();
    return task;
}

void FrameworkThread::Loop::Run()
{
    if (kind_ == LoopKind::Ui)
        RunUiTasks();
    else
        RunTasks();
}

void FrameworkThread::Loop::RunTasks()
{
    while (!IsQuitting()) {
        if (Task task = TakeDueTask()) {
            task();
            continue;
        }
        std::unique_lock lock(mutex_);
        // Asked again under the lock: a Quit that came after the loop's own test has already
        // notified, and the wait below would miss it.
        if (quitting_)
            return;
        if (queue_.empty()) {
            changed_.wait(lock);
            continue;
        }
        const std::chrono::microseconds left(queue_.front().due - g_get_monotonic_time());
        // When the task has come due meanwhile, left is zero or negative and the wait returns at
        // once.
        changed_.wait_for(lock, std::min<std::chrono::microseconds>(left, std::chrono::hours(1)));
    }
}

void FrameworkThread::Loop::RunUiTasks()
{
    static GSourceFuncs functions{nullptr, nullptr, UiSource::Dispatch, nullptr, nullptr, nullptr};
    GSource* source = g_source_new(&functions, sizeof(UiSource));
    reinterpret_cast<UiSource*>(source)->loop = this;
    g_source_set_name(source, "posted tasks");
    g_source_set_priority(source, G_PRIORITY_DEFAULT);
    g_source_set_can_recurse(source, TRUE); // a task may open a window that runs a loop of its own
    {
        std::lock_guard lock(mutex_);
        // Tasks posted earlier found no source to set, so the first ready time is set here.
        ui_source_ = source;
        WakeUpAtNextTask();
    }
    g_source_attach(source, nullptr);
    platform::RunMessageLoop();
    {
        // Once this is null, no Post can touch the source that is destroyed below.
        std::lock_guard lock(mutex_);
        ui_source_ = nullptr;
    }
    g_source_destroy(source);
    g_source_unref(source);
}

void FrameworkThread::Loop::Quit()
{
    {
        std::lock_guard lock(mutex_);
        quitting_ = true;
        changed_.notify_all();
    }
    if (kind_ == LoopKind::Ui)
        platform::PostQuitMessage(0);
}

bool FrameworkThread::Loop::IsQuitting() const
{
    std::lock_guard lock(mutex_);
    return quitting_;
}

} // namespace nbase
