/*
 * Shows one search result and plays it or one of its episodes. SetSearchData keeps the record,
 * fills the texts and builds the episode buttons, whose look DressEpisodeButtons sets from that
 * record, the height of their box and the VIP switch. It has to run again when one of these
 * changes, which SetCompactLayout and UpdateEpisodeCorners see to. With each layout SetPos divides
 * the title row between the name and the rank. Clicks on the poster, title, play button and
 * numbers lead to PlaySearchedAlbum.
 */
#include "ZQClient/ui/cards/SearchAlbumBox.h"

#include <algorithm>

#include <glib.h>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/net/NetManager.h"
#include "ZQClient/pingback/PingbackEvents.h"
#include "ZQClient/ui/vip/OpenPurchase.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/RichEdit.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

namespace {

constexpr int kWidestAlbumRank = 360;
constexpr int kNarrowestRank = 120; // below it nobody could read which list it is

// What differs between a wide page and a narrow one.
struct Sizes {
    // Looked up by name with each switch; a control that the skin lacks is passed over.
    const wchar_t* control;
    const wchar_t* normal;
    const wchar_t* compact;
};
// Both lists of a row name the same attributes. A switch applies only one of them, so an attribute
// given in just one list would keep its value after switching back.
constexpr Sizes kSizes[] = {
    {L"poster", LR"(width="177" height="230")", LR"(width="138" height="180")"},
    {L"desc_box", LR"(margin="16,0,0,0")", LR"(margin="12,0,0,0")"},
    {L"tags_box", LR"(margin="0,12,0,0")", LR"(margin="0,9,0,0")"},
    {L"desc", LR"(margin="0,12,0,0" height="41" singleline="false")",
     LR"(margin="0,9,0,0" height="21" singleline="true")"},
    {L"play_box", LR"(margin="0,14,0,0" height="32")", LR"(margin="0,11,0,0" height="24")"},
    {L"play", LR"(textpadding="32,0,12,0" forenormalimage="file='public/button/btn_play_white.png' dest='12,8,28,24'")",
     LR"(textpadding="20,0,10,0" forenormalimage="file='public/button/btn_play_white_12.png' dest='6,6,18,18'")"},
    {L"vip_btn", LR"(textpadding="32,0,12,0" forenormalimage="file='main/vip/vip_ico_16.png' dest='12,8,28,24'")",
     LR"(textpadding="20,0,10,0" forenormalimage="file='main/vip/vip_ico_12.png' dest='6,6,18,18'")"},
    {L"episode_box", LR"(margin="0,22,0,0" childmargin="8" height="51")",
     LR"(margin="0,19,0,0" childmargin="6" height="40")"},
};

// Letter for letter, so that places in it are places in the text.
std::wstring InOneCase(std::wstring text)
{
    // Raised first and then lowered, so that letters with two small forms meet: both ς and σ
    // become Σ and then σ.
    for (wchar_t& letter : text)
        letter = static_cast<wchar_t>(g_unichar_tolower(g_unichar_toupper(static_cast<gunichar>(letter))));
    return text;
}

} // namespace

// The pieces are cut from the name itself, so they keep its letter case and together give the
// whole name. "Abcab" with the keyword "AB" gives "Ab" marked, "c" plain and "ab" marked. An empty
// keyword gives the name as one plain piece, an empty name gives none.
std::vector<CSearchAlbumBox::Segment> CSearchAlbumBox::SplitHighlightSegments(const std::wstring& name,
                                                                              const std::wstring& keyword)
{
    const std::wstring text = InOneCase(name);
    const std::wstring key = InOneCase(keyword);
    std::vector<Segment> segments;
    std::size_t done = 0;
    // The search goes on behind the last match, so matches do not overlap: "aaa" with "aa" is "aa"
    // marked and "a" plain.
    for (std::size_t at = 0; !key.empty() && (at = text.find(key, done)) != std::wstring::npos;) {
        if (at > done)
            segments.push_back({name.substr(done, at - done), false});
        segments.push_back({name.substr(at, key.size()), true});
        done = at + key.size();
    }
    if (done < name.size())
        segments.push_back({name.substr(done), false});
    return segments;
}

bool CSearchAlbumBox::CustomInit()
{
    if (!BuildSkin(L"ctx/SearchAlbumUI.xml", {{L"poster", poster_},
                                              {L"default_poster_image", placeholder_},
                                              {L"title", title_box_},
                                              {L"title_txt", title_txt_},
                                              {L"tags", tags_},
                                              {L"desc_box", desc_box_},
                                              {L"desc", introduction_},
                                              {L"play", play_},
                                              {L"vip_btn", vip_btn_},
                                              {L"episode_box", episode_box_},
                                              {L"rank_info_box", rank_box_},
                                              {L"rank_info", rank_strip_.strip},
                                              {L"rank_info_ico", rank_strip_.icon},
                                              {L"rank_info_txt", rank_strip_.text}}))
        return false;
    GetUIAProvider()->SetLabelledBy(*title_box_); // a 3 among its buttons is an episode of that
    AttachClick([this](ui::EventArgs*) { return PlaySearchedAlbum(GetSearchedAlbum()); });
    vip_btn_->AttachClick([this](ui::EventArgs*) { return OnVipClick(); });
    return true;
}

// Gives the same callback to three controls instead of the card as a whole, so a click beside them
// does not play. The weak wrapper keeps it from running once the card is gone.
void CSearchAlbumBox::AttachClick(const ui::EventCallback& callback)
{
    if (!IsBuilt())
        return;
    for (ui::Control* button : std::initializer_list<ui::Control*>{poster_, title_box_, play_})
        button->AttachClick(ToWeakCallback(callback));
}

void CSearchAlbumBox::SetSearchData(const search::SearchResultItem& record, const std::wstring& keyword)
{
    if (!IsBuilt())
        return;
    // Kept before the buttons are dressed, as they read their episodes from it. Clicks and the
    // window of all episodes use it later.
    record_ = record;
    album_.id = record.id;
    album_.category = record.domainType;
    album_.title = record.name;
    album_.imageUrl = record.coverVerticalUrl.empty() ? record.coverHorizontalUrl : record.coverVerticalUrl;

    // Emptied first, because the pieces below are appended.
    title_txt_->SetText({});
    for (const Segment& segment : SplitHighlightSegments(record.name, keyword))
        title_txt_->AddColorText(segment.text, segment.is_marked ? L"app_default_hot_color" : L"white85");
    title_box_->SetToolTipText(record.name);
    // Without a rank the strip gets an empty record, so that the place of an earlier result does
    // not stay.
    rank_strip_.Show(record.hasRankInfo ? record.rankInfo : channel::RankInfoStruct());

    // The dot comes only between two parts: "2023" with the tags A and B gives "2023·A·B", and
    // without a release time "A·B".
    std::wstring tags = utility::string::s2ws(record.releaseTime);
    for (const search::CategoryTag& tag : record.categoryTag)
        tags += (tags.empty() ? L"" : L"·") + tag.name;
    tags_->SetText(tags);
    introduction_->SetText(record.introduction);

    episode_box_->RemoveAll();
    if (record.domainType != 0)
        for (const search::EpisodeStructInSearchAlbum& episode : record.episodeVo)
            AddEpisodeButton(episode);
    DressEpisodeButtons();
    SetExtraInfo({record.resourceStatus, record.resourceNum, static_cast<float>(record.score), record.cornerInfoList,
                  record.domainType});
}

// The row is shared before the base lays out the children, so that they are placed with their new
// widths. A card 800 wide with a poster of 177 and a left margin of 16 leaves 607.
void CSearchAlbumBox::SetPos(ui::UiRect rect)
{
    if (IsBuilt()) {
        const ui::UiRect beside_poster = desc_box_->GetMargin();
        ShareTitleRow(rect.GetWidth() - poster_->GetFixedWidth() - beside_poster.left - beside_poster.right);
    }
    CAlbumBox::SetPos(rect);
}

// The name comes first. Its place in a rank list has what the name leaves.
void CSearchAlbumBox::ShareTitleRow(int width)
{
    title_txt_->SetMaxWidth(std::max(width, 0));
    const ui::UiRect beside_title = rank_box_->GetMargin();
    // In a row of 607, a name of 300 and margins of 10 leave 297, which the rank gets. A name of
    // 500 leaves 97, below the least width, and the rank is hidden.
    const int left_over = width - title_txt_->EstimateSize({width, 0}).cx - beside_title.left - beside_title.right;
    rank_box_->SetVisible(left_over >= kNarrowestRank);
    rank_strip_.FitText(std::clamp(left_over, kNarrowestRank, kWidestAlbumRank));
}

void CSearchAlbumBox::AddEpisodeButton(const search::EpisodeStructInSearchAlbum& episode)
{
    auto* button = new ui::Button;
    episode_box_->Add(button);
    button->ApplyClass(L"episode_btn");
    button->SetText(episode.ellipsis ? L"..." : std::to_wstring(episode.seriesNo));
    if (episode.ellipsis)
        button->SetToolTipTextId(L"STRID_ALL_EPISODES");
    button->SetName(episode.ellipsis ? L"all_episodes" : L"episode_" + button->GetText());
    // The episode is captured by value, so the click does not depend on the record's list, which
    // the next SetSearchData replaces.
    button->AttachClick([this, episode](ui::EventArgs*) { return OnEpisodeClick(episode); });
}

// Pairs buttons and episodes by their order, so there must be one button for each episode, added
// in the order of the list. A result without buttons is simply passed over.
void CSearchAlbumBox::DressEpisodeButtons()
{
    for (std::size_t i = 0; ui::Control * button : episode_box_->GetItems()) {
        const search::EpisodeStructInSearchAlbum& episode = record_.episodeVo[i++];
        // The box's height serves as the width too, which makes squares of 51 or, in the compact
        // layout, 40. It has to be set before ShowVipCorner, which reads it.
        button->SetFixedWidth(episode_box_->GetFixedHeight());
        button->SetFixedHeight(episode_box_->GetFixedHeight());
        ShowVipCorner(*button, shows_corners_ && episode.paidMode > 0 && !episode.ellipsis);
    }
}

// The sizes are applied only on a change. The card starts as not compact, so a first call with
// false leaves the skin's own values. The buttons follow after the list, since it changes the
// height of their box. The card's height is set from the poster's with every call.
void CSearchAlbumBox::SetCompactLayout(bool compact)
{
    if (!IsBuilt())
        return;
    if (std::exchange(is_compact_, compact) != compact) {
        for (const Sizes& sizes : kSizes)
            if (ui::Control* control = FindSubControl(sizes.control))
                control->ApplyAttributeList(compact ? sizes.compact : sizes.normal);
        DressEpisodeButtons();
    }
    SetFixedHeight(poster_->GetFixedHeight());
}

void CSearchAlbumBox::UpdateEpisodeCorners(bool show_vip_button, bool show_corners)
{
    if (!IsBuilt())
        return;
    vip_btn_->SetVisible(show_vip_button);
    // The switch is remembered, so buttons built for a later record get their corners without
    // another call.
    if (std::exchange(shows_corners_, show_corners) != show_corners)
        DressEpisodeButtons();
}

std::string CSearchAlbumBox::GetPosterUrlSuffix() const
{
    return BuildImageThumbnailSuffix("jpg", 354, 460);
}

std::wstring CSearchAlbumBox::GetPosterFolder() const
{
    return utility::fs::FileSystem::get_search_cache_dir();
}

// The ellipsis opens the window of all episodes, the other buttons play theirs. The click counts
// as handled even if no player started.
bool CSearchAlbumBox::OnEpisodeClick(const search::EpisodeStructInSearchAlbum& episode)
{
    if (!episode.ellipsis)
        PlaySearchedAlbum(GetSearchedAlbum(), episode.seriesNo);
    else if (CMainInterface* main = GetMainInterface())
        main->ShowSearchAlbumEpisodesListWnd(record_, this);
    return true;
}

bool CSearchAlbumBox::OnVipClick()
{
    PingbackModularClickEvent event;
    event.buttonName = kSearchVipOffer;
    event.sourcePage = kSearchPageName;
    OpenPurchase(event);
    return true;
}
