/*
 * Times the two pop-ups under the button. Mouse events drive the drop-down: entering asks for
 * favourites, resting opens it. Viewer changes, a restored main window and the history sync drive
 * the offer to watch on, which waits behind offer_waits_ until that flag is cancelled or the offer
 * may show. Both windows hang on pointers that stay null until first use, so the code tests them
 * before touching a window it has not prepared itself.
 */
#include "ZQClient/frame/history/HistoryButton.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/frame/history/HistoryTipWindows.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "platform/window/Window.h"
#include "uikit/automation/UIAProvider.h"

namespace {

// Makes the window at the first call and keeps it in the caller's pointer for later ones. Callers
// go no further with the window when this gives false.
template <class Window>
bool Prepare(Window*& window, const ui::Control& button)
{
    if (!window)
        window = new Window;
    return window->Prepare(button);
}

// None for a file of the viewer's own, which no history has.
std::string GetOpenFilm()
{
    CPlayerInterface* player = GetPlayerInterface();
    return player ? player->GetPlayInfo().record.dramaId : std::string();
}

} // namespace

CHistoryButton::CHistoryButton(ui::Control& button, std::function<bool()> is_browsing)
    : button_(button), is_browsing_(std::move(is_browsing))
{
    When(button, ui::EventType::MouseEnter, ToWeakCallback([this] { OnHistoryButtonEnter(); }));
    When(button, ui::EventType::MouseHover, ToWeakCallback([this] { OnHistoryButtonHover(); }));
    When(button, ui::EventType::MouseLeave, ToWeakCallback([this] { OnHistoryButtonLeave(); }));
    WhenClicked(button, ToWeakCallback([this] { HideWindows(); }));

    WhenViewerChanges(*this, [this](const ViewerChange& change) {
        if (change.now.userId && !is_offer_made_)
            ShowContinueWatchWnd();
    });
    // Unlike a sign-in, a restore does not look at is_offer_made_, so the offer can come again
    // whenever the window returns.
    WhenAnnounced(*this, EVENT_ID_MAIN_WINDOW_RESTORED, [this] {
        if (IsViewerSignedIn())
            ShowContinueWatchWnd();
    });
    // What still waits would offer the film that the viewer has just closed, unless that never came.
    WhenAnnounced(*this, EVENT_ID_PLAYER_STOPPED, [this] {
        const history::Records last = history::Newest(1);
        // The open film is compared with the newest record. For the viewer's own file GetOpenFilm
        // is empty, so it matches no record with an id and the waiting offer stays.
        if (last.empty() || last.front().contentId != GetOpenFilm())
            return;
        is_offer_pending_ = false;
        offer_waits_.Cancel();
    });
    WhenAnnounced(*this, EVENT_ID_HISTORY_RENEWED, [this] { ShowByItself([this] { RenewWindows(); }); });
    WhenAnnounced(*this, EVENT_ID_LOGOUT, [this] {
        HideWindows();
        if (drop_down_)
            drop_down_->ForgetFavourites();
    });
}

// Until the mouse comes to the button again.
void CHistoryButton::HideWindows()
{
    // Cleared here too, or an answer about favourites that arrives after the click would open the
    // drop-down again.
    is_mouse_over_ = false;
    offer_waits_.Cancel();
    if (drop_down_)
        drop_down_->Hide();
    if (continue_watch_)
        continue_watch_->Hide();
}

// Who comes back to the button sees it before the service has told what was watched meanwhile.
void CHistoryButton::RenewWindows()
{
    if (drop_down_ && drop_down_->IsShown())
        drop_down_->LoadHistoryData(history::Newest(CHistoryTipWindow::kMostRecords));
    if (continue_watch_ && continue_watch_->IsShown())
        continue_watch_->LoadLastWatched();
}

// ---- The drop-down

void CHistoryButton::OnHistoryButtonEnter()
{
    // Set before the request, because the answer goes through OnHistoryButtonHover, which does
    // nothing without it. That second way in opens the drop-down for a viewer with favourites but
    // no history, whose hover came before the answer.
    is_mouse_over_ = true;
    if (IsViewerSignedIn() && Prepare(drop_down_, button_))
        drop_down_->RequestFavourites(ToWeakCallback([this] {
            if (drop_down_->HasFavourites())
                OnHistoryButtonHover();
        }));
}

void CHistoryButton::OnHistoryButtonHover()
{
    if (is_mouse_over_ && ((drop_down_ && drop_down_->HasFavourites()) || !history::Newest(1).empty()))
        ShowHistoryTipWindow();
}

void CHistoryButton::OnHistoryButtonLeave()
{
    is_mouse_over_ = false;
    button_.GetUIAProvider()->SetLabelledBy(button_);
}

void CHistoryButton::ShowHistoryTipWindow()
{
    if (!Prepare(drop_down_, button_))
        return;
    // This stands before the IsShown test, since leaving the button has set the label back to the
    // button itself while the drop-down may still be open.
    button_.GetUIAProvider()->SetLabelledBy(*drop_down_->GetRoot());
    button_.GetWindow()->SkipTooltip();
    if (drop_down_->IsShown())
        return;
    offer_waits_.Cancel(); // it would only repeat what this list shows
    if (continue_watch_)
        continue_watch_->Hide();
    // Loaded before it is shown, because a hidden drop-down scrolls its history back to the top on
    // loading.
    drop_down_->LoadHistoryData(history::Newest(CHistoryTipWindow::kMostRecords));
    drop_down_->ShowUnder(button_);
}

// ---- The offer to watch on

void CHistoryButton::OnHistorySynced()
{
    is_history_synced_ = true;
    if (is_offer_pending_ && !is_offer_made_)
        ShowContinueWatchWnd();
}

void CHistoryButton::ShowContinueWatchWnd()
{
    // Before the first sync this only notes the wish, and OnHistorySynced calls again.
    // is_history_synced_ is not reset here, so later calls go straight on.
    is_offer_pending_ = !is_history_synced_;
    if (is_offer_pending_)
        return;
    is_offer_made_ = true;
    offer_waits_.Cancel();
    ShowUninvited(button_.GetWindow()->GetHWND(), offer_waits_.ToWeakCallback([this] {
        // Tested when the callback runs, not when the offer was asked for: a film may have opened
        // or the viewer left browsing meanwhile. Prepare comes before LoadLastWatched because it
        // makes the window.
        if (GetOpenFilm().empty() && is_browsing_() && Prepare(continue_watch_, button_) &&
            continue_watch_->LoadLastWatched())
            continue_watch_->Offer(button_);
    }));
}
