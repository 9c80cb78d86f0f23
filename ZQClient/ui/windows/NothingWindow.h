#pragma once

#include "ZQClient/ui/windows/PlaceWatcher.h"
#include "uikit/core/WindowImplBase.h"

// Shows nothing but a see-through colour: what dims a window while another one is open over it.
class CNothingWindow : public ui::WindowImplBase {
public:
    enum Kind { MainCover = 1, PlayerCover = 2, PayCover = 3 };

    explicit CNothingWindow(int kind) : kind_(kind) {}

    // Shows it over all of that window but its shadow, and keeps it so when that changes its place or size.
    void LieOver(HWND window);
    // The window above it gets the system's wish to close.
    void SetCoveredWindow(HWND window) { covered_window_ = window; }

    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"NothingUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientNothingWindow"; }

protected:
    void InitWindow() override;
    LRESULT OnClose(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnSysCommand(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

private:
    int kind_;
    HWND covered_window_ = nullptr;
    CPlaceWatcher below_;
};
