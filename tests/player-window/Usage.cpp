/*
 * Plays three episodes in a row, each left in a different way, and then reads from a log sink
 * which usage events the client sent. The sink's address has to be set before the player window is
 * first opened, and the player has to be closed before the reports are counted, since the last
 * play is reported only then.
 */
#include <doctest/doctest.h>

#include <algorithm>

#include "ZQClient/pingback/PostLog.h"
#include "tests/pingback/LogSink.h"
#include "tests/player-window/Theatre.h"

TEST_CASE("every play that began is reported once, with what went wrong and what was clicked")
{
    static auto& sink = *new LogSink;
    // Run opens the window once, and the address is written to the client's configuration at that
    // moment. Later it would have no effect.
    Theatre::usage_address = sink.Address();
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        const auto values = [](const char* event, const char* key) {
            std::vector<std::string> found;
            for (const boost::json::object& log : sink.WaitForLogs(0))
                if (log.at("UM_Key_EventName") == event && log.contains(key))
                    found.emplace_back(log.at(key).as_string());
            // Sorted, so that the comparisons below do not depend on the order in which the events
            // came in.
            std::ranges::sort(found);
            return found;
        };
        const auto plays_episode = [&](int index) {
            // The index counts from 0. It is awaited first, because the state may still be that of
            // the episode before.
            return Theatre::WaitUntil([&] { return player.GetPlayInfo().record.episodeIndex == index; }) &&
                   Theatre::Plays(player);
        };
        // The first is left for the second, that ends, and the third stands for a while and is closed.
        service.Control("POST", "weather", R"({"path": "/films/lantern-tide/3.*", "rate": 90000})");
        player.PlayEpisodeOfDrama("1001", 1, 1, {}, {}, 0, 1, {});
        REQUIRE(plays_episode(0));
        Theatre::Find(player.GetCoverHWND(), L"ctrl_bar").SetVisible(true);
        Theatre::Find(player.GetCoverHWND(), L"skip_ctrl").Activate();
        REQUIRE(plays_episode(1));
        // Two seconds before its end, so that the second episode runs out by itself and the third
        // follows.
        player.SeekTo(player.GetPlayInfo().record.durationMs - 2000);
        REQUIRE(plays_episode(2));
        service.Freeze();
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_REPLAY_AFTER_LAG));
        service.Thaw();
        REQUIRE(Theatre::Plays(player));
        player.EnterFullScreen();
        player.ClosePlayer();

        CHECK(Theatre::WaitUntil([&] { return values("UM_Event_VideoPlay", "UM_Key_Rate").size() >= 3; }));
        pingback::shutdown_log_post();
        CHECK(values("UM_Event_VideoPlay", "UM_Key_VideoID") ==
              std::vector<std::string>{"1001001", "1001002", "1001003"});
        // Only the second of the three plays reached its end, so just one rate may be full.
        CHECK(std::ranges::count(values("UM_Event_VideoPlay", "UM_Key_Rate"), "100%") == 1);
        CHECK(std::ranges::count(values("UM_Event_VideoPlay", "UM_Key_FullScreen"), "是") == 1);
        CHECK(std::ranges::count(values("UM_Event_Errors", "UM_Key_Stage"), "播放中") > 0);
        CHECK(!values("UM_Event_VideoPlayProcess", "UM_Key_StuckTime").empty());
        CHECK(values("UM_Event_RealplayerClick", "UM_Key_ButtonName") == std::vector<std::string>{"下一集"});
    });
}
