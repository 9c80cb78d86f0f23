#pragma once

#include <cstdint>
#include <functional>

#include "platform/nbase/WeakCallback.h"

namespace ui {

// Moves a whole number from one value to another in a given time and reports each new value. The value follows the
// clock, so late ticks do not slow it down.
class AnimationPlayerBase : public virtual nbase::SupportWeakCallback {
public:
    static constexpr int kComputedDuration = -1; // follows from the distance and the acceleration

    AnimationPlayerBase() = default;
    AnimationPlayerBase(const AnimationPlayerBase&) = delete;
    AnimationPlayerBase& operator=(const AnimationPlayerBase&) = delete;

    // These take effect when the player next begins.
    void SetFromValue(int value) { from_ = value; }
    void SetToValue(int value) { to_ = value; }
    void SetDuration(int milliseconds) { duration_ = milliseconds; }
    void SetStepCallback(std::function<void(int)> callback) { step_ = std::move(callback); }
    // Runs last, when the end is reached: it may start the player again or destroy it.
    void SetDoneCallback(std::function<void()> callback) { done_ = std::move(callback); }

    bool IsPlaying() const { return playing_; }

    virtual void ResetValues();
    virtual void PlayFromStart();
    virtual void Halt(); // keeps the values
    // Turning round takes as long as the way so far has taken.
    virtual void PlayForward();
    virtual void PlayBackward();

protected:
    virtual void Begin();
    virtual int ValueNow() const = 0;
    void SwapDirection();

    int from_ = 0;
    int to_ = 0;
    int current_ = 0;
    int duration_ = kComputedDuration;
    double elapsed_ = 0; // milliseconds in the current direction

private:
    void Tick();
    void Finish();

    bool first_run_ = true;
    bool playing_ = false;
    bool backward_ = false;
    std::int64_t last_tick_ = 0; // microseconds
    std::function<void(int)> step_;
    std::function<void()> done_;
    nbase::WeakCallbackFlag timer_;
};

// Speeds up, runs evenly and slows down, each for its share of the time.
class AnimationPlayer : public AnimationPlayerBase {
public:
    void SetAccelRatio(double ratio) { accel_ratio_ = ratio; }
    void SetDecelRatio(double ratio) { decel_ratio_ = ratio; }
    // Of an even run whose duration is computed: pixels a millisecond.
    void SetSpeed(double speed) { speed_ = speed; }
    virtual void SetAccelFactor(double factor) { accel_factor_ = factor; }
    virtual void SetDecelFactor(double factor) { decel_factor_ = factor; }

    void ResetValues() override;
    void Reset(); // halts, too

protected:
    void Begin() override;
    int ValueNow() const override;

private:
    void ComputeCurve();

    double accel_ratio_ = 0;
    double decel_ratio_ = 0;
    double accel_time_ = 0;
    double even_time_ = 0;
    double speed_ = 0;
    double accel_factor_ = 0;
    double decel_factor_ = 0;
};

} // namespace ui
