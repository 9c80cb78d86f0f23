/*
 * Leads the player into places where a film can't go on: missing or broken files, a service that
 * fails, trials that end, and viewers who are not signed in. Each test makes the service or a file
 * misbehave, waits for the state in which the player stops, and checks what the windows offer
 * there and how the film gets going again. The weather requests shape the next answers of the
 * service and run out after the given number of times. Player, viewer and watch history are
 * shared, so tests undo what they change in them.
 */
#include <doctest/doctest.h>

#include <random>
#include <thread>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowBox.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/DesktopState.h"
#include "tests/desktop/OtherProgram.h"
#include "tests/player-window/Theatre.h"
#include "utility/String.h"

namespace {

constexpr const char* kSeries = "1001";

bool IsTrialEndShown()
{
    const HWND player = GetPlayerInterface()->GetHWND();
    // The end of a trial is told in a window of its own that lies over the player, so that window
    // is asked and not the box that it covers.
    return platform::IsWindowVisible(Theatre::Find<CWindowTransCoverBox>(player, L"player_client2").GetCover());
}

void PlayToEndOfTrial(CPlayerInterface& player)
{
    REQUIRE(Theatre::Plays(player));
    // Jumps right to the limit instead of watching up to it. The episode must therefore be a
    // trial, with a limit above zero.
    player.SeekTo(player.GetTryWatchLimit());
    REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED_FOR_VIP));
}

} // namespace

TEST_CASE("a file that is missing or broken says so, and has no side bar")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        const std::string folder = std::string(std::getenv("HOME")) + "/";
        std::string noise(200'000, 0);
        // The generator starts from its standard seed, so the broken file has the same bytes in
        // each run.
        std::ranges::generate(noise, [random = std::mt19937()]() mutable { return static_cast<char>(random()); });
        std::ofstream(folder + "bad.mp4") << noise;

        const HWND cover = player.GetCoverHWND();
        const auto& notice = Theatre::Find<ui::Label>(cover, L"notice_text");
        for (const auto& [file, reason] :
             {std::pair{"none.mp4", L"does not exist"}, {"bad.mp4", L"cannot be played"}}) {
            player.DoBeforePlayLocalEpisode(utility::string::s2ws(folder + file), {});
            CHECK(Theatre::WaitUntil([&] { return notice.IsVisible(); }));
            // Both files end in the same stopped state, and the text alone tells the viewer which
            // of the two faults it is.
            CHECK(notice.GetText().find(reason) != std::wstring::npos);
            CHECK(player.GetPlayState() == PLAY_STATE_STOPPED);
            // The cover has to stay, because the button that closes the player is on it.
            CHECK(platform::IsWindowVisible(cover));
            CHECK(Theatre::Find(cover, L"close_player_btn").IsVisible());
            player.EnterFullScreen();
            CHECK_FALSE(player.IsFullScreen()); // nothing would lead out of it
            CHECK_FALSE(platform::IsWindowVisible(player.GetSidebarHWND()));
            CHECK_FALSE(Theatre::Find(cover, L"show_side_bar_btn").IsOwnVisible());
        }
        // An album after a broken file must clear the notice at once and bring back the side bar,
        // and full screen is allowed again.
        player.Play(kSeries, 1, {}, {}, 0);
        CHECK_FALSE(notice.IsVisible());
        CHECK(platform::IsWindowVisible(player.GetSidebarHWND()));
        player.EnterFullScreen();
        CHECK(player.IsFullScreen());
        // Here the fault comes while the player is in full screen already, so it has to leave by
        // itself.
        player.DoBeforePlayLocalEpisode(utility::string::s2ws(folder + "none.mp4"), {});
        CHECK(Theatre::WaitUntil([&] { return !player.IsFullScreen(); }));
        CHECK_FALSE(platform::IsWindowVisible(player.GetSidebarHWND()));
        player.ClosePlayer();
    });
}

TEST_CASE("a downloaded film whose file breaks off says so, and is not watched to its end")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        const channel::DownloadTask task = Theatre::AddDownload(service, 400'000);
        player.DoBeforePlayLocalEpisode(utility::string::s2ws(task.localPath), {});
        REQUIRE(Theatre::Plays(player));
        // Waits for any state other than playing, since what matters is the notice and not which
        // state the break leads to.
        CHECK(Theatre::WaitUntil([&] { return player.GetPlayState() != PLAY_STATE_PLAYING; }));
        CHECK(Theatre::Find(player.GetCoverHWND(), L"notice_text").IsVisible());
        const auto* watched = CLocalData::GetInstance().GetWatchHistory().FindEpisode(task.episodeId);
        REQUIRE(watched);
        // A break must not be taken for the end of the film, or the history would have the episode
        // as watched.
        CHECK(watched->progress < watched->totalDuration / 2);

        // A file of the viewer's own may be shorter than it says.
        const std::string own = task.localPath + ".mkv";
        // The same broken bytes under a name that belongs to no download count as the viewer's own
        // film, which simply ends, without a notice.
        std::filesystem::copy_file(task.localPath, own);
        player.DoBeforePlayLocalEpisode(utility::string::s2ws(own), {});
        REQUIRE(Theatre::Plays(player));
        CHECK(Theatre::Reaches(player, PLAY_STATE_NO_NEXT_EPISODE));
        CHECK_FALSE(Theatre::Find(player.GetCoverHWND(), L"notice_text").IsVisible());
        player.ClosePlayer();
    });
}

TEST_CASE("an album that did not load leaves the next one its tries")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        // Four faults are enough to stall an album, as the next tests show, so at least two of the
        // six are left for the second attempt. That one gets over them only if it starts with a
        // fresh count of tries.
        service.Control("POST", "weather", R"({"path": "/media/pc/getPlayInfo", "code": "B0001", "times": 6})");
        player.Play(kSeries, 1, {}, {}, 0);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_STALLED_OUT));
        const ui::Control& small_window = Theatre::Find(player.GetHWND(), L"player_small_wnd_btn");
        // With nothing to watch there is no way into the small window; the button comes back with
        // the film.
        CHECK_FALSE(small_window.IsOwnVisible());
        player.Play(kSeries, 1, {}, {}, 0);
        CHECK(Theatre::Plays(player));
        CHECK(small_window.IsOwnVisible());
        player.ClosePlayer();
    });
}

TEST_CASE("an album that did not load keeps the buttons of the window")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop& screen, StandIn& service) {
        const HWND window = player.GetHWND();
        service.Control("POST", "weather", R"({"path": "/media/pc/getPlayInfo", "code": "B0001", "times": 4})");
        player.Play(kSeries, 1, {}, {}, 0);
        // Maximised, the window's top left corner is the corner of the screen, where the mouse
        // goes below.
        platform::ShowWindow(window, SW_MAXIMIZE);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_STALLED_OUT));
        const ui::Control& buttons = Theatre::Find(window, L"wnd_op_btn_box");
        REQUIRE(buttons.IsVisible());

        screen.MoveMouse({0, 0}); // what hides comes
        // Gives the controls time to hide. They must not, since the viewer would be left without
        // the buttons of the window.
        desktop::RunFor(500);
        screen.Click({0, 0});
        desktop::RunFor(500);
        CHECK(buttons.IsVisible());

        // Full screen is set from outside here, so the player can't refuse it beforehand as it
        // does in EnterFullScreen.
        desktop::OtherProgram manager;
        const auto fills_screen = [&] { return manager.HasState(window, "_NET_WM_STATE_FULLSCREEN"); };
        manager.SetFullScreen(window, true);                          // as its own key does
        for (int tries = 0; tries < 1000 && !fills_screen(); ++tries) // the player hears of it afterwards
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        REQUIRE(fills_screen());
        // Now the messages run again, and the player must take itself out of full screen.
        CHECK(Theatre::WaitUntil([&] { return !fills_screen(); }));
        CHECK(buttons.IsVisible());
        platform::ShowWindow(window, SW_RESTORE);
        player.ClosePlayer();
    });
}

TEST_CASE("the small window stays small when an episode does not load, and is gone with the film")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop& screen, StandIn& service) {
        const HWND window = player.GetHWND();
        const auto width = [&] { return ui::UiRect(platform::GetWindowRect(window)).GetWidth(); };
        ui::Control& enter_small_window = Theatre::Find(window, L"player_small_wnd_btn");
        const ui::Control& retry = Theatre::Find(window, L"retry");
        // The four faults are used up by the first attempt, so the later press on the retry button
        // gets a good answer.
        service.Control("POST", "weather", R"({"path": "/media/pc/getPlayInfo", "code": "B0001", "times": 4})");
        player.Play(kSeries, 1, {}, {}, 0);
        const int whole = width();
        // Worked out anew at each call, because the window may still move while the test waits for
        // it.
        const auto middle = [&] { return GetScreenRect(enter_small_window).GetCenter(); };
        // The click goes through the screen and not to the control, so the window must be in front
        // and nothing may cover the button.
        REQUIRE(Theatre::WaitUntil([&] { return IsInFront(window) && platform::WindowFromPoint(middle()) == window; }));
        screen.Click(middle());
        REQUIRE(Theatre::WaitUntil([&] { return width() < whole; }));
        const int small = width();
        // The film fails while the window is small. That must neither change its width nor show
        // the retry button, which waits for the way out.
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_STALLED_OUT));
        CHECK(width() == small);
        CHECK_FALSE(retry.IsVisible());
        Theatre::Find(player.GetCoverHWND(), L"exit_small_window").Activate();
        CHECK(width() == whole);
        CHECK(retry.IsVisible());
        screen.Key("Tab"); // reaches the button that tries again first
        screen.Key("Return");
        CHECK(Theatre::Plays(player));

        const ui::Control& way_home = Theatre::Find(window, L"show_main_frame_box");
        // Keeping the window on top hides the way to the main window. Going into the small window
        // and back must show it again.
        Theatre::Find(window, L"player_topmost_open_btn").Activate();
        CHECK_FALSE(way_home.IsOwnVisible());
        enter_small_window.Activate();
        Theatre::Find(player.GetCoverHWND(), L"small_window_restore").Activate();
        CHECK(way_home.IsOwnVisible());

        enter_small_window.Activate();
        CHECK(width() == small);
        // Closes the player while it is small. The next film must open at the whole width and not
        // take over the small one.
        platform::SendMessage(window, WM_SYSCOMMAND, SC_CLOSE, 0);
        player.Play(kSeries, 1, {}, {}, 0);
        CHECK(width() == whole);
        player.ClosePlayer();
    });
}

TEST_CASE("the way out of the small window leads to the monitor that is left")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop& screen, StandIn&) {
        const HWND window = player.GetHWND();
        player.Play(kSeries, 1, {}, {}, 0);
        // The window reaches from 290 to 1590, inside the old screen of 1600 but far beyond the
        // new one of 960.
        platform::MoveWindow(window, 290, 100, 1300, 700, false);
        Theatre::Find(window, L"player_small_wnd_btn").Activate();
        screen.SetSize({960, 540}); // smaller than the player likes to be
        // The change of size is heard of with a delay; leaving the small window earlier would
        // still use the old monitor.
        REQUIRE(Theatre::WaitUntil([&] { return platform::MonitorFromWindow(window).area.right == 960; }));
        Theatre::Find(player.GetCoverHWND(), L"small_window_restore").Activate();
        // The old place and the width of 1300 are both impossible now, so the window must be moved
        // and made smaller until it fits.
        CHECK(ui::UiRect(platform::MonitorFromWindow(window).area).Contains(platform::GetWindowRect(window)));
        player.ClosePlayer();
        // Puts the screen back to the size that other tests count on.
        screen.SetSize({1600, 900});
    });
}

TEST_CASE("a film that is asked for comes to the desktop that the viewer looks at")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        const HWND window = player.GetHWND();
        player.Play(kSeries, 1, {}, {}, 0);
        REQUIRE(Theatre::WaitUntil([&] { return platform::IsWindowOnScreen(window); }));
        desktop::OtherProgram manager;
        // Sends the window away as a window manager would, while the film goes on in it.
        manager.SendToDesktop(window, 1);
        REQUIRE(Theatre::WaitUntil([&] { return !platform::IsWindowOnScreen(window); }));
        // Asks for the very album that plays already, which must still bring the window to the
        // viewer.
        player.Play(kSeries, 1, {}, {}, 0);
        CHECK(Theatre::WaitUntil([&] { return platform::IsWindowOnScreen(window); }));
        player.ClosePlayer();
    });
}

TEST_CASE("a fault of the service is no reason to sell a membership")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        // A single fault, for an episode that is a trial to this viewer. The player must ask again
        // and play, not stop as if a membership were missing.
        service.Control("POST", "weather", R"({"path": "/media/pc/getPlayInfo", "code": "B0001", "times": 1})");
        player.PlayEpisodeOfDrama(kSeries, 1, 11, {}, {}, 0, 1, {});
        CHECK(Theatre::Plays(player));
        player.ClosePlayer();
    });
}

TEST_CASE("a trial that ends in the small window says so on the way out, and leaves the next small window whole")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        const HWND cover = player.GetCoverHWND();
        // The second round also checks what the first has left behind: its trial ended in the
        // small window, and the next one must begin without that exit button.
        for (const wchar_t* way_out : {L"small_window_close", L"small_window_restore"}) {
            player.PlayEpisodeOfDrama(kSeries, 1, 11, {}, {}, 0, 1, {});
            Theatre::Find(player.GetHWND(), L"player_small_wnd_btn").Activate();
            CHECK_FALSE(Theatre::Find(cover, L"exit_small_window").IsOwnVisible());
            PlayToEndOfTrial(player);
            CHECK(Theatre::Find(cover, L"exit_small_window").IsOwnVisible());
            // The small window has no room for the offer, so it just gains a button that leads
            // out.
            CHECK_FALSE(IsTrialEndShown());
            ui::EventArgs click;
            click.sender = &Theatre::Find(cover, way_out);
            // Hands the click to the player directly, with the button as sender, which is how it
            // tells the two ways apart.
            player.OnButtonClicked(click);
        }
        // Checked after the last round, where the way out restores the window: there the end of
        // the trial is told at last.
        CHECK(IsTrialEndShown());
        CHECK_FALSE(Theatre::Find(player.GetHWND(), L"player_small_wnd_btn").IsOwnVisible());
        player.ClosePlayer();
    });
}

TEST_CASE("a trial that ends behind another program leaves that the keys, and waits for a minimised player")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        player.PlayEpisodeOfDrama(kSeries, 1, 11, {}, {}, 0, 1, {});
        REQUIRE(Theatre::Plays(player));
        desktop::OtherProgram other;
        other.Activate(other.Open({0, 0, 200, 200}, 0x123456));
        // No foreground window means that none of the player's own windows has the keys, as the
        // other program has them now.
        CHECK(Theatre::WaitUntil([] { return !platform::GetForegroundWindow(); }));
        PlayToEndOfTrial(player);
        CHECK(IsTrialEndShown());
        // The notice may appear, but it must not take the keys from the program that the viewer is
        // using.
        CHECK(platform::GetForegroundWindow() == nullptr);

        // Starts the trial over, as its end can't be reached a second time from where the film
        // stands.
        player.RePlay();
        player.Minimize();
        PlayToEndOfTrial(player);
        // A notice over a minimised player would hang in the air, so it has to wait until the
        // window is restored.
        CHECK_FALSE(IsTrialEndShown());
        platform::ShowWindow(player.GetHWND(), SW_RESTORE);
        CHECK(Theatre::WaitUntil(IsTrialEndShown));

        player.Minimize();
        // The first episode is free. Asking for it must bring back the minimised window and drop
        // the notice of the trial before.
        player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, {});
        REQUIRE(Theatre::Plays(player));
        CHECK_FALSE(platform::IsIconic(player.GetHWND()));
        CHECK_FALSE(IsTrialEndShown());
        player.ClosePlayer();
    });
}

TEST_CASE("a free episode that the service keeps from strangers goes on after signing in")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        FakeViewer& viewer = FakeViewer::Get();
        WatchHistory& history = CLocalData::GetInstance().GetWatchHistory();
        service.Control("POST", "wishes", R"({"plain": true})");
        const std::string film = "https://" + service.Host() + "/films/lantern-tide/1.QUIBO_LD.mkv";
        // The two ways in which the service may hold back a free episode: no address at all, so
        // that nothing plays, or an address with one free second, after which the film stops.
        const std::pair<std::string, int> answers[] = {
            {R"({"episodeId": "1001001"})", PLAY_STATE_NEXT_NEEDS_LOGIN},
            {R"({"totalDuration": 240, "freeDuration": 1, "mediaUrl": ")" + film + "\"}", PLAY_STATE_PAUSED_FOR_LOGIN},
        };
        // Follows the order of a real sign-in. The history changes over to the viewer before the
        // news goes out, so whoever hears the news finds the viewer's own places there.
        const auto sign_in = [&] { // in a window over the film
            auto& over = dynamic_cast<CModalParentWindow&>(player);
            over.DisableForModal();
            viewer.SignIn(service);
            history.FollowViewer();
            ViewerChange signed_in{{}, {.userId = 7}};
            CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &signed_in);
            over.EnableAfterModal();
        };
        const auto sign_in_for_it = [&](const std::string& data, int state) {
            // The answer holds for one request, so the one after signing in gets the service's
            // usual answer.
            service.Control("POST", "weather",
                            R"({"path": "/media/pc/getPlayInfo", "times": 1, "data": )" + data + "}");
            player.PlayEpisodeOfDrama(kSeries, 1, 1, {}, {}, 0, 1, {});
            REQUIRE(Theatre::Reaches(player, state));
            sign_in();
        };
        // Signs out again and lets the history follow, or the next round would begin with a viewer
        // who is known already.
        const auto leave = [&] {
            player.ClosePlayer();
            viewer.token.clear();
            history.FollowViewer();
        };
        for (const auto& [data, state] : answers) {
            sign_in_for_it(data, state);
            CHECK(Theatre::Plays(player));
            // A limit of zero means that the film is no longer a trial.
            CHECK(player.GetTryWatchLimit() == 0);
            leave();
        }

        // A viewer who is further on goes on there, but who has seen it all watches it again.
        const struct {
            const char* place;
            const char* episode;
            int from;
        } places[] = {{R"("episode": 12, "progress": 9999})", "1001001", 1000},
                      {R"("episode": 2, "progress": 90})", "1001002", 90'000}};
        for (const auto& [place, episode, from] : places) {
            for (const auto& [data, state] : answers) {
                CAPTURE(place);
                CAPTURE(state);
                // The string in place brings the closing brace of this request. The place must be
                // stored before the sign-in, as that is when it is looked up.
                service.Control("POST", "watch", R"({"email": "mira@example.org", "id": 1001, )" + std::string(place));
                sign_in_for_it(data, state);
                CHECK(Theatre::Plays(player));
                CHECK(Theatre::WaitUntil([&] { return player.GetTime() >= from; }));
                // Episode 1 was asked for, yet the viewer's own place decides, so the second case
                // has to end up in 1001002.
                CHECK(player.GetPlayInfo().record.episodeId == episode);
                leave();
            }
        }
    });
}

TEST_CASE("who pauses in a trial and seeks beyond it is told that it ends there")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        player.PlayEpisodeOfDrama(kSeries, 1, 11, {}, {}, 0, 1, {});
        REQUIRE(Theatre::Plays(player));
        player.Pause(PLAY_STATE_PAUSED);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        player.SeekTo(player.GetTryWatchLimit() + 60'000);
        // While the film is paused the jump alone tells nothing; the notice comes when the viewer
        // wants to go on.
        CHECK_FALSE(IsTrialEndShown());
        player.Start();
        CHECK(Theatre::WaitUntil(IsTrialEndShown));
        player.EnterFullScreen();
        // Full screen is refused as long as the end of the trial is shown.
        CHECK_FALSE(player.IsFullScreen());
        player.ClosePlayer();
    });
}

TEST_CASE("a former member keeps the place that lies beyond what is free, whatever key is pressed there")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        // Begins at 200,000, beyond the free part, so the player stops for the membership without
        // playing first.
        player.PlayEpisodeOfDrama(kSeries, 1, 11, {}, {}, 200'000, 1, {});
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED_FOR_VIP));
        const int place = player.GetTime();
        // The place must be more than a minute beyond the limit, so that a step back of 15 seconds
        // still ends where nothing is free.
        REQUIRE(place > player.GetTryWatchLimit() + 60'000);
        player.SeekBy(15);
        // Forward does nothing, while back moves by exactly its 15 seconds: from 200,000 to
        // 185,000, and not to the limit.
        CHECK(player.GetTime() == place);
        player.SeekBy(-15);
        CHECK(player.GetTime() == place - 15'000);
        player.ClosePlayer();
    });
}

TEST_CASE("a trial whose stream has no more than what is free ends as any other, and goes on with a membership")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        FakeViewer& viewer = FakeViewer::Get();
        viewer.SignIn(service);
        service.Control("POST", "wishes", R"({"plain": true})");
        const std::string film = service.Control("GET", "film?id=1001&episode=1");
        // Nine characters lead from the start of the word to its number. One second is added so
        // that the stream ends just before the limit: with 240 seconds the service claims 241 free
        // ones, and the clock never gets to that limit.
        const int free =
            std::stoi(film.substr(film.find("seconds") + 9)) + 1; // it is not quite as long as it should be
        service.Control("POST", "weather",
                        R"({"path": "/media/pc/getPlayInfo", "times": 1, "data": {"totalDuration": 900, )"
                        R"("freeDuration": )" +
                            std::to_string(free) + R"(, "mediaUrl": "https://)" + service.Host() +
                            R"(/films/lantern-tide/1.QUIBO_LD.mkv"}})");
        player.PlayEpisodeOfDrama(kSeries, 1, 11, {}, {}, 0, 1, {});
        REQUIRE(Theatre::Plays(player));
        // Four seconds before the claimed limit, so about three before the stream really ends.
        player.SeekTo((free - 4) * 1000);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED_FOR_VIP));
        CHECK(IsTrialEndShown());
        // The index counts from zero, so this is still episode 11. Had the end of the stream been
        // taken for the end of the episode, the player would have gone on to the next.
        CHECK(player.GetPlayInfo().record.episodeIndex == 10);

        player.Minimize(); // to pay in the main window
        viewer.is_vip = true;
        ViewerChange has_paid{{}, login::UserInfo{.userId = 7}};
        CEventBus::Instance().Notify(EVENT_ID_VIEWER_CHANGED, &has_paid);
        // The membership is there, but nobody can see a minimised player, so the film waits until
        // the window is restored.
        CHECK(player.GetPlayState() == PLAY_STATE_PAUSED_FOR_VIP);
        platform::ShowWindow(player.GetHWND(), SW_RESTORE);
        CHECK(Theatre::Plays(player));
        CHECK_FALSE(IsTrialEndShown());
        player.ClosePlayer();
        // The viewer is shared, so a token or membership left behind would change the tests that
        // follow.
        viewer.token.clear();
        viewer.is_vip = false;
    });
}
