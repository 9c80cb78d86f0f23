/*
 * Keeps a scrolled list at the same title while its cards change size. Remember stores the item at
 * the top edge, for a grid the first card of the row, and the share of it that lies above; Restore
 * turns these back into a scroll position in the new layout.
 */
#include "ZQClient/frame/browse/ListPlace.h"

#include <algorithm>
#include <utility>

#include "ZQClient/ui/cards/CardGridBox.h"
#include "ZQClient/ui/windows/WindowTools.h"

namespace {

// The first that reaches below the line.
std::size_t FindAt(const ui::Box& box, int line)
{
    const auto& items = box.GetItems();
    const auto item =
        std::ranges::find_if(items, [line](const ui::Control* item) { return item->GetPos().bottom > line; });
    return static_cast<std::size_t>(item - items.begin());
}

} // namespace

void CListPlace::Remember(const ui::ScrollableBox& list, int covered)
{
    // An unchanged position keeps what was remembered, so rounding does not add up over many
    // resizes.
    if (std::exchange(position_, list.GetScrollPos().cy) == list.GetScrollPos().cy || position_ == 0)
        return;
    covered_ = covered;
    const int line = list.GetPos().top + covered + position_;
    item_ = FindAt(list, line);
    if (item_ == list.GetItems().size())
        return;
    const ui::Control* top = list.GetItemAt(item_);
    if (const auto* grid = dynamic_cast<const CCardGridBox*>(top); grid && !grid->GetItems().empty()) {
        const std::size_t row = std::min(FindAt(*grid, line), grid->GetItems().size() - 1);
        // Counted in cards because rows change with the columns: row 4 of 6 columns starts at card
        // 24, which is in row 3 of 8 columns.
        card_ = row * grid->GetColumns();
        top = grid->GetItemAt(row);
    }
    // A share, not pixels: 50 of 200 gives 0.25, which is 75 at a height of 300.
    above_ = static_cast<double>(line - top->GetPos().top) / std::max(top->GetPos().GetHeight(), 1);
}

void CListPlace::Restore(ui::ScrollableBox& list)
{
    if (position_ == 0 || item_ >= list.GetItems().size())
        return;
    LayOutNow(*list.GetWindow());
    const ui::Control* top = list.GetItemAt(item_);
    if (const auto* grid = dynamic_cast<const CCardGridBox*>(top))
        top = grid->GetItemAt(card_ / grid->GetColumns());
    if (!top)
        return;
    const ui::UiRect place = top->GetPos();
    list.SetScrollPosY(place.top + static_cast<int>(above_ * place.GetHeight()) - covered_ - list.GetPos().top);
    // Read back, since the list may not have gone exactly there, and Remember compares with it.
    position_ = list.GetScrollPos().cy;
}
