#pragma once

#include <algorithm>
#include <map>
#include <string>

#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/cards/InterfaceBanner.h"
#include "ZQClient/ui/windows/WantedPicture.h"
#include "uikit/controls/Button.h"

class BannerVBox;
class CHBannerAlbumCardBox;

// The timer of the main window that turns the carousel on.
inline constexpr UINT kBannerTimer = 103;

// Half the width, but in a wide, low window no more than leaves its texts in sight.
constexpr int GetBannerHeight(int width, int window_height)
{
    return std::min(width / 2, window_height * 8 / 9);
}

// The carousel at the top of a channel page. Each banner stays for three seconds, and as long as the mouse is anywhere
// over the carousel or the keyboard in it: what the viewer has chosen is what a click plays. The page fills it:
//
//     banner->SetBannerData(list); // shows the first one
//     banner->AdjustToScreen(window_width, window_height);
//     banner->StartTurning();      // from now on kBannerTimer calls banner->Turn()
class CBannerBox : public CCustomBaseBox, public CInterfaceBanner {
public:
    std::wstring GetType() const override { return L"BannerBox"; }

    bool CustomInit() override;
    void SetPos(ui::UiRect rect) override; // the width tells the height
    void ResetContent() override;
    void Clear() override;
    void AdjustToScreen(int width, int height) override;
    void OnBannerChanged(const channel::BannerItemStruct& item) override;

    void SetBannerData(const channel::BannerListStruct& list);
    void StartTurning();
    void Turn();
    void ShowNext();
    void ShowAlbum(std::uint64_t id); // if it has that one
    CHBannerAlbumCardBox* GetRow() const { return row_; }
    std::uint64_t GetAlbum() const { return item_.id; } // the one that shows
    int GetTextTop() const;                             // below the top of the carousel; 0 until it has its place

private:
    BannerVBox* background_ = nullptr;
    CHBannerAlbumCardBox* row_ = nullptr;
    ui::ButtonBox* button_ = nullptr;
    channel::BannerItemStruct item_;
    int unused_ = 0; // milliseconds
    // By path. With a single wish each turn would ask anew for what does not come.
    std::map<std::wstring, CWantedPicture> wanted_backgrounds_;
};

// What a click on a banner does: opens its link, or plays its album.
bool ActivateBannerItem(const CCustomBaseBox& box, const channel::BannerItemStruct& item);
// Background and small poster of a banner are the same file.
std::string GetBannerPictureUrl(const std::string& url);
