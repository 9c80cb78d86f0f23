/*
 * Goes from typed words to a playing episode: by keys alone, by a suggestion and the list of
 * episodes, and with an input method. Each case starts the client, waits until it has asked for
 * its search proposals and then types into the search field. The episode that plays is recognised
 * by its picture, so a wrong choice on the way shows at the end.
 */
#include "tests/desktop/InputMethod.h"
#include "tests/e2e/Searching.h"

using e2e::kLong;
using e2e::kSearch;

TEST_CASE("From a typed word to a playing episode, by the keyboard alone")
{
    e2e::Viewer viewer;
    e2e::Client client;
    WaitForStart(viewer);
    Search(viewer, L"nine lant");
    REQUIRE(FirstResultIs(viewer, "Nine Lanterns Down"));
    CHECK(viewer.reader.Find("related_title", kLong));
    CHECK(viewer.reader.Find("simple_title"));

    // its title, "Play", the offer, episodes 1, 2 and 3
    for (const char* key : {"Down", "Tab", "Tab", "Tab", "Tab", "Tab", "Return"})
        viewer.screen.Key(key);
    CHECK(e2e::WaitForPicture(viewer, e2e::FilmOf(viewer, "1039", 3)));
    CHECK(viewer.service.CountRequests(kSearch) == 2); // for the word, and for what follows its few results
}

TEST_CASE("A suggestion leads to its title, and its list of episodes to one of them")
{
    e2e::Viewer viewer;
    e2e::Client client;
    WaitForStart(viewer);
    Type(viewer, L"九盏");
    REQUIRE(viewer.reader.Find("suggestion", kLong));
    // The next suggestions come five seconds late, but the old ones must be gone within three. So
    // the typed letter itself has to remove them, not the answer to it.
    viewer.service.Spoil(R"({"path": "/cms/pc/search/searchLenovo", "times": 1, "delay": 5000})");
    viewer.screen.Key("Down"); // and back by the next letter
    viewer.screen.Type(L"x");
    CHECK(e2e::WaitUntil([&] { return !viewer.reader.Find("suggestion", 0); }, 3000)); // it was for the words before
    // The letter was typed while the list had been entered, and still has to land behind the words
    // in the field.
    CHECK(viewer.reader.Find("main_search_edit").Text() == "九盏x");
    viewer.screen.Key("BackSpace");
    REQUIRE(viewer.reader.Find("suggestion", kLong));
    for (const char* key : {"Down", "Return"})
        viewer.screen.Key(key);
    REQUIRE(FirstResultIs(viewer, "Nine Lanterns Down"));

    viewer.service.Spoil(R"({"path": "/cms/pc/movieDrama/queryEpisodeList", "times": 1, "code": "B0001"})");
    REQUIRE(viewer.Click("all_episodes"));
    // The refusal is meant for the first request alone, so this waits until it is used up before
    // the button is clicked again.
    REQUIRE(viewer.service.WaitForRequest("/cms/pc/movieDrama/queryEpisodeList", 1, kLong));
    // The window is not left dimmed: a click comes through.
    REQUIRE(e2e::WaitUntil(
        [&] { return viewer.Click("all_episodes") && viewer.reader.Find("listed_episode_24", 3000); }, kLong));
    REQUIRE(viewer.Click("listed_episode_2"));
    CHECK(e2e::WaitForPicture(viewer, e2e::FilmOf(viewer, "1039", 2)));
}

TEST_CASE("A word of an input method that begins in the list below the search field goes on in the field")
{
    e2e::Viewer viewer;
    // Stands before the client, so that the input method is already there when the client starts.
    const desktop::InputMethod method;
    e2e::Client client;
    WaitForStart(viewer);
    REQUIRE(viewer.Click("main_search_edit"));
    REQUIRE(viewer.reader.Find("hot_box", kLong));
    viewer.screen.Key("Down");
    // The field must have lost the focus before the key is sent, or the word would begin in the
    // field and not in the list.
    REQUIRE(e2e::WaitUntil([&] { return !viewer.reader.Find("main_search_edit").Has("focused"); }, 5000));
    viewer.screen.Key("n");
    // Exactly one: the key that moves the focus back is neither lost to the input method nor given
    // to it twice.
    CHECK(e2e::WaitUntil([&] { return method.GetKeyCount() == 1; }, 5000));
    viewer.screen.Key("space");
    CHECK(e2e::WaitUntil([&] { return viewer.reader.Find("main_search_edit").Text() == "中"; }, 5000));
}
