/*
 * Keeps a row for all cards at its full height, so that the list can scroll over the whole
 * content, but fills rows only near the view. SetCardCount and SetGrid both end in MakeRows, which
 * sets the heights. Layout and scrolling call FillRowsInView, which fills the visible rows at once
 * and posts WorkAhead. That does one step and calls FillRowsInView again, until there is nothing
 * left to fill or empty.
 */
#include "ZQClient/ui/cards/CardGridBox.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "platform/nbase/WorkerThreads.h"
#include "uikit/core/Window.h"

using namespace std::chrono_literals;

namespace {

constexpr int kRankRoom = 35;
constexpr int kNear = 500; // pixels from the view
constexpr int kFar = 1200;
constexpr auto kBetweenCards = 1ms;

} // namespace

CCardGridBox* CCardGridBox::AddTo(ui::ScrollableBox& list, AddCard add_card, int row_gap)
{
    auto* grid = new CCardGridBox(list, std::move(add_card), row_gap);
    grid->SetName(L"album_content");
    grid->SetFixedHeight(0);
    list.Add(grid);
    // The weak callback keeps the list from calling into a grid that has been destroyed.
    list.AttachEvent(ui::EventType::ScrollChange,
                     grid->ToWeakCallback([grid](ui::EventArgs*) { return grid->FillRowsInView(), true; }));
    return grid;
}

void CCardGridBox::SetCardCount(std::size_t count, std::size_t same)
{
    same = std::min({same, count, count_});
    // Leaves the count divided by the columns, rounded up. With 5 columns and 11 cards a fourth
    // row goes, as 20 >= 16, and the third stays, as 15 < 16.
    while (GetItems().size() * columns_ >= count + columns_)
        RemoveAt(GetItems().size() - 1);
    // Cards from number same on are removed. With same = 7 and 5 columns, row 1 begins at 5 and
    // keeps two cards, and row 2 begins at 10 and keeps none.
    for (std::size_t row = same / columns_; row < GetItems().size(); ++row) {
        const std::size_t first = row * columns_;
        while (GetRow(row).GetItems().size() > std::max(same, first) - first)
            GetRow(row).RemoveAt(GetRow(row).GetItems().size() - 1);
    }
    count_ = count;
    MakeRows();
}

std::vector<CAlbumBox*> CCardGridBox::GetCards() const
{
    std::vector<CAlbumBox*> cards;
    for (std::size_t row = 0; row < GetItems().size(); ++row)
        for (ui::Control* card : GetRow(row).GetItems())
            cards.push_back(static_cast<CAlbumBox*>(card));
    return cards;
}

void CCardGridBox::SetGrid(int columns, ui::CSize card)
{
    if (card.cx <= 0 || (card == card_ && std::cmp_equal(columns, columns_)))
        return;
    // A card's number follows from its row and its position there, so with other columns every
    // card would stand in the wrong place. A new size alone keeps the cards.
    if (std::cmp_not_equal(columns, columns_))
        RemoveAll();
    columns_ = static_cast<std::size_t>(std::max(columns, 1));
    card_ = card;
    MakeRows();
}

void CCardGridBox::MakeRows()
{
    while (GetItems().size() * columns_ < count_)
        Add(new CHCategoryCardBox);
    int height = 0;
    for (std::size_t row = 0; row < GetItems().size(); ++row) {
        ui::Box& cards = GetRow(row);
        const bool is_ranked = IsRanked(row);
        cards.SetFixedHeight(GetRowHeight(is_ranked));
        height += cards.GetFixedHeight();
        for (ui::Control* card : cards.GetItems())
            FitCard(static_cast<CAlbumBox&>(*card), is_ranked);
    }
    SetFixedHeight(height);
    Arrange();
}

bool CCardGridBox::IsRanked(std::size_t row) const
{
    // has_rank_info may be unset, and calling an empty std::function throws, so it is tested
    // first. The last row ends at count_, not at its last column.
    for (std::size_t index = row * columns_; has_rank_info && index < std::min(count_, (row + 1) * columns_); ++index)
        if (has_rank_info(index))
            return true;
    return false;
}

int CCardGridBox::GetRowHeight(bool is_ranked) const
{
    return card_.cy + (is_ranked ? kRankRoom : 0) + row_gap_;
}

void CCardGridBox::FitCard(CAlbumBox& card, bool is_ranked) const
{
    card.ShowRankInfo(is_ranked);
    // The gap belongs to the row, not to the card: with a card height of 300 and a gap of 24, a
    // ranked row is 359 high and its cards 335.
    card.SetItemSize({card_.cx, GetRowHeight(is_ranked) - row_gap_});
}

void CCardGridBox::SetPos(ui::UiRect rect)
{
    // The rows need their new places first, because FillRowsInView measures their distance from
    // the view.
    VBox::SetPos(rect);
    FillRowsInView();
}

// At every step of the scrolling, so only for the rows that are about to show: the others have their pictures.
void CCardGridBox::LoadImageCache()
{
    for (std::size_t row = 0; row < GetItems().size(); ++row)
        if (const int distance = DistanceFromView(row); distance >= 0 && distance <= kNear)
            GetItemAt(row)->LoadImageCache();
}

void CCardGridBox::FillRowsInView()
{
    for (std::size_t row = 0; row < GetItems().size(); ++row)
        while (DistanceFromView(row) < 0 && AddNextCard(row)) {
        }
    // The flag allows one waiting task at a time, however often scrolling and layout come here.
    // WorkAhead clears it when it begins.
    if (!std::exchange(works_ahead_, true))
        nbase::PostDelayedTaskToThread(uthread::UI, ToWeakCallback([this] { WorkAhead(); }), kBetweenCards);
}

// One card made, or a row emptied, at a time, between the frames.
void CCardGridBox::WorkAhead()
{
    works_ahead_ = false;
    for (std::size_t row = GetItems().size(); row-- > 0;) {
        ui::Box& cards = GetRow(row);
        const int distance = DistanceFromView(row);
        // Rows are filled up to kNear but emptied only beyond kFar. Between the two they stay as
        // they are, so small scroll movements do not make and destroy the same cards again and
        // again.
        const bool is_left = distance > kFar && cards.GetCount() > 0 && !HasFocus(cards);
        if (is_left)
            cards.RemoveAll();
        if (is_left || (distance <= kNear && AddNextCard(row)))
            return FillRowsInView();
    }
}

// Who goes on by keyboard begins there.
bool CCardGridBox::HasFocus(const ui::Box& row) const
{
    const ui::Control* control = GetWindow()->GetFocusControl();
    while (control && control != &row)
        control = control->GetParent();
    return control != nullptr;
}

int CCardGridBox::DistanceFromView(std::size_t row) const
{
    ui::UiRect view = list_.GetPos();
    // The rows' places do not move with the scrolling, so the view is shifted instead. The result
    // is negative when row and view overlap: a view from 0 to 800 and a row from 900 to 1200 give
    // 100.
    view.Offset(0, list_.GetScrollPos().cy);
    const ui::UiRect place = GetItemAt(row)->GetPos();
    // A row without a place yet gets exactly kFar, which is too far to be filled and not far
    // enough to be emptied.
    return place.IsEmpty() ? kFar : std::max(place.top - view.bottom, view.top - place.bottom);
}

bool CCardGridBox::AddNextCard(std::size_t row)
{
    ui::Box& cards = GetRow(row);
    const std::size_t next = row * columns_ + cards.GetItems().size();
    if (next >= std::min(count_, (row + 1) * columns_))
        return false;
    // The callback must put the card into this row and return it. The next number comes from the
    // row's item count, so without the new item the loop in FillRowsInView would not end.
    CAlbumBox* card = add_card_(cards, next);
    FitCard(*card, IsRanked(row));
    card->HandlePosterImage();
    // Lays out this row again in its old place, which gives the new card its position without a
    // layout of the whole grid.
    cards.SetPos(cards.GetPos());
    return true;
}
