#include "uikit/controls/ScrollBar.h"

#include "platform/window/Window.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Attributes.h"
#include "uikit/controls/ScrollableBox.h"
#include "uikit/core/DpiScaler.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/TimerQueue.h"
#include "uikit/core/Window.h"
#include "uikit/render/RenderContext.h"
#include "uikit/render/StateImages.h"

namespace ui {
namespace {

constexpr int kDefaultThickness = 16;
constexpr int kRepeatInterval = 50;   // milliseconds
constexpr int kTicksBeforeRepeat = 5; // a press shorter than this is one step

} // namespace

ScrollBar::ScrollBar()
{
    fixed_size_ = {kDefaultThickness, 0};
    float_ = true;
    button_up_on_focus_loss_ = true;
    for (Part* part : {&background_, &button1_, &button2_, &thumb_, &rail_})
        part->images = std::make_unique<StateImages>();
    background_.images->SetControl(this);
    thumb_.images->SetControl(this);
    thumb_.images->SetNoMirror(true);
}

ScrollBar::~ScrollBar() = default;

UIAControlProvider* ScrollBar::GetUIAProvider()
{
    return MakeUIAProvider<UIAScrollBarProvider>();
}

void ScrollBar::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    using S = ScrollBar;
    using V = const std::wstring;
    static const AttributeTable<ScrollBar> table = {
        {L"button1normalimage", StateAttribute<&S::SetButton1StateImage, kNormal>},
        {L"button1hotimage", StateAttribute<&S::SetButton1StateImage, kHot>},
        {L"button1pushedimage", StateAttribute<&S::SetButton1StateImage, kPushed>},
        {L"button1disabledimage", StateAttribute<&S::SetButton1StateImage, kDisabled>},
        {L"button2normalimage", StateAttribute<&S::SetButton2StateImage, kNormal>},
        {L"button2hotimage", StateAttribute<&S::SetButton2StateImage, kHot>},
        {L"button2pushedimage", StateAttribute<&S::SetButton2StateImage, kPushed>},
        {L"button2disabledimage", StateAttribute<&S::SetButton2StateImage, kDisabled>},
        {L"thumbnormalimage", StateAttribute<&S::SetThumbStateImage, kNormal>},
        {L"thumbhotimage", StateAttribute<&S::SetThumbStateImage, kHot>},
        {L"thumbpushedimage", StateAttribute<&S::SetThumbStateImage, kPushed>},
        {L"thumbdisabledimage", StateAttribute<&S::SetThumbStateImage, kDisabled>},
        {L"railnormalimage", StateAttribute<&S::SetRailStateImage, kNormal>},
        {L"railhotimage", StateAttribute<&S::SetRailStateImage, kHot>},
        {L"railpushedimage", StateAttribute<&S::SetRailStateImage, kPushed>},
        {L"raildisabledimage", StateAttribute<&S::SetRailStateImage, kDisabled>},
        {L"bknormalimage", StateAttribute<&S::SetBkStateImage, kNormal>},
        {L"bkhotimage", StateAttribute<&S::SetBkStateImage, kHot>},
        {L"bkpushedimage", StateAttribute<&S::SetBkStateImage, kPushed>},
        {L"bkdisabledimage", StateAttribute<&S::SetBkStateImage, kDisabled>},
        {L"hor", BoolAttribute<&S::SetHorizontal>},
        {L"linesize", IntAttribute<&S::SetLineSize>},
        {L"thumbminlength", IntAttribute<&S::SetThumbMinLength>},
        {L"range", [](S& s, V& v) { s.SetScrollRange(ToInt(v)); }},
        {L"value", [](S& s, V& v) { s.SetScrollPos(ToInt(v)); }},
        {L"showbutton1", BoolAttribute<&S::SetShowButton1>},
        {L"showbutton2", BoolAttribute<&S::SetShowButton2>},
        {L"autohidescroll", BoolAttribute<&S::SetAutoHideScroll>},
    };
    if (!ApplyAttribute(table, *this, name, value))
        Control::SetAttribute(name, value);
}

// ---- Position and settings

void ScrollBar::SetScrollRange(std::int64_t range)
{
    range = std::max<std::int64_t>(range, 0);
    if (range == range_)
        return;
    range_ = range;
    position_ = std::min(position_, range_);
    if (range_ == 0)
        SetVisible(false);
    else if (!auto_hide_ && !IsVisible())
        SetFadeVisible(true);
    PlaceParts();
}

void ScrollBar::SetScrollPos(std::int64_t position)
{
    position = std::clamp<std::int64_t>(position, 0, range_);
    if (position == position_)
        return;
    position_ = position;
    PlaceParts();
}

void ScrollBar::SetHorizontal(bool value)
{
    if (horizontal_ == value)
        return;
    horizontal_ = value;
    if (horizontal_ && fixed_size_.cy == 0)
        fixed_size_ = {0, kDefaultThickness};
    else if (!horizontal_ && fixed_size_.cx == 0)
        fixed_size_ = {kDefaultThickness, 0};
    if (owner_)
        owner_->Arrange();
    else
        ArrangeAncestor();
}

void ScrollBar::SetLineSize(int pixels)
{
    line_size_ = DpiScaler::Instance()->ScaleInt(pixels);
}

void ScrollBar::SetThumbMinLength(int pixels)
{
    thumb_min_length_ = DpiScaler::Instance()->ScaleInt(pixels);
}

void ScrollBar::SetShowButton1(bool value)
{
    show_button1_ = value;
    PlaceParts();
}

void ScrollBar::SetShowButton2(bool value)
{
    show_button2_ = value;
    PlaceParts();
}

void ScrollBar::SetPartImage(Part& part, int state, const std::wstring& image)
{
    (*part.images)[state].SetImageString(image);
    Invalidate();
}

void ScrollBar::SetPartStates(int state)
{
    for (Part* part : {&button1_, &button2_, &thumb_})
        part->state = state;
}

void ScrollBar::SetVisible(bool value)
{
    if (visible_ == value)
        return;
    // Only the bar's own place changes: the content is laid out by the owner.
    const bool was_visible = IsVisible();
    if (was_visible)
        Invalidate();
    visible_ = value;
    if (!was_visible)
        Invalidate();
    if (!value && IsFocused())
        window_->SetFocusControl(nullptr);
}

void ScrollBar::SetEnabled(bool value)
{
    Control::SetEnabled(value);
    SetPartStates(value ? kNormal : kDisabled);
}

void ScrollBar::SetFocus()
{
    if (owner_)
        owner_->SetFocus();
    else
        Control::SetFocus();
}

// ---- Places

void ScrollBar::SetPos(UiRect rect)
{
    Control::SetPos(rect);
    PlaceParts();
}

// From and to are distances from the bar's start, which is at the right in a mirrored row.
void ScrollBar::PlacePart(Part& part, int from, int to)
{
    const UiRect& bar = item_rect_;
    if (!horizontal_)
        part.rect = {bar.left, bar.top + from, bar.left + Thickness(), bar.top + to};
    else if (IsMirror())
        part.rect = {bar.right - to, bar.top, bar.right - from, bar.top + Thickness()};
    else
        part.rect = {bar.left + from, bar.top, bar.left + to, bar.top + Thickness()};

    const UiRect& rect = part.rect;
    part.place = TextUtil::Printf(L"destscale='false' dest='%d,%d,%d,%d'", rect.left - bar.left, rect.top - bar.top,
                                  rect.right - bar.left, rect.bottom - bar.top);
}

void ScrollBar::PlaceParts()
{
    const int length = Length();
    const int thickness = Thickness();
    const int track = length - thickness * (show_button1_ + show_button2_);
    const bool has_thumb = thickness < track;
    const int button = has_thumb ? thickness : std::min(length / 2, thickness);
    const int track_start = show_button1_ ? button : 0;
    const int track_end = length - (show_button2_ ? button : 0);

    PlacePart(button1_, 0, track_start);
    PlacePart(button2_, track_end, length);
    if (!has_thumb) {
        thumb_.rect = {};
    } else if (range_ < 1) {
        PlacePart(thumb_, track_start, track_end);
    } else {
        const int thumb =
            std::min(track, std::max(static_cast<int>(static_cast<std::int64_t>(track) * length / (range_ + length)),
                                     thumb_min_length_));
        const int start = track_start + static_cast<int>((track - thumb) * position_ / range_);
        PlacePart(thumb_, start, start + thumb);
        const int middle = start + thumb / 2;
        PlacePart(rail_, middle - thickness / 2, middle - thickness / 2 + thickness);
    }
    Invalidate();
}

int ScrollBar::DistanceFromStart(CPoint point) const
{
    if (!horizontal_)
        return point.y - item_rect_.top;
    return IsMirror() ? item_rect_.right - point.x : point.x - item_rect_.left;
}

// ---- Input. Points are moved to where the bar lies in the content of the boxes around its owner.

void ScrollBar::HandleMessage(EventArgs& event)
{
    switch (event.type) {
    case EventType::InternalSetFocus:
    case EventType::InternalKillFocus:
    case EventType::InternalContextMenu:
        return;
    default:
        break;
    }
    if (!IsMouseEnabled() && IsMouseEvent(event.type)) {
        PassToOwner(event);
        return;
    }
    switch (event.type) {
    case EventType::ButtonDown:
    case EventType::InternalDoubleClick:
    case EventType::PointerDown:
        if (IsEnabled())
            Press(event);
        return;
    case EventType::MouseMove:
    case EventType::PointerMove:
        if (IsMouseFocused())
            Drag(event.mouse_point);
        return;
    case EventType::ButtonUp:
    case EventType::PointerUp:
        Release(event);
        return;
    case EventType::MouseEnter:
        if (MouseEnter(event))
            PassToOwner(event);
        return;
    case EventType::MouseLeave:
        if (MouseLeave(event))
            PassToOwner(event);
        return;
    case EventType::SetCursor:
        if (GetCursorType() == CursorType::IBeam)
            break;
        platform::SetCursor(GetCursorType() == CursorType::Hand ? platform::Cursor::Hand : platform::Cursor::Arrow);
        return;
    default:
        break;
    }
    PassToOwner(event);
}

void ScrollBar::PassToOwner(EventArgs& event)
{
    if (owner_)
        owner_->HandleMessageTemplate(event);
}

void ScrollBar::Press(EventArgs& event)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    ticks_ = 0;
    repeat_timer_.Cancel();
    TimerQueue::Instance()->AddTimer(
        repeat_timer_.GetWeakFlag(), [this] { OnRepeatTimer(); }, kRepeatInterval, TimerQueue::kForever);

    const CPoint point = event.mouse_point + GetScrollOffset();
    if (button1_.rect.Contains(point)) {
        button1_.state = kPushed;
        StepLine(false);
    } else if (button2_.rect.Contains(point)) {
        button2_.state = kPushed;
        StepLine(true);
    } else if (thumb_.rect.Contains(point)) {
        thumb_.state = kPushed;
        press_distance_ = DistanceFromStart(point);
        press_position_ = position_;
    } else {
        StepPageTowards(point);
    }
    if (!alive.expired())
        ButtonDown(event);
}

void ScrollBar::Drag(CPoint point)
{
    if (thumb_.state != kPushed)
        return;
    const int thumb = horizontal_ ? thumb_.rect.GetWidth() : thumb_.rect.GetHeight();
    const int way = Length() - thumb - Thickness() * (show_button1_ + show_button2_);
    if (way <= 0)
        return;
    const int moved = DistanceFromStart(point + GetScrollOffset()) - press_distance_;
    ScrollTo(press_position_ + moved * range_ / way);
}

void ScrollBar::Release(EventArgs& event)
{
    ticks_ = 0;
    repeat_timer_.Cancel();
    for (Part* button : {&button1_, &button2_})
        if (button->state == kPushed)
            button->state = kNormal;
    if (!IsMouseFocused())
        return;
    thumb_.state = IsPointInWithScrollOffset(event.mouse_point) ? kHot : kNormal;
    ButtonUp(event);
}

// While a button or the rail is held.
void ScrollBar::OnRepeatTimer()
{
    if (++ticks_ <= kTicksBeforeRepeat || thumb_.state == kPushed)
        return;
    if (button1_.state == kPushed)
        StepLine(false);
    else if (button2_.state == kPushed)
        StepLine(true);
    else if (window_)
        StepPageTowards(CPoint(platform::ScreenToClient(window_->GetHWND(), platform::GetCursorPos())) +
                        GetScrollOffset());
}

void ScrollBar::ScrollTo(std::int64_t position)
{
    if (!owner_)
        SetScrollPos(position);
    else if (horizontal_)
        owner_->SetScrollPosX(static_cast<int>(position));
    else
        owner_->SetScrollPosY(static_cast<int>(position));
}

void ScrollBar::StepLine(bool forward)
{
    if (!owner_)
        SetScrollPos(position_ + (forward ? line_size_ : -line_size_));
    else if (horizontal_)
        forward ? owner_->LineRight() : owner_->LineLeft();
    else
        forward ? owner_->LineDown(-1, false) : owner_->LineUp(-1, false);
}

void ScrollBar::StepPageTowards(CPoint point)
{
    if (thumb_.rect.Contains(point))
        return;
    const bool forward = DistanceFromStart(point) > DistanceFromStart(thumb_.rect.GetCenter());
    if (!owner_)
        SetScrollPos(position_ + (forward ? Length() : -Length()));
    else if (horizontal_)
        forward ? owner_->PageRight() : owner_->PageLeft();
    else
        forward ? owner_->PageDown() : owner_->PageUp();
}

bool ScrollBar::MouseEnter(EventArgs& event)
{
    if (!Control::MouseEnter(event))
        return false;
    if (IsEnabled())
        SetPartStates(kHot);
    return true;
}

bool ScrollBar::MouseLeave(EventArgs& event)
{
    if (!Control::MouseLeave(event))
        return false;
    if (IsEnabled())
        SetPartStates(kNormal);
    return true;
}

bool ScrollBar::ButtonUp(EventArgs& event)
{
    const bool inside = Control::ButtonUp(event);
    if (auto_hide_ && owner_ && !owner_->IsPointInWithScrollOffset(event.mouse_point))
        SetFadeVisible(false);
    return inside;
}

// ---- Painting

void ScrollBar::Paint(IRenderContext& context, const UiRect& update)
{
    paint_rect_ = Intersection(update, item_rect_);
    if (paint_rect_.IsEmpty())
        return;
    background_.images->PaintStateImage(context, state_);
    if (show_button1_)
        PaintByState(context, button1_, button1_.state);
    if (show_button2_)
        PaintByState(context, button2_, button2_.state);
    if (thumb_.rect.IsEmpty())
        return;
    thumb_.images->PaintStateImage(context, thumb_.state, thumb_.place);
    if (range_ > 0)
        PaintByState(context, rail_, thumb_.state);
}

// The first picture there is: the state's own, the next one that fits, the normal one.
void ScrollBar::PaintByState(IRenderContext& context, Part& part, int state)
{
    auto draw = [&](int s) { return DrawImage(context, (*part.images)[s], part.place); };
    if (state == kDisabled && draw(kDisabled))
        return;
    if (state == kPushed && (draw(kPushed) || draw(kHot)))
        return;
    if ((state == kHot || (state == kNormal && thumb_.state == kPushed)) && draw(kHot))
        return;
    draw(kNormal);
}

void ScrollBar::ClearImageCache()
{
    Control::ClearImageCache();
    for (Part* part : {&background_, &button1_, &button2_, &thumb_, &rail_})
        part->images->ClearCache();
}

} // namespace ui
