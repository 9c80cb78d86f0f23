#include "uikit/core/TimerQueue.h"

#include <algorithm>
#include <glib.h>

namespace ui {

namespace {

constexpr std::int64_t kFrame = 16000; // microseconds between two polls at least

} // namespace

struct TimerQueue::Source {
    GSource source; // first, so that GLib's callbacks find this
    TimerQueue* queue;

    static gboolean Dispatch(GSource* source, GSourceFunc, gpointer)
    {
        reinterpret_cast<Source*>(source)->queue->Poll();
        return G_SOURCE_CONTINUE;
    }

    static void operator delete(void* memory)
    {
        auto* source = static_cast<GSource*>(memory);
        g_source_destroy(source);
        g_source_unref(source);
    }
};

TimerQueue* TimerQueue::Instance()
{
    static TimerQueue queue;
    return &queue;
}

TimerQueue::TimerQueue()
{
    static GSourceFuncs functions = {nullptr, nullptr, Source::Dispatch, nullptr, nullptr, nullptr};
    source_.reset(reinterpret_cast<Source*>(g_source_new(&functions, sizeof(Source))));
    source_->queue = this;
    // A callback may run a loop of its own, which goes on serving the others.
    g_source_set_can_recurse(&source_->source, TRUE);
    g_source_attach(&source_->source, g_main_context_get_thread_default());
}

TimerQueue::~TimerQueue() = default;

bool TimerQueue::AddTimer(const nbase::WeakFlag& owner, std::function<void()> callback, unsigned milliseconds,
                          int repeat)
{
    const std::int64_t period = std::int64_t{milliseconds} * 1000;
    Push({std::move(callback), period, g_get_monotonic_time() + period, repeat, owner});
    WakeAtNextEntry();
    return true;
}

void TimerQueue::Push(Entry entry)
{
    heap_.push_back(std::move(entry));
    std::push_heap(heap_.begin(), heap_.end());
}

void TimerQueue::Poll()
{
    // Entries that come again are due after this moment, so that each runs once at most in this poll.
    const std::int64_t now = g_get_monotonic_time();
    last_poll_ = now;
    while (!heap_.empty() && heap_.front().due <= now) {
        std::pop_heap(heap_.begin(), heap_.end());
        Entry entry = std::move(heap_.back());
        heap_.pop_back();
        if (entry.owner.expired())
            continue;

        const bool again = entry.repeat == kForever || entry.repeat > 1;
        const auto callback = entry.callback;
        if (again) {
            // Put back first: the callback may run a nested loop in which its own timer goes on.
            if (entry.repeat != kForever)
                --entry.repeat;
            entry.due = now + std::max<std::int64_t>(entry.period, 1);
            Push(std::move(entry));
        }
        WakeAtNextEntry();
        callback();
    }
    WakeAtNextEntry();
}

void TimerQueue::WakeAtNextEntry()
{
    const std::int64_t wake = heap_.empty() ? -1 : std::max(heap_.front().due, last_poll_ + kFrame);
    g_source_set_ready_time(&source_->source, wake);
}

} // namespace ui
