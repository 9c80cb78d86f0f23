#pragma once

#include <algorithm>
#include <chrono>
#include <utility>

// How long to wait before the next try: each time twice as long, up to the longest that a viewer should wait. A service
// that comes back after an outage would otherwise be run over by everybody who has waited for it.
//
// What has failed for long is tried ever less: the pause is a tenth of the time so far, up to a quarter of a minute. Who
// sits before the client when all is well again hardly notices, and a client that is left alone for a night costs little.
class GrowingPause {
public:
    using Time = std::chrono::milliseconds;

    explicit GrowingPause(Time first = Time(200), Time longest = Time(1600)) : first_(first), longest_(longest) {}

    Time Next()
    {
        waited_ += next_;
        const Time longest = std::max(longest_, std::min<Time>(waited_ / 10, std::chrono::seconds(15)));
        return std::exchange(next_, std::min(2 * next_, longest));
    }
    void Reset() // an answer has come
    {
        next_ = first_;
        waited_ = {};
    }
    bool HasGrown() const { return next_ != first_; }

private:
    const Time first_;
    const Time longest_;
    Time next_ = first_;
    Time waited_{};
};
