#include "uikit/controls/VirtualTileBox.h"

#include "uikit/controls/Attributes.h"

namespace ui {

VirtualTileBox::VirtualTileBox() : VirtualBox(std::make_unique<TileLayout>()) {}

void VirtualTileBox::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    if (name != L"column") {
        VirtualBox::SetAttribute(name, value);
        return;
    }
    const int columns = ToInt(value);
    auto_columns_ = columns < 1;
    static_cast<TileLayout*>(GetLayout())->SetColumns(columns);
}

void VirtualTileBox::SetDataProvider(VirtualDataProvider* provider)
{
    VirtualBox::SetDataProvider(provider);
    InitElement();
}

VirtualTileBox::Grid VirtualTileBox::GetGrid() const
{
    Grid grid;
    const int gap = GetTiles().GetChildMargin();
    grid.item = GetTiles().GetItemSize();
    grid.cell = {std::max(grid.item.cx + gap, 1), std::max(grid.item.cy + gap, 1)};
    if (!auto_columns_)
        grid.columns = GetTiles().GetColumns();
    else if (grid.item.cx > 0)
        grid.columns = std::max(GetPaddingPos().GetWidth() / (grid.item.cx + gap / 2), 1);
    return grid;
}

void VirtualTileBox::InitElement()
{
    const Grid grid = GetGrid();
    if (grid.item.cx < 1 || grid.item.cy < 1)
        return;
    SetElementCount((GetPaddingPos().GetHeight() / grid.cell.cy + 1) * grid.columns);
    PlaceElements();
    Arrange();
}

int VirtualTileBox::GetFirstIndex() const
{
    const Grid grid = GetGrid();
    return GetScrollPos().cy / grid.cell.cy * grid.columns;
}

UiRect VirtualTileBox::GetElementRect(int index) const
{
    const Grid grid = GetGrid();
    const UiRect view = GetPaddingPos();
    const int x = index % grid.columns * grid.cell.cx;
    const int row = (index - GetFirstIndex()) / grid.columns;
    return {
        {IsMirror() ? view.right - x - grid.item.cx : view.left + x, view.top + GetScrollPos().cy + row * grid.cell.cy},
        grid.item};
}

// One tile longer than the rows, so that the last one can come to the top.
CSize VirtualTileBox::GetContentSize(CSize room) const
{
    const Grid grid = GetGrid();
    const int rows = (GetDataCount() + grid.columns - 1) / grid.columns;
    const int height = rows == 0 ? 0 : rows * grid.cell.cy + 2 * grid.item.cy - grid.cell.cy;
    return {room.cx, std::max(room.cy, height)};
}

} // namespace ui
