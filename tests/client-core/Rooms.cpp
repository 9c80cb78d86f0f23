/*
 * Holds the sources to a table of which folder may include from which. The test walks the folders,
 * assigns each source file and each quoted include to a room through RoomOf, and looks the pair up
 * in the table.
 */
#include <doctest/doctest.h>

#include <filesystem>
#include <fstream>
#include <set>

namespace fs = std::filesystem;

namespace {

struct Room {
    std::string folder;
    // Not followed further: report may use ZQClient, which uses player, yet report itself may not
    // include from player.
    std::set<std::string> uses; // beside itself
};

// docs/architecture.md tells why. In the client a room is found by its longest folder.
const Room kRooms[] = {
    {"platform", {}},
    {"utility", {"platform"}},
    {"uikit", {"platform"}},
    {"player", {"platform", "utility"}},
    {"SimplePlayer", {"platform", "utility", "player", "uikit"}},
    {"ZimZimService", {"utility"}},
    {"report", {"platform", "utility", "uikit", "ZQClient"}},
    {"standin", {}},
    {"ZQClient", {"platform", "utility", "player", "uikit", "SimplePlayer"}},
    {"ZQClient/ui", {"platform", "utility", "player", "uikit", "SimplePlayer", "ZQClient"}},
    {"ZQClient/frame", {"platform", "utility", "player", "uikit", "SimplePlayer", "ZQClient", "ZQClient/ui"}},
    {"ZQClient/main",
     {"platform", "utility", "player", "uikit", "SimplePlayer", "ZQClient", "ZQClient/ui", "ZQClient/frame"}},
};

// The longest matching folder wins, so ZQClient/ui/a.h belongs to ZQClient/ui and not to ZQClient.
// The added slash keeps a folder whose name merely begins alike from matching. Gives null when no
// room fits.
const Room* RoomOf(const std::string& file)
{
    const Room* found = nullptr;
    for (const Room& room : kRooms)
        if (file.starts_with(room.folder + "/") && (!found || room.folder.size() > found->folder.size()))
            found = &room;
    return found;
}

} // namespace

TEST_CASE("A room includes only what it may use")
{
    int count = 0;
    for (const Room& top : kRooms) {
        // The walk through the top folder reaches the nested rooms too; taking them again would
        // check their files twice.
        if (top.folder.find('/') != std::string::npos)
            continue;
        for (const auto& entry : fs::recursive_directory_iterator(fs::path(VEMO_SOURCES) / top.folder)) {
            if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp")
                continue;
            const std::string file = fs::relative(entry.path(), VEMO_SOURCES);
            const Room* room = RoomOf(file);
            std::ifstream source(entry.path());
            for (std::string line; std::getline(source, line);) {
                if (!line.starts_with("#include \""))
                    continue;
                // The text before the path has 10 characters. In #include "a/b.h" the last quote
                // is at 15, which leaves 5 characters: a/b.h.
                const std::string included = line.substr(10, line.rfind('"') - 10);
                const Room* from = RoomOf(included);
                CAPTURE(file);
                CAPTURE(included);
                REQUIRE(from); // written from the root
                CHECK((from == room || room->uses.contains(from->folder)));
                ++count;
            }
        }
    }
    // Keeps the test from passing because the walk or the pattern found next to nothing.
    CHECK(count > 1000);
}
