#pragma once

#include <vector>

#include "ZQClient/ui/windows/MouseSenseBaseWindow.h"

namespace platform {
struct TrayMenuEntry;
}

// The menu of the tray icon, where the tray does not show it by itself. It hides itself when the mouse leaves it.
class CTrayMenuWindow : public CMouseSenseBaseWindow {
public:
    static std::vector<platform::TrayMenuEntry> Entries(); // of either

    std::wstring GetSkinFile() const override { return L"TrayMenuUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientTrayMenuUI"; }

protected:
    void InitWindow() override;
};
