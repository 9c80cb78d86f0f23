#include "ZQClient/frame/browse/ChannelPageLoadingWindow.h"

#include "platform/window/Window.h"
#include "uikit/controls/Box.h"

namespace {

constexpr std::uintptr_t kEmptyTimer = 1; // the page stays empty
constexpr std::uintptr_t kRingTimer = 2;
constexpr int kBeforeRing = 1000; // milliseconds
constexpr int kBeforeEmpty = 8000;

} // namespace

void CChannelPageLoadingWindow::InitWindow()
{
    loading_parent_box_ = FindControl(L"loading_parent_box");
    empty_parent_box_ = FindControl(L"empty_parent_box");
    ring_ = FindControl(L"loading_ring");
}

LRESULT CChannelPageLoadingWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (!ring_ || !loading_parent_box_ || !empty_parent_box_)
        return WindowImplBase::HandleMessage(message, wParam, lParam);
    if (message == WM_SHOWWINDOW) {
        ring_->SetVisible(false);
        loading_parent_box_->SetVisible(true);
        empty_parent_box_->SetVisible(false);
        for (const auto& [timer, after] : {std::pair{kRingTimer, kBeforeRing}, {kEmptyTimer, kBeforeEmpty}}) {
            if (wParam)
                platform::SetTimer(GetHWND(), timer, after);
            else
                platform::KillTimer(GetHWND(), timer);
        }
    }
    if (message != WM_TIMER)
        return WindowImplBase::HandleMessage(message, wParam, lParam);
    platform::KillTimer(GetHWND(), wParam);
    ring_->SetVisible(wParam == kRingTimer);
    loading_parent_box_->SetVisible(wParam != kEmptyTimer);
    empty_parent_box_->SetVisible(wParam == kEmptyTimer);
    return 0;
}
