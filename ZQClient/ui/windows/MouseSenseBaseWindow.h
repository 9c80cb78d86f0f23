#pragma once

#include "uikit/core/WindowImplBase.h"

// The base of small pop-ups that hide when the mouse leaves them or something else gets the focus.
class CMouseSenseBaseWindow : public ui::WindowImplBase {
public:
    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"NothingUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientSearchHistoryFrame"; }

protected:
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    bool tracks_mouse_ = false;
};
