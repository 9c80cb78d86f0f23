/*
 * Downloads one film of 12 million random bytes over several runs of the client, the first three
 * of which end in mid-transfer, and checks that the last run completes exactly those bytes. The
 * runs share the download folder and the stored download, so each begins with what the one before
 * left on disk. At the end the film is deleted through the interface, which must clear both record
 * and folder.
 */
#include <fstream>
#include <random>

#include "tests/e2e/Downloading.h"
#include "utility/Encrypt.h"

using namespace e2e;
namespace fs = std::filesystem;

TEST_CASE("A download that is cut and killed at random points ends as the server's file")
{
    Viewer viewer;
    const std::string user = std::to_string(SignIn(viewer, "tor@example.org").userId);
    const unsigned seed = std::random_device()();
    CAPTURE(seed);
    std::mt19937 random(seed);
    std::string bytes(12'000'000, 0);
    std::ranges::generate(bytes, [&] { return static_cast<char>(random()); });
    std::ofstream(fs::path(std::getenv("XDG_DATA_HOME")) / "vemo-standin/files/film", std::ios::binary) << bytes;
    StoreDownload(user);
    viewer.service.Spoil(R"({"path": "/films/*", "location": "/files/film"})");
    const std::wstring folder = utility::fs::FileSystem::get_video_dir();
    const auto on_disk = [&] { return utility::fs::FileSystem::get_directory_size(folder); };

    for (int round = 0; round < 3; ++round) {
        // The remainder is taken before the division, so the part lies between 0.03 and 0.1299; a
        // remainder of 500 gives 0.08.
        const std::string part = std::to_string(0.03 + random() % 1000 / 10000.0);
        viewer.service.Spoil(R"({"path": "/files/film", "times": 1, "part": )" + part + "}");
        viewer.service.Spoil(R"({"path": "/files/film", "times": 1, "rate": 400000})");
        Client client;
        ShowDownloads(viewer);
        Use(viewer, "downloading");
        REQUIRE(Says(viewer, "speed", "The network failed"));
        // Measured before the restart and at least one byte above what is there, so that old data
        // alone can't meet it; at most 600,000 bytes more are asked for.
        const std::int64_t goal = on_disk() + 1 + random() % 600'000;
        Use(viewer, "start_download");
        if (round == 0)
            CHECK(Says(viewer, "speed", "KB/s"));
        REQUIRE(WaitUntil([&] { return on_disk() >= goal; }, 20000));
    }
    Client client;
    ShowDownloads(viewer);
    Use(viewer, "downloading");
    REQUIRE(WaitUntil([&] { return CountFinishedDownloads() == 1; }, 30000));
    const std::wstring file = fs::directory_iterator(folder)->path().wstring();
    CHECK(utility::encrypt::md5::GetMD5(file) == utility::encrypt::md5::GetMD5(bytes));

    Use(viewer, "downloaded");
    Use(viewer, "expand_sub_episodes");
    Use(viewer, "delete");
    Use(viewer, "msg_box_btn_ok");
    CHECK(WaitUntil([&] { return CountFinishedDownloads() == 0 && fs::is_empty(folder); }, kPatience));
}
