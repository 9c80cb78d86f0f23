#include "ZQClient/ui/windows/NothingWindow.h"

#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"
#include "uikit/controls/Box.h"

void CNothingWindow::InitWindow()
{
    if (kind_ == MainCover)
        GetRoot()->SetBkColor(L"#CC141516");
    else if (kind_ == PlayerCover || kind_ == PayCover)
        GetRoot()->SetBkColor(L"black50");
}

void CNothingWindow::LieOver(HWND window)
{
    const auto place = [this, window](UINT flags) {
        const ui::UiRect below = GetContentRect(window);
        platform::SetWindowPos(GetHWND(), HWND_TOP, below.left, below.top, below.GetWidth(), below.GetHeight(),
                               SWP_NOACTIVATE | SWP_NOOWNERZORDER | flags);
    };
    if (GetRoot() && GetContentRect(window) != ui::UiRect(platform::GetWindowRect(window)))
        GetRoot()->SetAttribute(L"borderround", L"24,24"); // what floats has round corners
    below_.Watch(window, [place] { place(SWP_NOZORDER); });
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
    if ((wParam & 0xFFF0) != SC_CLOSE)
        return WindowImplBase::OnSysCommand(message, wParam, lParam, handled);
    if (platform::IsWindowVisible(covered_window_))
        platform::PostMessage(covered_window_, WM_SYSCOMMAND, SC_CLOSE, lParam);
    return 0;
}
