#pragma once

#include "uikit/core/WindowImplBase.h"

// Stands for a page that is being loaded: its grey shapes, a ring when that takes longer than a moment, and a
// sentence when the service keeps silent.
class CChannelPageLoadingWindow : public ui::WindowImplBase {
public:
    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"ChannelPageDefaultUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientChannelLoadingPageFrame"; }

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void FitShapes(ui::CSize size);

    ui::Control* banner_ = nullptr;
    ui::Box* cards_ = nullptr;
    ui::Control* loading_parent_box_ = nullptr;
    ui::Control* empty_parent_box_ = nullptr;
    ui::Control* ring_ = nullptr;
};
