/*
 * Gives the membership dialogs their shared behaviour: a button that ends them with Accepted, a
 * watch for a change of user, and one toast at a time. The small dialogs at the end add only their
 * own way to Cancelled.
 */
#include "ZQClient/frame/vip/VipDialog.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"

namespace {

constexpr int kReminderStaysMs = 10'000;

} // namespace

void CVipDialog::InitWindow()
{
    if (accept_button_)
        WhenClicked(GetRoot(), accept_button_, [this] { End(Accepted); });
}

// A sign-out leaves viewer_ as it was. User 5, then 0, then 5 does nothing; 5, then 0, then 8 runs
// the action once, at 8. A first sign-in with nobody before doesn't run it.
void CVipDialog::WhenSomebodyElseSignsIn(std::function<void()> action)
{
    viewer_ = GetViewer().userId;
    WhenViewerChanges(*this, [this, action = std::move(action)](const ViewerChange& change) {
        const std::uint64_t before = viewer_;
        if (change.now.userId)
            viewer_ = change.now.userId;
        if (before && before != viewer_)
            action();
    });
}

void CVipDialog::ShowToast(const std::wstring& text_id, const std::wstring& text, int milliseconds)
{
    platform::DestroyWindow(toast_);
    auto* toast = new CToastWindow(text_id, text, milliseconds);
    toast->leaves_middle = true;
    toast_ = CToastWindow::Show(toast, GetHWND());
    RaiseToast();
}

void CVipDialog::RaiseToast()
{
    platform::SetWindowPos(toast_, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void CVipExpiredRetainBigWnd::OnOpened()
{
    EndAfter(*this, kReminderStaysMs, [this] { End(Cancelled); });
}

void CZimZimVIPSubscriptionMsgBox::InitWindow()
{
    // The base binds the confirm button, so an override has to call it.
    CVipDialog::InitWindow();
    WhenClicked(GetRoot(), L"cancel", [this] { End(Cancelled); });
}
