#include "ZQClient/ui/windows/WindowCover.h"

#include <set>
#include <utility>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/ui/windows/NothingWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"

namespace {

std::multiset<HWND> held_windows; // once for each cover that keeps the input from it

} // namespace

CWindowCover::CWindowCover(HWND window, bool dims, bool show_next_on_hide) : focus_before_(platform::GetFocus())
{
    CMainInterface* main = GetMainInterface();
    const HWND main_window = main ? main->GetHWND() : nullptr;
    const bool is_main = !window || (main && window == main->GetObscureCoverHwnd());
    covered_ = is_main ? main_window : platform::GetTopLevel(window);
    if (!platform::IsWindow(covered_))
        return;

    if (!dims) {
        owner_ = covered_;
    } else if (covered_ == main_window) {
        if (!main_cover_.emplace(show_next_on_hide))
            return;
        owner_ = main_cover_->GetOwner();
    } else {
        auto* cover = new CNothingWindow(CNothingWindow::PlayerCover);
        if (!CreateWindowLogged(*cover, covered_, L"ZQClientObscureCoverWindow", kPopupParentStyle, "CWindowCover"))
            return;
        cover->LieOver(covered_);
        owner_ = own_cover_ = cover->GetHWND();
    }
    held_windows.insert(covered_);
    holds_input_ = true;
    platform::EnableWindow(covered_, false);
}

CWindowCover::~CWindowCover()
{
    GiveInputBack();
    // What lay over it dies with it, and may be the caller.
    platform::ShowWindow(own_cover_, SW_HIDE);
    platform::PostMessage(own_cover_, WM_CLOSE, 0, 0);
}

void CWindowCover::SetWindow(HWND window)
{
    if (main_cover_)
        main_cover_->SetWindow(window);
    else if (auto* cover = dynamic_cast<CNothingWindow*>(WindowFromHandle(own_cover_)))
        cover->SetCoveredWindow(window);
}

void CWindowCover::GiveInputBack()
{
    if (!std::exchange(holds_input_, false))
        return;
    held_windows.erase(held_windows.find(covered_));
    const bool is_free = !held_windows.contains(covered_);
    if (is_free)
        platform::EnableWindow(covered_, true);
    if (BelongsTo(focus_before_, covered_) && platform::IsWindowVisible(focus_before_))
        platform::SetFocus(focus_before_);
    else if (is_free && platform::IsWindowVisible(covered_))
        platform::SetFocus(covered_);
}
