/*
 * Counts down to a fixed end time and works out what is left from the clock at every tick, so late
 * timers do not add up. Start and StartUntil both replace a running count, and each Tick schedules
 * the next.
 */
#include "ZQClient/ui/windows/CountDown.h"

#include <algorithm>

#include "ZQClient/net/NetManager.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/TimerQueue.h"
#include "utility/Time.h"

namespace {

std::int64_t Now()
{
    return static_cast<std::int64_t>(utility::time::GetTickCountInMS());
}

} // namespace

void CCountDown::Start(std::int64_t milliseconds, OnTick on_tick, std::function<void()> on_end)
{
    Stop();
    end_ = Now() + std::max<std::int64_t>(milliseconds, 0);
    on_tick_ = std::move(on_tick);
    on_end_ = std::move(on_end);
    Tick();
}

bool CCountDown::StartUntil(std::int64_t service_time, OnTick on_tick, std::function<void()> on_end)
{
    Stop();
    const auto now = static_cast<std::int64_t>(CNetManager::GetInstance().GetHttpClient().GetServerTime());
    // The former count has already been stopped here, even though no new one starts.
    if (now <= 0)
        return false;
    Start(service_time - now, std::move(on_tick), std::move(on_end));
    return true;
}

void CCountDown::Stop()
{
    end_ = 0;
    running_.Cancel();
}

void CCountDown::Tick()
{
    const std::int64_t left = end_ - Now();
    if (left <= 0) {
        Stop();
        // Called through a copy, since the callback may start a new count and so replace on_end_.
        if (const auto on_end = on_end_)
            on_end();
        return;
    }
    // With 4500 left it reports 4 and waits 500; with exactly 5000 it also reports 4 and waits
    // 1000. The wait is thus never 0.
    const std::int64_t seconds = (left - 1) / 1000;
    ui::TimerQueue::Instance()->AddTimer(
        running_.GetWeakFlag(), [this] { Tick(); }, static_cast<unsigned>(left - seconds * 1000));
    // Comes after the timer is set, so that a Stop in the callback cancels it, and no member is
    // used afterwards.
    if (const auto on_tick = on_tick_)
        on_tick(seconds);
}

std::wstring CCountDown::Format(std::int64_t seconds)
{
    // For example, 90061 seconds give "01:01:01:01".
    return ui::TextUtil::Printf(L"%02d:%02d:%02d:%02d", static_cast<int>(seconds / 86400),
                                static_cast<int>(seconds / 3600 % 24), static_cast<int>(seconds / 60 % 60),
                                static_cast<int>(seconds % 60));
}
