#include <doctest/doctest.h>

#include <algorithm>

#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/local/LocalData.h"
#include "tests/player-window/Theatre.h"

namespace {

// RibbonOf has the same number written into its query, so the two change together.
constexpr const char* kSeries = "1001";
constexpr auto WaitUntil = Theatre::WaitUntil;

// The ribbon at the left edge of the picture tells the episode.
std::uint32_t RibbonOf(StandIn& service, int episode)
{
    // The colour follows a '#' as six hexadecimal digits: "#1A2B3C" gives 0x1A2B3C.
    const std::string film = service.Control("GET", "film?id=1001&episode=" + std::to_string(episode));
    return static_cast<std::uint32_t>(std::stoul(film.substr(film.find('#') + 1, 6), nullptr, 16));
}

bool Shows(CPlayerInterface& player, desktop::Desktop& screen, std::uint32_t color)
{
    // Asked anew at each call, because a change of quality replaces the anchor window. With left
    // 100, top 200 and bottom 600 the point looked at is (106, 400). The tolerance is there
    // because video coding shifts colours a little.
    const RECT place = platform::GetWindowRect(player.GetAnchorHWND());
    return desktop::IsNear(screen.ColorAt(place.left + 6, (place.top + place.bottom) / 2), color, 16);
}

constexpr int kWithinLine = 65'000; // two seconds after it has begun

bool ShowsLine(CPlayerInterface& player, desktop::Desktop& screen)
{
    // Only the lower half is searched, for pixels of pure white. More than 100 of them count as a
    // line, so a few white specks in the picture do not, nor do the softened edges of letters.
    RECT place = platform::GetWindowRect(player.GetAnchorHWND());
    place.top = (place.top + place.bottom) / 2;
    return std::ranges::count(screen.Look(place).pixels, 0xFFFFFFU) > 100;
}

} // namespace

TEST_CASE("another quality takes over without a gap")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop& screen, StandIn& service) {
        // Made beforehand: a second stream that is late takes over with a gap.
        for (const std::string quality : {"QUIBO_LD", "QUIBO_SD"})
            service.Ask("GET", "/films/lantern-tide/1." + quality + ".mkv", {}, {{"Range", "bytes=0-2400000"}});
        REQUIRE(player.Play(kSeries, 1, {}, {}, 0));
        REQUIRE(Theatre::Plays(player));
        // Fetched once, since the episode and so its ribbon stay the same through all changes of
        // quality.
        const std::uint32_t ribbon = RibbonOf(service, 1);
        CHECK(WaitUntil([&] { return Shows(player, screen, ribbon); }));

        // There and back, so that each engine takes over. On a machine too busy to play, a change has a gap by right.
        int without_gap = 0;
        // Ends after the second change without a gap, and after six in any case.
        for (int change = 0; change < 6 && without_gap < 2; ++change) {
            const std::string other = player.GetCurrentDefinition() == "QUIBO_LD" ? "QUIBO_SD" : "QUIBO_LD";
            // Kept from before the change, to see below that the window of the old engine goes
            // away.
            const HWND window = player.GetAnchorHWND();
            REQUIRE(player.ChangeResolution(other, 0, 1));
            int position = player.GetTime();
            bool has_stopped = false;
            CHECK(WaitUntil([&] {
                // The exchange stores the new time and yields that of the poll before. After
                // 10,000 a reading of 9,600 is within the allowance, while 9,400 is below 9,500
                // and counts as a gap.
                const int before = std::exchange(position, player.GetTime());
                // One bad poll is enough: the flag is never cleared until the next change.
                has_stopped |= player.GetPlayState() != PLAY_STATE_PLAYING || position < before - 500;
                return player.GetCurrentDefinition() == other;
            }));
            without_gap += !has_stopped;
            // The position is still that of the last poll, so the new stream has to play on for
            // more than a second before the next change.
            CHECK(WaitUntil([&] { return player.GetTime() > position + 1000; }));
            CHECK(WaitUntil([&] { return Shows(player, screen, ribbon); }));
            CHECK(WaitUntil([&] { return !platform::IsWindow(window); }));
            REQUIRE(Theatre::Plays(player));
        }
        // The loop stops at two, so a smaller number means that six changes were not enough.
        CHECK(without_gap == 2);
        player.Stop(0);
        CHECK(player.GetPlayState() == PLAY_STATE_STOPPED);
    });
}

TEST_CASE("subtitles are there, one shows, it goes and comes, and a replay keeps the languages apart")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        CZQClientEnvManager& environment = CZQClientEnvManager::GetInstance();
        // Cleared so that no earlier choice of a subtitle decides which one shows; the language of
        // the client, set next, has to do it.
        environment.ChangeSettings([](auto& settings) { settings.subtitle = {}; });
        const std::string language = std::exchange(environment.language_code, "es");
        REQUIRE(player.Play(kSeries, 1, {}, {}, 0));
        REQUIRE(Theatre::Plays(player));
        const std::size_t count = player.GetPlayInfo().record.subtitles.size();
        // With two or more, the last one chosen below is another than the Spanish one in front.
        REQUIRE(count > 1);
        REQUIRE(WaitUntil([&] { return player.GetSubtitles().size() == count; }));
        CHECK(player.GetPlayerSubtitleList().size() == count);
        CHECK(player.GetPlayerSubtitleList().front().languageAbbr == "es");
        CHECK(player.GetSubtitle() == player.GetPlayerSubtitleList().front().trackId);
        CHECK(player.GetSubtitleLanguage() == player.GetPlayerSubtitleList().front().language); // which the list marks
        environment.language_code = language;

        // A copy, as it is still needed after the player has stopped and played again.
        const channel::SubTitleStruct last = player.GetSubtitles().back();
        player.SelectSubtitle(last);
        CHECK(player.GetSubtitle() == last.trackId);
        player.SetSubtitleOn(false);
        // No track is -1. Switching on again must bring back the chosen track, not the first of
        // the list.
        CHECK(player.GetSubtitle() == -1);
        player.SetSubtitleOn(true);
        CHECK(player.GetSubtitle() == last.trackId);

        // The chosen one is added first now.
        player.Stop(0);
        REQUIRE(player.RePlay());
        REQUIRE(Theatre::Plays(player));
        REQUIRE(WaitUntil([&] { return player.GetPlayerSubtitleList().size() == count; }));
        // Compared by language, not by track number, since the replay builds its list anew.
        CHECK(player.GetPlayerSubtitleList().front().language == last.language);
        // A replay that added to the addresses of the first play would have more than one for each
        // subtitle.
        CHECK(player.GetPlayInfo().record.addedSubtitleUrls.size() == count);
        player.Stop(0);
    });
}

TEST_CASE("who pauses to read a line in another language gets it at once")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop& screen, StandIn&) {
        REQUIRE(player.Play(kSeries, 1, {}, {}, 0));
        REQUIRE(Theatre::Plays(player));
        REQUIRE(WaitUntil([&] { return !player.GetSubtitles().empty(); }));
        // Paused before the seek, so that the time stands still and can be compared exactly at the
        // end.
        player.Pause(PLAY_STATE_PAUSED);
        player.SeekTo(kWithinLine);
        CHECK(WaitUntil([&] { return ShowsLine(player, screen); }));
        player.SetSubtitleOn(false);
        CHECK(WaitUntil([&] { return !ShowsLine(player, screen); }));
        // Choosing a subtitle also switches subtitles on again, and the line has to appear though
        // no new picture is played.
        player.SelectSubtitle(player.GetSubtitles().back());
        CHECK(WaitUntil([&] { return ShowsLine(player, screen); }));
        CHECK(player.GetTime() == kWithinLine);
        player.Stop(0);
    });
}

TEST_CASE("who pauses and goes elsewhere a moment later sees what is there")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop& screen, StandIn&) {
        REQUIRE(player.Play(kSeries, 1, {}, {}, 0));
        REQUIRE(Theatre::Plays(player));
        REQUIRE(WaitUntil([&] { return !player.GetSubtitles().empty(); }));
        // Each round starts far from the line, at eight seconds, and plays for at least half a
        // second, so that the pause meets a running engine. The seek follows the pause closely,
        // which is the case in question. REQUIRE ends the test at the first round that fails.
        for (int i = 0; i < 10; ++i) { // the engine fails at this now and then
            player.SeekTo(8000);
            player.Start();
            REQUIRE(WaitUntil([&] { return player.GetTime() > 8500; }));
            player.Pause(PLAY_STATE_PAUSED);
            desktop::RunFor(30);
            player.SeekTo(kWithinLine);
            REQUIRE(WaitUntil([&] { return ShowsLine(player, screen); }));
        }
        player.Stop(0);
    });
}

TEST_CASE("the bar tells speed and volume from the start, and offers the subtitles that came")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        const HWND cover = player.GetCoverHWND();
        CHECK(Theatre::Find<ui::Label>(cover, L"volume_text").GetText() == L"100");
        // One subtitle file of the second episode cannot be had, so the list below has to be one
        // shorter than the record.
        service.Control("POST", "weather", R"({"path": "/subtitles/lantern-tide/2.fr.srt", "status": 404})");
        REQUIRE(player.PlayEpisodeOfDrama(kSeries, 1, 2, {}, {}, 0, 1.5F, {}));
        // Taken before anything plays and used again afterwards: the same control must go from
        // hidden to shown.
        const ui::Control& subtitles = Theatre::Find(cover, L"subtitle_box");
        CHECK_FALSE(subtitles.IsOwnVisible());
        REQUIRE(Theatre::Plays(player));
        CHECK(Theatre::Find<ui::Button>(cover, L"speed_ctrl").GetText() == L"1.5×");
        const std::size_t count = player.GetPlayInfo().record.subtitles.size();
        CHECK(WaitUntil([&] { return player.GetPlayerSubtitleList().size() == count - 1; }));
        CHECK(subtitles.IsOwnVisible());
        CHECK(player.GetSubtitle() == player.GetPlayerSubtitleList().front().trackId); // French was chosen before

        const auto keeps = [](int volume) {
            return CZQClientEnvManager::GetInstance().GetSettings().player.volume == volume;
        };
        player.SetVolume(40);
        // The volume reaches the settings while the player is still open, after some delay at
        // most.
        CHECK(WaitUntil([&] { return keeps(40); })); // a computer can lose its power
        player.SetVolume(30);
        player.StopAndQuit();
        // No waiting here: quitting has to write the last volume itself, even when it was set just
        // before.
        CHECK(keeps(30));

        player.SetVolume(0);
        player.SetMute(!player.IsMute()); // as the speaker does
        CHECK(player.GetVolume() > 0);
        player.SetMute(true);
        // Turning down comes first because turning up ends the silence; the other way round, the
        // second step would no longer start muted.
        for (const int step : {-10, 10}) {
            player.ChangeVolumeBy(step);
            CHECK(player.IsMute() == (step < 0)); // who silences and turns down wants no sound
        }
        player.SetVolume(100);
    });
}

TEST_CASE("the opening titles are skipped, and the credits lead to the next episode")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        REQUIRE(player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, {}));
        REQUIRE(Theatre::Plays(player));
        // Paused, so that the time after the skip is exactly the end of the titles and not a
        // little later.
        player.Pause(PLAY_STATE_PAUSED);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        ui::Control& skip = Theatre::Find(player.GetCoverHWND(), L"skip_tip_btn");
        player.SeekTo(6000);
        skip.Activate();
        CHECK(player.GetTime() == 20000);
        CHECK_FALSE(skip.IsVisible());

        // Fifteen seconds before the end lies in the credits. The same button that skipped the
        // titles now leads to the next episode.
        player.SeekTo(player.GetPlayInfo().record.durationMs - 15000);
        player.EnterFullScreen();
        skip.Activate();
        // The index counts from 0, so 1 is the second episode.
        CHECK(player.GetPlayInfo().record.episodeIndex == 1);
        CHECK_FALSE(skip.IsVisible());
        player.ExitFullScreen();
        CHECK_FALSE(player.IsSidebarHidden());
        CHECK_FALSE(Theatre::Find(player.GetCoverHWND(), L"wnd_op_btn_box").IsOwnVisible()); // it has them
        player.Stop(0);
    });
}

TEST_CASE("an episode goes on where the history says, but from its start when no film is that long")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        REQUIRE(player.Play(kSeries, 1, {}, {}, 0));
        REQUIRE(Theatre::Plays(player));
        channel::HistoryAlbumStruct watched;
        watched.contentEpisodeId = player.GetPlayInfo().record.episodeId;

        // In milliseconds the second is 2^32 and nearly five seconds.
        for (const auto& [seconds, start_ms] : {std::pair{5, 5000U}, {4'294'972, 0U}}) {
            player.Stop(0);
            watched.progress = seconds;
            // The history then holds this one entry, so the start depends on it alone.
            CLocalData::GetInstance().GetWatchHistory().Replace({watched});
            REQUIRE(player.Play(kSeries, 1, {}, {}, 0));
            REQUIRE(Theatre::Plays(player));
            // 5 seconds become 5,000 ms. 4,294,972 seconds are 4,294,972,000 ms, which cut to 32
            // bits would leave 4,704, a believable but wrong place; the start must be 0 instead.
            CHECK(player.GetPlayInfo().record.startMs == start_ms);
        }
        // An episode that the album no longer has leaves its place to no other.
        REQUIRE(player.PlayFromHistory(kSeries, 1, "7", {}, {}, 90'000, 1, {}));
        REQUIRE(Theatre::Plays(player));
        // The 90,000 ms asked for belong to episode "7" and must not be applied to the one that
        // plays in its stead.
        CHECK(player.GetPlayInfo().record.startMs == 0);
        player.Stop(0);
    });
}
