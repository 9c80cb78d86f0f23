/*
 * Fills and places the two lists under the search box and passes on what is chosen there. A caller
 * fills a window first and then calls ShowUnder, which notes where the box is and lets FitHeight
 * size the window from GetContentHeight; a height of zero hides it. Every choice ends in
 * SearchFor, which goes to the main window. Keys that mean nothing to a list are sent back to the
 * box, and a list that loses the focus hides itself.
 */
#include "ZQClient/frame/search/SearchDropDowns.h"

#include <algorithm>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/ui/cards/HotSearchBoxes.h"
#include "ZQClient/ui/windows/DropDownWindow.h"
#include "ZQClient/ui/windows/FlowBox.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "utility/String.h"

namespace {

constexpr int kWidth = 360;
constexpr int kHighest = 505;
constexpr int kHistoryHead = 50;
constexpr int kHotHead = 63;
constexpr int kSuggestionHeight = 30;
constexpr int kPadding = 16;

constexpr const wchar_t* kTabTexts[] = {L"STRID_SEARCH_HOTLIST", L"STRID_TV_PLAY", L"STRID_HOME_NAV_FILM",
                                        L"STRID_ANIME"};
// One index serves both the titles and the codes, so they must stay equally long and in the same
// order.
static_assert(std::size(kTabTexts) == CHotSearches::kCodes.size());

// The service marks what was typed.
std::wstring WithoutMarks(std::wstring text)
{
    // The place is not moved on after a removal, because the rest of the text slides into it.
    // "<em>ab</em>c" becomes "ab</em>c" and then "abc".
    for (const std::wstring_view mark : {L"<em>", L"</em>"})
        for (std::size_t at = 0; (at = text.find(mark, at)) != std::wstring::npos;)
            text.erase(at, mark.size());
    return text;
}

void AddKeyword(ui::Box& box, const wchar_t* look, const std::wstring& keyword, std::function<void()> on_click)
{
    // No button for an empty word, so the number of children is the number of real entries.
    if (keyword.empty())
        return;
    auto* button = new ui::Button;
    box.Add(button);
    button->SetName(look);
    button->ApplyClass(look);
    button->SetText(keyword);
    WhenClicked(*button, std::move(on_click));
}

} // namespace

void CSearchDropDown::ShowUnder(const ui::Control& box)
{
    // It begins where the box begins, which is on the right in a mirrored window.
    const ui::UiRect place = GetScreenRect(box);
    // For a mirrored box from 500 to 900 the list spans 540 to 900, flush with the right edge.
    const int left = box.IsMirror() ? place.right - kWidth : place.left;
    // Kept because a change of tab or a cleared history fits the height again without a new call
    // of ShowUnder.
    box_ = {left, place.top, left + kWidth, place.bottom};
    platform::SetInputMethodEnabled(GetHWND(), true); // words that are typed here go on in the box
    if (FitHeight())
        ShowWindow(true, false);
}

bool CSearchDropDown::FitHeight()
{
    // Seventeen suggestions need 17 * 30 + 16 = 526 and are cut to 505; sixteen need 496 and fit.
    const int height = std::min(GetContentHeight(), kHighest);
    if (height == 0)
        return Hide(), false;
    const ui::UiRect screen = platform::MonitorFromPoint(box_.GetCenter()).work_area;
    // Does not activate the list, so the viewer can go on typing in the box.
    SetWindowPosRect(PlaceList(box_, {kWidth, height}, screen), false, SWP_NOACTIVATE | SWP_NOZORDER);
    return true;
}

// Takes its own copy of the keyword, which stays valid even if the button that held it is removed.
void CSearchDropDown::SearchFor(std::wstring keyword, int source, bool add_to_history)
{
    Hide();
    if (CMainInterface* main = GetMainInterface())
        main->Search(keyword, source, add_to_history);
}

bool CSearchDropDown::TakeKeyboard()
{
    if (!platform::IsWindowVisible(GetHWND()))
        return false;
    platform::SetFocus(GetHWND());
    // Moves the focus to the first choice; the result tells the box whether the key is used up.
    return MoveFocusByTab(true, GetChoices());
}

// Only what chooses here, or belongs to another key, stays here. Words go on in the box.
LRESULT CSearchDropDown::OnKeyDown(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // The modifiers are here because they come before the key they belong to; sent to the box,
    // they would close the list at once.
    constexpr WPARAM own[] = {VK_RETURN, VK_SPACE, VK_SHIFT, VK_CONTROL, VK_MENU};
    if (MoveInMenu(wParam, GetRoot()))
        return 0;
    if (std::ranges::find(own, wParam) != std::end(own))
        return Leave(handled);
    return GoOnInBox(message, wParam, lParam);
}

LRESULT CSearchDropDown::OnChar(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // Blanks and control characters, such as the one from Return, stay with the list; everything
    // above goes to the box.
    return wParam > L' ' ? GoOnInBox(message, wParam, lParam) : Leave(handled);
}

LRESULT CSearchDropDown::GoOnInBox(UINT message, WPARAM wParam, LPARAM lParam)
{
    const HWND owner = platform::GetOwner(GetHWND());
    // Must come before the message is sent, so that the box has the focus when it arrives. Losing
    // the focus also hides this window.
    platform::SetFocus(owner); // which gives it to the box
    return platform::SendMessage(owner, message, wParam, lParam);
}

LRESULT CSearchDropDown::OnKillFocus(UINT, WPARAM, LPARAM, bool& handled)
{
    Hide();
    return Leave(handled);
}

// ---- History and hot searches

void CSearchHotAndHistoryWindow::InitWindow()
{
    ui::Control* clear = nullptr;
    // The tabs are looked for only when all other parts are there. Otherwise the window stays
    // incomplete, and its height of zero keeps it hidden.
    is_complete_ = FindParts(GetRoot(), {{L"scroll_box", scroll_box_},
                                         {L"history_box", history_box_},
                                         {L"clear_history_btn", clear},
                                         {L"history_client", history_client_},
                                         {L"hot_box", hot_box_},
                                         {L"hot_client", hot_client_}}) &&
                   tabs_.Find(GetRoot());
    if (!is_complete_)
        return;
    WhenClicked(*clear, [this] {
        CLocalData::GetInstance().ClearSearchHistory();
        FillHistory({});
        // Shrinks the window to the hot searches, or hides it when there are none.
        FitHeight();
    });
}

void CSearchHotAndHistoryWindow::FillHistory(const std::vector<std::wstring>& keywords)
{
    if (!is_complete_)
        return;
    history_client_->RemoveAll();
    for (const std::wstring& keyword : keywords)
        AddKeyword(*history_client_, L"recent_search", keyword,
                   [this, keyword] { SearchFor(keyword, SEARCH_FROM_HISTORY, true); });
    history_box_->SetVisible(history_client_->GetCount() > 0);
    // The height depends on how the words fill rows of this width, so it is measured after they
    // are added.
    history_box_->SetFixedHeight(kHistoryHead + history_client_->GetHeightAt(kWidth));
    scroll_box_->SetScrollPosY(0);
}

void CSearchHotAndHistoryWindow::FillHotLists(const CHotSearches& lists)
{
    if (!is_complete_)
        return;
    // The general list decides for the whole box, even if one of the other kinds has entries.
    hot_box_->SetVisible(!lists.Get().empty());
    // This runs at every opening; without it the tabs would pile up.
    tabs_.Clear();
    // The tabs hold a reference to the lists and read them when clicked, so they show the latest
    // answer, and the lists must live as long as the tabs. The lists differ in length, hence the
    // new fit after each change. The first fill needs none, as ShowUnder follows.
    for (std::size_t i = 0; i < std::size(kTabTexts); ++i)
        tabs_.Add(L"hot_tab", TextOf(kTabTexts[i]), [this, &lists, i] {
            ShowHotList(lists.Get(CHotSearches::kCodes[i]));
            FitHeight();
        });
    ShowHotList(lists.Get());
}

void CSearchHotAndHistoryWindow::ShowHotList(const CHotSearches::List& list)
{
    hot_client_->RemoveAll();
    for (const search::HotSearchItem& item : list) {
        auto* entry = new CSearchHistoryWndItemBox;
        hot_client_->Add(entry);
        entry->SetItem(item);
        entry->AttachClick([this, title = utility::string::s2ws(item.title)](ui::EventArgs*) {
            return SearchFor(title, SEARCH_TYPED, true), true;
        });
    }
    // The box is as high as its head and all its entries; what exceeds the window is reached by
    // scrolling.
    hot_box_->SetFixedHeight(kHotHead + hot_client_->GetCount() * CSearchHistoryWndItemBox::kHeight);
}

int CSearchHotAndHistoryWindow::GetContentHeight() const
{
    if (!is_complete_)
        return 0;
    // A history of 90 gives 106 when it stands alone, with the padding below it. With hot searches
    // the sum is taken without padding, and with neither it is zero.
    const int history = history_box_->IsOwnVisible() ? history_box_->GetFixedHeight() : 0;
    if (hot_box_->IsOwnVisible())
        return history + hot_box_->GetFixedHeight();
    return history ? history + kPadding : 0;
}

ui::Control* CSearchHotAndHistoryWindow::GetChoices() const
{
    // The keyboard starts in the upper of the two lists that is visible.
    return history_box_->IsOwnVisible() ? static_cast<ui::Control*>(history_client_) : hot_client_;
}

// ---- Suggestions

void CSearchLenovoWindow::InitWindow()
{
    FindParts(GetRoot(), {{L"client", client_}});
}

void CSearchLenovoWindow::FillSuggestions(const std::vector<std::wstring>& suggestions)
{
    if (!client_)
        return;
    client_->RemoveAll();
    client_->SetScrollPosY(0);
    for (const std::wstring& suggestion : suggestions) {
        // The marks are gone from both the text on the button and the words that are searched.
        const std::wstring keyword = WithoutMarks(suggestion);
        // Not added to the history here; the box stores it when the next search replaces it.
        AddKeyword(*client_, L"suggestion", keyword, [this, keyword] { SearchFor(keyword, SEARCH_SUGGESTED, false); });
    }
}

int CSearchLenovoWindow::GetContentHeight() const
{
    // Without the client part, or without suggestions, the height is zero and the window hides.
    const int rows = client_ ? client_->GetCount() : 0;
    return rows ? rows * kSuggestionHeight + kPadding : 0;
}
