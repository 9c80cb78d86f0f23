#pragma once

#include <string>

#include "ZQClient/data/channel/AlbumStruct.h"
#include "ZQClient/ui/cards/AlbumMarks.h"
#include "ZQClient/ui/cards/CardActions.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/windows/WantedPicture.h"
#include "uikit/controls/Button.h"

class CHoverPopAlbumBox;
class CHoverPopup;

// What the small labels over a poster show.
struct AlbumExtraInfo {
    int resourceStatus = -1;
    int resourceNum = 0;
    float score = 0;
    channel::CornerInfoMap cornerInfoList;
    int category = 0;
};

// A poster with its title, and the base of all cards with one. Clicking it plays the album. The poster is fetched when
// the card is laid out in its window, or when its row comes into view.
//
//     auto* card = new CAlbumBox;
//     list->Add(card); // builds it
//     card->SetAlbumData(album);
//     card->ShowRankInfo(card->HasRankInfo());
//     card->SetItemSize({190, 331});
//     card->CopyContext(*row);
class CAlbumBox : public CCustomBaseBox {
public:
    enum ScorePosition { ScoreTopLeft = 0, ScoreBottom = 1 };

    bool CustomInit() override;
    void SetPos(ui::UiRect rect) override;
    void Clear() override;
    void SetItemSize(ui::CSize size) override;
    static ui::CSize FitPoster(ui::CSize card); // what a card of that size has room for, over its title
    void ShowRankInfo(bool show) override;      // after SetAlbumData
    bool HasRankInfo() const override { return album_.hasRankInfo; }

    virtual void SetAlbumData(const channel::AlbumStruct& album);
    const channel::AlbumStruct& GetAlbum() const { return album_; }
    virtual void SetExtraInfo(const AlbumExtraInfo& info);
    virtual void SetEpisodeInfo(const AlbumExtraInfo& info);
    virtual void SetCornerLabels(const AlbumExtraInfo& info);
    virtual void ShowScore(bool show, int position);
    virtual void AttachClick(const ui::EventCallback& callback); // runs after a click that plays

    void HandlePosterImage(); // fetches the poster, wherever the card is
    void EnableHotScale();    // the poster grows under the mouse
    // The enlarged card opens while the mouse rests on the poster of an album that has a wide cover.
    void EnableHoverPopup(bool enable) { has_hover_popup_ = enable; }
    void SetCornerFont(const std::wstring& font) { corner_font_ = font; }

protected:
    // How the picture server makes the poster, and what marks its file where there are several sizes.
    virtual std::string GetPosterUrlSuffix() const;
    virtual std::string GetPosterCacheSuffix() const { return {}; }
    virtual std::wstring GetPosterFolder() const { return {}; } // none: the one for albums
    virtual void ShowPoster(const std::wstring& path);
    virtual void FillHoverPopup(CHoverPopAlbumBox& card);

    static AlbumExtraInfo MakeExtraInfo(const channel::AlbumStruct& album);
    void BindPlayClick();  // to poster and title
    void BindHoverPopup(); // to the poster
    void ApplyHotScale();
    void ClearAlbum(); // poster, texts and labels, but not where the card is shown
    void ClearExtraInfo();
    bool OnClick() { return PlayOnClick(*this, GetContent()); }
    CardContent GetContent() const { return {album_.id, album_.category, album_.title}; }

    channel::AlbumStruct album_;
    bool load_only_in_window_ = true; // cards that are always seen switch it off

    ui::ButtonBox* poster_ = nullptr;
    ui::VBox* placeholder_ = nullptr;
    ui::Button* title_ = nullptr;
    ui::Button* desc_ = nullptr;
    ui::Control* poster_gap_ = nullptr;

private:
    struct Overlay { // any of them may be missing
        ui::HBox* bottom_mask = nullptr;
        ui::Label* bottom_score = nullptr;
        ui::Label* top_score = nullptr;
        ui::Label* episodes = nullptr;
        ui::HBox* corner = nullptr;
    };
    Overlay& GetOverlay();                                              // looked up when first used
    bool HasPoster() const { return album_.imageUrl == shown_poster_; } // or needs none
    void UpdateBottomMask();

    bool OnMouseEnter();
    bool OnMouseLeave();
    bool OnMouseHover();
    CHoverPopup* GetHoverPopup() const;    // made when it is first needed; none for a card without one
    ui::UiRect PositionHoverPopup() const; // on the screen

    Overlay overlay_;
    bool has_overlay_ = false;
    ui::HBox* rank_box_ = nullptr;
    CRankStrip rank_;
    std::string shown_poster_; // its address; the card may have got another album since
    bool has_hot_scale_ = false;
    bool has_hover_popup_ = true;
    ui::UiRect place_under_mouse_;
    std::wstring corner_font_ = L"system_bold_16";
    CWantedPicture wanted_poster_;
};
