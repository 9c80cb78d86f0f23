#include "ZQClient/ui/windows/LoadingRing.h"

#include <utility>

#include "uikit/core/TimerQueue.h"

namespace {

constexpr unsigned kTick = 33; // milliseconds
constexpr int kStep = 3;       // per cent of the ring

} // namespace

CLoadingRing::CLoadingRing()
{
    SetCircleWidth(3);
    SetBackgroundColor(L"white8");
    SetForegroundColor(L"app_default_hot_color");
    SetValue(25);
}

void CLoadingRing::PaintStatusImage(ui::IRenderContext& context)
{
    CircleProgress::PaintStatusImage(context);
    if (!std::exchange(waits_, true))
        ui::TimerQueue::Instance()->AddTimer(
            GetWeakFlag(), [this] { Turn(); }, kTick);
}

// The arc grows to the whole ring, then its start follows its end.
void CLoadingRing::Turn()
{
    waits_ = false;
    const double value = GetValue() + (is_growing_ ? kStep : -kStep);
    if (value <= 0 || value >= 100) {
        is_growing_ = !is_growing_;
        SetClockwise(is_growing_);
    }
    SetValue(value);
}
