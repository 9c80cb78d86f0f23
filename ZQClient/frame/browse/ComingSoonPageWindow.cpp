#include "ZQClient/frame/browse/ComingSoonPageWindow.h"

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/channel/NavigatorStruct.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/ui/cards/ComingChannelSubscribeAlbumBox.h"
#include "utility/Time.h"

using Card = CComingChannelSubscribeAlbumBox;

namespace {

constexpr int kGap = 24;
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
    Load(ask, std::bind_front(&CComingSoonPageWindow::OnComingSoonResponse, this), show_toast, announce_newest);
}

void CComingSoonPageWindow::OnComingSoonResponse(const std::string& answer)
{
    ReportPageView({});
    StopPreview();
    const auto records = channel::coming_soon_list_parser::ParseComingSoonListData(answer);
    FillList(records);
    ShowContent(!records.empty());
}

void CComingSoonPageWindow::FillList(const std::vector<channel::ComingSoonStruct>& records)
{
    client_->SetScrollPosY(0);
    client_->RemoveAll();
    const std::uint64_t now = utility::time::GetTickCountInMS();
    for (const channel::ComingSoonStruct& record : records) {
        auto* card = new Card;
        client_->Add(card);
        card->SetSourcePage("首页");
        SetChannelOf(*card);
        card->SetFixedWidth(item_width_);
        card->SetMargin({0, 0, kGap, kGap});
        card->SetAlbumData(record, now);
    }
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
    const int width = page_width - kBesideCards;
    if (width <= 0 || width == item_width_)
        return;
    const int position = KeepScrollPosition(client_->GetScrollPos().cy, std::exchange(item_width_, width), width);
    if (client_->GetCount() == 0)
        return;
    for (ui::Control* card : client_->GetItems())
        card->SetFixedWidth(width);
    GetRoot()->SetPos(platform::GetClientRect(GetHWND()));
    client_->SetScrollPosY(position);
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
