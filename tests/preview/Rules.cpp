/*
 * Checks three rules of the preview on plain numbers: which part of a film is repeated, where the
 * pop-up stands, and when a playing preview seeks, buffers or fails. CPreviewWatch is handed the
 * time with each call, so half a minute passes here without waiting.
 */
#include <doctest/doctest.h>

#include <string>

#include "SimplePlayer/preview/PreviewWatch.h"
#include "ZQClient/ui/cards/HoverPopAlbumBox.h"
#include "ZQClient/ui/cards/HoverPopup.h"

TEST_CASE("A preview repeats twenty seconds that the viewer may see")
{
    // Total and trial are seconds, the loop milliseconds. In these rows category 0 starts at a
    // quarter (5400 / 4 = 1350) and category 1 at half. A shorter trial pulls the loop forward to
    // end four seconds before it: 360 gives 336 to 356, 10 leaves only 0 to 6, and 4 leaves none.
    const struct {
        std::uint64_t total, trial;
        int category;
        PreviewLoop loop;
    } cases[] = {
        {5400, 0, 0, {1'350'000, 1'370'000}},
        {2400, 0, 1, {1'200'000, 1'220'000}},
        {5400, 360, 0, {336'000, 356'000}},
        {5400, 3000, 0, {1'350'000, 1'370'000}},
        {5400, 10, 0, {0, 6000}},
        {5400, 4, 0, {-1, -1}},
        {~0ULL, 60, 1, {36'000, 56'000}},
    };
    for (const auto& [total, trial, category, loop] : cases)
        CHECK(CHoverPopAlbumBox::ChooseLoop(total, trial, category) == loop);
}

TEST_CASE("The pop-up does not stand out of its row")
{
    // The pop-up is 300 wide and centred on a card of 200: 600 + 100 - 150 = 550. At 1100 that
    // would be 1050, but the row ends at 1300, so 1000 is the limit. An empty row sets no limit.
    const auto left_of = [](int card, ui::UiRect row) {
        return PlaceHoverPopup({card, 500, card + 200, 829}, row).left;
    };
    const ui::UiRect row{100, 480, 1300, 850};
    CHECK(left_of(100, row) == 100);
    CHECK(left_of(600, row) == 550);
    CHECK(left_of(1100, row) == 1000);
    CHECK(left_of(100, {}) == 50);
    CHECK(PlaceHoverPopup({600, 500, 800, 829}, row).top == 470);
}

TEST_CASE("A preview that stands buffers from the third second and fails at the eleventh")
{
    CPreviewWatch watch;
    for (const int length : {0, 60000}) { // not every film states it
        watch = CPreviewWatch(-1, -1, 0);
        CHECK(watch.OnPlayerProgress(100, length, 10).buffering == false); // the first picture is told at once
        // No value means no news, unlike the false above, which says that the picture moves.
        CHECK_FALSE(watch.OnPlayerProgress(300, length, 200).buffering);
        std::string told;
        for (int second = 0; second <= 12; ++second) {
            // The first tick comes at 1000 and the last progress was at 200, so the first B stands
            // for 3.8 seconds of standing still and the F for 11.8. The failure is told once.
            const CPreviewWatch::Findings findings = watch.OnTick(1000 + second * 1000U);
            told += findings.failed ? 'F' : findings.buffering == true ? 'B' : '.';
        }
        CHECK(told == "...BB..B..BF.");
    }
    CHECK(watch.OnPlayerProgress(58500, 60000, 13100).buffering == false);
    for (int second = 14; second < 30; ++second) // so near its end it may stand
        CHECK(watch.OnTick(second * 1000U) == CPreviewWatch::Findings());
}

TEST_CASE("The end of a loop seeks once, and only a real loop does")
{
    CPreviewWatch watch(5000, 15000, 0);
    CHECK_FALSE(watch.OnPlayerProgress(14999, 60000, 0).seek);
    CHECK(watch.OnPlayerProgress(15000, 60000, 0).seek == 5000);
    // The seek is still under way here. Only a position before the end, such as 5000, makes the
    // next arrival at the end count again.
    CHECK_FALSE(watch.OnPlayerProgress(15200, 60000, 0).seek);
    CHECK_FALSE(watch.OnPlayerProgress(5000, 60000, 0).seek);
    CHECK(watch.OnPlayerProgress(15100, 60000, 0).seek == 5000);
    for (const auto& [start, end] : {std::pair{-1, 15000}, {5000, -1}, {5000, 5000}})
        CHECK_FALSE(CPreviewWatch(start, end, 0).OnPlayerProgress(20000, 60000, 0).seek);
}
