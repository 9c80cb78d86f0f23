#include "ZQClient/frame/browse/ChannelPageWindow.h"

#include <algorithm>

#include <glog/logging.h>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/channel/ChannelPageStruct.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/ui/cards/HCacheCardBox.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "platform/window/Window.h"
#include "uikit/controls/ListBox.h"
#include "uikit/controls/ScrollBar.h"

void CChannelPageWindow::InitWindow()
{
    auto* list = GetRoot()->FindSubControl<ui::ListBox>(L"client");
    if (!list)
        return;
    rows_.emplace(*list, row_pool_);
    list->GetVerticalScrollBar()->SetAutoHideScroll(false);
    list->AttachEvent(ui::EventType::ScrollChange,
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

// ---- Alone, as a window with one list

bool CChannelPageWindow::LoadChannelPageData(const std::string& navigation_id, const channel::ChannelPageStruct& page,
                                             bool)
{
    const auto is_empty = [](const channel::HomeSectionStruct& section) {
        return section.recommendContentVOList.empty();
    };
    if (!rows_ || std::ranges::all_of(page.recommendItems, is_empty)) {
        LOG(ERROR) << "CChannelPageWindow::LoadChannelPageData channel page data of id " << navigation_id
                   << " is empty.";
        return false;
    }
    rows_->Clear();
    for (const channel::HomeSectionStruct& section : page.recommendItems) {
        if (section.homeSectionType != "VIDEO_RECOMMEND")
            continue;
        if (CHCacheCardBox* row = rows_->Add("SINGLE_ALBUM", section))
            row->SetCardData(section);
    }
    rows_->GetList().SetScrollPosY(0);
    return true;
}

bool CChannelPageWindow::OnChannelScrollChange(ui::EventArgs*)
{
    const int height = GetWindowPos().GetHeight();
    rows_->LoadPosters(height, height);
    if (IsInFront(GetHWND())) // a page that has loaded moves too
        platform::SetFocus(GetHWND());
    return true;
}
