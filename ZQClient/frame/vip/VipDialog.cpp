#include "ZQClient/frame/vip/VipDialog.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "uikit/core/TimerQueue.h"

namespace {

constexpr unsigned kReminderStaysMs = 10'000;

} // namespace

void CVipDialog::InitWindow()
{
    if (accept_button_)
        WhenClicked(GetRoot(), accept_button_, [this] { End(Accepted); });
}

void CVipDialog::WhenSomebodyElseSignsIn(std::function<void()> action)
{
    CLoginInterface* login = GetLoginInterface();
    const std::uint64_t viewer = login ? login->GetUserInfo().userId : 0;
    WhenViewerChanges(*this, [action = std::move(action), viewer](const ViewerChange& change) {
        if (viewer && change.now.userId && change.now.userId != viewer)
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
    ui::TimerQueue::Instance()->AddTimer(
        GetWeakFlag(), [this] { End(Cancelled); }, kReminderStaysMs);
}

void CZimZimVIPSubscriptionMsgBox::InitWindow()
{
    CVipDialog::InitWindow();
    WhenClicked(GetRoot(), L"cancel", [this] { End(Cancelled); });
}
