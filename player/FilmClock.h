#pragma once

#include <optional>
#include <set>

namespace player {

// The time of a film, in milliseconds, also of one into which others are cut: there the engine's time jumps, mostly
// back to 0. Where it begins in the middle of such a film, it does so with a whole piece, and tells the time since the
// cut.
class FilmClock {
public:
    // Where a piece begins, as the film's list has it, and whether another film begins there.
    void AddPiece(int time, bool is_cut);
    bool IsInPieces() const { return !pieces_.empty(); }
    bool HasCuts() const { return !cuts_.empty(); }

    void Seek(int target); // for the engine, which has been sent there
    bool IsSeeking() const { return HasCuts() && sought_; }
    // What the engine tells means this time of the film, which was at that time before. None until it is where it was
    // sent.
    std::optional<int> Read(int told, int before);

private:
    std::set<int> pieces_;      // where they begin
    std::set<int> cuts_;        // likewise, of those with which another film begins
    int part_ = 0;              // the piece or cut at which the engine's time has last jumped
    std::optional<int> sought_; // where it is not yet
    int told_ = 0;
    int jumped_ = 0; // the film's time less the engine's
};

} // namespace player
