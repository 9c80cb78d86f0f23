/*
 * Follows downloads through the client, its database and the service, first for one finished
 * episode and then for a long queue. The first test needs a whole download in one run of the
 * client before a second run plays it with the service stopped. The second writes its queue
 * straight into the database before the client starts, and ends the membership while the queue is
 * at work.
 */
#include "tests/e2e/Downloading.h"

using namespace e2e;

TEST_CASE("A downloaded episode plays after a new start with the service gone, and its progress stays its viewer's")
{
    Viewer viewer;
    const std::string user = std::to_string(SignIn(viewer, "tor@example.org").userId);
    Film film;
    {
        Client client;
        // Kept outside the block because the second client has to show the same picture. The
        // player opens on episode 1, while episode 2 is the one downloaded.
        film = FilmOf(viewer, ClickFirstPoster(viewer).id, 2);
        REQUIRE(WaitForPicture(viewer, FilmOf(viewer, film.id, 1)));
        AskForDownload(viewer, 2);
        REQUIRE(ClosePlayer(viewer));
        REQUIRE(WaitUntil([] { return CountFinishedDownloads() == 1; }, kWholeEpisode));
    }
    viewer.service.Control("sign-out", R"({"email": "tor@example.org"})"); // which the client can't know yet
    viewer.service.Stop();
    Client client;
    Use(viewer, "main_download_btn");
    Use(viewer, "expand_sub_episodes");
    Use(viewer, "play");
    REQUIRE(WaitForPicture(viewer, film));
    const std::string progress =
        "SELECT POSITION FROM play_history WHERE UID = " + user + " AND EPISODE_ID = " + film.id + "002";
    REQUIRE(WaitUntil([&] { return AskDatabase(progress) > 0; }, kPatience));

    REQUIRE(ClosePlayer(viewer));
    Use(viewer, "delete"); // it may, too: nobody has signed out
    Use(viewer, "msg_box_btn_cancel");
    REQUIRE(Goes(viewer, "msg_box_btn_cancel"));
    const std::filesystem::path folder = utility::fs::FileSystem::get_video_dir();
    const std::filesystem::path elsewhere = folder.parent_path().parent_path() / "elsewhere";
    // Moving the folder away makes the file missing while its entry in the list stays. It is moved
    // back below, and the same entry has to play again.
    std::filesystem::rename(folder, elsewhere);
    Use(viewer, "play");
    CHECK(Says(viewer, "notice_text", "does not exist"));
    REQUIRE(ClosePlayer(viewer));
    std::filesystem::rename(elsewhere, folder);

    Use(viewer, "play");
    REQUIRE(WaitForPicture(viewer, film));
    viewer.service.Start();
    REQUIRE(viewer.service.WaitForRequest("/home/pc/navigationBar", 1, kPatience));
    // Read once the client has reached the service again. The position has to grow by more than 5
    // from here, so progress saved earlier is not enough.
    const int known = AskDatabase(progress);
    CHECK(WaitUntil([&] { return AskDatabase(progress) > known + 5; }, kPatience));
    // No progress may have been stored without a viewer's id during the time without service.
    CHECK(AskDatabase("SELECT COUNT(*) FROM play_history WHERE UID = ''") == 0);
}

TEST_CASE("A membership that ends is all that a long queue speaks of, and the service is left in peace")
{
    Viewer viewer;
    const std::string user = std::to_string(SignIn(viewer, "tor@example.org").userId);
    // The recursion counts from 1 and adds while i is below 400, which gives 400 rows with the
    // episodes 1001001 to 1001400.
    AskDatabase(
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<400) INSERT INTO download SELECT " +
        user + ",1001,1001000+i,'Lantern Tide','',i,'','QUIBO_LD',1,'','','0','0','','',CURRENT_TIMESTAMP,'' FROM n");
    // Holds the first film request for nine seconds before it fails, which leaves time to end the
    // membership while that download is under way.
    viewer.service.Spoil(R"({"path": "/films/*", "times": 1, "delay": 9000, "status": 404})");
    Client client;
    ShowDownloads(viewer);
    Use(viewer, "downloading");
    REQUIRE(viewer.service.WaitForRequest("/app/drama/download"));
    viewer.service.Control("sign-in", R"({"email": "tor@example.org", "days": 0})");

    const auto count_rows = [&](const std::string& words) {
        int count = 0;
        for (const desktop::Element& window : viewer.reader.Windows())
            for (const desktop::Element& status : window.FindAll("speed"))
                count += status.Text().find(words) != std::string::npos;
        return count;
    };
    CHECK(WaitUntil([&] { return count_rows("VIP") == 1; }, kPatience));
    CHECK(count_rows("can't be downloaded") == 0);
    // Asking for each of the 400 entries in turn would go far beyond three requests.
    CHECK(viewer.service.CountRequests("/app/drama/download") <= 3);
}
