/*
 * Checks the comments that fly over the film, first the tracks alone, which are given times and
 * asked what is in flight, then the box that shows them on a page. The tracks measure text by a
 * fixed rule and get their time from the test, so their cases need no font and no clock.
 */
#include <doctest/doctest.h>

#include <algorithm>
#include <set>

#include "ZQClient/ui/player/DanmuBox.h"
#include "tests/cards/CardPage.h"

namespace {

// Lengths run from 1 to 40 letters in a fixed pattern: second 2 and i 3 give 1 + 53 % 40 = 14
// times the letter d.
channel::DanmuMap Crowd(int seconds, int in_second)
{
    channel::DanmuMap comments;
    for (int second = 0; second < seconds; ++second)
        for (int i = 0; i < in_second; ++i)
            comments[second].push_back(
                {.d = std::string(1 + (second * 7 + i * 13) % 40, static_cast<char>('a' + i % 26))});
    return comments;
}

// Each character is ten wide, in a room 1000 wide with five lanes.
CDanmuTracks MakeTracks()
{
    CDanmuTracks tracks([](const std::wstring& text) {
        return CDanmuTracks::Picture{{}, static_cast<int>(text.size()) * 10};
    });
    tracks.SetRoom(1000, 5);
    return tracks;
}

} // namespace

TEST_CASE("However many comments there are, none lies over another")
{
    CDanmuTracks tracks = MakeTracks();
    tracks.Add(Crowd(60, 200));
    std::set<int> lanes;
    int overlaps = 0;
    // Uneven steps of 16 to 256 ms: 0, 16, 112 and so on.
    for (int time = 0; time < 70000; time += time % 7 * 40 + 16) {
        tracks.MoveTo(time);
        for (const auto& one : tracks.GetFlights()) {
            lanes.insert(one.lane);
            // Counts a later comment whose front has passed the tail of an earlier one in its
            // lane.
            for (const auto& behind : tracks.GetFlights())
                overlaps += &behind != &one && behind.lane == one.lane && behind.start_ms >= one.start_ms &&
                            tracks.GetDistance(behind) > tracks.GetDistance(one) - one.picture.width;
        }
    }
    CHECK(overlaps == 0);
    CHECK(lanes == std::set{0, 1, 2, 3, 4});
    CHECK(tracks.GetFlights().empty());
}

TEST_CASE("A comment comes at its second, once, and again after a seek back")
{
    CDanmuTracks tracks = MakeTracks();
    // The blank comment is never shown, and the huge second would not fit an int once turned into
    // milliseconds.
    const channel::DanmuMap file{{10, {{.d = "one"}, {.d = " \n"}}}, {2'000'000'000, {{.d = "never"}}}};
    tracks.Add(file);
    tracks.Add({{10, {{.d = "one"}, {.d = std::string(100'000, 'x')}}}}); // the live list
    // "one" is in both lists but flies once; the long comment follows within the same second.
    const std::pair<int, std::size_t> steps[] = {{9999, 0}, {10000, 1}, {10999, 2}, {30000, 0}};
    for (const auto& [time, count] : steps) {
        tracks.MoveTo(time);
        CHECK(tracks.GetFlights().size() == count);
    }
    tracks.JumpTo(12000);
    REQUIRE(tracks.GetFlights().size() == 2);
    // After a jump the comment is already under way, as if it had started at its own time.
    CHECK(tracks.GetDistance(tracks.GetFlights()[0]) > 300);
    CHECK(tracks.GetFlights()[1].picture.width < 1000);
}

TEST_CASE("Comments keep to the upper half, follow the speed, and wait for a film that stands")
{
    CardPage::Run([](CardPage& page) {
        auto* box = new CDanmuBox;
        page.list->Add(box);
        box->SetFixedHeight(800);
        page.Layout();
        box->Add(Crowd(60, 10));
        box->SetPosition(30000);
        REQUIRE(box->GetPlaces().size() > 20);
        for (const ui::UiRect& place : box->GetPlaces())
            CHECK((place.top >= 48 && place.bottom <= 400));

        // With no word from the engine they fly a second of play, and no further.
        for (const float rate : {1.0F, 2.0F}) {
            box->SetPlaying(false);
            box->Clear();
            box->SetPosition(50000);
            box->Add({{10, {{.d = "alone"}}}});
            box->SetPosition(10000);
            const auto flown = [&] { return box->GetPos().right - box->GetPlaces().at(0).left; };
            box->SetRate(rate);
            desktop::RunFor(100);
            CHECK(flown() == 0);
            box->SetPlaying(true);
            // 187 at rate 1 and 375 at rate 2.
            const int expected = static_cast<int>(187.5F * rate);
            CHECK(desktop::WaitUntil([&] { return flown() >= expected; }));
            desktop::RunFor(100);
            CHECK(flown() == expected);
        }
    });
}
