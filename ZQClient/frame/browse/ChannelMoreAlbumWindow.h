#pragma once

#include <functional>

#include "uikit/controls/Label.h"
#include "uikit/controls/ScrollableBox.h"
#include "uikit/core/WindowImplBase.h"

class CCustomBaseBox;
namespace channel {
struct HomeSectionStruct;
}

// All titles of a row, as a grid. It is only hidden when it is closed, and serves the next row.
class CChannelMoreAlbumWindow : public ui::WindowImplBaseSysCmdCloseThis {
public:
    // The cards tell where the row was shown.
    void FillAlbums(const channel::HomeSectionStruct& section, const CCustomBaseBox& row,
                    std::function<void()> on_close);
    void FitCards(int covered_width); // the width of the window that it covers; again whenever that has changed

    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"ChannelMoreAlbumUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ChannelMoreAlbumWindow"; }

protected:
    void InitWindow() override;
    LRESULT OnKeyDown(UINT message, WPARAM key, LPARAM lParam, bool& handled) override;
    LRESULT OnCloseRequest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

private:
    bool OnCloseBtnClicked();
    bool OnScrollChange();

    std::function<void()> on_close_;
    ui::Label* title_ = nullptr;
    ui::VScrollableBox* scrollbox_ = nullptr;
    ui::TileBox* client_ = nullptr;
};
