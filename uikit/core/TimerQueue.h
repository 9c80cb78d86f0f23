#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "platform/nbase/WeakCallback.h"

namespace ui {

// Every timed callback of the toolkit: the steps of animations, the caret, delayed closes. Callbacks run on the UI
// thread, at most once every 16 ms, also inside nested loops; nothing runs while no timer is set.
class TimerQueue {
public:
    static constexpr int kForever = -1;

    static TimerQueue* Instance();

    // The callback runs `repeat` times, one period apart, as long as the owner's flag lives.
    bool AddTimer(const nbase::WeakFlag& owner, std::function<void()> callback, unsigned milliseconds, int repeat = 1);

    // Runs what is due.
    void Poll();

private:
    struct Entry {
        std::function<void()> callback;
        std::int64_t period = 0; // microseconds
        std::int64_t due = 0;
        int repeat = 1;
        nbase::WeakFlag owner;
        bool operator<(const Entry& other) const { return due > other.due; } // the earliest lies on top of the heap
    };
    struct Source;

    TimerQueue();
    ~TimerQueue();
    void Push(Entry entry);
    void WakeAtNextEntry();

    std::vector<Entry> heap_;
    std::int64_t last_poll_ = 0;
    std::unique_ptr<Source> source_;
};

} // namespace ui
