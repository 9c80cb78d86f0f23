#pragma once

#include "ZQClient/ui/cards/AlbumMarks.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/cards/InterfaceBanner.h"
#include "ZQClient/ui/cards/PagedStrip.h"

// The lower part of the carousel: what the shown banner is about, and the small posters of all.
class CHBannerAlbumCardBox : public CCustomBaseBox, public CInterfaceBanner {
public:
    bool CustomInit() override;
    void SetPos(ui::UiRect rect) override;
    void LoadVisibleImages() override;
    void ResetContent() override;
    void Clear() override;
    void OnBannerChanged(const channel::BannerItemStruct& item) override { SetBannerAlbum(item); }

    void SetListener(CInterfaceBanner* listener) { listener_ = listener; }
    void SetCardData(const channel::BannerListStruct& list);
    void SetBannerAlbum(const channel::BannerItemStruct& item); // shows the item of one of its cards
    void ShowNext();                                            // after the last the first
    void ShowAlbum(std::uint64_t id);                           // if it has that one
    int GetCurrent() const { return current_; }                 // -1: none
    int GetTextTop() const { return title_ ? title_->GetPos().top : 0; }

private:
    void AddBannerAlbum(const channel::BannerItemStruct& item, int index);
    void ClearTexts();

    CInterfaceBanner* listener_ = nullptr; // the carousel
    channel::BannerListStruct list_;
    int current_ = -1;

    ui::Label* title_ = nullptr;
    ui::Label* tags_ = nullptr;
    ui::Label* desc_ = nullptr;
    ui::HBox* strip_ = nullptr;
    CRankStrip rank_;
    CPagedStrip pages_;
};
