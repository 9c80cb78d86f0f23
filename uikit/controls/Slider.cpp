#include "uikit/controls/Slider.h"

#include "uikit/controls/Attributes.h"
#include "uikit/core/Contact.h"
#include "uikit/core/DpiScaler.h"
#include "uikit/core/TextUtil.h"
#include "uikit/render/RenderContext.h"
#include "uikit/render/StateImages.h"

namespace ui {

Slider::Slider() : thumb_images_(std::make_unique<StateImages>()) {}

Slider::~Slider() = default;

void Slider::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    using S = Slider;
    using V = const std::wstring;
    static const AttributeTable<Slider> table = {
        {L"step", IntAttribute<&S::SetChangeStep>},
        {L"thumbnormalimage", StateAttribute<&S::SetThumbStateImage, kNormal>},
        {L"thumbhotimage", StateAttribute<&S::SetThumbStateImage, kHot>},
        {L"thumbpushedimage", StateAttribute<&S::SetThumbStateImage, kPushed>},
        {L"thumbdisabledimage", StateAttribute<&S::SetThumbStateImage, kDisabled>},
        {L"thumbsize", [](S& s, V& v) { s.SetThumbSize(ToSize(v)); }},
        {L"progressbarpadding", [](S& s, V& v) { s.SetProgressBarPadding(ToRect(v)); }},
        {L"enablewheel", [](S& s, V& v) { s.SetWheelEnabled(v != L"false"); }},
    };
    if (!ApplyAttribute(table, *this, name, value))
        Progress::SetAttribute(name, value);
}

void Slider::SetThumbSize(CSize size)
{
    DpiScaler::Instance()->ScaleSize(size);
    thumb_size_ = size;
}

void Slider::SetThumbStateImage(int state, const std::wstring& image)
{
    (*thumb_images_)[state].SetImageString(image);
    Invalidate();
}

void Slider::SetProgressBarPadding(UiRect padding)
{
    DpiScaler::Instance()->ScaleRect(padding);
    bar_padding_ = IsMirror() ? MirrorSides(padding) : padding;
    ArrangeOrInvalidate();
}

bool Slider::HasHotState() const
{
    return thumb_images_->HasHotImage() || Progress::HasHotState();
}

void Slider::ClearImageCache()
{
    Progress::ClearImageCache();
    thumb_images_->ClearCache();
}

// ---- Places and values

UiRect Slider::GetThumbRect() const
{
    const UiRect& item = item_rect_;
    const CSize size = thumb_size_;
    if (!IsHorizontal()) {
        const int y = static_cast<int>(item.bottom - size.cy - (item.GetHeight() - size.cy) * GetFraction());
        return {{(item.right + item.left - size.cx) / 2, y}, size};
    }
    const double way = (item.GetWidth() - size.cx) * GetFraction();
    const int x = IsMirror() ? static_cast<int>(item.right - way) - size.cx : static_cast<int>(item.left + way);
    return {{x, (item.bottom + item.top - size.cy) / 2}, size};
}

// Ends under the middle of the thumb.
UiRect Slider::GetProgressPos() const
{
    const int width = GetWidth();
    const int height = GetHeight();
    if (!IsHorizontal())
        return {0,
                static_cast<int>((1 - GetFraction()) * (height - thumb_size_.cy) + thumb_size_.cy / 2 + 0.5), // NOLINT
                width, height};
    const int filled = static_cast<int>(GetFraction() * (width - thumb_size_.cx) + thumb_size_.cx / 2 + 0.5); // NOLINT
    return IsMirror() ? UiRect(width - filled, 0, width, height) : UiRect(0, 0, filled, height);
}

double Slider::ValueAt(CPoint point) const
{
    const UiRect& item = item_rect_;
    const bool horizontal = IsHorizontal();
    const int thumb = horizontal ? thumb_size_.cx : thumb_size_.cy;
    const int length = horizontal ? item.GetWidth() : item.GetHeight();
    const int from_start = horizontal ? point.x - item.left : item.bottom - point.y;

    double fraction = 0;
    if (from_start >= length - thumb / 2)
        fraction = 1;
    else if (from_start > thumb / 2 && length > thumb)
        fraction = static_cast<double>(from_start - thumb / 2) / (length - thumb);
    if (horizontal && IsMirror())
        fraction = 1 - fraction;
    return GetMinValue() + (GetMaxValue() - GetMinValue()) * fraction;
}

// ---- Input

void Slider::ChangeValue(double value)
{
    SetValue(value);
    Notify(EventType::ValueChange);
}

void Slider::HandleMessage(EventArgs& event)
{
    if (PassMouseOn(event))
        return;
    const CPoint point = event.mouse_point + GetScrollOffset();
    switch (event.type) {
    case EventType::ButtonDown:
    case EventType::InternalDoubleClick:
    case EventType::PointerDown:
        if (IsEnabled() && GetThumbRect().Contains(point)) {
            SetMouseFocused(true);
            Invalidate();
        }
        return;
    case EventType::ButtonUp:
    case EventType::PointerUp:
        if (IsMouseFocused()) {
            SetMouseFocused(false);
            Invalidate();
        }
        if (IsEnabled() && event.mouse_point != kFarAway)
            ChangeValue(ValueAt(point));
        return;
    case EventType::MouseMove:
    case EventType::PointerMove:
        if (IsMouseFocused())
            ChangeValue(ValueAt(point));
        return;
    case EventType::ScrollWheel:
        if (wheel_enabled_)
            ChangeValue(GetValue() + (static_cast<int>(event.wParam) >= 1 ? step_ : -step_));
        return;
    case EventType::InternalContextMenu:
        return;
    default:
        Progress::HandleMessage(event);
    }
}

// ---- Painting

// It ends under the middle of the thumb, so that none of it shows beyond.
template <typename Painter>
void Slider::PaintTrack(IRenderContext& context, Painter paint)
{
    UiRect track = item_rect_;
    track.Deflate(IsHorizontal() ? thumb_size_.cx / 2 : 0, IsHorizontal() ? 0 : thumb_size_.cy / 2);
    const AutoClip ends(context, track);
    const UiRect item = item_rect_;
    const UiRect visible = paint_rect_;
    item_rect_.Deflate(bar_padding_);
    paint_rect_.Intersect(item_rect_);
    paint();
    item_rect_ = item;
    paint_rect_ = visible;
}

void Slider::PaintBkColor(IRenderContext& context)
{
    PaintTrack(context, [&] { Progress::PaintBkColor(context); });
}

void Slider::PaintStatusImage(IRenderContext& context)
{
    PaintTrack(context, [&] { Progress::PaintStatusImage(context); });

    UiRect thumb = GetThumbRect();
    thumb.Offset(-item_rect_.left, -item_rect_.top);
    const std::wstring place =
        TextUtil::Printf(L"destscale='false' dest='%d,%d,%d,%d'", thumb.left, thumb.top, thumb.right, thumb.bottom);
    auto draw = [&](int state) { return DrawImage(context, (*thumb_images_)[state], place); };
    const bool special = IsMouseFocused() ? draw(kPushed)
                         : state_ == kHot ? draw(kHot)
                                          : state_ == kDisabled && draw(kDisabled);
    if (!special)
        draw(kNormal);
}

} // namespace ui
