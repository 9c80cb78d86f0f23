#pragma once

#include <functional>
#include <vector>

#include "ZQClient/data/search/SearchStruct.h"
#include "ZQClient/frame/browse/PageLoad.h"
#include "ZQClient/frame/browse/PageViews.h"
#include "uikit/controls/ListBox.h"
#include "uikit/core/WindowImplBase.h"

class CSearchAlbumBox;

// The results of a search, which grow as the viewer scrolls; beside them related titles and the hot searches.
class CSearchPageWindow : public ui::WindowImplBase {
public:
    // Shows its loading view until the answer is there; `on_answered` runs then, or when none has come.
    void Search(const std::wstring& keyword, bool from_history, std::function<void()> on_answered);
    // The same keyword again, under the loading toast.
    void RequestSearchPage(bool announce_newest);
    bool HasFailed() const { return views_.GetShown() == CPageViews::Failed; }
    void TakeKeyboard(); // to the first result

    std::function<void()> on_keyboard_leaves; // backwards, out of the page

    std::wstring GetSkinFolder() const override { return L"main"; }
    std::wstring GetSkinFile() const override { return L"SearchPageUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientMainSearchWindow"; }

private:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) override;

    void LoadFirstPage(bool with_toast, bool announce_newest);
    void Ask(const std::string& cursor, CPageLoad::Answer answer) const;
    void LoadSearchResults(std::vector<search::SearchResultItem> results);
    void AppendSearchResults(std::vector<search::SearchResultItem> results);
    void ReportExposure() const;
    void OnResultListScroll();
    void UpdateVipMarks();
    std::vector<CSearchAlbumBox*> GetCards() const;
    const char* GetSection() const;

    void RequestRelatedSearches();
    void ShowRelatedSearches(const std::string& answer);
    void AddHotSearchItems();

    std::wstring keyword_;
    bool from_history_ = false;
    std::function<void()> on_answered_;
    std::vector<search::SearchResultItem> results_; // one for each card
    std::string cursor_;                            // where the next page begins; empty when there is none
    bool is_compact_ = false;
    CPageLoad first_page_;
    CPageLoad next_page_;
    nbase::WeakCallbackFlag related_request_;

    bool is_complete_ = false;
    CPageViews views_;
    ui::Control* return_ = nullptr;
    ui::ListBox* client_ = nullptr;
    ui::ListBox* hot_search_box_ = nullptr;
    ui::Box* related_box_ = nullptr;
    ui::Box* related_items_ = nullptr;
    ui::Box* hot_box_ = nullptr;
    ui::Box* hot_items_ = nullptr;
};
