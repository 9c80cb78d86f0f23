#pragma once

#include <functional>
#include <vector>

#include "ZQClient/data/search/SearchStruct.h"
#include "ZQClient/frame/browse/ListPageWindow.h"

class CSearchAlbumBox;

// The results of a search, which grow as the viewer scrolls; beside them related titles and the hot searches.
class CSearchPageWindow : public CListPageWindow {
public:
    // Shows its loading view until the answer is there; `on_answered` runs then.
    void Search(const std::wstring& keyword, bool from_history, std::function<void()> on_answered);
    void TakeKeyboard(); // to the first result

    std::function<void()> on_keyboard_leaves; // backwards, out of the page

    std::wstring GetSkinFile() const override { return L"SearchPageUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientMainSearchWindow"; }

private:
    bool InitPage() override;
    void Refresh(bool show_toast, bool announce_newest) override;
    void ArrangeCards(int width) override;
    ui::Control* AddEmptyRow(ui::Box& list) override;
    void OnScroll() override;
    void LoadNextPage() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    using Results = CPages<search::SearchResultItem>;
    void Ask(const Results& after, int count, CPageLoad::Answer answer) const;
    void LoadSearchResults(Results results);
    CSearchAlbumBox* AddCard(ui::Box& list) const;
    void AddCards();
    void ReportExposure() const;
    void UpdateVipMarks();
    std::vector<CSearchAlbumBox*> GetCards() const;
    const char* GetSection() const;

    void RequestRelatedSearches();
    void ShowRelatedSearches(const std::string& answer);
    void ShowRelatedBox(bool show);
    void AddHotSearchItems();

    std::wstring keyword_;
    bool from_history_ = false;
    std::function<void()> on_answered_;
    Results results_; // one for each card
    bool is_compact_ = false;
    nbase::WeakCallbackFlag related_request_;

    ui::Control* return_ = nullptr;
    ui::ListBox* hot_search_box_ = nullptr;
    ui::Box* related_box_ = nullptr;
    ui::Box* related_items_ = nullptr;
    ui::Box* hot_box_ = nullptr;
    ui::Box* hot_items_ = nullptr;
};
