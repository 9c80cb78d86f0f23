#include "uikit/controls/ScrollableBox.h"

#include <cmath>

#include "platform/window/Messages.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Attributes.h"
#include "uikit/controls/ScrollBar.h"
#include "uikit/core/AnimationPlayer.h"
#include "uikit/core/DpiScaler.h"
#include "uikit/core/UiResources.h"
#include "uikit/core/Window.h"
#include "uikit/render/RenderContext.h"

namespace ui {

// Slows down towards its end, however far that is.
struct ScrollableBox::Glide {
    AnimationPlayer player;
    int from = 0;
    int to = 0;

    void Start(int start, int end, std::function<void(int)> step)
    {
        from = start;
        to = end;
        player.Reset();
        player.SetFromValue(from);
        player.SetToValue(to);
        player.SetDecelRatio(0.5);
        player.SetDecelFactor(-0.012);
        player.SetStepCallback(std::move(step));
        player.PlayFromStart();
    }

    // Where a further step in the direction ends: steps add up while they are being made.
    int EndAfter(int position, int way) const
    {
        const bool same_way = player.IsPlaying() && (way < 0 ? to <= from : to >= from);
        return (same_way ? to : position) + way;
    }
};

ScrollableBox::ScrollableBox(std::unique_ptr<Layout> layout)
    : Box(std::move(layout)),
      vertical_bar_left_(UiResources::IsRightToLeft()),
      horizontal_glide_(std::make_unique<Glide>()),
      vertical_glide_(std::make_unique<Glide>())
{
    mouse_enabled_ = true;
}

ScrollableBox::~ScrollableBox() = default;

UIAControlProvider* ScrollableBox::GetUIAProvider()
{
    return MakeUIAProvider<UIAScrollableBoxProvider>();
}

void ScrollableBox::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    using S = ScrollableBox;
    using V = const std::wstring;
    static const AttributeTable<ScrollableBox> table = {
        {L"vscrollbar", [](S& s, V& v) { s.EnableScrollBar(ToBool(v), s.GetHorizontalScrollBar() != nullptr); }},
        {L"hscrollbar", [](S& s, V& v) { s.EnableScrollBar(s.GetVerticalScrollBar() != nullptr, ToBool(v)); }},
        {L"usehidenvscrollbar",
         [](S& s, V& v) { s.UseHidenScrollBar(ToBool(v), s.GetHorizontalScrollBar() != nullptr); }},
        {L"usehidenhscrollbar",
         [](S& s, V& v) { s.UseHidenScrollBar(s.GetVerticalScrollBar() != nullptr, ToBool(v)); }},
        {L"vscrollbarstyle",
         [](S& s, V& v) {
             s.EnableScrollBar(true, s.GetHorizontalScrollBar() != nullptr);
             s.GetVerticalScrollBar()->ApplyAttributeList(v);
         }},
        {L"hscrollbarstyle",
         [](S& s, V& v) {
             s.EnableScrollBar(s.GetVerticalScrollBar() != nullptr, true);
             s.GetHorizontalScrollBar()->ApplyAttributeList(v);
         }},
        {L"scrollbarpadding", [](S& s, V& v) { s.SetScrollBarPadding(ToRect(v)); }},
        {L"vscrollunit", IntAttribute<&S::SetVerScrollUnit>},
        {L"hscrollunit", IntAttribute<&S::SetHorScrollUnit>},
        {L"scrollbarfloat", BoolAttribute<&S::SetScrollBarFloat>},
        {L"vscrollbarleft", BoolAttribute<&S::SetVScrollBarLeft>},
        {L"defaultdisplayscrollbar", [](S&, V&) {}}, // accepted; nothing depends on it
        {L"holdend", BoolAttribute<&S::SetHoldEnd>},
        {L"disablemousekeyboardscroll", BoolAttribute<&S::SetDisableMouseKeyboardScroll>},
    };
    if (!ApplyAttribute(table, *this, name, value))
        Box::SetAttribute(name, value);
}

// ---- Bars

std::unique_ptr<ScrollBar> ScrollableBox::CreateBar(bool horizontal, const std::wstring& class_name)
{
    auto bar = std::make_unique<ScrollBar>();
    bar->SetVisible(false);
    bar->SetScrollRange(0);
    bar->SetHorizontal(horizontal);
    bar->SetOwner(this);
    bar->SetWindow(window_, this, false);
    bar->SetMouseEnabled(IsMouseEnabled());
    bar->ApplyClass(class_name);
    return bar;
}

void ScrollableBox::ChangeBars(bool vertical, bool horizontal, const std::wstring& vertical_class,
                               const std::wstring& horizontal_class)
{
    auto change = [this](std::unique_ptr<ScrollBar>& bar, bool wanted, bool is_horizontal, const std::wstring& name) {
        if (!wanted)
            std::exchange(bar, nullptr);
        else if (!bar)
            bar = CreateBar(is_horizontal, name);
    };
    change(vertical_bar_, vertical, false, vertical_class);
    change(horizontal_bar_, horizontal, true, horizontal_class);
    Arrange();
}

void ScrollableBox::EnableScrollBar(bool vertical, bool horizontal)
{
    ChangeBars(vertical, horizontal, L"vscrollbar", L"hscrollbar");
}

void ScrollableBox::UseHidenScrollBar(bool vertical, bool horizontal)
{
    ChangeBars(vertical, horizontal, L"hidenvscrollbar", L"hidenhscrollbar");
}

bool ScrollableBox::IsVScrollBarValid() const
{
    return vertical_bar_ && vertical_bar_->IsValid();
}

bool ScrollableBox::IsHScrollBarValid() const
{
    return horizontal_bar_ && horizontal_bar_->IsValid();
}

void ScrollableBox::SetScrollBarPadding(UiRect padding)
{
    DpiScaler::Instance()->ScaleRect(padding);
    bar_padding_ = padding;
}

void ScrollableBox::SetVerScrollUnit(int pixels)
{
    vertical_unit_ = DpiScaler::Instance()->ScaleInt(pixels);
}

void ScrollableBox::SetHorScrollUnit(int pixels)
{
    horizontal_unit_ = DpiScaler::Instance()->ScaleInt(pixels);
}

void ScrollableBox::SetWindow(Window* window, Box* parent, bool init)
{
    for (ScrollBar* bar : {vertical_bar_.get(), horizontal_bar_.get()})
        if (bar)
            bar->SetWindow(window, this, init);
    Box::SetWindow(window, parent, init);
}

void ScrollableBox::SetMouseEnabled(bool value)
{
    for (ScrollBar* bar : {vertical_bar_.get(), horizontal_bar_.get()})
        if (bar)
            bar->SetMouseEnabled(value);
    Box::SetMouseEnabled(value);
}

void ScrollableBox::FadeBars(bool show)
{
    for (ScrollBar* bar : {vertical_bar_.get(), horizontal_bar_.get()})
        if (bar && bar->IsValid() && bar->IsEnabled() && bar->IsAutoHideScroll() &&
            (show || bar->GetThumbState() == kNormal))
            bar->SetFadeVisible(show);
}

bool ScrollableBox::MouseEnter(EventArgs& event)
{
    if (!Box::MouseEnter(event))
        return false;
    FadeBars(true);
    return true;
}

bool ScrollableBox::MouseLeave(EventArgs& event)
{
    if (!Box::MouseLeave(event))
        return false;
    FadeBars(false);
    return true;
}

void ScrollableBox::ClearImageCache()
{
    Box::ClearImageCache();
    for (ScrollBar* bar : {horizontal_bar_.get(), vertical_bar_.get()})
        if (bar)
            bar->ClearImageCache();
}

// ---- Placement

void ScrollableBox::SetPos(UiRect rect)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    const bool at_end =
        hold_end_ && IsVScrollBarValid() && vertical_bar_->GetScrollPos() == vertical_bar_->GetScrollRange();
    Place(rect);
    if (at_end && !alive.expired() && IsVScrollBarValid())
        EndDown(false, false);
}

void ScrollableBox::Place(UiRect rect)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    Control::SetPos(rect);
    if (alive.expired())
        return;
    // A bar that comes or goes lays the content out again; what was measured before that is void.
    const int placement = ++placements_;
    const CSize required = CalcRequiredSize(GetContentRect(rect));
    for (ScrollBar* bar : {vertical_bar_.get(), horizontal_bar_.get()})
        if (bar && placement == placements_)
            ProcessBar(bar, rect, required);
}

UiRect ScrollableBox::GetContentRect(UiRect rect) const
{
    rect = WithoutPadding(rect);
    if (bar_float_)
        return rect;
    if (IsVScrollBarValid())
        (vertical_bar_left_ ? rect.left : rect.right) +=
            vertical_bar_left_ ? vertical_bar_->GetFixedWidth() : -vertical_bar_->GetFixedWidth();
    if (IsHScrollBarValid())
        rect.bottom -= horizontal_bar_->GetFixedHeight();
    return rect;
}

CSize ScrollableBox::CalcRequiredSize(UiRect content)
{
    return items_.empty() ? CSize() : layout_->ArrangeChild(items_, content);
}

void ScrollableBox::ProcessBar(ScrollBar* bar, UiRect rect, CSize required)
{
    const bool horizontal = bar->IsHorizontal();
    const CSize view = GetContentRect(rect).GetSize();
    const int hidden = std::max(0, horizontal ? required.cx - view.cx : required.cy - view.cy);

    // Beside the content a bar takes its room, so that the content is laid out again.
    const bool comes_or_goes = bar->IsValid() != (hidden > 0);
    if (comes_or_goes && !bar_float_ && (hidden > 0 || !in_bar_process_)) {
        bar->SetScrollRange(hidden);
        bar->SetScrollPos(0);
        const bool outer = std::exchange(in_bar_process_, hidden > 0 || in_bar_process_);
        const nbase::WeakFlag alive = GetWeakFlag();
        SetPos(item_rect_);
        if (!alive.expired())
            in_bar_process_ = outer;
        return;
    }

    const std::int64_t position = bar->GetScrollPos();
    bar->SetScrollRange(hidden);
    if (bar->IsValid()) {
        UiRect area = rect;
        area.Deflate(bar_padding_);
        if (horizontal)
            area.top = area.bottom - bar->GetFixedHeight();
        else if (vertical_bar_left_)
            area.right = area.left + bar->GetFixedWidth();
        else
            area.left = area.right - bar->GetFixedWidth();
        bar->SetPos(area);
    }
    if (bar->GetScrollPos() < position)
        SetPos(item_rect_); // boxes that show a part of their data fill it anew
}

// ---- Position

CSize ScrollableBox::GetScrollPos() const
{
    return {IsHScrollBarValid() ? static_cast<int>(horizontal_bar_->GetScrollPos()) : 0,
            IsVScrollBarValid() ? static_cast<int>(vertical_bar_->GetScrollPos()) : 0};
}

CSize ScrollableBox::GetScrollRange() const
{
    return {IsHScrollBarValid() ? static_cast<int>(horizontal_bar_->GetScrollRange()) : 0,
            IsVScrollBarValid() ? static_cast<int>(vertical_bar_->GetScrollRange()) : 0};
}

CPoint ScrollableBox::GetContentOffset() const
{
    const CSize position = GetScrollPos();
    return {IsMirror() ? -position.cx : position.cx, position.cy};
}

void ScrollableBox::SetScrollPos(CSize position)
{
    const CSize range = GetScrollRange();
    const CSize old_position = GetScrollPos();
    const CPoint old_offset = GetContentOffset();
    const CSize wanted = position;
    position = {std::clamp(position.cx, 0, range.cx), std::clamp(position.cy, 0, range.cy)};
    if (position.cy != wanted.cy)
        vertical_glide_->player.Reset();
    if (position.cx != wanted.cx)
        horizontal_glide_->player.Reset();
    if (position == old_position)
        return;

    if (IsVScrollBarValid())
        vertical_bar_->SetScrollPos(position.cy);
    if (IsHScrollBarValid())
        horizontal_bar_->SetScrollPos(position.cx);
    UpdateImageCacheInView(position.cy > old_position.cy);
    const CPoint moved = old_offset - GetContentOffset();
    MovePicture(moved.x, moved.y);
    Notify(EventType::ScrollChange, position.cy != old_position.cy, position.cx != old_position.cx);
}

// What is already drawn moves; only what comes into view is drawn.
void ScrollableBox::MovePicture(int dx, int dy)
{
    if (!IsVisible() || !window_)
        return;
    const CPoint offset = GetScrollOffset();
    auto on_screen = [offset](UiRect rect) {
        rect.Offset(-offset.x, -offset.y);
        return rect;
    };
    std::vector<UiRect> standing;
    for (const ScrollBar* bar : {vertical_bar_.get(), horizontal_bar_.get()})
        if (bar && bar->IsVisible())
            standing.push_back(on_screen(bar->GetPos()));
    for (const Control* item : items_)
        if (item->IsFloat() && item->IsVisible())
            standing.push_back(on_screen(item->GetPos()));

    const bool plain = GetBorderRound() == CSize() && GetRenderOffset() == CPoint() && GetAlpha() == 255;
    if (!plain || !window_->ScrollPixels(this, on_screen(GetPaddingPos()), dx, dy, standing))
        Invalidate();

    // A resting mouse points at something else now.
    if (const CPoint mouse = window_->GetLastMousePoint(); IsChild(window_->GetHoverControl()))
        window_->PostMessage(WM_MOUSEMOVE, 0, MAKELPARAM(mouse.x, mouse.y));
}

void ScrollableBox::SetScrollPosY(int y)
{
    SetScrollPos({GetScrollPos().cx, y});
}

void ScrollableBox::SetScrollPosX(int x)
{
    SetScrollPos({x, GetScrollPos().cy});
}

bool ScrollableBox::ScrollTo(const UiRect& place)
{
    UiRect view = GetPaddingPos();
    if (horizontal_bar_ && horizontal_bar_->IsVisible())
        view.bottom -= horizontal_bar_->GetFixedHeight();
    if (view.Contains(place))
        return false;
    auto change = [](int from, int to, int view_from, int view_to) {
        return to > view_to ? to - view_to : from < view_from ? from - view_from : 0;
    };
    const int dx = change(place.left, place.right, view.left, view.right);
    const int dy = change(place.top, place.bottom, view.top, view.bottom);
    const CSize position = GetScrollPos();
    SetScrollPos({position.cx + (IsMirror() ? -dx : dx), position.cy + dy});
    return true;
}

void ScrollableBox::ScrollTo(const Control& child)
{
    constexpr int kAround = 4; // room for the ring that shows the focus
    const CPoint outside = GetScrollOffset();
    UiRect place = child.GetPosWithScrollOffset();
    place.Offset(outside.x, outside.y);
    place.Inflate(kAround, kAround);
    // Where something lies over the content's edge, the bar is shorter.
    place.top -= bar_padding_.top;
    place.bottom += bar_padding_.bottom;
    ScrollTo(place);
}

void ScrollableBox::AnimateScrollPosX(int x)
{
    const int range = GetScrollRange().cx;
    if (range > 0)
        horizontal_glide_->Start(GetScrollPos().cx, std::clamp(x, 0, range),
                                 [this](int value) { SetScrollPosX(value); });
}

void ScrollableBox::StopScrollAnimations()
{
    vertical_glide_->player.Reset();
    horizontal_glide_->player.Reset();
}

namespace {

int StepSize(int unit, int asked)
{
    const int step = unit == 0 ? 20 : unit;
    return asked == -1 ? step : std::min(step, asked);
}

} // namespace

void ScrollableBox::StepVertical(int direction, int step, bool animate)
{
    const int position = GetScrollPos().cy;
    if (direction < 0 ? position < 1 : position >= GetScrollRange().cy)
        return;
    const int way = direction * StepSize(vertical_unit_, step);
    if (animate)
        vertical_glide_->Start(position, vertical_glide_->EndAfter(position, way),
                               [this](int value) { SetScrollPosY(value); });
    else
        SetScrollPosY(std::max(position + way, 0));
}

// At once by one step, so that the row answers, and then on by another.
void ScrollableBox::StepHorizontal(int direction, int step)
{
    const int range = GetScrollRange().cx;
    const int position = GetScrollPos().cx;
    if (direction < 0 ? position < 1 : position >= range)
        return;
    const int way = direction * StepSize(horizontal_unit_, step);
    const int next = std::clamp(position + way, 0, range);
    const int end = horizontal_glide_->EndAfter(next, way);
    const nbase::WeakFlag alive = GetWeakFlag();
    SetScrollPosX(next);
    if (!alive.expired())
        horizontal_glide_->Start(next, end, [this](int value) { SetScrollPosX(value); });
}

void ScrollableBox::LineUp(int step, bool animate)
{
    StepVertical(-1, step, animate);
}

void ScrollableBox::LineDown(int step, bool animate)
{
    StepVertical(1, step, animate);
}

void ScrollableBox::LineLeft(int step)
{
    StepHorizontal(-1, step);
}

void ScrollableBox::LineRight(int step)
{
    StepHorizontal(1, step);
}

void ScrollableBox::PageUp()
{
    SetScrollPosY(GetScrollPos().cy - GetPageSize().cy);
}

void ScrollableBox::PageDown()
{
    SetScrollPosY(GetScrollPos().cy + GetPageSize().cy);
}

void ScrollableBox::PageLeft()
{
    SetScrollPosX(GetScrollPos().cx - GetPageSize().cx);
}

void ScrollableBox::PageRight()
{
    SetScrollPosX(GetScrollPos().cx + GetPageSize().cx);
}

CSize ScrollableBox::GetPageSize() const
{
    UiRect page = GetPaddingPos();
    if (IsHScrollBarValid())
        page.bottom -= horizontal_bar_->GetFixedHeight();
    // Where something lies over the content's edge, the bar is shorter.
    page.Deflate(bar_padding_);
    return {std::max(page.GetWidth(), 1), std::max(page.GetHeight(), 1)};
}

void ScrollableBox::HomeUp()
{
    SetScrollPosY(0);
}

void ScrollableBox::HomeLeft()
{
    SetScrollPosX(0);
}

void ScrollableBox::EndRight()
{
    SetScrollPosX(GetScrollRange().cx);
}

void ScrollableBox::EndDown(bool arrange, bool animate)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    if (arrange)
        Place(GetPos(true));
    if (alive.expired())
        return;
    const int range = GetScrollRange().cy;
    const int way = range - GetScrollPos().cy - GetRenderOffset().y;
    // On a longer way it would slide over what is far from the view, where long lists have no cards.
    if (animate && way > 0 && way <= GetPageSize().cy)
        PlayRenderOffsetAnimation(-way);
    SetScrollPosY(range);
}

void ScrollableBox::PlayRenderOffsetAnimation(int from)
{
    constexpr double kAccelFactor = 0.003;
    constexpr int kLongest = 650; // milliseconds
    if (!offset_animation_)
        offset_animation_ = std::make_unique<AnimationPlayer>();
    offset_animation_->Reset();
    offset_animation_->SetFromValue(from);
    offset_animation_->SetToValue(0);
    offset_animation_->SetAccelRatio(0.3);
    offset_animation_->SetDecelRatio(0.7);
    offset_animation_->SetDuration(
        std::clamp(static_cast<int>(std::sqrt(std::abs(from) / (kAccelFactor * 0.3))), 1, kLongest));
    offset_animation_->SetStepCallback([this](int value) { SetRenderOffsetY(value); });
    offset_animation_->PlayFromStart();
}

void ScrollableBox::TouchUp(int distance)
{
    SetScrollPosY(GetScrollPos().cy - distance);
}

void ScrollableBox::TouchDown(int distance)
{
    SetScrollPosY(GetScrollPos().cy + distance);
}

void ScrollableBox::UpdateImageCacheInView(bool from_top)
{
    constexpr int kNear = 730;
    UiRect view = GetPos(true);
    view.Offset(GetContentOffset() + GetRenderOffset());
    view.Inflate(0, kNear);
    for (std::size_t i = 0; i < items_.size(); ++i) {
        Control* item = items_[from_top ? i : items_.size() - 1 - i];
        if (!item->IsVisible() || item->IsFloat())
            continue;
        if (Intersection(item->GetPos(true), view).IsEmpty())
            item->UnloadImageCache();
        else
            item->LoadImageCache();
    }
}

// ---- Input

void ScrollableBox::HandleMessage(EventArgs& event)
{
    if (PassMouseOn(event))
        return;
    bool taken = false;
    if (!no_user_scroll_ && event.type != EventType::LastEvent) {
        if (IsVScrollBarValid() && vertical_bar_->IsEnabled())
            taken = ScrollVertically(event) || ScrollByTouch(event);
        else if (IsHScrollBarValid() && horizontal_bar_->IsEnabled())
            taken = ScrollHorizontally(event);
    }
    if (!taken)
        Control::HandleMessage(event);
}

bool ScrollableBox::ScrollVertically(EventArgs& event)
{
    if (event.type == EventType::ScrollWheel) {
        const int turn = static_cast<int>(event.wParam);
        StepVertical(turn > 0 ? -1 : 1, std::abs(turn), false);
        return true;
    }
    if (event.type != EventType::KeyDown)
        return false;
    switch (event.key) {
    case VK_PRIOR:
        PageUp();
        return true;
    case VK_NEXT:
        PageDown();
        return true;
    case VK_HOME:
        HomeUp();
        return true;
    case VK_END:
        EndDown();
        return true;
    case VK_UP:
        LineUp(-1, false);
        return true;
    case VK_DOWN:
        LineDown(-1, false);
        return true;
    default:
        return false;
    }
}

bool ScrollableBox::ScrollHorizontally(EventArgs& event)
{
    if (event.type == EventType::ScrollWheel) {
        StepHorizontal(static_cast<int>(event.wParam) > 0 ? -1 : 1, -1);
        return true;
    }
    if (event.type != EventType::KeyDown)
        return false;
    switch (event.key) {
    case VK_PRIOR:
        PageLeft();
        return true;
    case VK_NEXT:
        PageRight();
        return true;
    case VK_HOME:
        HomeLeft();
        return true;
    case VK_END:
        EndRight();
        return true;
    case VK_UP:
        LineLeft();
        return true;
    case VK_DOWN:
        LineRight();
        return true;
    default:
        return false;
    }
}

// The content follows the finger.
bool ScrollableBox::ScrollByTouch(EventArgs& event)
{
    switch (event.type) {
    case EventType::TouchDown:
    case EventType::PointerDown:
        if (!IsEnabled())
            return false;
        SetMouseFocused(true);
        last_touch_ = event.mouse_point;
        return true;
    case EventType::TouchMove:
    case EventType::PointerMove: {
        const int way = event.mouse_point.y - last_touch_.y;
        if (!IsMouseFocused() || way == 0)
            return true;
        last_touch_ = event.mouse_point;
        way < 0 ? TouchDown(-way) : TouchUp(way);
        return true;
    }
    case EventType::TouchUp:
    case EventType::PointerUp:
        SetMouseFocused(false);
        last_touch_ = event.mouse_point;
        return true;
    default:
        return false;
    }
}

Control* ScrollableBox::FindControl(const FindControlProc& find, std::uint32_t flags, CPoint point)
{
    if ((flags & kFindVisible && !IsVisible()) || (flags & kFindEnabled && !IsEnabled()))
        return nullptr;
    if (flags & kFindHitTest && !item_rect_.Contains(point))
        return nullptr;
    for (ScrollBar* bar : {vertical_bar_.get(), horizontal_bar_.get()})
        if (Control* found = bar ? bar->FindControl(find, flags, point) : nullptr)
            return found;
    return FindInBox(find, flags, point, GetContentOffset());
}

// ---- Painting

void ScrollableBox::PaintChild(IRenderContext& context, const UiRect& update)
{
    if (Intersection(update, item_rect_).IsEmpty())
        return;

    // The view stands still while the content slides by the render offset.
    UiRect view = GetPaddingPos();
    view.Offset(GetRenderOffset());
    const CPoint offset = GetContentOffset();
    UiRect visible = Intersection(update, view);
    visible.Offset(offset);

    const CPoint origin = context.GetWindowOrg();
    bool in_content = false; // clipped to the view and moved
    auto enter_content = [&] {
        if (std::exchange(in_content, true))
            return;
        if (IsClip())
            context.SetClip(view);
        context.OffsetWindowOrg(offset);
    };
    auto leave_content = [&] {
        if (!std::exchange(in_content, false))
            return;
        context.SetWindowOrg(origin);
        if (IsClip())
            context.ClearClip();
    };
    for (Control* item : items_) {
        if (!item->IsVisible())
            continue;
        if (item->IsFloat()) {
            leave_content();
            PaintItem(*item, context, update);
            continue;
        }
        if (Intersection(item->GetPos(), visible).IsEmpty())
            continue;
        enter_content();
        PaintItem(*item, context, visible);
    }
    leave_content();
    for (ScrollBar* bar : {horizontal_bar_.get(), vertical_bar_.get()})
        if (bar && bar->IsVisible())
            bar->AlphaPaint(context, update);
}

} // namespace ui
