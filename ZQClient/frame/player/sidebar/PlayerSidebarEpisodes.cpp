// The side bar's episodes: three rows beside the title, and all of them in pages of fifty.

#include <algorithm>
#include <glog/logging.h>

#include "ZQClient/core/Language.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/frame/player/sidebar/PlayerSidebarWindow.h"
#include "ZQClient/ui/EpisodeTexts.h"
#include "ZQClient/ui/cards/CollectCheckBox.h"
#include "ZQClient/ui/player/PlayerDescTopBoxes.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/ListBox.h"
#include "uikit/controls/TabBox.h"
#include "uikit/render/RenderContext.h"
#include "utility/Client.h"
#include "utility/String.h"

// What each of the two buttons of an episode carries.
struct EpisodesBtnUserData : ui::UserDataBase {
    // Either button carries both pointers, so a click on one restyles the pair. They hold only
    // while both lists are filled and emptied together, as LoadSelector() and ClearSelector() do.
    ui::Button* selectorButton = nullptr; // in the three rows
    ui::Button* allButton = nullptr;      // in the list of all
    channel::EpisodeStruct episode;
};

namespace {

constexpr int kEpisodeColumns = 5;
constexpr int kButtonSize = 51;
constexpr int kGap = 8;
// Heights and scroll positions are all counted in this step: 51 for the button and 8 for the gap,
// 59 in all.
constexpr int kRowHeight = kButtonSize + kGap;
constexpr int kMostRows = 3;
constexpr int kEpisodesOnPage = 50;
constexpr int kTabRowWidth = 253;
constexpr int kTabGap = 6;
constexpr int kTabHeight = 30;

int EpisodeRows(int episodes)
{
    // Rounds up: 15 episodes give 3 rows, 16 give (16 + 4) / 5 = 4.
    return (episodes + kEpisodeColumns - 1) / kEpisodeColumns;
}

const EpisodesBtnUserData* DataOf(const ui::Control* button)
{
    // Null for a control without data or with data of another type, so callers must test the
    // result.
    return dynamic_cast<const EpisodesBtnUserData*>(button->GetUserDataBase());
}

} // namespace

// ---- Filling

bool CPlayerSidebarWindow::LoadSelector()
{
    if (!is_complete_)
        return false;
    LOG(INFO) << "CPlayerSidebarWindow::LoadSelector current playing id=" << playing_episode_id_;
    // The three go together: the data of the buttons in one list points at those in the other, and
    // SelectEpisodesPage() counts on one tab for each page.
    episode_list_->RemoveAll();
    tab_list_->RemoveAll();
    episode_pages_->RemoveAll();
    // Must be set before the episodes are added, because AddEpisode() styles each one at once by
    // this flag and by playing_episode_id_.
    shows_vip_marks_ = LacksVip();
    FillHeader();
    if (selector_list_)
        selector_list_->SetVisible(true);

    const std::vector<channel::EpisodeStruct>& episodes = drama_detail_.episodeVo;
    const int count = static_cast<int>(episodes.size());
    // The button appears from the 16th episode on, when three rows of five no longer hold them
    // all.
    show_all_episodes_->SetVisible(count > kEpisodeColumns * kMostRows);
    // Between one row and three: 7 episodes give 2 * 59 = 118, 40 give 3 * 59 = 177, and an empty
    // album still keeps 59. The list holds every episode and scrolls to the rest.
    episode_list_->SetFixedHeight(kRowHeight * std::clamp(EpisodeRows(count), 1, kMostRows));

    for (int first = 0; first < count; first += kEpisodesOnPage) {
        const int end = std::min(first + kEpisodesOnPage, count);
        auto* page = new ui::TileBox;
        page->SetAttribute(L"columns", std::to_wstring(kEpisodeColumns));
        page->SetAttribute(L"childmargin", std::to_wstring(kGap));
        // Every page is as high as the first, which is the fullest, so the height does not jump
        // between pages. With 120 episodes each gets 10 * 59 = 590, the last one too, though its
        // 20 episodes need only 4 rows.
        page->SetFixedHeight(EpisodeRows(std::min(count, kEpisodesOnPage)) * kRowHeight);
        episode_pages_->Add(page);
        for (int i = first; i < end; ++i)
            AddEpisode(episodes[static_cast<std::size_t>(i)], *page);
        // Tabs count from 1 while the loop counts from 0: for 120 episodes the last round has
        // first = 100 and end = 120, which gives page 2 and the tab 101-120.
        AddEpisodesTab(first / kEpisodesOnPage, first + 1, end);
    }
    // The arrows turn whole rows of tabs, so they depend on the number of rows; the strip itself
    // depends on there being a second page.
    const bool has_more_rows = tab_list_->GetCount() > 1;
    tab_parent_->SetVisible(count > kEpisodesOnPage);
    tabs_left_->SetVisible(has_more_rows);
    tabs_right_->SetVisible(has_more_rows);
    // A first choice, which ScrollToPlayingEpisode() replaces if the playing episode belongs to
    // this album.
    if (count > 0)
        SelectEpisodesPage(0);
    Paint(); // scrolling needs the places
    ScrollToPlayingEpisode();

    // The height is the same with and without more series, unlike in the trailer panel.
    LoadRelations(selector_albums_, 167, 167);
    LoadRecommendations(selector_albums_.recommendation);
    return true;
}

void CPlayerSidebarWindow::FillHeader()
{
    selector_top_->SetAlbumData(drama_detail_);
    selector_title_->SetText(utility::string::s2ws(drama_detail_.name));
    const std::wstring status =
        FormatAlbumEpisodeStatusText(drama_detail_.updateInfo.updateStatus, drama_detail_.episodeCount);
    selector_update_->SetTextId(status);
    // A film has no episodes to come, so its update status stays hidden even when there is a text
    // for it.
    const bool is_film = drama_detail_.category == 0;
    selector_update_->SetVisible(!status.empty() && !is_film);
    const std::wstring tags = FormatYearAndTags(drama_detail_);
    // The slash parts the tags from the score, so it is left out when the skin has no label for
    // the score or there are no tags.
    selector_tags_->SetText(selector_score_ && !tags.empty() ? L" / " + tags : tags);
    if (selector_score_)
        selector_score_->SetTextId(FormatScoreId(drama_detail_.score));
}

void CPlayerSidebarWindow::ClearSelector()
{
    // Emptied first: FillHeader() and LoadRecommendations() below read from it, and so clear the
    // texts and hide the recommendations.
    drama_detail_ = {};
    episode_list_->RemoveAll();
    tab_list_->RemoveAll();
    episode_pages_->RemoveAll();
    show_all_episodes_->SetVisible(false);
    FillHeader();
    for (BaseCollectCheckBox* collect : {selector_collect_, trailer_collect_})
        if (collect)
            collect->SetCollectState({}, -1, false);
    selector_albums_.relation->SetVisible(false);
    LoadRecommendations(selector_albums_.recommendation);
    if (selector_list_) {
        selector_list_->SetScrollPosY(0);
        selector_list_->SetVisible(false); // until there is something to choose
    }
}

void CPlayerSidebarWindow::AddEpisode(const channel::EpisodeStruct& episode, ui::Box& page)
{
    EpisodesBtnUserData data;
    data.selectorButton = new ui::Button;
    data.allButton = new ui::Button;
    data.episode = episode;
    episode_list_->Add(data.selectorButton);
    page.Add(data.allButton);
    for (ui::Button* button : {data.selectorButton, data.allButton}) {
        button->ApplyClass(L"episode");
        // Each button gets a copy of its own, since the local data ends with this method.
        button->SetUserDataBase(std::make_unique<EpisodesBtnUserData>(data));
        // The data is taken from the button that was clicked and not captured, so one handler
        // serves both; a sender without data is not handled.
        button->AttachClick(ToWeakCallback([this](ui::EventArgs* event) {
            const EpisodesBtnUserData* clicked = DataOf(event->sender);
            return clicked && OnEpisodeClick(*clicked);
        }));
    }
    StyleEpisode(data);
}

// The number, or bars for the episode that plays; a mark on what needs membership.
void CPlayerSidebarWindow::StyleEpisode(const EpisodesBtnUserData& data)
{
    const channel::EpisodeStruct& episode = data.episode;
    const std::wstring number = std::to_wstring(episode.seriesNo);
    // Compared by id and not by number. This is why the id must be stored before an episode is
    // styled.
    const bool is_playing = episode.id == playing_episode_id_;
    // Category 0 is marked whatever its paid mode; other episodes only with a paid mode above 0.
    // Without shows_vip_marks_ nothing is.
    const bool is_marked = shows_vip_marks_ && (episode.paidMode > 0 || episode.category == 0);
    // The corner turns with the interface.
    const std::wstring mark = is_marked ? L"file='player/vip_episode_corner.png' dest='28,0,51,12'" : L"";
    for (ui::Button* button : {data.selectorButton, data.allButton}) {
        // Every property is set in both cases, because the same button is styled again when
        // another episode plays or the membership changes.
        button->SetText(is_playing ? L"" : number);
        button->SetToolTipText(is_playing ? lang::NameEpisode(episode.seriesNo) : L"");
        button->SetStateImage(ui::kNormal, is_playing ? L"player/icon/selector_playing_item_normal.png"
                                                      : L"player/selector_item_normal@2x.png");
        button->SetStateImage(ui::kHot, is_playing ? L"player/icon/selector_playing_item_normal.png"
                                                   : L"player/selector_item_hot@2x.png");
        button->SetForeStateImage(ui::kNormal, mark);
        button->GetUIAProvider()->SetChosen(is_playing);
    }
}

// ---- Pages of all episodes. Their tabs stand in rows of which one is seen.

void CPlayerSidebarWindow::AddEpisodesTab(int page, int first, int last)
{
    auto* tab = new ui::Option;
    // A page with one episode shows a single number: 51 episodes give the tabs 1-50 and 51.
    tab->SetText(first == last ? std::to_wstring(first) : std::to_wstring(first) + L"-" + std::to_wstring(last));
    auto* row = static_cast<ui::Box*>(tab_list_->GetItemAt(static_cast<std::size_t>(tab_list_->GetCount() - 1)));
    const int width = GetRenderContext()->MeasureText(tab->GetText(), L"system_14", ui::DT_SINGLELINE).GetWidth() + 8;
    // A tab that does not fit opens a new row. With tabs 60 wide a row grows to 60, 126 and 192; a
    // fourth would make 258, over 253, so three stand in a row.
    if (!row || tab_row_width_ + kTabGap + width > kTabRowWidth) {
        row = new ui::HBox;
        row->SetFixedHeight(kTabHeight);
        row->GetLayout()->SetChildMargin(kTabGap);
        tab_list_->Add(row);
        // Starts one gap below zero, so that the first tab, which has no gap before it, adds just
        // its own width.
        tab_row_width_ = -kTabGap;
    }
    tab_row_width_ += kTabGap + width;
    row->Add(tab);
    tab->ApplyClass(L"episodes_tab");
    tab->SetFixedWidth(width);
    // The handler keeps the number of the page, as a tab's place within its row does not tell it.
    When(*tab, ui::EventType::Select, ToWeakCallback([this, page] { SelectEpisodesPage(page); }));
}

// Shows the page, then looks for its tab by taking off the length of each row passed. With rows of
// three tabs, page 4 leaves 4 - 3 = 1: the second tab of the second row. That row is brought into
// view too.
void CPlayerSidebarWindow::SelectEpisodesPage(int page)
{
    episode_pages_->SelectItem(page);
    int left = page;
    for (int i = 0; i < tab_list_->GetCount(); ++i) {
        const auto* row = static_cast<const ui::Box*>(tab_list_->GetItemAt(static_cast<std::size_t>(i)));
        if (left < row->GetCount()) {
            static_cast<ui::Option*>(row->GetItemAt(static_cast<std::size_t>(left)))->Selected(true);
            tab_list_->SelectItem(i);
            // A step of 0 keeps the row and only sets the arrows anew.
            return TurnTabs(0);
        }
        left -= row->GetCount();
    }
}

// Only the row of tabs in view changes; the page shown stays until a tab is chosen. A step beyond
// either end does nothing, and neither does any step while there are no rows.
void CPlayerSidebarWindow::TurnTabs(int step)
{
    const int row = tab_list_->GetCurSel() + step;
    const int last = tab_list_->GetCount() - 1;
    if (row < 0 || row > last)
        return;
    tab_list_->SelectItem(row);
    tabs_left_->SetEnabled(row > 0);
    tabs_right_->SetEnabled(row < last);
}

// ---- The episode that plays

const EpisodesBtnUserData* CPlayerSidebarWindow::FindEpisode(const std::string& episode_id) const
{
    // The short list is enough for the search, as it holds every episode and its data leads to the
    // button in the pages as well.
    for (const ui::Control* button : episode_list_->GetItems())
        if (const EpisodesBtnUserData* data = DataOf(button); data && data->episode.id == episode_id)
            return data;
    return nullptr;
}

// Its row becomes the second one that is seen, and its page that of all episodes.
void CPlayerSidebarWindow::ScrollToPlayingEpisode()
{
    const EpisodesBtnUserData* playing = FindEpisode(playing_episode_id_);
    if (!playing)
        return;
    // The index serves both lists, since AddEpisode() fills them in the same order.
    const int index = episode_list_->GetItemIndex(playing->selectorButton);
    // Index 63 is in row 12, so the list scrolls to 11 * 59 = 649 and row 11 stays in view above
    // it. In the first row the result would be negative and is held at 0. The page is 63 / 50 = 1.
    episode_list_->SetScrollPosY(kRowHeight * std::max(index / kEpisodeColumns - 1, 0));
    SelectEpisodesPage(index / kEpisodesOnPage);
}

void CPlayerSidebarWindow::SetPlayingEpisode(const std::string& episode_id)
{
    HoldClicks(GetHWND()); // the list scrolls
    // The id is kept even when nothing can be drawn yet; LoadSelector() uses it later.
    const std::string before = std::exchange(playing_episode_id_, episode_id);
    if (!is_complete_ || episode_list_->GetCount() == 0)
        return;
    // Only two episodes change their looks: the one that loses the bars and the one that gets
    // them. An id that is not in this album is passed over.
    for (const std::string& id : {before, episode_id})
        if (const EpisodesBtnUserData* data = FindEpisode(id))
            StyleEpisode(*data);
    ScrollToPlayingEpisode();
    // Also closes the list of all episodes, so a choice made there leads back to the panel.
    SetPanel(PANEL_SELECTOR);
}

const channel::EpisodeStruct* CPlayerSidebarWindow::GetPlayingEpisode() const
{
    const EpisodesBtnUserData* playing =
        is_complete_ && episode_list_->IsVisible() ? FindEpisode(playing_episode_id_) : nullptr;
    // Points into the data of a button, so it must not be kept beyond the next filling or clearing
    // of the list.
    return playing ? &playing->episode : nullptr;
}

void CPlayerSidebarWindow::SetVipState(bool)
{
    const bool marks = LacksVip();
    // Buttons are styled anew only when the marks really change. The test for completeness comes
    // first, so that the flag is not altered before there are parts.
    if (!is_complete_ || std::exchange(shows_vip_marks_, marks) == marks)
        return;
    for (const ui::Control* button : episode_list_->GetItems())
        if (const EpisodesBtnUserData* data = DataOf(button))
            StyleEpisode(*data);
}

bool CPlayerSidebarWindow::OnEpisodeClick(const EpisodesBtnUserData& data)
{
    const channel::EpisodeStruct episode = data.episode; // the buttons may go meanwhile
    CPlayerInterface* player = GetPlayerInterface();
    // Before the player is asked, so the bars move to the chosen episode at once.
    SetPlayingEpisode(episode.id);
    if (player) // where it was left: who has hit the wrong one comes back to the right one
        player->PlayEpisode(episode.dramaId, episode.category, episode.id, utility::uuid::GenerateGUID(),
                            player->GetPlayInfo().record.source, -1, -1.0F, {});
    return true;
}
