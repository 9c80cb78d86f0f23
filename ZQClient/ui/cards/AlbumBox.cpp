/*
 * Shows an album as a poster with title, description, rank strip and small labels, and opens an
 * enlarged card when the mouse rests on it. CustomInit builds the controls and binds the mouse,
 * SetAlbumData fills in texts and labels, and the poster follows later, when SetPos finds the card
 * within its window. album_ is what the card should show and shown_poster_ the address of the
 * picture it does show; comparing them decides whether to fetch. Labels depend on one another
 * through the mask behind them, so their visibility is settled in a fixed order.
 */
#include "ZQClient/ui/cards/AlbumBox.h"

#include <algorithm>

#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/net/NetManager.h"
#include "ZQClient/ui/EpisodeTexts.h"
#include "ZQClient/ui/cards/HoverPopAlbumBox.h"
#include "ZQClient/ui/cards/HoverPopup.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "uikit/core/Window.h"

namespace {

constexpr ui::CSize kFirstSize{191, 303};
constexpr int kRankBoxHeight = 30;        // what a row adds for it, so that all posters are equally large
constexpr float kPosterProportion = 1.4F; // height over width

bool HasVisibleItem(const ui::Box& box)
{
    return std::ranges::any_of(box.GetItems(), [](const ui::Control* item) { return item->IsOwnVisible(); });
}

} // namespace

bool CAlbumBox::CustomInit()
{
    if (!BuildSkin(L"ctx/VAlbumUI.xml", {{L"poster", poster_},
                                         {L"default_poster_image", placeholder_, SkinPart::Optional},
                                         {L"title", title_},
                                         {L"desc", desc_},
                                         {L"poster_gap", poster_gap_},
                                         {L"rank_info_box", rank_box_},
                                         {L"rank_info", rank_.strip},
                                         {L"rank_info_ico", rank_.icon},
                                         {L"rank_info_txt", rank_.text}}))
        return false;
    BindPlayClick();
    BindHoverPopup();
    ApplyHotScale();
    SetFixedWidth(kFirstSize.cx);
    SetFixedHeight(kFirstSize.cy);
    return true;
}

void CAlbumBox::BindPlayClick()
{
    // Goes through the virtual AttachClick, so a derived card that overrides it decides where
    // playing is bound as well.
    AttachClick([this](ui::EventArgs*) { return OnClick(); });
}

void CAlbumBox::AttachClick(const ui::EventCallback& callback)
{
    if (!poster_ || !title_)
        return;
    const ui::EventCallback bound = ToWeakCallback(callback);
    poster_->AttachClick(bound);
    title_->AttachClick(bound);
}

void CAlbumBox::SetAlbumData(const channel::AlbumStruct& album)
{
    if (!poster_ || !title_ || !desc_)
        return;
    album_ = album;
    title_->SetText(album.title);
    desc_->SetText(album.subTitle);
    // The poster isn't touched here: a new address makes HasPoster false, and the next SetPos or
    // HandlePosterImage fetches it.
    SetExtraInfo(MakeExtraInfo(album));
}

void CAlbumBox::Clear()
{
    ClearAlbum();
    SetSourceChannel({});
    SetSourceChannelPrefix({});
    SetSourcePage({});
}

void CAlbumBox::ClearAlbum()
{
    album_ = {};
    // With both addresses empty HasPoster holds, so laying out a cleared card fetches nothing.
    shown_poster_.clear();
    wanted_poster_.Forget();
    if (title_)
        title_->SetText({});
    if (desc_)
        desc_->SetText({});
    if (poster_)
        poster_->SetBkImage({});
    if (placeholder_)
        placeholder_->SetVisible(true);
    ClearExtraInfo();
}

// ---- Sizes

ui::CSize CAlbumBox::FitPoster(ui::CSize card)
{
    // The gap (12 of 303) and 24 for the title come off the height first. A card of 191 by 303
    // leaves 267, and 191 * 1.4 gives 267 too, so the poster takes the full width. At 250 by 303
    // it would need 350, so the height of 267 decides and the width shrinks to 190.
    const auto height = static_cast<float>(card.cy);
    const int room = static_cast<int>(height - 12.0F * height / 303.0F) - 24;
    const int full_height = static_cast<int>(static_cast<float>(card.cx) * kPosterProportion);
    if (full_height <= room)
        return {card.cx, full_height};
    return {static_cast<int>(static_cast<float>(room) / kPosterProportion), room};
}

void CAlbumBox::SetItemSize(ui::CSize size)
{
    if (!IsBuilt())
        return;
    SetFixedWidth(size.cx);
    SetFixedHeight(size.cy);

    // Reads whether the rank box is shown, so ShowRankInfo has to come first. A card of 191 by 333
    // with the box is divided like one of 191 by 303 without it: gap 12, title 23, poster 191 by
    // 267.
    const int height = size.cy - (rank_box_->IsOwnVisible() ? kRankBoxHeight : 0);
    const float gap = 12.0F * static_cast<float>(height) / 303.0F;
    const int rest = static_cast<int>(static_cast<float>(height) - gap);
    poster_gap_->SetFixedHeight(static_cast<int>(gap));
    title_->SetFixedHeight(static_cast<int>(24.0F * static_cast<float>(rest) / 303.0F));
    const ui::CSize poster = FitPoster({size.cx, height});
    // A poster as wide as the card stretches with it; a narrower one keeps its computed width.
    poster_->SetFixedWidth(poster.cx == size.cx ? ui::kStretch : poster.cx);
    poster_->SetFixedHeight(poster.cy);
    if (rank_box_->IsOwnVisible())
        rank_.FitText(size.cx);
}

void CAlbumBox::ShowRankInfo(bool show)
{
    if (!rank_box_)
        return;
    rank_box_->SetVisible(show);
    if (!show)
        return;
    // An album without rank info still gets the box, filled from a default record, so that it
    // takes up its height in the row.
    rank_.Show(album_.hasRankInfo ? album_.rankInfo : channel::RankInfoStruct());
    rank_.FitText(GetFixedWidth());
}

// ---- The poster

void CAlbumBox::SetPos(ui::UiRect rect)
{
    // The base has to place the card first, because the test below reads the resulting position.
    CCustomBaseBox::SetPos(rect);
    if (HasPoster())
        return;
    if (load_only_in_window_ && GetWindow()) {
        const ui::CSize window = GetWindow()->GetWindowPos(true).GetSize();
        const ui::UiRect place = GetPosWithScrollOffset();
        // A card wholly outside the window waits for a later layout. One that merely touches the
        // edge counts as inside.
        if (place.right < 0 || place.left > window.cx || place.bottom < 0 || place.top > window.cy)
            return;
    }
    HandlePosterImage();
}

void CAlbumBox::HandlePosterImage()
{
    // The address is captured with the request, since album_ may have changed by the time the
    // picture arrives. shown_poster_ then names the picture really delivered, and HasPoster stays
    // false for the newer album.
    if (!HasPoster())
        wanted_poster_.Load(
            album_.imageUrl + GetPosterUrlSuffix(),
            PictureCachePath(album_.imageUrl, GetPosterCacheSuffix(), GetPosterFolder()),
            [this, url = album_.imageUrl](const std::wstring& path) {
                shown_poster_ = url;
                ShowPoster(path);
            },
            [this] { return DistanceFromView(*this); });
}

std::string CAlbumBox::GetPosterUrlSuffix() const
{
    return BuildImageThumbnailSuffix("jpg", 382, 534);
}

void CAlbumBox::ShowPoster(const std::wstring& path)
{
    if (!poster_)
        return;
    poster_->SetBkImage(path);
    if (placeholder_)
        placeholder_->SetFadeVisible(false);
}

void CAlbumBox::EnableHotScale()
{
    // The flag is kept for CustomInit, so this works before the card is built as well as after.
    has_hot_scale_ = true;
    ApplyHotScale();
}

void CAlbumBox::ApplyHotScale()
{
    if (!poster_)
        return;
    poster_->SetAttribute(L"hotscaleimage", has_hot_scale_ ? L"true" : L"false");
    if (has_hot_scale_)
        poster_->SetAttribute(L"hotimagemaxscale", L"110");
}

// ---- The enlarged card

void CAlbumBox::BindHoverPopup()
{
    poster_->AttachMouseEnter([this](ui::EventArgs*) { return OnMouseEnter(); });
    poster_->AttachMouseLeave([this](ui::EventArgs*) { return OnMouseLeave(); });
    poster_->AttachMouseHover([this](ui::EventArgs*) { return OnMouseHover(); });
}

CHoverPopup* CAlbumBox::GetHoverPopup() const
{
    auto* popups = FindInterface<CHoverPopInterface>("hover_pop");
    // These tests come before the call that may create the popup, so a card that can't use it
    // doesn't cause one to be made.
    if (!popups || !has_hover_popup_ || album_.coverHorizontalUrl.empty() || !GetWindow())
        return nullptr;
    return popups->CreateHoverPopAlbumWindow(GetWindow()->GetHWND());
}

bool CAlbumBox::OnMouseEnter()
{
    place_under_mouse_ = GetPosWithScrollOffset();
    return true;
}

bool CAlbumBox::OnMouseLeave()
{
    auto* popups = FindInterface<CHoverPopInterface>("hover_pop");
    // Looks for an existing popup and doesn't create one: leaving a poster must not bring it into
    // being.
    if (CHoverPopup* popup = popups && GetWindow() ? popups->FindHoverPopAlbumWindow(GetWindow()->GetHWND()) : nullptr)
        popup->HideIfLeft();
    return true;
}

bool CAlbumBox::OnMouseHover()
{
    // A mouse under which the page scrolls does not rest on anything.
    const ui::UiRect place = GetPosWithScrollOffset();
    // Compares with the place noted on entering or at the last hover, and stores the new one.
    // After a scroll the first hover only records the place; another one at the same place can
    // open the popup.
    if (std::exchange(place_under_mouse_, place) != place)
        return true;
    CHoverPopup* popup = GetHoverPopup();
    if (!popup || !popup->MayOpenOver(*poster_))
        return true;
    // The card gets its album and context before the popup opens, so it doesn't appear with those
    // of the previous poster.
    FillHoverPopup(*popup->GetCard());
    popup->GetCard()->CopyContext(*this);
    popup->OpenOver(*poster_, PositionHoverPopup());
    return true;
}

void CAlbumBox::FillHoverPopup(CHoverPopAlbumBox& card)
{
    card.SetAlbumData(album_);
}

ui::UiRect CAlbumBox::PositionHoverPopup() const
{
    // Climbs to the first ancestor wider than two cards, taken as the row: for a card of 190 that
    // means at least 381. Without such an ancestor an empty rectangle is passed.
    const ui::Box* row = GetParent();
    while (row && row->GetWidth() <= 2 * GetWidth())
        row = row->GetParent();
    return PlaceHoverPopup(GetScreenRect(*this), row ? GetScreenRect(*row) : ui::UiRect());
}

// ---- The labels over it

AlbumExtraInfo CAlbumBox::MakeExtraInfo(const channel::AlbumStruct& album)
{
    // Filled by position, so the order has to match the fields of AlbumExtraInfo.
    return {album.resourceStatus, album.resourceNum, album.score, album.cornerInfoList, album.category};
}

CAlbumBox::Overlay& CAlbumBox::GetOverlay()
{
    if (has_overlay_)
        return overlay_;
    // The search runs once and missing parts stay null from then on. The first call therefore has
    // to come after the skin is built.
    has_overlay_ = true;
    for (const SkinPart& part : {SkinPart(L"poster_bottom_mask", overlay_.bottom_mask, SkinPart::Optional),
                                 SkinPart(L"score_bottom_corner", overlay_.bottom_score, SkinPart::Optional),
                                 SkinPart(L"score_top_left_corner", overlay_.top_score, SkinPart::Optional),
                                 SkinPart(L"episodes", overlay_.episodes, SkinPart::Optional),
                                 SkinPart(L"corner_container", overlay_.corner, SkinPart::Optional)})
        part.find(this);
    return overlay_;
}

void CAlbumBox::SetExtraInfo(const AlbumExtraInfo& info)
{
    if (!IsBuilt())
        return;
    SetEpisodeInfo(info);
    SetCornerLabels(info);
    const Overlay& overlay = GetOverlay();
    // Both labels get the text although ShowScore shows one at most, so a later call can move the
    // score to the other corner without setting it again.
    for (ui::Label* label : {overlay.top_score, overlay.bottom_score})
        if (label)
            label->SetText(info.score > 0 ? FormatScore(info.score) : L"-");
    const bool is_film = info.category == 0;
    // Stays last: it ends in UpdateBottomMask, which must see the episode label's final
    // visibility. Only category 0 shows its score here.
    ShowScore(info.score > 0 && is_film, ScoreBottom);
}

void CAlbumBox::SetEpisodeInfo(const AlbumExtraInfo& info)
{
    ui::Label* episodes = GetOverlay().episodes;
    if (!episodes)
        return;
    const std::wstring text = FormatEpisodeCountText(info.resourceStatus, info.resourceNum);
    // Set as a text id, because the text holds markers and not finished words.
    episodes->SetTextId(text);
    episodes->SetVisible(!text.empty());
}

void CAlbumBox::SetCornerLabels(const AlbumExtraInfo& info)
{
    if (ui::HBox* corner = GetOverlay().corner)
        ShowCornerLabel(*corner, info.cornerInfoList, corner_font_);
}

void CAlbumBox::ShowScore(bool show, int position)
{
    const Overlay& overlay = GetOverlay();
    if (overlay.top_score)
        overlay.top_score->SetVisible(show && position == ScoreTopLeft);
    if (overlay.bottom_score)
        overlay.bottom_score->SetVisible(show && position == ScoreBottom);
    UpdateBottomMask();
}

void CAlbumBox::UpdateBottomMask()
{
    // The mask is shown only while something in it is, so a poster without score and episodes
    // isn't darkened for nothing.
    if (ui::HBox* mask = GetOverlay().bottom_mask)
        mask->SetVisible(HasVisibleItem(*mask));
}

void CAlbumBox::ClearExtraInfo()
{
    // The defaults clear everything: status -1 gives no episode text, an empty badge list empties
    // the corner, and a score of 0 hides both score labels.
    SetExtraInfo({});
    if (rank_box_)
        rank_box_->SetVisible(false);
}
