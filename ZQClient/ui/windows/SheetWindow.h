#pragma once

#include "ZQClient/ui/windows/DialogWindow.h"
#include "platform/window/Window.h"

// A dialog of its own width that stands on the lower edge of the window below and reaches nearly to its top.
class CSheetWindow : public CDialogWindow {
protected:
    void Place(const ui::UiRect& below) override
    {
        constexpr int kAbove = 80;
        const int width = ui::UiRect(platform::GetWindowRect(GetHWND())).GetWidth();
        const ui::UiRect screen = platform::MonitorFromWindow(GetCovered()).work_area;
        const int left = screen.PlaceInside({width, 0}, below.GetCenter()).x;
        platform::SetWindowPos(GetHWND(), nullptr, left, below.top + kAbove, width, below.GetHeight() - kAbove,
                               SWP_NOZORDER | SWP_NOACTIVATE);
    }
};
