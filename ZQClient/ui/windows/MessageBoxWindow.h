#pragma once

#include <functional>
#include <string>

#include "ZQClient/ui/windows/ModalWindow.h"

// Asks the viewer to confirm something. DoModal gives 0 for OK and 1 for cancel or a closed box; Ask does all of it.
class CMessageBoxWindow : public ui::WindowImplBaseSysCmdCloseThis, public CModalWindow {
public:
    enum Type { OkOnly = 0, OkCancel = 2 };

    // All texts are language ids; an empty one keeps what the skin says, and the extra text away.
    explicit CMessageBoxWindow(std::wstring text) : text_(std::move(text)) {}
    CMessageBoxWindow(int type, std::wstring text, std::wstring extra_text, std::wstring ok_text,
                      std::wstring cancel_text, std::function<void()> on_ok, std::function<void()> on_cancel);

    // Runs the box over the middle of a window, which is disabled meanwhile. True for OK.
    static bool Ask(CMessageBoxWindow* box, HWND owner);
    static bool Ask(CMessageBoxWindow* box, CModalParentWindow* owner);

    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"MessageBoxUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientMessageBoxFrame"; }
    HWND GetHWND() const override { return Window::GetHWND(); }

protected:
    void InitWindow() override;
    LRESULT OnCloseRequest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnKeyDown(UINT message, WPARAM key, LPARAM lParam, bool& handled) override;

private:
    void End(int result);

    int type_ = OkCancel;
    std::wstring text_;
    std::wstring extra_text_;
    std::wstring ok_text_;
    std::wstring cancel_text_;
    std::function<void()> on_ok_;
    std::function<void()> on_cancel_;
};
