/*
 * Gives a film comments made of white blocks and finds them again in the pixels of the screen. The
 * case follows them as they move, stand still in a pause, and vanish and return with the switch.
 * Positions are counted from the left edge of the picture's box, and each look takes a new copy of
 * the screen.
 */
#include <doctest/doctest.h>

#include <thread>

#include "tests/e2e/Films.h"
#include "utility/FileSystem.h"

namespace {

// The test's comment is a row of white blocks, which no film has.
std::string CommentFile()
{
    std::string comments;
    // One comment every 3 seconds from 0 to 198, which makes 67. The quotes keep their backslashes
    // because the list is put inside a JSON string later.
    for (int second = 0; second < 200; second += 3)
        comments += R"(,{\"d\": \"████████████\", \"p\": \")" + std::to_string(second) + R"(,\"})";
    // Drops the comma before the first comment.
    return "[" + comments.substr(1) + "]";
}

// Where such rows begin, in the first lane.
std::vector<int> FindComments(e2e::Viewer& viewer)
{
    const RECT picture = viewer.reader.FindNow("danmu_tracks_window_box").Place();
    // The film is taken as 16:9, centred in its box, and the line lies 28 pixels below its upper
    // edge. In a box of 1280 by 800 the film is 720 high, so the line is at 40 + 28 = 68.
    const int middle = picture.top + (picture.bottom - picture.top - (picture.right - picture.left) * 9 / 16) / 2 + 28;
    const std::vector<std::uint32_t> pixels =
        viewer.screen.Look({picture.left, middle, picture.right, middle + 1}).pixels;
    std::vector<int> places;
    int run = 0;
    for (std::size_t x = 0; x < pixels.size(); ++x) {
        run = desktop::IsNear(pixels[x], 0xEBEBEB, 12) ? run + 1 : 0;
        // Equality reports a run once, at its eighth pixel: one that starts at 500 gives 507. The
        // next place counts from 808 on, so the gaps between the blocks of one comment don't make
        // new ones.
        if (run == 8 && (places.empty() || static_cast<int>(x) > places.back() + 300))
            places.push_back(static_cast<int>(x));
    }
    return places;
}

} // namespace

TEST_CASE("Comments cross the picture, stand in a pause and go with the switch")
{
    e2e::Viewer viewer;
    // The wildcard would match the first path as well, so that one gets its own empty answer.
    viewer.service.Spoil(
        R"([{"path": "/danmu/5.1-version/realTimeList", "body": "{}"}, {"path": "/danmu/*", "body": ")" +
        CommentFile() + "\"}]");
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    REQUIRE(e2e::WaitForPicture(viewer, film));
    const auto wait_for = [&](const std::function<bool(const std::vector<int>&)>& wanted) {
        return e2e::WaitUntil([&] { return wanted(FindComments(viewer)); }, 60000);
    };
    REQUIRE(wait_for([](const auto& places) { return !places.empty(); }));
    // places[0] is the leftmost, so a comment has to get near the left edge and not just appear.
    REQUIRE(wait_for([](const auto& places) { return !places.empty() && places[0] < 300; }));

    REQUIRE(e2e::ClickInPlayer(viewer, "play_ctrl"));
    // The button is named after what it would do next, so "Play" means that the film is paused.
    REQUIRE(e2e::WaitUntil([&] { return viewer.reader.FindNow("play_ctrl").Name() == "Play"; }, 60000));
    std::vector<int> standing;
    CHECK(e2e::WaitUntil(
        [&] {
            standing = FindComments(viewer);
            std::this_thread::sleep_for(std::chrono::seconds(1));
            // Two looks a second apart must agree, and not by both being empty.
            return !standing.empty() && FindComments(viewer) == standing;
        },
        20000));

    // One click moves the switch one state on, so the calls below have to keep the order
    // selection, off, all.
    const auto step_to = [&](const std::string& name) {
        REQUIRE(e2e::ClickInPlayer(viewer, "danmu_ctrl"));
        REQUIRE(e2e::WaitUntil([&] { return viewer.reader.FindNow("danmu_ctrl").Name() == name; }, 20000));
    };
    const std::string files = "/danmu/" + film.id + "/" + film.id + "001";
    step_to("Bullet comments: a selection");
    // The selection is a file of its own, fetched when it is first chosen.
    CHECK(viewer.service.WaitForRequest(files + ".simplified.json", 1, 60000));
    step_to("Bullet comments: off");
    CHECK(wait_for([](const auto& places) { return places.empty(); }));
    CHECK(e2e::WaitUntil([] {
        std::string settings;
        using utility::fs::FileSystem;
        FileSystem::load_local_string_file(FileSystem::get_appdata_dir() + L"VemoClient.json", settings);
        return settings.find(R"("danmu_switch":2)") != std::string::npos;
    }));

    // They come back from the cache.
    step_to("Bullet comments: all");
    CHECK(wait_for([](const auto& places) { return !places.empty(); }));
    // The one request is from the first showing; switching back added none.
    CHECK(viewer.service.CountRequests(files + ".json") == 1);
}
