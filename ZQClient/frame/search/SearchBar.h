#pragma once

#include <string>
#include <vector>

#include "ZQClient/frame/browse/PageLoad.h"
#include "ZQClient/frame/search/HotSearches.h"
#include "platform/window/Types.h"

class CCustomBaseBox;
class CSearchDropDown;
class CSearchHotAndHistoryWindow;
class CSearchLenovoWindow;
class CSearchPageWindow;
namespace ui {
class Control;
class RichEdit;
} // namespace ui

// The search box of the main window and all that hangs on it: the words that it proposes, its two drop-downs, the page
// of results and their episode lists.
class CSearchBar : public nbase::SupportWeakCallback {
public:
    // The frame lies around the other two. `show_page` makes the page of results the current one.
    CSearchBar(ui::Control& frame, ui::RichEdit& edit, ui::Control& button, std::function<void()> show_page);

    void RequestPlaceholderAndHotSearch();
    CHotSearches& GetHotSearches() { return hot_searches_; }

    void Search(const std::wstring& keyword, int source, bool add_to_history);
    void ClearSearchText(); // empties the box; the same words may be searched again
    void ShowSearchAlbumEpisodesListWnd(const search::SearchResultItem& album, const CCustomBaseBox& card);

    HWND GetPageWindow() const; // none before the first search
    bool IsPageShown() const;
    void RefreshPage(bool show_toast, bool announce_newest);

    // Sees the messages of the main window first; true for one that is used up.
    bool HandleMessage(UINT message, WPARAM wParam);

private:
    void OnSearchBoxFocus(bool focused, bool is_chosen);
    void OnSearchTextChange();
    void OnSearchSubmit();
    std::wstring GetTyped() const;
    void SetText(const std::wstring& text);
    void FocusQuietly();

    void OnSearchPlaceHolderResponse(const std::string& answer);
    void ShowNextPlaceholder();
    void RequestSearchLenovo();
    void ShowSearchHotAndHistoryWindow();
    void HideDropDowns();

    HWND GetMainWindow() const;
    template <class Window>
    Window* Make(Window*& window, const wchar_t* name, UINT style);

    ui::Control& frame_;
    ui::RichEdit& edit_;
    std::function<void()> show_page_;
    bool is_own_doing_ = false;    // the text or the focus changes, but not by the viewer
    bool awaits_hot_list_ = false; // the viewer has opened the drop-down before there was one
    std::wstring last_keyword_;
    std::vector<std::wstring> placeholders_;
    std::size_t next_placeholder_ = 0;
    nbase::WeakCallbackFlag placeholder_timer_;
    nbase::WeakCallbackFlag suggestions_; // the pause before their request, and its answer
    CHotSearches hot_searches_;
    CPageLoad episodes_;

    // Made when first needed; they live as long as the main window.
    CSearchHotAndHistoryWindow* hot_and_history_ = nullptr;
    CSearchLenovoWindow* suggestion_window_ = nullptr;
    CSearchPageWindow* page_ = nullptr;
};
