/*
 * Shows short texts in small windows that fit themselves to the words. Show refuses an owner that
 * isn't on screen, creates the window, places it and shows it without taking the focus. InitWindow
 * measures the label and sizes the window from it, and CenterOnParent needs that size to find the
 * corner.
 */
#include "ZQClient/ui/windows/ToastWindow.h"

#include <algorithm>

#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Dialogs.h"
#include "platform/window/Window.h"

namespace {

constexpr int kBelowLoadingToast = 84; // from the middle
constexpr int kToastWidth = 168;
constexpr int kLineStep = 4;
constexpr ui::CSize kSmallest{100, 38};
constexpr ui::CSize kPadding{32, 16};
constexpr int kIconToastWidth = 144;
constexpr int kIconToastPadding = 80;
constexpr UINT kResize = SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE;

} // namespace

CToastWindow::CToastWindow(std::wstring text_id, std::wstring text, int duration)
    : text_id_(std::move(text_id)), text_(std::move(text))
{
    // The default of -1, and 0 too, leave the duration of the base class.
    if (duration > 0)
        duration_ = duration;
}

HWND CToastWindow::Show(HWND owner, const std::wstring& text_id, const std::wstring& text, int duration, HWND over)
{
    return Show(new CToastWindow(text_id, text, duration), owner, over);
}

HWND CToastWindow::Show(CToastWindow* toast, HWND owner, HWND over)
{
    if (!IsOnScreen(owner)) {
        // Show takes the toast over: it must come from new, and the caller mustn't touch it after
        // a null result.
        delete toast;
        return nullptr;
    }
    if (!CreateWindowLogged(*toast, owner, L"ZQClientToastWindow", kPopupStyle, "CToastWindow::Show"))
        return nullptr;
    platform::LieOverAll(toast->GetHWND()); // to be read whatever covers the window
    toast->CenterOnParent(over);
    toast->ShowWindow(true, false);
    return toast->GetHWND();
}

void CToastWindow::CenterOnParent(HWND target)
{
    if (!target)
        target = platform::GetParent(GetHWND());
    if (!platform::IsWindow(target)) {
        CenterWindow();
        return;
    }
    const ui::CPoint middle = ui::UiRect(platform::GetWindowRect(target)).GetCenter();
    const ui::CSize size = GetWindowPos().GetSize();
    // Half the height is added so that the top edge is 84 below the middle at any height: a toast
    // 40 high has its centre at 84 + 20 = 104.
    const ui::CPoint center{middle.x, leaves_middle ? middle.y + kBelowLoadingToast + size.cy / 2 : middle.y};
    const ui::CPoint corner = ui::UiRect(platform::MonitorFromPoint(middle).work_area).PlaceInside(size, center);
    SetWindowPosXY(nullptr, corner.x, corner.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void CToastWindow::ShowWindow(bool show, bool take_focus)
{
    CLoginSucceedTipWindow::ShowWindow(show, take_focus);
    if (show)
        Paint();
}

void CToastWindow::InitWindow()
{
    auto* tip = GetRoot()->FindSubControl<ui::Label>(L"toast_tip");
    if (!tip)
        return;
    if (text_.empty())
        tip->SetTextId(text_id_);
    else
        tip->SetText(text_);
    ui::CSize text = FitLabelToText(*tip, kToastWidth);
    // Lines of about the same length: no word stands alone in the last one.
    for (ui::CSize narrower = text; narrower.cy == text.cy && narrower.cx > kLineStep;) {
        // Keeps the last width that needed no further line. A text of 168 by 40 that is still 40
        // high at 164 and 160, but 60 at 156, ends as 160 by 40, in a window of 192 by 56.
        text = narrower;
        narrower = FitLabelToText(*tip, text.cx - kLineStep);
        // A label that gets no narrower, as with one long word, would otherwise be tried at the
        // same width for ever.
        if (narrower.cx >= text.cx)
            break;
    }
    // The label still has the size of the last try, which may have been refused; now it fills the
    // window instead.
    tip->SetFixedWidth(ui::kStretch);
    tip->SetFixedHeight(ui::kStretch);
    SetWindowPosXY(nullptr, 0, 0, std::max(kSmallest.cx, text.cx + kPadding.cx),
                   std::max(kSmallest.cy, text.cy + kPadding.cy), kResize);
}

void CToastWithIconWindow::InitWindow()
{
    auto* tip = GetRoot()->FindSubControl<ui::Label>(L"toast_tip");
    auto* icon = GetRoot()->FindSubControl<ui::Label>(L"toast_icon");
    if (!tip || !icon)
        return;
    tip->SetTextId(text_id_);
    const ui::CSize text = FitLabelToText(*tip, 1920);
    tip->SetFixedWidth(ui::kStretch);
    if (noIcon)
        icon->GetParent()->SetVisible(false);
    else
        icon->SetBkImage(L"main/toast_success.png");
    // A text 50 wide would give 130 and so gets the least width, 144; one of 100 gives 180.
    SetWindowPosXY(nullptr, 0, 0, std::max(kIconToastWidth, text.cx + kIconToastPadding), noIcon ? 72 : 144, kResize);
}
