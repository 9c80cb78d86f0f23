/*
 * Runs a keyword search and shows the results as a growing list of cards, with related titles and
 * hot searches beside it. Search empties the page and calls for a reload; Refresh fetches through
 * Ask, AddPage merges each answer, and LoadSearchResults rebuilds the cards. Scrolling near the
 * end fetches one more page, which is appended instead. Cards and results_.entries run in
 * parallel: the card at index i shows entry i, so the two have to grow and be emptied together.
 * Related titles are looked up by the first result, and the hot searches come from the main
 * window.
 */
#include "ZQClient/frame/search/SearchPageWindow.h"

#include <algorithm>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/channel/FollowingStruct.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Digits.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/cards/HotSearchBoxes.h"
#include "ZQClient/ui/cards/SearchAlbumBox.h"
#include "ZQClient/ui/windows/Skin.h"
#include "utility/String.h"

using search::SearchResultItem;
using search::search_parser::ParseSearchResult;
using utility::string::s2ws;
using utility::string::ws2s;

namespace {

constexpr int kPageSize = 10;
constexpr std::size_t kMostResults = 50;
constexpr int kAhead = 500; // pixels below the view whose results and posters are fetched
constexpr int kCardGap = 32;
constexpr int kCompactBelow = 1283;
constexpr int kRoomForTwoColumns = 908;
constexpr int kRelatedAsked = 6;
constexpr int kMostRelated = 10;

void AddPage(CPages<SearchResultItem>& results, const search::SearchResultPage& page)
{
    std::vector<SearchResultItem> found = page.results;
    // Items whose id is zero or still the default are dropped, since Add is given the id to work
    // with.
    std::erase_if(found, [](const SearchResultItem& item) { return item.id == 0 || item.id == SearchResultItem().id; });
    // Taken from the page as received, not from the filtered copy, so a page whose last items were
    // dropped still leads on to the next one.
    results.cursor = page.results.empty() ? "" : page.results.back().sort;
    results.Add(found, &SearchResultItem::id);
    // An empty page leaves the cursor empty and ends the list. So does the limit: with 40 entries
    // another page may be fetched, with 50 or more none.
    results.has_more = !results.cursor.empty() && results.entries.size() < kMostResults;
}

bool PlayHotSearch(const search::HotSearchItem& item)
{
    const CardContent content{data::WholeNumber(item.id), item.category, s2ws(item.title)};
    PlaySourceInfo source;
    source.page = kSearchPageName;
    source.section = kHotSearchSection;
    source.title = item.title;
    const std::string uuid = StartPlaying(source, content, FindPlace(content.id));
    // Nothing was started, so neither report below is sent.
    if (uuid.empty())
        return false;
    source.channel = "100000001"; // the number of this page
    pingback::SendVideoPlayClick(uuid, item.title, item.id, item.category, source);
    ReportSearchClick(content, item.rank);
    return true;
}

} // namespace

bool CSearchPageWindow::InitPage()
{
    ui::Label* empty_text = nullptr;
    if (!FindParts(GetRoot(), {{L"return", return_},
                               {L"empty_text", empty_text},
                               {L"hot_search_box", hot_search_box_},
                               {L"relate_search_list_box", related_box_},
                               {L"relate_search_items", related_items_},
                               {L"hot_search_list_box", hot_box_},
                               {L"hot_search_items", hot_items_}}))
        return false;
    empty_text->SetTextId(L"STRID_SEARCH_EMPTY");
    WhenClicked(*return_, [] {
        if (CMainInterface* main = GetMainInterface())
            main->ShowCurrentChannel();
    });
    WhenAnnounced(*this, EVENT_ID_HOT_SEARCH_LOADED, [this] { AddHotSearchItems(); });
    WhenViewerChanges(*this, [this] { UpdateVipMarks(); });
    // The hot searches may have been loaded before the page subscribed above, so the first fill
    // does not wait for the event.
    AddHotSearchItems();
    return true;
}

void CSearchPageWindow::ArrangeCards(int width)
{
    // The side column is hidden at a width of 907 and shown at 908.
    hot_search_box_->SetVisible(width >= kRoomForTwoColumns);
    // Compact up to 1282. It is kept in a member because cards added later take their layout from
    // it in AddCard.
    is_compact_ = width < kCompactBelow;
    for (CSearchAlbumBox* card : GetCards())
        card->SetCompactLayout(is_compact_);
}

ui::Control* CSearchPageWindow::AddEmptyRow(ui::Box& list)
{
    return AddCard(list);
}

CSearchAlbumBox* CSearchPageWindow::AddCard(ui::Box& list) const
{
    auto* card = new CSearchAlbumBox;
    list.Add(card);
    card->SetMargin({0, 0, 0, kCardGap});
    card->SetCompactLayout(is_compact_);
    return card;
}

// ---- The keyboard

void CSearchPageWindow::TakeKeyboard()
{
    if (!return_)
        return;
    // The return button is the stop before the first result, so the focus is put there and moved
    // on by one Tab.
    SetFocusControl(return_);
    MoveFocusByTab(true);
}

LRESULT CSearchPageWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // Shift+Tab on the return button leaves the page through the callback, and the base class does
    // not see the key. Without a callback it takes the usual path.
    if (message == WM_KEYDOWN && wParam == VK_TAB && return_ && GetFocusControl() == return_ &&
        platform::IsKeyDown(VK_SHIFT) && on_keyboard_leaves)
        return on_keyboard_leaves(), 0;
    return WindowImplBase::HandleMessage(message, wParam, lParam);
}

// ---- Results

void CSearchPageWindow::Search(const std::wstring& keyword, bool from_history, std::function<void()> on_answered)
{
    // Ask and the cards read the keyword and its origin, so both are set before anything loads.
    // Replacing on_answered_ drops the callback of an earlier search that is still unanswered.
    // Loading empty results clears the old cards, cursor and related titles, so that fetching
    // starts at the first page.
    keyword_ = keyword;
    from_history_ = from_history;
    on_answered_ = std::move(on_answered);
    ForgetContent();
    LoadSearchResults({});
    Reload(false, false);
}

void CSearchPageWindow::Refresh(bool show_toast, bool announce_newest)
{
    const auto ask = [this](const Results& after, int missing, CPageLoad::Answer answer) {
        Ask(after, missing, std::move(answer));
    };
    const auto show = [this](Results results) {
        LoadSearchResults(std::move(results));
        // The parameter has been moved from by now, so the member is asked.
        ShowContent(!results_.entries.empty());
        // Taken out before it runs, so a later refresh does not call it again, and a new search
        // started from inside it keeps its own callback.
        if (const auto on_answered = std::exchange(on_answered_, nullptr))
            on_answered();
    };
    LoadPages(results_, ask, ParseSearchResult, AddPage, show, show_toast, announce_newest);
}

void CSearchPageWindow::Ask(const Results& after, int count, CPageLoad::Answer answer) const
{
    // Asks for at least one page: 3 missing results become 10, while 25 stay 25. The cursor is the
    // sort value of the last result received, and empty for the first page.
    CDataCenter::GetInstance().RequestSearchWithKeyWord(
        GetViewerToken(), {.searchKeyWord = ws2s(keyword_), .size = std::max(kPageSize, count), .sort = after.cursor},
        std::move(answer));
}

void CSearchPageWindow::LoadSearchResults(Results results)
{
    results_ = std::move(results);
    client_->RemoveAll();
    client_->SetScrollPosY(0);
    // The cards have to exist before the exposure is reported, because the height of the first one
    // is measured there.
    AddCards();
    ReportExposure();
    RequestRelatedSearches();
}

// For the results that have none yet.
void CSearchPageWindow::AddCards()
{
    while (std::cmp_less(client_->GetCount(), results_.entries.size())) {
        // A reference, so that the position, counted from 1, stays in results_ for ReportExposure.
        // With 10 cards and 20 entries the loop starts at index 10 and position 11.
        SearchResultItem& result = results_.entries[client_->GetCount()];
        result.position = client_->GetCount() + 1;
        CSearchAlbumBox* card = AddCard(*client_);
        card->SetSourcePage(kSearchPageName);
        card->SetSourceSection(GetSection());
        card->SetSearchData(result, keyword_);
    }
    UpdateVipMarks();
}

void CSearchPageWindow::OnScroll()
{
    const int position = client_->GetScrollPos().cy;
    // Card positions do not include the scroll offset. With the bottom of the list at 700 and a
    // scroll of 1000, cards that begin above 2200 and end below 1000 get their posters.
    for (CSearchAlbumBox* card : GetCards())
        if (card->GetPos().top - position < client_->GetPos().bottom + kAhead && card->GetPos().bottom > position)
            card->HandlePosterImage();
}

void CSearchPageWindow::LoadNextPage()
{
    // Appends without LoadSearchResults, which would scroll back to the top and ask for related
    // titles again.
    const auto add = [this](const search::SearchResultPage& page) {
        AddPage(results_, page);
        AddCards();
    };
    if (results_.has_more && IsNearEnd(kAhead))
        LoadMore([this](CPageLoad::Answer answer) { Ask(results_, kPageSize, std::move(answer)); },
                 WhatIsReadBy(ParseSearchResult, add));
}

void CSearchPageWindow::UpdateVipMarks()
{
    // The exchange stands left of && so that it runs whoever the viewer is. Only the first card
    // can get true, and only when the viewer is not a VIP.
    for (bool is_first = true; CSearchAlbumBox * card : GetCards())
        card->UpdateEpisodeCorners(std::exchange(is_first, false) && !IsViewerVip(), LacksVip());
}

std::vector<CSearchAlbumBox*> CSearchPageWindow::GetCards() const
{
    std::vector<CSearchAlbumBox*> cards;
    // The cast relies on the list holding nothing but search cards, which is why AddEmptyRow goes
    // through AddCard too.
    for (ui::Control* item : client_->GetItems())
        cards.push_back(static_cast<CSearchAlbumBox*>(item));
    return cards;
}

const char* CSearchPageWindow::GetSection() const
{
    return from_history_ ? "历史搜索" : "默认搜索";
}

void CSearchPageWindow::ReportExposure() const
{
    if (!results_.entries.empty() && !IsViewerVip()) {
        PingbackModularExposureEvent offer;
        offer.modularName = kSearchVipOffer;
        offer.exposurePage = kSearchPageName;
        pingback::SendModularExposure(offer);
    }
    // Estimates how many cards fit the window from the height of the first one, leaving out the
    // gaps. At 900 with cards of 250 the room falls to 650, 400, 150 and then -100, so three
    // results are reported. Without results the loop does not run and item 0 is not touched.
    int room = GetWindowPos().GetHeight();
    for (const SearchResultItem& result : results_.entries) {
        room -= client_->GetItemAt(0)->GetFixedHeight();
        if (room < 0)
            break;
        PingbackContentExposureEvent event;
        event.contentName = ws2s(result.name);
        event.contentId = std::to_string(result.id);
        event.contentType = pingback::CategoryName(result.domainType);
        event.exposurePage = kSearchPageName;
        event.exposureSection = GetSection();
        event.exposureLocation = std::to_string(result.position);
        pingback::SendContentExposure(event);
    }
}

// ---- Beside them

void CSearchPageWindow::RequestRelatedSearches()
{
    // Cancelled first, or a late answer about the previous search would fill the box of this one.
    related_request_.Cancel();
    related_items_->RemoveAll();
    ShowRelatedBox(false);
    if (results_.entries.empty())
        return;
    CDataCenter::GetInstance().RequestLikeList(
        GetViewerToken(),
        {std::to_string(results_.entries.front().id), results_.entries.front().domainType, kRelatedAsked},
        related_request_.ToWeakCallback([this](const std::string& answer) { ShowRelatedSearches(answer); }));
}

void CSearchPageWindow::ShowRelatedSearches(const std::string& answer)
{
    const auto related = channel::following_relate_list_parser::ParseFollowingRelateData(answer);
    if (!related)
        return;
    for (const channel::SingleFollowingRelateDrama& drama : *related) {
        // Once ten buttons are there, the remaining titles are passed over.
        if (drama.contentTitle.empty() || related_items_->GetCount() == kMostRelated)
            continue;
        auto* button = new ui::Button;
        related_items_->Add(button);
        button->SetName(L"related_title");
        button->ApplyClass(L"related_title");
        button->SetText(drama.contentTitle);
        // The search gets a copy of the title, because it may remove these buttons, and with them
        // the handler that owns the captured one.
        WhenClicked(*button, [title = drama.contentTitle] {
            if (CMainInterface* main = GetMainInterface())
                main->SearchWithKeyword(std::wstring(title));
        });
    }
    ShowRelatedBox(related_items_->GetCount() > 0);
}

void CSearchPageWindow::ShowRelatedBox(bool show)
{
    // Leaves early when nothing changes, so that clicks are held only when the layout moves.
    if (related_box_->IsOwnVisible() == show)
        return;
    related_box_->SetVisible(show);
    HoldClicks(*hot_search_box_); // the hot searches below it have moved
}

void CSearchPageWindow::AddHotSearchItems()
{
    CMainInterface* main = GetMainInterface();
    if (!main)
        return;
    // On the first fill there is no entry that a click could have been meant for.
    if (hot_items_->GetCount() > 0)
        HoldClicks(*hot_search_box_); // others take their places
    hot_items_->RemoveAll();
    for (const search::HotSearchItem& item : main->GetHotSearchList()) {
        auto* entry = new CHotSearchItemBox;
        hot_items_->Add(entry);
        entry->SetItem(item);
        // The item is captured by value, because the handler outlives this loop and the list it
        // was read from may change.
        entry->AttachClick([item](ui::EventArgs*) { return PlayHotSearch(item); });
    }
    hot_box_->SetVisible(hot_items_->GetCount() > 0);
}
