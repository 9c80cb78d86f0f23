#include "ZQClient/frame/browse/ComingSoonPageWindow.h"

#include <algorithm>

#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/channel/NavigatorStruct.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/ui/cards/ComingChannelSubscribeAlbumBox.h"
#include "utility/Time.h"

using Card = CComingChannelSubscribeAlbumBox;

namespace {

constexpr int kComingSoonGap = 24;
constexpr int kBesideCards = 48;

} // namespace

CComingSoonPageWindow::CComingSoonPageWindow(const channel::ChannelNavigatorStruct& item)
    : CListPageWindow(item), CPreviewDramaBase(static_cast<ui::Window&>(*this)), title_(item.name)
{
}

bool CComingSoonPageWindow::InitPage()
{
    auto* title = GetRoot()->FindSubControl<ui::Label>(L"page_title");
    if (title)
        title->SetText(title_);
    return title != nullptr;
}

void CComingSoonPageWindow::Refresh(bool show_toast, bool announce_newest)
{
    const auto ask = [this](CPageLoad::Answer answer) {
        CDataCenter::GetInstance().RequestReserveMore(GetViewerToken(), channel_id_, std::move(answer));
    };
    Load(ask,
         WhatIsReadBy(channel::coming_soon_list_parser::ParseComingSoonListData,
                      [this](const auto& records) { OnComingSoonResponse(records); }),
         show_toast, announce_newest);
}

void CComingSoonPageWindow::OnComingSoonResponse(const std::vector<channel::ComingSoonStruct>& records)
{
    ReportPageView({});
    StopPreview();
    FillList(records);
    ShowContent(!records.empty());
}

void CComingSoonPageWindow::FillList(const std::vector<channel::ComingSoonStruct>& records)
{
    client_->SetScrollPosY(0);
    client_->RemoveAll();
    const std::uint64_t now = utility::time::GetTickCountInMS();
    for (const channel::ComingSoonStruct& record : records) {
        Card* card = AddCard(*client_);
        card->SetSourcePage("首页");
        SetChannelOf(*card);
        card->SetAlbumData(record, now);
    }
}

Card* CComingSoonPageWindow::AddCard(ui::Box& list) const
{
    auto* card = new Card;
    list.Add(card);
    card->SetFixedWidth(item_width_);
    card->SetMargin({0, 0, kComingSoonGap, kComingSoonGap});
    return card;
}

ui::Control* CComingSoonPageWindow::AddEmptyRow(ui::Box& list)
{
    return AddCard(list);
}

void CComingSoonPageWindow::OnScroll()
{
    if (!AttachPreviewToOwner())
        StopPreview();
}

// The main window tells the viewer what a subscribe button has done, as it does for its own cards.
LRESULT CComingSoonPageWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == UWM_SIDEBAR_SUBSCRIBE_TOAST)
        return platform::SendMessage(platform::GetParent(GetHWND()), message, wParam, lParam);
    return CListPageWindow::HandleMessage(message, wParam, lParam);
}

void CComingSoonPageWindow::ArrangeCards(int page_width)
{
    item_width_ = std::max(page_width - kBesideCards, 1);
    for (ui::Control* card : client_->GetItems())
        card->SetFixedWidth(item_width_);
}
