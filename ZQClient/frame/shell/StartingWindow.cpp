/*
 * Runs the splash window: a timer counts ticks, brings up the progress bar when the start takes
 * long and then moves its thumb. OnClose either calls go_on_ or notes that the client ends, and
 * OnFinalMessage quits once the window is gone.
 */
#include "ZQClient/frame/shell/StartingWindow.h"

#include "platform/window/Window.h"
#include "uikit/controls/Button.h"

namespace {

constexpr std::uintptr_t kTimer = 10;
constexpr int kTick = 33;          // milliseconds
constexpr int kTicksUntilBar = 60; // about two seconds
constexpr int kBarWidth = 520;
constexpr int kThumbWidth = 130;
constexpr int kStep = 10;

} // namespace

void CStartingWindow::InitWindow()
{
    progress_ = GetRoot()->FindSubControl<ui::VBox>(L"control_box");
    thumb_ = GetRoot()->FindSubControl<ui::Label>(L"trumb");
    auto* close = GetRoot()->FindSubControl<ui::Button>(L"close_btn");
    // The timer starts only when all parts are there, so the ticks can use progress_ and thumb_
    // without a test.
    if (!progress_ || !thumb_ || !close)
        return;
    close->AttachClick([this](ui::EventArgs*) { return PostMessage(WM_CLOSE, 1); });
    platform::SetTimer(GetHWND(), kTimer, kTick);
}

void CStartingWindow::OnFinalMessage(HWND window)
{
    // Copied first, because the object may be gone after the base class has had the final message.
    const bool ends_client = ends_client_;
    WindowImplBase::OnFinalMessage(window);
    if (ends_client)
        platform::PostQuitMessage(0);
}

LRESULT CStartingWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message != WM_TIMER || wParam != kTimer)
        return WindowImplBase::HandleMessage(message, wParam, lParam);
    // Equality lets the fade start just once, at tick 61, after 61 * 33 = 2013 ms.
    if (++ticks_ == kTicksUntilBar + 1)
        progress_->SetFadeVisible(true);
    if (ticks_ > kTicksUntilBar)
        MoveThumb();
    return 0;
}

LRESULT CStartingWindow::OnClose(UINT, WPARAM wParam, LPARAM, bool& handled)
{
    // The close button and OnCloseRequest post a 1. Without a go_on_ even a 0 ends the client.
    if (wParam == 0 && go_on_)
        go_on_();
    else
        ends_client_ = true;
    return Leave(handled);
}

LRESULT CStartingWindow::OnCloseRequest(UINT, WPARAM, LPARAM, bool&)
{
    PostMessage(WM_CLOSE, 1);
    return 0;
}

// It grows at the left end, goes to the right and shrinks there.
void CStartingWindow::MoveThumb()
{
    // From 0 the left edge takes 39 steps to 390, where 390 + 130 = 520. Then 13 steps shrink the
    // thumb to nothing, and the next tick puts it back to the left, where it grows again.
    if (thumb_left_ + thumb_width_ < kBarWidth) {
        (thumb_width_ < kThumbWidth ? thumb_width_ : thumb_left_) += kStep;
    } else if (thumb_width_ > 0) {
        thumb_width_ -= kStep;
        thumb_left_ += kStep;
    } else {
        thumb_left_ = 0;
    }
    thumb_->SetFixedWidth(thumb_width_);
    thumb_->SetMargin({thumb_left_, 0, 0, 0});
}
