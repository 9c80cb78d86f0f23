#pragma once

#include "ZQClient/ui/windows/DialogWindow.h"
#include "uikit/controls/Label.h"
#include "uikit/controls/ScrollableBox.h"

class CCustomBaseBox;
namespace channel {
struct HomeSectionStruct;
}

// All titles of a row, as a grid that stands on the lower edge of the main window.
class CChannelMoreAlbumWindow : public CDialogWindow {
public:
    // Once it is open. The cards tell where the row was shown.
    void FillAlbums(const channel::HomeSectionStruct& section, const CCustomBaseBox& row);

    std::wstring GetSkinFile() const override { return L"ChannelMoreAlbumUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ChannelMoreAlbumWindow"; }

protected:
    void InitWindow() override;
    void Place(const ui::UiRect& below) override;

private:
    void OnScrollChange();
    void FitCards(int main_width);

    ui::Label* title_ = nullptr;
    ui::TileBox* client_ = nullptr;
};
