#include "ZQClient/frame/browse/ChannelPageLoadingWindow.h"

#include "platform/window/Window.h"
#include "uikit/controls/Box.h"

namespace {

constexpr std::uintptr_t kEmptyTimer = 1; // the page stays empty
constexpr std::uintptr_t kRingTimer = 2;
constexpr int kBeforeRing = 1000;

} // namespace

void CChannelPageLoadingWindow::InitWindow()
{
    loading_parent_box_ = FindControl(L"loading_parent_box");
    empty_parent_box_ = FindControl(L"empty_parent_box");
    ring_ = FindControl(L"loading_ring");
}

LRESULT CChannelPageLoadingWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_SHOWWINDOW && ring_) {
        ring_->SetVisible(false);
        if (wParam)
            platform::SetTimer(GetHWND(), kRingTimer, kBeforeRing);
        else
            platform::KillTimer(GetHWND(), kRingTimer);
    }
    if (message != WM_TIMER)
        return WindowImplBase::HandleMessage(message, wParam, lParam);
    platform::KillTimer(GetHWND(), wParam);
    if (wParam == kRingTimer)
        ring_->SetVisible(true);
    if (wParam == kEmptyTimer && loading_parent_box_ && empty_parent_box_) {
        loading_parent_box_->SetVisible(false);
        empty_parent_box_->SetVisible(true);
    }
    return 0;
}
