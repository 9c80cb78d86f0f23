#include "ZQClient/frame/browse/ChannelPageWindow.h"

#include <algorithm>
#include <iterator>

#include <glog/logging.h>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/channel/ChannelPageStruct.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/ui/cards/HCacheBlockCardBox.h"
#include "ZQClient/ui/cards/HCacheSubscribeCardBox.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "platform/window/Window.h"
#include "uikit/controls/ListBox.h"
#include "uikit/controls/ScrollBar.h"
#include "utility/String.h"

namespace {

constexpr char kAlbums[] = "SINGLE_ALBUM";

// Which row shows a section, by the section's type. Others are left out.
constexpr struct {
    const char* section_type;
    CHCacheCardBox* (*take)(CRowPool& rows);
} kRows[] = {
    {kAlbums, [](CRowPool& rows) -> CHCacheCardBox* { return rows.Take<CHCacheCardBox>(); }},
    {"MOVIE_RESERVE", [](CRowPool& rows) -> CHCacheCardBox* { return rows.Take<CHCacheSubscribeCardBox>(); }},
    {"BLOCK_GROUP", [](CRowPool& rows) -> CHCacheCardBox* { return rows.Take<CHCacheBlockCardBox>(); }},
};

} // namespace

bool CChannelPageWindow::IsEmpty(const channel::ChannelPageStruct& page)
{
    return std::ranges::all_of(page.recommendItems, [](const channel::HomeSectionStruct& section) {
        return section.recommendContentVOList.empty();
    });
}

void CChannelPageWindow::InitWindow()
{
    client_ = GetRoot()->FindSubControl<ui::ListBox>(L"client");
    if (!client_)
        return;
    client_->GetVerticalScrollBar()->SetAutoHideScroll(false);
    client_->AttachEvent(ui::EventType::ScrollChange,
                         [this](ui::EventArgs* event) { return OnChannelScrollChange(event); });
}

void CChannelPageWindow::RequestChannelPageData(const std::string& navigation_id, Refresh refresh)
{
    const std::string token = GetViewerToken();
    const auto show = [=, this](const channel::ChannelPageStruct& page) {
        return LoadChannelPageData(navigation_id, page, refresh.keep_scroll_position);
    };
    page_load_.Start({.ask =
                          [navigation_id, token](CPageLoad::Answer answer) {
                              CDataCenter::GetInstance().RequestHomePage(token, navigation_id, std::move(answer));
                          },
                      .show = WhatIsReadBy(channel::page_parser::Parse, show),
                      .fail =
                          [=, this] {
                              LOG(ERROR) << "CChannelPageWindow::OnChannelPageDataResponse get empty page data of "
                                            "channel id :"
                                         << navigation_id;
                              CMainInterface* main = GetMainInterface();
                              if (!ShowPageMissing(navigation_id) && main && !refresh.is_unasked)
                                  main->ShowChannelNetDisconnectWnd(
                                      page_load_.WhyNot(), ToWeakCallback([=, this] {
                                          RequestChannelPageData(
                                              navigation_id, {.with_toast = true,
                                                              .keep_scroll_position = refresh.keep_scroll_position});
                                      }));
                          },
                      .give_up = [=, this] { ShowPageMissing(navigation_id); },
                      .with_toast = refresh.with_toast,
                      .announce_newest = refresh.announce_newest,
                      .is_unasked = refresh.is_unasked});
}

CHCacheCardBox* CChannelPageWindow::AddRow(ui::ListBox& list, const std::string& type,
                                           const channel::HomeSectionStruct& section)
{
    const auto* kind = std::ranges::find_if(kRows, [&](const auto& row) { return type == row.section_type; });
    if (kind == std::end(kRows))
        return nullptr;
    if (section.recommendContentVOList.empty()) {
        LOG(INFO) << "CChannelPageWindow::AddRow card data of card" << utility::string::ws2s(section.homeSectionName)
                  << "is null.";
        return nullptr;
    }
    CHCacheCardBox* row = kind->take(rows_);
    list.Add(row);
    return row;
}

void CChannelPageWindow::LoadRowsInView(const ui::ListBox& list, int first_screen, int height)
{
    const int offset = list.GetScrollPos().cy;
    for (ui::Control* item : list.GetItems()) {
        const int top = item->GetPos().top;
        if (top - offset >= height)
            return;
        auto* row = dynamic_cast<CHCacheCardBox*>(item);
        if (row && top >= first_screen)
            row->LoadVisibleImages();
    }
}

// ---- Alone, as a window with one list

bool CChannelPageWindow::LoadChannelPageData(const std::string& navigation_id, const channel::ChannelPageStruct& page,
                                             bool)
{
    if (!client_ || IsEmpty(page)) {
        LOG(ERROR) << "CChannelPageWindow::LoadChannelPageData channel page data of id " << navigation_id
                   << " is empty.";
        return false;
    }
    rows_.TakeBack(*client_);
    for (const channel::HomeSectionStruct& section : page.recommendItems) {
        if (section.homeSectionType != "VIDEO_RECOMMEND")
            continue;
        if (CHCacheCardBox* row = AddRow(*client_, kAlbums, section))
            row->SetCardData(section);
    }
    client_->SetScrollPosY(0);
    return true;
}

bool CChannelPageWindow::OnChannelScrollChange(ui::EventArgs*)
{
    const int height = GetWindowPos().GetHeight();
    LoadRowsInView(*client_, height, height);
    if (IsInFront(GetHWND())) // a page that has loaded moves too
        platform::SetFocus(GetHWND());
    return true;
}
