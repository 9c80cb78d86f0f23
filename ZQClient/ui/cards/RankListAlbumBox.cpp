/*
 * Shows one entry of a ranking, with its place on the poster and its heat below the title.
 * CustomInit has to succeed before the three setters have any effect. They do not depend on each
 * other: size, place and entry each touch their own controls.
 */
#include "ZQClient/ui/cards/RankListAlbumBox.h"

#include "ZQClient/ui/EpisodeTexts.h"

namespace {

constexpr int kDesignedHeight = 332;

} // namespace

bool CRankListAlbumBox::CustomInit()
{
    if (!BuildSkin(L"ctx/VRankListAlbumUI.xml", {{L"poster", poster_},
                                                 {L"default_poster_image", placeholder_, SkinPart::Optional},
                                                 {L"title", title_},
                                                 {L"top_drama_hot_label", hot_label_},
                                                 {L"rank_list_icon", rank_icon_},
                                                 {L"poster_gap", poster_gap_}}))
        return false;
    BindPlayClick();
    return true;
}

void CRankListAlbumBox::SetItemSize(ui::CSize size)
{
    if (!IsBuilt())
        return;
    SetFixedWidth(size.cx);
    SetFixedHeight(size.cy);
    // Multiplied before it is divided, as whole numbers would otherwise give 0 for any height
    // below the designed one. A card 332 high gets a gap of 12, one of 249 gets 9.
    poster_gap_->SetFixedHeight(12 * size.cy / kDesignedHeight); // the poster takes what is left
}

void CRankListAlbumBox::SetRankIcon(int place)
{
    if (!IsBuilt())
        return;
    // Places 1 to 3 have pictures of their own and the others share one: 2 takes
    // rank_list_icon_2.png, 7 takes rank_list_icon_n.png. The number is written over it in both
    // cases.
    const bool has_medal = place >= 1 && place <= 3;
    rank_icon_->SetBkImage(L"main/rank/rank_list_icon_" + (has_medal ? std::to_wstring(place) : L"n") + L".png");
    rank_icon_->SetText(std::to_wstring(place));
}

void CRankListAlbumBox::SetHotMark(const channel::RankContentStruct& entry)
{
    if (!IsBuilt())
        return;
    ClearAlbum();
    album_.id = entry.contentId;
    album_.category = entry.category;
    album_.title = entry.title;
    album_.imageUrl = entry.verticalImage;
    title_->SetText(entry.title);
    hot_label_->SetText(GroupDigits(std::to_wstring(entry.rankingValue)));
    SetExtraInfo({entry.resourceStatus, entry.resourceNum, static_cast<float>(entry.score), entry.cornerInfoList,
                  entry.category});
}
