#include <doctest/doctest.h>

#include <algorithm>
#include <map>
#include <ranges>

#include <boost/json.hpp>

#include "ZQClient/frame/account/CollectModuleWindow.h"
#include "ZQClient/frame/account/SubscribeModuleWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "tests/cards/CardPage.h"
#include "tests/support/FakeViewer.h"

namespace {

constexpr char kFindFavourites[] = "/user/behavior/pc/favorites/findNew";

// Searches boxes within boxes, but not within cards. The key is the place in the list, so the map
// is in list order however the controls are nested.
void CollectCards(const ui::Box& box, std::map<int, CAlbumBox*>& cards)
{
    for (ui::Control* item : box.GetItems())
        if (auto* card = dynamic_cast<CAlbumBox*>(item))
            cards[card->GetSourceLocation()] = card;
        else if (const auto* inner = dynamic_cast<const ui::Box*>(item))
            CollectCards(*inner, cards);
}

// A list of the personal centre, with the tools that the centre has for it.
template <class Module>
struct OwnList : IPersonalCenterWindow {
    // Signs in before the window is made, so that the module finds a viewer from the start. The
    // fixed size matters to the steps in which the tests scroll.
    OwnList(CardPage& page, const wchar_t* list) : service(page.service), window(new Module(this))
    {
        FakeViewer::Get().SignIn(service);
        REQUIRE(CreateWindowLogged(*window, page.window->GetHWND(), L"list", WS_CHILD, "OwnList", false));
        platform::SetWindowPos(window->GetHWND(), nullptr, 0, 0, 1280, 800, SWP_SHOWWINDOW);
        this->list = dynamic_cast<ui::ScrollableBox*>(window->FindControl(list));
    }
    // The module was given this object as its centre, so its window goes while the object still
    // stands.
    ~OwnList() override
    {
        platform::DestroyWindow(window->GetHWND());
        FakeViewer::Get().token = "";
    }

    void EnableClearHistory(bool) override {}
    void EnableEdit(bool) override { window->SetEditMode(false); }
    void SetDeleteCount(int count) override { ticked = count; }
    void ShowDelSuccessToast() override { ticked = 0; }
    // Tests wait on this to learn that a deletion has ended, whether it succeeded or not.
    void SetDeleting(bool deleting) override { is_deleting = deleting; }
    void Refresh(bool, bool) override {}

    // The number of list requests in the service's own record. It only grows during a test, so a
    // single step is measured as a difference.
    int CountQuestions() const
    {
        const std::string asked = service.Control("GET", std::string("requests?path=") + kFindFavourites);
        return static_cast<int>(boost::json::parse(asked).as_array().size());
    }
    // Holds just the cards that exist now. Scrolling or a new list can remove them, so callers
    // fetch the map again instead of keeping pointers.
    std::map<int, CAlbumBox*> Cards() const // by their places
    {
        window->Paint();
        std::map<int, CAlbumBox*> cards;
        CollectCards(*window->GetRoot(), cards);
        return cards;
    }
    // Lets the desktop run briefly afterwards, so that the list can react to the new position.
    void ScrollTo(int position) const
    {
        list->SetScrollPosY(position);
        desktop::RunFor(20);
    }
    // The pictures of all entries, which tell one from another.
    std::vector<std::string> ReadAll() const
    {
        const int before = list->GetScrollPos().cy;
        std::map<int, std::string> entries;
        // Steps of 700 are less than the window's height of 800, so neighbouring views overlap and
        // no row is missed. A card that is seen twice lands on the same index.
        for (ScrollTo(0);; ScrollTo(list->GetScrollPos().cy + 700)) { // it may grow meanwhile
            for (const auto& [index, card] : Cards())
                entries[index] = card->GetAlbum().imageUrl;
            // The range is read anew each time, so pages that arrive on the way are read as well.
            if (list->GetScrollPos().cy >= list->GetScrollRange().cy)
                break;
        }
        list->SetScrollPosY(before);
        std::vector<std::string> all;
        for (const auto& [index, entry] : entries)
            all.push_back(entry);
        return all;
    }
    // Refreshes the list as a return to it does and waits for the first question. The pause after
    // it gives further questions time to arrive: 4 before and 6 afterwards make 2.
    int Return() const // how many questions that takes
    {
        const int asked = CountQuestions();
        window->Refresh(false, false);
        REQUIRE(desktop::WaitUntil([&] { return CountQuestions() > asked; }));
        desktop::RunFor(700);
        return CountQuestions() - asked;
    }

    const StandIn& service;
    Module* const window; // deletes itself
    ui::ScrollableBox* list = nullptr;
    int ticked = 0;
    bool is_deleting = false;
};

struct Favourites : OwnList<CCollectModuleWindow> {
    Favourites(CardPage& page, int count) : OwnList(page, L"client")
    {
        // More titles than the 3,000 favourites of the largest test.
        service.Control("POST", "wishes", R"({"titles": 4000})");
        Keep(count);
        window->Refresh(false, false);
        // The first page has arrived once there is a card.
        REQUIRE(desktop::WaitUntil([&] { return !Cards().empty(); }));
    }
    // Sets the whole number and does not add to it: after 10 and then 8, a test expects 8 cards.
    void Keep(int count) const // on the service
    {
        service.Control("POST", "keep",
                        R"({"email": "mira@example.org", "list": "favourites", "coming": 0, "out": )" +
                            std::to_string(count) + "}");
    }
    // The count includes the first page, which the constructor has loaded. Each try scrolls to the
    // end again, because the range grows with every page; with 60 entries to a page, 4 pages are
    // 240.
    void LoadPages(int count) const // in all
    {
        REQUIRE(desktop::WaitUntil(
            [&] {
                ScrollTo(list->GetScrollRange().cy);
                return CountQuestions() >= count;
            },
            300000));
        // The question is counted before its answer is shown, so the last page gets a moment to
        // arrive.
        desktop::RunFor(300);
    }
    // Makes a request with a callback into one that is waited for. An empty answer looks like
    // none, and the wait would then run out.
    static std::string Tell(const std::function<void(std::function<void(const std::string&)>)>& ask)
    {
        std::string answer;
        ask([&](const std::string& text) { answer = text; });
        REQUIRE(desktop::WaitUntil([&] { return !answer.empty(); }));
        return answer;
    }
    // Reads the service's list without the window. The next page follows from what is there: 0
    // entries ask for page 0, 100 for page 1, 200 for page 2. That holds as long as each page
    // before the last is full.
    static std::vector<channel::CollectAlbumStruct> AskForAll()
    {
        std::vector<channel::CollectAlbumStruct> all;
        for (channel::CollectPageStruct page{.endFlag = false}; !page.endFlag;) {
            const channel::CollectFindRequest next{.page = static_cast<int>(all.size() / 100), .size = 100};
            page = channel::collect_parser::ParseCollectFind(Tell([&](auto&& answer) {
                       CDataCenter::GetInstance().RequestFavoritesFindNew(FakeViewer::Get().token, next, answer);
                   })).value();
            all.insert(all.end(), page.content.begin(), page.content.end());
        }
        return all;
    }
};

} // namespace

// Loads all 50 pages, stops in the middle and checks that few cards remain and that a return
// disturbs nothing.
TEST_CASE("A list of 3,000 favourites costs no more than one of 30")
{
    CardPage::Run([](CardPage& page) {
        const Favourites favourites(page, 3000);
        favourites.LoadPages(50);
        favourites.ScrollTo(favourites.list->GetScrollRange().cy / 2);
        std::size_t cards = 0;
        // True when two looks in a row find the same number of cards; as the count starts at 0,
        // the first look cannot end the wait.
        const auto has_come_to_rest = [&] { // those that were scrolled past go one by one
            const std::size_t before = cards;
            desktop::RunFor(1000);
            return (cards = favourites.Cards().size()) == before;
        };
        REQUIRE(desktop::WaitUntil(has_come_to_rest, 60000));
        CHECK(cards < 100);

        const int place = favourites.list->GetScrollPos().cy;
        // The card with the lowest place. Finding the same pointer after the return shows that the
        // list kept its cards and did not build them again.
        const ui::Control* card = favourites.Cards().begin()->second;
        CHECK(favourites.Return() == 1);
        CHECK(favourites.list->GetScrollPos().cy == place);
        CHECK(favourites.Cards().begin()->second == card);
    });
}

// The changes go to the service directly and not through the window, as they would from another
// device.
TEST_CASE("Who comes back to their favourites sees what another device has changed, at the same place")
{
    // Of 300 favourites four pages of 60 are read. Index 59 is the last on the first page, 70 is
    // on the second and 290 lies beyond the 240; 70 additions fill the first page and reach into
    // the second.
    const struct {
        std::string change;
        int more; // than the 240 that were read
        std::vector<std::size_t> gone;
        int questions;
    } rows[] = {
        {"nothing", 0, {}, 1},
        {"some more", 3, {}, 1},
        {"fewer on the first page", 0, {0, 7, 59}, 1},
        {"more, and fewer on the first two", 1, {10, 70}, 2},
        {"fewer of those that were not read yet", 0, {290}, 4},
        {"more than a page of others", 70, {}, 2},
    };
    CardPage::Run([&](CardPage& page) {
        for (const auto& row : rows) {
            CAPTURE(row.change);
            // The row before has changed the favourites on the service.
            BeginAnew(page.service);
            const Favourites favourites(page, 300);
            favourites.LoadPages(4);
            favourites.ScrollTo(1500);
            // Taken before the change, to know which entries to delete and how many there were.
            const std::vector<channel::CollectAlbumStruct> before = favourites.AskForAll();
            channel::CollectDeleteRequest gone;
            for (const std::size_t index : row.gone)
                gone.deleteFavorites.push_back({before[index].contentId, before[index].type});
            // Tell waits for the answer, so the service has made each change before the window
            // asks again.
            favourites.Tell([&](auto&& answer) {
                CDataCenter::GetInstance().RequestFavoritesDelete(FakeViewer::Get().token, gone, answer);
            });
            for (int i = 0; i < row.more; ++i) { // copies of those that are there
                // Gives a title that is not yet in the list: 100017 leaves 17 and becomes 200017.
                const int id = std::stoi(before[static_cast<std::size_t>(i)].contentId) % 10000 + 200000;
                favourites.Tell([&](auto&& answer) {
                    CDataCenter::GetInstance().RequestFavoritesAdd(FakeViewer::Get().token, {std::to_string(id), 1},
                                                                   answer);
                });
            }
            CHECK(favourites.Return() == row.questions);
            CHECK(favourites.list->GetScrollPos().cy == 1500);

            const std::vector<std::string> shown = favourites.ReadAll();
            const std::vector<channel::CollectAlbumStruct> now = favourites.AskForAll();
            // For the row with one more and two fewer: 300 + 1 - 2 = 299.
            CHECK(now.size() == before.size() + static_cast<std::size_t>(row.more) - row.gone.size());
            // What had been read must still be there, apart from what is gone: 240 - 3 = 237 for
            // the third row.
            CHECK(shown.size() >= 240 - row.gone.size());
            // The window may have loaded only part of the list, so it is compared with as many
            // entries from the start, by their pictures, which is what ReadAll gives.
            CHECK(std::ranges::equal(shown, now | std::views::take(shown.size()), {}, {},
                                     &channel::CollectAlbumStruct::coverHorizontalUrl));
        }
    });
}

TEST_CASE("Ticks outlast the scrolling, and what is deleted goes from all pages")
{
    CardPage::Run([](CardPage& page) {
        const Favourites favourites(page, 300);
        favourites.LoadPages(4);
        const std::vector<std::string> before = favourites.ReadAll();
        // Does not move when the card is already there; otherwise it searches from the top in
        // steps that overlap.
        const auto tick = [&](int index) { // scrolls there
            for (int position = 0; !favourites.Cards().contains(index); position += 700)
                favourites.ScrollTo(position);
            return favourites.Cards().at(index)->FindSubControl<ui::CheckBox>(L"select");
        };
        favourites.window->SetEditMode(true);
        tick(1)->Activate();
        // Index 230 is on the fourth page, far from the first tick.
        tick(230)->Activate();
        CHECK(favourites.ticked == 2);
        // Once the first card is gone, the tick cannot be found in the old control; it has to come
        // from what the list remembers.
        REQUIRE(desktop::WaitUntil([&] { return !favourites.Cards().contains(1); }));
        CHECK(tick(1)->IsSelected());
        CHECK(!tick(2)->IsSelected());

        favourites.window->DeleteSelected();
        // Dimmed at once, before the deletion has ended.
        CHECK(!favourites.Cards().at(1)->IsEnabled());
        REQUIRE(desktop::WaitUntil([&] { return !favourites.is_deleting; }));
        std::vector<std::string> after = before;
        // The higher index goes first, since erasing 1 would move entry 230 to 229.
        after.erase(after.begin() + 230);
        after.erase(after.begin() + 1);
        std::vector<std::string> shown = favourites.ReadAll();
        shown.resize(after.size()); // the next page may have come
        CHECK(shown == after);
    });
}

// With three entries gone, the service's entry 120 is the old 123. A list that simply asked for
// its third page would miss the old 120 to 122.
TEST_CASE("Who scrolls on while favourites are being deleted misses none")
{
    CardPage::Run([](CardPage& page) {
        const Favourites favourites(page, 300);
        favourites.LoadPages(2);
        const std::vector<channel::CollectAlbumStruct> before = favourites.AskForAll();
        favourites.window->SetEditMode(true);
        favourites.ScrollTo(0);
        REQUIRE(desktop::WaitUntil([&] { return favourites.Cards().contains(2); }));
        for (int index = 0; index < 3; ++index)
            favourites.Cards().at(index)->FindSubControl<ui::CheckBox>(L"select")->Activate();
        // The delay keeps the deletion under way while the scroll below asks for the next page.
        page.service.Control("POST", "weather", R"({"path": "/user/behavior/pc/favorites/*", "delay": 400})");
        favourites.window->DeleteSelected();
        favourites.ScrollTo(favourites.list->GetScrollRange().cy);
        REQUIRE(desktop::WaitUntil([&] { return !favourites.is_deleting; }));
        page.service.Control("DELETE", "weather");
        const std::vector<std::string> shown = [&] {
            std::vector<std::string> all;
            // Two pages less three entries are 117, so more than 150 means that the third page is
            // in.
            REQUIRE(desktop::WaitUntil([&] { return (all = favourites.ReadAll()).size() > 150; }));
            return all;
        }();
        // Everything from the fourth old entry on has to follow without a gap.
        CHECK(std::ranges::equal(shown, before | std::views::drop(3) | std::views::take(shown.size()), {}, {},
                                 &channel::CollectAlbumStruct::coverHorizontalUrl));
    });
}

TEST_CASE("What the service did not delete is no longer dimmed, in a list that came meanwhile either")
{
    CardPage::Run([](CardPage& page) {
        const Favourites favourites(page, 10);
        // Looks the card up each time, because the list is replaced during the test.
        const auto first = [&] { return favourites.Cards().at(0); };
        favourites.window->SetEditMode(true);
        first()->FindSubControl<ui::CheckBox>(L"select")->Activate();
        // Makes the new list recognisable: 8 cards instead of 10.
        favourites.Keep(8);
        // The list is answered after 500 and the deletion after 3000, so the new list arrives
        // while the deletion still runs.
        page.service.Control("POST", "weather", R"([{"path": "/user/behavior/pc/favorites/findNew", "delay": 500},
            {"path": "/user/behavior/pc/favorites/delete", "delay": 3000, "code": "B0001"}])");
        favourites.window->Refresh(false, false);
        favourites.window->DeleteSelected();
        REQUIRE(desktop::WaitUntil([&] { return favourites.Cards().size() == 8; }));
        CHECK(favourites.is_deleting);
        // This is a card of the new list, and it is dimmed as well until the deletion has ended.
        CHECK(!first()->IsEnabled());
        REQUIRE(desktop::WaitUntil([&] { return !favourites.is_deleting; }));
        CHECK(first()->IsEnabled());
        page.service.Control("DELETE", "weather");
    });
}

TEST_CASE("All that is there can be deleted at once, and then the rest comes")
{
    CardPage::Run([](CardPage& page) {
        const Favourites favourites(page, 100);
        favourites.window->SetEditMode(true);
        // Only the first page has been loaded, so 60 of the 100 are selected.
        REQUIRE(favourites.window->SelectAll() == 60);
        // Brings up cards further down, which must show the tick too.
        favourites.ScrollTo(600);
        for (const auto& [index, card] : favourites.Cards())
            CHECK(card->FindSubControl<ui::CheckBox>(L"select")->IsSelected());
        favourites.window->DeleteSelected();
        // The 40 that were never loaded have to come by themselves: 100 - 60.
        REQUIRE(desktop::WaitUntil([&] { return favourites.ReadAll().size() == 40; }));
    });
}

TEST_CASE("A reminder that was taken back can be asked for again after a look at the others")
{
    CardPage::Run([](CardPage& page) {
        // Favourites does this in its constructor; here the plain OwnList is used, so the test
        // fills the service itself.
        page.service.Control("POST", "wishes", R"({"titles": 4000})");
        page.service.Control("POST", "keep",
                             R"({"email": "mira@example.org", "list": "reserved", "out": 0, "coming": 300})");
        const OwnList<CSubscribeModuleWindow> reminders(page, L"not_launched_container_parent");
        reminders.window->Refresh(false, false);
        REQUIRE(desktop::WaitUntil([&] { return !reminders.Cards().empty(); }));
        // Finds the button through its card each time, since scrolling away and back replaces the
        // cards.
        const auto button = [&](int index, const wchar_t* name) {
            return reminders.Cards().at(index)->FindSubControl(name);
        };
        button(2, L"un_subscribe")->Activate();
        REQUIRE(desktop::WaitUntil([&] { return button(2, L"subscribe")->IsVisible(); }));
        reminders.ScrollTo(reminders.list->GetScrollRange().cy);
        // Waits until the card is really gone, so that the check after the return sees a new one.
        REQUIRE(desktop::WaitUntil([&] { return !reminders.Cards().contains(2); }));
        CHECK(reminders.Cards().size() < 100);
        reminders.ScrollTo(0);
        CHECK(button(2, L"subscribe")->IsVisible());
        // The neighbour was not touched and must not have taken over the other's state.
        CHECK(button(1, L"un_subscribe")->IsVisible());
    });
}
