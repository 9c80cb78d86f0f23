#pragma once

#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/cards/InterfaceBanner.h"
#include "ZQClient/ui/windows/WantedPicture.h"
#include "uikit/controls/Button.h"

class BannerVBox;
class CHBannerAlbumCardBox;

// The carousel at the top of a channel page. The page fills it and turns it on by its timer:
//
//     banner->SetBannerData(list); // shows the first one
//     banner->AdjustToScreen(window_width, window_height);
//     platform::SetTimer(main_window, kBannerTimer, kBannerPeriod); // each time: banner->ShowNext()
class CBannerBox : public CCustomBaseBox, public CInterfaceBanner {
public:
    std::wstring GetType() const override { return L"BannerBox"; }

    bool CustomInit() override;
    void SetPos(ui::UiRect rect) override; // keeps the carousel twice as wide as high
    void ResetContent() override;
    void Clear() override;
    void AdjustToScreen(int width, int height) override;
    void OnBannerChanged(const channel::BannerItemStruct& item) override;

    void SetBannerData(const channel::BannerListStruct& list);
    void ShowNext();
    CHBannerAlbumCardBox* GetRow() const { return row_; }
    int GetTextTop() const; // below the top of the carousel; 0 until it has its place

private:
    BannerVBox* background_ = nullptr;
    CHBannerAlbumCardBox* row_ = nullptr;
    ui::ButtonBox* button_ = nullptr;
    channel::BannerItemStruct item_;
    CWantedPicture wanted_background_;
};

// What a click on a banner does: opens its link, or plays its album.
bool ActivateBannerItem(const CCustomBaseBox& box, const channel::BannerItemStruct& item);
// Background and small poster of a banner are the same file.
std::string GetBannerPictureUrl(const std::string& url);
