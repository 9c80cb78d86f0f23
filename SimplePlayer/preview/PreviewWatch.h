#pragma once

#include <cstdint>
#include <optional>

// Judges one preview by the positions that its engine reports: whether it stands, has failed, or is at the end of its
// loop. Times are milliseconds.
class CPreviewWatch {
public:
    struct Findings {
        std::optional<bool> buffering; // what the client is to be told
        bool failed = false;
        std::optional<int> seek;
        bool operator==(const Findings&) const = default;
    };

    CPreviewWatch() = default;
    CPreviewWatch(int loop_start, int loop_end, std::uint64_t now);

    Findings OnPlayerProgress(int position, int length, std::uint64_t now);
    Findings OnTick(std::uint64_t now); // once a second
    bool HasPlayed() const { return position_ >= 0; }

private:
    std::optional<bool> NotifyBufferingState(bool buffering, std::uint64_t now);

    int loop_start_ = -1;
    int loop_end_ = -1;
    bool is_rewinding_ = false; // positions from before the seek are still on their way

    int position_ = -1;
    int position_at_tick_ = -1;
    int stalls_ = 0; // ticks in a row without progress
    bool is_near_end_ = false;

    bool is_buffering_ = true;
    std::uint64_t repeated_at_ = 0;
};
