#pragma once

#include <functional>

#include "uikit/core/WindowImplBase.h"

// The splash while the client gets ready. A WM_CLOSE with 0 goes on to the main window, any other way ends the client.
class CStartingWindow : public ui::WindowImplBase {
public:
    explicit CStartingWindow(std::function<void()> go_on) : go_on_(std::move(go_on)) {}

    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"StartingUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientStartingUI"; }

protected:
    void InitWindow() override;
    void OnFinalMessage(HWND window) override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT OnClose(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnCloseRequest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

private:
    void MoveThumb();

    std::function<void()> go_on_;
    ui::Control* progress_ = nullptr; // shown when the start takes long
    ui::Control* thumb_ = nullptr;
    int ticks_ = 0;
    int thumb_left_ = 0;
    int thumb_width_ = 130;
    bool ends_client_ = false;
};
