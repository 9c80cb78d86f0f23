#include <doctest/doctest.h>

#include "tests/player-window/OddFilms.h"
#include "tests/player-window/Theatre.h"
#include "tests/support/DiskSleep.h"
#include "utility/String.h"

using namespace std::chrono_literals;

TEST_CASE("A film on a disk that has to wake first is waited for")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        const std::wstring film = utility::string::s2ws(odd_films::Make(service, odd_films::kNoIndex));
        const ui::Control& ring = Theatre::Find(player.GetCoverHWND(), L"loading_box");
        const std::pair<std::string, std::function<void()>> moments[] = {
            {"at its start", [&] { player.DoBeforePlayLocalEpisode(film, {}); }},
            {"after a seek", [&] { player.SeekTo(200'000); }},
            {"after a pause",
             [&] {
                 player.Pause(PLAY_STATE_PAUSED);
                 REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
                 player.Start();
             }},
        };
        for (const auto& [moment, watch] : moments) {
            CAPTURE(moment);
            disk_wakes_at = std::chrono::steady_clock::now() + 11s;
            watch();
            CHECK(Theatre::WaitUntil([&] { return ring.IsVisible(); }));
            CHECK(Theatre::WaitUntil([&] { return !ring.IsVisible(); }));
            REQUIRE(player.GetPlayState() == PLAY_STATE_PLAYING);
            const int time = player.GetTime();
            CHECK(Theatre::WaitUntil([&] { return player.GetTime() > time + 1000; }));
        }
        player.ClosePlayer();
    });
}

TEST_CASE("Who has jumped far ahead in a film without an index can go back")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        odd_films::Serve(service, odd_films::kNoIndex, 1, 600);
        service.Control("POST", "weather", R"({"path": "/files/*", "rate": 25000})");
        player.PlayEpisodeOfDrama("1001", 1, 1, {}, {}, 0, 1, {});
        for (const auto& [regret_after, back_to] : {std::pair{1000, 0}, {6000, 10'000}}) {
            CAPTURE(regret_after);
            REQUIRE(Theatre::WaitUntil([&] { return player.GetTime() > 4000; }));
            player.SeekTo(500'000);
            REQUIRE(Theatre::Reaches(player, PLAY_STATE_STARTING)); // the engine is given another try
            desktop::RunFor(regret_after);
            player.SeekTo(back_to);
            CHECK(desktop::WaitUntil([&] { return player.GetTime() > back_to + 1000; }, 15000));
        }
        player.ClosePlayer();
        service.Control("DELETE", "weather");
    });
}
