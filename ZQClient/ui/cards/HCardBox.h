#pragma once

#include "ZQClient/data/channel/ChannelPageStruct.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/cards/PagedStrip.h"

class CAlbumBox;

// A titled row of cards: it turns its pages, opens the rest of its section in a window of its own, fetches its posters
// when it comes into view, and reports which cards were seen. Derived rows fill it.
class CHCardBox : public CCustomBaseBox {
public:
    bool CustomInit() override;
    void SetPos(ui::UiRect rect) override;
    void Paint(ui::IRenderContext& context, const ui::UiRect& update) override;
    void LoadVisibleImages() override; // reports them, too, once for each content
    void ResetContent() override;      // removes the cards
    void Clear() override;
    void ReportExposure() override;

    // Of the page that the strip shows. In a wider window that has more cards, so whoever scrolls asks again.
    void LoadShownPosters();
    const channel::HomeSectionStruct& GetSection() const { return section_; }
    ui::HBox* GetStrip() const { return strip_; }

protected:
    channel::HomeSectionStruct section_;
    CPagedStrip pages_;

    ui::Label* card_title_ = nullptr;
    ui::HBox* strip_ = nullptr;
    ui::HBox* title_box_ = nullptr;
    ui::ButtonBox* refresh_btn_ = nullptr;

private:
    void ShowMoreText(bool show);
    bool OnMoreClick();

    ui::Label* more_text_ = nullptr;
    ui::Control* more_arrow_ = nullptr;
    bool is_more_open_ = false;
    bool is_unseen_ = true;
};
