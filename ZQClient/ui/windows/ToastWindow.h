#pragma once

#include <string>

#include "ZQClient/ui/windows/LoginSucceedTipWindow.h"

// A few words over a window that go away by themselves.
class CToastWindow : public CLoginSucceedTipWindow {
public:
    // The text itself wins over the language id. A duration above 0 replaces the two seconds.
    CToastWindow(std::wstring text_id, std::wstring text, int duration = -1);

    // Creates and shows a toast over the middle of its owner, or of another window. It leaves the keys where they are.
    // None, and no toast, while its owner can't be seen: the words would be stale by then.
    static HWND Show(HWND owner, const std::wstring& text_id, const std::wstring& text = {}, int duration = -1,
                     HWND over = nullptr);
    static HWND Show(CToastWindow* toast, HWND owner, HWND over = nullptr);

    bool leaves_middle = false;       // to a loading toast that is there, or may come; set before it shows
    void CenterOnParent(HWND target); // its owner when there is none

    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"ToastUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientToastUI"; }
    void ShowWindow(bool show = true, bool take_focus = true) override;

protected:
    void InitWindow() override;

    std::wstring text_id_;
    std::wstring text_;
};

// The same with a picture above the text, or only higher.
class CToastWithIconWindow : public CToastWindow {
public:
    using CToastWindow::CToastWindow;
    int noIcon = 0; // set before the window is created

    std::wstring GetSkinFile() const override { return L"ToastWithIconUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientToastWithIconUI"; }

protected:
    void InitWindow() override;
};
