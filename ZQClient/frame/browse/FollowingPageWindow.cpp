/*
 * Fills one scrolled list with the titles the viewer is watching (row 0) and, below it, rows of
 * recommendations made from them. A full load runs from LoadAll to FillFollowingPage, which starts
 * the list afresh and sends the first RequestLikeList; scrolling near the end sends the following
 * ones. RenewFollowingRow replaces row 0 alone and leaves dramas_ as it was, because answered_ is
 * an index into it. Answers are tied to token_, the viewer they were asked for.
 */
#include "ZQClient/frame/browse/FollowingPageWindow.h"

#include <algorithm>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/channel/ToAlbumStruct.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/ui/cards/FollowingBoxes.h"
#include "ZQClient/ui/windows/Skin.h"

using namespace channel::following_relate_list_parser;

namespace {

// The widths are those of kPosterColumns, but with fewer and so wider cards: 6 instead of 8 at
// 1776, 3 instead of 5 at 0.
constexpr CardColumns kFollowedColumns[] = {{1776, 6}, {1456, 5}, {1136, 4}, {0, 3}};
constexpr double kFollowedRatio = 0.842;
constexpr int kAroundFollowingCards = 50;
constexpr int kFollowingGap = 16;
constexpr std::size_t kAskedAtOnce = 5;
constexpr int kAhead = 450; // a card and a half before the end

} // namespace

bool CFollowingPageWindow::InitPage()
{
    // The film's last place was sent before this is announced.
    for (const int news : {EVENT_ID_PLAYER_STOPPED, EVENT_ID_HISTORY_RENEWED})
        WhenAnnounced(*this, news, [this] { RenewFollowingRow(); });
    // A deletion needs the full load: RenewFollowingRow ignores an empty answer, so the last title
    // would stay on the page after it was deleted.
    for (const int deletion : {EVENT_ID_HISTORY_CLEARED, EVENT_ID_HISTORY_ITEM_DELETED})
        WhenAnnounced(*this, deletion, [this] {
            if (!IsEmpty())
                LoadAll(false, false);
        });
    return true;
}

void CFollowingPageWindow::Refresh(bool show_toast, bool announce_newest)
{
    if (token_ != GetViewerToken()) { // nobody sees what another has watched
        token_ = GetViewerToken();
        dramas_.clear();
        client_->RemoveAll();
        // This also stops both loads, so a late answer for the former viewer is dropped, and the
        // next load starts from the grey shapes.
        ForgetContent();
    }
    if (token_.empty())
        return ShowContent(false);
    // Who has scrolled reads the recommendations, which have come a few at a time.
    if (!show_toast && !announce_newest && client_->GetScrollPos().cy > 0)
        return RenewFollowingRow();
    LoadAll(show_toast, announce_newest);
}

void CFollowingPageWindow::LoadAll(bool show_toast, bool announce_newest)
{
    const auto ask = [this](CPageLoad::Answer answer) {
        CDataCenter::GetInstance().RequestBingeWatching(token_, std::move(answer));
    };
    // FillFollowingPage returns nothing, so every answer that can be read counts as shown, an
    // empty list too. Only one that the parser rejects is treated as missing and asked for again.
    Load(ask, WhatIsReadBy(ParseFollowingListData, [this](auto dramas) { FillFollowingPage(std::move(dramas)); }),
         show_toast, announce_newest);
}

void CFollowingPageWindow::FillFollowingPage(std::vector<channel::FollowingDramaStruct> dramas)
{
    dramas_.clear();
    client_->RemoveAll();
    client_->SetScrollPosY(0);
    dramas_ = std::move(dramas);
    // It counts within dramas_, so it has to go back to 0 whenever that list is replaced.
    answered_ = 0;
    ShowContent(!dramas_.empty());
    if (dramas_.empty())
        return ReportPageView(page_name_);

    AddRow(TextOf(L"STRID_FOLLOWING_TITLE"))->SetSourceSection("你正在追");
    FillFollowingRow(dramas_);
    RequestLikeList();
}

void CFollowingPageWindow::FillFollowingRow(const std::vector<channel::FollowingDramaStruct>& dramas)
{
    // The cast is unchecked: row 0 must exist. FillFollowingPage adds it just before, and
    // RenewFollowingRow comes here only when the page has content.
    auto& row = static_cast<CFollowingCardBox&>(*client_->GetItemAt(0));
    if (row.SetDramas(dramas))
        HoldClicks(GetHWND());
    LayoutRow(row);
}

// What lies below it, and where the viewer has scrolled to, stays.
void CFollowingPageWindow::RenewFollowingRow()
{
    // When the viewer has changed but Refresh has not run yet, token_ is still the old one, and
    // nothing is asked for with it.
    if (token_.empty() || token_ != GetViewerToken())
        return;
    const auto fill = [this, token = token_](const std::string& answer) {
        const auto dramas = ParseFollowingListData(answer);
        // A failed, unreadable or empty answer leaves the row as it is, and there is no second
        // try. The captured token is compared because token_ may have changed while the request
        // was under way.
        if (!dramas || dramas->empty() || token != token_)
            return;
        // An empty page has no row 0 to refill, so it is built from the start.
        if (IsEmpty())
            return FillFollowingPage(*dramas);
        ShowByItself([&] { FillFollowingRow(*dramas); });
        // Refilling a row need not cause a scroll event, so what one would do is done here: load
        // the pictures in view and see whether the end is near.
        OnScroll();
        LoadNextPage();
    };
    CDataCenter::GetInstance().RequestBingeWatching(token_, ToWeakCallback(fill));
}

void CFollowingPageWindow::RequestLikeList()
{
    if (answered_ >= dramas_.size())
        return;
    // With 12 titles the batches end at 5, 10 and 12; after that answered_ equals the size and
    // nothing more is asked for.
    const std::size_t end = std::min(answered_ + kAskedAtOnce, dramas_.size());
    std::vector<channel::AlbumStruct> albums;
    for (std::size_t i = answered_; i < end; ++i)
        albums.push_back(channel::ToAlbumStruct(dramas_[i]));

    // The albums are captured by value, so that each new try sends the same batch.
    const auto ask = [this, albums](CPageLoad::Answer answer) {
        CDataCenter::GetInstance().RequestBingeWatchingLikeList(token_, albums, std::move(answer));
    };
    const auto show = [this, end](const auto& groups) {
        // This moves on only once the answer has been read. After a failure the next call
        // therefore asks for the same titles again.
        answered_ = end;
        AppendRecommendRows(groups);
        ReportPageView(page_name_);
    };
    LoadMore(ask, WhatIsReadBy(ParseFollowingRelateListData, show));
}

void CFollowingPageWindow::AppendRecommendRows(const std::vector<channel::FollowingRelateStruct>& groups)
{
    for (const channel::FollowingRelateStruct& group : groups) {
        // A title without recommendations gets no row, so rows below the first cannot be matched
        // to dramas_ by their index.
        if (group.likeContentVOList.empty())
            continue;
        CFollowingCardBox* row = AddRow(TextOf(L"STRID_RECOMMEND_BASE_ON_FORE") + L"<" + group.name + L">" +
                                        TextOf(L"STRID_RECOMMEND_BASE_ON_BACK"));
        row->SetSourceSection("根据" + group.cnName + "为您推荐");
        row->SetSourceSectionPrefix(std::to_string(group.contentId));
        for (const channel::SingleFollowingRelateDrama& drama : group.likeContentVOList) {
            auto* card = new CAlbumBox;
            row->AddAlbumBox(card);
            card->SetAlbumData(channel::ToAlbumStruct(drama));
        }
        LayoutRow(*row);
    }
}

CFollowingCardBox* CFollowingPageWindow::AddRow(const std::wstring& title)
{
    auto* row = new CFollowingCardBox;
    client_->Add(row);
    row->SetTitle(title);
    row->SetSourcePage("用户正在追");
    SetChannelOf(*row);
    return row;
}

// The row must already be in its list, since its place there decides between the watched shape and
// the poster shape. Asking the parent instead of client_ makes this work for the grey rows as
// well.
void CFollowingPageWindow::LayoutRow(CFollowingCardBox& row) const
{
    const bool is_first = &row == row.GetParent()->GetItemAt(0);
    const int columns = CountColumns(is_first ? kFollowedColumns : kPosterColumns, width_);
    row.LayoutForSize(
        FitCard(width_ - kAroundFollowingCards, columns, kFollowingGap, is_first ? kFollowedRatio : kPosterRatio),
        columns);
}

ui::Control* CFollowingPageWindow::AddEmptyRow(ui::Box& list)
{
    auto* row = new CFollowingCardBox;
    list.Add(row);
    // The new row is in the list already, so a count of 1 means that it is the first and stands
    // for the watched titles.
    for (int i = 0; i < CountColumns(kPosterColumns, width_); ++i)
        row->AddAlbumBox(list.GetCount() == 1 ? new CFollowingAlbumBox : new CAlbumBox);
    LayoutRow(*row);
    return row;
}

void CFollowingPageWindow::ArrangeCards(int width)
{
    // Kept for the rows that are added or refilled later, which are laid out without a new size.
    width_ = width;
    for (ui::Control* row : client_->GetItems())
        LayoutRow(static_cast<CFollowingCardBox&>(*row));
}

void CFollowingPageWindow::OnScroll()
{
    const int top = client_->GetScrollPos().cy;
    // Rows that touch the view or begin less than kAhead below it load their pictures. With top at
    // 1000 and a height of 800 these are the rows that end below 1000 and begin above 2250.
    for (ui::Control* row : client_->GetItems())
        if (row->GetPos().bottom > top && row->GetPos().top < top + client_->GetHeight() + kAhead)
            static_cast<CFollowingCardBox*>(row)->LoadVisibleImages();
}

// May be called at every scroll: LoadMore ignores a call while a batch is under way, and
// RequestLikeList stops after the last title.
void CFollowingPageWindow::LoadNextPage()
{
    if (IsNearEnd(kAhead))
        RequestLikeList();
}
