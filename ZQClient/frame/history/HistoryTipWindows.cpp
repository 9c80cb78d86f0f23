/*
 * Fills the drop-down with its history and favourites tabs, and the small window that offers the
 * last film again. The drop-down gets its history from the caller and asks the service for
 * favourites itself; both lists stay filled side by side, and ShowChosenList shows the one whose
 * tab is selected. The offer takes two steps: LoadLastWatched must find a card before Offer shows
 * the window and starts its time. When the skin lacks a part, is_complete_ or a null client_ turns
 * the loading methods into no-ops.
 */
#include "ZQClient/frame/history/HistoryTipWindows.h"

#include <climits>
#include <ranges>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Digits.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/EpisodeTexts.h"
#include "ZQClient/ui/cards/HistoryAlbumBoxes.h"
#include "ZQClient/ui/cards/HistoryCardBoxes.h"
#include "ZQClient/ui/cards/RenewCards.h"
#include "platform/window/Window.h"
#include "utility/String.h"

namespace {

constexpr int kShowFor = 5000;

// In usage events.
constexpr char kPage[] = "首页";
constexpr char kHistory[] = "历史记录";
constexpr char kFavourites[] = "收藏";
constexpr char kContinue[] = "继续播放提示框";

// The card belongs to no list yet, and the caller has to place it. The drop-down hands this to
// RenewCards, while AddCard places the card itself.
template <class Card>
Card* MakeCard(const char* channel)
{
    auto* card = new Card;
    card->SetSourcePage(kPage);
    card->SetSourceChannel(channel);
    return card;
}

template <class Card>
Card* AddCard(ui::Box& list, const char* channel)
{
    auto* card = MakeCard<Card>(channel);
    list.Add(card);
    return card;
}

void SendPageView(const char* source)
{
    PingbackPageEvent view(PINGBACK_PAGE_VIEW);
    view.pageName = kPage;
    view.sourcePage = source;
    pingback::SendPage(view);
}

} // namespace

// ---- The drop-down

void CHistoryTipWindow::InitWindow()
{
    ui::Option* opt_history = nullptr;
    ui::Button* more = nullptr;
    // The && keeps views_ from being set up unless the parts were found. Its callback asks for the
    // favourites again, with nothing to run afterwards.
    is_complete_ = FindParts(GetRoot(), {{L"history_client", history_client_},
                                         {L"collect_client", collect_client_},
                                         {L"opt_history", opt_history},
                                         {L"opt_collect", opt_collect_},
                                         {L"empty_text", empty_text_},
                                         {L"more", more}}) &&
                   views_.Find(GetRoot(), [this] { RequestFavourites(); });
    if (!is_complete_)
        return;
    // Selected before the handlers are attached, so this first choice does not run ShowChosenList.
    opt_history->Selected(true);
    for (ui::Option* tab : {opt_history, opt_collect_})
        When(*tab, ui::EventType::Select, [this] { ShowChosenList(); });
    WhenClicked(*more, [this] {
        Hide();
        GetMainInterface()->ShowPersonalCenterModule(opt_collect_->IsSelected() ? MODULE_FAVOURITES : MODULE_HISTORY);
    });
}

void CHistoryTipWindow::LoadHistoryData(history::Records records)
{
    if (!is_complete_)
        return;
    std::vector<channel::HomeSectionStruct> groups = channel::historyparser::HistoryToAlbumGroups(records);
    const auto is_empty = [](const channel::HomeSectionStruct& group) { return group.recommendContentVOList.empty(); };
    // Relies on at least one group, the last being what is older than a week, even if empty. It is
    // copied because pop_back destroys it. With groups of 0 and 2 films and 5 earlier ones, only
    // the group of 2 shows; with 0 and 0, the 5 earlier ones do.
    const channel::HomeSectionStruct earlier = groups.back();
    groups.pop_back();
    std::erase_if(groups, is_empty);
    if (groups.empty() && !is_empty(earlier)) // who was away for more than a week has watched something, too
        groups.push_back(earlier);

    // Boxes are matched to groups by title key, so that a box already in the list can be filled
    // again instead of being replaced.
    const auto shows = [](const CHistorySmallTipCardBox& box, const channel::HomeSectionStruct& group) {
        return box.GetTitleKey() == group.titleKey;
    };
    const auto make = [] { return MakeCard<CHistorySmallTipCardBox>(kHistory); };
    const auto fill = [](CHistorySmallTipCardBox& box, const auto& group) { return box.SetCardData(group); };
    if (RenewCards<CHistorySmallTipCardBox>(*history_client_, groups, shows, make, fill))
        HoldClicks(GetHWND());
    // An open list keeps its place when it is renewed under the viewer's eyes.
    if (!IsShown())
        history_client_->SetScrollPosY(0);
    ShowChosenList();
}

void CHistoryTipWindow::RequestFavourites(std::function<void()> on_answered)
{
    if (!is_complete_)
        return;
    const auto ask = [](CPageLoad::Answer answer) {
        CDataCenter::GetInstance().RequestFavoritesFindNew(GetViewerToken(), {.size = kMostFavourites},
                                                           std::move(answer));
    };
    // The cards are in place before on_answered runs, so the caller can ask at once whether there
    // are favourites. A failed request does not call it.
    const auto show = [this, on_answered = std::move(on_answered)](const channel::CollectPageStruct& favourites) {
        LoadCollectData(favourites.content);
        if (on_answered)
            on_answered();
    };
    // Favourites from an earlier answer stay in the list, so the failure only shows when there are
    // none.
    const auto fail = [this] {
        without_favourites_ = CPageViews::Failed;
        views_.SetFailure(favourites_load_.WhyNot());
        ShowChosenList();
    };
    // Set before the load starts, so that it cannot overwrite what the load reports.
    without_favourites_ = CPageViews::Loading;
    ShowChosenList();
    favourites_load_.Start(
        {.ask = ask, .show = WhatIsReadBy(channel::collect_parser::ParseCollectFind, show), .fail = fail});
}

void CHistoryTipWindow::ForgetFavourites()
{
    // Stopped first, or a late answer could bring back the favourites just removed.
    favourites_load_.Stop();
    LoadCollectData({});
}

void CHistoryTipWindow::LoadCollectData(const std::vector<channel::CollectAlbumStruct>& favourites)
{
    if (!is_complete_)
        return;
    // From here on an empty list means that there are no favourites, no longer that they are
    // loading or failed.
    without_favourites_ = CPageViews::Empty;
    collect_client_->RemoveAll();
    // Cuts the list even if the service sends more than was asked for; a shorter one passes
    // unchanged.
    for (const channel::CollectAlbumStruct& favourite : favourites | std::views::take(kMostFavourites)) {
        channel::AlbumStruct album;
        album.id = data::WholeNumber(favourite.contentId);
        album.title = utility::string::s2ws(favourite.title);
        album.imageUrl = favourite.coverHorizontalUrl;
        album.category = favourite.type;
        album.cornerInfoList = favourite.cornerInfoList;
        album.score = static_cast<float>(favourite.score);
        AddCard<CHSmallAlbumBox>(*collect_client_, kFavourites)
            ->SetHistoryData(album, FormatEpisodeCountText(favourite.resourceStatus, favourite.resourceNum),
                             CHSmallAlbumBox::kNoProgress);
    }
    collect_client_->SetScrollPosY(0);
    ShowChosenList();
}

void CHistoryTipWindow::ShowChosenList()
{
    const bool favourites = opt_collect_->IsSelected();
    const bool is_empty = (favourites ? collect_client_ : history_client_)->GetCount() == 0;
    history_client_->SetVisible(!favourites);
    collect_client_->SetVisible(favourites);
    // Cards win over the state: three favourites from before stay visible while new ones load.
    // History knows no loading or failed state, since its records are handed in ready.
    views_.Show(!is_empty ? CPageViews::Content : favourites ? without_favourites_ : CPageViews::Empty);
    empty_text_->SetTextId(favourites ? L"STRID_EMPTY_COLLECT" : L"STRID_EMPTY_HISTORY");
}

LRESULT CHistoryTipWindow::OnLButtonDown(UINT, WPARAM, LPARAM, bool& handled)
{
    // is_complete_ is tested first because opt_collect_ may be null without it. The tab selected
    // at the click names the source of the page view.
    SendPageView(is_complete_ && opt_collect_->IsSelected() ? kFavourites : kHistory);
    return Leave(handled);
}

// ---- Continue watching

void CContinueWatchTipWindow::InitWindow()
{
    linger_ = INT_MAX; // Offer ends it, not the mouse that leaves
    if (!FindParts(GetRoot(), {{L"client", client_}}))
        return;
    WhenClicked(GetRoot(), L"close_btn", [this] { Hide(); });
    WhenClicked(GetRoot(), L"mask_btn", [this] {
        Hide();
        // The cast holds because only LoadLastWatched fills client_, and with this type of card.
        // An empty list gives null and nothing plays.
        if (auto* card = static_cast<CHSmallAlbumBox*>(client_->GetItemAt(0)))
            card->OnPlayClicked();
    });
}

bool CContinueWatchTipWindow::LoadLastWatched()
{
    if (!client_)
        return false;
    HoldClicks(GetHWND());
    client_->RemoveAll();
    // At most one record comes back, so at most one card is made. last.front() is only reached
    // inside the loops, where a group holds an album; an empty history ends with false and no
    // offer.
    history::Records last = history::Newest(1);
    std::vector<channel::HomeSectionStruct> groups = channel::historyparser::HistoryToAlbumGroups(last);
    groups.pop_back(); // nothing from before this week is offered
    for (const channel::HomeSectionStruct& group : groups)
        for (const channel::AlbumStruct& album : group.recommendContentVOList) {
            auto* card = AddCard<CHSmallAlbumBox>(*client_, kContinue);
            card->SetHistoryData(album, {}, channel::historyparser::WatchedShare(last.front()));
            if (album.episodeLabel.empty()) // the episode's number needs the second line
                card->SetSingleLine();
        }
    return client_->GetCount() > 0;
}

void CContinueWatchTipWindow::Offer(const ui::Control& button)
{
    if (!ShowUnder(button))
        return;
    HoldClicks(GetHWND());
    // The time of an earlier offer would otherwise run on and hide this one too soon.
    shows_.Cancel();
    EndAfter(*this, kShowFor, shows_.ToWeakCallback([this] { Hide(); }));
}

void CContinueWatchTipWindow::OnHidden()
{
    // However the window was hidden, no time left over from this showing can hide the next.
    shows_.Cancel();
}

LRESULT CContinueWatchTipWindow::OnLButtonDown(UINT, WPARAM, LPARAM, bool& handled)
{
    SendPageView(kContinue);
    return Leave(handled);
}
