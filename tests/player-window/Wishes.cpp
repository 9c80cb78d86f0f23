/*
 * Drives the real player through pauses, seeks, changes of quality and moves between episodes
 * while the service is slow, cuts its answers or gives bad ones, and checks that the viewer's last
 * wish wins. Many of the cases are about the place in the watch history: who may write it, when a
 * newer one from elsewhere is followed, and what must not count as watched. The "weather" sent to
 * the service shapes its coming answers and has to be set before the action that asks for them.
 * Player, history and sign-in are shared by all cases, so many of them clear the history first and
 * sign out at the end.
 */
#include <boost/json.hpp>
#include <doctest/doctest.h>

#include <chrono>

#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/local/HistorySync.h"
#include "ZQClient/data/local/LocalData.h"
#include "tests/player-window/Theatre.h"
#include "utility/String.h"
#include "utility/Time.h"

namespace {

constexpr const char* kSeries = "1001";
// The object is left open after a comma: whoever uses it adds the effects and the closing brace.
constexpr const char* kAddress = R"({"path": "/media/pc/getPlayInfo", )";

// An engine that takes long tells of the moment just before its place, and of a place whole seconds are kept.
bool HasReached(CPlayerInterface& player, int ms)
{
    // For 50'000 anything from 49'001 on will do.
    return player.GetTime() > ms - 1000;
}

// A film of a second takes noticeably less.
bool RunsFast(CPlayerInterface& player)
{
    using Clock = std::chrono::steady_clock;
    Clock::time_point start;
    // No measurement has begun yet. The first call therefore only notes the time and the place,
    // and answers no.
    int from = -1;
    return Theatre::WaitUntil([&] {
        if (from >= 0 && Clock::now() - start < std::chrono::seconds(2))
            return false;
        // At a speed of 1.5 two seconds move the film by about 3000 ms, at normal speed by about
        // 2000, and 2500 lies between them. When a stretch falls short, a new one begins, so one
        // hitch does not spoil the result.
        const bool is_fast = from >= 0 && player.GetTime() - from > 2500;
        start = Clock::now();
        from = player.GetTime();
        return is_fast;
    });
}

} // namespace

TEST_CASE("What the viewer wishes holds, whatever the film is doing just then")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        const auto spoil_address = [&](const std::string& effects) {
            service.Control("POST", "weather", kAddress + effects + "}");
        };
        const auto begin = [&] {
            player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, "QUIBO_LD");
            // Returns when the details of the series are there, which may be well before the film
            // plays. The situation in which it loads depends on that.
            REQUIRE(Theatre::WaitUntil([&] { return !player.GetDramaDetail().episodeVo.empty(); }));
        };
        const auto play = [&] {
            begin();
            REQUIRE(Theatre::Plays(player));
        };
        const auto stand = [&] {
            // What an earlier situation has left over would otherwise reach this play as well.
            service.Control("DELETE", "weather");
            service.Control("POST", "weather", R"({"path": "/films/*", "rate": 90000})"); // it has little in advance
            play();
            service.Control("DELETE", "weather");
            service.Control("POST", "weather", R"({"path": "/films/*", "delay": 5000, "times": 2})");
            // The film came slowly, so nothing is at hand for a place this far on, and the next
            // two requests are held back for five seconds. After 2.5 seconds the player is still
            // without data.
            player.SeekTo(200'000);
            desktop::RunFor(2500);
        };
        const std::pair<const char*, std::function<void()>> situations[] = {
            {"it loads",
             [&] {
                 // The address takes 1.5 seconds, so the wishes arrive while the player does not
                 // yet know what to open.
                 spoil_address(R"("delay": 1500, "times": 1)");
                 begin();
             }},
            {"it plays", play},
            {"it stands paused",
             [&] {
                 play();
                 player.Pause(PLAY_STATE_PAUSED);
                 REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
             }},
            {"it recovers",
             [&] {
                 stand();
                 // Two spoiled addresses keep the recovery from succeeding at once, so that the
                 // wishes fall into it.
                 spoil_address(R"("code": "B0001", "times": 2)");
                 player.TryPlayAfterFault(0);
             }},
            {"its stream changes",
             [&] {
                 stand();
                 spoil_address(R"("delay": 500, "times": 1)");
                 player.ChangeResolution("QUIBO_HD", 0, 1);
                 // Waits until the change is under way. Without this the wishes could come before
                 // it, which would be another situation.
                 REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED_FOR_DEFINITION));
             }},
        };
        for (const auto& [name, bring_about] : situations) {
            CAPTURE(name);
            bring_about();
            // The same wishes are made in each situation, without waiting between them: pause,
            // place, speed and quality. Each has to survive those that follow, and whatever the
            // player was busy with.
            player.Pause(PLAY_STATE_PAUSED);
            player.SeekTo(100'000);
            player.SetSpeed(1.5F, 1);
            CHECK(player.ChangeResolution("QUIBO_SD", 0, 1));
            CHECK(player.IsPauseWished());
            // The player tells the wished place at once and exactly, before the engine has got
            // there.
            CHECK(player.GetTime() == 100'000);
            // Both are awaited together, since the pause may be reached before the new quality is
            // there, or the other way round.
            CHECK(Theatre::WaitUntil([&] {
                return player.GetPlayState() == PLAY_STATE_PAUSED && player.GetCurrentDefinition() == "QUIBO_SD";
            }));
            // Now the place is the engine's own, which may differ a little from the wished one.
            CHECK(std::abs(player.GetTime() - 100'000) < 2000);

            CHECK(player.Start());
            REQUIRE(Theatre::Plays(player));
            // The speed was set before the pause and has to hold after it.
            CHECK(RunsFast(player));
            CHECK(player.GetTime() > 100'000);
        }

        // The next one is watched in the same way.
        const std::string third = player.GetDramaDetail().episodeVo[2].id;
        player.PlayEpisode(kSeries, 1, third, {}, {}, 0, -1, {});
        REQUIRE(Theatre::Plays(player));
        // No quality was given to PlayEpisode, so this one and the speed are carried over from the
        // last situation above.
        CHECK(player.GetCurrentDefinition() == "QUIBO_SD");
        CHECK(player.GetRate() == 1.5F);

        for (const auto& [name, bring_about] : situations) {
            CAPTURE(name);
            bring_about();
            // The third episode is asked for while the first is in each of these conditions. An
            // answer that comes late for the first must not bring it back.
            player.PlayEpisode(kSeries, 1, third, {}, {}, 0, -1, {});
            REQUIRE(Theatre::Plays(player));
            CHECK(player.GetPlayInfo().record.episodeId == third);
        }
        player.ClosePlayer();
    });
}

// The engine waits for data at a new place when it is told to go on and then at once to pause. The
// later pause has to win, even when the data comes seconds afterwards.
TEST_CASE("A pause holds though the engine is still about to go on from the one before")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, {});
        REQUIRE(Theatre::Plays(player));
        player.Pause(PLAY_STATE_PAUSED);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        // Three requests of two seconds each take six seconds when they follow one another, which
        // is as long as the test waits after the last pause.
        service.Control("POST", "weather", R"({"path": "/films/*", "delay": 2000, "times": 3})");
        player.SeekTo(200'000);
        desktop::RunFor(100);
        player.Start();
        desktop::RunFor(100);
        player.Pause(PLAY_STATE_PAUSED);
        desktop::RunFor(6000);
        const int time = player.GetTime();
        desktop::RunFor(1500);
        // A film that had gone on would have moved by about 1500 ms meanwhile.
        CHECK(std::abs(player.GetTime() - time) < 500); // the place itself may only have come now
        player.ClosePlayer();
        service.Control("DELETE", "weather");
    });
}

TEST_CASE("A film that is shorter than the service says ends all the same, and stays watched to its end")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        service.Control("POST", "wishes", R"({"plain": true})");
        // Episode 1 has a successor and must lead on to it, while episode 12 is the last and must
        // stop there. The false length is served once for each, so the second episode is not
        // touched by it.
        for (const int episode : {1, 12}) {
            service.Control("POST", "weather",
                            kAddress +
                                std::string(R"("times": 1, "data": {"totalDuration": 260, "mediaUrl": "https://)") +
                                service.Host() + R"(/films/lantern-tide/1.QUIBO_LD.mkv"}})");
            player.PlayEpisodeOfDrama(kSeries, 1, episode, {}, {}, 0, 1, {});
            REQUIRE(Theatre::Plays(player));
            // The service tells seconds, the record holds milliseconds.
            CHECK(player.GetPlayInfo().record.durationMs == 260'000);
            player.SeekTo(236'000);
            CHECK(Theatre::WaitUntil([&] {
                const int state = player.GetPlayState();
                return episode == 12 ? state == PLAY_STATE_NO_NEXT_EPISODE
                                     : state == PLAY_STATE_PLAYING && player.GetPlayInfo().record.episodeIndex == 1;
            }));
        }
        player.ClosePlayer();
        const auto* watched = CLocalData::GetInstance().GetWatchHistory().FindEpisode("1001012");
        REQUIRE(watched);
        // The history holds the length that the service told, not the place where the film really
        // ran out. With less, the episode would look unfinished.
        CHECK(watched->progress == 260);
    });
}

// While the film is paused, the history is changed from outside: once by a newer place, once by
// deleting everything. Closing the player then must not write the old place over it.
TEST_CASE("A film that stands still gets no newer in the history")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        WatchHistory& history = CLocalData::GetInstance().GetWatchHistory();
        const auto pause_a_while = [&] {
            player.PlayEpisodeOfDrama(kSeries, 1, 4, {}, {}, 0, 1, {});
            REQUIRE(Theatre::WaitUntil([&] { return player.GetTime() > 2000; }));
            player.Pause(PLAY_STATE_PAUSED);
            REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
            desktop::RunFor(1000); // the engine says where it has come to
            // The place is read through this pointer right afterwards, so the test cannot go on
            // without it.
            REQUIRE(history.Find(kSeries));
        };
        pause_a_while();
        channel::HistoryAlbumStruct by_phone = *history.Find(kSeries);
        by_phone.progress = 120;
        // The timestamp makes this place newer than the player's own. The progress of 120 seconds
        // is far from where the player stands, so it is plain which of the two was kept.
        by_phone.timestamp += 1000;
        history.Put(by_phone);
        player.ClosePlayer();
        CHECK(history.Find(kSeries)->progress == 120);

        pause_a_while();
        // The viewer has cleared the history during the pause. Closing must not bring the series
        // back.
        history.Delete([](const auto&) { return true; });
        player.ClosePlayer();
        CHECK_FALSE(history.Find(kSeries));
    });
}

TEST_CASE("A film that is paused while it loads is in the history as soon as it shows")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        WatchHistory& history = CLocalData::GetInstance().GetWatchHistory();
        history.Delete([](const auto&) { return true; });
        player.PlayEpisodeOfDrama(kSeries, 1, 4, {}, {}, 30'000, 1, {});
        // The pause comes right after the play, when there is no picture yet. The film still has
        // to load, show its place and stand there.
        REQUIRE(player.Pause(PLAY_STATE_PAUSED));
        CHECK(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        // Looked up before the player is closed, because closing notes the place too and would
        // hide that it was missing until then.
        const auto* place = history.Find(kSeries);
        REQUIRE(place);
        // It was begun at 30'000 ms, and the history counts in seconds.
        CHECK(place->progress == 30);
        player.ClosePlayer();
    });
}

// A pause is made long by adding to the machine's sleep, not by waiting. On going on, the player
// asks the service for the viewer's place and has to follow it into episode 3, even though the
// first answers are cut and the next ones slow.
TEST_CASE("Who has watched on elsewhere during a long pause goes on there")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        FakeViewer& viewer = FakeViewer::Get();
        viewer.SignIn(service);
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, {});
        REQUIRE(Theatre::WaitUntil([&] { return player.GetTime() > 2000; }));
        player.Pause(PLAY_STATE_PAUSED);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        // Taken while episode 1 is still in the player. Called after the player was closed, it
        // must lead to the newer place all the same.
        const std::function<void()> come_back = player.GetWayBack();
        service.Control("POST", "watch", R"({"email": "mira@example.org", "id": 1001, "episode": 3, "progress": 50})");
        Theatre::slept += 50;
        // Spoils the first two answers about the place and delays the next two by a second, so
        // that one failed request must not be enough to give up.
        service.Control("POST", "weather",
                        R"([{"path": "/user/behavior/pc/history/findLimit", "part": 0, "times": 2},
                            {"path": "/user/behavior/pc/history/findLimit", "delay": 1000, "times": 2}])");
        player.SeekBy(1); // a step from the old place
        player.Start();
        CHECK(Theatre::WaitUntil([&] { return player.GetTime() >= 50'000; }));
        CHECK(player.GetPlayState() != PLAY_STATE_INIT); // it does not ask twice
        CHECK(Theatre::Plays(player));
        CHECK(player.GetPlayInfo().record.episodeId == "1001003");
        CHECK(HasReached(player, 50'000));
        player.ClosePlayer();

        // Or while the sign-in was over here.
        come_back();
        CHECK(Theatre::Plays(player));
        CHECK(player.GetPlayInfo().record.episodeId == "1001003");
        player.ClosePlayer();
        // Without this the following tests would begin with a viewer signed in.
        viewer.token.clear();
    });
}

// The stored place is made newer than the player's own by a difference that is no more than clocks
// being apart. If it passed for one from another device, the viewer's step back would be lost.
TEST_CASE("A step back after a long pause counts, though the clock tells its place a little newer than it is")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        WatchHistory& history = CLocalData::GetInstance().GetWatchHistory();
        history.Delete([](const auto&) { return true; });
        CZQClientEnvManager::GetInstance().SetServerTime(utility::time::GetCurrentTimestampInMS());
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 60'000, 1, {});
        REQUIRE(Theatre::WaitUntil([&] { return player.GetTime() > 61'000; }));
        player.Pause(PLAY_STATE_PAUSED);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        channel::HistoryAlbumStruct place = *history.Find(kSeries);
        // Just 2 is added, against the 1000 that stands for a phone in the test above.
        place.timestamp += 2;
        history.Put(place);
        Theatre::slept += 50;
        player.SeekBy(-15);
        player.Start();
        CHECK(Theatre::Plays(player));
        // From a little over 61 seconds the step leads to about 46. Had the stored place been
        // followed, the film would go on beyond 60.
        CHECK(player.GetTime() < 60'000);
        player.ClosePlayer();
        CZQClientEnvManager::GetInstance().SetServerTime(utility::time::GetCurrentTimestampInMS());
    });
}

// Here the player is closed without being started again, so the step back has to reach the history
// from the pause itself.
TEST_CASE("Who goes back with the arrow keys in a long pause, and closes the player, comes back there")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        CZQClientEnvManager::GetInstance().SetServerTime(utility::time::GetCurrentTimestampInMS());
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 60'000, 1, {});
        REQUIRE(Theatre::WaitUntil([&] { return player.GetTime() > 61'000; }));
        player.Pause(PLAY_STATE_PAUSED);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        Theatre::slept += 50;
        player.SeekBy(-30);
        player.ClosePlayer();
        // From about 61 seconds the step leads to 31. Without it the history would still say 61,
        // and 40 leaves room for a machine that pauses a few seconds late.
        CHECK(CLocalData::GetInstance().GetWatchHistory().Find(kSeries)->progress < 40);
        CZQClientEnvManager::GetInstance().SetServerTime(utility::time::GetCurrentTimestampInMS());
    });
}

TEST_CASE("A film waits for a viewer who has to sign in again, and has watched on where they are signed in")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        FakeViewer& viewer = FakeViewer::Get();
        CLocalData::GetInstance().GetWatchHistory().Delete([](const auto&) { return true; });
        viewer.SignIn(service);
        // First the service learns of a newer place and ends the sign-in, then the film is asked
        // to play and is refused. After signing in again, the way back has to lead to the episode
        // watched elsewhere, not to the one that was asked for.
        const auto goes_on_there = [&](const char* episode, const std::function<void()>& play) {
            service.Control("POST", "watch",
                            R"({"email": "mira@example.org", "id": 1001, "progress": 50, "episode": )" +
                                std::string(episode) + "}");
            service.Control("POST", "sign-out", R"({"email": "mira@example.org"})");
            // Read before playing, so that a refusal which comes at once is noticed as well.
            const int refusals = viewer.refusals;
            play();
            REQUIRE(Theatre::WaitUntil([&] { return viewer.refusals > refusals; }));
            desktop::RunFor(1500);
            // Has to be taken before the player is closed, since it belongs to what the player
            // holds now.
            const std::function<void()> come_back = player.GetWayBack();
            player.ClosePlayer();
            viewer.SignIn(service);
            come_back();
            CHECK(Theatre::Plays(player));
            // The last digit is the episode: "2" gives "1001002".
            CHECK(player.GetPlayInfo().record.episodeId == "100100" + std::string(episode));
        };
        // The first round begins a film from the history, the second goes on after a long pause.
        // In the first, episode 1 at 30 seconds is known here, and episode 2 at 50 seconds at the
        // service.
        goes_on_there("2", [&] { player.PlayFromHistory(kSeries, 1, "1001001", {}, {}, 30'000, 1, {}); });
        player.Pause(PLAY_STATE_PAUSED);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        goes_on_there("3", [&] {
            Theatre::slept += 50;
            player.Start();
        });
        player.ClosePlayer();
        viewer.token.clear();
        CZQClientEnvManager::GetInstance().SetServerTime(utility::time::GetCurrentTimestampInMS());
    });
}

// The service holds newer places than this client, and its answers about them come late, cut,
// spoiled or not in time. Each part gives the player an older place or none, and checks the
// episode and the stretch of it in which the film begins. The places add up over the test, so the
// order of the parts matters.
TEST_CASE("A film begins where its viewer has stopped elsewhere, though nobody here knows of it yet")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        FakeViewer& viewer = FakeViewer::Get();
        WatchHistory& history = CLocalData::GetInstance().GetWatchHistory();
        history.Delete([](const auto&) { return true; });
        viewer.SignIn(service);
        history.FollowViewer();
        // Tells only the service. The client's own history learns of it when it asks.
        const auto watch_elsewhere = [&](int episode, int seconds) {
            service.Control("POST", "watch",
                            R"({"email": "mira@example.org", "id": 1001, "episode": )" + std::to_string(episode) +
                                R"(, "progress": )" + std::to_string(seconds) + "}");
        };
        // The stretch has to be wide enough for what plays until the check: 50 and 70 accept from
        // 49'001 to 69'999 ms.
        const auto plays = [&](const char* episode, int from, int to) {
            CHECK(Theatre::Plays(player));
            CHECK(player.GetPlayInfo().record.episodeId == episode);
            CHECK(HasReached(player, from * 1000));
            CHECK(player.GetTime() < to * 1000);
        };
        // Ends where the number belongs, so the user adds the milliseconds and the closing
        // brackets.
        constexpr const char* kPlaces = R"({"path": "/user/behavior/pc/history/findLimit", "times": 1, "delay": )";
        watch_elsewhere(2, 50);
        service.Control("POST", "weather", // after the details of the series, while a page takes longer
                        R"([{"path": "/home/pc/getHome", "times": 1, "delay": 6000}, )" + std::string(kPlaces) +
                            "1000}]");
        // This request is still waiting for its answer when the film begins. It must not hold up
        // the one for the place.
        CDataCenter::GetInstance().RequestHomePage({}, "101", [](const std::string&) {});
        // Neither an episode nor a place is named, so both can only come from the service.
        player.Play(kSeries, 1, {}, {}, 0);
        plays("1001002", 50, 70);
        player.ClosePlayer();

        watch_elsewhere(3, 100);
        // Two answers in a row are of no use, the first cut and the second with an error code. The
        // player must ask again and not settle for the place it was given, which is 50 seconds
        // into episode 2.
        service.Control("POST", "weather",
                        R"([{"path": "/user/behavior/pc/history/findLimit", "part": 0, "times": 1},
                            {"path": "/user/behavior/pc/history/findLimit", "code": "B0001", "times": 1}])");
        player.PlayFromHistory(kSeries, 1, "1001002", {}, {}, 50'000, 1, {});
        plays("1001003", 100, 120);
        player.ClosePlayer();

        // It does not wait for long, and goes nowhere when they come after all.
        watch_elsewhere(4, 150);
        // Nine seconds is more than the player waits, so the film begins at the place it was
        // given.
        service.Control("POST", "weather", kPlaces + std::string("9000}"));
        player.PlayFromHistory(kSeries, 1, "1001003", {}, {}, 100'000, 1, {});
        plays("1001003", 100, 120);
        // Watches until the late answer must have come. It names episode 4, and the running film
        // must not jump there.
        CHECK_FALSE(desktop::WaitUntil([&] { return player.GetPlayInfo().record.episodeId != "1001003"; }, 9000));
        player.ClosePlayer();

        // An episode that is chosen begins where it was left.
        watch_elsewhere(2, 80);
        // The place of -1 leaves the choice to the player: episode 2 goes on at 80 seconds, and
        // episode 1, which was not left anywhere, begins at its start.
        player.PlayEpisodeOfDrama(kSeries, 1, 2, {}, {}, -1, 1, {});
        plays("1001002", 80, 100);
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, -1, 1, {});
        plays("1001001", 0, 20);

        // The next episode goes on there, too, when this one has stood meanwhile.
        player.Pause(PLAY_STATE_PAUSED);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        Theatre::slept += 50;
        watch_elsewhere(2, 200);
        // The answer takes 2.5 seconds, which the player has to wait for before it begins the next
        // episode, or it would miss the 200 seconds.
        service.Control("POST", "weather", kPlaces + std::string("2500}"));
        player.PlayNext();
        plays("1001002", 200, 220);

        // Who skips on quickly loses no click while the place is asked for.
        for (int clicks = 0; clicks < 3; ++clicks)
            player.PlayNext();
        // Three clicks lead from episode 2 to episode 5. If a click were dropped while the player
        // waits for a place, it would stop at an earlier one.
        CHECK(desktop::WaitUntil([&] { return player.GetPlayInfo().record.episodeId == "1001005"; }, 6000));
        player.ClosePlayer();

        // On a slow line the details of another series take as long as its place.
        service.Control("POST", "watch", R"({"email": "mira@example.org", "id": 1040, "episode": 2, "progress": 50})");
        service.Control("POST", "weather",
                        R"([{"path": "/cms/pc/movieDrama/get", "times": 1, "delay": 4500},
                            {"path": "/user/behavior/pc/history/findLimit", "times": 1, "delay": 5000}])");
        // Both answers are slow, yet the film must begin at 50 seconds in episode 2. Unlike the
        // nine seconds above, this delay is not one to give up on.
        player.Play("1040", 1, {}, {}, 0);
        plays("1040002", 50, 70);
        player.ClosePlayer();
        viewer.token.clear();
        // Lets the history notice that the viewer is gone. Clearing the token alone does not tell
        // it.
        history.FollowViewer();
        CZQClientEnvManager::GetInstance().SetServerTime(utility::time::GetCurrentTimestampInMS());
    });
}

TEST_CASE("Who signs in over a film has watched it, but who is further on already only when they stay with it")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        FakeViewer& viewer = FakeViewer::Get();
        WatchHistory& history = CLocalData::GetInstance().GetWatchHistory();
        service.Control("POST", "watch", R"({"email": "mira@example.org", "id": 1001, "episode": 3, "progress": 50})");
        // Someone further on elsewhere keeps episode 3 after a short look at episode 1. Series
        // 1003 has no place at the service, so what was watched here counts at once. In the last
        // case the viewer stays with episode 1, which then replaces the place elsewhere.
        const struct {
            const char* series;
            bool stays;
            int episode;
        } cases[] = {{kSeries, false, 3}, {"1003", false, 1}, {kSeries, true, 1}};
        for (const auto& [series, stays, episode] : cases) {
            CAPTURE(series);
            CAPTURE(stays);
            viewer.token.clear();
            history.FollowViewer();
            player.PlayEpisodeOfDrama(series, 1, 1, {}, {}, 0, 1, {});
            REQUIRE(Theatre::WaitUntil([&] { return player.GetTime() > 2000; }));
            viewer.SignIn(service);
            // The film began without a viewer, and from here on it belongs to the one who has just
            // signed in.
            history.FollowViewer();
            player.Pause(PLAY_STATE_PAUSED); // notes the place, before the service has told of the others
            bool is_told = false;
            history::Sync([&](const std::string&) { is_told = true; });
            // The callback marks the moment when the service has told of the other places. What
            // follows has to be judged against them.
            REQUIRE(Theatre::WaitUntil([&] { return is_told; }));
            // Going on and pausing forty times stands for staying with the film, without the test
            // having to watch it that long. The other cases skip it.
            for (int saves = 0; stays && saves < 40; ++saves) {
                player.Start();
                player.Pause(PLAY_STATE_PAUSED);
            }
            desktop::WaitUntil([] { return false; }, 10); // or it has not moved since it was noted
            // A single step before closing is not yet staying, so in the first case it must not
            // put episode 1 in place of episode 3.
            player.SeekBy(10);
            player.ClosePlayer();
            REQUIRE(history.Find(series));
            CHECK(history.Find(series)->episodeNo == episode);
        }
        viewer.token.clear();
        history.FollowViewer();
    });
}

// The answer about the viewer's places is cut, so the client does not know them after the sync.
// The film that is playing still has to get into the history.
TEST_CASE("What plays over a sign-in becomes the viewer's, though the service has not answered then")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        FakeViewer& viewer = FakeViewer::Get();
        WatchHistory& history = CLocalData::GetInstance().GetWatchHistory();
        viewer.token.clear();
        history.FollowViewer();
        player.PlayEpisodeOfDrama("1005", 1, 1, {}, {}, 0, 1, {});
        REQUIRE(Theatre::WaitUntil([&] { return player.GetTime() > 2000; }));
        // Cuts one answer only, and has to be set before the sign-in, after which the client may
        // ask.
        service.Control("POST", "weather", R"({"path": "/user/behavior/pc/history/findLimit", "part": 0, "times": 1})");
        viewer.SignIn(service);
        history.FollowViewer();
        bool is_told = false;
        history::Sync([&](const std::string&) { is_told = true; });
        REQUIRE(Theatre::WaitUntil([&] { return is_told; }));
        // Makes sure that the failure really happened. With the places known, the check below
        // would prove nothing new.
        CHECK_FALSE(history.IsKnown());
        player.SeekTo(100'000);
        // Seeking to 100 seconds gives a place that cannot have been noted before the sign-in. The
        // entry is looked for anew at each try, since it may not exist yet.
        CHECK(Theatre::WaitUntil([&] { return history.Find("1005") && history.Find("1005")->progress >= 100; }));
        player.ClosePlayer();
        viewer.token.clear();
        history.FollowViewer();
    });
}

// The first part leaves a place at 90 seconds in episode 2 without a picture having been shown.
// The later parts try episodes that never come to play, and each has to leave that place as it
// was.
TEST_CASE("What is closed before its first picture has its place in the history")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        WatchHistory& history = CLocalData::GetInstance().GetWatchHistory();
        history.Delete([](const auto&) { return true; });
        service.Control("POST", "weather", kAddress + std::string(R"("delay": 2000, "times": 1})"));
        player.PlayEpisodeOfDrama(kSeries, 1, 2, {}, {}, 90'000, 1, {});
        // The details are there, but the address takes two seconds, so the player is closed
        // between the two.
        REQUIRE(Theatre::WaitUntil([&] { return !player.GetDramaDetail().episodeVo.empty(); }));
        player.ClosePlayer();
        const auto is_as_before = [&] {
            const auto* watched = history.Find(kSeries);
            // Episode and progress are both compared, as a wrong entry could keep one of them. The
            // progress is in seconds: 90'000 ms become 90.
            return watched && watched->contentEpisodeId == "1001002" && watched->progress == 90;
        };
        CHECK(is_as_before());

        // An episode that the service keeps back is not watched.
        service.Control("DELETE", "weather"); // the first one may have been closed before it asked for its address
        // The answer has no address for the film. The player then asks for a sign-in, and closing
        // it must not count episode 3 as watched.
        service.Control("POST", "weather", kAddress + std::string(R"("times": 1, "data": {"episodeId": "1001003"}})"));
        player.PlayEpisodeOfDrama(kSeries, 1, 3, {}, {}, 0, 1, {});
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_NEXT_NEEDS_LOGIN));
        player.ClosePlayer();
        CHECK(is_as_before());

        // Nor is one that does not load.
        service.Control("POST", "weather", kAddress + std::string(R"("code": "A0404"})"));
        // Without "times" this holds for all further requests, so trying again does not help and
        // the player gives up. It is taken back below.
        player.PlayEpisodeOfDrama(kSeries, 1, 4, {}, {}, 0, 1, {});
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_STALLED_OUT));
        const auto& reason = Theatre::Find<ui::Label>(player.GetHWND(), L"invalid_reason");
        CHECK(reason.GetText().find(L"connection") == std::wstring::npos); // which is not to blame
        player.ClosePlayer();
        CHECK(is_as_before());

        // Nor is one that is closed before it can.
        service.Control("DELETE", "weather");
        service.Control("POST", "weather", kAddress + std::string(R"("delay": 2000, "times": 1})"));
        player.PlayEpisodeOfDrama(kSeries, 1, 4, {}, {}, 0, 1, {});
        // By now the record names episode 4, while its address is still on the way. Closing at
        // this point must not write that episode into the history.
        REQUIRE(Theatre::WaitUntil([&] { return player.GetPlayInfo().record.episodeId == "1001004"; }));
        player.ClosePlayer();
        CHECK(is_as_before());
    });
}

// The episode hit by mistake plays from its start, and the one hit next has to go on where it was
// left, not at its own beginning.
TEST_CASE("Who has hit the wrong episode in the side bar comes back to the place in the right one")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        player.PlayEpisodeOfDrama(kSeries, 1, 3, {}, {}, 60'000, 1, {});
        REQUIRE(Theatre::Plays(player));
        const auto hit = [&](std::size_t episode) {
            auto& list = Theatre::Find<ui::Box>(player.GetSidebarHWND(), L"selector_episode_list");
            // Episodes count from 1 and the items of the list from 0, so episode 7 is item 6.
            dynamic_cast<ui::Button&>(*list.GetItemAt(episode - 1)).Activate();
        };
        hit(7);
        REQUIRE(Theatre::Plays(player));
        CHECK(player.GetTime() < 60'000);
        hit(3);
        // Checked right after the click, without waiting for a picture: the player must tell the
        // old place from the beginning, and 59'001 ms is enough.
        CHECK(HasReached(player, 60'000));
        player.ClosePlayer();
    });
}

TEST_CASE("A series goes on with the next episode when the last one was seen to its end")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        WatchHistory& history = CLocalData::GetInstance().GetWatchHistory();
        const auto plays = [&](const char* episode) {
            return Theatre::Plays(player) && player.GetPlayInfo().record.episodeId == episode;
        };
        // Closes what plays and begins anew from a place in seconds, as a click in the history
        // would do.
        const auto go_on = [&](const char* episode, int seconds) {
            player.ClosePlayer();
            player.PlayFromHistory(kSeries, 1, episode, {}, {}, seconds * 1000, 1, "QUIBO_LD");
        };
        // A thousand seconds is beyond the end of the episode, which therefore counts as seen.
        // Episode 3 follows, and begins near its start and not at the old place.
        go_on("1001002", 1000); // perhaps on another device: here nobody knows of it
        CHECK(plays("1001003"));
        CHECK(player.GetTime() < 60'000);
        // Within the episode the place is kept, and no other episode is chosen.
        go_on("1001002", 200);
        CHECK(plays("1001002"));
        // There is no next episode here, so the last one plays again.
        go_on("1001012", 1000); // the last one
        CHECK(plays("1001012"));
        player.ClosePlayer();

        channel::HistoryAlbumStruct place;
        place.contentId = kSeries;
        place.contentEpisodeId = "7"; // it has another id since it was published anew
        // The series does not have the id "7", so the player can find the episode only by its
        // number, 5, which the history has kept.
        place.episodeNo = 5;
        history.Put(place);
        go_on("7", 50);
        CHECK(plays("1001005"));
        CHECK(HasReached(player, 50'000));
        player.ClosePlayer();

        // A trailer is no place in the series, or in the film.
        for (const auto& [coming, category] : {std::pair("1018", 1), std::pair("1021", 0)}) {
            player.Play(coming, category, {}, {}, 0);
            CHECK(Theatre::Plays(player));
            player.ClosePlayer();
            // Closing the player notes the place of other films, but a trailer must leave no
            // entry.
            CHECK_FALSE(history.Find(coming));
        }
    });
}

// The series has no episodes and each request for the viewer's place is answered with an error
// code. Nothing can begin, and the player must not turn that into an endless row of requests.
TEST_CASE("Where nothing plays yet the service is not asked again and again for the viewer's place")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        FakeViewer& viewer = FakeViewer::Get();
        viewer.SignIn(service);
        service.Control("POST", "wishes", R"({"plain": true})");
        service.Control("POST", "weather", R"([{"path": "/user/behavior/pc/history/findLimit", "code": "B0001"},
            {"path": "/cms/pc/movieDrama/get", "times": 1, "data": {"id": "1018", "category": 1, "tagList": [],
             "drameTypeVo": {}, "updateInfo": {"updateStatus": 1}, "episodeVo": []}}])");
        // The service keeps a list of what it was asked, and its length for this path is the
        // number of requests.
        const auto count = [&] {
            const std::string asked = service.Control("GET", "requests?path=/user/behavior/pc/history/findLimit");
            return boost::json::parse(asked).as_array().size();
        };
        player.Play("1018", 1, {}, {}, 0);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_STOPPED));
        const std::size_t before = count();
        // One more request in three seconds is let pass, as it may have been under way when the
        // count was taken. A second one is too many.
        CHECK_FALSE(desktop::WaitUntil([&] { return count() > before + 1; }, 3000));
        player.ClosePlayer();
        service.Control("DELETE", "weather");
        viewer.token.clear();
    });
}

TEST_CASE("An episode that has come out since the series was loaded is found")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        // The shortened series is served only once. The player therefore holds a list of one
        // episode, and finds the others as soon as it asks for the details again.
        const auto play_only_one = [&] {
            service.Control("POST", "wishes", R"({"plain": true})");
            service.Control("POST", "weather", R"({"path": "/cms/pc/movieDrama/get", "times": 1, "data": {
                "id": "1001", "category": 1, "tagList": [], "drameTypeVo": {}, "episodeVo": [
                    {"id": 1001001, "seriesNo": 1, "totalTime": 240, "definitionList": [], "subtitlingList": []}]}})");
            player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, {});
            REQUIRE(Theatre::Plays(player));
        };
        const auto plays = [&](const char* episode) {
            // The episode is awaited first, because the old one is still playing when this is
            // called and Plays alone would be content with it.
            CHECK(Theatre::WaitUntil([&] { return player.GetPlayInfo().record.episodeId == episode; }));
            CHECK(Theatre::Plays(player));
            player.ClosePlayer();
        };
        play_only_one();
        // Three ways lead to an episode that the loaded list does not have: a place in the history
        // that names it, a place beyond the end of the one before, and playing that one to its
        // end.
        player.PlayFromHistory(kSeries, 1, "1001003", {}, {}, 50'000, 1, {}); // watched on another device
        plays("1001003");
        play_only_one();
        // The place is 1000 seconds into an episode of 240, so it was seen to its end and the
        // second one is due.
        player.PlayFromHistory(kSeries, 1, "1001001", {}, {}, 1'000'000, 1, {});
        plays("1001002");
        play_only_one();
        // About 237.6 of 240 seconds. The rest plays out and the next episode has to be looked
        // for.
        player.SeekToRatio(0.99f);
        plays("1001002");
    });
}

// In an episode of eight seconds even the beginning is close to the end. It must not be taken for
// seen and passed over in favour of the second.
TEST_CASE("A first episode of a few seconds is not skipped")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        service.Control("POST", "wishes", R"({"plain": true})");
        service.Control("POST", "weather", R"({"path": "/cms/pc/movieDrama/get", "times": 1, "data": {
            "id": "1001", "category": 1, "tagList": [], "drameTypeVo": {}, "episodeVo": [
                {"id": 1001001, "seriesNo": 1, "totalTime": 8, "definitionList": [], "subtitlingList": []},
                {"id": 1001002, "seriesNo": 2, "totalTime": 240, "definitionList": [], "subtitlingList": []}]}})");
        player.Play(kSeries, 1, {}, {}, 0);
        REQUIRE(Theatre::Plays(player));
        CHECK(player.GetPlayInfo().record.episodeId == "1001001");
        player.ClosePlayer();
    });
}

// In the first part the player is sent to new places while it still loads, and must not say that
// it plays merely because the engine repeats such a place. In the second, a seek meets a row of
// cut answers and still has to lead on in reasonable time.
TEST_CASE("A seek while a film loads is no picture, and one that the service cuts does not hold the film for long")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        service.Control("POST", "weather", R"({"path": "/films/*", "delay": 3000})");
        player.PlayEpisodeOfDrama(kSeries, 1, 3, {}, {}, 0, 1, "QUIBO_HD");
        int sought = 0;
        CHECK(Theatre::WaitUntil([&] {
            // Each try gives the film 1.2 seconds to begin and seeks 15 seconds further if it has
            // not. After five seeks, at 75'000, it is left to load in peace.
            const auto has_begun = [&] { return player.GetPlayState() != PLAY_STATE_STARTING; };
            // The engine repeats a place only while it asks for it.
            if (sought < 75'000 && !desktop::WaitUntil(has_begun, 1200))
                player.SeekTo(sought += 15'000);
            return player.GetPlayState() == PLAY_STATE_PLAYING;
        }));
        // At the moment when it says that it plays, its time must come from a picture. Equal to
        // the last seek, it would only be the wish told back.
        CHECK(player.GetTime() != sought);
        player.ClosePlayer();

        // The film comes little faster than it plays, and the engine gives up each place that it tries on its way back.
        service.Control("DELETE", "weather");
        // The order counts: the first request gets through slowly, which lets the film begin, the
        // next 31 are cut, and all later ones are slow again.
        service.Control("POST", "weather", R"({"path": "/films/*", "rate": 700000, "times": 1})");
        service.Control("POST", "weather", R"({"path": "/films/*", "part": 0, "times": 31})");
        service.Control("POST", "weather", R"({"path": "/films/*", "rate": 700000})");
        player.PlayEpisodeOfDrama(kSeries, 1, 3, {}, {}, 0, 1, "QUIBO_HD");
        REQUIRE(Theatre::Plays(player));
        player.SeekTo(110'000);
        // A limit of its own, shorter than the 90 seconds of the Theatre, since the point is how
        // long the film is held up.
        CHECK(desktop::WaitUntil([&] { return player.GetTime() > 111'000; }, 25000));
        player.ClosePlayer();
    });
}

// The new quality is asked for shortly before the end, and its address comes when the film is
// already over. The player has to stay at the end then, and also after a seek there or the way
// back.
TEST_CASE("Another quality that comes after the end does not begin the film again")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        service.Control("POST", "wishes", R"({"plain": true})");
        const std::string address = R"("times": 1, "data": {"mediaUrl": "https://)" + service.Host() +
                                    R"(/films/lantern-tide/12.QUIBO_LD.mkv"}})";
        service.Control("POST", "weather", kAddress + address);
        // The first address starts the film at once. This second one answers the change of
        // quality, eight seconds late.
        service.Control("POST", "weather", kAddress + (R"("delay": 8000, )" + address));
        player.PlayEpisodeOfDrama(kSeries, 1, 12, {}, {}, 0, 1, "QUIBO_LD");
        REQUIRE(Theatre::Plays(player));
        const int length = player.GetPlayInfo().record.durationMs;
        player.SeekTo(length - 5000);
        // Leaves at most 2.5 seconds to play, so that the end comes well before the delayed
        // address.
        REQUIRE(Theatre::WaitUntil([&] { return player.GetTime() > length - 2500; }));
        CHECK(player.ChangeResolution("QUIBO_SD", 0, 1));
        CHECK(Theatre::Reaches(player, PLAY_STATE_NO_NEXT_EPISODE));
        // Nine seconds outlast the delay of eight, so the late address has arrived while the state
        // is watched.
        CHECK_FALSE(desktop::WaitUntil([&] { return player.GetPlayState() != PLAY_STATE_NO_NEXT_EPISODE; }, 9000));
        // The seek may ask for an address once more, and it should get one at once.
        service.Control("POST", "weather", kAddress + address);
        player.SeekTo(length); // there it is over at once, too
        CHECK(Theatre::Reaches(player, PLAY_STATE_NO_NEXT_EPISODE));
        const std::function<void()> watch_on = player.GetWayBack();
        player.ClosePlayer();

        // Nor does the viewer's signing in again.
        REQUIRE(watch_on);
        // The film was over when this was taken, so calling it must not open the window again.
        watch_on();
        CHECK_FALSE(platform::IsWindowVisible(player.GetHWND()));
        player.ClosePlayer();
    });
}

// The downloaded file holds only the first part of the episode. Once the player was closed, the
// way back has to play the same episode from the service, with the viewer's quality and not that
// of the download.
TEST_CASE("After a downloaded episode its series plays from the service")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        // The file ends before the place where it was left.
        CLocalData::GetInstance().GetWatchHistory().Delete([](const auto&) { return true; });
        const channel::DownloadTask task = Theatre::AddDownload(service, 900'000);
        player.DoBeforePlayLocalEpisode(utility::string::s2ws(task.localPath), {});
        REQUIRE(Theatre::Plays(player));
        // Taken while the file plays. After closing there is nothing more to get from the player,
        // but the copy held here still works.
        const std::function<void()> watch_on = player.GetWayBack();
        player.ClosePlayer();
        CHECK_FALSE(player.GetWayBack());
        watch_on();
        REQUIRE(Theatre::Plays(player));
        CHECK(player.GetPlayInfo().record.episodeId == "1001002");
        // Pausing notes the place, which gives the history the entry that is examined next.
        player.Pause(PLAY_STATE_PAUSED);
        const auto* watched = CLocalData::GetInstance().GetWatchHistory().FindEpisode("1001002");
        REQUIRE(watched);
        CHECK(watched->definition != task.quality); // from the service it plays as the viewer chose
        // The single episode offers nothing to select from. The bar has to come back below, when
        // the whole series is loaded into the same window.
        CHECK(player.IsSidebarHidden());
        player.Play(kSeries, 1, {}, {}, 0);
        // Waits for the full list, as the film may play before it and the side bar depends on it.
        REQUIRE(Theatre::WaitUntil([&] { return player.GetDramaDetail().episodeVo.size() > 1; }));
        CHECK(Theatre::Plays(player));
        CHECK_FALSE(player.IsSidebarHidden());
        player.ClosePlayer();
    });
}
