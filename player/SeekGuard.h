#pragma once

#include <cstdint>

namespace player {

// Holds back positions from before a seek that the engine still reports after it, so that a progress bar does not jump
// back. Positions are milliseconds.
class SeekGuard {
public:
    void Arm(int target, std::uint64_t now)
    {
        target_ = newest_ = target;
        armed_at_ = now;
    }
    void Reset() { *this = {}; }
    bool IsArmed() const { return target_ >= 0; }
    bool IsTarget(int position) const { return position == target_; }

    // Whether a reported position counts. Ends by itself, once playing has gone on for a while.
    bool Accepts(int position, std::uint64_t now)
    {
        if (!IsArmed())
            return true;
        if (newest_ - target_ >= 3000 || now - armed_at_ >= 6000) {
            Reset();
            return true;
        }
        if (position < newest_)
            return false;
        newest_ = position;
        return true;
    }

private:
    int target_ = -1;
    int newest_ = -1;
    std::uint64_t armed_at_ = 0;
};

} // namespace player
