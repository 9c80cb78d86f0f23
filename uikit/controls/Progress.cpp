/*
 * Draws a bar for a value within a range, or a block that keeps moving when marquee_ is set.
 * GetFraction turns the value into a share and GetProgressPos turns that into a rectangle, which
 * SetValue uses to see whether a redraw is due and painting uses to fill. The marquee is driven by
 * painting: PaintMarquee arms a timer, the timer calls Play, and Play moves the block and asks for
 * the next painting.
 */
#include "uikit/controls/Progress.h"

#include <cmath>

#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Attributes.h"
#include "uikit/core/DpiScaler.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/TimerQueue.h"
#include "uikit/render/Image.h"
#include "uikit/render/RenderContext.h"

namespace ui {
namespace {

constexpr int kMarqueeInterval = 50; // milliseconds

} // namespace

Progress::Progress() : progress_image_(std::make_unique<Image>())
{
    format_ = DT_SINGLELINE | DT_CENTER;
    SetFixedHeight(12);
}

// Defined here, where Image.h is included, because unique_ptr needs the complete Image to delete
// it.
Progress::~Progress() = default;

UIAControlProvider* Progress::GetUIAProvider()
{
    return MakeUIAProvider<UIAProgressProvider>();
}

void Progress::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    using P = Progress;
    static const AttributeTable<Progress> table = {
        {L"hor", BoolAttribute<&P::SetHorizontal>},
        {L"min", IntAttribute<&P::SetMinValue>},
        {L"max", IntAttribute<&P::SetMaxValue>},
        {L"value", IntAttribute<&P::SetValue>},
        {L"progressimage", TextAttribute<&P::SetProgressImage>},
        {L"isstretchfore", BoolAttribute<&P::SetStretchForeImage>},
        {L"progresscolor", ColorAttribute<&P::SetProgressColor>},
        {L"marquee", BoolAttribute<&P::SetMarquee>},
        {L"marqueewidth", IntAttribute<&P::SetMarqueeWidth>},
        {L"marqueestep", IntAttribute<&P::SetMarqueeStep>},
        {L"reverse", BoolAttribute<&P::SetReverse>},
    };
    if (!ApplyAttribute(table, *this, name, value))
        Label::SetAttribute(name, value);
}

void Progress::SetValue(double value)
{
    if (value == value_)
        return;
    // Only a change that moves the end of the bar has to be drawn.
    const UiRect filled = GetProgressPos();
    // The old rectangle had to be taken first. With a range of 0 to 100 on 100 pixels, 50.2 and
    // 50.7 both end at 51, so nothing is redrawn.
    value_ = value;
    if (filled != GetProgressPos())
        Invalidate();
    if (uia_provider_)
        uia_provider_->RaiseRangeValueChanged(value);
}

void Progress::SetProgressImage(const std::wstring& image)
{
    progress_image_->SetImageString(image);
    Invalidate();
}

double Progress::GetFraction() const
{
    // At least 1, so that equal or crossed limits neither divide by zero nor turn the sign;
    // painting corrects the limits only later.
    const double range = std::max(max_ - min_, 1);
    return std::clamp((value_ - min_) / range, 0.0, 1.0);
}

UiRect Progress::GetProgressPos() const
{
    const int width = GetWidth();
    const int height = GetHeight();
    // The upright bar fills from the bottom: a quarter of 40 pixels covers 30 to 40, or 0 to 10
    // when reversed.
    if (!horizontal_) {
        if (reverse_)
            return {0, 0, width, static_cast<int>(std::floor(GetFraction() * height))};
        return {0, static_cast<int>(std::ceil((1 - GetFraction()) * height)), width, height};
    }
    // Mirroring and reversing cancel each other. A quarter of 200 pixels covers 150 to 200 if just
    // one of them holds, else 0 to 50.
    if (IsMirror() != reverse_)
        return {width - static_cast<int>(std::floor(GetFraction() * width)), 0, width, height};
    return {0, 0, static_cast<int>(std::ceil(GetFraction() * width)), height};
}

void Progress::ClearImageCache()
{
    Label::ClearImageCache();
    progress_image_->ClearCache();
}

// ---- Painting

void Progress::PaintStatusImage(IRenderContext& context)
{
    if (marquee_) {
        PaintMarquee(context);
        return;
    }
    // The upper limit goes first, since std::clamp needs its bounds in order: a minimum of 50 with
    // a maximum of 20 makes the maximum 51.
    max_ = std::max(max_, min_ + 1);
    value_ = std::clamp<double>(value_, min_, max_);

    const UiRect filled = GetProgressPos();
    if (const std::uint32_t color = GetColor(progress_color_)) {
        UiRect rect = filled;
        rect.Offset(item_rect_.GetTopLeft());
        context.DrawColor(rect, color);
    }
    if (!progress_image_->params.file.empty())
        PaintProgressImage(context, filled);
}

void Progress::PaintProgressImage(IRenderContext& context, const UiRect& filled)
{
    std::wstring place =
        TextUtil::Printf(L"destscale='false' dest='%d,%d,%d,%d'", filled.left, filled.top, filled.right, filled.bottom);
    // Without stretching, the source is the filled rectangle, held within the picture: with 30
    // pixels filled from the left, a picture 200 wide gives its first 30.
    if (!stretch_fore_image_) {
        UiRect source = filled;
        if (GetImage(*progress_image_)) {
            source.right = std::min(source.right, progress_image_->picture->GetWidth());
            source.bottom = std::min(source.bottom, progress_image_->picture->GetHeight());
        }
        place += TextUtil::Printf(L" source='%d,%d,%d,%d'", source.left, source.top, source.right, source.bottom);
    }
    // While the filled part is shorter than the picture's corner, only the piece of the corner shows.
    const UiRect& corner = progress_image_->params.corner;
    if (horizontal_ && corner.left != 0 && corner.left >= filled.right)
        place += TextUtil::Printf(L" corner='%d,%d,0,%d'", filled.right, corner.top, corner.bottom);
    else if (!horizontal_ && corner.top != 0 && corner.top >= filled.GetHeight())
        place += TextUtil::Printf(L" corner='%d,%d,%d,0'", corner.left, filled.GetHeight(), corner.right);
    DrawImage(context, *progress_image_, place);
}

// ---- Marquee

void Progress::SetMarquee(bool value)
{
    if (marquee_ == value)
        return;
    marquee_ = value;
    marquee_position_ = 0;
    marquee_timer_.Cancel();
    Invalidate();
}

void Progress::Play()
{
    const int length = horizontal_ ? GetWidth() : GetHeight();
    marquee_position_ += marquee_step_;
    // With a length of 100 and a block of 10, position 104 becomes -6, and painting shows the part
    // from 0 to 4.
    if (marquee_position_ > length)
        marquee_position_ -= length + marquee_width_; // comes in again from the start
    Invalidate();
}

void Progress::PaintMarquee(IRenderContext& context)
{
    // Each picture asks for the next, so that nothing runs while nobody sees it.
    if (!marquee_timer_.HasUsed())
        TimerQueue::Instance()->AddTimer(
            marquee_timer_.GetWeakFlag(),
            [this] {
                // The flag must be free again before Play asks for a painting; while it counts as
                // used, PaintMarquee arms no further step.
                marquee_timer_.Cancel();
                Play();
            },
            kMarqueeInterval);
    const std::uint32_t color = GetColor(progress_color_);
    const int from = std::max(marquee_position_, 0);
    const int to = marquee_position_ + marquee_width_;
    // Tested after the timer is armed, so the movement goes on while there is nothing to draw.
    if (!color || to <= from)
        return;
    UiRect block = item_rect_;
    if (horizontal_) {
        block.left = item_rect_.left + from;
        block.right = item_rect_.left + to;
    } else {
        block.top = item_rect_.top + from;
        block.bottom = item_rect_.top + to;
    }
    context.DrawColor(block, color);
}

} // namespace ui
