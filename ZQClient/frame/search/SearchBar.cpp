/*
 * Drives the search box: text and focus decide which drop-down is open, and a submit, or a choice
 * made elsewhere, ends in Search, which fills the page of results. Typing waits for a pause, then
 * asks for suggestions; an empty box shows the history and the hot searches instead. Changes that
 * the code itself makes to text or focus are marked with is_own_doing_, so that they open nothing.
 * The windows are made on first use through Make, and the delayed tasks and their answers are tied
 * to flags that can be cancelled.
 */
#include "ZQClient/frame/search/SearchBar.h"

#include <chrono>

#include <glog/logging.h>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/search/SearchAlbumEpisodesListWindow.h"
#include "ZQClient/frame/search/SearchDropDowns.h"
#include "ZQClient/frame/search/SearchPageWindow.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/nbase/WorkerThreads.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/RichEdit.h"
#include "utility/String.h"

using namespace std::chrono_literals;

using utility::string::trim;

namespace {

constexpr auto kPlaceholderStays = 3s;
// Counted from the last change of the text.
constexpr auto kPauseInTyping = 950ms;

constexpr char kTopBarName[] = "导航栏"; // in usage events

void ReportSubmit()
{
    PingbackContentClickEvent event;
    event.eventName = "UM_Event_SearchClick";
    event.sourcePage = kSearchPageName;
    event.sourceChannel = kTopBarName;
    pingback::SendContentClick(event);
}

void ReportPageView(bool add_to_history)
{
    PingbackPageEvent view(PINGBACK_PAGE_VIEW);
    view.pageName = view.sourcePage = kSearchPageName;
    view.sourceSection = add_to_history ? "默认搜索" : "历史搜索";
    pingback::SendPage(view);
}

void ReportAnswer(const std::wstring& keyword, int source)
{
    PingbackSearchEvent event;
    event.searchKeyword = utility::string::ws2s(keyword);
    // Every source but the two named here counts as history.
    event.keywordType = source == SEARCH_TYPED ? "完整输入" : source == SEARCH_SUGGESTED ? "联想内容" : "历史";
    event.sourcePage = kSearchPageName;
    event.sourceChannel = kTopBarName;
    event.searchRecommend = "有";
    pingback::SendSearch(event);
}

} // namespace

CSearchBar::CSearchBar(ui::Control& frame, ui::RichEdit& edit, ui::Control& button, std::function<void()> show_page)
    : frame_(frame), edit_(edit), show_page_(std::move(show_page))
{
    edit.GetUIAProvider()->SetLabelledBy(button); // its hint is a title
    using ui::EventType;
    edit.AttachEvent(EventType::SetFocus, ToWeakCallback([this](ui::EventArgs* event) {
                         // Focus that the code sets, or that comes with a nonzero wParam, changes
                         // only the look of the box and opens no drop-down.
                         const bool is_chosen = !is_own_doing_ && !event->wParam;
                         return OnSearchBoxFocus(true, is_chosen), true;
                     }));
    When(edit, EventType::KillFocus, ToWeakCallback([this] { OnSearchBoxFocus(false, false); }));
    When(edit, EventType::TextChange, ToWeakCallback([this] { OnSearchTextChange(); }));
    When(edit, EventType::Return, ToWeakCallback([this] { OnSearchSubmit(); }));
    WhenClicked(button, ToWeakCallback([this] { OnSearchSubmit(); }));
    // A box that already has the focus gets no SetFocus event from a click, so the click itself
    // must bring back a hidden drop-down.
    WhenClicked(edit, ToWeakCallback([this] {
                    if (!hot_and_history_ || !platform::IsWindowVisible(hot_and_history_->GetHWND()))
                        ShowSearchHotAndHistoryWindow();
                }));
    // Opens the drop-down again with the list it lacked, but only while the viewer still waits for
    // it; hiding it or typing ends the wait.
    WhenAnnounced(*this, EVENT_ID_HOT_SEARCH_LOADED, [this] {
        if (awaits_hot_list_)
            ShowSearchHotAndHistoryWindow();
    });
    // What stands in the box comes to the recent searches of whoever searches next.
    WhenAnnounced(*this, EVENT_ID_LOGOUT, [this] { ClearSearchText(); });
}

HWND CSearchBar::GetMainWindow() const
{
    return frame_.GetWindow()->GetHWND();
}

// Returns the window, making it if there is none yet. The member is set only once creation has
// worked, so after a failure it stays null, the caller gets null, and the next call tries again.
template <class Window>
Window* CSearchBar::Make(Window*& window, const wchar_t* name, UINT style)
{
    if (window)
        return window;
    auto* made = new Window;
    if (CreateWindowLogged(*made, GetMainWindow(), name, style, "CSearchBar::Make", !(style & WS_CHILD)))
        window = made;
    return window;
}

// ---- The box

void CSearchBar::OnSearchBoxFocus(bool focused, bool is_chosen)
{
    frame_.SetBkImage(focused ? L"file='public/zqclient/main_banner_serach_box_bg_hot.png' corner='10,10,10,10'"
                              : L"file='public/zqclient/main_banner_serach_box_bg.png' corner='10,10,10,10'");
    if (!focused)
        HideDropDowns();
    else if (is_chosen)
        ShowSearchHotAndHistoryWindow();
}

void CSearchBar::OnSearchTextChange()
{
    // Stops both a pause that is running and a request on its way, as both hang on this flag. It
    // stands before the check below, so a text set by the code also stops suggestions for the old
    // one.
    suggestions_.Cancel();
    awaits_hot_list_ = false;
    if (is_own_doing_)
        return;
    if (GetTyped().empty())
        return ShowSearchHotAndHistoryWindow();
    if (suggestion_window_) // it shows suggestions for the words before
        suggestion_window_->Hide();
    // Each change cancels the task of the one before. Three letters typed 300 ms apart lead to one
    // request, 950 ms after the third.
    nbase::PostDelayedTaskToThread(uthread::UI, suggestions_.ToWeakCallback([this] { RequestSearchLenovo(); }),
                                   kPauseInTyping);
}

void CSearchBar::OnSearchSubmit()
{
    // The hint counts only when the box is quite empty and the hint came from the service. A box
    // with nothing but blanks gives an empty keyword, and nothing is searched.
    const bool takes_hint = edit_.GetTextLength() == 0 && !placeholders_.empty();
    const std::wstring keyword = takes_hint ? trim(edit_.GetPromptText()) : GetTyped();
    HideDropDowns();
    // Submitting the same words again does nothing while their results are on show. It goes
    // through when the page has failed or is not shown.
    if (keyword.empty() || (keyword == last_keyword_ && IsPageShown() && !page_->HasFailed()))
        return;
    Search(keyword, SEARCH_TYPED, true);
    ReportSubmit();
}

std::wstring CSearchBar::GetTyped() const
{
    return trim(edit_.GetText());
}

void CSearchBar::SetText(const std::wstring& text)
{
    // The change is reported while SetText runs, so OnSearchTextChange sees the flag and stops
    // early.
    is_own_doing_ = true;
    edit_.SetText(text);
    is_own_doing_ = false;
}

void CSearchBar::ClearSearchText()
{
    // Otherwise OnSearchSubmit could take the same words for a repetition and ignore them.
    last_keyword_.clear();
    SetText({});
}

void CSearchBar::FocusQuietly()
{
    is_own_doing_ = true;
    edit_.SetFocus();
    is_own_doing_ = false;
}

bool CSearchBar::HandleMessage(UINT message, WPARAM wParam)
{
    // The drop-downs are placed in screen coordinates when they open and would stay behind when
    // the window moves or its content scrolls.
    if (message == WM_MOVE || message == WM_SIZE || message == WM_MOUSEWHEEL || message == WM_NCLBUTTONDOWN)
        HideDropDowns();
    if (message != WM_KEYDOWN || !edit_.IsFocused())
        return false;
    if (wParam == VK_ESCAPE || wParam == VK_PRIOR || wParam == VK_NEXT) // the page scrolls by these, as by the wheel
        HideDropDowns();
    // A drop-down that is not visible refuses the keyboard, so the one that is open gets it. If
    // neither takes it, the key goes on to the page below.
    if (wParam == VK_DOWN)
        for (CSearchDropDown* window : std::initializer_list<CSearchDropDown*>{hot_and_history_, suggestion_window_})
            if (window && window->TakeKeyboard())
                return true;
    // Tab goes forward into the results; with Shift it is left to the usual order.
    const bool goes_on = wParam == VK_DOWN || (wParam == VK_TAB && !platform::IsKeyDown(VK_SHIFT));
    if (!goes_on || !IsPageShown())
        return false;
    page_->TakeKeyboard();
    return true;
}

// ---- What it proposes

void CSearchBar::RequestPlaceholderAndHotSearch()
{
    // This answer and those of the hot searches arrive on their own, in no fixed order.
    CDataCenter::GetInstance().RequestSearchPlaceHolderList(
        GetViewerToken(), ToWeakCallback([this](const std::string& answer) { OnSearchPlaceHolderResponse(answer); }));
    hot_searches_.RequestHotSearchLists();
}

void CSearchBar::OnSearchPlaceHolderResponse(const std::string& answer)
{
    const auto records = search::search_parser::ParseSearchPlaceHolder(answer);
    if (!records) {
        LOG(ERROR) << "CSearchBar::OnSearchPlaceHolderResponse search placeholder request json empty.";
        return;
    }
    std::vector<std::wstring> words;
    for (const search::SearchPlaceHolder& record : *records)
        if (!record.placeHolder.empty())
            words.push_back(utility::string::s2ws(record.placeHolder));
    // An answer without words leaves the former hints in place, and ShowNextPlaceholder never
    // divides by zero.
    if (words.empty())
        return;
    placeholders_ = std::move(words);
    next_placeholder_ = 0;
    ShowNextPlaceholder();
}

// Shows the words in a circle: with three of them, places 0, 1, 2 and then 0 again. The count
// itself is not wrapped, so it is zero only for a fresh list, whose first word shows even while
// the box has the focus. Needs at least one word.
void CSearchBar::ShowNextPlaceholder()
{
    // Return searches for the word that shows, so it stays while the viewer is in the box.
    if (!edit_.IsFocused() || next_placeholder_ == 0)
        edit_.SetPromptText(placeholders_[next_placeholder_++ % placeholders_.size()]);
    // A new list calls this while the timer of the old one may be running; only one chain must
    // remain. The timer goes on while the viewer is in the box, but the word does not advance.
    placeholder_timer_.Cancel();
    nbase::PostDelayedTaskToThread(uthread::UI, placeholder_timer_.ToWeakCallback([this] { ShowNextPlaceholder(); }),
                                   kPlaceholderStays);
}

void CSearchBar::RequestSearchLenovo()
{
    // The answer hangs on suggestions_ like the pause before it. Once the text changes or the
    // drop-downs are hidden, a late answer is dropped and cannot open a window for old words.
    CDataCenter::GetInstance().RequestSearchLenovo(
        GetViewerToken(), GetTyped(), suggestions_.ToWeakCallback([this](const std::string& answer) {
            const auto suggestions = search::search_parser::ParseSearchLenovo(answer);
            // An answer that cannot be read leaves the windows as they are.
            if (!suggestions || !Make(suggestion_window_, L"ZQClientSearchLenovoWindow", kPopupStyle))
                return;
            if (hot_and_history_)
                hot_and_history_->Hide();
            suggestion_window_->FillSuggestions(*suggestions);
            suggestion_window_->ShowUnder(frame_);
        }));
}

void CSearchBar::ShowSearchHotAndHistoryWindow()
{
    if (suggestion_window_)
        suggestion_window_->Hide();
    if (!Make(hot_and_history_, L"ZQClientSearchHistoryWindow", kPopupParentStyle))
        return;
    // Filled at every opening, since searches and lists may have changed in the meantime. Both
    // must be in place before ShowUnder, which measures them.
    hot_and_history_->FillHistory(CLocalData::GetInstance().GetSearchHistory());
    hot_and_history_->FillHotLists(hot_searches_);
    hot_and_history_->ShowUnder(frame_);
    // Remembers that the general list is still lacking. This holds even when neither list has
    // anything to show and the window stays hidden.
    awaits_hot_list_ = hot_searches_.Get().empty();
}

// The box loses the focus to a drop-down that is being clicked: that one stays.
void CSearchBar::HideDropDowns()
{
    suggestions_.Cancel();
    awaits_hot_list_ = false;
    for (CSearchDropDown* window : std::initializer_list<CSearchDropDown*>{hot_and_history_, suggestion_window_})
        if (window && platform::GetFocus() != window->GetHWND())
            window->Hide();
}

// ---- Results

void CSearchBar::Search(const std::wstring& keyword, int source, bool add_to_history)
{
    if (keyword.empty() || !Make(page_, L"ZQClientMainSearchWindow", WS_CHILD | WS_CLIPSIBLINGS))
        return;
    // When the keyboard leaves the page it returns to the box, without opening a drop-down.
    page_->on_keyboard_leaves = ToWeakCallback([this] { FocusQuietly(); });
    // The flag is true for a word from the history. The report is handed over for the page to
    // call, not sent here.
    page_->Search(keyword, source != SEARCH_TYPED && source != SEARCH_SUGGESTED,
                  [keyword, source] { ReportAnswer(keyword, source); });
    if (!IsPageShown())
        show_page_();

    CLocalData& local = CLocalData::GetInstance();
    // Words that still stand in the box are kept before they are overwritten. Someone types "ab"
    // and picks the suggestion "abc": "ab" is stored now, and "abc", which comes without
    // add_to_history, follows with the next search because it then stands in the box.
    if (const std::wstring typed = GetTyped(); !typed.empty())
        local.AddSearchHistory(typed);
    if (add_to_history)
        local.AddSearchHistory(keyword);
    // OnSearchSubmit compares with this to notice a repetition.
    last_keyword_ = keyword;
    SetText(keyword);
    FocusQuietly(); // the keyboard goes on from here, also after a click in a drop-down
    ReportPageView(add_to_history);
}

HWND CSearchBar::GetPageWindow() const
{
    return page_ ? page_->GetHWND() : nullptr;
}

bool CSearchBar::IsPageShown() const
{
    return platform::IsWindowVisible(GetPageWindow());
}

void CSearchBar::RefreshPage(bool show_toast, bool announce_newest)
{
    if (page_)
        page_->Reload(show_toast, announce_newest);
}

void CSearchBar::ShowSearchAlbumEpisodesListWnd(const search::SearchResultItem& album, const CCustomBaseBox& card)
{
    // Copied into the callbacks, because the answer comes later and neither the result nor its
    // card need exist by then.
    const SearchedAlbum searched{{album.id, album.domainType, album.name}, card.GetSource(album.name), album.position};
    const auto ask = [album = searched.content](CPageLoad::Answer answer) {
        CDataCenter::GetInstance().RequestQueryEpisodeList(GetViewerToken(), album.id, album.category, answer);
    };
    const auto show =
        [searched](const std::vector<search::SearchAlbumEpisodeInfo>& episodes) {
            LOG_IF(ERROR, episodes.empty())
                << "CSearchBar::ShowSearchAlbumEpisodesListWnd album episode list return error.";
            // Reports success only when there are episodes and their window has opened.
            return !episodes.empty() && (new CSearchAlbumEpisodesListWindow(searched, episodes))->Open(nullptr);
        };
    // One loader serves all albums; it asks, has the answer parsed and hands the episodes to show.
    episodes_.Start({.ask = ask,
                     .show = WhatIsReadBy(search::search_parser::ParseSearchAlbumEpisodeInfo, show),
                     .with_toast = true});
}
