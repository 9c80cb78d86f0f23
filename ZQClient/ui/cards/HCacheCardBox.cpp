/*
 * Turns a section into a row of album cards and sizes them together. SetCardData keeps the
 * section, empties the strip and adds one card per album; derived rows change only the kind of
 * card through MakeCard. LayoutCards stores the size and column count that ArrangeCards works
 * from, so a refresh can arrange the row again without asking the page. The refresh hides and
 * shows existing cards and creates none.
 */
#include "ZQClient/ui/cards/HCacheCardBox.h"

#include <algorithm>
#include <random>
#include <ranges>

#include <glog/logging.h>

#include "ZQClient/ui/cards/AlbumBox.h"
#include "utility/String.h"

namespace {

constexpr int kRefreshFrom = 9;   // so many cards give a choice
constexpr int kAroundCards = 92;  // title and gaps of a row
constexpr int kRankInfoRoom = 30; // what a rank strip adds to a card

bool IsShown(const ui::Control* item)
{
    return item->IsOwnVisible();
}

} // namespace

bool CHCacheCardBox::CustomInit()
{
    if (!CHCardBox::CustomInit())
        return false;
    BindRefresh();
    return true;
}

void CHCacheCardBox::BindRefresh()
{
    refresh_btn_->AttachClick(ToWeakCallback([this](ui::EventArgs*) { return OnRefreshClick(); }));
}

void CHCacheCardBox::SetCardData(const channel::HomeSectionStruct& section)
{
    section_ = section;
    // The section is stored even when the skin is not built, but the title and the strip are left
    // alone then.
    if (!IsBuilt())
        return;
    if (section.recommendContentVOList.empty()) {
        LOG(ERROR) << "CHCacheCardBox::SetCardData card data of section " << section.homeSectionId << " is empty.";
        return;
    }
    card_title_->SetText(section.homeSectionName);
    ResetContent();
    AddCards(section.recommendContentVOList);
}

void CHCacheCardBox::AddCards(const std::vector<channel::AlbumStruct>& albums)
{
    if (!strip_)
        return;
    for (int index = 0; const channel::AlbumStruct& album : albums) {
        CAlbumBox* card = MakeCard();
        card->CopyContext(*this);
        card->SetSourceSectionPrefix(std::to_string(section_.homeSectionId));
        card->SetSourceSection(utility::string::ws2s(section_.cnName));
        card->SetSourceLocation(index++);
        strip_->Add(card);
        card->SetAlbumData(album);
    }
    // The button is null in rows whose skin does not bind it.
    if (refresh_btn_)
        refresh_btn_->SetFadeVisible(strip_->GetCount() >= kRefreshFrom);
}

CAlbumBox* CHCacheCardBox::MakeCard() const
{
    auto* card = new CAlbumBox;
    card->EnableHotScale();
    return card;
}

void CHCacheCardBox::LayoutCards(ui::CSize item_size, int columns)
{
    item_size_ = item_size;
    columns_ = columns;
    ArrangeCards();
}

// All cards are higher when one of the first that are shown has a rank strip.
void CHCacheCardBox::ArrangeCards()
{
    if (!strip_)
        return;
    const bool ranked = HasShownRankInfo();
    const ui::CSize size{item_size_.cx, item_size_.cy + (ranked ? kRankInfoRoom : 0)};
    SetFixedHeight(size.cy + kAroundCards + (ranked ? kRankInfoRoom : 0));
    strip_->SetFixedHeight(size.cy);
    for (ui::Control* item : strip_->GetItems()) {
        auto* card = static_cast<CAlbumBox*>(item);
        card->ShowRankInfo(ranked);
        card->SetItemSize(size);
    }
}

bool CHCacheCardBox::HasShownRankInfo() const
{
    // Hidden cards are dropped before counting, so after a refresh the first columns_ visible
    // cards decide. With columns_ at 0 nothing is taken and the row counts as unranked.
    auto first = strip_->GetItems() | std::views::filter(IsShown) | std::views::take(columns_);
    return std::ranges::any_of(
        first, [](const ui::Control* item) { return static_cast<const CAlbumBox*>(item)->HasRankInfo(); });
}

bool CHCacheCardBox::OnRefreshClick()
{
    const int room = pages_.CountFitting();
    if (room == 0 || item_size_.cx < 1)
        return false;
    const std::vector<ui::Control*>& cards = strip_->GetItems();
    // Every card fits already, so there is nothing to choose from and the click is simply
    // consumed.
    if (room >= static_cast<int>(cards.size()))
        return true;

    std::vector<ui::Control*> chosen;
    // The choice is made from all cards, also those hidden by an earlier refresh, and keeps their
    // order. Of 12 cards with room for 5, five stay visible in strip order and seven are hidden.
    std::ranges::sample(cards, std::back_inserter(chosen), room, std::mt19937(std::random_device()()));
    for (ui::Control* card : cards)
        card->SetFadeVisible(std::ranges::find(chosen, card) != chosen.end());
    pages_.Reset();
    // Other cards now come first, so the rank strip may appear or vanish and the heights must be
    // worked out again.
    ArrangeCards();
    LoadShownPosters();
    return true;
}
