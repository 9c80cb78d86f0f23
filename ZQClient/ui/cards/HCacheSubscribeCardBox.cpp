/*
 * Builds a row with a skin of its own and tall cards, leaving data and refresh to the base row.
 * LayoutCards replaces the given height by one derived from the width, then pads each card so that
 * its poster stays as wide as FitPoster makes it for the size originally passed in.
 */
#include "ZQClient/ui/cards/HCacheSubscribeCardBox.h"

#include "ZQClient/ui/cards/SubscribeAlbumBox.h"

bool CHCacheSubscribeCardBox::CustomInit()
{
    if (!BuildSkin(L"ctx/HSubscribeCardUI.xml", {{L"card_title", card_title_},
                                                 {L"card_container", strip_},
                                                 {L"title_box", title_box_},
                                                 {L"refresh_btn", refresh_btn_}}))
        return false;
    pages_.Attach(strip_, nullptr, nullptr);
    BindRefresh();
    SetFixedHeight(394);
    return true;
}

void CHCacheSubscribeCardBox::LayoutCards(ui::CSize item_size, int /*columns*/)
{
    // A width of 180 gives a height of 329.
    const int height = static_cast<int>(item_size.cx * 1.833);
    CHCacheCardBox::LayoutCards({item_size.cx, height}, 0); // no column: these cards have no rank strip
    // Their posters are as wide as those of the other rows.
    const int beside = item_size.cx - CAlbumBox::FitPoster(item_size).cx;
    for (ui::Control* card : strip_->GetItems())
        static_cast<CAlbumBox*>(card)->GetLayout()->SetPadding({0, 0, beside, 0});
}

CAlbumBox* CHCacheSubscribeCardBox::MakeCard() const
{
    return new CSubscribeAlbumBox;
}
