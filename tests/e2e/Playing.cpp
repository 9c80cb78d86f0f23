#include <doctest/doctest.h>

#include <boost/json.hpp>
#include <soci/soci.h>

#include "ZQClient/data/local/LocalData.h"
#include "platform/window/Window.h"
#include "tests/e2e/Viewer.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

// Which episode plays is told by the ribbon at the left edge of its picture.
namespace {

constexpr const char* kAddresses = "/media/pc/getPlayInfo";

struct Film {
    std::string id;
    std::uint32_t colour = 0;
    int seconds = 0;
};

boost::json::value Ask(e2e::Viewer& viewer, const std::string& what)
{
    return boost::json::parse(viewer.service.Control(what));
}

Film FilmOf(e2e::Viewer& viewer, const std::string& album, int episode)
{
    const boost::json::value answer = Ask(viewer, "film?id=" + album + "&episode=" + std::to_string(episode));
    const std::string colour = boost::json::value_to<std::string>(answer.at("colour"));
    return {album, static_cast<std::uint32_t>(std::stoul(colour.substr(1), nullptr, 16)),
            boost::json::value_to<int>(answer.at("seconds"))};
}

std::wstring DatabaseFile()
{
    return utility::fs::FileSystem::get_appdata_dir() + L"zqclient.db";
}

channel::HistoryAlbumStruct LastWatched()
{
    const auto rows = CLocalData(DatabaseFile()).LoadPlayHistory();
    return rows.empty() ? channel::HistoryAlbumStruct() : rows.front();
}

bool Shows(e2e::Viewer& viewer, std::uint32_t colour)
{
    const RECT player = platform::GetWindowRect(platform::FindWindow(L"ZQClientPlayerUI", L""));
    return desktop::IsNear(viewer.screen.Look().At(player.left + 12, (player.top + player.bottom) / 2), colour, 24);
}

bool WaitForPicture(e2e::Viewer& viewer, const Film& film, int milliseconds = 20000)
{
    return e2e::WaitUntil([&] { return Shows(viewer, film.colour); }, milliseconds);
}

// Clicks the first poster of the first page and tells which film that is.
Film ClickFirstPoster(e2e::Viewer& viewer, int episode = 1)
{
    REQUIRE(viewer.MainWindow());
    REQUIRE(viewer.reader.Find("poster", 20000));
    const int before = viewer.service.CountRequests(kAddresses);
    REQUIRE(viewer.Click("poster"));
    REQUIRE(viewer.service.WaitForRequest(kAddresses, before + 1));
    const std::string request =
        boost::json::serialize(Ask(viewer, std::string("requests?path=") + kAddresses).as_array().back());
    const std::size_t id = request.find("contentId=") + 10;
    return FilmOf(viewer, request.substr(id, request.find_first_not_of("0123456789", id) - id), episode);
}

} // namespace

TEST_CASE("A click on a poster plays the film, and a killed client goes on where it stopped")
{
    e2e::Viewer viewer;
    int seen = 0;
    {
        e2e::Client client;
        const Film film = ClickFirstPoster(viewer);
        REQUIRE(WaitForPicture(viewer, film));
        REQUIRE(e2e::WaitUntil([&] { return (seen = LastWatched().progress) >= 6; }, 40000));
        client.Kill();
    }
    e2e::Client client;
    REQUIRE(WaitForPicture(viewer, ClickFirstPoster(viewer)));
    CHECK(e2e::WaitUntil([&] { return LastWatched().progress > seen; }, 20000));
}

TEST_CASE("A stream that breaks off or whose address has expired goes on by itself")
{
    e2e::Viewer viewer;
    // It breaks off once near its beginning, and never comes much faster than it is watched.
    viewer.service.Spoil(R"([{"path": "/films/*", "part": 0.004, "times": 1}, {"path": "/films/*", "rate": 100000}])");
    e2e::Client client;
    const Film film = ClickFirstPoster(viewer);
    REQUIRE(WaitForPicture(viewer, film, 40000));
    REQUIRE(e2e::WaitUntil([&] { return LastWatched().progress > 0; }, 20000));

    // Every stream ends, and every address given so far is worth nothing from now on.
    const int seen = LastWatched().progress;
    viewer.service.Stop();
    viewer.service.Start();
    viewer.service.Control("wishes", R"({"expired": "now"})");
    CHECK(viewer.service.WaitForRequest(kAddresses, 1, 60000));
    CHECK(e2e::WaitUntil([&] { return LastWatched().progress > seen + 15; }, 60000));
    CHECK(Shows(viewer, film.colour));
}

TEST_CASE("After the end of an episode the next one plays")
{
    e2e::Viewer viewer;
    std::string album;
    {
        e2e::Client client;
        album = ClickFirstPoster(viewer).id;
        REQUIRE(e2e::WaitUntil([&] { return LastWatched().contentId == album; }, 20000));
    }
    // The viewer had come to the last seconds.
    soci::session("sqlite3", utility::string::ws2s(DatabaseFile()))
        << "UPDATE play_history SET POSITION = DURATION - 14";
    e2e::Client client;
    REQUIRE(WaitForPicture(viewer, ClickFirstPoster(viewer)));
    CHECK(WaitForPicture(viewer, FilmOf(viewer, album, 2), 60000));
    CHECK(e2e::WaitUntil([] { return LastWatched().episodeNo == 2; }, 20000));
}
