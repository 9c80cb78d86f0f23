/*
 * Tests the cards of search results and the grid that holds cards in rows. The first test cuts
 * names into marked and plain pieces without a window; the others put controls on a CardPage and
 * then read their positions or click them. In the grid test a card's index divided by the number
 * of columns gives its row, and the remainder its column.
 */
#include <doctest/doctest.h>

#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/ui/cards/CardGridBox.h"
#include "ZQClient/ui/cards/SearchAlbumBox.h"
#include "tests/cards/CardPage.h"
#include "tests/support/Player.h"

TEST_CASE("The keyword is marked in a name, whatever its letter case")
{
    // Pieces keep the name's own letters, whatever the keyword's case. Matches do not overlap: in
    // "aaa" the search for "aa" goes on behind the first match, where a single letter is left. An
    // empty keyword marks nothing.
    const struct {
        const wchar_t* name;
        const wchar_t* keyword;
        const wchar_t* marked;
    } cases[] = {
        {L"Lantern Tide", L"TIDE", L"Lantern [Tide]"},
        {L"Tin Tide", L"t", L"[T]in [T]ide"},
        {L"Соль и Море", L"море", L"Соль и [Море]"},
        {L"Straße İris", L"iris", L"Straße [İris]"},
        {L"地下九盏灯", L"九盏", L"地下[九盏]灯"},
        {L"aaa", L"aa", L"[aa]a"},
        {L"Tide", L"", L"Tide"},
        {L"Tide", L"Tides", L"Tide"},
    };
    for (const auto& [name, keyword, marked] : cases) {
        std::wstring text;
        for (const auto& segment : CSearchAlbumBox::SplitHighlightSegments(name, keyword))
            text += segment.is_marked ? L"[" + segment.text + L"]" : segment.text;
        CHECK(text == marked);
    }
}

TEST_CASE("A name has all the room beside its poster, and its place in a rank list what is left")
{
    CardPage::Run([](CardPage& page) {
        search::SearchResultItem result;
        result.id = 1;
        result.hasRankInfo = true;
        result.rankInfo = {0, "No. 3 in series this week"};
        struct Row {
            int name;
            int rank; // 0: hidden
        };
        // Measures a fresh card of width 700 for a name of so many letters. A hidden rank counts
        // as width 0, so callers can compare widths alone.
        const auto lay_out = [&](std::size_t letters) {
            page.list->RemoveAll();
            auto* card = new CSearchAlbumBox;
            page.list->Add(card);
            card->SetFixedWidth(700);
            result.name = std::wstring(letters, L'm');
            card->SetSearchData(result, L"");
            page.Layout();
            const ui::Control* name = card->FindSubControl(L"title_txt");
            const ui::Control* rank = card->FindSubControl(L"rank_info");
            CHECK(name->GetPos().right <= card->GetPos().right);
            // doctest can't take an || apart, so the second pair of parentheses hands it one bool.
            CHECK((!rank->IsVisible() || rank->GetPos().right <= card->GetPos().right));
            return Row{name->GetWidth(), rank->IsVisible() ? rank->GetWidth() : 0};
        };
        const Row shortest = lay_out(5);
        const Row longest = lay_out(100);
        CHECK(shortest.rank > 0);
        // A name of 100 letters fills the 507 that are left and pushes the rank out.
        CHECK(longest.name == 700 - 177 - 16);
        CHECK(longest.rank == 0);
        for (std::size_t letters = 10; letters < 30; letters += 4)
            CHECK(lay_out(letters).rank <= shortest.rank);
    });
}

TEST_CASE("A click on an episode leaves it to the player where that begins")
{
    // Static, because a local class can't use the automatic variables of the function around it.
    static std::string played;
    class Player : public EmptyPlayer {
        bool PlayEpisodeOfDrama(const std::string& id, int, int episode, const std::string&, const PlaySourceInfo&,
                                int start, float, const std::string&) override
        {
            played = id + " " + std::to_string(episode) + " at " + std::to_string(start);
            return true;
        }
    };
    CardPage::Run([](CardPage& page) {
        static auto& player = *new Player;
        CInterfaceComponent::GetInstance().Register("player", &player);
        search::SearchResultItem result;
        // Above 4294967295, so an id cut to 32 bits would show in the result.
        result.id = 5'000'000'000;
        result.domainType = 1;
        result.episodeVo.resize(2);
        result.episodeVo[0].seriesNo = 1;
        result.episodeVo[1].seriesNo = 2;
        auto* card = new CSearchAlbumBox;
        page.list->Add(card);
        card->SetSearchData(result, L"");
        card->FindSubControl(L"episode_2")->Activate();
        CHECK(played == "5000000000 2 at -1");
        CInterfaceComponent::GetInstance().Unregister("player");
    });
}

TEST_CASE("A grid has the right cards near the view and none far from it")
{
    CardPage::Run([](CardPage& page) {
        auto& list = static_cast<ui::ScrollableBox&>(*page.list);
        CCardGridBox* grid = CCardGridBox::AddTo(list, [](ui::Box& row, std::size_t index) {
            auto* card = new CAlbumBox;
            row.Add(card);
            card->SetName(std::to_wstring(index));
            return card;
        });
        // A card that does not exist at the moment gives -1, -1.
        const auto place = [grid](int index) {
            const ui::Control* card = grid->FindSubControl(std::to_wstring(index));
            return card ? card->GetPos().GetTopLeft() : ui::CPoint(-1, -1);
        };
        grid->SetGrid(7, {200, 276}); // rows are 300 apart, columns 216
        grid->SetCardCount(10);
        page.Layout();
        grid->SetCardCount(1000); // the half-filled row is filled up
        page.Layout();
        // 13 is 1 * 7 + 6, so row 1, column 6. With ten cards that row held just 7 to 9.
        CHECK(place(13) == ui::CPoint(6 * 216, 300));
        CHECK(place(70).x == -1);

        list.SetScrollPosY(100 * 300);
        // 701 is row 100, column 1, and has to be there straight after scrolling, with no Layout.
        // The rows left behind may go later, hence the wait below, which also expects row 104 to
        // be made.
        CHECK(place(701) == ui::CPoint(216, 100 * 300));
        CHECK(desktop::WaitUntil([&] { return place(0).x == -1 && place(104 * 7).x == 0; }));

        // With five columns row 100 begins at card 500, so 501 takes the place 701 had.
        grid->SetGrid(5, {200, 276});
        page.Layout();
        CHECK(place(501) == ui::CPoint(216, 100 * 300));

        // One rank strip makes its row higher, and no other.
        grid->has_rank_info = [](std::size_t index) { return index == 502; };
        grid->SetCardCount(1005);
        page.Layout();
        CHECK(place(501) == ui::CPoint(216, 100 * 300));
        CHECK(place(506) == ui::CPoint(216, 101 * 300 + 35));
    });
}
