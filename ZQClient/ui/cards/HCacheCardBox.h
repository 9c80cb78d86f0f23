#pragma once

#include "ZQClient/ui/cards/HCardBox.h"

// A section of a channel page as a row of posters, and the base of the other kinds of rows. The page keeps its rows and
// fills them again:
//
//     row->Clear(); // one that was used before
//     row->SetSourceChannel(...) and the others
//     row->SetMargin({144, 0, 0, 0}); // changes sides by itself in a right-to-left interface
//     page->Add(row);
//     row->SetCardData(section);
//     row->LayoutCards(card_size, columns); // again whenever the window's size has changed
//     row->LoadVisibleImages();             // when it is scrolled into view
class CHCacheCardBox : public CHCardBox {
public:
    bool CustomInit() override;

    virtual void SetCardData(const channel::HomeSectionStruct& section);
    virtual void LayoutCards(ui::CSize item_size, int columns);

protected:
    virtual CAlbumBox* MakeCard() const;
    void BindRefresh();

    ui::CSize item_size_;
    int columns_ = 0;

private:
    void AddCards(const std::vector<channel::AlbumStruct>& albums);
    bool OnRefreshClick(); // shows a random choice of the cards
    bool HasShownRankInfo() const;
    void ArrangeCards();
};
