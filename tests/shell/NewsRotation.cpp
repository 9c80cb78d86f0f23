/*
 * Checks which news item is chosen next when items differ in how often a day they may appear and
 * whether they need a sign-in. Show selects an item and counts it before the next occasion, which
 * moves the rounds and daily limits on. The results are multisets, so the order within a round is
 * left open.
 */
#include "ZQClient/frame/notices/NewsRotation.h"

#include <doctest/doctest.h>

namespace {

using Ids = std::multiset<std::uint64_t>;

constexpr env::news::NewsDate kMonday{126, 4, 4};
constexpr env::news::NewsDate kTuesday{126, 4, 5};

CNewsRotation::Item Item(std::uint64_t id, int times_a_day, bool needs_login = false)
{
    return {.id = id, .needLogin = needs_login, .displayFrequency = times_a_day};
}

// What is shown on so many occasions.
Ids Show(CNewsRotation& rotation, int occasions, bool is_signed_in = true)
{
    Ids shown;
    while (occasions-- > 0) {
        // An occasion without an item is used up as well, so fewer ids than occasions can come
        // back.
        if (const auto item = rotation.SelectNews(is_signed_in)) {
            shown.insert(item->id);
            rotation.CountShown(item->id);
        }
    }
    return shown;
}

} // namespace

TEST_CASE("Every item has its turn before one comes again, as often as its day allows")
{
    CNewsRotation rotation({});
    const std::vector items{Item(1, 3), Item(2, 1), Item(3, 2), Item(4, 0)};
    rotation.Replace(items, kMonday);
    CHECK(Show(rotation, 3) == Ids{1, 2, 3});
    // The same list on the same day keeps its counts. Item 2 has had its one turn, so 1 and 3
    // follow, and then only the third showing of 1 is left. Tuesday starts afresh with 3 + 1 + 2 +
    // 0 = 6.
    rotation.Replace(items, kMonday);
    CHECK(Show(rotation, 2) == Ids{1, 3});
    CHECK(Show(rotation, 5) == Ids{1});
    rotation.Replace(items, kTuesday);
    CHECK(Show(rotation, 20).size() == 6);
}

TEST_CASE("Signed out, the round of those who need a sign-in is left alone")
{
    CNewsRotation rotation({});
    rotation.Replace({Item(1, 9), Item(2, 9, true), Item(3, 9, true)}, kMonday);
    // Item 2 has had its turn in this round. Signed out, item 1 comes three times, and that does
    // not end the round for item 3, which is therefore next after the sign-in.
    rotation.CountShown(2);
    CHECK(Show(rotation, 3, false) == Ids{1, 1, 1});
    CHECK_FALSE(rotation.FindToShow(3, false));
    CHECK(Show(rotation, 1) == Ids{3});
}

TEST_CASE("Items are known by their whole id, wherever they stand in a new list")
{
    // Its lower 32 bits equal 1, so an id cut to 32 bits would be taken for item 1, which has
    // already used up its day.
    constexpr std::uint64_t kHigh = (std::uint64_t{1} << 32) + 1;
    CNewsRotation rotation({});
    rotation.Replace({Item(1, 1), Item(2, 1)}, kMonday);
    rotation.CountShown(1);
    rotation.Replace({Item(kHigh, 1), Item(5, 1), Item(1, 1)}, kMonday);
    // Counting an id that is no longer in the list must change nothing for the others.
    rotation.CountShown(2); // it was on the screen meanwhile
    CHECK(Show(rotation, 5) == Ids{5, kHigh});
}
