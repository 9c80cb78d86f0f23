/*
 * Runs the history from two ends: the boxes that show it as cards, and the local records that are
 * exchanged with a fake service. Watched makes a record, SignIn gives a viewer whose history is
 * empty, and Sync asks the service and waits for the answer. The local history and the player
 * registry are shared by the whole process, so what one test leaves there the next one finds.
 */
#include <doctest/doctest.h>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/data/local/HistorySync.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/history/HistoryFullWindow.h"
#include "ZQClient/ui/cards/HistoryAlbumBoxes.h"
#include "ZQClient/ui/cards/HistoryCardBoxes.h"
#include "tests/cards/CardPage.h"
#include "tests/support/FakeViewer.h"
#include "tests/support/Player.h"
#include "utility/Time.h"

namespace {

const std::string kHistory = "/user/behavior/pc/history/";

// Watched(1) has episode 1001 and 45 of 60 seen. Adding progress to the timestamp makes the
// further record of a title the newer one, even when both are made in the same millisecond:
// Watched(1001, 59) then lies 14 ms after Watched(1001).
channel::HistoryAlbumStruct Watched(int id, int progress = 45)
{
    channel::HistoryAlbumStruct record;
    record.uid = "7";
    record.contentId = std::to_string(id);
    record.contentEpisodeId = std::to_string(id * 1000 + 1);
    record.contentTitle = "Album " + record.contentId;
    record.category = 1;
    record.episodeNo = 12;
    record.totalDuration = 60;
    record.progress = progress;
    record.timestamp = utility::time::GetCurrentTimestampInMS() + progress;
    return record;
}

template <class Type>
std::vector<Type*> FindAll(ui::Control& root)
{
    std::vector<Type*> found;
    root.FindControl(
        [&](ui::Control* control) -> ui::Control* {
            if (auto* match = dynamic_cast<Type*>(control))
                found.push_back(match);
            // Null even for a match, as a returned control would end the search at the first one.
            return nullptr;
        },
        0);
    return found;
}

class RecordingPlayer : public EmptyPlayer {
public:
    std::string asked;

    bool PlayFromHistory(const std::string& id, int, const std::string& episode, const std::string&,
                         const PlaySourceInfo&, int start, float, const std::string& definition) override
    {
        asked = id + " " + episode + " at " + std::to_string(start);
        CHECK(definition.empty()); // as the viewer chose last
        return true;
    }
};

FakeViewer& SignIn(CardPage& page)
{
    FakeViewer& viewer = FakeViewer::Get();
    // Init runs at the first call alone, as a static is set once per process.
    static const bool listens = CLocalData::GetInstance().Init();
    (void)listens;
    viewer.SignIn(page.service);
    bool is_empty = false;
    // The service may still hold records of an earlier test. A failed clearing leaves is_empty
    // false, so the test ends at REQUIRE.
    history::Clear([&](const wchar_t* failure) { is_empty = !failure; });
    REQUIRE(desktop::WaitUntil([&] { return is_empty; }));
    return viewer;
}

WatchHistory& Local()
{
    return CLocalData::GetInstance().GetWatchHistory();
}

// All that was asked before is answered too.
void Sync(const std::function<void()>& meanwhile = [] {})
{
    bool is_done = false;
    history::Sync([&](const std::string&) { is_done = true; });
    // Runs after the request is made and before its answer is waited for, so a test can delete a
    // record or change the viewer in between.
    meanwhile();
    REQUIRE(desktop::WaitUntil([&] { return is_done; }));
}

} // namespace

TEST_CASE("The sheet makes cards as they come into view, and a click goes on at the newest position")
{
    CardPage::Run([](CardPage& page) {
        // Never deleted, so the pointer in the registry stays valid after this test.
        static auto& player = *new RecordingPlayer;
        CInterfaceComponent::GetInstance().Register("player", &player);
        for (int id = 1; id <= 250; ++id)
            Local().Put(Watched(id));

        auto* sheet = new CHistoryFullWindow;
        bool has_ended = false;
        REQUIRE(sheet->Open(page.window->GetHWND(), [&](int) { has_ended = true; }));
        sheet->Paint();
        CHECK(FindAll<CHistoryAlbumBox>(*sheet->GetRoot()).size() <= 21);
        auto* list = static_cast<ui::ListBox*>(sheet->FindControl(L"client"));
        list->EndDown(true, false);
        sheet->Paint();
        const auto cards = FindAll<CHistoryAlbumBox>(*sheet->GetRoot());
        // The sheet stops at 200 cards though 250 records are stored.
        REQUIRE(cards.size() == 200);
        CHECK(cards.back()->GetPosWithScrollOffset().bottom <= list->GetPos().bottom);
        CHECK(cards[2]->GetPos().right <= list->GetPos().right);

        const std::string id = cards.back()->GetRecord().contentId;
        // The card was made with progress 45. The newer record goes to the local history alone, so
        // the 50000 below shows that the click looks there: 50 times 1000. The episode is the id
        // with 001 behind it, as in 51 and 51001.
        channel::HistoryAlbumStruct watched_on = *Local().Find(id);
        watched_on.progress = 50;
        Local().Put(watched_on);
        cards.back()->FindSubControl(L"poster")->Activate();
        CHECK(player.asked == id + " " + id + "001 at 50000");
        CHECK(has_ended);
        Local().Replace({});
    });
}

TEST_CASE("A card's title gives way to its episode, and a group closes its gaps")
{
    CardPage::Run([](CardPage& page) {
        auto* list = new ui::ListBox(std::make_unique<ui::VLayout>());
        auto* group = new CHistoryModuleCardBox;
        page.list->Add(list);
        list->Add(group);
        channel::HistoryGroupStruct today{.items = {Watched(1), Watched(2), Watched(3)}};
        // 80 wide letters can't fit beside the episode, which still has to stay inside the card.
        // The second record has no episode to show, and its duration of 0 has to give 0% without a
        // division by zero.
        today.items[0].contentTitle = std::string(80, 'W');
        today.items[1].category = 0;
        today.items[1].totalDuration = 0;
        group->UpdateAlbums({190, 140}, 2);
        group->SetCardData(today);
        // Makes the cards, so it must come before the title is looked up.
        CHistoryGridBox::ShowCardsInView(*list, 900);
        // Measured at the smaller card size. Once the larger size is set, the label must have been
        // given a new width.
        const int in_small_letters = group->FindSubControl(L"title_text_2")->GetFixedWidth();
        group->UpdateAlbums({279, 207}, 2);
        page.Layout();

        const auto cards = FindAll<CHistoryModuleAlbumBox>(*group);
        REQUIRE(cards.size() == 3);
        const auto label = [&](int card, const wchar_t* name) { return cards[card]->FindSubControl<ui::Label>(name); };
        CHECK(label(0, L"title_text_2")->GetText() == L"(Episode 12)");
        CHECK(label(0, L"title_text_2")->GetPos().right <= cards[0]->GetPos().right);
        CHECK(label(0, L"title_text_2")->GetFixedWidth() > in_small_letters);
        CHECK(label(0, L"desc_2")->GetText() == L"75%");
        CHECK(label(1, L"title_text_2")->GetText().empty());
        CHECK(label(1, L"desc_2")->GetText() == L"0%");

        const int two_rows = group->GetFixedHeight();
        // The unknown id 9 is passed over. Three cards in two columns took two rows; the two that
        // are left take one and are the same objects as before. The result is true once the group
        // is empty.
        CHECK(!group->RemoveAlbums({"2", "9"}));
        CHECK(FindAll<CHistoryModuleAlbumBox>(*group) == std::vector{cards[0], cards[2]});
        CHECK(group->GetFixedHeight() < two_rows);
        CHECK(group->RemoveAlbums({"1", "3"}));
    });
}

TEST_CASE("The history stays where it is read, and the focus with its title, when newer titles come above")
{
    CardPage::Run([](CardPage& page) {
        auto* list = new ui::ListBox(std::make_unique<ui::VLayout>());
        page.list->Add(list);
        list->ApplyAttributeList(L"vscrollbar=\"true\" height=\"300\"");
        const auto show = [&](const std::vector<std::vector<int>>& days) {
            std::vector<channel::HistoryGroupStruct> groups;
            for (const std::vector<int>& day : days) {
                channel::HistoryGroupStruct& group = groups.emplace_back();
                // Keys count from the bottom: a single day has key 0, and when another comes above
                // it, the new one gets 1 and the old one keeps 0. So the old group can be
                // recognised.
                group.titleKey = std::to_wstring(days.size() - groups.size());
                for (const int id : day)
                    group.items.emplace_back(Watched(id)).timestamp = static_cast<std::uint64_t>(id);
            }
            const bool has_moved = CHistoryGridBox::Renew(*list, groups, [] {
                auto* box = new CHistoryModuleCardBox;
                box->UpdateAlbums({100, 100}, 3);
                return box;
            });
            page.Layout();
            // Cards are made here, so the layout has to run once more to place them.
            CHistoryGridBox::ShowCardsInView(*list, 300);
            page.Layout();
            return has_moved;
        };
        const auto card_of = [&](const std::string& id) {
            const auto cards = FindAll<CHistoryModuleAlbumBox>(*list);
            const auto card = std::ranges::find(cards, id, [](auto* card) { return card->GetRecord().contentId; });
            REQUIRE(card != cards.end());
            return *card;
        };
        const auto top_of = [&](const char* id) { return card_of(id)->GetPosWithScrollOffset().top; };
        CHECK(!show({{12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1}})); // nothing stood there
        list->SetScrollPosY(100);
        CHistoryGridBox::ShowCardsInView(*list, 300);
        page.Layout();
        const int place = top_of("8");
        REQUIRE(place > 0);
        ui::Control* title = card_of("8")->FindSubControl(L"title");
        title->SetFocus();
        CHECK(!show({{12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1}}));
        // Title 8 goes from fifth place to fourth in its group, still in the second row of three.
        // What pushes it down is the new group above, and the list has to scroll by as much.
        CHECK(show({{15, 14, 13}, {12, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1}})); // 11 was watched again, as 14
        CHECK(top_of("8") == place);
        CHECK(page.window->GetFocusControl() == title);
        // At the very top there is no place to keep, and the newer titles have to show.
        list->SetScrollPosY(0);
        show({{16, 15, 14, 13}, {12, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1}});
        CHECK(list->GetScrollPos().cy == 0);
    });
}

TEST_CASE("What the service has not taken is uploaded again")
{
    CardPage::Run([](CardPage& page) {
        SignIn(page);
        const auto count_waiting = [] {
            return std::ranges::count(Local().GetAll(), channel::HISTORY_STATE_LOCAL,
                                      &channel::HistoryAlbumStruct::state);
        };
        const auto upload = [](const std::function<void()>& meanwhile) {
            // Upload is given no callback, so a delete request sent after it serves as a mark:
            // once that is answered, the upload is too. It names id 1, which is not among the
            // records.
            history::Upload();
            meanwhile();
            bool is_done = false; // answers of one thread keep their order
            CDataCenter::GetInstance().RequestPlayHistoryDelBatch({}, {{"1", 0}},
                                                                  [&](const std::string&) { is_done = true; });
            REQUIRE(desktop::WaitUntil([&] { return is_done; }));
        };
        for (int id = 1001; id <= 1060; ++id) // more than one request holds
            Local().Put(Watched(id));
        page.service.Control("POST", "weather",
                             R"({"path": ")" + kHistory + R"(addBatchLog", "code": "B0001", "times": 1})");
        upload([] {});
        // One refusal was prepared, and after it none of the 60 records may count as taken.
        CHECK(count_waiting() == 60);
        // The record changes while its earlier state is being sent, so the answer must not mark
        // the newer one: 59 are taken and 1 waits.
        upload([] { Local().Put(Watched(1001, 59)); });
        CHECK(count_waiting() == 1);
    });
}

TEST_CASE("What is deleted before it was written comes back with no reload")
{
    CardPage::Run([](CardPage& page) {
        FakeViewer& viewer = SignIn(page);
        Local().Put(Watched(1001, 10));
        desktop::RunFor(50);
        history::Records deleted{Watched(1001)};
        CEventBus::Instance().Notify(EVENT_ID_HISTORY_ITEM_DELETED, &deleted);
        // Every try loads the stored history afresh. The wait is expected to run out, which gives
        // a late write 400 ms to show itself.
        const auto comes_back = [] {
            Local().Load();
            return !Local().GetAll().empty();
        };
        CHECK_FALSE(desktop::WaitUntil(comes_back, 400));
        viewer.token.clear();
    });
}

TEST_CASE("A late answer brings back neither what was deleted nor an earlier viewer's history")
{
    CardPage::Run([](CardPage& page) {
        FakeViewer& viewer = SignIn(page);
        Local().Put(Watched(1001, 10));
        Local().Put(Watched(1002, 10));
        bool is_deleted = false;
        // The sync is asked for before the deletion, so its answer may still know 1001.
        Sync([&] { history::Delete(Watched(1001), [&](const wchar_t* failure) { is_deleted = !failure; }); });
        REQUIRE(desktop::WaitUntil([&] { return is_deleted; }));
        // Until what is left has been there and back.
        CHECK(desktop::WaitUntil([] {
            Sync();
            // The local title is Album 1002, so this one can have come from the service alone.
            return history::Newest()[0].contentTitle == "Saltbird";
        }));
        CHECK(history::Newest().size() == 1);

        Local().Replace({});
        // The token changes while the answer is under way, so the answer belongs to the earlier
        // viewer and has to be dropped.
        Sync([&] { viewer.token = "another viewer's"; });
        CHECK(history::Newest().empty());
        viewer.token.clear();
    });
}
