#pragma once

#include <algorithm>
#include <chrono>
#include <utility>

// How long to wait before the next try: each time twice as long. A service that comes back after an outage would
// otherwise be run over by everybody who has waited for it.
class GrowingPause {
public:
    using Time = std::chrono::milliseconds;

    explicit GrowingPause(Time first = Time(200), Time longest = Time(1600)) : first_(first), longest_(longest) {}

    Time Next() { return std::exchange(next_, std::min(2 * next_, longest_)); }
    void Reset() { next_ = first_; } // an answer has come
    bool HasGrown() const { return next_ != first_; }

private:
    const Time first_;
    const Time longest_;
    Time next_ = first_;
};
