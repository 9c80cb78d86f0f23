/*
 * Drives the player through its public calls on a real desktop, with short films made on the spot.
 * Commands often return before their effect is there, so the tests wait for it in the states and
 * times the Stage collects, in the player's getters or in the colour of a point on the screen. A
 * test that expects silence first lets reports already on their way arrive. The last test needs no
 * desktop: it gives the seek guard its positions and clock values directly.
 */
#include <doctest/doctest.h>

#include <sstream>

#include "platform/window/Window.h"
#include "player/SeekGuard.h"
#include "tests/player/Stage.h"

using desktop::RunFor;
using desktop::WaitUntil;
using player::PlayerError;

TEST_CASE("a film plays in its window and does what its viewer wants")
{
    TheDesktop();
    Stage stage;
    player::VLCPlayer& player = stage.player;
    REQUIRE(player.Play(MakeFilm("film", 120)) == 1);
    REQUIRE(stage.IsPlaying());
    CHECK(stage.Had(player::Playing));
    CHECK(std::abs(stage.length - 120000) < 200);
    CHECK(std::abs(player.GetDuration() - 120000) < 200);
    CHECK(player.GetResolution().cx == 160);
    CHECK(WaitUntil([] { return desktop::IsNear(TheDesktop().ColorAt(420, 280), 0x0000FE, 12); }));

    // No position from before a seek is heard after it.
    CHECK(player.SetPositon(0.5F) == 1);
    RunFor(1); // what was on its way
    // -1 is no possible position, so the next value seen was reported after the seek. Half of 120
    // seconds is 60000; 100 ms are allowed for rounding down.
    stage.time = -1;
    CHECK(WaitUntil([&] { return stage.time >= 0; }));
    CHECK(stage.time >= 59900);
    CHECK(stage.time < 70000);
    CHECK(player.GetTime() >= 59000);
    player.SetTime(5000);
    // The upper bound is needed as this seek goes backwards: the old time near 60000 would satisfy
    // the lower one at once.
    CHECK(WaitUntil([&] { return stage.time >= 5000 && stage.time < 20000; }));

    CHECK(player.SetRate(2) == 1);
    CHECK(player.GetRate() == 2);
    CHECK(WaitUntil([&] { return player.GetVolume() == 70; }));
    CHECK(player.SetVolume(30) == 1);
    CHECK(WaitUntil([&] { return player.GetVolume() == 30; }));
    player.SetMute(1);
    CHECK(WaitUntil([&] { return player.IsMute() == 1; }));

    CHECK(player.Pause() == 1);
    // A pause shows in 1200 ms without a single report. The wait repeats the measurement, since
    // late reports may spoil the first.
    CHECK(WaitUntil([&] {
        const int paused = stage.times;
        RunFor(1200);
        return stage.times == paused;
    }));
    CHECK(player.Start() == 1);
    CHECK(stage.IsPlaying());

    CHECK(player.Stop() == 1);
    // The second call finds nothing left to stop, which is what 0 means.
    CHECK(player.Stop() == 0);
    RunFor(100);
    const int stopped = stage.times;
    RunFor(500);
    CHECK(stage.times == stopped);
}

TEST_CASE("positions go on when one of the film's tracks has ended, also after a seek to there")
{
    TheDesktop();
    Stage stage;
    REQUIRE(stage.player.Play(MakeFilm("short-sound", 30, 2)) == 1);
    CHECK(WaitUntil([&] { return stage.time > 6000; }));
    CHECK(stage.time < 7000);
    // One seek forwards and one back, both to places behind the end of the short track.
    for (const int place : {20000, 12000}) {
        stage.player.SetTime(place);
        RunFor(1); // what was on its way
        stage.time = -1;
        // Waiting for a second beyond the place proves that time advances; a report that merely
        // repeats the target would not do.
        CHECK(WaitUntil([&] { return stage.time > place + 1000; }));
        CHECK(stage.time < place + 2000);
    }
}

TEST_CASE("a film that goes on where it was left shows nothing of its beginning")
{
    TheDesktop();
    Stage stage;
    REQUIRE(stage.player.Play(MakeFilm("film", 120)) == 1);
    // Sent right after Play, without waiting for the film to open, so a start from 0 would show in
    // first_time.
    stage.player.SetTime(60000);
    CHECK(WaitUntil([&] { return stage.times > 2; }));
    CHECK(stage.first_time >= 60000);
    CHECK(stage.time < 70000);
}

TEST_CASE("a film in pieces begins at the very place and plays to its end, also when its list has no mark of that")
{
    TheDesktop();
    // The place is far into a piece that begins green.
    const std::string folder = std::getenv("HOME");
    // At 25 frames a second, -g 1500 puts key frames 60 seconds apart, so the first piece has one
    // at its start. The picture is green until 50 seconds and blue after; a player that started at
    // 55000 by showing the piece from its beginning would show green.
    const std::string make = "cd " + folder +
                             " && ffmpeg -y -loglevel error -f lavfi -i color=0x00FF00:s=160x90:r=25:d=50"
                             " -f lavfi -i color=0x0000FF:s=160x90:r=25:d=12 -f lavfi -i sine=d=62"
                             " -filter_complex [0][1]concat -pix_fmt yuv420p -c:v libx264 -preset ultrafast -g 1500"
                             " -c:a aac -f hls -hls_time 60 -hls_list_size 0 marked.m3u8"
                             " && grep -v ENDLIST marked.m3u8 > unmarked.m3u8";
    REQUIRE(std::system(make.c_str()) == 0);
    for (const std::string list : {"marked", "unmarked"}) {
        CAPTURE(list);
        Stage stage;
        REQUIRE(stage.player.Play("file://" + folder + "/" + list + ".m3u8") == 1);
        stage.player.SetTime(55000);
        CHECK(WaitUntil([&] { return stage.time > 55000; }, 30000)); // it repeats first where it is sent
        CHECK(stage.first_time >= 55000);
        CHECK(stage.time < 58000);
        CHECK(WaitUntil([] { return desktop::IsNear(TheDesktop().ColorAt(420, 280), 0x0000FE, 12); }));
        // A list without an end mark may still grow by the rules of HLS, so the player has to find
        // the end of the unmarked one by itself.
        CHECK(WaitUntil([&] { return stage.Had(player::Ended); }, 30000));
        CHECK(stage.time > 60000);
    }
}

TEST_CASE("a film keeps the screen awake, and a preview does not")
{
    TheDesktop();
    const std::string film = MakeFilm("awake", 5);
    for (const bool is_film : {true, false}) {
        // The flag becomes 1 or 0 in the name, so neither run reads the other's log.
        const std::string file = std::string(std::getenv("HOME")) + "/awake" + std::to_string(is_film) + ".log";
        Stage stage;
        stage.player.Init(is_film ? HWND(stage.anchor) : nullptr, file, true, 70);
        stage.player.SetPlayerAnchorWnd(stage.anchor);
        REQUIRE(stage.player.Play(film) == 1);
        // Reads the whole file anew on each call, because the engine is still writing to it.
        const auto has_said = [&](const char* text) {
            std::stringstream log;
            log << std::ifstream(file).rdbuf();
            return log.str().find(text) != std::string::npos;
        };
        // This wait has to come first: that the inhibit module is missing tells something only
        // once the video output is open.
        CHECK(desktop::WaitUntil([&] { return has_said("vout display module"); }, 30000));
        CHECK(has_said("inhibit module") == is_film);
    }
}

TEST_CASE("with nothing to play, everything says so")
{
    TheDesktop();
    // Never given an Init, unlike the players that play; both this one and the idle player of the
    // stage must give the same empty answers.
    player::VLCPlayer unborn;
    Stage stage;
    for (player::VLCPlayer* player : {&unborn, &stage.player}) {
        CHECK(player->Play(player::OnlineMedia()) == PlayerError::NothingToPlay);
        CHECK(player->Start() + player->Pause() + player->Stop() + player->SetPositon(0.5F) + player->SetRate(1) +
                  player->SetVolume(5) + player->AddSubTitle("file:///a.srt", true) + player->SetSubtitle(1) ==
              0);
        CHECK(player->GetRate() == 1.0F);
        CHECK(player->GetSubtitle() == -1);
        CHECK(player->GetFullScreen() == -1);
        CHECK(player->GetDownloadSpeed() == -1.0);
        CHECK(player->GetResolution().cx == 0);
        CHECK(player->GetSubtitleList().empty());
        long time = 7;
        bool playing = true, subtitles = true;
        int volume = 7, mute = 7;
        float rate = 7;
        CHECK_FALSE(player->GetPlayerInfoWhenSwitch(time, playing, volume, rate, subtitles, mute));
        // A refused call must leave its arguments alone: 7 + 7 + 7 = 21.
        CHECK(time + volume + mute == 21);
    }
    // With something to play, the missing preparation is reported. The empty media above gave
    // NothingToPlay on this same player, so that is checked first.
    CHECK(unborn.Play(player::OnlineMedia{"file:///film.mkv", {}}) == PlayerError::NotPrepared);
    CHECK(unborn.Play("file:///film.mkv") == 0);
}

TEST_CASE("subtitles come with the film or later, and one is chosen")
{
    TheDesktop();
    Stage stage;
    player::VLCPlayer& player = stage.player;
    const std::string film = MakeFilm("film", 60);
    REQUIRE(player.Play(player::OnlineMedia{film, {MakeSubtitles("one"), MakeSubtitles("two")}}) == PlayerError::None);
    // Two files make three entries, as the list starts with one of id -1 that stands for no
    // subtitles.
    CHECK(WaitUntil([&] { return player.GetSubtitleList().size() == 3; }));
    CHECK(WaitUntil([&] { return stage.Had(player::SubtitleTrackAdded); }));

    const std::string third = MakeSubtitles("three");
    CHECK(player.AddSubTitle(third, true) == 1);
    CHECK(player.GetAddedSubtitleUrls().count(third) == 1);
    CHECK(WaitUntil([&] { return player.GetSubtitleList().size() == 4; }));
    const std::vector<player::Subtitle> tracks = player.GetSubtitleList();
    // The lines below index up to 3, so the test must end here if a track is missing.
    REQUIRE(tracks.size() == 4);
    CHECK(tracks[3].location == third);
    CHECK(tracks[0].id == -1);
    CHECK(WaitUntil([&] { return player.GetSubtitle() == tracks[3].id; }));
    // The third file is chosen at this point, and each step picks a track other than the current
    // one, so no wait is satisfied by the old choice. tracks[0] switches subtitles off in between.
    for (const player::Subtitle& track : {tracks[1], tracks[0], tracks[2]}) {
        CHECK(player.SetSubtitle(track.id) == 1);
        CHECK(WaitUntil([&] { return player.GetSubtitle() == track.id; }));
    }

    // Added subtitles belong to one film: playing again, even the same file, forgets them.
    CHECK(player.Play(film) == 1);
    CHECK(player.GetAddedSubtitleUrls().empty());
}

TEST_CASE("the end of a film and one that isn't there are told apart")
{
    TheDesktop();
    Stage stage;
    REQUIRE(stage.player.Play(MakeFilm("short", 1)) == 1);
    CHECK(WaitUntil([&] { return stage.Had(player::Ended); }));
    CHECK_FALSE(stage.Had(player::Failed));

    // Its last picture stays, as large as the window.
    platform::SetWindowPos(stage.anchor, nullptr, 100, 100, 960, 540, SWP_NOZORDER);
    // The window now reaches from 100 to 1060 and from 100 to 640. The point is 20 pixels inside
    // its lower right corner, so a picture left at a smaller size would miss it.
    CHECK(WaitUntil([] { return desktop::IsNear(TheDesktop().ColorAt(1040, 620), 0x0000FE, 12); }));

    // Forgets the Ended of the short film, which would otherwise satisfy the next wait for it.
    stage.states.clear();
    REQUIRE(stage.player.Play(MakeFilm("film", 120)) == 1);
    REQUIRE(stage.IsPlaying());
    stage.player.SetTime(stage.length);
    CHECK(WaitUntil([&] { return stage.Had(player::Ended); }));
    // Play accepts a missing file, as it is opened later; the error arrives as a state.
    CHECK(stage.player.Play("file:///nowhere.mkv") == 1);
    CHECK(WaitUntil([&] { return stage.Had(player::Failed); }));
}

TEST_CASE("positions from before a seek are held back until playing has gone on")
{
    struct Step {
        int position;
        int after; // the seek
        bool accepted;
    };
    // After a seek to 30000, 30100 is accepted but doesn't lift the guard, for 29950 is still
    // refused. 33000 does lift it, and then even 10 passes. In the second story time alone lifts
    // it: 100 is refused after 5999 ms, accepted after 6000, and the guard stays open.
    const std::vector<std::vector<Step>> stories = {
        {{28000, 0, false}, {29900, 0, false}, {30100, 9, true}, {29950, 9, false}, {33000, 9, true}, {10, 9, true}},
        {{100, 5999, false}, {100, 6000, true}, {50, 6001, true}},
    };
    for (const auto& story : stories) {
        player::SeekGuard guard;
        CHECK(guard.Accepts(40000, 500));
        // The second argument is the clock at the seek, so a step's after is added to the same
        // 1000.
        guard.Arm(30000, 1000);
        for (const Step& step : story)
            CHECK(guard.Accepts(step.position, 1000 + static_cast<std::uint64_t>(step.after)) == step.accepted);
    }
}
