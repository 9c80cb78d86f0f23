#include "ZQClient/frame/browse/RankListPageWindow.h"

#include <algorithm>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/ui/cards/CardGridBox.h"
#include "ZQClient/ui/cards/RankListAlbumBox.h"

using channel::RankListStruct;
using channel::rank_list_parser::ParseRankListData;

namespace {

constexpr double kRankCardRatio = 1.738;
constexpr int kAroundRankCards = 32;

} // namespace

bool CRankListPageWindow::InitPage()
{
    grid_ = CCardGridBox::AddTo(*client_, [this](ui::Box& row, std::size_t index) { return AddCard(row, index); });
    return FindParts(GetRoot(), {{L"page_title", page_title_}, {L"filter_box", tag_box_}});
}

void CRankListPageWindow::ArrangeCards(int width)
{
    const int columns = CountColumns(kPosterColumns, width);
    grid_->SetGrid(columns, FitCard(width - kAroundRankCards, columns, CHCategoryCardBox::kGap, kRankCardRatio));
}

ui::Control* CRankListPageWindow::AddEmptyRow(ui::Box& list)
{
    return grid_->AddEmptyRow<CRankListAlbumBox>(list);
}

std::function<void(CPageLoad::Answer)> CRankListPageWindow::RequestRankList(int ranking_id) const
{
    return [this, ranking_id](CPageLoad::Answer answer) {
        CDataCenter::GetInstance().RequestHomeRank(GetViewerToken(), channel_id_, ranking_id, std::move(answer));
    };
}

void CRankListPageWindow::Refresh(bool show_toast, bool announce_newest)
{
    Load(RequestRankList(0),
         WhatIsReadBy(ParseRankListData,
                      [=, this](const auto& lists) { OnAllLists(lists, show_toast, announce_newest); }),
         show_toast, announce_newest);
}

// The viewer's tab stays. Only the first list is sure to come with its titles.
void CRankListPageWindow::OnAllLists(const std::vector<RankListStruct>& lists, bool show_toast, bool announce_newest)
{
    tag_box_->RemoveAll();
    tag_box_->SetVisible(lists.size() > 1);
    page_title_->SetVisible(!lists.empty());
    if (lists.empty())
        return ShowList({});
    page_title_->SetUTF8Text(lists.front().homeSectionName);

    auto chosen = tag_ ? std::ranges::find(lists, tag_->id, &RankListStruct::rankingId) : lists.end();
    if (chosen == lists.end())
        chosen = lists.begin();
    for (const RankListStruct& list : lists)
        AddTab(list, &list == &*chosen);
    tag_ = {chosen->rankingId, chosen->cnTitle};
    if (chosen->rankingId > 0 && (chosen != lists.begin() || chosen->rankingContents.empty()))
        LoadList(show_toast, announce_newest);
    else
        ShowList(*chosen);
}

void CRankListPageWindow::AddTab(const RankListStruct& list, bool selected)
{
    auto* tab = new ui::Option;
    tag_box_->Add(tab);
    tab->SetName(L"ranking_" + std::to_wstring(list.rankingId));
    tab->ApplyClass(L"ranking_tab");
    tab->SetUTF8Text(list.title);
    tab->Selected(selected);
    EmboldenWhenSelected(*tab);
    When(*tab, ui::EventType::Select, [this, tag = TagInfo{list.rankingId, list.cnTitle}] { SelectTag(tag); });
}

void CRankListPageWindow::SelectTag(TagInfo tag)
{
    tag_ = tag;
    SetEntries({});
    ForgetContent();
    LoadList(false, false);
}

void CRankListPageWindow::LoadList(bool show_toast, bool announce_newest)
{
    const auto show = [this, id = tag_->id](const auto& lists) {
        const auto list = std::ranges::find(lists, id, &RankListStruct::rankingId);
        ShowList(list == lists.end() ? RankListStruct() : *list);
    };
    Load(RequestRankList(tag_->id), WhatIsReadBy(ParseRankListData, show), show_toast, announce_newest);
}

void CRankListPageWindow::ShowList(const RankListStruct& list)
{
    SetEntries(list.rankingContents);
    ShowContent(!entries_.empty());
    ReportPageView(list.cnName);
}

void CRankListPageWindow::SetEntries(std::vector<channel::RankContentStruct> entries)
{
    grid_->SetCardCount(0);
    client_->SetScrollPosY(0);
    entries_ = std::move(entries);
    std::erase_if(entries_, [](const channel::RankContentStruct& entry) { return entry.contentId == 0; });
    grid_->SetCardCount(entries_.size());
}

CAlbumBox* CRankListPageWindow::AddCard(ui::Box& row, std::size_t index) const
{
    auto* card = new CRankListAlbumBox;
    row.Add(card);
    card->SetSourcePage("首页");
    SetChannelOf(*card);
    card->SetSourceSection(tag_->cnTitle);
    card->SetSourceSectionPrefix(std::to_string(tag_->id));
    card->SetRankIcon(static_cast<int>(index) + 1);
    card->SetHotMark(entries_[index]);
    return card;
}
