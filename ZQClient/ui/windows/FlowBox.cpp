/*
 * Lays children out in lines, with one routine for both measuring and placing. Flow walks through
 * the visible children and hands position and size to a callback: ArrangeChild moves the child
 * there, while EstimateSizeByChild ignores them and uses the resulting size. Both therefore break
 * the lines at the same places when given the same width.
 */
#include "ZQClient/ui/windows/FlowBox.h"

#include <algorithm>

#include "uikit/controls/Attributes.h"

namespace {

class FlowLayout : public ui::Layout {
public:
    bool SetAttribute(const std::wstring& name, const std::wstring& value) override
    {
        if (name == L"linegap")
            line_gap_ = ui::ToInt(value);
        else if (name == L"hanging")
            is_hanging_ = ui::ToBool(value);
        else
            return Layout::SetAttribute(name, value);
        return true;
    }

    ui::CSize ArrangeChild(const std::vector<ui::Control*>& children, ui::UiRect room) override
    {
        return Flow(children, room.GetWidth(), [&](ui::Control& child, ui::CPoint at, ui::CSize size) {
            // In a mirrored layout positions count from the right: in a room from 0 to 300, a
            // child 60 wide at 40 gets its left side at 200.
            const int left = owner_->IsMirror() ? room.right - at.x - size.cx : room.left + at.x;
            child.SetPos({ui::CPoint(left, room.top + at.y), size});
        });
    }

    ui::CSize EstimateSizeByChild(const std::vector<ui::Control*>& children, ui::CSize available) override
    {
        return AddPadding(Flow(children, available.cx, [](ui::Control&, ui::CPoint, ui::CSize) {}));
    }

private:
    // Example with hanging on, width 100, child margin 10, line gap 5 and three children of 40 by
    // 20: they go to (0, 0), (50, 0) and, since 100 + 40 exceeds 100, (50, 25); the height is 45.
    // A child that would not fit behind the indent starts its line at 0.
    ui::CSize Flow(const std::vector<ui::Control*>& children, int width, const auto& place) const
    {
        ui::CPoint at;
        int indent = -1;
        int bottom = 0;
        for (ui::Control* child : children) {
            if (!child->IsOwnVisible())
                continue;
            ui::CSize size = child->EstimateSize({width, 0});
            // A child wider than the line is cut to it. The inner max keeps the upper bound from
            // falling below 0, which std::clamp does not allow.
            size.cx = std::clamp(size.cx, 0, std::max(width, 0));
            if (indent < 0)
                indent = is_hanging_ ? size.cx + child_margin_ : 0;
            else if (at.x + size.cx > width)
                at = {indent + size.cx > width ? 0 : indent, bottom + line_gap_};
            place(*child, at, size);
            at.x += size.cx + child_margin_;
            bottom = std::max(bottom, at.y + size.cy);
        }
        return {width, bottom};
    }

    int line_gap_ = 0;
    bool is_hanging_ = false;
};

} // namespace

CFlowBox::CFlowBox() : ui::Box(std::make_unique<FlowLayout>()) {}

int CFlowBox::GetHeightAt(int width) const
{
    const ui::UiRect padding = layout_->GetPadding();
    // The layout wants the width inside the padding and adds the padding to its result again.
    return layout_->EstimateSizeByChild(items_, {width - padding.left - padding.right, 0}).cy;
}

// Not kept like that of other boxes: the height depends on the width that is free.
ui::CSize CFlowBox::EstimateSize(ui::CSize available)
{
    const int width = fixed_size_.cx > 0 ? fixed_size_.cx : available.cx - GetMargin().left - GetMargin().right;
    return {fixed_size_.cx, fixed_size_.cy == ui::kAuto ? GetHeightAt(width) : fixed_size_.cy};
}
