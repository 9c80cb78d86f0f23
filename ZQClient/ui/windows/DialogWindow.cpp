/*
 * Keeps a dialog open over a dimmed window without running a loop. Open makes the cover, then the
 * native window, places it, follows the window below and takes the keyboard. Two ways lead out:
 * End gives the result directly, CancelLater posts it as Cancelled, and has_ended_ lets the first
 * of them win, so that the maker hears once. Confirm takes another road and posts a task in which
 * a message box runs its own loop.
 */
#include "ZQClient/ui/windows/DialogWindow.h"

#include <glog/logging.h>

#include <algorithm>
#include <utility>

#include "ZQClient/ui/windows/MessageBoxWindow.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/WindowCover.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"
#include "platform/window/Dialogs.h"
#include "platform/window/Window.h"
#include "utility/String.h"

CDialogWindow::CDialogWindow() = default;
CDialogWindow::~CDialogWindow() = default;

bool CDialogWindow::Open(HWND over, OnResult on_result, const Options& options)
{
    on_result_ = std::move(on_result);
    cover_ = std::make_unique<CWindowCover>(over, options.show_next_on_hide);
    if (!*cover_) {
        // CancelLater moves the callback into its own task, so it does not need this object, which
        // the second task deletes. Deleting at once would take the object from under a caller that
        // still uses it after Open.
        CancelLater();
        // Otherwise the last message of its native window does that.
        nbase::PostTaskToThread(uthread::UI, [this] { delete this; });
        return false;
    }
    covered_ = cover_->GetCovered();
    const std::wstring name = options.name.empty() ? GetWindowClassName() : options.name;
    if (!CreateWindowLogged(*this, cover_->GetOwner(), name, kPopupParentStyle, "CDialogWindow::Open"))
        CancelLater();
    // True after a failed creation, and also when something ended the dialog while it was being
    // created. In both cases cover_ is empty by now, and SetWindow below would go through a null
    // pointer.
    if (has_ended_)
        return false;

    LOG(INFO) << "CDialogWindow::Open " << utility::string::ws2s(name)
              << (IsUninvited() ? " opens by itself" : " opens");
    cover_->SetWindow(GetHWND());
    for (const wchar_t* button : {L"close", L"close_btn", L"wnd_close"}) {
        if (ui::Control* control = FindControl(button))
            WhenClicked(*control, [this] { OnCloseWish(); });
    }
    platform::SetShadowMargin(GetHWND(), GetShadowCorner());
    Place(GetContentRect(covered_));
    below_.Watch(covered_, [this] { Place(GetContentRect(covered_)); });
    ShowWindow();
    HoldClicks(GetHWND());
    platform::SetFocus(GetHWND());
    OnOpened();
    if (!IsUninvited()) // which would otherwise put Enter on a button
        GoOnByKey();
    return true;
}

void CDialogWindow::Place(const ui::UiRect& below)
{
    const ui::UiRect screen = platform::MonitorFromWindow(covered_).work_area;
    const ui::UiRect shadow = GetShadowCorner();
    ui::CSize size = GetContentRect(GetHWND()).GetSize();
    size.cx = std::min(size.cx, screen.GetWidth()); // or its cross and its main button would be out of reach
    const ui::CPoint corner = screen.PlaceInside(size, below.GetCenter());
    // The native window is larger than its content by the shadow: content of 400 by 300 with a
    // shadow of 10 on each side gives a window of 420 by 320, whose corner lies 10 to the left of
    // and above the content's.
    platform::SetWindowPos(GetHWND(), nullptr, corner.x - shadow.left, corner.y - shadow.top,
                           size.cx + shadow.left + shadow.right, size.cy + shadow.top + shadow.bottom,
                           SWP_NOZORDER | SWP_NOACTIVATE);
}

void CDialogWindow::End(int result)
{
    if (std::exchange(has_ended_, true))
        return;
    platform::ShowWindow(GetHWND(), SW_HIDE);
    GiveInputBack();
    PostMessage(WM_CLOSE);
    // Cover and callback move into locals, so nothing of this object is touched once the callback
    // runs.
    const std::unique_ptr<CWindowCover> cover = std::move(cover_);
    if (const OnResult on_result = std::exchange(on_result_, {}))
        on_result(result);
}

// For ends that come while Open is still running or the native window is dying: the callback runs
// from a task, not inside them. After End it does nothing.
void CDialogWindow::CancelLater()
{
    if (std::exchange(has_ended_, true))
        return;
    GiveInputBack();
    cover_.reset();
    if (on_result_)
        nbase::PostTaskToThread(uthread::UI, [on_result = std::move(on_result_)] { on_result(Cancelled); });
}

void CDialogWindow::GiveInputBack()
{
    below_.Stop();
    if (cover_)
        cover_->GiveInputBack();
}

LRESULT CDialogWindow::OnKeyDown(UINT, WPARAM key, LPARAM, bool& handled)
{
    handled = key == VK_ESCAPE;
    if (handled)
        OnCloseWish();
    return 0;
}

LRESULT CDialogWindow::OnCloseRequest(UINT, WPARAM, LPARAM, bool&)
{
    OnCloseWish();
    return 0;
}

// Not the toolkit's way, which would take the focus from a window that has followed this one.
LRESULT CDialogWindow::OnClose(UINT, WPARAM, LPARAM, bool&)
{
    // The usual course passes here twice: a first WM_CLOSE leads to End, which posts another one,
    // and that one destroys the window.
    if (has_ended_)
        platform::DestroyWindow(GetHWND());
    else
        End(Cancelled);
    return 0;
}

void CDialogWindow::OnFinalMessage(HWND window)
{
    // Has an effect when the window died without End. It comes first, since the base may delete
    // this object.
    CancelLater();
    WindowImplBaseSysCmdCloseThis::OnFinalMessage(window);
}

void Confirm(HWND over, Question question, std::function<void()> on_yes, std::function<void()> on_no)
{
    // The cover comes at once, against a second click; the box's loop must not run below the caller.
    auto cover = std::make_shared<CWindowCover>(over);
    nbase::PostTaskToThread(uthread::UI, [=]() mutable {
        // A window that went away before the task ran, or a box that could not be made, counts as
        // a no, so on_no runs then too.
        const bool yes = platform::IsWindow(cover->GetOwner()) &&
                         CMessageBoxWindow::Ask(new CMessageBoxWindow(CMessageBoxWindow::OkCancel, question.text,
                                                                      question.extra_text, question.yes_text,
                                                                      question.no_text, {}, {}),
                                                cover->GetOwner());
        cover.reset();
        if (const auto& then = yes ? on_yes : on_no)
            then();
    });
}
