/*
 * Lays a coloured window over the content of another one and keeps it there. LieOver takes over
 * the shape and place of the window below, and a watcher repeats the placing when that window
 * moves or changes its size. A WM_CLOSE destroys the cover, but the system's close command only
 * goes on to the window set with SetCoveredWindow.
 */
#include "ZQClient/ui/windows/NothingWindow.h"

#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Dialogs.h"
#include "platform/window/Window.h"
#include "uikit/controls/Box.h"

namespace {

// A dialog has its round corners from its window or from its ground, which in a sheet reaches below the window's edge.
void TakeShape(ui::Control& veil, const ui::Window& dialog)
{
    const ui::Control* ground = dialog.GetRoot() ? dialog.GetRoot()->GetItemAt(0) : nullptr;
    // The bottom margin comes along with the round corners, so that the veil ends where the ground
    // does.
    if (ground && ground->GetBorderRound() != ui::CSize()) {
        veil.SetBorderRound(ground->GetBorderRound());
        veil.SetMargin({0, 0, 0, ground->GetMargin().bottom});
    } else {
        veil.SetBorderRound(dialog.GetRoundCorner());
    }
}

} // namespace

void CNothingWindow::InitWindow()
{
    if (ui::Control* veil = FindControl(L"veil"); veil && kind_ != MainCover)
        veil->SetBkColor(L"black50");
}

void CNothingWindow::LieOver(HWND window)
{
    const auto place = [this, window](UINT flags) {
        const ui::UiRect below = GetContentRect(window);
        platform::SetWindowPos(GetHWND(), HWND_TOP, below.left, below.top, below.GetWidth(), below.GetHeight(),
                               SWP_NOACTIVATE | SWP_NOOWNERZORDER | flags);
    };
    const ui::Window* covered = ui::Window::FromHandle(window);
    if (ui::Control* veil = FindControl(L"veil"); veil && covered && kind_ != MainCover)
        TakeShape(*veil, *covered);
    // Later moves leave the order of the windows alone, or the cover would climb over what has
    // opened above it.
    below_.Watch(window, [place] { place(SWP_NOZORDER); });
    platform::LieOverAll(GetHWND());
    platform::EnableWindow(GetHWND(), false); // a click goes to what lies above, and leaves that its keys
    place(SWP_SHOWWINDOW);
    Paint();
}

LRESULT CNothingWindow::OnClose(UINT, WPARAM, LPARAM, bool&)
{
    platform::DestroyWindow(GetHWND());
    return 0;
}

LRESULT CNothingWindow::OnSysCommand(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // The system uses the low four bits itself: 0xF063 is SC_CLOSE, 0xF060, as well.
    if ((wParam & 0xFFF0) != SC_CLOSE)
        return WindowImplBase::OnSysCommand(message, wParam, lParam, handled);
    if (platform::IsWindowVisible(covered_window_))
        platform::PostMessage(covered_window_, WM_SYSCOMMAND, SC_CLOSE, lParam);
    return 0;
}
