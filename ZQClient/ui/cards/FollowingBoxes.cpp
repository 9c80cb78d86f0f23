/*
 * Shows followed titles as cards in a row that scrolls by whole cards. SetDramas fills the row
 * through RenewCards, and each card turns its record into an album, a progress text and a stop
 * point from which a click resumes. LayoutForSize then sets the sizes and the step that ScrollTo
 * multiplies by first_, so it has to run before scrolling can move anything. Posters are asked for
 * separately, through LoadVisibleImages.
 */
#include "ZQClient/ui/cards/FollowingBoxes.h"

#include <algorithm>

#include "ZQClient/core/Language.h"
#include "ZQClient/data/channel/ToAlbumStruct.h"
#include "ZQClient/net/NetManager.h"
#include "ZQClient/ui/cards/RenewCards.h"
#include "utility/FileSystem.h"

namespace {

constexpr double kLandscape = 0.5644; // height over width
constexpr int kFollowingRankRoom = 30;
constexpr int kAboveCards = 48;
constexpr int kBelowCards = 20;

std::wstring DescribeProgress(const channel::FollowingDramaStruct& drama)
{
    std::wstring text;
    // Category 0 gets no episode line, nor does a title whose episode number is not positive.
    if (drama.category != 0 && drama.episodeNo > 0)
        text = lang::NameEpisode(drama.episodeNo) + L"\n";
    // The 64-bit 100 widens the product before the division, so long durations do not overflow.
    // Progress 30 of 120 gives 25; a total of zero gives 0, and 50 of 40 gives 125, which the
    // clamp below turns into 100.
    const std::int64_t percent = drama.totalDuration > 0 ? drama.progress * std::int64_t{100} / drama.totalDuration : 0;
    return text + TextOf(L"STRID_WATCHED") + std::to_wstring(std::clamp<std::int64_t>(percent, 0, 100)) + L"%";
}

} // namespace

// ---- A card

bool CFollowingAlbumBox::CustomInit()
{
    if (!BuildSkin(L"ctx/FollowingAlbumUI.xml", {{L"poster", poster_},
                                                 {L"default_poster_image", placeholder_, SkinPart::Optional},
                                                 {L"title", title_},
                                                 {L"desc", desc_},
                                                 {L"rank_info_box", strip_box_},
                                                 {L"rank_info", strip_.strip},
                                                 {L"rank_info_ico", strip_.icon},
                                                 {L"rank_info_txt", strip_.text}}))
        return false;
    const auto resume = [this](ui::EventArgs*) { return OnResumeClick(); };
    AttachClick(resume);
    desc_->AttachClick(resume);
    return true;
}

void CFollowingAlbumBox::SetDrama(const channel::FollowingDramaStruct& drama)
{
    channel::AlbumStruct album = channel::ToAlbumStruct(drama);
    album.subTitle = DescribeProgress(drama);
    SetAlbumData(album);
    // A card can be filled more than once, so the old stop point goes first. Without an episode id
    // it stays empty and a click passes no position.
    stop_ = {};
    if (drama.contentEpisodeId == 0)
        return;
    stop_.contentEpisodeId = std::to_string(drama.contentEpisodeId);
    stop_.progress = drama.progress;
    stop_.timestamp = drama.timestamp;
}

void CFollowingAlbumBox::SetItemSize(ui::CSize size)
{
    if (!IsBuilt())
        return;
    SetFixedWidth(size.cx);
    SetFixedHeight(size.cy);
    poster_->SetMaxHeight(static_cast<int>(size.cx * kLandscape));
    strip_.FitText(size.cx);
}

void CFollowingAlbumBox::ShowRankInfo(bool show)
{
    if (!IsBuilt())
        return;
    strip_box_->SetVisible(show);
    // A title without a rank passes an empty record, so the strip does not keep the text of an
    // earlier one.
    strip_.Show(album_.hasRankInfo ? album_.rankInfo : channel::RankInfoStruct());
}

std::string CFollowingAlbumBox::GetPosterUrlSuffix() const
{
    return BuildImageThumbnailSuffix("jpg", 450, 254);
}

std::wstring CFollowingAlbumBox::GetPosterFolder() const
{
    return utility::fs::FileSystem::get_history_cache_dir();
}

bool CFollowingAlbumBox::OnResumeClick()
{
    return PlayOnClick(*this, GetContent(), stop_);
}

// ---- A row

bool CFollowingCardBox::CustomInit()
{
    if (!BuildSkin(L"ctx/FollowingCardUI.xml", {{L"row_title", title_},
                                                {L"card_container", strip_},
                                                {L"left_btn", left_btn_},
                                                {L"right_btn", right_btn_}}))
        return false;
    strip_->UseHidenScrollBar(false, true);
    strip_->SetDisableMouseKeyboardScroll(true); // the wheel belongs to the page
    WhenClicked(*left_btn_, [this] { ScrollTo(first_ - 1, true); });
    WhenClicked(*right_btn_, [this] { ScrollTo(first_ + 1, true); });
    return true;
}

void CFollowingCardBox::SetTitle(const std::wstring& title)
{
    if (IsBuilt())
        title_->SetText(title);
}

void CFollowingCardBox::AddAlbumBox(CAlbumBox* card)
{
    // The context and location are set before Add, which builds the card. The count before adding
    // is the new card's index: the third card gets 2.
    card->CopyContext(*this);
    card->SetSourceLocation(IsBuilt() ? strip_->GetCount() : 0);
    (IsBuilt() ? static_cast<ui::Box*>(strip_) : this)->Add(card);
}

bool CFollowingCardBox::SetDramas(const std::vector<channel::FollowingDramaStruct>& dramas)
{
    if (!IsBuilt())
        return false;
    const auto shows = [](const CFollowingAlbumBox& card, const channel::FollowingDramaStruct& drama) {
        return card.GetAlbum().id == drama.contentId;
    };
    const auto make = [this] { return WithContext(new CFollowingAlbumBox); };
    // The counter lives in the lambda, which is made anew for each SetDramas, so the locations
    // start at 0 again.
    const auto fill = [location = 0](CFollowingAlbumBox& card, const channel::FollowingDramaStruct& drama) mutable {
        card.SetSourceLocation(location++);
        card.SetDrama(drama);
    };
    return RenewCards<CFollowingAlbumBox>(*strip_, dramas, shows, make, fill);
}

void CFollowingCardBox::LayoutForSize(ui::CSize card, int columns)
{
    if (!IsBuilt() || card.cx <= 0)
        return;
    // One ranked card makes every card 30 higher, which keeps the row even. The casts rely on the
    // strip holding nothing but album cards.
    const bool ranked = std::ranges::any_of(
        strip_->GetItems(), [](const ui::Control* item) { return static_cast<const CAlbumBox*>(item)->HasRankInfo(); });
    card.cy += ranked ? kFollowingRankRoom : 0;
    for (ui::Control* item : strip_->GetItems()) {
        // The rank comes before the size, because a following card fits the strip's text to its
        // width in SetItemSize.
        static_cast<CAlbumBox*>(item)->ShowRankInfo(ranked);
        static_cast<CAlbumBox*>(item)->SetItemSize(card);
    }
    const int gap = strip_->GetLayout()->GetChildMargin();
    step_ = card.cx + gap;
    columns_ = std::max(columns, 1);
    // The last card has no gap after it: five cards of 200 with gaps of 16 make a step of 216 and
    // a width of 5 * 216 - 16 = 1064.
    strip_->SetFixedWidth(columns_ * step_ - gap);
    SetFixedHeight(kAboveCards + card.cy + kBelowCards);
    for (ui::Control* button : {left_btn_, right_btn_})
        button->SetMargin({0, kAboveCards + card.cy * 2 / 5 - button->GetFixedHeight(), 0, 0});
    if (first_ > 0)
        SetPos(GetPos()); // the strip learns how far it can scroll now
    // Scrolling again also corrects first_ when the new column count or a shorter list has made it
    // too large.
    ScrollTo(first_, false);
}

void CFollowingCardBox::ScrollTo(int first, bool animate)
{
    // With 12 cards in 5 columns the last start is 7. When all cards fit it is 0, and both buttons
    // hide.
    const int last = std::max(strip_->GetCount() - columns_, 0);
    first_ = std::clamp(first, 0, last);
    left_btn_->SetVisible(first_ > 0);
    right_btn_->SetVisible(first_ < last);
    // The jump without animation loads no posters; after a layout the caller has to ask for them.
    if (!animate)
        return strip_->SetScrollPosX(first_ * step_);
    strip_->AnimateScrollPosX(first_ * step_);
    LoadVisibleImages();
}

void CFollowingCardBox::LoadVisibleImages()
{
    // The range runs one card past the view, so the next one is ready before a click: from 2 with
    // 5 columns it covers 2 to 7.
    for (int i = first_; IsBuilt() && i <= first_ + columns_ && i < strip_->GetCount(); ++i)
        static_cast<CAlbumBox*>(strip_->GetItemAt(i))->HandlePosterImage();
}
