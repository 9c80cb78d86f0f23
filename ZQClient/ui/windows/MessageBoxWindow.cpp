/*
 * Asks a question in a window with its own loop and gives true for OK. Both forms of Ask go
 * through Run, which creates the box, keeps it centred while the window below changes, and waits
 * in DoModal. A button, Esc or a close request calls End, whose result travels with WM_CLOSE back
 * to the loop: 0 is OK, 1 is cancel. The callback runs inside End, so before Ask returns.
 */
#include "ZQClient/ui/windows/MessageBoxWindow.h"

#include "ZQClient/core/ModalParentWindow.h"
#include "ZQClient/ui/windows/PlaceWatcher.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"
#include "uikit/controls/Button.h"
#include "uikit/core/Ref.h"

namespace {

constexpr int kWidth = 437;
constexpr int kTextWidth = 341;
constexpr int kHeightWithoutText = 136;
constexpr int kExtraGap = 16;

// The parent is what the loop disables: a window or its object.
template <typename Parent>
bool Run(CMessageBoxWindow* box, HWND owner, Parent parent)
{
    const HWND window =
        CreateWindowLogged(*box, owner, L"ZQClientMsgBoxWindow", kPopupParentStyle, "CMessageBoxWindow::Ask")
            ? box->GetHWND()
            : nullptr;
    // The same answer as for a cancel, but on_cancel_ is not called.
    if (!window)
        return false;
    box->CenterWindow();
    CPlaceWatcher below;
    // The watcher lives until Run returns, which may be longer than the box does, so the reference
    // is tested before use.
    below.Watch(platform::GetOwner(window), [box = ui::Ref(box)] {
        if (box)
            box->CenterWindow();
    });
    // A window that was destroyed during the loop, perhaps with its owner, counts as not OK. From
    // here on the handle is used and not the box, which may be gone.
    const bool is_ok = box->DoModal(parent) == 0 && platform::IsWindow(window);
    platform::DestroyWindow(window);
    return is_ok;
}

} // namespace

CMessageBoxWindow::CMessageBoxWindow(int type, std::wstring text, std::wstring extra_text, std::wstring ok_text,
                                     std::wstring cancel_text, std::function<void()> on_ok,
                                     std::function<void()> on_cancel)
    : type_(type),
      text_(std::move(text)),
      extra_text_(std::move(extra_text)),
      ok_text_(std::move(ok_text)),
      cancel_text_(std::move(cancel_text)),
      on_ok_(std::move(on_ok)),
      on_cancel_(std::move(on_cancel))
{
}

bool CMessageBoxWindow::Ask(CMessageBoxWindow* box, HWND owner)
{
    return Run(box, owner, owner);
}

bool CMessageBoxWindow::Ask(CMessageBoxWindow* box, CModalParentWindow* owner)
{
    return Run(box, owner->GetParentHWND(), owner);
}

void CMessageBoxWindow::InitWindow()
{
    auto* label = GetRoot()->FindSubControl<ui::Label>(L"msg_box_text");
    auto* ok = GetRoot()->FindSubControl<ui::Button>(L"msg_box_btn_ok");
    auto* cancel = GetRoot()->FindSubControl<ui::Button>(L"msg_box_btn_cancel");
    if (!label || !ok || !cancel)
        return;

    if (!ok_text_.empty())
        ok->SetTextId(ok_text_);
    if (!cancel_text_.empty())
        cancel->SetTextId(cancel_text_);
    WhenClicked(*ok, [this] { End(0); });
    WhenClicked(*cancel, [this] { End(1); });
    cancel->SetFadeVisible(type_ != OkOnly);
    ok->SetFocus();

    label->SetTextId(text_);
    // A text 40 high gives 136 + 40 = 176; an extra text 20 high adds 20 + 16, which makes 212.
    int height = kHeightWithoutText + FitLabelToText(*label, kTextWidth).cy;
    auto* extra_label = dynamic_cast<ui::Label*>(FindControl(L"msg_box_text_ex"));
    ui::Control* extra_part = FindControl(L"ex_text_div");
    if (extra_label && extra_part && !extra_text_.empty()) {
        extra_part->SetFadeVisible(true);
        extra_label->SetTextId(extra_text_);
        height += FitLabelToText(*extra_label, kTextWidth).cy + kExtraGap;
    }
    // With SWP_NOMOVE the zeros for the position are ignored; the centring is left to Run.
    SetWindowPosXY(nullptr, 0, 0, kWidth, height, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE, true);
}

LRESULT CMessageBoxWindow::OnKeyDown(UINT, WPARAM key, LPARAM, bool& handled)
{
    handled = key == VK_ESCAPE;
    if (handled)
        End(1);
    return 0;
}

LRESULT CMessageBoxWindow::OnCloseRequest(UINT, WPARAM, LPARAM, bool&)
{
    End(1);
    return 0;
}

void CMessageBoxWindow::End(int result)
{
    // Copied, because the callback may run a loop of its own, which can handle the posted WM_CLOSE
    // and end this object meanwhile.
    const std::function<void()> callback = result == 0 ? on_ok_ : on_cancel_;
    platform::ShowWindow(GetHWND(), SW_HIDE);
    PostMessage(WM_CLOSE, static_cast<WPARAM>(result));
    if (callback)
        callback();
}
