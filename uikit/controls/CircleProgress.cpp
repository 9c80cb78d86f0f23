/*
 * Paints the progress value as an arc over a ring, with a picture at the arc's end if one is
 * loaded. The geometry is not stored: PaintStatusImage works it out from the control's size and
 * GetFraction at each painting, after Progress has painted its part. With circular off, only that
 * part remains.
 */
#include "uikit/controls/CircleProgress.h"

#include "uikit/controls/Attributes.h"
#include "uikit/render/Image.h"
#include "uikit/render/RenderContext.h"

namespace ui {

CircleProgress::CircleProgress() : indicator_(std::make_unique<Image>()) {}

CircleProgress::~CircleProgress() = default;

void CircleProgress::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    using C = CircleProgress;
    static const AttributeTable<CircleProgress> table = {
        {L"circular", BoolAttribute<&C::SetCircular>},
        {L"circlewidth", IntAttribute<&C::SetCircleWidth>},
        {L"indicator", TextAttribute<&C::SetIndicator>},
        {L"clockwise", BoolAttribute<&C::SetClockwise>},
        {L"bgcolor", ColorAttribute<&C::SetBackgroundColor>},
        {L"fgcolor", ColorAttribute<&C::SetForegroundColor>},
        {L"gradientcolor", ColorAttribute<&C::SetGradientColor>},
    };
    if (!ApplyAttribute(table, *this, name, value))
        Progress::SetAttribute(name, value);
}

void CircleProgress::SetValue(double value)
{
    if (value != GetValue())
        Invalidate();
    Progress::SetValue(value);
}

void CircleProgress::SetIndicator(const std::wstring& path)
{
    if (path == indicator_->params.image_string)
        return;
    indicator_->SetImageString(path);
    Invalidate();
}

void CircleProgress::ClearImageCache()
{
    Progress::ClearImageCache();
    indicator_->ClearCache();
}

void CircleProgress::PaintStatusImage(IRenderContext& context)
{
    Progress::PaintStatusImage(context);
    if (!circular_)
        return;

    const bool has_indicator = GetImage(*indicator_);
    // A control of 100 by 60 gives a diameter of 60 and a square from 20 to 80 across.
    const int diameter = std::min(GetWidth(), GetHeight());
    const CPoint center(item_rect_.left + GetWidth() / 2, item_rect_.top + GetHeight() / 2);
    const UiRect square({center.x - diameter / 2, center.y - diameter / 2}, {diameter, diameter});
    // Half the stroke or half the picture, plus one pixel, keeps what is centred on the ring
    // inside the square: a width of 5 gives 5 / 2 + 1 = 3, so a square of 60 holds a ring of 54.
    const int inset = (has_indicator ? indicator_->picture->GetWidth() : circle_width_) / 2 + 1;
    UiRect ring = square;
    ring.Deflate(inset, inset);
    if (ring.IsEmpty())
        return;

    constexpr float kTop = 270; // degrees from three o'clock
    const float width = static_cast<float>(circle_width_);
    // A quarter done is 90 degrees and ends at three o'clock, or -90 and nine o'clock when it runs
    // the other way.
    const double sweep = 360 * GetFraction() * (clockwise_ ? 1 : -1);
    if (const std::uint32_t color = GetColor(ring_color_))
        context.DrawArc(ring, kTop, 360, width, color);
    if (const std::uint32_t color = GetColor(arc_color_); color && sweep != 0)
        context.DrawArc(ring, kTop, static_cast<float>(sweep), width, color, GetColor(arc_color2_), square);

    if (has_indicator) {
        // The picture points to the right; on the ring it points where the arc goes.
        const int radius = ring.GetHeight() / 2;
        // The unturned picture lies at nine or at three o'clock; the 90 or 270 degrees added below
        // bring it to the top, where the arc starts, and sweep takes it on from there.
        const CPoint start(center.x + (clockwise_ ? -radius : radius), center.y);
        context.DrawRotatedImage(indicator_->GetCurrentBitmap(), start, center, sweep + (clockwise_ ? 90 : 270));
    }
}

} // namespace ui
