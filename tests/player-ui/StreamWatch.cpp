#include <doctest/doctest.h>

#include "ZQClient/frame/player/StreamWatch.h"

namespace {

void Look(CStreamWatch& watch, int times)
{
    while (times-- > 0)
        watch.Look();
}

} // namespace

TEST_CASE("Whatever the engine tells of a film ends its silence")
{
    CStreamWatch watch;
    watch.Begin(0, 120);
    Look(watch, 8);
    CHECK(watch.Silence() == 8);
    watch.OnBuffering(5000, 0);
    CHECK(watch.Silence() == 0);
    Look(watch, 3);
    watch.OnPicture();
    CHECK(watch.Silence() == 0);
}

TEST_CASE("A buffer that would take longer to fill than a seek may is not waited for")
{
    const struct {
        int looks;
        int hundredths;
        bool takes_too_long;
    } cases[] = {{3, 1, false}, {4, 1500, true}, {4, 2500, false}, {10, 3000, true}, {10, 6000, false}};
    for (const auto& c : cases) {
        CAPTURE(c.looks);
        CAPTURE(c.hundredths);
        CStreamWatch watch;
        watch.Begin(0, 120);
        watch.OnPicture();
        watch.OnBuffering(0, 500'000);
        Look(watch, c.looks);
        watch.OnBuffering(c.hundredths, 500'000);
        CHECK(watch.TakesTooLong() == c.takes_too_long);
    }
}

TEST_CASE("An engine on its way to a far place hears of no other one until its buffer begins to fill")
{
    CStreamWatch watch;
    watch.Begin(500'000, 120);
    watch.OnBuffering(0, 500'000);
    Look(watch, 4);
    CHECK_FALSE(watch.GoesAstray(0)); // it has yet to open the film
    watch.OnOpened();
    CHECK(watch.GoesAstray(0));
    CHECK_FALSE(watch.GoesAstray(500'000));
    watch.OnBuffering(100, 500'000);
    CHECK_FALSE(watch.GoesAstray(0));
}
