#include "ZQClient/ui/windows/WindowCover.h"

#include <utility>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/ModalParentWindow.h"
#include "ZQClient/ui/windows/LoadingToastWindow.h"
#include "ZQClient/ui/windows/NothingWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Dialogs.h"
#include "platform/window/Window.h"

namespace {

// The main window or the player, which has further windows to hold.
CModalParentWindow* FindModalParent(HWND window)
{
    return dynamic_cast<CModalParentWindow*>(ui::Window::FromHandle(window));
}

} // namespace

CWindowCover::CWindowCover(HWND window, bool show_next_on_hide) : focus_before_(platform::GetFocus())
{
    CMainInterface* main = GetMainInterface();
    const HWND main_window = main ? main->GetHWND() : nullptr;
    const bool is_main = !window || (main && window == main->GetObscureCoverHwnd());
    covered_ = is_main ? main_window : platform::GetTopLevel(window);
    if (const HWND dialog = platform::GetDialogOver(covered_); dialog && !IsLoadingToast(dialog))
        covered_ = dialog;
    if (!platform::IsWindow(covered_))
        return;

    if (covered_ == main_window) {
        if (!main_cover_.emplace(show_next_on_hide))
            return;
        owner_ = main_cover_->GetOwner();
    } else {
        auto* cover = new CNothingWindow(CNothingWindow::PlayerCover);
        if (!CreateWindowLogged(*cover, covered_, L"ZQClientObscureCoverWindow", kPopupParentStyle, "CWindowCover"))
            return;
        cover->LieOver(covered_);
        own_cover_ = cover;
        owner_ = cover->GetHWND();
    }
    holds_input_ = true;
    if (CModalParentWindow* parent = FindModalParent(covered_))
        parent->DisableForModal();
    else
        HoldInput(covered_);
}

CWindowCover::~CWindowCover()
{
    GiveInputBack();
    if (!own_cover_)
        return;
    own_cover_->ShowWindow(false);
    own_cover_->PostMessage(WM_CLOSE); // what lay over it dies with it, and may be the caller
}

void CWindowCover::SetWindow(HWND window)
{
    if (main_cover_)
        main_cover_->SetWindow(window);
    else if (own_cover_)
        own_cover_->SetCoveredWindow(window);
}

void CWindowCover::GiveInputBack()
{
    if (!std::exchange(holds_input_, false))
        return;
    if (CModalParentWindow* parent = FindModalParent(covered_))
        parent->EnableAfterModal();
    else
        ReleaseInput(covered_);
    if (BelongsTo(focus_before_, covered_) && platform::IsWindowVisible(focus_before_))
        platform::SetFocus(focus_before_);
    else if (platform::IsWindowVisible(covered_))
        platform::SetFocus(covered_);
}
