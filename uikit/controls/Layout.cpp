/*
 * Places the children of a box in a given room and estimates the size they need, as an overlay, a
 * column, a row or a grid of cells. Estimates include the padding, while arranging works in the
 * room it is handed and reports what was used. The column, the row and the grid leave hidden and
 * floating children out of their sums and hand them to SetFloatPos, which skips the hidden ones.
 * Column and row first add up what is fixed, then divide the rest among the stretched children
 * while placing them.
 */
#include "uikit/controls/Layout.h"

#include <algorithm>

#include "uikit/controls/Attributes.h"
#include "uikit/controls/Box.h"
#include "uikit/core/DpiScaler.h"

namespace ui {
namespace {

// A negative maximum sets no limit.
int ClampWidth(const Control& control, int width)
{
    // The minimum is applied first, so the maximum wins when they conflict: a minimum of 100 with
    // a maximum of 80 gives 80.
    width = std::max(width, control.GetMinWidth());
    return control.GetMaxWidth() >= 0 ? std::min(width, control.GetMaxWidth()) : width;
}

int ClampHeight(const Control& control, int height)
{
    height = std::max(height, control.GetMinHeight());
    return control.GetMaxHeight() >= 0 ? std::min(height, control.GetMaxHeight()) : height;
}

CSize ClampSize(const Control& control, CSize size)
{
    return {ClampWidth(control, size.cx), ClampHeight(control, size.cy)};
}

bool IsInFlow(const Control* control)
{
    return control->IsVisible() && !control->IsFloat();
}

// Start of a piece in the room between two edges.
template <typename Align>
int AlignIn(Align align, int from, int to, int size)
{
    // Serves both axes, so the two alignment enums must keep the order start, centre, end. A piece
    // of 40 between 10 and 110 starts at 10, 40 or 70. One larger than the room sticks out on both
    // sides when centred.
    switch (static_cast<int>(align)) {
    case 0:
        return from;
    case 1:
        return from + (to - from - size) / 2;
    default:
        return to - size;
    }
}

int Horizontal(const UiRect& margin)
{
    return margin.left + margin.right;
}

int Vertical(const UiRect& margin)
{
    return margin.top + margin.bottom;
}

// An auto-sized control that ends with its room ("maxwidth" is "stretch").
bool IsAutoFilling(const Control& control)
{
    return control.GetFixedWidth() == kAuto && control.GetMaxWidth() == kStretch;
}

} // namespace

// ---- Overlay

bool Layout::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    if (name == L"padding")
        SetPadding(ToRect(value));
    else if (name == L"childmargin")
        SetChildMargin(ToInt(value));
    else if (name == L"childautomargin")
        SetChildAutoMargin(ToInt(value));
    else
        return false;
    return true;
}

void Layout::SetPadding(UiRect padding, bool need_dpi_scale)
{
    // The padding is scaled before it is mirrored and stored, so padding_ can be used directly.
    // Without an owner there is nothing to tell the direction, and it is stored unmirrored.
    if (need_dpi_scale)
        DpiScaler::Instance()->ScaleRect(padding);
    padding_ = owner_ && owner_->IsMirror() ? MirrorSides(padding) : padding;
    ArrangeOwner();
}

void Layout::SetChildMargin(int margin)
{
    child_margin_ = DpiScaler::Instance()->ScaleInt(margin);
    ArrangeOwner();
}

void Layout::SetChildAutoMargin(int margin)
{
    child_auto_margin_ = DpiScaler::Instance()->ScaleInt(margin);
    ArrangeOwner();
}

void Layout::ArrangeOwner()
{
    // Attributes can be set before the layout has an owner.
    if (owner_)
        owner_->Arrange();
}

UiRect Layout::GetInternalPos() const
{
    return owner_->GetPaddingPos();
}

CSize Layout::AddPadding(CSize size) const
{
    return {size.cx + Horizontal(padding_), size.cy + Vertical(padding_)};
}

CSize Layout::SetFloatPos(Control* control, UiRect room)
{
    // A hidden child is not moved and counts as having no size.
    if (!control->IsVisible())
        return {};
    // From here on the room excludes the margin, and so does the size that is returned.
    room.Deflate(control->GetMargin());
    const CSize available = room.GetSize();
    const int width = std::max(available.cx, 0);

    CSize size = control->EstimateSize(available);
    // An auto-filling child that is wider than its room needs the height it has at the narrower
    // width. With 300 of room and an estimate of 500, its width is fixed at 300 for a second
    // estimate.
    if (IsAutoFilling(*control) && control->GetFixedHeight() == kAuto && width < size.cx) {
        control->SetFixedWidth(width, false, false);
        size = control->EstimateSize(available);
        // The auto width is put back, or the child would keep this width in later layouts.
        control->SetFixedWidth(kAuto, false, false);
    }
    if (size.cx == kStretch)
        size.cx = width;
    if (size.cy == kStretch)
        size.cy = std::max(available.cy, 0);
    // Limits come after stretching, so a child that fills the room still respects its maximum. It
    // is then aligned within the room that remains.
    size = ClampSize(*control, size);

    const CPoint corner(AlignIn(control->GetHorAlignType(), room.left, room.right, size.cx),
                        AlignIn(control->GetVerAlignType(), room.top, room.bottom, size.cy));
    control->SetPos({corner, size});
    return size;
}

// All of these go by index: a child that is placed may add or remove others, which asks for a new layout.
CSize Layout::ArrangeChild(const std::vector<Control*>& children, UiRect room)
{
    // Children lie over each other and each gets the whole room, so the space used is the largest
    // size on each axis.
    CSize largest;
    for (std::size_t index = 0; index < children.size(); ++index) {
        Control* child = children[index];
        const CSize size = SetFloatPos(child, room);
        largest = {std::max(largest.cx, size.cx), std::max(largest.cy, size.cy)};
    }
    return largest;
}

CSize Layout::EstimateSizeByChild(const std::vector<Control*>& children, CSize available)
{
    // Starts far below zero so that negative sizes can still be the largest. With no visible
    // child, this start comes back with only the padding added. Floating children are counted
    // here, unlike in a column or row.
    CSize largest(-9999, -9999);
    for (Control* child : children) {
        if (!child->IsVisible())
            continue;
        const CSize size = ClampSize(*child, child->EstimateSize(available));
        const UiRect margin = child->GetMargin();
        largest = {std::max(largest.cx, size.cx + Horizontal(margin)),
                   std::max(largest.cy, size.cy + Vertical(margin))};
    }
    return AddPadding(largest);
}

// ---- Column

CSize VLayout::ArrangeChild(const std::vector<Control*>& children, UiRect room)
{
    // The first pass only counts: heights, margins and gaps that are fixed, and how many children
    // stretch. Nothing can be placed before this is known, since a stretched child may stand above
    // fixed ones.
    const CSize available = room.GetSize();
    int count = 0;
    int stretched = 0;
    int fixed = 0;
    for (Control* child : children) {
        if (!IsInFlow(child))
            continue;
        ++count;
        const int height = child->EstimateSize(available).cy;
        if (height == kStretch)
            ++stretched;
        else
            fixed += ClampHeight(*child, height);
        fixed += Vertical(child->GetMargin());
    }
    const int gaps = count > 0 ? (count - 1) * child_margin_ : 0;
    fixed += gaps;
    // With 100 available, 30 fixed and three stretched children, the share is 70 / 3 = 23 and one
    // pixel is left over, giving 24, 23 and 23. If the fixed part is already too tall, the share
    // is 0 and left_over is negative, so no extra pixels are handed out.
    const int share = stretched > 0 ? std::max(0, (available.cy - fixed) / stretched) : 0;
    int left_over = available.cy - fixed - share * stretched; // one pixel more for the first ones

    int y = room.top;
    int remaining = available.cy;
    CSize used;
    for (std::size_t index = 0; index < children.size(); ++index) {
        Control* child = children[index];
        if (!IsInFlow(child)) {
            SetFloatPos(child, room);
            continue;
        }
        const UiRect margin = child->GetMargin();
        // The top margin goes off before the estimate, so the child is offered only the height
        // below it.
        remaining -= margin.top;
        CSize size = child->EstimateSize({available.cx, remaining});
        if (size.cy == kStretch)
            size.cy = share + (left_over-- > 0 ? 1 : 0);
        if (size.cx == kStretch)
            size.cx = available.cx - Horizontal(margin);
        // Margins wider than the column would make a stretched width negative. A stretched height
        // is clamped here too, but what it gives up is not passed on to the others.
        size = ClampSize(*child, {std::max(size.cx, 0), size.cy});

        const int x = AlignIn(child->GetHorAlignType(), room.left + margin.left, room.right - margin.right, size.cx);
        child->SetPos({{x, y + margin.top}, size});
        y += child_margin_ + size.cy + Vertical(margin);
        // Takes off the rest of what y advanced. With margins of 5, a gap of 10 and a height of
        // 40, y moves by 60 and remaining falls by 5 and then 55.
        remaining -= child_margin_ + size.cy + margin.bottom;
        used = {std::max(used.cx, size.cx), used.cy + size.cy + Vertical(margin)};
    }
    // Added once at the end because y also steps over a gap after the last child, which is not
    // used space.
    used.cy += gaps;
    return used;
}

CSize VLayout::EstimateSizeByChild(const std::vector<Control*>& children, CSize available)
{
    CSize needed;
    int count = 0;
    for (Control* child : children) {
        if (!IsInFlow(child))
            continue;
        ++count;
        const CSize size = ClampSize(*child, child->EstimateSize(available));
        const UiRect margin = child->GetMargin();
        needed = {std::max(needed.cx, size.cx + Horizontal(margin)), needed.cy + size.cy + Vertical(margin)};
    }
    // Gaps stand between children only: three of them with a margin of 8 need 16 more.
    if (count > 1)
        needed.cy += (count - 1) * child_margin_;
    return AddPadding(needed);
}

// ---- Row

// How the width of a row is divided.
struct HLayout::Shares {
    int gap = 0;
    int gaps = 0;           // their number
    int width = 0;          // of a stretched child, beside its minimum
    int left_over = 0;      // pixels that the first ones get
    bool fill_auto = false; // the auto-filling children share the room, there being no stretched ones
    std::vector<const Control*> at_maximum;

    // The next child's part of the pixels that are left over.
    int TakeOne() { return left_over-- > 0 ? 1 : 0; }
};

// Works out the division of the row before anything is placed. The result is consumed in child
// order by ArrangeChild.
HLayout::Shares HLayout::ShareWidth(const std::vector<Control*>& children, CSize available) const
{
    Shares shares;
    // The automatic margin counts only when no plain child margin is set, and only it may shrink
    // when the row is too narrow.
    const bool squeeze = child_margin_ == 0 && child_auto_margin_ != 0;
    shares.gap = squeeze ? child_auto_margin_ : child_margin_;

    int count = 0;
    int stretched = 0;
    int fixed = 0;
    int filling = 0;       // auto-sized children that take what is left when nothing else does
    int filling_width = 0; // their part of the fixed width
    std::vector<const Control*> limited;
    for (Control* child : children) {
        if (!IsInFlow(child))
            continue;
        ++count;
        const int margins = Horizontal(child->GetMargin());
        int width = child->EstimateSize(available).cx;
        if (width == kStretch) {
            ++stretched;
            // The minimum of a stretched child is treated as fixed, and the share comes on top of
            // it. ArrangeChild adds the two again.
            fixed += margins + std::max(child->GetMinWidth(), 0);
            if (child->GetMaxWidth() >= 0 && child->GetMaxWidth() < 999999)
                limited.push_back(child);
            continue;
        }
        width = ClampWidth(*child, width);
        fixed += margins + width;
        if (IsAutoFilling(*child)) {
            ++filling;
            filling_width += width;
        }
    }
    shares.gaps = std::max(count - 1, 0);
    fixed += shares.gaps * shares.gap;

    // A stretched child that reaches its maximum leaves the rest to the others, whose share grows by it.
    for (bool again = true; again;) {
        // With 300 for three stretched children, of which one has a maximum of 50, the share is
        // first 100. That child is set aside with its 50, and the next round divides 250 by two to
        // give 125. A larger share may push others to their maximum, hence the repetition. It ends
        // because each further round follows the removal of at least one child.
        again = false;
        shares.width = stretched > 0 ? std::max(0, (available.cx - fixed) / stretched) : 0;
        for (auto child = limited.begin(); child != limited.end();) {
            // How far the child can grow beyond the minimum that is already in fixed.
            const int room = (*child)->GetMaxWidth() - std::max((*child)->GetMinWidth(), 0);
            if (room > shares.width) {
                ++child;
                continue;
            }
            --stretched;
            fixed += room;
            shares.at_maximum.push_back(*child);
            child = limited.erase(child);
            again = true;
        }
    }
    // Auto-filling children share the row only if no share went to stretched ones and each can get
    // at least a pixel. Their own widths are taken back out of the fixed part first. With 301
    // available, 260 fixed and 200 of that from two such children, 241 is divided into 121 and
    // 120.
    if (shares.width == 0 && filling > 0 && available.cx + filling_width - fixed >= filling) {
        shares.fill_auto = true;
        shares.width = (available.cx + filling_width - fixed) / filling;
        shares.left_over = (available.cx + filling_width - fixed) % filling;
        return shares;
    }
    shares.left_over = available.cx - fixed - shares.width * stretched;
    // A negative left_over is missing width. Five children with four gaps of 10 that lack 10
    // pixels go to -6, -2 and then 2, leaving gaps of 7. It stops at a gap of 0 even if the row is
    // still too wide.
    for (; squeeze && shares.gaps > 0 && shares.left_over < 0 && shares.gap >= 1; --shares.gap)
        shares.left_over += shares.gaps;
    return shares;
}

CSize HLayout::ArrangeChild(const std::vector<Control*>& children, UiRect room)
{
    const CSize available = room.GetSize();
    const bool mirrored = owner_->IsMirror();
    Shares shares = ShareWidth(children, available);

    // Each call may spend one of the left-over pixels, so it must run once per child and in order.
    // While auto-filling children share the room, stretched ones get just their minimum.
    auto width_of = [&](Control* child, int estimated) {
        if (shares.fill_auto && IsAutoFilling(*child))
            return shares.width + shares.TakeOne();
        if (estimated != kStretch)
            return estimated;
        if (std::find(shares.at_maximum.begin(), shares.at_maximum.end(), child) != shares.at_maximum.end())
            return child->GetMaxWidth();
        return std::max(child->GetMinWidth(), 0) + (shares.fill_auto ? 0 : shares.width + shares.TakeOne());
    };

    // A mirrored row starts at the right edge and x then marks the right end of the next child.
    // With margins of 5, a gap of 10 and a width of 50 in a room from 0 to 300, the first child
    // starts at 5, or at 245 when mirrored.
    int x = mirrored ? room.right : room.left;
    int remaining = available.cx;
    CSize used;
    for (std::size_t index = 0; index < children.size(); ++index) {
        Control* child = children[index];
        if (!IsInFlow(child)) {
            SetFloatPos(child, room);
            continue;
        }
        const UiRect margin = child->GetMargin();
        // Only the leading margin goes off before the estimate; the trailing one follows with the
        // width and the gap.
        remaining -= mirrored ? margin.right : margin.left;
        CSize size = child->EstimateSize({remaining, available.cy});
        size.cx = width_of(child, size.cx);
        if (size.cy == kStretch)
            size.cy = available.cy - Vertical(margin);
        size = ClampSize(*child, {size.cx, std::max(size.cy, 0)});

        const int left = mirrored ? x - margin.right - size.cx : x + margin.left;
        const int top = AlignIn(child->GetVerAlignType(), room.top + margin.top, room.bottom - margin.bottom, size.cy);
        child->SetPos({{left, top}, size});
        const int advance = shares.gap + size.cx + Horizontal(margin);
        x += mirrored ? -advance : advance;
        remaining -= shares.gap + size.cx + (mirrored ? margin.left : margin.right);
        used = {used.cx + size.cx + Horizontal(margin), std::max(used.cy, size.cy)};
    }
    // The gap may have been squeezed, so the used width takes it from shares and not from
    // child_margin_.
    used.cx += shares.gaps * shares.gap;
    return used;
}

CSize HLayout::EstimateSizeByChild(const std::vector<Control*>& children, CSize available)
{
    CSize needed;
    int count = 0;
    for (Control* child : children) {
        if (!IsInFlow(child))
            continue;
        ++count;
        const CSize size = ClampSize(*child, child->EstimateSize(available));
        const UiRect margin = child->GetMargin();
        needed = {needed.cx + size.cx + Horizontal(margin), std::max(needed.cy, size.cy + Vertical(margin))};
    }
    // Padding goes in before the gaps because the automatic ones are fitted into the full
    // available width. With 180 needed, two gaps of 15 and 200 available, the result is 200 and
    // not 210. If the children alone exceed the room, no automatic gap is added.
    needed = AddPadding(needed);
    if (count > 1 && child_margin_ != 0) {
        needed.cx += (count - 1) * child_margin_;
    } else if (count > 1 && child_auto_margin_ != 0 && needed.cx <= available.cx) {
        // Gaps that give way take what there is.
        needed.cx = std::min(needed.cx + (count - 1) * child_auto_margin_, available.cx);
    }
    return needed;
}

// ---- Cells

bool TileLayout::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    if (name == L"itemsize")
        SetItemSize(ToSize(value));
    else if (name == L"columns")
        SetColumns(ToInt(value));
    else if (name == L"childhmargin")
        child_h_margin_ = ToInt(value);
    else if (name == L"childvmargin")
        child_v_margin_ = ToInt(value);
    else if (name == L"rightblankwhennotfill")
        right_blank_when_not_fill_ = ToBool(value);
    else
        return Layout::SetAttribute(name, value);
    return true;
}

void TileLayout::SetItemSize(CSize size, bool need_dpi_scale)
{
    if (need_dpi_scale)
        DpiScaler::Instance()->ScaleSize(size);
    // Compared after scaling, since item_size_ holds scaled values.
    if (size == item_size_)
        return;
    item_size_ = size;
    ArrangeOwner();
}

void TileLayout::SetColumns(int columns)
{
    // Zero or less is ignored and the earlier count stays.
    if (columns <= 0)
        return;
    columns_ = columns;
    ArrangeOwner();
}

int TileLayout::ColumnsFor(int width) const
{
    // An item width, when set, decides the number of columns: 352 of room with items of 100 gives
    // 3. Otherwise the set count is used. The result is at least 1, which CellWidth needs for its
    // division.
    return std::max(item_size_.cx > 0 ? width / item_size_.cx : columns_, 1);
}

int TileLayout::CellWidth(int width, int columns) const
{
    // Cells widen to fill the row, so the item width only picks the count. With 352 of room, 3
    // columns and gaps of 10, each cell gets 332 / 3 = 110.
    return (width - (columns - 1) * HorizontalGap()) / columns;
}

int TileLayout::RowHeight(std::vector<Control*>::const_iterator first, std::vector<Control*>::const_iterator end,
                          int columns, int cell_width)
{
    int height = 0;
    // The count falls only for children in the flow, so hidden and floating ones do not use up a
    // cell. A short last row ends with the list.
    for (; first != end && columns > 0; ++first) {
        Control* child = *first;
        if (!IsInFlow(child))
            continue;
        --columns;
        const UiRect margin = child->GetMargin();
        // The child is asked at its cell's width with ample height, so wrapped content can report
        // how tall it becomes.
        const CSize size = child->EstimateSize({ClampWidth(*child, cell_width - Horizontal(margin)), 9999});
        height = std::max(height, ClampHeight(*child, size.cy) + Vertical(margin));
    }
    return height;
}

CSize TileLayout::ArrangeChild(const std::vector<Control*>& children, UiRect room)
{
    // Stored, so a count derived from the item width replaces the one that was set.
    columns_ = ColumnsFor(room.GetWidth());
    const bool mirrored = owner_->IsMirror();
    const int gap = HorizontalGap();
    const int cell_width = CellWidth(room.GetWidth(), columns_);
    // Pixels that the division leaves over: 352 - 20 - 330 = 2, so the first two cells of each row
    // are 111 wide.
    const int extra = room.GetWidth() - (columns_ - 1) * gap - cell_width * columns_;

    int x = 0;
    int row_top = room.top;
    int row_height = 0;
    int column = 0;
    int used_height = 0;
    for (std::size_t index = 0; index < children.size(); ++index) {
        Control* child = children[index];
        if (!IsInFlow(child)) {
            SetFloatPos(child, room);
            continue;
        }
        int width = cell_width + (column < extra ? 1 : 0); // the first ones take the pixels that are left over
        // At the start of a row its height is found by looking ahead, because all its cells share
        // it and the tallest child may come last.
        if (column == 0) {
            x = mirrored ? room.right : room.left;
            row_height =
                RowHeight(children.begin() + static_cast<std::ptrdiff_t>(index), children.end(), columns_, width);
        }

        const UiRect margin = child->GetMargin();
        const CSize available(width - Horizontal(margin), row_height - Vertical(margin));
        CSize size = child->EstimateSize(available);
        // Here the cell shrinks to its child, so the next one follows directly and the blank space
        // collects at the end of the row.
        if (right_blank_when_not_fill_ && size.cx != kStretch)
            width = size.cx + Horizontal(margin);
        if (size.cx == kStretch)
            size.cx = available.cx;
        if (size.cy == kStretch)
            size.cy = available.cy;
        size = ClampSize(*child, size);

        UiRect area{mirrored ? x - width : x, row_top, mirrored ? x : x + width, row_top + row_height};
        area.Deflate(margin);
        const CPoint corner(AlignIn(child->GetHorAlignType(), area.left, area.right, size.cx),
                            AlignIn(child->GetVerAlignType(), area.top, area.bottom, size.cy));
        child->SetPos({corner, size});

        // Measured to the bottom of the current row, so the gap prepared for a next row is not
        // counted.
        used_height = row_top + row_height - room.top;
        x += mirrored ? -width - gap : width + gap;
        if (++column == columns_) {
            column = 0;
            row_top += row_height + VerticalGap();
        }
    }
    return {room.GetWidth(), used_height};
}

CSize TileLayout::EstimateSizeByChild(const std::vector<Control*>& children, CSize available)
{
    // The qualified call goes straight to Control's version and passes over an override in the
    // box.
    const int width = owner_->Control::EstimateSize(available).cx;
    // A fixed width includes the padding, so it is taken off before the columns are worked out.
    const int room = owner_->GetFixedWidth() > 0 ? owner_->GetFixedWidth() - Horizontal(padding_) : available.cx;
    const int columns = ColumnsFor(room);
    const int cell_width = CellWidth(room, columns);

    int height = 0;
    int column = 0;
    for (auto at = children.begin(); at != children.end(); ++at) {
        if (!IsInFlow(*at))
            continue;
        // The height is added once per row, and the gap only from the second row on: rows of 40
        // and 30 with a gap of 5 make 75.
        if (column == 0)
            height += RowHeight(at, children.end(), columns, cell_width) + (height > 0 ? VerticalGap() : 0);
        column = (column + 1) % columns;
    }
    // Without a child in the flow the height is 0 and the padding is left out too.
    return {width, height > 0 ? height + Vertical(padding_) : 0};
}

} // namespace ui
