/*
 * Plays films whose data comes late and checks that the player waits for them, still obeys its
 * viewer and keeps its windows free. Each case slows another place: the disk, the line to the
 * service, or the folder of the downloads. The delay is set before the action that is to meet it,
 * and the result is read from the picture's controls, the film's time or the stored tasks. The
 * last case also changes the shared settings and viewer.
 */
#include <doctest/doctest.h>

#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/download/DownloadedTaskWindow.h"
#include "ZQClient/frame/download/DownloadingTaskWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "tests/player-window/OddFilms.h"
#include "tests/player-window/Theatre.h"
#include "tests/support/DiskSleep.h"
#include "tests/support/NewDownload.h"
#include "tests/support/SlowFolder.h"
#include "utility/String.h"

using namespace std::chrono_literals;

TEST_CASE("A film on a disk that has to wake first is waited for")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        CLocalData::GetInstance(); // the client makes its file when it starts
        const std::wstring film = utility::string::s2ws(odd_films::Make(service, odd_films::kNoIndex));
        const ui::Control& ring = Theatre::Find(player.GetCoverHWND(), L"loading_box");
        // The order matters: the first moment opens the film, and the other two act on it while it
        // is open.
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
            // Eleven seconds from now, set anew for each moment, as the disk would otherwise be
            // awake after the first.
            disk_wakes_at = std::chrono::steady_clock::now() + 11s;
            watch();
            // The ring must be seen before its going is waited for, or the second wait could pass
            // before the player has begun to wait at all.
            CHECK(Theatre::WaitUntil([&] { return ring.IsVisible(); }));
            CHECK(Theatre::WaitUntil([&] { return !ring.IsVisible(); }));
            // Required before the time is read: the film must have come through the wait by
            // itself, without a new start.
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
        // The first viewer turns back after one second and to the start, the second after six and
        // to 10 s, so the regret falls into different moments of the engine's new try.
        for (const auto& [regret_after, back_to] : {std::pair{1000, 0}, {6000, 10'000}}) {
            CAPTURE(regret_after);
            REQUIRE(Theatre::WaitUntil([&] { return player.GetTime() > 4000; }));
            player.SeekTo(500'000);
            REQUIRE(Theatre::Reaches(player, PLAY_STATE_STARTING)); // the engine is given another try
            desktop::RunFor(regret_after);
            player.SeekTo(back_to);
            // At this rate the way to 500 s would take long. Going back has fifteen seconds, and
            // the second round passes from 11,001 on.
            CHECK(desktop::WaitUntil([&] { return player.GetTime() > back_to + 1000; }, 15000));
        }
        player.ClosePlayer();
        service.Control("DELETE", "weather");
    });
}

TEST_CASE("No window waits for the folder of the downloads: while one comes, is finished, listed, watched and deleted")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        FakeViewer& viewer = FakeViewer::Get();
        service.Control("POST", "sign-in", R"({"email": "mira@example.org", "days": 30})");
        viewer.SignIn(service);
        viewer.is_vip = true;
        odd_films::Make(service, odd_films::kUsual);
        // Whatever episode or quality is asked for leads to the one file made above, so it has to
        // exist first.
        service.Control("POST", "weather", R"({"path": "/films/*", "location": "/files/usual.mkv"})");
        const std::string path = std::string(std::getenv("HOME")) + "/stick/";
        env::ClientSettings settings = CZQClientEnvManager::GetInstance().GetSettings();
        settings.app.video_cache_dir = utility::string::s2ws(path);
        CZQClientEnvManager::GetInstance().SaveSettings(settings);

        // Each question to the folder now takes 200 ms, and those from the thread of the windows
        // are counted. It is set up before the windows open, so their first look is included.
        const SlowFolder folder(path, 200ms);
        const auto open = [](CModuleWindow& window) {
            CreateWindowLogged(window, nullptr, L"module", kPopupStyle, "SlowFilms");
            platform::SetWindowPos(window.GetHWND(), nullptr, 0, 0, 800, 600, SWP_SHOWWINDOW);
        };
        auto* coming = new CDownloadingTaskWindow;
        auto* there = new CDownloadedTaskWindow;
        // The task is stored before the windows open, so that the one for coming downloads has it
        // to begin with.
        CLocalData::GetInstance().InsertDownloadTask(NewDownload("7"));
        open(*coming);
        open(*there);
        const auto& list = Theatre::Find<ui::ListBox>(there->GetHWND(), L"vlist_root");
        // The comma runs the refresh at each look and then gives the count as the result, so the
        // list is asked again until the finished download is in it.
        REQUIRE(Theatre::WaitUntil([&] { return there->OnNewDownloadTask(), list.GetCount() == 1; }));
        Theatre::Find(there->GetHWND(), L"expand_sub_episodes").Activate();
        Theatre::Find(there->GetHWND(), L"play").Activate();
        CHECK(Theatre::Plays(player));
        player.ClosePlayer();
        Theatre::Find(there->GetHWND(), L"delete_season").Activate();
        // Checked without a wait: the list is emptied at once, while files and stored row follow
        // later.
        CHECK(list.GetCount() == 0);
        CHECK(Theatre::WaitUntil([] { // the row goes when the files have gone
            std::vector<channel::DownloadTask> rows;
            CLocalData::GetInstance().LoadDownloadTasksNotState("7", rows);
            return rows.empty();
        }));
        // Read only after the deletion is through, so that it covers the whole life of the
        // download.
        CHECK(folder.CountQuestionsOfUi() == 0);
        CHECK(std::filesystem::is_empty(path));
        for (const CModuleWindow* window : std::initializer_list<CModuleWindow*>{coming, there})
            platform::DestroyWindow(window->GetHWND());
        service.Control("DELETE", "weather");
        viewer.token.clear();
        viewer.is_vip = false;
    });
}
