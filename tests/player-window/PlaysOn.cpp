// What plays goes on until something better is there.

#include <doctest/doctest.h>

#include <chrono>
#include <cstdlib>
#include <unistd.h>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/data/env/EnvManager.h"
#include "tests/player-window/Theatre.h"
#include "utility/String.h"
#include "utility/Time.h"

namespace {

constexpr const char* kSeries = "1001";

// As on a machine that sleeps, nothing of this process runs for a while.
void StandStill(int seconds)
{
    const std::string process = std::to_string(getpid());
    // A stopped process cannot wake itself, so a shell outside it sends both signals. The bracket
    // is closed where the command is run, together with the & that puts it in the background.
    const std::string stop =
        "(kill -STOP " + process + "; sleep " + std::to_string(seconds) + "; kill -CONT " + process;
    const auto begin = std::chrono::steady_clock::now();
    // Because of the &, this returns at once, and a zero says only that the shell could start the
    // group. The stop itself may come a moment later.
    REQUIRE(std::system((stop + ") &").c_str()) == 0);
    // The steady clock runs on while the process is stopped. With ten seconds asked for, the wait
    // ends soon after the process is woken, and it also keeps the test here until a signal that is
    // slow to come has done its work.
    REQUIRE(
        desktop::WaitUntil([&] { return std::chrono::steady_clock::now() - begin > std::chrono::seconds(seconds); }));
}

// The film has little in advance when its service freezes, and stands soon. True once it has done so for a while.
bool StandsWithService(CPlayerInterface& player, const StandIn& service)
{
    using Clock = std::chrono::steady_clock;
    service.Freeze();
    // No place in a film is -1, so the first look finds a change and sets the moment below, which
    // until then holds only the clock's zero.
    int time = -1;
    Clock::time_point since;
    return Theatre::WaitUntil([&] {
        // Each change of the time starts the count anew. A film that plays for four more seconds
        // and then stands is reported about eleven seconds after the freeze.
        if (std::exchange(time, player.GetTime()) != time)
            since = Clock::now();
        return Clock::now() - since > std::chrono::seconds(7);
    });
}

// The playing state alone is not enough, since a film can keep it while its picture stands. The
// time has to gain more than a second: from 15,000, a reading of 16,001 is the first to pass.
bool PlaysOn(CPlayerInterface& player)
{
    const int time = player.GetTime();
    return Theatre::WaitUntil([&] { return player.GetTime() > time + 1000; });
}

// A minute's pause here, in which the viewer gets to that place of the series.
void WatchElsewhere(CPlayerInterface& player, const StandIn& service, int pause, int episode, int seconds)
{
    // The pause is waited for before the service hears of the other place, so that this place is
    // newer than the playing here.
    REQUIRE(PlaysOn(player));
    player.Pause(pause);
    REQUIRE(Theatre::Reaches(player, pause));
    // Progress is told in seconds while the player counts in milliseconds, so 15 here is 15,000 in
    // GetTime.
    service.Control("POST", "watch",
                    R"({"email": "mira@example.org", "id": 1001, "episode": )" + std::to_string(episode) +
                        R"(, "progress": )" + std::to_string(seconds) + "}");
    // These seconds are added to the clock, not waited for.
    Theatre::slept += 50;
}

// At this rate the engine cannot get far ahead of the picture, so a service that freezes or fails
// is soon felt.
constexpr const char* kSlowFilms = R"({"path": "/films/*", "rate": 90000})";

} // namespace

TEST_CASE("After a night a film waits for its viewer, who may have watched on elsewhere")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        CZQClientEnvManager& environment = CZQClientEnvManager::GetInstance();
        // Starts the server's clock from the present, as the age of the history entry is measured
        // against it below.
        environment.SetServerTime(utility::time::GetCurrentTimestampInMS());
        player.PlayEpisodeOfDrama(kSeries, 1, 5, {}, {}, 0, 1, {});
        REQUIRE(PlaysOn(player));
        constexpr int night = 8 * 3600;
        // Eight hours, in seconds, pass without a wait. The player has to notice the gap by itself
        // and pause.
        Theatre::slept += night;
        CHECK(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        const auto* watched = CLocalData::GetInstance().GetWatchHistory().Find(kSeries);
        REQUIRE(watched);
        // The timestamps are in milliseconds: the entry must be older than 1000 * (28,800 - 60) =
        // 28,740,000, a minute short of the night. It therefore has to carry the time at which the
        // film was last watched, not that of the waking.
        CHECK(environment.GetServerTimestamp() - static_cast<std::int64_t>(watched->timestamp) > 1000 * (night - 60));

        REQUIRE(player.Start());
        CHECK(PlaysOn(player));
        CHECK(player.GetPlayState() == PLAY_STATE_PLAYING);
        player.ClosePlayer();
        // Puts the server's clock back to the present, since the night has moved it on for
        // whatever runs next.
        environment.SetServerTime(utility::time::GetCurrentTimestampInMS());
    });
}

TEST_CASE("A film that has waited goes on where its viewer has watched on meanwhile")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        FakeViewer& viewer = FakeViewer::Get();
        viewer.SignIn(service);
        // Both kinds of pause have to look for the newer place, and the second one also after a
        // fault.
        for (const int pause : {PLAY_STATE_PAUSED_FOR_VIP, PLAY_STATE_PAUSED}) {
            CAPTURE(pause);
            // The night above has left places whose time is still to come.
            CLocalData::GetInstance().GetWatchHistory().Delete([](const auto&) { return true; });
            player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, {});
            WatchElsewhere(player, service, pause, 3, 50);
            if (pause == PLAY_STATE_PAUSED) // its stream has broken off in the pause
                player.TryPlayAfterFault(0);
            REQUIRE(player.Start());
            CHECK(Theatre::Plays(player));
            // The id is the series followed by the episode in three digits, so 1001 and 3 make
            // 1001003. The film began in the first episode, so only the place from elsewhere can
            // have led here.
            CHECK(player.GetPlayInfo().record.episodeId == "1001003");
            player.ClosePlayer();
            // Each round has added its pause to the clock, and the next begins from the present
            // again.
            CZQClientEnvManager::GetInstance().SetServerTime(utility::time::GetCurrentTimestampInMS());
        }
        // The viewer is shared by all tests, and one left signed in would change what the next
        // ones see.
        viewer.token.clear();
    });
}

TEST_CASE("A downloaded episode goes on where its viewer has watched on meanwhile")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        FakeViewer& viewer = FakeViewer::Get();
        viewer.SignIn(service);
        CLocalData::GetInstance().GetWatchHistory().Delete([](const auto&) { return true; });
        const std::wstring file = utility::string::s2ws(Theatre::AddDownload(service, 2'400'000).localPath);
        // Seen to its end there, it begins again.
        service.Control("POST", "watch", R"({"email": "mira@example.org", "id": 1001, "episode": 2, "progress": 288})");
        player.DoBeforePlayLocalEpisode(file, {});
        CHECK(Theatre::Plays(player));
        // The download is the second episode, so the place reported from elsewhere belongs to the
        // very file that is playing, and Start has to seek in it rather than change the film.
        WatchElsewhere(player, service, PLAY_STATE_PAUSED, 2, 15);
        // Taken in the pause, before Start has moved the film, and used only after the player has
        // closed. The place from elsewhere has to count on this way as well.
        const std::function<void()> come_back = player.GetWayBack();
        REQUIRE(player.Start());
        CHECK(PlaysOn(player));
        // PlaysOn would also be content with a film that begins again, so the place is checked on
        // its own.
        CHECK(player.GetTime() >= 15'000);
        player.ClosePlayer();

        // Or while the sign-in was over here.
        come_back();
        CHECK(Theatre::WaitUntil([&] { return player.GetTime() >= 15'000; }));
        player.ClosePlayer();
        viewer.token.clear();
        CZQClientEnvManager::GetInstance().SetServerTime(utility::time::GetCurrentTimestampInMS());
    });
}

TEST_CASE("A downloaded film plays on after the machine has slept")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        const std::string file = std::string(std::getenv("HOME")) + "/film.mkv";
        // The stream is a temporary that closes at the end of the statement, so the whole file is
        // written before the player opens it. Both ends of a Range count, which asks for 2,400,001
        // bytes.
        std::ofstream(file)
            << service.Ask("GET", "/films/lantern-tide/2.QUIBO_LD.mkv", {}, {{"Range", "bytes=0-2400000"}}).body;
        player.DoBeforePlayLocalEpisode(utility::string::s2ws(file), {});
        REQUIRE(PlaysOn(player));
        StandStill(10);
        CHECK(PlaysOn(player));
        // PlaysOn has shown that the time moves. The state is checked as well, because the viewer
        // must not find the film paused after a sleep that nobody asked for.
        CHECK(player.GetPlayState() == PLAY_STATE_PLAYING);
        player.ClosePlayer();
    });
}

TEST_CASE("A film that comes back by itself plays on, whatever was asked for meanwhile")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        service.Control("POST", "weather", kSlowFilms);
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, "QUIBO_LD");
        REQUIRE(PlaysOn(player));
        // Set only once the film plays. From here an answer with play info takes five minutes, so
        // the film can come back in time only if it does not depend on one.
        service.Control("POST", "weather", R"({"path": "/media/pc/getPlayInfo", "delay": 300000})");
        service.Freeze();
        // The thaw must wait for this state, or the film might simply play on from what it has in
        // advance and the return would not be tried.
        CHECK(Theatre::Reaches(player, PLAY_STATE_REPLAY_AFTER_LAG));
        service.Thaw();
        CHECK(Theatre::Plays(player));
        CHECK(PlaysOn(player));
        // A film that has come back must still obey its viewer.
        player.Pause(PLAY_STATE_PAUSED);
        CHECK(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        player.ClosePlayer();
        service.Control("DELETE", "weather");
    });
}

TEST_CASE("A film goes on by itself after a minute without the service")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        // Nobody answers, or a hotel's network with its own page.
        for (const char* answer : {R"("part": 0})", R"("body": "<html>Sign in to this network</html>"})"}) {
            CAPTURE(answer);
            service.Control("POST", "weather", kSlowFilms); // or the engine would have all of it at once
            player.PlayEpisodeOfDrama(kSeries, 1, 2, {}, {}, 0, 1, "QUIBO_LD");
            REQUIRE(PlaysOn(player));
            service.Control("DELETE", "weather");
            service.Control("POST", "weather", R"({"path": "/*", )" + std::string(answer));
            // The slow line has kept the engine from fetching this far, so the seek needs the
            // service and meets the fault at once.
            player.SeekTo(100'000);
            // The ticks below count only from this state on, so it has to be reached first.
            REQUIRE(Theatre::Reaches(player, PLAY_STATE_ERROR_RETRY));
            for (int second = 0; second < 60; ++second)
                platform::SendMessage(player.GetHWND(), WM_TIMER, 1101, 0); // it looks after the film in each
            // Here the wait is meant to run out: for eight seconds the player must not give up,
            // although its minute of ticks has passed.
            CHECK_FALSE(desktop::WaitUntil([&] { return player.GetPlayState() == PLAY_STATE_STALLED_OUT; }, 8000));
            service.Control("DELETE", "weather");
            CHECK(PlaysOn(player));
            player.ClosePlayer();
        }
    });
}

TEST_CASE("Another quality that does not come leaves the film as it is, and the choice")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        // Reads the settings anew at each call, so it shows both the choice when it is made and
        // its return after a failure.
        const auto quality = [] { return CZQClientEnvManager::GetInstance().GetSettings().player.quality; };
        const std::string before = quality();
        const ui::Control& word = Theatre::Find(player.GetCoverHWND(), L"speed_tip");
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, "QUIBO_LD");
        REQUIRE(Theatre::Plays(player));
        // The change fails at three different steps: when asking for the play info, when opening
        // the film, and by waiting for one that would take five minutes.
        for (const char* fault : {R"({"path": "/media/pc/getPlayInfo", "code": "B0001"})",
                                  R"({"path": "/films/lantern-tide/1.QUIBO_SD.mkv", "status": 404})",
                                  R"({"path": "/films/lantern-tide/1.QUIBO_SD.mkv", "delay": 300000})"}) {
            CAPTURE(fault);
            service.Control("POST", "weather", fault);
            // A film that stands, as on a busy machine, changes at once.
            bool has_stopped = true;
            // A film that has stopped takes the other path, so such a round proves nothing and is
            // repeated, up to three times. When it has played throughout, the loop ends after one
            // round.
            for (int tries = 0; has_stopped && tries < 3; ++tries) {
                has_stopped = false;
                REQUIRE(PlaysOn(player));
                CHECK(player.ChangeResolution("QUIBO_SD", 0, 1));
                CHECK(quality() == "QUIBO_SD");
                CHECK(Theatre::WaitUntil([&] {
                    // Collects over all looks, so that a stop is remembered even if the film plays
                    // again when the word appears.
                    has_stopped |= player.GetPlayState() != PLAY_STATE_PLAYING;
                    return word.IsVisible();
                }));
                // The word has to be gone before the next change, or its old showing would be
                // taken for the new failure.
                CHECK(Theatre::WaitUntil([&] { return !word.IsVisible(); }));
            }
            CHECK_FALSE(has_stopped);
            CHECK(player.GetCurrentDefinition() == "QUIBO_LD");
            CHECK(quality() == before);
            service.Control("DELETE", "weather");
        }
        CHECK(Theatre::WaitUntil([&] {
            // A change that fails puts the setting back, so asking again is right only then. While
            // one is still under way the setting already says QUIBO_SD, and it is left to finish.
            if (quality() != "QUIBO_SD") // on a busy machine the film may come too late once
                player.ChangeResolution("QUIBO_SD", 0, 1);
            return player.GetCurrentDefinition() == "QUIBO_SD";
        }));
        CHECK(quality() == "QUIBO_SD");
        player.ClosePlayer();
    });
}

TEST_CASE("Who takes another quality because the film stands goes on where it stood")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        service.Control("POST", "weather", kSlowFilms);
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, "QUIBO_LD");
        REQUIRE(PlaysOn(player));
        // Lifted before the freeze, so that after the thaw nothing slows the new quality down.
        service.Control("DELETE", "weather");
        CHECK(StandsWithService(player, service));
        const int time = player.GetTime();
        CHECK(player.ChangeResolution("QUIBO_SD", 0, 1));
        // Checked without a wait: a film that stands has nothing to play on with, so the change
        // takes over at once instead of being prepared beside it.
        CHECK(player.GetPlayState() == PLAY_STATE_PAUSED_FOR_DEFINITION);
        service.Thaw();
        CHECK(Theatre::WaitUntil([&] { return player.GetTime() != time; }));
        // Either direction counts. A film that stood at 30,000 may show anything from 25,501 to
        // 34,499.
        CHECK(std::abs(player.GetTime() - time) < 4500); // the picture is up to three seconds ahead of what is told
        CHECK(Theatre::WaitUntil([&] { return player.GetCurrentDefinition() == "QUIBO_SD"; }));
        player.ClosePlayer();
    });
}

TEST_CASE("A film that went on by itself comes back with its window, a small one as well")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, "QUIBO_LD");
        REQUIRE(Theatre::Plays(player));
        player.SeekTo(player.GetPlayInfo().record.durationMs - 2000);
        REQUIRE(Theatre::WaitUntil([&] { return player.GetPlayInfo().record.isContinuousPlay; }));
        // Made small before the way back is taken, so that the way back has this size to remember.
        Theatre::Find(player.GetHWND(), L"player_small_wnd_btn").Activate();
        const std::function<void()> watch_on = player.GetWayBack();
        player.ClosePlayer();
        // Calling an empty function would throw, so it is required first.
        REQUIRE(watch_on);
        watch_on();
        CHECK(platform::IsWindowVisible(player.GetHWND()));
        // A height below 300 tells the small window from the usual one.
        CHECK(ui::UiRect(platform::GetWindowRect(player.GetHWND())).GetHeight() < 300);
        player.ClosePlayer();
    });
}

TEST_CASE("A quality that is chosen before the first picture and does not come leaves the choice before it")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        const auto quality = [] { return CZQClientEnvManager::GetInstance().GetSettings().player.quality; };
        const std::string before = quality();
        const ui::Control& word = Theatre::Find(player.GetCoverHWND(), L"speed_tip");
        // The two seconds keep the film in its starting state long enough for a change to fall
        // into it.
        service.Control("POST", "weather", R"([{"path": "/films/lantern-tide/1.QUIBO_LD.mkv", "delay": 2000},
                                               {"path": "/films/lantern-tide/1.QUIBO_SD.mkv", "status": 404}])");
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, "QUIBO_LD");
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_STARTING));
        // Sent only once the film is starting, so the one request that it holds back is that of
        // the change and not the film's own.
        service.Control("POST", "weather", R"({"path": "/media/pc/getPlayInfo", "times": 1, "delay": 300000})");
        CHECK(player.ChangeResolution("QUIBO_SD", 0, 1));
        CHECK(Theatre::WaitUntil([&] { return word.IsVisible(); }));
        CHECK(player.GetCurrentDefinition() == "QUIBO_LD");
        CHECK(quality() == before);
        player.ClosePlayer();
        service.Control("DELETE", "weather");
    });
}

TEST_CASE("Who becomes a member in the middle of a film gets the quality that is for members")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        FakeViewer& viewer = FakeViewer::Get();
        viewer.SignIn(service);
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, "QUIBO_FD");
        REQUIRE(PlaysOn(player));
        // Asked for QUIBO_FD without a membership, the player has taken QUIBO_HD.
        CHECK(player.GetCurrentDefinition() == "QUIBO_HD");
        service.Control("DELETE", "requests");
        // Set before the event goes out, so that whoever looks at the viewer on hearing it finds a
        // member.
        viewer.is_vip = true;
        ViewerChange has_paid{{}, login::UserInfo{.userId = 7}};
        CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &has_paid);
        // Since the requests were cleared above, a QUIBO_FD among them can only come from after
        // the event.
        CHECK(Theatre::WaitUntil(
            [&] { return service.Control("GET", "requests?path=/films/*").find("QUIBO_FD") != std::string::npos; }));

        // Who has paid on the phone is known as a member only while the next film begins.
        viewer.is_vip = false;
        // Delays the quality that a viewer who is no member would get, so that the news arrives
        // before the first picture.
        service.Control("POST", "weather", R"({"path": "/films/lantern-tide/2.QUIBO_HD.mkv", "delay": 2000})");
        player.PlayEpisodeOfDrama(kSeries, 1, 2, {}, {}, 0, 1, "QUIBO_FD");
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_STARTING));
        viewer.is_vip = true;
        CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &has_paid);
        REQUIRE(PlaysOn(player));
        CHECK(player.GetCurrentDefinition() == "QUIBO_FD");
        service.Control("DELETE", "weather");
        player.ClosePlayer();
        viewer.token.clear();
        viewer.is_vip = false;
    });
}

TEST_CASE("Another quality comes however long it takes on a slow line, or has to wait for the film")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        const ui::Control& word = Theatre::Find(player.GetCoverHWND(), L"speed_tip");
        float speed = 1;
        int back_ms = 0;
        // The test runs once for each subcase, from its top. The slow line therefore goes with
        // normal speed and no seek, and the other run with an undisturbed line.
        SUBCASE("slow line")
        {
            service.Control("POST", "weather",
                            R"({"path": "/films/lantern-tide/1.QUIBO_SD.mkv", "times": 1, "rate": 20000})");
        }
        SUBCASE("half speed, and the viewer goes back")
        {
            speed = 0.5;
            back_ms = 10000;
        }
        // Beginning at 20 s leaves room to go back ten.
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 20000, speed, "QUIBO_LD");
        REQUIRE(PlaysOn(player));
        // A word left from an earlier failure would count as a failure of this change.
        REQUIRE(Theatre::WaitUntil([&] { return !word.IsVisible(); }));
        service.Control("DELETE", "requests");
        CHECK(player.ChangeResolution("QUIBO_SD", 0, 1));
        // The change must already be fetching its film when the viewer goes back, or the seek
        // would simply come before it.
        REQUIRE(Theatre::WaitUntil(
            [&] { return service.Control("GET", "requests?path=/films/*").find("QUIBO_SD") != std::string::npos; }));
        if (back_ms > 0)
            player.SeekTo(player.GetTime() - back_ms);
        bool has_failed = false;
        CHECK(Theatre::WaitUntil([&] {
            // A failure ends the wait as well, so that it is reported below at once and not only
            // when the time runs out.
            has_failed |= word.IsVisible();
            return has_failed || player.GetCurrentDefinition() == "QUIBO_SD";
        }));
        CHECK_FALSE(has_failed);
        player.ClosePlayer();
        service.Control("DELETE", "weather");
    });
}
