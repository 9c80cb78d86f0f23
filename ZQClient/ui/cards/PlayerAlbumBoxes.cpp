/*
 * Fills the cards beside the player and starts their titles. Each CustomInit binds the controls of
 * its skin and then the click, and a data setter does nothing until that has succeeded. The
 * setters pass their record to ShowDrama for the album, title, corners and poster, then fill in
 * what is their own. A click is only checked at once; the playing itself is posted to the UI
 * thread.
 */
#include "ZQClient/ui/cards/PlayerAlbumBoxes.h"

#include "ZQClient/net/NetManager.h"
#include "ZQClient/ui/EpisodeTexts.h"
#include "ZQClient/ui/cards/CollectCheckBox.h"
#include "platform/nbase/WorkerThreads.h"
#include "uikit/automation/UIAProvider.h"
#include "utility/String.h"

namespace {
constexpr int kRankWidth = 138;
} // namespace

// Takes any record with these field names. The body stands in this source file, so a call from
// another one would find no instance of it to link with.
template <class Drama>
void CPlayerAlbumBox::ShowDrama(const Drama& drama, const std::string& picture)
{
    // An id of 0 means no title from here on: the recommendation card turns it into an empty id
    // for its collect box.
    album_.id = drama.id == channel::kNoDramaId ? 0 : drama.id;
    album_.category = drama.category;
    album_.title = utility::string::s2ws(drama.name);
    album_.imageUrl = picture;
    title_->SetText(album_.title);
    title_->SetToolTipText(album_.title);
    title_->SetAutoToolTip(true);
    // The two -1 stand where the ranking and search cards pass a score and a category.
    SetExtraInfo({drama.resourceStatus, drama.resourceNum, -1, drama.cornerInfoList, -1});
    HandlePosterImage();
}

// The card goes with the title that it belongs to, so the click is over first.
void CPlayerAlbumBox::BindPlayClick()
{
    // CanPlay is asked at the moment of the click, not when the posted task runs. The weak
    // callback drops the task if the card has gone by then. True is returned before anything
    // plays.
    AttachClick([this](ui::EventArgs*) {
        if (!CanPlay())
            return false;
        nbase::PostTaskToThread(uthread::UI, ToWeakCallback([this] { OnClick(); }));
        return true;
    });
}

// ---- Recommendations

bool CVRecommendAlbumBox::CustomInit()
{
    // The skin names a control that the toolkit does not build itself; for other names null is
    // returned.
    const auto create = [](const std::wstring& name) -> ui::Control* {
        return name == L"CollectCheckBox" ? new RecommendCollectCheckBox(true) : nullptr;
    };
    if (!BuildSkin(L"ctx/VRecommendAlbumUI.xml",
                   {{L"poster", poster_},
                    {L"default_poster_image", placeholder_, SkinPart::Optional},
                    {L"title", title_},
                    {L"rank_info_box", rank_info_box_},
                    {L"rank_info", rank_.strip},
                    {L"rank_info_ico", rank_.icon},
                    {L"rank_info_txt", rank_.text},
                    {L"desc", introduction_},
                    {L"poster_collect", collect_, SkinPart::Optional}},
                   create))
        return false;
    BindPlayClick();
    return true;
}

void CVRecommendAlbumBox::SetRecommendData(const channel::LikeDramaStruct& drama)
{
    if (!IsBuilt())
        return;
    ShowDrama(drama, drama.coverVerticalUrl);
    rank_.Show(drama.rankInfo);
    rank_.FitText(kRankWidth);
    introduction_->SetText(utility::string::s2ws(drama.introduction));
    // Read after Show, which has just been given this record's rank. The rank box and the
    // introduction share one place, so exactly one of them is made visible.
    const bool is_ranked = rank_.strip->IsOwnVisible();
    rank_info_box_->SetVisible(is_ranked);
    introduction_->SetVisible(!is_ranked);
    if (collect_)
        collect_->SetCollectState(album_.id == 0 ? "" : std::to_string(album_.id), drama.category, drama.collect);
}

std::string CVRecommendAlbumBox::GetPosterUrlSuffix() const
{
    return BuildImageThumbnailSuffix("jpg", 278, 360);
}

// ---- Related series

bool CVRelateAlbumBox::CustomInit()
{
    if (!BuildSkin(L"ctx/VRelateAlbumUI.xml", {{L"poster", poster_},
                                               {L"default_poster_image", placeholder_, SkinPart::Optional},
                                               {L"title", title_},
                                               {L"cur_playing", cur_playing_}}))
        return false;
    BindPlayClick();
    return true;
}

void CVRelateAlbumBox::SetAlbumData(const channel::RefDramaStruct& drama, bool is_current)
{
    if (!IsBuilt())
        return;
    // Also turns the click off, through CanPlay. It is set anew with each record, so a card that
    // is reused for another title can be clicked again.
    is_current_ = is_current;
    ShowDrama(drama, drama.coverHorizontalUrl);
    cur_playing_->SetVisible(is_current);
    poster_->GetUIAProvider()->SetChosen(is_current);
    title_->SetStateTextColor(ui::kNormal, is_current ? L"app_default_hot_color" : L"white85");
}

std::string CVRelateAlbumBox::GetPosterUrlSuffix() const
{
    return BuildImageThumbnailSuffix("jpg", 300, 169);
}

// Does not call the base version, which would build the other skin. So it has to bind cur_playing_
// as well, because the base SetAlbumData uses it without a test.
bool CHRelateAlbumBox::CustomInit()
{
    if (!BuildSkin(L"ctx/HRelateAlbumUI.xml", {{L"poster", poster_},
                                               {L"default_poster_image", placeholder_, SkinPart::Optional},
                                               {L"title", title_},
                                               {L"cur_playing", cur_playing_},
                                               {L"desc", episode_count_}}))
        return false;
    BindPlayClick();
    return true;
}

void CHRelateAlbumBox::SetAlbumData(const channel::RefDramaStruct& drama, bool is_current)
{
    if (!IsBuilt())
        return;
    CVRelateAlbumBox::SetAlbumData(drama, is_current);
    // The text is an id for SetTextId. An empty one means that there is no count to tell, and the
    // label is hidden.
    const std::wstring text = FormatEpisodeCountText(drama.resourceStatus, drama.resourceNum);
    episode_count_->SetTextId(text);
    episode_count_->SetVisible(!text.empty());
}
