#include "uikit/core/ControlAnimations.h"

#include <utility>

#include "uikit/controls/Control.h"

namespace ui {

namespace {

// Sliding and growing animations run in this order, after the fade.
constexpr AnimationType kShowAnimations[] = {
    AnimationType::Alpha,
    AnimationType::Width,
    AnimationType::Height,
    AnimationType::InOutXFromLeft,
    AnimationType::InOutXFromRight,
    AnimationType::InOutYFromTop,
    AnimationType::InOutYFromBottom,
};
constexpr AnimationType kHoverAnimations[] = {AnimationType::Hot, AnimationType::HotScale};

constexpr double kGrowth = 0.00084;
constexpr double kSlide = 0.006;

CSize FullSize(Control* control)
{
    return control->EstimateSize({999999, 999999});
}

// A control without a size of its own slides a little way all the same.
int SlideWay(int size)
{
    return size < 1 ? 100 : size;
}

} // namespace

// Either the duration is given, or how fast the animation speeds up.
struct ControlAnimations::Curve {
    int from = 0;
    int to = 0;
    int duration = AnimationPlayer::kComputedDuration;
    double accel_factor = 0;
};

AnimationPlayer* ControlAnimations::GetPlayer(AnimationType type) const
{
    const auto found = players_.find(type);
    return found == players_.end() ? nullptr : found->second.get();
}

AnimationPlayer* ControlAnimations::Switch(AnimationType type, bool on, const Curve& curve,
                                           std::function<void(int)> step)
{
    if (!on) {
        players_.erase(type);
        return nullptr;
    }
    auto player = std::make_unique<AnimationPlayer>();
    player->SetFromValue(curve.from);
    player->SetToValue(curve.to);
    player->SetDuration(curve.duration);
    player->SetAccelRatio(0.3);
    player->SetDecelRatio(0.7);
    player->SetAccelFactor(curve.accel_factor);
    player->SetStepCallback(control_->ToWeakCallback(std::move(step)));
    auto& stored = players_[type];
    stored = std::move(player);
    return stored.get();
}

AnimationPlayer* ControlAnimations::SetFadeAlpha(bool on)
{
    AnimationPlayer* player =
        Switch(AnimationType::Alpha, on, {0, 255, 250}, [this](int value) { control_->SetAlpha(value); });
    control_->SetAlpha(on ? 0 : 255);
    return player;
}

AnimationPlayer* ControlAnimations::SetFadeHot(bool on)
{
    return Switch(AnimationType::Hot, on, {0, 255, 250}, [this](int value) { control_->SetHotAlpha(value); });
}

AnimationPlayer* ControlAnimations::SetHotScale(bool on)
{
    return Switch(AnimationType::HotScale, on, {0, 100, 300},
                  [this](int value) { control_->SetHotScaleProgress(value); });
}

AnimationPlayer* ControlAnimations::SetFadeWidth(bool on)
{
    const int width = on ? FullSize(control_).cx : 0;
    return Switch(AnimationType::Width, on, {0, width, AnimationPlayer::kComputedDuration, kGrowth},
                  [this](int value) { control_->SetFixedWidth(value, true, false); });
}

AnimationPlayer* ControlAnimations::SetFadeHeight(bool on)
{
    const int height = on ? FullSize(control_).cy : 0;
    return Switch(AnimationType::Height, on, {0, height, AnimationPlayer::kComputedDuration, kGrowth},
                  [this](int value) { control_->SetFixedHeight(value, false); });
}

AnimationPlayer* ControlAnimations::SetFadeInOutX(bool on, bool from_right)
{
    const int way = on ? SlideWay(FullSize(control_).cx) : 0;
    return Switch(from_right ? AnimationType::InOutXFromRight : AnimationType::InOutXFromLeft, on,
                  {from_right ? -way : way, 0, AnimationPlayer::kComputedDuration, kSlide},
                  [this](int value) { control_->SetRenderOffsetX(value); });
}

AnimationPlayer* ControlAnimations::SetFadeInOutY(bool on, bool from_bottom)
{
    const int way = on ? SlideWay(FullSize(control_).cy) : 0;
    return Switch(from_bottom ? AnimationType::InOutYFromBottom : AnimationType::InOutYFromTop, on,
                  {from_bottom ? -way : way, 0, AnimationPlayer::kComputedDuration, kSlide},
                  [this](int value) { control_->SetRenderOffsetY(value); });
}

void ControlAnimations::Appear()
{
    const auto alive = control_->GetWeakFlag();
    control_->SetVisible(true);
    for (const AnimationType type : kShowAnimations) {
        if (alive.expired())
            return;
        if (AnimationPlayer* player = GetPlayer(type)) {
            player->SetDoneCallback({});
            player->PlayForward();
        }
    }
}

void ControlAnimations::Disappear()
{
    const auto alive = control_->GetWeakFlag();
    bool animated = false;
    for (const AnimationType type : kShowAnimations) {
        if (alive.expired())
            return;
        if (AnimationPlayer* player = GetPlayer(type)) {
            animated = true;
            player->SetDoneCallback(control_->ToWeakCallback([control = control_] { control->SetVisible(false); }));
            player->PlayBackward();
        }
    }
    if (!animated)
        control_->SetVisible(false);
}

void ControlAnimations::MouseEnter()
{
    for (const AnimationType type : kHoverAnimations)
        if (AnimationPlayer* player = GetPlayer(type))
            player->PlayForward();
}

void ControlAnimations::MouseLeave()
{
    for (const AnimationType type : kHoverAnimations)
        if (AnimationPlayer* player = GetPlayer(type))
            player->PlayBackward();
}

} // namespace ui
