#include "ZQClient/frame/browse/ChannelPageLoadingWindow.h"

#include <algorithm>

#include "ZQClient/frame/browse/CardGrid.h"
#include "ZQClient/ui/cards/BannerBox.h"
#include "platform/window/Window.h"
#include "uikit/controls/Box.h"

namespace {

constexpr std::uintptr_t kEmptyTimer = 1; // the page stays empty
constexpr std::uintptr_t kRingTimer = 2;
constexpr int kBeforePageRing = 1000; // milliseconds
constexpr int kBeforeEmpty = 12000;   // a slow start has three answers to wait for

// What the main window has beside this one, above it, and beside the carousel.
constexpr int kBesideWindow = 148;
constexpr int kCaptionHeight = 64;
constexpr int kBesideBanner = 120;

} // namespace

void CChannelPageLoadingWindow::InitWindow()
{
    loading_parent_box_ = FindControl(L"loading_parent_box");
    empty_parent_box_ = FindControl(L"empty_parent_box");
    ring_ = FindControl(L"loading_ring");
    banner_ = FindControl(L"banner");
    cards_ = dynamic_cast<ui::Box*>(FindControl(L"cards"));
}

// They stand where the page will have its texts and posters.
void CChannelPageLoadingWindow::FitShapes(ui::CSize size)
{
    const int main_width = size.cx + kBesideWindow;
    const PageGrid grid = FitChannelGrid(main_width);
    const int banner = GetBannerHeight(main_width - kBesideBanner, size.cy + kCaptionHeight);
    banner_->SetFixedHeight(std::max(banner - kCaptionHeight, 0));
    cards_->SetFixedHeight(grid.card.cy);
    for (int column = 0; column < cards_->GetCount(); ++column) {
        ui::Control* card = cards_->GetItemAt(static_cast<std::size_t>(column));
        card->SetFixedWidth(grid.card.cx);
        card->SetVisible(column < grid.columns);
    }
}

LRESULT CChannelPageLoadingWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (!ring_ || !loading_parent_box_ || !empty_parent_box_ || !banner_ || !cards_)
        return WindowImplBase::HandleMessage(message, wParam, lParam);
    if (message == WM_SIZE && (lParam & 0xFFFF) > 0)
        FitShapes({static_cast<int>(lParam & 0xFFFF), static_cast<int>(lParam >> 16 & 0xFFFF)});
    if (message == WM_SHOWWINDOW) {
        ring_->SetVisible(false);
        loading_parent_box_->SetVisible(true);
        empty_parent_box_->SetVisible(false);
        for (const auto& [timer, after] : {std::pair{kRingTimer, kBeforePageRing}, {kEmptyTimer, kBeforeEmpty}}) {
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
