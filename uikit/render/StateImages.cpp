/*
 * Picks and paints the image or colour for a control's state. While the control has the hover
 * animation, normal and hot are mixed by its hot alpha; otherwise one state is chosen, falling
 * back to another where it has no look. Images lie in maps by kind and state, where indexing adds
 * an empty entry and find does not. Images need the control to be set before they are painted,
 * colours can do without one.
 */
#include "uikit/render/StateImages.h"

#include <algorithm>

#include "uikit/controls/Control.h"
#include "uikit/core/ControlAnimations.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/RenderContext.h"

namespace ui {

namespace {

// Which state's look is shown when some have none of their own.
template <typename Has>
int FallBack(int state, Has has)
{
    // The order lets pushed fall twice: with only a normal image, 2 becomes 1 here and 0 below.
    // Normal is returned even if it has nothing either, so callers must cope with an empty look.
    if (state == kPushed && !has(kPushed))
        state = kHot;
    if ((state == kHot || state == kDisabled) && !has(state))
        state = kNormal;
    return state;
}

bool FadesHover(const Control* control, int state)
{
    // Pushed and disabled do not fade. A true result also tells the callers that there is a
    // control, which they then use unchecked.
    return control && (state == kNormal || state == kHot) && control->HasAnimation(AnimationType::Hot);
}

} // namespace

bool StateImages::HasImage(int state) const
{
    const auto found = images_.find(state);
    return found != images_.end() && !found->second.params.image_string.empty();
}

bool StateImages::HasImage() const
{
    return std::any_of(images_.begin(), images_.end(), [this](const auto& entry) { return HasImage(entry.first); });
}

Image* StateImages::GetEstimateImage()
{
    for (auto& [state, image] : images_) {
        if (!image.params.file.empty())
            return &image;
    }
    return nullptr;
}

bool StateImages::PaintStateImage(IRenderContext& render, int state, const std::wstring& modify)
{
    if (FadesHover(control_, state))
        return PaintHoverFade(render, modify);
    const int shown = FallBack(state, [this](int wanted) { return HasImage(wanted); });
    if (state == kPushed && shown != kPushed)
        images_[kHot].params.fade = 255;
    return Draw(render, shown, modify, -1);
}

bool StateImages::PaintHoverFade(IRenderContext& render, const std::wstring& modify)
{
    const ImageDrawParams& normal = images_[kNormal].params;
    const ImageDrawParams& hot = images_[kHot].params;
    const double way = control_->GetHotAlpha() / 255.0;
    // One picture for both states is drawn once, with a fade in between: from 100 to 200 at hot
    // alpha 51, a fifth of the way, it is 120.
    if (!normal.file.empty() && normal.file == hot.file && normal.source == hot.source)
        return Draw(render, kHot, modify, static_cast<int>((1 - way) * normal.fade + way * hot.fade));

    const bool has_hot = !hot.file.empty();
    const int hot_fade = static_cast<int>(hot.fade * way);
    bool drawn = false;
    // Different pictures lie over each other: at hot alpha 51 a hot fade of 255 becomes 51, and
    // normal goes below it with 204. Under a hot image at 255 normal is left out.
    if (!has_hot || hot_fade < 255)
        drawn = Draw(render, kNormal, modify, has_hot ? 255 - hot_fade : 255);
    return has_hot ? Draw(render, kHot, modify, hot_fade) : drawn;
}

bool StateImages::Draw(IRenderContext& render, int state, const std::wstring& modify, int fade)
{
    return control_ && control_->DrawImage(render, images_[state], modify, fade, !no_mirror_ && control_->IsMirror());
}

void StateImages::ClearCache()
{
    for (auto& [state, image] : images_)
        image.ClearCache();
}

void StateImageKinds::SetControl(Control* control)
{
    // Creates every kind up front, so that each has the control; without it Draw returns false.
    for (int kind = 0; kind < kKindCount; ++kind)
        kinds_[kind].SetControl(control);
}

void StateImageKinds::SetImage(int kind, int state, const std::wstring& image_string)
{
    kinds_[kind][state].SetImageString(image_string);
}

std::wstring StateImageKinds::GetImagePath(int kind, int state)
{
    return kinds_[kind][state].params.image_string;
}

bool StateImageKinds::HasHotImage() const
{
    return std::any_of(kinds_.begin(), kinds_.end(), [](const auto& entry) { return entry.second.HasHotImage(); });
}

bool StateImageKinds::HasImage(int kind) const
{
    const auto found = kinds_.find(kind);
    return found != kinds_.end() && found->second.HasImage();
}

bool StateImageKinds::PaintStateImage(int kind, IRenderContext& render, int state, const std::wstring& modify)
{
    const auto found = kinds_.find(kind);
    return found != kinds_.end() && found->second.PaintStateImage(render, state, modify);
}

Image* StateImageKinds::GetEstimateImage(int kind)
{
    const auto found = kinds_.find(kind);
    return found == kinds_.end() ? nullptr : found->second.GetEstimateImage();
}

void StateImageKinds::ClearCache()
{
    for (auto& [kind, images] : kinds_)
        images.ClearCache();
}

bool StateColors::HasColor() const
{
    return std::any_of(std::begin(colors_), std::end(colors_), [](const std::wstring& name) { return !name.empty(); });
}

void StateColors::PaintStateColor(IRenderContext& render, const UiRect& rect, int state) const
{
    // Unlike with images, normal stays at full strength below and only hot's alpha changes.
    if (FadesHover(control_, state) && HasHotColor()) {
        Fill(render, rect, kNormal, 255);
        Fill(render, rect, kHot, static_cast<std::uint8_t>(control_->GetHotAlpha()));
        return;
    }
    Fill(render, rect, FallBack(state, [this](int wanted) { return HasColor(wanted); }), 255);
}

void StateColors::Fill(IRenderContext& render, const UiRect& rect, int state, std::uint8_t alpha) const
{
    const std::wstring& name = colors_[state];
    if (!name.empty() && alpha > 0)
        render.DrawColor(rect, control_ ? control_->GetColor(name) : UiResources::GetTextColor(name), alpha);
}

} // namespace ui
