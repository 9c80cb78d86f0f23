#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "platform/nbase/WeakCallback.h"

// Counts whole seconds down by the clock, so a busy moment loses none. It ends with its owner, silently.
class CCountDown {
public:
    using OnTick = std::function<void(std::int64_t seconds_left)>;

    // Ticks at once and whenever the number changes. Either callback may start or stop it, or destroy it.
    void Start(std::int64_t milliseconds, OnTick on_tick, std::function<void()> on_end);
    // To a moment of the service's clock, in milliseconds. False, and no count-down, while that clock is unknown.
    bool StartUntil(std::int64_t service_time, OnTick on_tick, std::function<void()> on_end);
    void Stop();
    bool IsRunning() const { return end_ != 0; }

    static std::wstring Format(std::int64_t seconds); // days, hours, minutes, seconds: "00:23:59:07"

private:
    void Tick();

    std::int64_t end_ = 0; // ticks
    OnTick on_tick_;
    std::function<void()> on_end_;
    nbase::WeakCallbackFlag running_;
};
