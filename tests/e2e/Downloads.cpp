#include <doctest/doctest.h>
#include <soci/soci.h>

#include <fstream>
#include <random>

#include "tests/e2e/Films.h"
#include "tests/e2e/SignIn.h"
#include "tests/e2e/Watched.h"
#include "utility/Encrypt.h"

namespace fs = std::filesystem;
using channel::DownloadTask;

namespace {

// Mira, as a member. Gives her id.
std::string SignInMember(e2e::Viewer& viewer)
{
    viewer.service.Control("sign-in", R"({"email": "mira@example.org", "days": 30})");
    return std::to_string(e2e::SignIn(viewer).userId);
}

std::vector<DownloadTask> Finished(const std::string& user)
{
    std::vector<DownloadTask> tasks;
    CLocalData(e2e::DatabaseFile()).LoadDownloadTasks(user, channel::DOWNLOAD_STATE_FINISHED, tasks);
    return tasks;
}

void ShowDownloads(e2e::Viewer& viewer)
{
    REQUIRE(viewer.MainWindow());
    REQUIRE(viewer.reader.Find("poster", 20000));
    REQUIRE(viewer.Click("main_download_btn"));
    REQUIRE(e2e::WaitUntil([&] { return viewer.reader.Find("vip_label", 0).operator bool(); }, 20000));
}

fs::path ServiceFile(const char* name)
{
    return fs::path(std::getenv("XDG_DATA_HOME")) / "vemo-standin/files" / name;
}

} // namespace

TEST_CASE("A downloaded episode plays after a new start with the service gone, and its progress is kept")
{
    e2e::Viewer viewer;
    const std::string user = SignInMember(viewer);
    e2e::Film film;
    {
        e2e::Client client;
        film = e2e::FilmOf(viewer, e2e::ClickFirstPoster(viewer).id, 2);
        REQUIRE(e2e::WaitForPicture(viewer, e2e::FilmOf(viewer, film.id, 1)));
        for (const char* control :
             {"download_btn", "download_quality_btn", "quality_QUIBO_LD", "download_episode_2", "start_download"})
            REQUIRE_MESSAGE(viewer.Click(control), control);
        REQUIRE(e2e::WaitUntil([&] { return Finished(user).size() == 1; }, 200'000));
    }
    CHECK(Finished(user).front().quality == "QUIBO_LD");

    e2e::Client client;
    ShowDownloads(viewer);
    viewer.service.Stop();
    REQUIRE(viewer.Click("expand_sub_episodes"));
    REQUIRE(viewer.Click("play"));
    REQUIRE(e2e::WaitForPicture(viewer, film));
    const auto has_progress = [&] {
        int rows = 0;
        soci::session("sqlite3", fs::path(e2e::DatabaseFile()))
            << "SELECT COUNT(*) FROM play_history WHERE POSITION > 0 AND EPISODE_ID = " << film.id << "002",
            soci::into(rows);
        return rows == 1;
    };
    CHECK(e2e::WaitUntil(has_progress, 40000));
}

TEST_CASE("A download that is cut and killed at random points ends as the server's file")
{
    e2e::Viewer viewer;
    const std::string user = SignInMember(viewer);
    const unsigned seed = std::random_device()();
    CAPTURE(seed);
    std::mt19937 random(seed);
    std::string bytes(12'000'000, 0);
    std::ranges::generate(bytes, [&] { return static_cast<char>(random()); });
    std::ofstream(ServiceFile("film"), std::ios::binary) << bytes;
    CLocalData(e2e::DatabaseFile())
        .InsertDownloadTask({.uid = user,
                             .seasonId = "1001",
                             .episodeId = "1001001",
                             .title = "Film",
                             .quality = "QUIBO_LD",
                             .state = channel::DOWNLOAD_STATE_NEW,
                             .sort = 1});
    viewer.service.Spoil(R"({"path": "/films/*", "location": "/files/film"})");
    const std::wstring folder = utility::fs::FileSystem::get_video_dir();
    const auto on_disk = [&] { return utility::fs::FileSystem::get_directory_size(folder); };

    for (int round = 0; round < 3; ++round) {
        const std::string part = std::to_string(0.03 + random() % 1000 / 10000.0);
        viewer.service.Spoil(R"({"path": "/files/film", "times": 1, "part": )" + part + "}");
        viewer.service.Spoil(R"({"path": "/files/film", "times": 1, "rate": 400000})");
        e2e::Client client;
        ShowDownloads(viewer);
        REQUIRE(viewer.Click("downloading"));
        REQUIRE(
            e2e::WaitUntil([&] { return viewer.reader.Find("speed", 0).Text().starts_with("The network"); }, 20000));
        const std::int64_t goal = on_disk() + 1 + random() % 600'000;
        REQUIRE(viewer.Click("start_download"));
        REQUIRE(e2e::WaitUntil([&] { return on_disk() >= goal; }, 20000));
    }
    e2e::Client client;
    ShowDownloads(viewer);
    REQUIRE(viewer.Click("downloading"));
    REQUIRE(e2e::WaitUntil([&] { return Finished(user).size() == 1; }, 30000));
    const std::wstring file = fs::path(Finished(user).front().localPath).wstring();
    CHECK(utility::encrypt::md5::GetMD5(file) == utility::encrypt::md5::GetMD5(bytes));

    REQUIRE(viewer.Click("downloaded"));
    REQUIRE(viewer.Click("expand_sub_episodes"));
    REQUIRE(viewer.Click("delete"));
    REQUIRE(viewer.Click("msg_box_btn_ok"));
    CHECK(e2e::WaitUntil([&] { return Finished(user).empty() && fs::is_empty(folder); }));
}
