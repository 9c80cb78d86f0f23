#include "ZQClient/frame/history/HistoryFullWindow.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/data/local/HistorySync.h"
#include "ZQClient/ui/cards/HistoryCardBoxes.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "platform/window/Window.h"

namespace {

constexpr char kPageName[] = "观看历史详情页"; // in usage events

} // namespace

void CHistoryFullWindow::InitWindow()
{
    if (!FindParts(GetRoot(), {{L"clear_all", clear_all_}}) || !FindParts(GetRoot(), {{L"client", client_}}))
        return;
    When(*client_, ui::EventType::ScrollChange, [this] { ShowCardsInView(); });
    WhenClicked(*clear_all_, [this] {
        Confirm(
            GetHWND(),
            {L"STRID_SURE_CLEAR_WATCH_HISTORY", L"STRID_SURE_CLEAR_WATCH_HISTORY_EX", L"STRING_OK", L"STRING_CANCEL"},
            ToWeakCallback([this] { ClearHistory(); }));
    });
    for (const int channel : {EVENT_ID_HISTORY_BOX_CHANGED, EVENT_ID_LOGOUT})
        WhenAnnounced(*this, channel, [this] { End(Accepted); });
}

void CHistoryFullWindow::Place(const ui::UiRect& below)
{
    CSheetWindow::Place(below);
    if (client_)
        ShowCardsInView();
}

void CHistoryFullWindow::OnOpened()
{
    if (!client_)
        return;
    LoadHistoryData();
    if (IsViewerSignedIn())
        history::Sync(ToWeakCallback([this](const std::string&) { LoadHistoryData(); }));
}

void CHistoryFullWindow::OnCloseWish()
{
    End(Cancelled);
    CEventBus::Instance().NotifyNumber(EVENT_ID_HISTORY_POPUP_HIDDEN, 0);
}

void CHistoryFullWindow::LoadHistoryData()
{
    history::Records records = history::Newest();
    CHistoryGridBox::Refill(*client_, [&] {
        for (const channel::HistoryGroupStruct& group : channel::historyparser::GroupHistoryByDate(records)) {
            if (group.items.empty())
                continue;
            auto* box = new CHistoryFullCardBox;
            box->SetSourcePage(kPageName);
            box->SetSourceChannel(kPageName);
            client_->Add(box);
            box->SetCardData(group);
        }
    });
    clear_all_->SetEnabled(client_->GetCount() > 0);
    ShowCardsInView();
}

void CHistoryFullWindow::ShowCardsInView()
{
    CHistoryGridBox::ShowCardsInView(*client_, GetWindowPos().GetHeight());
}

void CHistoryFullWindow::ClearHistory()
{
    clear_all_->SetEnabled(false);
    for (ui::Control* group : client_->GetItems())
        static_cast<CHistoryGridBox*>(group)->ShowLeaving(true);
    history::Clear(ToWeakCallback([this](const wchar_t* failure) {
        LoadHistoryData();
        if (failure)
            CToastWindow::Show(GetHWND(), failure);
    }));
}
