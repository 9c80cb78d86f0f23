/*
 * Checks how the times an engine tells become times of the whole film when other films are cut in.
 * A table lists what is told, any seek before it and the expected result; each case feeds a new
 * clock its pieces first, then reads the steps in order, handing every known time back as the
 * previous one.
 */
#include <doctest/doctest.h>

#include <algorithm>
#include <vector>

#include "player/FilmClock.h"

namespace {

constexpr int kNone = -1;

struct Step {
    int told;
    int time; // that this means; kNone: the film is not there yet
    int seek = kNone;
};

} // namespace

TEST_CASE("the time of a film with others cut in")
{
    // Pieces of 4 seconds; another film is cut in from 8 to 12.
    const std::vector<int> uncut;
    const std::vector<int> cut{8000, 12000};
    // In the case that begins with a whole piece, the seek to 17000 falls into the piece from
    // 16000. The first time told, 4040, is taken as that piece's start, so 5040 then means 16000 +
    // 1000 = 17000. The cuts are references, so both vectors must outlive the table.
    const struct {
        const char* what;
        const std::vector<int>& cuts;
        std::vector<Step> steps;
    } cases[] = {
        {"without cuts the engine is right", uncut, {{100, 100}, {9000, 9000}, {50, 50, 50}}},
        {"at each cut it begins anew", cut, {{7000, 7000}, {7900, 7900}, {0, 8000}, {3900, 11900}, {100, 12000}}},
        {"or goes on to where the film was left", cut, {{7900, 7900}, {0, 8000}, {3900, 11900}, {8000, 12000}}},
        {"times go on over one cut and begin anew at the next",
         cut,
         {{7900, 7900}, {8100, 8100}, {10000, 10000}, {11900, 11900}, {0, 12000}, {3900, 15900}}},
        {"a small step back is none", cut, {{3000, 3000}, {2800, 2800}, {7900, 7900}, {7600, 7600}}},
        {"sent elsewhere it repeats the place at first", cut, {{1000, 1000}, {17000, kNone, 17000}, {0, kNone}}},
        {"then it begins with a whole piece", cut, {{1000, 1000}, {4040, 16000, 17000}, {5040, 17000}}},
        {"from there it meets the next cut", cut, {{1000, 1000}, {30, 8000, 9000}, {3990, 11960}, {20, 12000}}},
    };
    for (const auto& [what, cuts, steps] : cases) {
        CAPTURE(what);
        player::FilmClock clock;
        // Adds six pieces, from 0 to 20000, and marks those that begin where a film changes: 8000
        // and 12000 in the cut film, none in the other.
        for (int time = 0; time < 24000; time += 4000)
            clock.AddPiece(time, std::ranges::count(cuts, time) > 0);
        CHECK(clock.HasCuts() == !cuts.empty());
        int before = 0;
        for (const Step& step : steps) {
            CAPTURE(step.told);
            // The target of the seek also becomes the previous time for the next Read.
            if (step.seek != kNone)
                clock.Seek(before = step.seek);
            const int time = clock.Read(step.told, before).value_or(kNone);
            CHECK(time == step.time);
            // An unknown time leaves the previous one as it was, so kNone is never handed back to
            // the clock.
            before = time == kNone ? before : time;
        }
    }
}
