#pragma once

#include <vector>

#include "ZQClient/data/channel/AlbumStruct.h"
#include "ZQClient/frame/browse/CategoryFilters.h"
#include "ZQClient/frame/browse/ListPageWindow.h"

class CAlbumBox;
class CCardGridBox;

// All titles, narrowed down by filters. These stand above the cards and scroll away with them; a line then tells what
// is chosen, and brings them back over the list.
class CCategoryPageWindow : public CListPageWindow {
public:
    using CListPageWindow::CListPageWindow;

    void AppendAlbums(const std::vector<channel::FilteredDramaStruct>& dramas);

    std::wstring GetSkinFile() const override { return L"CategoryPageUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientMainCategoryWindow"; }

private:
    bool InitPage() override;
    void Refresh(bool show_toast, bool announce_newest) override;
    void ArrangeCards(int width) override;
    ui::Control* AddEmptyRow(ui::Box& list) override;
    void OnScroll() override;
    void LoadNextPage() override;

    // ---- Filters
    void ShowFilters(std::vector<channel::DramaFilterChannelStruct> channels);
    void ShowGroups();
    ui::Option* AddOption(ui::Box& row, const std::wstring& group, bool selected, std::function<void()> on_select);
    void FitFilters(int width);
    void Fold();
    void Unfold();
    void PlaceFilters(ui::Box* container); // none: folded away
    int GetFoldedPosition() const;         // of the list, when the filters have just left it

    // ---- Titles
    void LoadOtherTitles();
    void LoadTitles(bool show_toast, bool announce_newest); // in place of those that are there
    void Ask(CategoryFilterQuery query, const CPages<channel::AlbumStruct>& after, int count,
             CPageLoad::Answer answer) const;
    void Show(CPages<channel::AlbumStruct> titles);
    CAlbumBox* AddCard(ui::Box& row, std::size_t index) const;

    CCategoryFilters filters_;
    CategoryFilterQuery query_; // of these titles
    CPages<channel::AlbumStruct> titles_;

    ui::Box* filter_box_ = nullptr; // in one of the two containers
    ui::Box* fixed_container_ = nullptr;
    ui::ScrollableBox* floating_container_ = nullptr; // as high as the page at most
    ui::Box* channel_row_ = nullptr;
    ui::Box* group_rows_ = nullptr;
    ui::Control* summary_bar_ = nullptr;
    ui::Label* summary_ = nullptr;
    ui::Control* views_box_ = nullptr;
    CCardGridBox* grid_ = nullptr;
    int filters_height_ = 0;
};
