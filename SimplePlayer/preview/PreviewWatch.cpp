/*
 * Turns reported positions and regular ticks into findings: buffering, failure or a seek to the
 * loop's start. OnPlayerProgress stores the position, and OnTick compares it with that of the tick
 * before. The caller supplies the time and acts on the findings.
 */
#include "SimplePlayer/preview/PreviewWatch.h"

#include <utility>

namespace {

constexpr int kStallsUntilBuffering = 2;
constexpr int kStallsUntilFailure = 10;
constexpr int kNearEnd = 2000; // a standstill there is no stall
constexpr std::uint64_t kBetweenRepeats = 3000;

} // namespace

CPreviewWatch::CPreviewWatch(int loop_start, int loop_end, std::uint64_t now)
    : loop_start_(loop_start), loop_end_(loop_end), repeated_at_(now)
{
}

CPreviewWatch::Findings CPreviewWatch::OnPlayerProgress(int position, int length, std::uint64_t now)
{
    Findings findings;
    if (std::exchange(position_, position) != position)
        findings.buffering = NotifyBufferingState(false, now);
    // With a length of 60000 this holds from 58001 on; an unknown length of 0 leaves it false.
    is_near_end_ = length > 0 && length - position < kNearEnd;

    const bool is_past_loop = loop_start_ >= 0 && loop_start_ < loop_end_ && position >= loop_end_;
    // For a loop from 5000 to 9000, position 9000 asks for a seek to 5000, and 9040 right after it
    // does not. A position below 9000 or the next tick arms it again.
    if (!std::exchange(is_rewinding_, is_past_loop) && is_past_loop)
        findings.seek = loop_start_;
    return findings;
}

CPreviewWatch::Findings CPreviewWatch::OnTick(std::uint64_t now)
{
    is_rewinding_ = false; // a seek that got lost is made again
    if (std::exchange(position_at_tick_, position_) != position_ || is_near_end_) {
        stalls_ = 0;
        return {};
    }
    // Standing ticks 1 and 2 pass in silence, 3 to 10 may tell of buffering, and the 11th reports
    // failure and starts the count anew.
    if (++stalls_ > kStallsUntilFailure) {
        stalls_ = 0;
        return {.failed = true};
    }
    if (stalls_ > kStallsUntilBuffering)
        return {.buffering = NotifyBufferingState(true, now)};
    return {};
}

// A change is told at once, the same again only now and then.
std::optional<bool> CPreviewWatch::NotifyBufferingState(bool buffering, std::uint64_t now)
{
    if (std::exchange(is_buffering_, buffering) != buffering)
        return buffering;
    // With repeated_at_ at 10000, the same state is held back at 12999 and told at 13000.
    if (now - repeated_at_ < kBetweenRepeats)
        return std::nullopt;
    repeated_at_ = now;
    return buffering;
}
