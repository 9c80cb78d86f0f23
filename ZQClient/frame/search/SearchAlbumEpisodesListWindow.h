#pragma once

#include <vector>

#include "ZQClient/data/search/SearchStruct.h"
#include "ZQClient/frame/search/TabRows.h"
#include "ZQClient/ui/cards/SearchActions.h"
#include "ZQClient/ui/windows/DialogWindow.h"

// All episodes of a result of the search, fifty on a page. A click on one plays it.
class CSearchAlbumEpisodesListWindow : public CDialogWindow {
public:
    CSearchAlbumEpisodesListWindow(SearchedAlbum album, std::vector<search::SearchAlbumEpisodeInfo> episodes);

    std::wstring GetSkinFolder() const override { return L"main/search"; }
    std::wstring GetSkinFile() const override { return L"SearchAlbumEpisodeListUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientSearchAlbumEpisodeListUI"; }

private:
    void InitWindow() override;
    void FillEpisodeGrid(std::size_t first);

    SearchedAlbum album_;
    std::vector<search::SearchAlbumEpisodeInfo> episodes_;
    CTabRows tabs_{520, 24};
    ui::Box* client_ = nullptr;
};
