#pragma once

#include "ZQClient/data/channel/FollowingStruct.h"
#include "ZQClient/ui/cards/AlbumBox.h"
#include "uikit/controls/ScrollableBox.h"

// A title that the viewer follows, with how far it was watched. A click goes on from there.
class CFollowingAlbumBox : public CAlbumBox {
public:
    bool CustomInit() override;
    void SetDrama(const channel::FollowingDramaStruct& drama);
    void SetItemSize(ui::CSize size) override;
    void ShowRankInfo(bool show) override;

protected:
    std::string GetPosterUrlSuffix() const override;
    std::wstring GetPosterFolder() const override;

private:
    bool OnResumeClick();

    channel::HistoryAlbumStruct stop_; // where the viewer stopped
    ui::HBox* strip_box_ = nullptr;
    CRankStrip strip_;
};

// A row of the following page: a title, and cards that two buttons move one by one.
class CFollowingCardBox : public CCustomBaseBox {
public:
    bool CustomInit() override;
    void SetTitle(const std::wstring& title);
    void AddAlbumBox(CAlbumBox* card); // builds it and tells it where it is shown
    bool SetDramas(const std::vector<channel::FollowingDramaStruct>& dramas); // in place of all; see RenewCards
    void LayoutForSize(ui::CSize card, int columns);
    void LoadVisibleImages() override;

private:
    void ScrollTo(int first, bool animate);

    ui::Label* title_ = nullptr;
    ui::HScrollableBox* strip_ = nullptr;
    ui::Control* left_btn_ = nullptr;
    ui::Control* right_btn_ = nullptr;
    int step_ = 0; // a card and the gap beside it
    int columns_ = 1;
    int first_ = 0; // of the cards in view
};
