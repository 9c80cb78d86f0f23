/*
 * Pins the card layout for given page widths and the limit on refreshes, with times passed in as
 * numbers instead of read from a clock.
 */
#include "ZQClient/frame/browse/CardGrid.h"

#include <doctest/doctest.h>

#include "ZQClient/frame/browse/RefreshLimit.h"

TEST_CASE("Cards share the width of a page")
{
    // Widest first, and the 0 catches the rest: 1919 misses the first entry and gets 7 columns.
    constexpr CardColumns columns[] = {{1920, 8}, {1600, 7}, {1280, 6}, {0, 5}};
    const struct {
        int width;
        int columns;
        ui::CSize card;
    } cases[] = {{1920, 8, {205, 325}}, {1919, 7, {236, 374}}, {1600, 7, {190, 301}}, {1280, 6, {172, 272}},
                 {1279, 5, {209, 331}}, {960, 5, {145, 230}},  {150, 5, {}}};
    for (const auto& test : cases) {
        CAPTURE(test.width);
        CHECK(CountColumns(columns, test.width) == test.columns);
        // Each card pays for one gap: 1600 - 152 - 7 x 16 leaves 1336, a seventh of which is 190.
        // At 150 nothing is left and the size is empty.
        CHECK(FitCard(test.width - 152, test.columns, 16, kPosterRatio) == test.card);
    }
}

TEST_CASE("A viewer refreshes twenty times in half an hour")
{
    CRefreshLimit limit;
    for (int i = 0; i < 20; ++i)
        CHECK(limit.Allow(1000 + i));
    CHECK_FALSE(limit.Allow(2000));
    // The refused try above took no place, so this frees one of the twenty.
    limit.DropLast(); // it got no answer
    CHECK(limit.Allow(2000));
    CHECK_FALSE(limit.Allow(1'801'000));
    CHECK(limit.Allow(1'801'001)); // the first is forgotten
}
