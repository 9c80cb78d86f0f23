#include "ZQClient/ui/cards/CardGridBox.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int kRowGap = 24;
constexpr int kNear = 500; // pixels from the view
constexpr int kFar = 1200;

} // namespace

CCardGridBox* CCardGridBox::AddTo(ui::ScrollableBox& list, AddCard add_card)
{
    auto* grid = new CCardGridBox(list, std::move(add_card));
    grid->SetName(L"album_content");
    grid->SetFixedHeight(0);
    list.Add(grid);
    list.AttachEvent(ui::EventType::ScrollChange,
                     grid->ToWeakCallback([grid](ui::EventArgs*) { return grid->FillRowsNearView(), true; }));
    return grid;
}

void CCardGridBox::SetCardCount(std::size_t count)
{
    if (count < count_)
        RemoveAll();
    count_ = count;
    MakeRows();
}

void CCardGridBox::SetGrid(int columns, ui::CSize card)
{
    if (card.cx <= 0 || (card == card_ && std::cmp_equal(columns, columns_)))
        return;
    if (std::cmp_not_equal(columns, columns_))
        RemoveAll();
    columns_ = static_cast<std::size_t>(std::max(columns, 1));
    card_ = card;
    for (ui::Control* row : GetItems()) {
        row->SetFixedHeight(card_.cy + kRowGap);
        for (ui::Control* item : static_cast<ui::Box*>(row)->GetItems())
            static_cast<CAlbumBox*>(item)->SetItemSize(card_);
    }
    MakeRows();
}

void CCardGridBox::MakeRows()
{
    while (GetItems().size() * columns_ < count_) {
        auto* row = new CHCategoryCardBox;
        row->SetFixedHeight(card_.cy + kRowGap);
        Add(row);
    }
    SetFixedHeight(GetCount() * (card_.cy + kRowGap));
    Arrange();
}

void CCardGridBox::SetPos(ui::UiRect rect)
{
    VBox::SetPos(rect);
    FillRowsNearView();
}

void CCardGridBox::FillRowsNearView()
{
    ui::UiRect view = list_.GetPos();
    view.Offset(0, list_.GetScrollPos().cy);
    for (std::size_t i = 0; i < GetItems().size(); ++i) {
        auto& row = static_cast<ui::Box&>(*GetItemAt(i));
        const ui::UiRect place = row.GetPos();
        const int distance = std::max(place.top - view.bottom, view.top - place.bottom);
        if (distance > kFar && row.GetCount() > 0)
            row.RemoveAll();
        const std::size_t end = std::min(count_, (i + 1) * columns_);
        std::size_t next = i * columns_ + row.GetItems().size();
        if (distance > kNear || place.IsEmpty() || next >= end)
            continue;
        for (; next < end; ++next) {
            CAlbumBox* card = add_card_(row, next);
            card->SetItemSize(card_);
            card->HandlePosterImage();
        }
        row.SetPos(place);
    }
}
