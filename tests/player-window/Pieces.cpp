// Films in pieces, as most services deliver them.

#include <doctest/doctest.h>

#include <algorithm>
#include <utility>

#include "tests/player-window/Theatre.h"

namespace {

constexpr const char* kSeries = "1001";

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
            service.Control("POST", "wishes", R"({"films": ")" + form + "\"}");
            constexpr int place = 36'000;
            player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, place, 1, "QUIBO_LD");
            REQUIRE(PlaysOn(player));
            CHECK(player.GetTime() < place + 5000);
            player.Pause(PLAY_STATE_PAUSED);
            CHECK(Theatre::Reaches(player, PLAY_STATE_PAUSED));
            player.Start();

            // In a film's first seconds as well.
            for (const auto& [from, quality] : {std::pair{place, "QUIBO_SD"}, {0, "QUIBO_LD"}}) {
                player.SeekTo(from);
                REQUIRE(PlaysOn(player));
                CHECK(player.ChangeResolution(quality, 0, 1));
                int time = player.GetTime();
                int most_back = 0;
                CHECK(Theatre::WaitUntil([&] {
                    const int before = std::exchange(time, player.GetTime());
                    most_back = std::max(most_back, before - time);
                    return player.GetCurrentDefinition() == quality;
                }));
                CHECK(most_back < 1000);
                CHECK(PlaysOn(player));
            }

            player.SeekTo(player.GetPlayInfo().record.durationMs - 3000);
            CHECK(Theatre::WaitUntil([&] { return player.GetPlayInfo().record.episodeId == "1001002"; }));
            CHECK(Theatre::Plays(player));
            player.ClosePlayer();
        }
    });
}
