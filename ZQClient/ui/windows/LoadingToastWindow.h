#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ZQClient/ui/windows/ModalWindow.h"

// Says that something is being loaded. It stays until its owner closes it with WM_CLOSE, or the viewer does.
class CLoadingToastWindow : public ui::WindowImplBaseSysCmdCloseThis, public CModalWindow {
public:
    using Callback = std::function<void()>;

    CLoadingToastWindow(bool closable, std::wstring text_id, Callback on_close);

    // Called when the viewer closes the toast, and only then: first the owner's own step, then who waits, in their
    // order.
    Callback on_closed;
    std::vector<Callback> close_callbacks;

    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"LoadingToastUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientLoadingToastUI"; }
    HWND GetHWND() const override { return Window::GetHWND(); }
    void ShowWindow(bool show = true, bool take_focus = true) override;

protected:
    void InitWindow() override;
    HWND GetCloseParent(HWND window) const override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT OnCloseRequest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnKeyDown(UINT message, WPARAM key, LPARAM lParam, bool& handled) override;

private:
    void CloseByViewer();

    bool closable_;
    std::wstring text_id_;
};

// What lies over one would go with it.
bool IsLoadingToast(HWND window);
