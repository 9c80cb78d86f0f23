/*
 * Dims a window and puts a loading toast over it, until Dismiss takes the toast away and the
 * destructor ends the dimming.
 */
#include "ZQClient/ui/windows/LoadingCover.h"

#include <utility>

#include "ZQClient/ui/windows/LoadingToastWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"

CLoadingCover::CLoadingCover(HWND window, std::function<void()> on_cancel, const wchar_t* text_id) : cover_(window)
{
    if (!cover_)
        return;
    auto* toast = new CLoadingToastWindow(on_cancel != nullptr, text_id, ToWeakCallback(on_cancel));
    // On failure toast_ stays null, and the object tests false.
    if (!CreateWindowLogged(*toast, cover_.GetOwner(), L"ZQClientLoadingToastWindow", kPopupStyle, "CLoadingCover"))
        return;
    toast_ = toast->GetHWND();
    cover_.SetWindow(toast_);
    toast->CenterWindow();
    toast->ShowWindow();
}

void CLoadingCover::Dismiss()
{
    platform::ShowWindow(toast_, SW_HIDE);
    // The member is emptied before the call, so the Dismiss in the destructor finds nothing left
    // to destroy.
    platform::DestroyWindow(std::exchange(toast_, nullptr));
    cover_.GiveInputBack();
}
