#include "ZQClient/ui/windows/WindowCover.h"

#include <utility>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/ModalParentWindow.h"
#include "ZQClient/ui/windows/NothingWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"

CWindowCover::CWindowCover(HWND window, bool dims, bool show_next_on_hide, CModalParentWindow* modal_parent)
    : focus_before_(platform::GetFocus()), modal_parent_(modal_parent)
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
    holds_input_ = true;
    HoldInput(covered_);
    if (modal_parent_)
        modal_parent_->DisableForModal();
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
    else if (auto* cover = dynamic_cast<CNothingWindow*>(ui::Window::FromHandle(own_cover_)))
        cover->SetCoveredWindow(window);
}

void CWindowCover::GiveInputBack()
{
    if (!std::exchange(holds_input_, false))
        return;
    ReleaseInput(covered_);
    if (modal_parent_ && platform::IsWindow(covered_))
        modal_parent_->EnableAfterModal();
    const HWND front = platform::GetForegroundWindow();
    if (front && GetFamilyHead(front) != GetFamilyHead(covered_))
        return; // the viewer has gone to another window meanwhile
    if (BelongsTo(focus_before_, covered_) && platform::IsWindowVisible(focus_before_))
        platform::SetFocus(focus_before_);
    else if (platform::IsWindowVisible(covered_))
        platform::SetFocus(covered_);
}
