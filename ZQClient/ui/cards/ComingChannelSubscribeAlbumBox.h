#pragma once

#include "ZQClient/data/channel/ComingSoonStruct.h"
#include "ZQClient/ui/cards/AlbumBox.h"
#include "ZQClient/ui/cards/SubscribeButtons.h"

// The wide card of a title that is not out yet: when it comes, how many wait for it, and the button for a reminder.
// While the mouse rests on its poster its trailer plays there, if its window is a CPreviewOwner.
class CComingChannelSubscribeAlbumBox : public CAlbumBox {
public:
    bool CustomInit() override;
    void SetFixedWidth(int width, bool arrange = true, bool need_dpi_scale = true) override; // and all other measures
    void Clear() override;

    using CAlbumBox::SetAlbumData;
    // The ticks tell when the service gave the trailer's address.
    void SetAlbumData(const channel::ComingSoonStruct& record, std::uint64_t load_ticks);

protected:
    std::string GetPosterUrlSuffix() const override;
    std::string GetPosterCacheSuffix() const override { return "_cs"; }
    void ShowPoster(const std::wstring& path) override;

private:
    class Ground;

    void OnPosterMouseHover();
    void OnPosterMouseLeave();

    std::string media_url_;
    std::uint64_t load_ticks_ = 0;

    Ground* album_bk_ = nullptr;
    ui::Label* tag_ = nullptr;
    ui::Label* up_time_ = nullptr;
    ui::Label* sub_count_ = nullptr;
    CSubscribeButtons buttons_;
};
