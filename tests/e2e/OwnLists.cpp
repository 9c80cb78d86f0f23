/*
 * Tests the lists a viewer keeps with the service, favourites and reminders, through loading,
 * paging, deleting, failures and a change of viewer. Keep fills a list on the service, OpenModule
 * opens its tab once the sign-in is through, and Cards reads what the window holds of it. Many
 * checks compare numbers of requests, so they note a count first and expect a certain number more.
 * Spoiled answers mostly hold for one request and have to be set before the click that sends it.
 */
#include <algorithm>
#include <iterator>
#include <set>
#include <thread>

#include "tests/e2e/AccountSteps.h"
#include "tests/e2e/Films.h"
#include "tests/e2e/SignIn.h"

using namespace e2e;

namespace {

constexpr const char* kFavourites = "collect_card_container";
constexpr const char* kLaunched = "launched_container";
constexpr const char* kFindFavourites = "/user/behavior/pc/favorites/findNew";

void Keep(Viewer& viewer, const std::string& list, int out, int coming = 0)
{
    const boost::json::value wish{{"email", "mira@example.org"}, {"list", list}, {"out", out}, {"coming", coming}};
    REQUIRE(viewer.service.Control("keep", boost::json::serialize(wish)) == std::to_string(out + coming));
}

// Those near the view: of a long list only they are there.
std::vector<desktop::Element> Cards(Viewer& viewer, const std::string& list)
{
    // The children of the container are rows, so the cards are strung together row by row. An
    // index such as 2 therefore means the third card of the list, however many fit beside each
    // other.
    std::vector<desktop::Element> cards;
    for (const desktop::Element& row : viewer.reader.FindNow(list).Children())
        std::ranges::copy(row.Children(), std::back_inserter(cards));
    return cards;
}

bool Holds(Viewer& viewer, const std::string& list, std::size_t count)
{
    // The number must match exactly, which suits short lists only; of 70 favourites fewer cards
    // than that exist at a time.
    return WaitUntil([&] { return Cards(viewer, list).size() == count; }, kPatience);
}

std::string TitleOf(Viewer& viewer, const std::string& list, std::size_t card)
{
    // Throws if the list has no such card, so callers first wait until it is filled.
    return Cards(viewer, list).at(card).FindAll("title").at(0).Text();
}

void ClickCard(Viewer& viewer, const std::string& list, std::size_t card)
{
    const RECT place = Cards(viewer, list).at(card).Place();
    // Aims at the middle of the width and 60 pixels below the upper edge: a card from 100 to 300
    // with its top at 200 is clicked at 200, 260. In edit mode this ticks the card, otherwise it
    // plays the title.
    viewer.screen.Click({(place.left + place.right) / 2, place.top + 60});
}

void OpenModule(Viewer& viewer, const std::string& tab)
{
    WaitForFirstPage(viewer);
    // The tab is opened only for a viewer who is signed in, as its lists belong to an account.
    REQUIRE(GetsSignedIn(viewer));
    REQUIRE(viewer.reader.Find("main_history_btn").Press()); // under the mouse its drop-down would ask for favourites
    Use(viewer, tab);
}

void DeleteTicked(Viewer& viewer, int count)
{
    // The number on the button is compared before anything is sent, so a tick too many ends the
    // test here. On return the question is closed, but the service need not have answered yet;
    // callers wait for that themselves.
    REQUIRE(Says(viewer, "delete", "(" + std::to_string(count) + ")"));
    Use(viewer, "delete");
    Use(viewer, "msg_box_btn_ok");
    REQUIRE(Goes(viewer, "msg_box_btn_ok"));
}

} // namespace

TEST_CASE("Favourites are deleted while the service fails once")
{
    Viewer viewer;
    SignIn(viewer);
    Keep(viewer, "favourites", 4);
    Client client;
    // Neither what can't be read nor a refusal is an empty list.
    viewer.service.Spoil(std::string(R"({"data": {"content": [7]}, "path": ")") + kFindFavourites +
                         "\", \"times\": 1}");
    viewer.service.Spoil(std::string(R"({"code": "A0404", "path": ")") + kFindFavourites + "\", \"times\": 1}");
    OpenModule(viewer, "collect");
    // This button belongs to the failure, so using it also shows that the spoiled answers were not
    // taken for an empty list.
    Use(viewer, "net_refresh");
    REQUIRE(Holds(viewer, kFavourites, 4));
    // Two spoiled answers and the good one make three.
    REQUIRE(viewer.service.WaitForRequest(kFindFavourites, 3));
    // Of the cards 0, 1 and 2 only number 1 is to go, after which these two titles must stand at 0
    // and 1.
    const std::string first = TitleOf(viewer, kFavourites, 0);
    const std::string third = TitleOf(viewer, kFavourites, 2);

    viewer.service.Spoil(R"({"path": "/user/behavior/pc/favorites/delete", "times": 1, "code": "B0001"})");
    Use(viewer, "edit");
    REQUIRE(Comes(viewer, "select_all"));
    ClickCard(viewer, kFavourites, 0);
    ClickCard(viewer, kFavourites, 1);
    DeleteTicked(viewer, 2);
    REQUIRE(viewer.service.WaitForRequest("/user/behavior/pc/favorites/delete"));
    // The button comes back when the failure has been dealt with. Counting the cards before that
    // would prove nothing.
    REQUIRE(WaitUntil([&] { return viewer.reader.Find("delete").Has("enabled"); }, kPatience));
    CHECK(Cards(viewer, kFavourites).size() == 4);

    // What the failed deletion named does not go with the next one.
    ClickCard(viewer, kFavourites, 0);
    // Cards 0 and 1 were still ticked after the failure. The click on 0 has taken its tick away,
    // which leaves one card to delete.
    DeleteTicked(viewer, 1);
    REQUIRE(Holds(viewer, kFavourites, 3));
    CHECK(TitleOf(viewer, kFavourites, 0) == first);
    CHECK(TitleOf(viewer, kFavourites, 1) == third);
    CHECK(viewer.service.CountRequests(kAddresses) == 0); // no tick has played anything

    // They stay when the service does not tell them again.
    viewer.service.Spoil(std::string(R"({"code": "A0404", "path": ")") + kFindFavourites + "\", \"times\": 1}");
    const int asked = viewer.service.CountRequests(kFindFavourites);
    Use(viewer, "main_refresh_btn");
    REQUIRE(viewer.service.WaitForRequest(kFindFavourites, asked + 1));
    // Waits two seconds for a change that must not come, since the refusal may be worked on a
    // little after the request is seen.
    CHECK_FALSE(WaitUntil([&] { return Cards(viewer, kFavourites).size() != 3; }, 2000));
    CHECK_FALSE(viewer.reader.Find("net_refresh", 0));

    // The service has the same, and outside the edit mode a click plays.
    Use(viewer, "main_refresh_btn");
    REQUIRE(viewer.service.WaitForRequest(kFindFavourites, asked + 2));
    REQUIRE(Goes(viewer, "tip")); // the loading toast
    CHECK(Cards(viewer, kFavourites).size() == 3);
    ClickCard(viewer, kFavourites, 1);
    CHECK(viewer.service.WaitForRequest(kAddresses, 1, kPatience));

    // What is taken back beside the film is gone when that ends.
    REQUIRE(viewer.reader.Find("selector_collect").Press());
    // The third request to delete: one failed, one took a card, and this one comes from the
    // player.
    REQUIRE(viewer.service.WaitForRequest("/user/behavior/pc/favorites/delete", 3, kPatience));
    REQUIRE(ClosePlayer(viewer));
    CHECK(Holds(viewer, kFavourites, 2));
}

TEST_CASE("What is deleted while a list of before is on its way goes all the same")
{
    Viewer viewer;
    SignIn(viewer);
    Keep(viewer, "reserved", 3);
    Client client;
    OpenModule(viewer, "subscribe");
    Use(viewer, "launched");
    REQUIRE(Holds(viewer, kLaunched, 3));
    // The list that is asked for on the way back to this tab takes six seconds. The deletion falls
    // into that time, and the late list must not keep the deleted card in place.
    viewer.service.Spoil(R"({"path": "/user/behavior/pc/reserve/myReserveList", "times": 1, "delay": 6000})");
    Use(viewer, "account_mgr");
    Use(viewer, "subscribe");
    Use(viewer, "edit");
    ClickCard(viewer, kLaunched, 0);
    DeleteTicked(viewer, 1);
    REQUIRE(viewer.service.WaitForRequest("/user/behavior/pc/reserve/cancelBatch"));
    CHECK(Holds(viewer, kLaunched, 2));
}

TEST_CASE("Who could not be signed in yet is not told that they have no favourites")
{
    Viewer viewer;
    SignIn(viewer);
    Keep(viewer, "favourites", 4);
    // Stopped before the client starts, so that the stored sign-in can't be confirmed.
    viewer.service.Stop();
    Client client;
    Use(viewer, "main_download_btn");
    for (const std::string tab : {"subscribe", "collect"}) { // nor by what lies under the failure
        CAPTURE(tab);
        Use(viewer, tab);
        REQUIRE(Comes(viewer, "net_refresh"));
        // The failure box shares its parent with the other contents of the page. Exactly this one
        // child may be visible, or an empty list would show through as if it were the truth.
        const desktop::Element failure = viewer.reader.Find("net_disconnect_box");
        for (const desktop::Element& part : failure.Parent().Children())
            CHECK(part.Has("visible") == (part.Id() == failure.Id()));
    }
    Use(viewer, "net_refresh");
    // The service is still stopped, so trying again must leave the failure where it is.
    CHECK_FALSE(WaitUntil([&] { return !viewer.reader.Find("net_refresh", 0); }, 1000));
    viewer.service.Start();
    // No click follows the start of the service: the client has to sign in and fetch the list by
    // itself.
    CHECK(Holds(viewer, kFavourites, 4));
}

TEST_CASE("Favourites come page by page, and a page that fails leaves the others")
{
    Viewer viewer;
    SignIn(viewer);
    Keep(viewer, "favourites", 70);
    Client client;
    OpenModule(viewer, "collect");
    REQUIRE(WaitUntil([&] { return !Cards(viewer, kFavourites).empty(); }, kPatience));
    // Only a point for the wheel is taken from this card. It stays good when the card itself has
    // scrolled away.
    const RECT place = Cards(viewer, kFavourites).at(0).Place();
    viewer.service.Spoil(std::string(R"({"code": "A0404", "path": ")") + kFindFavourites + "\", \"times\": 1}");
    const int first_page = viewer.service.CountRequests(kFindFavourites);
    CHECK(WaitUntil(
        [&] {
            viewer.screen.Wheel({place.left + 40, place.top + 40}, -10);
            REQUIRE(!Cards(viewer, kFavourites).empty());
            // One request for the next page is refused and one repeats it. The pages loaded before
            // must stay meanwhile, which the line above checks in every round.
            return viewer.service.CountRequests(kFindFavourites) == first_page + 2;
        },
        60000));
    Use(viewer, "edit");
    Use(viewer, "select_all");
    // Everything is ticked, including cards that have no element because they are far from the
    // view.
    CHECK(Says(viewer, "delete", "(70)"));
    Use(viewer, "edit_cancel");

    // With a film the service is asked who watches, unless it was just asked, and last what that viewer follows. It is
    // nobody new.
    std::this_thread::sleep_for(std::chrono::seconds(10));
    constexpr const char* last_question = "/user/behavior/pc/history/getBingeWatching";
    // Both counts are taken after the pause, so that questions left over from the start are not
    // mistaken for those of the film.
    const int lists = viewer.service.CountRequests(kFindFavourites);
    const int questions = viewer.service.CountRequests(last_question);
    viewer.screen.Wheel({place.left + 40, place.top + 40}, -100);
    const int bottom = platform::GetWindowRect(viewer.MainWindow()).bottom;
    // The last card has to lie wholly above the lower edge of the window before it can be clicked.
    REQUIRE(WaitUntil([&] { return Cards(viewer, kFavourites).back().Place().bottom < bottom; }));
    ClickCard(viewer, kFavourites, Cards(viewer, kFavourites).size() - 1);
    CHECK(viewer.service.WaitForRequest(last_question, questions + 1, 60000));
    // The question waited for above comes last, so a new request for the favourites would already
    // be counted.
    CHECK(viewer.service.CountRequests(kFindFavourites) == lists);
}

TEST_CASE("All favourites can be reached, and the viewer finds the same place after a look at another tab")
{
    Viewer viewer;
    SignIn(viewer);
    viewer.service.Control("wishes", R"({"page": 8})"); // which does not fill the window
    Keep(viewer, "favourites", 90, 9);
    Client client;
    OpenModule(viewer, "collect");
    // More than one page of eight without any scrolling: the client has to go on loading until the
    // window is full.
    REQUIRE(WaitUntil([&] { return Cards(viewer, kFavourites).size() > 8; }, kPatience));
    const RECT place = Cards(viewer, kFavourites).at(0).Place();
    std::set<std::string> titles;
    // Gathers the titles seen so far, because only cards near the view exist at any moment. The
    // set counts a title once however often it is met, and the small turns of the wheel keep rows
    // from being skipped.
    const auto scroll_to = [&](std::size_t count) {
        return WaitUntil(
            [&] {
                viewer.screen.Wheel({place.left + 40, place.top + 40}, -2);
                for (const desktop::Element& title : viewer.reader.FindNow(kFavourites).FindAll("title"))
                    titles.insert(title.Text());
                return titles.size() >= count;
            },
            60000);
    };
    REQUIRE(scroll_to(40));
    // The list shrinks from 99 to 90 in the middle of the paging. If the first nine go when forty
    // are loaded, the entry at 49 moves to 40, and a page that starts at 40 leaves out those that
    // were at 40 to 48. Reaching 90 titles shows that such a gap gets closed.
    Keep(viewer, "favourites", 90); // on another device some of the first have gone
    REQUIRE(scroll_to(90));

    // Title and height of the first card on view, together as one text, so that both another order
    // and a shift by a few pixels count as a change. It is empty while no card shows.
    const auto seen = [&] {
        for (const desktop::Element& card : Cards(viewer, kFavourites))
            if (card.Has("showing"))
                return card.FindAll("title").at(0).Text() + " at " + std::to_string(card.Place().top);
        return std::string();
    };
    const std::string before = seen();
    Use(viewer, "subscribe");
    const int asked = viewer.service.CountRequests(kFindFavourites);
    viewer.service.Spoil(std::string(R"({"code": "B0001", "path": ")") + kFindFavourites + "\", \"times\": 1}");
    Use(viewer, "collect");
    // The first request on the return is refused and the second succeeds. Neither may move the
    // view, and no third may follow.
    REQUIRE(viewer.service.WaitForRequest(kFindFavourites, asked + 2, kPatience));
    CHECK_FALSE(WaitUntil([&] { return seen() != before; }, 2000));
    CHECK(viewer.service.CountRequests(kFindFavourites) == asked + 2);
}

TEST_CASE("A service that tells another total on each page is not asked for the favourites for ever")
{
    boost::json::array rules;
    // Each rule serves one answer, and they take turns: an even one gives the titles 1000 to 1059
    // with a total of 120, an odd one gives 1060 to 1119 with a total of 60 and the end flag.
    // Sixty of them would feed a client that never stops asking.
    for (int answer = 0; answer < 60; ++answer) {
        const int page = answer % 2;
        boost::json::array content;
        for (int i = 0; i < 60; ++i) {
            const std::string id = std::to_string(1000 + page * 60 + i);
            content.push_back({{"contentId", id},
                               {"title", id},
                               {"id", i + 1},
                               {"type", 1},
                               {"subType", ""},
                               {"coverHorizontalUrl", ""},
                               {"coverVerticalUrl", ""},
                               {"score", 8},
                               {"resourceNum", 1},
                               {"resourceStatus", 2},
                               {"cornerInfoList", boost::json::array()}});
        }
        rules.push_back({{"path", kFindFavourites},
                         {"times", 1},
                         {"data", {{"content", content}, {"endFlag", page == 1}, {"totalElements", 120 - page * 60}}}});
    }
    Viewer viewer;
    SignIn(viewer);
    Client client;
    viewer.service.Spoil(boost::json::serialize(rules));
    OpenModule(viewer, "collect");
    REQUIRE(WaitUntil([&] { return !Cards(viewer, kFavourites).empty(); }, kPatience));
    const RECT place = Cards(viewer, kFavourites).at(0).Place();
    CHECK(WaitUntil(
        [&] {
            viewer.screen.Wheel({place.left + 40, place.top + 40}, -10);
            // Two pages, read twice: the fall from 120 to 60 is worth one more pass. When the
            // second pass ends in the same way, the client has to leave it at that.
            return viewer.service.CountRequests(kFindFavourites) >= 4;
        },
        60000));
    Use(viewer, "edit");
    Use(viewer, "select_all");
    // Both pages are kept, although the last total spoke of 60.
    CHECK(Says(viewer, "delete", "(120)"));
    viewer.screen.Wheel({place.left + 40, place.top + 40}, -10);
    CHECK(viewer.service.CountRequests(kFindFavourites) == 4); // the second total looked like a loss
}

TEST_CASE("Reminders are taken back and deleted; nothing of a viewer shows for the next one")
{
    Viewer viewer;
    SignIn(viewer);
    Keep(viewer, "favourites", 2);
    Keep(viewer, "reserved", 3, 2);
    Client client;
    OpenModule(viewer, "subscribe");
    REQUIRE(Holds(viewer, "not_launched_container", 2));
    const desktop::Element coming = Cards(viewer, "not_launched_container").at(0);
    coming.FindAll("un_subscribe").at(0).Press();
    // The card is not removed when its reminder is taken back; it offers the opposite button, so
    // the same element can be asked again.
    CHECK(WaitUntil([&] { return coming.FindAll("subscribe").at(0).Has("showing"); }, kPatience));

    // The cards that were sent go, not those that are ticked when the answer comes.
    Use(viewer, "launched");
    Use(viewer, "edit");
    REQUIRE(Comes(viewer, "select_all"));
    const std::string second = TitleOf(viewer, kLaunched, 1);
    ClickCard(viewer, kLaunched, 0);
    viewer.service.Spoil(R"({"path": "/user/behavior/pc/reserve/cancelBatch", "delay": 2000})");
    DeleteTicked(viewer, 1);
    // The answer is held back for two seconds, and in that time another card gets its tick. The
    // title noted above belongs to this card, which must survive and move to the front.
    Cards(viewer, kLaunched).at(1).FindAll("select").at(0).Do("toggle");
    REQUIRE(Holds(viewer, kLaunched, 2));
    CHECK(TitleOf(viewer, kLaunched, 0) == second);

    Use(viewer, "account_mgr");
    REQUIRE(Says(viewer, "account_email", "mira@example.org"));
    Use(viewer, "collect");
    REQUIRE(Holds(viewer, kFavourites, 2));

    // The service never answers the sign-out.
    viewer.service.Spoil(R"({"path": "/auth/pc/fastLogout", "part": 0})");
    SignOut(viewer);
    REQUIRE(Comes(viewer, "login_email_edit"));
    // Used once after the sign-out and once after somebody else has signed in. Empty lists are
    // right both times, since only the first viewer was given entries.
    const auto check_nothing_is_left = [&] {
        CHECK(viewer.reader.FindNow("nick_name").Text() != "Mira Solenne");
        CHECK(viewer.reader.FindNow("account_email").Text() != "mira@example.org");
        for (const char* list : {kFavourites, kLaunched, "not_launched_container"})
            CHECK(Cards(viewer, list).empty());
    };
    check_nothing_is_left();

    const int asked = viewer.service.CountRequests(kFindFavourites);
    SignInByKeyboard(viewer, "tor@example.org", "ropes777");
    REQUIRE(GetsSignedIn(viewer));
    // Waits for the question on behalf of the new viewer, so that the lists are checked after they
    // were asked for again.
    CHECK(viewer.service.WaitForRequest(kFindFavourites, asked + 1, kPatience));
    CHECK(Says(viewer, "nick_name", "Tor Aske"));
    check_nothing_is_left();
    OpenUserCard(viewer);
    CHECK(viewer.reader.Find("tip_nick_name").Text() == "Tor Aske");
}

TEST_CASE("A title that has come out changes its tab while the viewer looks at the reminders")
{
    constexpr const char* kReminders = "/user/behavior/pc/reserve/myReserveList";
    // Two reminders, of which the second is always still to come with status 0. The first takes
    // the given status: 0 keeps it in that tab too, 1 moves it to the titles that are out.
    const auto answer = [&](int status) {
        return std::string(R"({"path": ")") + kReminders +
               R"(", "data": [{"id": 7, "contentId": "1039", "title": "Nine Lanterns Down", "status": )" +
               std::to_string(status) + R"(}, {"id": 8, "contentId": "1040", "title": "Later", "status": 0}]})";
    };
    Viewer viewer;
    SignIn(viewer);
    viewer.service.Spoil(answer(0));
    Client client;
    OpenModule(viewer, "subscribe");
    REQUIRE(Holds(viewer, "not_launched_container", 2));
    viewer.service.Clear("weather");
    viewer.service.Spoil(answer(1));
    const RECT tab = viewer.reader.Find("subscribe").Place();
    int moves = 0;
    CHECK(WaitUntil(
        [&] {
            // The pointer swings between two neighbouring pixels, left + 1 and left + 0, so every
            // round is a real movement. It stays 20 pixels below the tab and never changes the
            // page.
            viewer.screen.MoveMouse({tab.left + ++moves % 2, tab.bottom + 20});
            return Cards(viewer, "not_launched_container").size() == 1;
        },
        120000)); // the list counts as new for a minute
    // No click counts at first in what has changed by itself.
    CHECK(WaitUntil([&] { return viewer.Click("launched") && Cards(viewer, kLaunched).size() == 1; }, kPatience));
}

TEST_CASE("The button of the history leads there from the downloads")
{
    Viewer viewer;
    Client client;
    WaitForFirstPage(viewer);
    REQUIRE(viewer.Click("main_download_btn"));
    // The downloads must really be open first, or the missing "join" at the end would say nothing.
    REQUIRE(viewer.reader.Find("join"));
    REQUIRE(viewer.Click("main_history_btn"));
    CHECK(viewer.reader.Find("clear_history"));
    CHECK(Goes(viewer, "join"));
}
