/*
 * Fills a sheet with the history grouped by date and lets the viewer clear it. Opening shows the
 * local records first and then starts a sync for a signed-in viewer; its answer is ignored, as
 * EVENT_ID_HISTORY_RENEWED loads the list again. Loading, scrolling and placing all end in
 * ShowCardsInView.
 */
#include "ZQClient/frame/history/HistoryFullWindow.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/local/HistorySync.h"
#include "ZQClient/ui/cards/HistoryCardBoxes.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "platform/window/Window.h"

namespace {

constexpr char kPageName[] = "观看历史详情页"; // in usage events

} // namespace

void CHistoryFullWindow::InitWindow()
{
    // client_ is looked up last, so a client_ that is set means clear_all_ was found too. Place
    // and OnOpened rely on that.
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
    WhenAnnounced(*this, EVENT_ID_HISTORY_RENEWED, [this] { ShowByItself([this] { LoadHistoryData(); }); });
}

void CHistoryFullWindow::Place(const ui::UiRect& below)
{
    CSheetWindow::Place(below);
    // A new height can bring further cards into view without any scrolling.
    if (client_)
        ShowCardsInView();
}

void CHistoryFullWindow::OnOpened()
{
    if (!client_)
        return;
    LoadHistoryData();
    if (IsViewerSignedIn())
        history::Sync([](const std::string&) {});
}

void CHistoryFullWindow::OnCloseWish()
{
    End(Cancelled);
    CEventBus::Instance().NotifyNumber(EVENT_ID_HISTORY_POPUP_HIDDEN, 0);
}

void CHistoryFullWindow::LoadHistoryData()
{
    const auto make = [] {
        auto* box = new CHistoryFullCardBox;
        box->SetSourcePage(kPageName);
        box->SetSourceChannel(kPageName);
        return box;
    };
    history::Records records = history::Newest();
    if (CHistoryGridBox::Renew(*client_, channel::historyparser::GroupHistoryByDate(records), make))
        HoldClicks(GetHWND());
    // This also gives the button back after a failed clearing, when records are left.
    clear_all_->SetEnabled(client_->GetCount() > 0);
    ShowCardsInView();
}

void CHistoryFullWindow::ShowCardsInView()
{
    CHistoryGridBox::ShowCardsInView(*client_, GetWindowPos().GetHeight());
}

void CHistoryFullWindow::ClearHistory()
{
    // Stays off until the answer's LoadHistoryData decides again, so a second clearing cannot be
    // started meanwhile.
    clear_all_->SetEnabled(false);
    const auto show_leaving = [this](bool leaving) {
        for (ui::Control* group : client_->GetItems())
            static_cast<CHistoryGridBox*>(group)->ShowLeaving(leaving);
    };
    show_leaving(true);
    // show_leaving is captured by copy, since ClearHistory has returned by the time the answer
    // comes. The list is loaded first, then the groups still there lose their leaving look. A null
    // failure means success.
    history::Clear(ToWeakCallback([=, this](const wchar_t* failure) {
        LoadHistoryData();
        show_leaving(false);
        if (failure)
            CToastWindow::Show(GetHWND(), failure);
    }));
}
