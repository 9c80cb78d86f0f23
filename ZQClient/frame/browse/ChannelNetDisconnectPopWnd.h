#pragma once

#include <functional>

#include "uikit/controls/Label.h"
#include "uikit/core/WindowImplBase.h"

// A strip above the lower edge of the main window: the page did not load, try again.
class CChannelNetDisconnectPopWnd : public ui::WindowImplBase {
public:
    std::function<void()> try_again;
    void Explain(const wchar_t* text_id); // why it did not load

    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"ChannelNetDisconnectUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ChannelNetDisconnectWndClass"; }

protected:
    void InitWindow() override;

private:
    ui::Label* reason_ = nullptr;
    ui::Label* action_ = nullptr;
};
