#include "tests/e2e/Downloading.h"

using namespace e2e;

TEST_CASE("A downloaded episode plays after a new start with the service gone, and its progress is kept")
{
    Viewer viewer;
    SignIn(viewer, "tor@example.org");
    Film film;
    {
        Client client;
        film = FilmOf(viewer, ClickFirstPoster(viewer).id, 2);
        REQUIRE(WaitForPicture(viewer, FilmOf(viewer, film.id, 1)));
        AskForDownload(viewer, 2);
        REQUIRE(ClosePlayer(viewer));
        REQUIRE(WaitUntil([] { return CountFinishedDownloads() == 1; }, kWholeEpisode));
    }
    Client client;
    ShowDownloads(viewer);
    viewer.service.Stop();
    Use(viewer, "expand_sub_episodes");
    Use(viewer, "play");
    REQUIRE(WaitForPicture(viewer, film));
    const std::string progress = "SELECT POSITION FROM play_history WHERE EPISODE_ID = " + film.id + "002";
    REQUIRE(WaitUntil([&] { return AskDatabase(progress) > 0; }, kPatience));

    REQUIRE(ClosePlayer(viewer));
    std::filesystem::remove_all(utility::fs::FileSystem::get_video_dir());
    Use(viewer, "play");
    CHECK(Says(viewer, "notice_text", "does not exist"));
}
