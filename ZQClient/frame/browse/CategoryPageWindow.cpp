#include "ZQClient/frame/browse/CategoryPageWindow.h"

#include <glog/logging.h>

#include <algorithm>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/channel/ToAlbumStruct.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/ui/cards/CardGridBox.h"
#include "ZQClient/ui/windows/FlowBox.h"
#include "utility/String.h"

using namespace channel::drama_filter_parser;
using utility::string::s2ws;

namespace {

constexpr int kAroundCategoryCards = 32;
constexpr int kBesideFilters = 48;
constexpr int kAroundFilters = 32; // above and below
constexpr int kFoldButton = 180;   // the room for it beside the channels
constexpr int kRowsAhead = 500;    // pixels before the end at which the next page is asked for

void AddPage(CPages<channel::AlbumStruct>& titles, const std::vector<channel::FilteredDramaStruct>& dramas)
{
    // Without a new cursor the same titles would come again.
    titles.has_more = !dramas.empty() && !dramas.back().sort.empty() && dramas.back().sort != titles.cursor;
    if (titles.has_more)
        titles.cursor = dramas.back().sort;
    std::vector<channel::AlbumStruct> albums;
    for (const channel::FilteredDramaStruct& drama : dramas)
        albums.push_back(channel::ToAlbumStruct(drama));
    std::erase_if(albums, [](const channel::AlbumStruct& album) { return album.id == 0; });
    titles.Add(albums, &channel::AlbumStruct::id);
}

} // namespace

bool CCategoryPageWindow::InitPage()
{
    grid_ = CCardGridBox::AddTo(*client_, [this](ui::Box& row, std::size_t index) { return AddCard(row, index); });
    grid_->has_rank_info = [this](std::size_t index) { return titles_.entries[index].hasRankInfo; };
    return FindParts(GetRoot(), {{L"filter_box", filter_box_},
                                 {L"filter_container_fixed", fixed_container_},
                                 {L"filter_container_activity", floating_container_},
                                 {L"channel_row", channel_row_},
                                 {L"group_rows", group_rows_},
                                 {L"summary_bar", summary_bar_},
                                 {L"selected_filters", summary_},
                                 {L"views_box", views_box_}}) &&
           WhenClicked(GetRoot(), L"fold_filter", [this] { Fold(); }) &&
           WhenClicked(GetRoot(), L"unfold_filter", [this] { Unfold(); });
}

void CCategoryPageWindow::ArrangeCards(int width)
{
    const int columns = CountColumns(kPosterColumns, width);
    grid_->SetGrid(columns, FitCard(width - kAroundCategoryCards, columns, CHCategoryCardBox::kGap, kPosterRatio));
    FitFilters(width);
}

ui::Control* CCategoryPageWindow::AddEmptyRow(ui::Box& list)
{
    const bool is_place_known = !filters_.GetChannels().empty(); // below them
    return is_place_known ? grid_->AddEmptyRow<CAlbumBox>(list) : nullptr;
}

// ---- Filters

void CCategoryPageWindow::Refresh(bool show_toast, bool announce_newest)
{
    const auto show = [=, this](auto channels) {
        ShowFilters(std::move(channels));
        LoadTitles(show_toast, announce_newest);
    };
    Load([](CPageLoad::Answer answer) { CDataCenter::GetInstance().RequestScreenCondition(GetViewerToken(), answer); },
         WhatIsReadBy(ParseFilter, show), show_toast, announce_newest);
}

void CCategoryPageWindow::ShowFilters(std::vector<channel::DramaFilterChannelStruct> channels)
{
    filters_.SetChannels(std::move(channels));
    channel_row_->RemoveAll();
    for (const CCategoryFilters::Channel& channel : filters_.GetChannels()) {
        const bool is_chosen = &channel == &filters_.GetChannel();
        ui::Option* option = AddOption(*channel_row_, L"channel_filter_group", is_chosen, [this, id = channel.id] {
            filters_.ChooseChannel(id);
            ShowGroups();
        });
        option->SetName(L"channel_" + s2ws(channel.params));
        option->SetUTF8Text(channel.name);
        EmboldenWhenSelected(*option);
    }
    ShowGroups();
    summary_->SetUTF8Text(filters_.GetSummary());
}

void CCategoryPageWindow::ShowGroups()
{
    group_rows_->RemoveAll();
    for (const channel::DramaFilterGroupStruct& group : filters_.GetChannel().screeningItems) {
        auto* row = new CFlowBox;
        group_rows_->Add(row);
        row->ApplyClass(L"filter_row");
        for (const CCategoryFilters::Item& item : group.items) {
            const bool is_chosen = &item == filters_.GetChosen(item.screeningType);
            ui::Option* option = AddOption(*row, L"filter_group_" + s2ws(item.screeningType), is_chosen,
                                           [this, item] { filters_.Choose(item); });
            option->SetName(s2ws(item.screeningType + "_" + item.params));
            option->SetUTF8Text(item.textId.empty() ? item.name : "");
            option->SetTextId(item.textId);
        }
    }
    FitFilters(GetWindowPos().GetWidth());
}

ui::Option* CCategoryPageWindow::AddOption(ui::Box& row, const std::wstring& group, bool selected,
                                           std::function<void()> on_select)
{
    auto* option = new ui::Option;
    row.Add(option);
    option->ApplyClass(L"filter_option");
    option->SetGroup(group);
    option->Selected(selected);
    When(*option, ui::EventType::Select, [this, on_select = std::move(on_select)] {
        on_select();
        LoadOtherTitles();
    });
    return option;
}

void CCategoryPageWindow::FitFilters(int width)
{
    const auto fit = [](ui::Control* row, int room) {
        row->SetFixedWidth(std::max(room, 1));
        row->SetFixedHeight(static_cast<CFlowBox*>(row)->GetHeightAt(room));
        return row->GetFixedHeight();
    };
    filters_height_ = fit(channel_row_, width - kBesideFilters - kFoldButton);
    channel_row_->GetParent()->SetFixedHeight(filters_height_);
    for (ui::Control* row : group_rows_->GetItems())
        filters_height_ += fit(row, width - kBesideFilters);
    filters_height_ += kAroundFilters;
    filter_box_->SetFixedHeight(filters_height_);
    floating_container_->SetFixedHeight(std::min(filters_height_, GetWindowPos().GetHeight()));
    PlaceFilters(filter_box_->IsOwnVisible() ? filter_box_->GetParent() : nullptr);
}

void CCategoryPageWindow::PlaceFilters(ui::Box* container)
{
    ui::Box* from = filter_box_->GetParent();
    ui::Box* to = container ? container : fixed_container_;
    if (from != to) {
        from->SetAutoDestroyChild(false);
        from->Remove(filter_box_);
        from->SetAutoDestroyChild(true);
        to->Add(filter_box_);
    }
    filter_box_->SetVisible(container != nullptr);
    floating_container_->SetVisible(container == floating_container_);
    fixed_container_->SetFixedHeight(container ? filters_height_ : summary_bar_->GetFixedHeight());
    views_box_->SetMargin({0, fixed_container_->GetFixedHeight(), 0, 0});
    summary_bar_->SetVisible(!container ||
                             (to == fixed_container_ && client_->GetScrollPos().cy >= GetFoldedPosition()));
}

int CCategoryPageWindow::GetFoldedPosition() const
{
    return std::max(filters_height_ - summary_bar_->GetFixedHeight(), 1);
}

void CCategoryPageWindow::Fold()
{
    if (client_->GetScrollRange().cy < GetFoldedPosition())
        return PlaceFilters(nullptr);
    client_->SetScrollPosY(std::max(client_->GetScrollPos().cy, GetFoldedPosition()));
    PlaceFilters(fixed_container_);
}

void CCategoryPageWindow::Unfold()
{
    if (filter_box_->IsOwnVisible() && client_->GetScrollPos().cy > GetFoldedPosition()) {
        floating_container_->SetScrollPosY(0);
        return PlaceFilters(floating_container_);
    }
    client_->SetScrollPosY(0);
    PlaceFilters(fixed_container_);
}

void CCategoryPageWindow::OnScroll()
{
    const bool is_past = client_->GetScrollPos().cy >= GetFoldedPosition();
    if (filter_box_->IsOwnVisible() && (floating_container_->IsOwnVisible() || is_past != summary_bar_->IsOwnVisible()))
        PlaceFilters(fixed_container_);
}

// ---- Titles

void CCategoryPageWindow::LoadOtherTitles()
{
    Show({});
    ForgetContent();
    summary_->SetUTF8Text(filters_.GetSummary());
    PlaceFilters(fixed_container_);
    LoadTitles(false, false);
}

void CCategoryPageWindow::LoadTitles(bool show_toast, bool announce_newest)
{
    if (filters_.GetChannels().empty()) {
        LOG(ERROR) << "CCategoryPageWindow::LoadTitles parse filter get empty list.";
        Show({});
        return ShowContent(false);
    }
    CategoryFilterQuery query = filters_.MakeQuery();
    query.clientType = CZQClientEnvManager::GetInstance().GetChannel();
    const auto ask = [=, this](const auto& after, int missing, CPageLoad::Answer answer) {
        Ask(query, after, missing, std::move(answer));
    };
    const auto show = [=, this](auto titles) {
        query_ = query;
        Show(std::move(titles));
        ShowContent(!titles_.entries.empty());
    };
    LoadPages(titles_, ask, ParseFilteredDrama, AddPage, show, show_toast, announce_newest);
}

void CCategoryPageWindow::LoadNextPage()
{
    if (!titles_.has_more || !IsNearEnd(kRowsAhead))
        return;
    LoadMore([this](CPageLoad::Answer answer) { Ask(query_, titles_, 0, std::move(answer)); },
             WhatIsReadBy(ParseFilteredDrama, [this](const auto& dramas) { AppendAlbums(dramas); }));
}

void CCategoryPageWindow::AppendAlbums(const std::vector<channel::FilteredDramaStruct>& dramas)
{
    AddPage(titles_, dramas);
    grid_->SetCardCount(titles_.entries.size());
    ShowContent(!titles_.entries.empty());
}

void CCategoryPageWindow::Ask(CategoryFilterQuery query, const CPages<channel::AlbumStruct>& after, int count,
                              CPageLoad::Answer answer) const
{
    query.sort = after.cursor;
    query.size = std::max(query.size, count);
    CDataCenter::GetInstance().RequestScreenList(GetViewerToken(), query, std::move(answer));
}

void CCategoryPageWindow::Show(CPages<channel::AlbumStruct> titles)
{
    grid_->SetCardCount(0);
    client_->SetScrollPosY(0);
    titles_ = std::move(titles);
    grid_->SetCardCount(titles_.entries.size());
}

CAlbumBox* CCategoryPageWindow::AddCard(ui::Box& row, std::size_t index) const
{
    auto* card = new CAlbumBox;
    card->EnableHoverPopup(false);
    row.Add(card);
    card->EnableHotScale();
    card->SetSourcePage("首页");
    card->SetSourceChannel(page_name_);
    card->SetAlbumData(titles_.entries[index]);
    if (query_.order == "score")
        card->ShowScore(titles_.entries[index].score > 0, CAlbumBox::ScoreTopLeft);
    return card;
}
