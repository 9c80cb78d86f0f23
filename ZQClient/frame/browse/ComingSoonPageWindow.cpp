#include "ZQClient/frame/browse/ComingSoonPageWindow.h"

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/cards/ComingChannelSubscribeAlbumBox.h"
#include "uikit/controls/ScrollBar.h"
#include "utility/String.h"
#include "utility/Time.h"

using utility::string::ws2s;
using Card = CComingChannelSubscribeAlbumBox;

namespace {

constexpr int kGap = 24;
constexpr int kBesideCards = 72;
constexpr char kHomePage[] = "首页"; // in usage events

} // namespace

CComingSoonPageWindow::CComingSoonPageWindow(const channel::ChannelNavigatorStruct& channel)
    : CPreviewDramaBase(static_cast<ui::Window&>(*this)), channel_(channel)
{
}

void CComingSoonPageWindow::InitWindow()
{
    ui::ListBox* list = nullptr;
    ui::Label* title = nullptr;
    if (!FindParts(GetRoot(), {{L"client", list},
                               {L"page_title", title},
                               {L"loading_box", loading_box_},
                               {L"empty_box", empty_box_},
                               {L"empty_picture", empty_picture_},
                               {L"empty_tip", empty_tip_}}))
        return;
    list_ = list;
    title->SetText(channel_.name);
    list_->GetVerticalScrollBar()->SetAutoHideScroll(false);
    list_->AttachEvent(ui::EventType::ScrollChange, [this](ui::EventArgs*) {
        if (!AttachPreviewToOwner())
            StopPreview();
        return true;
    });
    SetItemWidth(GetWindowPos().GetWidth());
}

// ---- Loading

void CComingSoonPageWindow::Reload(bool show_toast, bool announce_newest)
{
    if (!list_)
        return;
    refresh_mark = {};
    loading_box_->SetVisible(IsEmpty());
    empty_box_->SetVisible(false);
    load_.Start({.ask = [this](CPageLoad::Answer answer) { RequestComingSoon(std::move(answer)); },
                 .show = [this](const std::string& answer) { return OnComingSoonResponse(answer), true; },
                 .fail = [this] { OnComingSoonResponse({}); },
                 .give_up = [this] { loading_box_->SetVisible(false); },
                 .with_toast = show_toast,
                 .announce_newest = announce_newest});
}

void CComingSoonPageWindow::RequestComingSoon(CPageLoad::Answer answer) const
{
    CLoginInterface* login = GetLoginInterface();
    CDataCenter::GetInstance().RequestReserveMore(login ? login->GetToken() : std::string(), channel_.id,
                                                  std::move(answer));
}

void CComingSoonPageWindow::OnComingSoonResponse(const std::string& answer)
{
    PingbackPageEvent view(PINGBACK_PAGE_VIEW);
    view.pageName = kHomePage;
    view.sourcePage = ws2s(channel_.cnName);
    view.distinctId = std::to_string(channel_.id);
    pingback::SendPage(view);

    StopPreview();
    const auto records = channel::coming_soon_list_parser::ParseComingSoonListData(answer);
    if (!records.empty())
        FillList(records);
    loading_box_->SetVisible(false);
    empty_box_->SetVisible(records.empty());
    empty_picture_->SetBkImage(answer.empty() ? L"public/page/failed.svg" : L"public/page/empty.svg");
    empty_tip_->SetTextId(answer.empty() ? L"STRID_CHECK_NETWORK_RETRY" : L"STRID_EMPTY_PAGE");

    CMainInterface* main = GetMainInterface();
    if (main && answer.empty() && platform::IsWindowVisible(GetHWND()))
        main->ShowChannelNetDisconnectWnd();
}

void CComingSoonPageWindow::FillList(const std::vector<channel::ComingSoonStruct>& records)
{
    list_->SetScrollPosY(0);
    list_->RemoveAll();
    const std::uint64_t now = utility::time::GetTickCountInMS();
    for (const channel::ComingSoonStruct& record : records) {
        auto* card = new Card;
        list_->Add(card);
        card->SetSourcePage(kHomePage);
        card->SetSourceChannel(ws2s(channel_.cnName));
        card->SetSourceChannelPrefix(std::to_string(channel_.id));
        card->SetFixedWidth(item_width_);
        card->SetMargin({kGap, 0, kGap, kGap});
        card->SetAlbumData(record, now);
    }
}

// ---- Its width

LRESULT CComingSoonPageWindow::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    SetItemWidth(LOWORD(static_cast<std::uintptr_t>(lParam)));
    return CPageWindow::OnSize(message, wParam, lParam, handled);
}

void CComingSoonPageWindow::SetItemWidth(int window_width)
{
    const int width = window_width - kBesideCards;
    if (!list_ || width <= 0 || width == item_width_)
        return;
    const int position = KeepScrollPosition(list_->GetScrollPos().cy, std::exchange(item_width_, width), width);
    if (list_->GetCount() == 0)
        return;
    for (ui::Control* card : list_->GetItems())
        card->SetFixedWidth(width);
    GetRoot()->SetPos(platform::GetClientRect(GetHWND()));
    list_->SetScrollPosY(position);
}

int CComingSoonPageWindow::KeepScrollPosition(int position, int old_width, int new_width)
{
    if (position == 0)
        return 0;
    const int old_height = Card::HeightOf(old_width);
    const int new_height = Card::HeightOf(new_width);
    const int above = position / (old_height + kGap) * (new_height + kGap);
    const int inside = position % (old_height + kGap);
    return above + (inside < old_height ? new_height * inside / old_height : new_height + inside - old_height);
}
