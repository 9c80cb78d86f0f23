#pragma once

#include "ZQClient/ui/windows/MouseSenseBaseWindow.h"

// The menu of the tray icon. It hides itself when the mouse leaves it.
class CTrayMenuWindow : public CMouseSenseBaseWindow {
public:
    std::wstring GetSkinFile() const override { return L"TrayMenuUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientTrayMenuUI"; }

protected:
    void InitWindow() override;
};
