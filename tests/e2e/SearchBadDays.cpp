/*
 * Tries the search with odd text, late answers, refused answers and a service that breaks off. The
 * cases compare what the service was asked with what the window shows, and mend the service by
 * stopping and starting it, which also ends what Spoil had set. The first case runs two clients
 * one after the other, because the remembered words have to outlive the first.
 */
#include "tests/e2e/Searching.h"

using e2e::kLong;
using e2e::kSearch;

TEST_CASE("What is typed is only text, and is remembered until the viewer clears it")
{
    e2e::Viewer viewer;
    // Has pieces that would come out changed if something on the way took them for a mark, a tag,
    // a format, an entity or an escape. The 1900 letters behind them would show a cut.
    const std::string odd = "[STRID_OK] <n> \"%s\" &amp; \\ 🎬" + std::string(1900, 'x');
    {
        e2e::Client client;
        WaitForStart(viewer);
        // What is copied along from a web page, unseen, is not searched for.
        REQUIRE(viewer.reader.Find("main_search_edit").SetText("\u200E" + odd + "\u00A0\uFEFF"));
        REQUIRE(viewer.Click("main_search_btn"));
        CHECK(viewer.reader.Find("empty_text", kLong));
        // Parsing undoes the escapes of JSON, so the comparison is with the plain text, without
        // the unseen signs around it.
        CHECK(boost::json::parse(LastRequest(viewer, kSearch)).at("searchKeyWord").as_string() == odd);
        Search(viewer, L"برلمان");
        CHECK(FirstResultIs(viewer, "Moss Parliament"));
    }
    // Taken before the second client starts, as the service counts on: after 3 requests the wait
    // below is for the sixth.
    const int asked = viewer.service.CountRequests("/cms/pc/search/hot/classify");
    e2e::Client client;
    REQUIRE(viewer.service.WaitForRequest("/cms/pc/search/hot/classify", asked + 3, 60000));
    REQUIRE(viewer.MainWindow());
    REQUIRE(viewer.Click("main_search_edit"));
    REQUIRE(viewer.reader.Find("recent_search", kLong));
    // The later search comes first, and the equality also rules out any further entry.
    CHECK(TextsIn(viewer, "history_client", "recent_search") == std::vector<std::string>{"برلمان", odd});
    REQUIRE(viewer.Click("clear_history_btn"));
    CHECK(e2e::WaitUntil([&] { return !viewer.reader.Find("history_box", 0); }, kLong));
    CHECK(viewer.reader.Find("hot_box"));
    viewer.screen.Type(L"moss"); // the click has not taken the keys from the box
    const desktop::Element box = viewer.reader.Find("main_search_edit");
    CHECK(e2e::WaitUntil([&] { return box.Text() == "moss"; }, kLong));
}

TEST_CASE("A search shows its own answer or that there was none, grows when scrolled, and leads back")
{
    e2e::Viewer viewer;
    // The viewer is in the box before there is anything to propose.
    viewer.service.Spoil(R"({"path": "/cms/pc/search/hot", "times": 1, "delay": 3000})");
    e2e::Client client;
    WaitForStart(viewer);

    // The first answer comes when the viewer wants something else, and the second never does.
    viewer.service.Spoil(R"([{"path": "/cms/pc/search/searchWithKeyWord", "times": 1, "delay": 3000},
                             {"path": "/cms/pc/search/searchWithKeyWord", "part": 0}])");
    // This search is sent off at once, and its answer is held back for three seconds while the
    // next lines replace the word.
    Search(viewer, L"moss");
    viewer.screen.Key("Control+a");
    viewer.screen.Type(L"the");
    viewer.screen.Key("Return");
    REQUIRE(e2e::WaitUntil(
        [&] {
            // Looked at in each round, because the late answer to the first word may arrive at any
            // time during the wait and must not be shown under the second.
            CHECK_FALSE(viewer.reader.FindNow("title_txt"));
            return static_cast<bool>(viewer.reader.Find("net_refresh", 0));
        },
        kLong));

    viewer.service.Stop();
    viewer.service.Start(); // with a clear sky
    REQUIRE(viewer.Click("net_refresh"));
    REQUIRE(viewer.reader.Find("title_txt", kLong));
    const POINT results = e2e::MiddleOf(viewer.reader.Find("title_txt"));
    // Turns the wheel before each look at the condition, so the list moves on until the condition
    // holds or the time is up.
    const auto scroll_until = [&](const std::function<bool()>& condition) {
        return e2e::WaitUntil([&] { return viewer.screen.Wheel(results, -5), condition(); }, kLong);
    };
    viewer.service.Spoil(R"({"path": "/cms/pc/search/searchWithKeyWord", "code": "A0404"})");
    CHECK(scroll_until([&] { return static_cast<bool>(viewer.reader.Find("label2", 0)); })); // "Try again"
    viewer.service.Stop();
    viewer.service.Start();
    CHECK(scroll_until([&] { return !viewer.reader.Find("label2", 0); }));
    CHECK(scroll_until([&] { return LastRequest(viewer, kSearch).find(R"("sort":"20")") != std::string::npos; }));

    REQUIRE(viewer.Click("return"));
    CHECK(e2e::WaitUntil([&] { return !viewer.reader.Find("return", 0); }, kLong));
    CHECK(viewer.reader.Find("main_search_edit").Text().empty());
}

TEST_CASE("The strip about a list that does not go on leaves a field its keys, however long the pause in typing")
{
    e2e::Viewer viewer;
    e2e::Client client;
    WaitForStart(viewer);
    Search(viewer, L"the");
    REQUIRE(viewer.reader.Find("title_txt", kLong));
    viewer.service.Spoil(R"({"path": "/cms/pc/search/searchWithKeyWord", "code": "A0404"})");
    // The condition never holds, so this is just a pause of three and a half seconds between two
    // parts of one word; its result is of no interest.
    e2e::WaitUntil([] { return false; }, 3500);
    const POINT results = e2e::MiddleOf(viewer.reader.Find("title_txt"));
    REQUIRE(e2e::WaitUntil(
        [&] {
            viewer.screen.Wheel(results, -5);
            return static_cast<bool>(viewer.reader.Find("label2", 0)); // "Try again"
        },
        kLong));
    // Together with the first part this makes "there", but only if the strip has not taken the
    // focus and the old text is not selected.
    viewer.screen.Type(L"re");
    CHECK(e2e::WaitUntil([&] { return viewer.reader.Find("main_search_edit").Text() == "there"; }));
}
