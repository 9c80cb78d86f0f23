#pragma once

#include <vector>

#include "ZQClient/data/channel/FollowingStruct.h"
#include "ZQClient/frame/browse/ListPageWindow.h"

class CFollowingCardBox;

// What the signed-in viewer is watching, and for each of these titles a row of others like it. Those rows come five at
// a time, as the end of the list comes near.
class CFollowingPageWindow : public CListPageWindow {
public:
    using CListPageWindow::CListPageWindow;

    std::wstring GetSkinFile() const override { return L"FollowingPageUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientFollowingPageWindow"; }

private:
    bool InitPage() override;
    void Refresh(bool show_toast, bool announce_newest) override;
    void ArrangeCards(int width) override;
    ui::Control* AddEmptyRow(ui::Box& list) override;
    void OnScroll() override;
    void LoadNextPage() override;

    void LoadAll(bool show_toast, bool announce_newest);
    void FillFollowingPage(std::vector<channel::FollowingDramaStruct> dramas);
    void FillFollowingRow(const std::vector<channel::FollowingDramaStruct>& dramas);
    void RenewFollowingRow();
    void RequestLikeList();
    void AppendRecommendRows(const std::vector<channel::FollowingRelateStruct>& groups);
    CFollowingCardBox* AddRow(const std::wstring& title);
    void LayoutRow(CFollowingCardBox& row) const;

    std::string token_; // of the viewer whose titles these are
    std::vector<channel::FollowingDramaStruct> dramas_;
    std::size_t answered_ = 0; // the recommendations for the first so many of them have come
    int width_ = 0;
};
