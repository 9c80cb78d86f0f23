#include "uikit/core/AnimationPlayer.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <glib.h>
#include <utility>

#include "uikit/core/TimerQueue.h"

namespace ui {

namespace {

constexpr int kLongestDuration = 1000000;

} // namespace

void AnimationPlayerBase::ResetValues()
{
    from_ = to_ = current_ = 0;
    duration_ = kComputedDuration;
    elapsed_ = 0;
    last_tick_ = 0;
    backward_ = false;
    playing_ = false;
}

void AnimationPlayerBase::PlayFromStart()
{
    Halt();
    elapsed_ = 0;
    backward_ = false;
    Begin();
}

void AnimationPlayerBase::Halt()
{
    timer_.Cancel();
}

void AnimationPlayerBase::PlayForward()
{
    Halt();
    if (backward_)
        SwapDirection();
    backward_ = false;
    first_run_ = false;
    Begin();
}

void AnimationPlayerBase::PlayBackward()
{
    Halt();
    if (!backward_)
        SwapDirection();
    if (first_run_)
        elapsed_ = 0;
    backward_ = true;
    first_run_ = false;
    Begin();
}

void AnimationPlayerBase::SwapDirection()
{
    std::swap(from_, to_);
    current_ = from_;
    elapsed_ = std::max(duration_ - elapsed_, 0.0);
}

void AnimationPlayerBase::Begin()
{
    last_tick_ = g_get_monotonic_time();
    playing_ = true;
    if (from_ == to_) {
        Finish();
        return;
    }
    const int interval = std::max(duration_ / std::abs(from_ - to_), 1);
    TimerQueue::Instance()->AddTimer(
        timer_.GetWeakFlag(), [this] { Tick(); }, static_cast<unsigned>(interval), TimerQueue::kForever);
    Tick();
}

void AnimationPlayerBase::Tick()
{
    const std::int64_t now = g_get_monotonic_time();
    elapsed_ += static_cast<double>(now - last_tick_) / 1000;
    last_tick_ = now;

    const int value = ValueNow();
    const bool changed = value != std::exchange(current_, value);
    if (!step_)
        return;
    // The step may destroy the player or start it anew.
    const auto alive = GetWeakFlag();
    const auto run = timer_.GetWeakFlag();
    const auto step = step_;
    if ((from_ < to_) ? value >= to_ : value <= to_) {
        current_ = to_;
        step(to_);
        if (!alive.expired() && !run.expired())
            Finish();
    } else if (changed) {
        step(value);
    }
}

void AnimationPlayerBase::Finish()
{
    Halt();
    playing_ = false;
    if (const auto done = done_)
        done();
}

void AnimationPlayer::ResetValues()
{
    AnimationPlayerBase::ResetValues();
    accel_ratio_ = decel_ratio_ = accel_time_ = even_time_ = speed_ = accel_factor_ = decel_factor_ = 0;
}

void AnimationPlayer::Reset()
{
    Halt();
    ResetValues();
}

void AnimationPlayer::Begin()
{
    ComputeCurve();
    AnimationPlayerBase::Begin();
}

void AnimationPlayer::ComputeCurve()
{
    const double distance = std::abs(to_ - from_);
    const double r1 = accel_ratio_;
    const double r2 = decel_ratio_;
    if (r1 == 0 && r2 == 0) {
        if (duration_ == kComputedDuration)
            duration_ = speed_ > 0 ? static_cast<int>(distance / speed_) : 0;
        else
            speed_ = duration_ > 0 ? distance / duration_ : 0;
        accel_time_ = 0;
        even_time_ = duration_;
        return;
    }

    const double even = 1 - r1 - r2;
    if (duration_ != kComputedDuration) {
        const double time = std::max(duration_, 1);
        if (r1 != 0)
            accel_factor_ = distance / ((r1 * r1 + 2 * r1 * even + r1 * r2) * time * time);
        else
            decel_factor_ = -distance / ((r2 * r2 + 2 * r2 * even + r1 * r2) * time * time);
    }

    double base_speed = 0;
    if (accel_factor_ != 0 && r1 != 0) {
        base_speed = accel_factor_ * r1;
        if (r2 != 0)
            decel_factor_ = -accel_factor_ * r1 / r2;
    } else if (decel_factor_ != 0 && r2 != 0) {
        base_speed = -decel_factor_ * r2;
        if (r1 != 0)
            accel_factor_ = -decel_factor_ * r2 / r1;
    }

    if (duration_ == kComputedDuration) {
        const double divisor = accel_factor_ * r1 * r1 + 2 * base_speed * even - decel_factor_ * r2 * r2;
        const double time = divisor > 0 ? std::sqrt(distance / divisor) : 0;
        if (time > kLongestDuration) {
            duration_ = kLongestDuration;
            ComputeCurve();
            return;
        }
        duration_ = static_cast<int>(time);
    }
    speed_ = 2 * base_speed * duration_;
    accel_time_ = duration_ * r1;
    even_time_ = duration_ - accel_time_ - duration_ * r2;
}

int AnimationPlayer::ValueNow() const
{
    if (elapsed_ >= duration_)
        return to_;
    double distance = 0;
    if (elapsed_ <= accel_time_) {
        distance = accel_factor_ * elapsed_ * elapsed_;
    } else {
        distance = accel_factor_ * accel_time_ * accel_time_;
        const double since_accel = elapsed_ - accel_time_;
        distance += speed_ * std::min(since_accel, even_time_);
        if (since_accel > even_time_) {
            const double slowing = since_accel - even_time_;
            distance += decel_factor_ * slowing * slowing + speed_ * slowing;
        }
    }
    return to_ > from_ ? from_ + static_cast<int>(distance) : from_ - static_cast<int>(distance);
}

} // namespace ui
