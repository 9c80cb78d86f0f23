#include <doctest/doctest.h>

#include <algorithm>

#include <soci/soci.h>

#include "ZQClient/data/local/LocalData.h"
#include "platform/window/Window.h"
#include "tests/e2e/Films.h"
#include "tests/e2e/SignIn.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

namespace {

std::wstring DatabaseFile()
{
    return utility::fs::FileSystem::get_appdata_dir() + L"zqclient.db";
}

channel::HistoryAlbumStruct LastWatched()
{
    const auto rows = CLocalData(DatabaseFile()).LoadPlayHistory();
    return rows.empty() ? channel::HistoryAlbumStruct() : rows.front();
}

} // namespace

TEST_CASE("A click on a poster plays the film, and a killed client goes on where it stopped")
{
    e2e::Viewer viewer;
    int seen = 0;
    {
        e2e::Client client;
        const e2e::Film film = e2e::ClickFirstPoster(viewer);
        REQUIRE(e2e::WaitForPicture(viewer, film));
        REQUIRE(e2e::WaitUntil([&] { return (seen = LastWatched().progress) >= 6; }, 60000));
        client.Kill();
    }
    e2e::Client client;
    REQUIRE(e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer)));
    CHECK(e2e::WaitUntil([&] { return LastWatched().progress > seen; }, 60000));
}

TEST_CASE("A stream that breaks off or whose address has expired goes on by itself")
{
    e2e::Viewer viewer;
    // It breaks off once near its beginning, and never comes much faster than it is watched.
    viewer.service.Spoil(R"([{"path": "/films/*", "part": 0.004, "times": 1}, {"path": "/films/*", "rate": 100000}])");
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    REQUIRE(e2e::WaitForPicture(viewer, film, 40000));
    REQUIRE(e2e::WaitUntil([&] { return LastWatched().progress > 0; }, 20000));

    // Every stream ends, and every address given so far is worth nothing from now on.
    const int seen = LastWatched().progress;
    viewer.service.Stop();
    viewer.service.Start();
    viewer.service.Control("wishes", R"({"expired": "now"})");
    CHECK(viewer.service.WaitForRequest(e2e::kAddresses, 1, 60000));
    CHECK(e2e::WaitUntil([&] { return LastWatched().progress > seen + 15; }, 60000));
    CHECK(e2e::Shows(viewer, film.colour));
}

TEST_CASE("After the end of an episode the next one plays")
{
    e2e::Viewer viewer;
    std::string album;
    {
        e2e::Client client;
        album = e2e::ClickFirstPoster(viewer).id;
        REQUIRE(e2e::WaitUntil([&] { return LastWatched().contentId == album; }, 20000));
    }
    // The viewer had come to the last seconds.
    soci::session("sqlite3", utility::string::ws2s(DatabaseFile()))
        << "UPDATE play_history SET POSITION = DURATION - 14";
    e2e::Client client;
    REQUIRE(e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer)));
    CHECK(e2e::WaitForPicture(viewer, e2e::FilmOf(viewer, album, 2), 60000));
    CHECK(e2e::WaitUntil([] { return LastWatched().episodeNo == 2; }, 20000));
}

TEST_CASE("The next episode leaves the side bar where it is")
{
    e2e::Viewer viewer;
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    REQUIRE(e2e::WaitForPicture(viewer, film));
    // Beside the picture, below the buttons that the player itself has there.
    const RECT player = platform::GetWindowRect(platform::FindWindow(L"ZQClientPlayerUI", L""));
    const RECT sidebar{player.right - 300, player.top + 60, player.right, player.bottom};
    const auto shows_texts = [&] {
        const std::vector<std::uint32_t> pixels = viewer.screen.Look(sidebar).pixels;
        return std::ranges::any_of(pixels, [](std::uint32_t pixel) { return desktop::IsNear(pixel, 0xFFFFFF, 60); });
    };
    REQUIRE(e2e::WaitUntil(shows_texts));
    viewer.screen.MoveMouse({sidebar.left - 300, sidebar.top + 100}); // the controls come
    REQUIRE(viewer.Click("skip_ctrl"));
    REQUIRE(e2e::WaitForPicture(viewer, e2e::FilmOf(viewer, film.id, 2)));
    CHECK(e2e::WaitUntil(shows_texts));
}

TEST_CASE("The free part ends with the reason, and what does not load can be tried again")
{
    e2e::Viewer viewer;
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    REQUIRE(e2e::WaitForPicture(viewer, film));
    const auto choose = [&](const std::string& number) {
        for (desktop::Element button : viewer.reader.Find("selector_episode_list").Children())
            if (button.Text() == number)
                return button.Press();
        return false;
    };

    REQUIRE(choose("11"));
    const std::uint32_t paid = e2e::FilmOf(viewer, film.id, 11).colour;
    REQUIRE(e2e::WaitUntil([&] { return e2e::Shows(viewer, paid); }, 40000));
    CHECK(e2e::WaitUntil(
        [&] {
            viewer.screen.Key("Right");
            return static_cast<bool>(viewer.reader.Find("trywatch_tip_text", 500));
        },
        40000));
    REQUIRE(viewer.Click("replay"));
    CHECK(e2e::WaitUntil([&] { return e2e::Shows(viewer, paid); }, 40000));

    viewer.service.Spoil(R"({"path": "/films/*", "status": 404, "times": 40})");
    REQUIRE(choose("3"));
    REQUIRE(viewer.reader.Find("retry", 40000));
    viewer.service.Stop();
    viewer.service.Start(); // its bad day is over
    REQUIRE(viewer.Click("retry"));
    CHECK(e2e::WaitForPicture(viewer, e2e::FilmOf(viewer, film.id, 3)));
}

TEST_CASE("An installer that ends the client while a film plays leaves it knowing how far that was")
{
    constexpr UINT quit_from_installer = 0x8400;
    e2e::Viewer viewer;
    e2e::Client client;
    const HWND window = viewer.MainWindow();
    REQUIRE(e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer)));
    REQUIRE(e2e::WaitUntil([] { return LastWatched().progress > 0; }, 60000));
    const int saved = LastWatched().progress;
    REQUIRE(e2e::WaitUntil([&] { return e2e::ClockOf(viewer) > saved + 1; }, 60000));

    platform::PostMessage(window, quit_from_installer, 0, 0);
    CHECK(client.WaitForEnd() == 0);
    CHECK(LastWatched().progress > saved);
}

TEST_CASE("What a signed-in viewer watches reaches the service when the player closes")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    REQUIRE(e2e::WaitForPicture(viewer, film));
    e2e::WaitUntil([] { return false; }, 6000); // watches a little
    viewer.Click("close_player_btn");
    const std::string asked = "requests?path=/user/behavior/pc/history/addBatchLog";
    CHECK(e2e::WaitUntil([&] { return viewer.service.Control(asked).find(film.id) != std::string::npos; }, 60000));
}
