#pragma once

#include "ZQClient/ui/windows/DialogWindow.h"
#include "platform/window/Window.h"

// A dialog of its own width that stands on the lower edge of the window below and reaches nearly to its top, as far as
// that lies on the screen.
class CSheetWindow : public CDialogWindow {
protected:
    void Place(const ui::UiRect& below) override
    {
        constexpr int kAbove = 80;
        const int width = ui::UiRect(platform::GetWindowRect(GetHWND())).GetWidth();
        const ui::CSize size{width, below.GetHeight() - kAbove};
        const ui::UiRect screen = platform::MonitorFromWindow(GetCovered()).work_area;
        const ui::CPoint corner = screen.PlaceInside(size, {below.GetCenter().x, below.top + kAbove + size.cy / 2});
        platform::SetWindowPos(GetHWND(), nullptr, corner.x, corner.y, size.cx, size.cy, SWP_NOZORDER | SWP_NOACTIVATE);
    }
};
