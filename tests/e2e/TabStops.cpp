/*
 * Walks through the client with the Tab key and collects what a screen reader would say at each
 * stop, as the named group and the control's own name. Two stops that sound alike fail the test.
 * The lists are filled with entries that resemble each other, three episodes of one film and the
 * results of one search, because that is where names repeat.
 */
#include <doctest/doctest.h>

#include <algorithm>
#include <set>

#include "tests/e2e/Downloading.h"
#include "tests/e2e/Searching.h"

using namespace e2e;

namespace {

// What a screen reader says where the keyboard is: the group, and the control in it.
std::string Said(const desktop::Element& stop)
{
    // Climbs past parents without a name to the nearest one that has one.
    desktop::Element group = stop.Parent();
    while (group && group.Name().empty())
        group = group.Parent();
    return group.Name() + ": " + stop.Name();
}

// From the next stop on.
std::vector<std::string> WalkByTab(Viewer& viewer, int stops)
{
    std::vector<std::string> said;
    // The stop where the walk begins is not recorded, just those that Tab leads to.
    for (desktop::Element from = viewer.reader.Focused(); stops > 0; --stops) {
        viewer.screen.Key("Tab");
        desktop::Element now;
        // The old stop must also have lost the keyboard, or a slow change would be read as the
        // same stop twice.
        REQUIRE(WaitUntil([&] { return (now = viewer.reader.Focused()) && !from.Has("focused"); }));
        said.push_back(Said(from = now));
    }
    return said;
}

void CheckAllDiffer(const std::vector<std::string>& said)
{
    // Inserting words that are already known gives false, and the message names them.
    std::set<std::string> known;
    for (const std::string& words : said)
        CHECK_MESSAGE(known.insert(words).second, words);
}

} // namespace

TEST_CASE("By ear, each stop of the Tab key is told from those around it")
{
    Viewer viewer;
    const std::string user = std::to_string(SignIn(viewer, "tor@example.org").userId);
    // Three rows that share the title and differ in the episode, with ids 1001001 to 1001003.
    AskDatabase("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<3) INSERT INTO download SELECT " +
                user +
                ",1001,1001000+i,'Lantern Tide','',i,'','QUIBO_LD',1,'','','0','0','','',CURRENT_TIMESTAMP,'' FROM n");
    // Keeps the films from arriving, so that the downloads are still in the list during the walk.
    viewer.service.Spoil(R"({"path": "/films/*", "delay": 60000})");
    Client client;
    WaitForFirstPage(viewer);
    const auto names_film = [&] { // which changes every few seconds
        return Said(viewer.reader.Find("banner_btn")) == viewer.reader.Find("hot_drama_title").Text() + ": Play";
    };
    CHECK(WaitUntil(names_film));

    ShowDownloads(viewer);
    Use(viewer, "downloading");
    REQUIRE(Comes(viewer, "delete_download"));
    viewer.reader.Find("downloading").TakeFocus();
    const std::vector<std::string> downloads = WalkByTab(viewer, 9);
    CheckAllDiffer(downloads);
    // Two stops for each of the three downloads. The other three of the nine belong to no
    // download.
    CHECK(std::ranges::count_if(downloads, [](const auto& said) { return said.starts_with("Lantern Tide"); }) == 6);

    Search(viewer, L"lantern");
    REQUIRE(viewer.reader.Find("related_title", kLong));
    viewer.screen.Key("Down");
    const std::string first = viewer.reader.Find("title_txt").Text();
    // A result's group and its control carry the same title, hence the name twice.
    REQUIRE(WaitUntil([&] { return Said(viewer.reader.Focused()) == first + ": " + first; }));
    CheckAllDiffer(WalkByTab(viewer, 30));
}
