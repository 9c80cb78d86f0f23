#include "ZQClient/frame/browse/ListPlace.h"

#include <algorithm>

#include "ZQClient/ui/cards/CardGridBox.h"
#include "platform/window/Window.h"
#include "uikit/core/Window.h"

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

CListPlace::CListPlace(ui::ScrollableBox& list) : list_(list)
{
    const int line = list.GetPos().top + list.GetScrollPos().cy;
    item_ = FindAt(list, line);
    is_scrolled_ = list.GetScrollPos().cy > 0 && item_ < list.GetItems().size();
    if (!is_scrolled_)
        return;
    const ui::Control* top = list.GetItemAt(item_);
    if (const auto* grid = dynamic_cast<const CCardGridBox*>(top)) {
        const std::size_t row = std::min(FindAt(*grid, line), grid->GetItems().size() - 1);
        card_ = row * grid->GetColumns();
        top = grid->GetItemAt(row);
    }
    above_ = static_cast<double>(line - top->GetPos().top) / top->GetPos().GetHeight();
}

void CListPlace::Restore() const
{
    if (!is_scrolled_ || item_ >= list_.GetItems().size())
        return;
    ui::Window& window = *list_.GetWindow();
    window.GetRoot()->SetPos(platform::GetClientRect(window.GetHWND()));
    const ui::Control* top = list_.GetItemAt(item_);
    if (const auto* grid = dynamic_cast<const CCardGridBox*>(top))
        top = grid->GetItemAt(card_ / grid->GetColumns());
    const ui::UiRect place = top->GetPos();
    list_.SetScrollPosY(place.top + static_cast<int>(above_ * place.GetHeight()) - list_.GetPos().top);
}
