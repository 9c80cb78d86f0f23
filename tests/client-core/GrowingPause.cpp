/*
 * Checks that pauses double from 400 ms to 5 s, lengthen with the outage up to 15 s, and start
 * over after Reset.
 */
#include <doctest/doctest.h>

#include "ZQClient/core/GrowingPause.h"

using namespace std::chrono_literals;

TEST_CASE("What fails is tried quickly at first and seldom in a long night, and comes back soon after any outage")
{
    GrowingPause pause(400ms, 5s);
    for (const auto next : {400ms, 800ms, 1600ms, 3200ms, 5000ms, 5000ms})
        CHECK(pause.Next() == next);

    int tries = 0;
    // The pauses above add up to 16 s.
    for (GrowingPause::Time failed = 16s; failed < 10h; ++tries) {
        const GrowingPause::Time next = pause.Next();
        // After 100 s of failure, 100 / 10 + 1 allows 11 s.
        CHECK(next <= std::clamp<GrowingPause::Time>(failed / 10 + 1s, 5s, 15s));
        failed += next;
    }
    CHECK(tries < 10 * 60 * 4 + 60);

    pause.Reset();
    for (const auto next : {400ms, 800ms, 1600ms, 3200ms, 5000ms, 5000ms})
        CHECK(pause.Next() == next);
}
