// Films in pieces, as most services deliver them.

#include <boost/json.hpp>
#include <doctest/doctest.h>

#include <algorithm>
#include <array>
#include <utility>

#include "tests/player-window/OddFilms.h"
#include "tests/player-window/Theatre.h"

namespace {

constexpr const char* kSeries = "1001";
// The films served below are two colour halves of kTurnsGreenMs each, in milliseconds. Serve is
// given the length in seconds, hence the division by 1000.
constexpr int kLength = 2 * odd_films::kTurnsGreenMs;

// Measures from the time at the call, so a film that only claims to play does not pass. A start at
// 36,000 is accepted from 36,000 + 1001 on.
bool PlaysOn(CPlayerInterface& player)
{
    const int time = player.GetTime();
    return Theatre::WaitUntil([&] { return player.GetTime() > time + 1000; });
}

} // namespace

TEST_CASE("A film in pieces goes on in the middle of one, takes another quality there, ends, and leads on")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        for (const std::string form : {"m3u8?seconds=10", "m3u8?open"}) {
            CAPTURE(form);
            // The raw string stays open and the plain one closes it, so the first round sends
            // {"films": "m3u8?seconds=10"}.
            service.Control("POST", "wishes", R"({"films": ")" + form + "\"}");
            constexpr int place = 36'000;
            player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, place, 1, "QUIBO_LD");
            REQUIRE(PlaysOn(player));
            // With pieces of ten seconds, 36 s lies inside the one from 30 to 40 s. A start moved
            // on to the next piece would, after a second of playing there, be past 41,000 and miss
            // this bound.
            CHECK(player.GetTime() < place + 5000);
            player.Pause(PLAY_STATE_PAUSED);
            CHECK(Theatre::Reaches(player, PLAY_STATE_PAUSED));
            player.Start();

            // In a film's first seconds as well.
            for (const auto& [from, quality] : {std::pair{place, "QUIBO_SD"}, {0, "QUIBO_LD"}}) {
                // The first round goes from QUIBO_LD to QUIBO_SD at 36 s, the second back to
                // QUIBO_LD from the start, so each asks for a quality other than the one that
                // plays.
                player.SeekTo(from);
                REQUIRE(PlaysOn(player));
                CHECK(player.ChangeResolution(quality, 0, 1));
                int time = player.GetTime();
                int most_back = 0;
                CHECK(Theatre::WaitUntil([&] {
                    // The exchange yields the last reading and stores the new one. The difference
                    // is positive only when time runs back: 36,900 followed by 36,400 gives 500,
                    // while an ordinary step forward is negative and leaves the maximum alone.
                    const int before = std::exchange(time, player.GetTime());
                    most_back = std::max(most_back, before - time);
                    return player.GetCurrentDefinition() == quality;
                }));
                CHECK(most_back < 1000);
                CHECK(PlaysOn(player));
            }

            // Near enough to the end that the film runs out by itself. The id of the second
            // episode then tells that the player has moved on.
            player.SeekTo(player.GetPlayInfo().record.durationMs - 3000);
            CHECK(Theatre::WaitUntil([&] { return player.GetPlayInfo().record.episodeId == "1001002"; }));
            CHECK(Theatre::Plays(player));
            player.ClosePlayer();
        }
    });
}

TEST_CASE("In a pause, a film in pieces shows the place that it is sent to, and fetches no more than that")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop& screen, StandIn& service) {
        // Looks at two points at half height, six pixels in from either side. Both must have the
        // colour, so a picture that fills only part of the window does not count.
        const auto shows = [&](int color) {
            const RECT place = platform::GetWindowRect(player.GetAnchorHWND());
            return std::ranges::all_of(std::array{place.left + 6, place.right - 6}, [&](int x) {
                return desktop::IsNear(screen.ColorAt(x, (place.top + place.bottom) / 2), color, 16);
            });
        };
        for (const std::string film : {odd_films::kInPieces, odd_films::kInFragments}) {
            CAPTURE(film);
            odd_films::Serve(service, film, 1, kLength / 1000);
            player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, {});
            REQUIRE(PlaysOn(player));
            // The first colour has to be seen before the pause, or the second one would not prove
            // that the picture has changed.
            CHECK(Theatre::WaitUntil([&] { return shows(0x0000FE); }));
            player.Pause(PLAY_STATE_PAUSED);
            REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
            // Forgets what playing has fetched, so that the count below covers the seek and the
            // pause after it.
            service.Control("DELETE", "requests");
            constexpr int place = odd_films::kTurnsGreenMs + 10'000;
            player.SeekTo(place);
            CHECK(Theatre::WaitUntil([&] { return shows(0x00FF01); }));
            // The picture and the time must hold still for two more seconds, and fetching ahead in
            // that while would add to the count.
            desktop::RunFor(2000);
            CHECK(shows(0x00FF01));
            CHECK(player.GetTime() == place);
            const boost::json::value asked = boost::json::parse(service.Control("GET", "requests?path=/files/*"));
            CHECK(asked.as_array().size() < 12);
            player.Start();
            CHECK(PlaysOn(player));
            player.ClosePlayer();
        }
    });
}

TEST_CASE("Quick steps add up in a film in pieces, though each takes a while")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        for (const std::string film : {odd_films::kInPieces, odd_films::kInFragments}) {
            CAPTURE(film);
            odd_films::Serve(service, film, 1, kLength / 1000);
            // Two requests in a row now take at least 240 ms, so a seek that needs them is still
            // under way when the next step comes after 150 ms.
            service.Control("POST", "weather", R"({"path": "/files/*", "delay": 120})");
            constexpr int place = kLength - 20'000;
            player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, place, 1, {});
            REQUIRE(PlaysOn(player));
            for (int step = 0; step < 3; ++step) {
                player.SeekBy(-20);
                desktop::RunFor(150);
            }
            desktop::RunFor(2000); // until then the client believes itself, not the engine
            CHECK(PlaysOn(player));
            // Three steps take away 60 s and the playing in between gives a few back. Two steps
            // alone would stay above this bound, so all three must have counted.
            CHECK(player.GetTime() < place - 40'000);
            player.ClosePlayer();
            service.Control("DELETE", "weather");
        }
    });
}

TEST_CASE("Another quality that begins late shows soon after that")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        constexpr int late = 10'000;
        service.Control("POST", "wishes", R"({"films": "m3u8?seconds=6"})");
        // Made beforehand, so that only the first answer takes long.
        for (const std::string quality : {"QUIBO_LD", "QUIBO_SD"})
            service.Ask("GET", "/films/lantern-tide/1." + quality + ".mkv", {}, {{"Range", "bytes=0-9000000"}});
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, "QUIBO_LD");
        REQUIRE(PlaysOn(player));
        // On a busy machine the second round may be late, too.
        int shortest = 90'000;
        // Ends with the first change that shows within 20,000 ms of film, or after three. The
        // 90,000 only lets the first round in.
        for (int change = 0; change < 3 && shortest > late * 2; ++change) {
            const std::string other = player.GetCurrentDefinition() == "QUIBO_LD" ? "QUIBO_SD" : "QUIBO_LD";
            // Holds back the playlist of the quality about to be chosen, once, by ten seconds. It
            // must be in place before the change is asked for.
            service.Control("POST", "weather",
                            R"({"path": "/films/lantern-tide/1.)" + other + R"(.m3u8", "times": 1, "delay": )" +
                                std::to_string(late) + "}");
            const int begin = player.GetTime();
            CHECK(player.ChangeResolution(other, 0, 1));
            REQUIRE(Theatre::WaitUntil([&] { return player.GetCurrentDefinition() == other; }));
            // Counted in the film's time, not by the clock: asked for at 12,000 and shown at
            // 25,000 makes 13,000.
            shortest = std::min(shortest, player.GetTime() - begin);
            REQUIRE(PlaysOn(player));
        }
        CHECK(shortest <= late * 2);
        player.ClosePlayer();
    });
}
