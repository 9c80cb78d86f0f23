#pragma once

#include <functional>
#include <map>
#include <memory>

#include "uikit/core/AnimationPlayer.h"

namespace ui {

class Control;

enum class AnimationType {
    Alpha = 1,
    Height = 2,
    Width = 3,
    Hot = 4,
    InOutXFromLeft = 5,
    InOutXFromRight = 6,
    InOutYFromTop = 7,
    InOutYFromBottom = 8,
    HotScale = 9,
};

// The animations of one control, one player for each kind that is switched on: how it appears and disappears, and how
// it answers the mouse.
class ControlAnimations {
public:
    explicit ControlAnimations(Control* control) : control_(control) {}

    AnimationPlayer* GetPlayer(AnimationType type) const;

    // Each gives the new player; none when it is switched off.
    AnimationPlayer* SetFadeAlpha(bool on);
    AnimationPlayer* SetFadeHot(bool on);
    AnimationPlayer* SetFadeWidth(bool on);
    AnimationPlayer* SetFadeHeight(bool on);
    AnimationPlayer* SetFadeInOutX(bool on, bool from_right);
    AnimationPlayer* SetFadeInOutY(bool on, bool from_bottom);
    AnimationPlayer* SetHotScale(bool on);

    void Appear();
    void Disappear(); // the control hides when the way back has been played
    void MouseEnter();
    void MouseLeave();

private:
    struct Curve;
    AnimationPlayer* Switch(AnimationType type, bool on, const Curve& curve, std::function<void(int)> step);

    Control* control_;
    std::map<AnimationType, std::unique_ptr<AnimationPlayer>> players_;
};

} // namespace ui
