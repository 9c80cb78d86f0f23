#pragma once

#include <functional>

#include "ZQClient/ui/cards/AlbumBox.h"
#include "ZQClient/ui/cards/PreviewOwner.h"

// The enlarged card of the hover pop-up: the album's wide cover, on which its preview plays, and what it is about. It
// hides the poster that the viewer was about to click, so a click anywhere on it plays the album.
class CHoverPopAlbumBox : public CAlbumBox {
public:
    // `close` runs before a click plays. `is_on_poster` tells that the mouse is still where the small poster is.
    CHoverPopAlbumBox(CPreviewOwner& owner, std::function<void()> close, std::function<bool()> is_on_poster);

    bool CustomInit() override;
    void SetAlbumData(const channel::AlbumStruct& album) override; // asks the service for its preview
    void AttachClick(const ui::EventCallback& callback) override;
    void SetPlayButton(); // once it has its size

    // Twenty seconds that give little away, and that the viewer may see. The lengths are seconds.
    static PreviewLoop ChooseLoop(std::uint64_t total, std::uint64_t trial, int category);

protected:
    std::string GetPosterUrlSuffix() const override;
    std::string GetPosterCacheSuffix() const override { return "_pop"; }

private:
    void RequestPreviewInfo();
    void OnSimplePlayInfo(const std::string& answer);
    void OnPosterMouseEnter();

    CPreviewOwner& owner_;
    std::function<void()> close_;
    std::function<bool()> is_on_poster_;

    ui::Label* title_label_ = nullptr;
    ui::Label* score_ = nullptr;
    ui::Label* tag_ = nullptr;
    ui::Label* desc_label_ = nullptr;
    ui::Button* play_ = nullptr;

    PreviewRequest preview_; // without an address until the service has answered
    std::uint64_t preview_info_ticks_ = 0;
    nbase::WeakCallbackFlag request_; // in use while it waits for the answer
};
