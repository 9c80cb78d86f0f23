#pragma once

#include <cstdint>
#include <deque>

// Twenty refreshes in half an hour are all that a viewer gets. Times are ticks in milliseconds.
class CRefreshLimit {
public:
    bool Allow(std::uint64_t now)
    {
        while (!log_.empty() && now - log_.front() > kPeriod)
            log_.pop_front();
        if (log_.size() >= kMost)
            return false;
        log_.push_back(now);
        return true;
    }

    // The last one got no answer and does not count.
    void DropLast()
    {
        if (!log_.empty())
            log_.pop_back();
    }

private:
    static constexpr std::uint64_t kPeriod = 1'800'000;
    static constexpr std::size_t kMost = 20;

    std::deque<std::uint64_t> log_;
};
