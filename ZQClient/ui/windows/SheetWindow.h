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
        platform::SetWindowPos(GetHWND(), nullptr, below.left + (below.GetWidth() - width) / 2, below.top + kAbove,
                               width, below.GetHeight() - kAbove, SWP_NOZORDER | SWP_NOACTIVATE);
    }
};
