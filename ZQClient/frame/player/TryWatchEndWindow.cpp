/*
 * Runs the panel that lies over the picture once the free part is over, in one of two modes fixed
 * at construction: membership needed, or signing in needed. InitWindow finds the controls in the
 * skin first; the setters for login entry, replay button and offer do nothing unless all were
 * found, so they have to be called after the window exists. Clicks are handed to the player
 * interface, which is looked up anew at each click. An offer replaces the plain tip until its
 * countdown ends. Mouse messages for the frame go to the player window underneath.
 */
#include "ZQClient/frame/player/TryWatchEndWindow.h"

#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/ui/vip/VipTexts.h"
#include "platform/window/Window.h"

// ---- Beginning

std::vector<SkinPart> CZimZimTryWatchEndWindow::GetParts()
{
    // The names have to match those in the skin file: a missing one leaves is_complete_ false, and
    // the panel then stays without handlers.
    return {{L"open_vip", open_vip_},
            {L"vip_box", vip_box_},
            {L"login_min_box", login_min_box_},
            {L"login_min", login_min_},
            {L"login_box", login_box_},
            {L"login", login_},
            {L"expired_vip_box", offer_},
            {L"expired_vip_main_title", offer_title_},
            {L"expired_vip_sub_title", offer_sub_title_},
            {L"expired_vip_limit_time_box", limit_time_box_},
            {L"expired_vip_limit_time", limit_time_},
            {L"expired_vip_unit", offer_unit_},
            {L"expired_vip_price", offer_price_},
            {L"trywatch_tip_text", tip_text_},
            {L"bottom_box", bottom_box_},
            {L"replay", replay_},
            {L"vip_right_box", vip_right_box_}};
}

void CZimZimTryWatchEndWindow::InitWindow()
{
    is_complete_ = FindParts(GetRoot(), GetParts());
    if (!is_complete_)
        return;
    AttachHandlers();
    // For membership the skin's own layout stands as it is; what follows turns it into the sign-in
    // form.
    if (mode_ != NEEDS_LOGIN)
        return;
    tip_text_->SetTextId(L"STRID_PLAYER_LOGIN_TIP");
    tip_text_->SetStateTextColor(ui::kNormal, L"white");
    vip_box_->SetVisible(false);
    vip_right_box_->SetVisible(false);
    login_min_box_->SetVisible(false);
    login_box_->SetVisible(true);
}

void CZimZimTryWatchEndWindow::AttachHandlers()
{
    WhenClicked(*open_vip_, [this] { OnOpenVipClicked(); });
    replay_->AttachClick([](ui::EventArgs*) {
        CPlayerInterface* player = GetPlayerInterface();
        return player && player->RePlay();
    });
    for (ui::Control* sign_in : {login_min_, login_})
        WhenClicked(*sign_in, [this] {
            if (CPlayerInterface* player = GetPlayerInterface())
                player->ShowLogin(GetHWND());
        });
}

void CZimZimTryWatchEndWindow::ShowLoginEntry(bool show)
{
    // In the sign-in mode the large login box is there already, so the small entry stays hidden
    // whatever is asked.
    if (is_complete_ && mode_ == NEEDS_VIP)
        login_min_box_->SetVisible(show);
}

void CZimZimTryWatchEndWindow::ShowReplay(bool show)
{
    if (is_complete_)
        replay_->SetVisible(show);
}

void CZimZimTryWatchEndWindow::OnOpenVipClicked()
{
    if (CPlayerInterface* player = GetPlayerInterface())
        player->OpenVipPayWindow("试看结束", GetHWND());
}

// ---- The offer

void CZimZimTryWatchEndWindow::ShowOffer(bool show)
{
    // Offer and tip exclude each other. The box on the right comes back with the tip, but not in
    // the sign-in mode, where InitWindow has hidden it.
    offer_->SetVisible(show);
    tip_text_->SetVisible(!show);
    vip_right_box_->SetVisible(!show && mode_ == NEEDS_VIP);
}

void CZimZimTryWatchEndWindow::SetDiscountInfo(const pay::VipDiscountGoods& offer)
{
    if (!is_complete_)
        return;
    const bool has_offer = offer.marketGoodsId > 0;
    ShowOffer(has_offer);
    // Stopped before anything else is decided, so the countdown of an earlier offer can't run out
    // and take away the new one.
    count_down_.Stop();
    if (!has_offer)
        return;
    offer_title_->SetUTF8Text(offer.popupTitle);
    offer_sub_title_->SetUTF8Text(offer.popupSubtitle);
    ShowPrice(*offer_unit_, *offer_price_, offer.localUnit, offer.localPrice);
    // An offer without a limit, or with an end time of 0, gets no countdown, and the time box
    // below is hidden because nothing runs.
    if (!offer.noTimeLimit && offer.limitedTime != 0)
        count_down_.StartUntil(
            static_cast<std::int64_t>(offer.limitedTime), [this](std::int64_t seconds) { RefreshLimitTime(seconds); },
            [this] { OnOfferEnded(); });
    limit_time_box_->SetVisible(count_down_.IsRunning());
}

void CZimZimTryWatchEndWindow::RefreshLimitTime(std::int64_t seconds)
{
    limit_time_->SetText(CCountDown::Format(seconds));
}

// Goes back to the plain tip, then has the player drop the offer as well.
void CZimZimTryWatchEndWindow::OnOfferEnded()
{
    ShowOffer(false);
    ShowByItself([this] { HoldClicks(GetHWND()); }); // the buttons have moved
    if (CPlayerInterface* player = GetPlayerInterface())
        player->ClearVipDiscountOffer();
}

// ---- Messages. What is no part of the picture belongs to the player window below.

LRESULT CZimZimTryWatchEndWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    const HWND player = hit_test_owner_ ? hit_test_owner_->GetHWND() : nullptr;
    switch (message) {
    case WM_CLOSE:
        platform::DestroyWindow(GetHWND());
        return 0;
    case WM_NCHITTEST:
        // The player window is asked first. If it sees an edge or its caption there, that answer
        // becomes this window's, and the system then sends the button messages for the frame here,
        // where the next cases pass them on. HTCLIENT leaves the point to this window's own
        // controls.
        if (const LRESULT hit = platform::SendMessage(player, message, wParam, lParam); player && hit != HTCLIENT)
            return hit;
        break;
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONUP:
    case WM_NCLBUTTONDBLCLK:
        // Posted, not sent: the call returns at once, and a move or size loop that the player
        // window may enter doesn't run inside this handler.
        platform::PostMessage(player, message, wParam, lParam);
        return 0;
    default:
        break;
    }
    return WindowImplBase::HandleMessage(message, wParam, lParam);
}
