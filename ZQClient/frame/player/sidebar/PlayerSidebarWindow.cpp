/*
 * Shows the album beside the picture: it binds the parts of the skin to members, keeps the current
 * details and switches between the panels and the lists that lie over them. Nothing touches the
 * parts until InitWindow() has found them and set is_complete_. SetDramaDetail() stores the album
 * and chooses the mode, and ShowAlbum() then fills the matching panel from it; Reset() empties the
 * stored details, so it belongs before a new album and not between the two. Clicks end in the
 * player's interface, and keys and drags at the edge are posted to the owner windows.
 */
#include "ZQClient/frame/player/sidebar/PlayerSidebarWindow.h"

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/json/Digits.h"
#include "ZQClient/frame/player/PlayerWndBaseAndInit.h"
#include "ZQClient/ui/EpisodeTexts.h"
#include "ZQClient/ui/cards/CollectCheckBox.h"
#include "ZQClient/ui/player/PlayerDescTopBoxes.h"
#include "ZQClient/ui/windows/SharedControls.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "platform/window/Window.h"
#include "uikit/controls/ListBox.h"
#include "uikit/controls/ScrollBar.h"
#include "uikit/controls/TabBox.h"
#include "uikit/core/UiResources.h"
#include "utility/String.h"
#include "utility/System.h"

// ---- Beginning

CPlayerSidebarWindow::~CPlayerSidebarWindow()
{
    if (CZQClientEnvManager::GetInstance().extra_log)
        utility::system::WriteTestDumpFile(L"PlaySideBarDel");
}

ui::Control* CPlayerSidebarWindow::CreateControl(const std::wstring& name)
{
    // The skin names these controls by their type; whatever is not special to the side bar comes
    // from the shared ones.
    if (name == L"PlayerSelectorTopBox")
        return new CPlayerSelectorTopBox;
    if (name == L"CollectCheckBox")
        return new MainFrameCollectCheckBox(true);
    return CreateSharedControl(name);
}

std::vector<SkinPart> CPlayerSidebarWindow::GetParts()
{
    // Optional parts may stay null, so every use of them asks first. The others are used without a
    // test once is_complete_ is set; a part made optional here needs such tests wherever it is
    // used.
    constexpr auto optional = SkinPart::Optional;
    return {{L"selector_side_bar_box", panels_[PANEL_SELECTOR]},
            {L"trailer_side_bar_box", panels_[PANEL_TRAILER]},
            {L"short_desc_side_bar_box", panels_[PANEL_SHORT_DESC]},
            {L"more_series_side_bar_box", more_series_},
            {L"all_episodes_side_bar_box", all_episodes_},
            {L"drama_desc_top_box", selector_top_},
            {L"trailer_desc_top_box", trailer_top_, optional},
            {L"selector_title", selector_title_},
            {L"selector_tag_text", selector_tags_},
            {L"selector_score_text", selector_score_, optional},
            {L"selector_update_text", selector_update_},
            {L"selector_listbox", selector_list_, optional},
            {L"trailer_listbox", trailer_list_, optional},
            {L"selector_collect", selector_collect_, optional},
            {L"trailer_collect", trailer_collect_, optional},
            {L"selector_vip_box", selector_vip_box_},
            {L"trailer_vip_box", trailer_vip_box_},
            {L"selector_vip_btn", selector_vip_},
            {L"trailer_vip_btn", trailer_vip_},
            {L"selector_episode_list", episode_list_},
            {L"selector_show_all_episodes", show_all_episodes_},
            {L"all_episodes_close", all_episodes_close_},
            {L"all_episodes_tab_parent", tab_parent_},
            {L"all_episodes_tab_list", tab_list_},
            {L"all_episodes_tab_scroll_left", tabs_left_},
            {L"all_episodes_tab_scroll_right", tabs_right_},
            {L"all_episodes_client", episode_pages_},
            {L"selector_relation", selector_albums_.relation},
            {L"selector_relation_box", selector_albums_.relation_box},
            {L"selector_show_all_relation", selector_albums_.show_all_relation},
            {L"selector_recommendation", selector_albums_.recommendation, optional},
            {L"trailer_relation", trailer_albums_.relation},
            {L"trailer_relation_box", trailer_albums_.relation_box},
            {L"trailer_show_all_relation", trailer_albums_.show_all_relation},
            {L"trailer_recommendation", trailer_albums_.recommendation, optional},
            {L"more_series_close", more_series_close_},
            {L"more_series_client", more_series_client_},
            {L"trailer_title", trailer_title_},
            {L"trailer_tag_text", trailer_tags_},
            {L"trailer_short_desc_btn", trailer_short_desc_},
            {L"short_desc_parent", short_desc_parent_, optional},
            {L"player_short_desc_close", short_desc_close_},
            {L"download_btn", download_},
            {L"subscribe", subscribe_},
            {L"unsubscribe", unsubscribe_},
            {L"drama_online_time", online_time_},
            {L"drama_subscribers_count", subscribers_},
            {L"subscribe_tip", subscribe_tip_}};
}

void CPlayerSidebarWindow::InitWindow()
{
    // With a part missing no handler is attached, as AttachHandlers() uses the parts directly, and
    // the public methods that draw return early.
    is_complete_ = FindParts(GetRoot(), GetParts());
    if (is_complete_)
        AttachHandlers();
}

void CPlayerSidebarWindow::AttachHandlers()
{
    ShowVipBoxes(!IsViewerVip());
    WhenClicked(*download_, [this] { OnDownloadClick(); });
    WhenClicked(*selector_vip_, [this] { OnVipClick(); });
    WhenClicked(*trailer_vip_, [this] { OnVipClick(); });
    // Goes back by the mode of the album, since active_panel_ is the introduction itself by now.
    WhenClicked(*short_desc_close_, [this] { TurnTo(is_selector_mode_ ? PANEL_SELECTOR : PANEL_TRAILER); });
    // The trailer's top box is optional, hence the test.
    for (CPlayerSelectorTopBox* top : {selector_top_, trailer_top_})
        if (top)
            WhenClicked(top, L"selector_top_short_desc_btn", [this] { TurnTo(PANEL_SHORT_DESC); });
    WhenClicked(*trailer_short_desc_, [this] { TurnTo(PANEL_SHORT_DESC); });
    // The page and tab of the playing episode are chosen before the list is shown, so it does not
    // open on a page left from earlier browsing.
    WhenClicked(*show_all_episodes_, [this] {
        ScrollToPlayingEpisode();
        ShowList(*all_episodes_);
    });
    // ShowList() hides the panel but leaves active_panel_ alone, so turning to it brings back the
    // one from which the list was opened.
    WhenClicked(*all_episodes_close_, [this] { TurnTo(active_panel_); });
    WhenClicked(*tabs_left_, [this] { TurnTabs(-1); });
    WhenClicked(*tabs_right_, [this] { TurnTabs(1); });
    WhenClicked(*selector_albums_.show_all_relation, [this] { ShowMoreSeries(); });
    WhenClicked(*trailer_albums_.show_all_relation, [this] { ShowMoreSeries(); });
    WhenClicked(*more_series_close_, [this] { TurnTo(active_panel_); });
    // The count goes to a label of this window, which the subscribe buttons do not know.
    subscribe_buttons_.show_count = [this](const std::wstring& text) { subscribers_->SetText(text); };
    subscribe_buttons_.Attach(subscribe_, unsubscribe_);
    // The mouse cannot take hold of the bar; the list is moved by ScrollToPlayingEpisode() in
    // steps of whole rows.
    if (ui::ScrollBar* bar = episode_list_->GetVerticalScrollBar())
        bar->SetMouseEnabled(false);
    // A click on a card may end in new details, which replace the card.
    for (ui::Box* box : {selector_albums_.relation_box, selector_albums_.recommendation, trailer_albums_.relation_box,
                         trailer_albums_.recommendation, static_cast<ui::Box*>(more_series_client_),
                         static_cast<ui::Box*>(episode_list_)})
        if (box)
            box->SetDelayedDestroy(true);
}

// ---- The album

void CPlayerSidebarWindow::SetDramaDetail(const channel::DramaDetailStruct& detail,
                                          const std::string& playing_episode_id)
{
    // Stored even before the window is complete. Apart from the collect boxes nothing is drawn
    // here; ShowAlbum() does that.
    drama_detail_ = detail;
    playing_episode_id_ = playing_episode_id;
    // A series yet to come counts as a trailer even if it has episodes. An album that is neither
    // that nor has episodes leaves the mode as it was.
    if (channel::IsComingSeries(detail))
        is_selector_mode_ = false;
    else if (!detail.episodeVo.empty())
        is_selector_mode_ = true;
    if (!is_complete_)
        return;
    // Only the box of the current mode holds the album; the other is emptied, so it cannot keep
    // the state of an earlier one.
    BaseCollectCheckBox* const active = is_selector_mode_ ? selector_collect_ : trailer_collect_;
    for (BaseCollectCheckBox* collect : {selector_collect_, trailer_collect_})
        if (collect && collect != active)
            collect->SetCollectState({}, -1, false);
    if (active)
        active->SetCollectState(detail.id, detail.category, detail.collect);
}

void CPlayerSidebarWindow::ShowAlbum(bool is_vip)
{
    // The same order of tests as in SetDramaDetail(), so panel and mode agree. If neither case
    // applies, the panel in view stays and only the boxes for membership change.
    if (channel::IsComingSeries(drama_detail_)) {
        LoadTrailer();
        SetPanel(PANEL_TRAILER);
    } else if (!drama_detail_.episodeVo.empty()) {
        LoadSelector();
        SetPanel(PANEL_SELECTOR);
    }
    ShowVipBoxes(!is_vip);
}

void CPlayerSidebarWindow::Reset()
{
    if (!is_complete_)
        return;
    // Comes first because it empties drama_detail_; LoadRecommendations() below then finds nothing
    // and hides the trailer's recommendations as well.
    ClearSelector();
    trailer_title_->SetText({});
    trailer_tags_->SetText({});
    if (trailer_top_)
        trailer_top_->Reset();
    trailer_albums_.relation->SetVisible(false);
    LoadRecommendations(trailer_albums_.recommendation);
    if (trailer_list_)
        trailer_list_->SetScrollPosY(0);
    if (short_desc_parent_)
        short_desc_parent_->RemoveAll();
    // Lets SetPanel() build the introduction anew for the next album.
    is_short_desc_loaded_ = false;
    SetPanel(PANEL_SELECTOR);
}

// The one place where active_panel_ changes. It leaves the keyboard where it is, which suits
// changes that come from playing; TurnTo() is for those the viewer asks for.
bool CPlayerSidebarWindow::SetPanel(int panel)
{
    if (!is_complete_)
        return false;
    // Any number other than the first two means the introduction, so the index into panels_ stays
    // within 0 to 2.
    active_panel_ = panel == PANEL_SELECTOR || panel == PANEL_TRAILER ? panel : PANEL_SHORT_DESC;
    for (int i = 0; i < 3; ++i)
        panels_[i]->SetVisible(i == active_panel_);
    // Both lists cover the panels, so a change of panel has to close them; their close buttons
    // rely on this.
    all_episodes_->SetVisible(false);
    more_series_->SetVisible(false);
    // The introduction is built when it is first turned to and then kept, so albums whose
    // introduction nobody opens cost nothing.
    if (active_panel_ == PANEL_SHORT_DESC && !is_short_desc_loaded_)
        LoadShortDesc();
    return true;
}

void CPlayerSidebarWindow::TurnTo(int panel)
{
    SetPanel(panel);
    GoOnByKey();
}

void CPlayerSidebarWindow::ShowList(ui::Box& list)
{
    list.SetVisible(true);
    // active_panel_ keeps its value while the panel is hidden, for SetPanel() to show it again.
    panels_[active_panel_]->SetVisible(false); // Tab would go to what it covers
    GoOnByKey();
}

bool CPlayerSidebarWindow::LoadTrailer()
{
    if (!is_complete_)
        return false;
    trailer_title_->SetText({});
    trailer_tags_->SetText({});
    if (trailer_top_)
        trailer_top_->SetAlbumData(drama_detail_);
    // The details hold the id as text, while the subscribe buttons take a number.
    subscribe_buttons_.Show({data::WholeNumber(drama_detail_.id), drama_detail_.category, {}}, drama_detail_.reserved,
                            drama_detail_.reserveNum);
    if (drama_detail_.episodeVo.empty())
        return false;
    // One row of series takes 169; from the third series on, when the button for all of them
    // shows, the block is 217 high.
    LoadRelations(trailer_albums_, 169, 217);
    LoadRecommendations(trailer_albums_.recommendation);
    return true;
}

// ---- Membership and downloads

void CPlayerSidebarWindow::ShowVipBoxes(bool show)
{
    if (!is_complete_)
        return;
    selector_vip_box_->SetVisible(show);
    trailer_vip_box_->SetVisible(show);
}

bool CPlayerSidebarWindow::SetDownloadEnabled(bool enabled)
{
    // May be called before the window is complete, so it asks for the button itself; the result
    // tells whether there was one.
    if (download_)
        download_->SetEnabled(enabled);
    return download_ != nullptr;
}

void CPlayerSidebarWindow::OnDownloadClick()
{
    CPlayerInterface* player = GetPlayerInterface();
    if (!player)
        return;
    // Signing in comes before membership, and membership before the download. Who is not signed in
    // gets the login and nothing more from this click; who lacks membership gets the pay window,
    // which is handed the opening of the downloads as its next step.
    if (!IsViewerSignedIn())
        player->ShowLogin();
    else if (!IsViewerVip())
        player->OpenVipPayWindow("下载", nullptr, [player] { player->OpenDownloadWindow(); });
    else
        player->OpenDownloadWindow();
}

void CPlayerSidebarWindow::OnVipClick()
{
    CPlayerInterface* player = GetPlayerInterface();
    if (!player)
        return;
    if (player->IsFullScreen())
        player->ExitFullScreen();
    player->OpenVipPayWindow("侧边栏");
}

// ---- Messages. The edge of the side bar is that of the player's window, two owners up.

LRESULT CPlayerSidebarWindow::OnNcHitTest(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // In full screen no edge can be dragged, so the whole side bar is client area.
    if (display_mode_ == DISPLAY_MODE_FULL_SCREEN)
        return HTCLIENT;
    const LRESULT hit = WindowImplBase::OnNcHitTest(message, wParam, lParam, handled);
    // Only the outer side, the bottom and the corner between them count as edges. Left to right,
    // HTRIGHT is kept, while HTLEFT, where the side bar meets the picture, becomes HTCLIENT; right
    // to left the two change places. The top becomes client area in both.
    const bool is_edge = hit == (ui::UiResources::IsRightToLeft() ? HTLEFT : HTRIGHT) || hit == HTBOTTOM ||
                         hit == (ui::UiResources::IsRightToLeft() ? HTBOTTOMLEFT : HTBOTTOMRIGHT);
    return is_edge ? hit : HTCLIENT;
}

LRESULT CPlayerSidebarWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    const HWND cover = platform::GetParent(GetHWND());
    switch (message) {
    case WM_MOUSEACTIVATE:
        // The high word of lParam is the mouse message that caused the activation. Only the left
        // button takes the focus; MA_ACTIVATE lets the click itself go on to the control.
        if ((static_cast<std::uintptr_t>(lParam) >> 16 & 0xFFFF) == WM_LBUTTONDOWN)
            platform::SetFocus(GetHWND());
        return MA_ACTIVATE;
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONUP:
        // The press on the edge goes to the window two owners up, which is the one to be resized.
        // Returning 0 without the base class keeps the side bar from being resized on its own.
        if (display_mode_ != DISPLAY_MODE_FULL_SCREEN)
            platform::PostMessage(platform::GetParent(cover), message, wParam, lParam);
        return 0;
    case WM_KEYDOWN:
        // Keys that move the focus are left to the base class, so the controls here can be reached
        // by keyboard; the others fall through to the cover, where they act as if pressed over the
        // picture.
        if (IsKeyOfFocus(wParam))
            break;
        [[fallthrough]];
    case WM_KEYUP:
    case WM_SYSKEYDOWN:
        platform::PostMessage(cover, message, wParam, lParam);
        return 0;
    case UWM_SIDEBAR_SUBSCRIBE_TOAST:
        // The marks on the episodes are brought up to date along with the toast, provided there is
        // a login to ask.
        if (GetLoginInterface())
            SetVipState(IsViewerVip());
        // 1 means subscribed; any other value is told as cancelled.
        CToastWindow::Show(GetHWND(), wParam == 1 ? L"STRID_SUBSCRIBE_SUCCEED" : L"STRID_SUBSCRIBE_CANCEL");
        return 0;
    default:
        break;
    }
    return WindowImplBase::HandleMessage(message, wParam, lParam);
}
