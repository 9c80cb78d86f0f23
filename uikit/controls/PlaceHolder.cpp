/*
 * Keeps a control's links to window and parent box, its wished size and its rectangle, and turns
 * changes of them into requests for layout and drawing. A size change climbs through
 * ArrangeAncestor to a box whose own size does not follow its content; ArrangeSelf then marks that
 * box and tells the window. Drawing requests climb the same chain of parents, shifted and cut at
 * each box, before they reach the window. No layout is worked out here, only asked for.
 */
#include "uikit/controls/PlaceHolder.h"

#include <utility>

#include "uikit/controls/Box.h"
#include "uikit/core/DpiScaler.h"
#include "uikit/core/UiResources.h"
#include "uikit/core/Window.h"

namespace ui {

PlaceHolder::PlaceHolder() : hor_align_(UiResources::IsRightToLeft() ? HorAlign::Right : HorAlign::Left) {}

void PlaceHolder::SetWindow(Window* window, Box* parent, bool init)
{
    window_ = window;
    parent_ = parent;
    if (init && parent)
        Init();
}

bool PlaceHolder::IsChild(const PlaceHolder* control) const
{
    while (control && control != this)
        control = control->GetParent();
    return control != nullptr;
}

void PlaceHolder::SetFloat(bool value)
{
    if (float_ == value)
        return;
    float_ = value;
    ArrangeAncestor();
}

namespace {

// False for a size that changes nothing or means nothing.
bool ChangeFixedSize(int& stored, int value, bool scale)
{
    if (value < 0 && value != kStretch && value != kAuto)
        return false;
    // Only pixels are scaled; kStretch and kAuto are marks that scaling would destroy. The
    // comparison comes afterwards because the stored size is scaled too: where 100 becomes 150, a
    // second call with 100 finds 150 and returns false.
    if (value > 0 && scale)
        DpiScaler::Instance()->ScaleInt(value);
    if (stored == value)
        return false;
    stored = value;
    return true;
}

} // namespace

void PlaceHolder::SetFixedWidth(int width, bool arrange, bool need_dpi_scale)
{
    if (!ChangeFixedSize(fixed_size_.cx, width, need_dpi_scale))
        return;
    if (arrange)
        ArrangeAncestor();
    else
        re_estimate_ = true;
}

void PlaceHolder::SetFixedHeight(int height, bool need_dpi_scale)
{
    if (ChangeFixedSize(fixed_size_.cy, height, need_dpi_scale))
        ArrangeAncestor();
}

void PlaceHolder::SetSizeLimit(int& limit, int value)
{
    DpiScaler::Instance()->ScaleInt(value);
    if (limit == value)
        return;
    limit = value;
    // A floating control stays with its own layout unless a kAuto size makes Arrange go up.
    if (float_)
        Arrange();
    else
        ArrangeAncestor();
}

void PlaceHolder::SetMinWidth(int width)
{
    if (width >= 0)
        SetSizeLimit(min_size_.cx, width);
}

void PlaceHolder::SetMinHeight(int height)
{
    if (height >= 0)
        SetSizeLimit(min_size_.cy, height);
}

void PlaceHolder::SetMaxWidth(int width)
{
    SetSizeLimit(max_size_.cx, width);
}

void PlaceHolder::SetMaxHeight(int height)
{
    SetSizeLimit(max_size_.cy, height);
}

CSize PlaceHolder::EstimateSize(CSize /*available*/)
{
    return fixed_size_;
}

void PlaceHolder::SetPos(UiRect rect)
{
    item_rect_ = rect;
}

void PlaceHolder::SetHorAlignType(HorAlign align)
{
    // The sides are swapped once, on the way in, so a later SetMirror does not turn the stored
    // alignment round.
    if (IsMirror() && align != HorAlign::Center)
        align = align == HorAlign::Left ? HorAlign::Right : HorAlign::Left;
    hor_align_ = align;
}

CPoint PlaceHolder::GetScrollOffset() const
{
    // A floating child stands still in its own box, but moves with the boxes around that.
    const Box* box = parent_;
    if (box && float_ && box->IsScrollable())
        box = box->GetParent();
    CPoint offset;
    // In a box scrolled by 30 inside one scrolled by 20, a control gets 50 and a floating one 20.
    for (; box; box = box->GetParent())
        offset.Offset(box->GetContentOffset());
    return offset;
}

UiRect PlaceHolder::GetPosWithScrollOffset(bool with_shadow) const
{
    UiRect rect = GetPos(with_shadow);
    CPoint offset = GetScrollOffset();
    rect.Offset(-offset.x, -offset.y);
    return rect;
}

UiRect PlaceHolder::GetPartInSight() const
{
    UiRect part = GetPosWithScrollOffset();
    for (const Box* box = parent_; box; box = box->GetParent())
        part.Intersect(box->GetPosWithScrollOffset());
    return part;
}

void PlaceHolder::Arrange()
{
    if (fixed_size_.cx == kAuto || fixed_size_.cy == kAuto)
        ArrangeAncestor();
    else
        ArrangeSelf();
}

void PlaceHolder::ArrangeAncestor()
{
    re_estimate_ = true;
    Box* root = window_ ? window_->GetRoot() : nullptr;
    // Without a root the request goes no further than the parent.
    if (!root) {
        if (parent_)
            parent_->ArrangeSelf();
        else
            ArrangeSelf();
        return;
    }

    // The first box above whose size does not follow its content.
    Box* box = parent_;
    // Each kAuto box passed must measure itself again, since its size follows the content that
    // changed. If no box ends the climb, the root is arranged.
    while (box && (box->GetFixedWidth() == kAuto || box->GetFixedHeight() == kAuto)) {
        box->SetReEstimateSize(true);
        box = box->GetParent();
    }
    (box ? box : root)->ArrangeSelf();
}

void PlaceHolder::ArrangeSelf()
{
    if (!IsVisible())
        return;
    re_estimate_ = true;
    arrange_pending_ = true;
    Invalidate();
    if (window_)
        window_->SetArrangeNeeded(true);
}

void PlaceHolder::Invalidate()
{
    if (!IsVisible())
        return;
    // Set before the clipping, so it holds even when the boxes above cut the whole part away.
    cache_dirty_ = true;
    InvalidatePart(GetDrawnRect());
}

void PlaceHolder::InvalidatePart(UiRect part)
{
    // Each box shows only what its own place and position let through.
    bool stands_still = float_;
    for (const Box* box = parent_; box; box = box->GetParent()) {
        const CPoint offset = std::exchange(stands_still, false) ? CPoint() : box->GetContentOffset();
        part.Offset(-offset.x, -offset.y);
        // The shift must come before the cut: a part at 500, in a box from 0 to 400 scrolled by
        // 200, lies at 300 and shows.
        if (!part.Intersect(box->GetPos(true)))
            return;
    }
    if (window_)
        window_->Invalidate(part);
}

bool PlaceHolder::IsMirror() const
{
    return mirror_ && UiResources::IsRightToLeft();
}

} // namespace ui
