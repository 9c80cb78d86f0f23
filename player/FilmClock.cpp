#include "player/FilmClock.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

namespace player {

namespace {

constexpr int kJump = 500;  // milliseconds; back to the beginning of another film
constexpr int kLeap = 3000; // likewise; on to where the film was left

} // namespace

void FilmClock::AddPiece(int time, bool is_cut)
{
    pieces_.insert(time);
    const auto next = cuts_.lower_bound(time - kJump); // the list of another language tells of the same ones
    if (is_cut && (next == cuts_.end() || *next >= time + kJump))
        cuts_.insert(time);
}

void FilmClock::Seek(int target)
{
    sought_ = std::max(target, 0);
}

std::optional<int> FilmClock::Read(int told, int before)
{
    if (!HasCuts())
        return told;
    const int step = told - std::exchange(told_, told);
    if (sought_) {
        if (told <= 0 || told == sought_)
            return std::nullopt;
        part_ = *std::prev(pieces_.upper_bound(*std::exchange(sought_, std::nullopt)));
        jumped_ = part_ - told;
    } else if (cuts_.upper_bound(part_) != cuts_.end()) {
        // Times may have gone on over some.
        const int next = *std::min_element(cuts_.upper_bound(part_), cuts_.end(), [before](int one, int other) {
            return std::abs(one - before) < std::abs(other - before);
        });
        const bool is_near = std::abs(next - before) < kLeap;
        if (step < -kLeap || (is_near && (step < -kJump || step > kLeap))) {
            part_ = next;
            jumped_ = part_ - told;
        }
    }
    return told + jumped_;
}

} // namespace player
