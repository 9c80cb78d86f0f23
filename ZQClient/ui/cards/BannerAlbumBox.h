#pragma once

#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/cards/InterfaceBanner.h"
#include "ZQClient/ui/windows/WantedPicture.h"
#include "uikit/controls/Button.h"

// One of the small posters in the carousel. It shows its banner when the mouse enters it.
class CBannerAlbumBox : public CCustomBaseBox {
public:
    explicit CBannerAlbumBox(CInterfaceBanner* listener = nullptr) : listener_(listener) {}

    bool CustomInit() override;
    void SetPos(ui::UiRect rect) override;
    void SetVisible(bool value) override;
    void Clear() override;

    void SetBannerItem(const channel::BannerItemStruct& item);
    const channel::BannerItemStruct& GetBannerItem() const { return item_; }
    bool SetTitleColor(bool silent); // lights it up and, unless silent, tells the row
    void Dim();
    void HandlePosterImage();

private:
    CInterfaceBanner* listener_; // the row that holds the card
    channel::BannerItemStruct item_;
    ui::ButtonBox* poster_ = nullptr;
    ui::Button* title_ = nullptr;
    bool is_poster_shown_ = false;
    CWantedPicture wanted_poster_;
};
