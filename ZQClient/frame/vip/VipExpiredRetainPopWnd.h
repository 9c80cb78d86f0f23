#pragma once

#include <functional>

#include "uikit/core/WindowImplBase.h"

// A banner at the foot of the main window: the membership has ended. Either button closes it.
class CVipExpiredRetainPopWnd : public ui::WindowImplBaseSysCmdCloseThis {
public:
    explicit CVipExpiredRetainPopWnd(std::function<void()> on_renew) : on_renew_(std::move(on_renew)) {}

    std::wstring GetSkinFolder() const override { return L"main/vip"; }
    std::wstring GetSkinFile() const override { return L"VipExpiredRetainPopWnd.xml"; }
    std::wstring GetWindowClassName() const override { return L"VipExpiredRetainPopWndClass"; }

private:
    void InitWindow() override;
    LRESULT OnCloseRequest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;
    LRESULT OnClose(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

    std::function<void()> on_renew_;
};
