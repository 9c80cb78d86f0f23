#pragma once

#include "uikit/core/WindowImplBase.h"

// The shadow of another window, in a window of its own behind it. It follows only when it is told to.
class CShadowWindow : public ui::WindowImplBase {
public:
    void SetShadowedWindow(HWND window) { shadowed_window_ = window; }
    void UpdatePosition();

    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"ShadowUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientWindowShadow"; }
    void ShowWindow(bool show = true, bool take_focus = true) override;

private:
    HWND shadowed_window_ = nullptr;
};
