/*
 * Fills a section row with at most five pictures whose shape comes from the section itself.
 * SetCardData trims and repairs a copy of the section and passes it to the base row, which creates
 * the cards through MakeCard. LayoutCards then derives the height from the width and the stored
 * proportion, and does nothing while the strip is empty, so data has to come before layout.
 */
#include "ZQClient/ui/cards/HCacheBlockCardBox.h"

#include "ZQClient/ui/cards/BlockAlbumBox.h"

namespace {
constexpr std::size_t kMostCards = 5;
constexpr int kTitleLine = 28; // under the pictures
constexpr int kCardGap = 16;
} // namespace

bool CHCacheBlockCardBox::CustomInit()
{
    if (!BuildSkin(L"ctx/HBlockCardUI.xml",
                   {{L"card_title", card_title_}, {L"card_container", strip_}, {L"title_box", title_box_}}))
        return false;
    pages_.Attach(strip_, nullptr, nullptr); // it says how many pictures are in view
    return true;
}

void CHCacheBlockCardBox::SetCardData(const channel::HomeSectionStruct& section)
{
    channel::HomeSectionStruct shown = section;
    if (shown.recommendContentVOList.size() > kMostCards)
        shown.recommendContentVOList.resize(kMostCards);
    // The proportion is width over height and a divisor in LayoutCards, so zero, negative or tiny
    // values become a square.
    if (shown.bannerProportion < 0.01)
        shown.bannerProportion = 1.0;
    CHCacheCardBox::SetCardData(shown);
    if (title_box_)
        title_box_->SetFadeVisible(!section.homeSectionName.empty());
}

CAlbumBox* CHCacheBlockCardBox::MakeCard() const
{
    auto* card = new CBlockAlbumBox;
    card->SetPosterProportion(section_.bannerProportion);
    return card;
}

void CHCacheBlockCardBox::LayoutCards(ui::CSize item_size, int columns)
{
    if (!strip_ || strip_->GetCount() == 0)
        return;
    int width = item_size.cx;
    // With more than six columns a picture takes in a third more: 216 becomes 216 + 200 / 3 = 282.
    if (columns > 6)
        width += (width - kCardGap) / 3;
    const int height = static_cast<int>(width / section_.bannerProportion);
    item_size_ = {width, height};
    columns_ = columns;

    const int title_room = title_box_->IsOwnVisible() ? 92 : 48;
    SetFixedHeight(height + title_room + kTitleLine);
    for (ui::Control* item : strip_->GetItems())
        static_cast<CBlockAlbumBox*>(item)->SetItemSize(item_size_);
    strip_->SetFixedHeight(height + kTitleLine);
    strip_->SetFixedWidth(strip_->GetCount() * (width + kCardGap) - 14);
}
