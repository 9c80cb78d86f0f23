/*
 * Shows the local history as a grid of cards and syncs it with the service. LoadHistoryData builds
 * the cards from local records; a sync's answer only updates the view, and the cards follow with
 * EVENT_ID_HISTORY_RENEWED. UpdateView chooses between cards, loading and empty from the card
 * count, load_ and is_clearing_, so it has to run after a change to one of them. card_ and
 * columns_ carry the last fitted grid over to groups made later.
 */
#include "ZQClient/frame/history/HistoryModuleWindow.h"

#include <glog/logging.h>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/frame/browse/CardGrid.h"
#include "ZQClient/ui/cards/HistoryAlbumBoxes.h"
#include "ZQClient/ui/cards/HistoryCardBoxes.h"
#include "ZQClient/ui/windows/SharedControls.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "platform/nbase/WorkerThreads.h"
#include "platform/window/Window.h"

namespace {

// The starting card_ of 279 by 207 has this ratio as well: 207 / 279 is about 0.742.
constexpr double kHistoryCardRatio = 0.742;

} // namespace

ui::Control* CHistoryModuleWindow::CreateControl(const std::wstring& name)
{
    return CreateSharedControl(name);
}

void CHistoryModuleWindow::InitWindow()
{
    if (!FindParts(GetRoot(), {{L"main_tab", main_tab_}}) || !FindParts(GetRoot(), {{L"client", client_}}))
        return;
    When(*client_, ui::EventType::ScrollChange,
         [this] { CHistoryGridBox::ShowCardsInView(*client_, GetWindowPos().GetHeight()); });
    Listen();
    // Catches up with a viewer who was signed in before this window was set up.
    if (IsViewerSignedIn())
        OnSignedIn();
    UpdateView();
}

void CHistoryModuleWindow::Listen()
{
    WhenAnnounced(*this, EVENT_ID_MAIN_WINDOW_RESTORED, [this] {
        LoadHistoryData();
        RequestHistoryData(false, false);
    });
    WhenAnnounced(*this, EVENT_ID_HISTORY_CLEARED, [this] { LoadHistoryData(); });
    // The event carries a bare pointer, so whoever announces it must pass history::Records.
    WhenAnnounced(*this, EVENT_ID_HISTORY_ITEM_DELETED,
                  [this](void* value) { RemoveAlbums(*static_cast<history::Records*>(value)); });
    const auto load_by_itself = [this] { ShowByItself([this] { LoadHistoryData(); }); };
    WhenAnnounced(*this, EVENT_ID_HISTORY_RENEWED, load_by_itself);
    // Later, because it may be a click on one of the cards that stops the film before.
    WhenAnnounced(*this, EVENT_ID_PLAYER_STOPPED,
                  [=, this] { nbase::PostTaskToThread(uthread::UI, ToWeakCallback(load_by_itself)); });
}

// ---- Loading

void CHistoryModuleWindow::OnSignedIn()
{
    if (!load_.IsRunning())
        Refresh(false, false);
}

void CHistoryModuleWindow::OnSignedOut()
{
    if (!client_)
        return;
    // The load is stopped first, so that its answer does not arrive for a viewer who has left. The
    // cards are removed by hand because LoadHistoryData does nothing while the page is hidden and
    // would leave them there. Refresh then loads what this computer still has.
    load_.Stop();
    client_->RemoveAll();
    Refresh(false, false);
}

void CHistoryModuleWindow::Refresh(bool with_loading_toast, bool with_result_toast)
{
    if (!client_)
        return;
    // There is no return in this branch: without a sign-in RequestHistoryData does nothing, but
    // the local records are still loaded below.
    if (!IsViewerSignedIn()) {
        LOG(INFO) << "CHistoryModuleWindow::RequestHistoryData nobody is signed in.";
        if (with_result_toast) // who is unknown may have more on other devices
            GetMainInterface()->HideLoadingToastAndShowTipToast(IsViewerUnknown() ? L"STRID_LOGIN_ERROR_STH_FAILED"
                                                                                  : L"STRID_CUR_IS_NEWEST");
    }
    // Asked for before the list is loaded, so that UpdateView finds load_ running and an empty
    // list shows the loading box, not the empty one.
    RequestHistoryData(with_loading_toast, with_result_toast);
    LoadHistoryData();
}

void CHistoryModuleWindow::Renew()
{
    // A quiet sync that goes past load_, so it brings up neither loading box nor toast. An empty
    // answer changes nothing.
    if (load_.IsRunning() || !history::IsSyncDue())
        return;
    history::Sync(ToWeakCallback([this](const std::string& answer) {
        if (!answer.empty())
            OnHistoryResponse();
    }));
}

void CHistoryModuleWindow::RequestHistoryData(bool with_loading_toast, bool with_result_toast)
{
    if (IsViewerSignedIn())
        load_.Start({.ask = history::Sync,
                     .show = WhatIsReadBy(channel::historyparser::ParseHistoryData,
                                          [this](const history::Records&) { OnHistoryResponse(); }),
                     .fail =
                         [=, this] {
                             // A failure updates the view like an answer does, so the loading box
                             // gives way to the cards or the empty box.
                             OnHistoryResponse();
                             if (with_loading_toast)
                                 CToastWindow::Show(GetMainInterface()->GetHWND(), load_.WhyNot());
                         },
                     .give_up = [this] { UpdateView(); },
                     .with_toast = with_loading_toast && client_->GetCount() > 0, // else the page has a ring
                     .announce_newest = with_result_toast});
}

void CHistoryModuleWindow::OnHistoryResponse()
{
    UpdateView();
    GetMainInterface()->ShowHistoryTip();
}

// ---- The list

void CHistoryModuleWindow::LoadHistoryData()
{
    if (!platform::IsWindowVisible(GetHWND()))
        return;
    const auto make = [this] {
        auto* box = new CHistoryModuleCardBox;
        box->SetSourcePage("个人主页");
        box->SetSourceChannel("历史记录");
        // A new group needs the present grid at once, because OnSize only reaches groups already
        // in the list.
        box->UpdateAlbums(card_, columns_);
        return box;
    };
    history::Records records = history::Newest();
    if (CHistoryGridBox::Renew(*client_, channel::historyparser::GroupHistoryByDate(records), make))
        HoldClicks(GetHWND());
    UpdateView();
}

void CHistoryModuleWindow::RemoveAlbums(const history::Records& deleted)
{
    std::set<std::string> ids;
    for (const channel::HistoryAlbumStruct& record : deleted)
        ids.insert(record.contentId);
    // Walks a copy of the items, because Remove changes the list itself. A group goes as a whole
    // when its RemoveAlbums returns true.
    for (ui::Control* group : std::vector(client_->GetItems()))
        if (static_cast<CHistoryGridBox*>(group)->RemoveAlbums(ids))
            client_->Remove(group);
    UpdateView();
}

void CHistoryModuleWindow::UpdateView()
{
    // While clearing, the cards count as absent though client_ still holds them. With three groups
    // and is_clearing_ set, has_cards is false: the loading box shows and the owner's clear
    // command is off, which prevents a second clearing.
    const bool has_cards = client_->GetCount() > 0 && !is_clearing_;
    main_tab_->SelectItem(has_cards ? L"client" : is_clearing_ || load_.IsRunning() ? L"loading_box" : L"empty_box");
    owner_->EnableClearHistory(has_cards);
    CHistoryGridBox::ShowCardsInView(*client_, GetWindowPos().GetHeight());
}

LRESULT CHistoryModuleWindow::OnSize(UINT message, WPARAM wParam, LPARAM lParam, bool& handled)
{
    // The low 16 bits of WM_SIZE's lParam are the width: 0x02580320 gives 0x0320, or 800, and the
    // height of 600 in the upper half is masked off.
    const int width = static_cast<int>(lParam & 0xFFFF);
    if (const auto [columns, card] = FitModuleGrid(width, kHistoryCardRatio, CHistoryModuleAlbumBox::kUnderCover);
        client_ && card.cx > 0) {
        // The place must be remembered before the cards change size and restored after the new
        // layout, or the viewer would lose it. A fitted width of zero skips all this and keeps the
        // former grid.
        place_.Remember(*client_);
        card_ = card;
        columns_ = columns;
        for (ui::Control* group : client_->GetItems())
            static_cast<CHistoryGridBox*>(group)->UpdateAlbums(card, columns);
        UpdateView();
        place_.Restore(*client_);
    }
    return CModuleWindow::OnSize(message, wParam, lParam, handled);
}

void CHistoryModuleWindow::ClearHistory()
{
    load_.Stop();
    is_clearing_ = true;
    UpdateView();
    // The cards are not touched here. After a failure they simply show again once is_clearing_ is
    // off; after a clearing, EVENT_ID_HISTORY_CLEARED loads the list anew.
    history::Clear(ToWeakCallback([this](const wchar_t* failure) {
        is_clearing_ = false;
        UpdateView();
        if (failure)
            CToastWindow::Show(GetMainInterface()->GetHWND(), failure);
    }));
}
