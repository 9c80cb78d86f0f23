#pragma once

#include <optional>
#include <vector>

#include "ZQClient/data/channel/RankListStruct.h"
#include "ZQClient/frame/browse/ListPageWindow.h"

class CAlbumBox;
class CCardGridBox;

// The rankings of a channel: a tab for each, and the titles of one of them in their order.
class CRankListPageWindow : public CListPageWindow {
public:
    using CListPageWindow::CListPageWindow;

    std::wstring GetSkinFile() const override { return L"RankListPageUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientMainRankListPageWindow"; }

private:
    struct TagInfo {
        int id = 0;
        std::string cnTitle; // in usage events
    };

    bool InitPage() override;
    void Refresh(bool show_toast, bool announce_newest) override;
    void ArrangeCards(int width) override;
    ui::Control* AddEmptyRow(ui::Box& list) override;

    std::function<void(CPageLoad::Answer)> RequestRankList(int ranking_id) const; // 0: all of them
    void OnAllLists(const std::vector<channel::RankListStruct>& lists, bool show_toast, bool announce_newest);
    void AddTab(const channel::RankListStruct& list, bool selected);
    void SelectTag(TagInfo tag);
    void LoadList(bool show_toast, bool announce_newest); // of the chosen tab
    void ShowList(const channel::RankListStruct& list);
    void SetEntries(std::vector<channel::RankContentStruct> entries);
    CAlbumBox* AddCard(ui::Box& row, std::size_t index) const;

    std::optional<TagInfo> tag_;
    std::vector<channel::RankContentStruct> entries_;
    ui::Label* page_title_ = nullptr;
    ui::Box* tag_box_ = nullptr;
    CCardGridBox* grid_ = nullptr;
};
