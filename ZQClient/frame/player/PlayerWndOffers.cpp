// What covers the picture when a trial has ended, and the offers of membership that the player shows.

#include "ZQClient/frame/download/PlayerDownloadWindow.h"
#include "ZQClient/frame/player/PlayerWndChildWnd.h"

#include <glog/logging.h>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/frame/player/TryWatchEndWindow.h"
#include "ZQClient/frame/player/cover/PlayerSimplifiedCoverWindow.h"
#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "ZQClient/ui/windows/WindowBox.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"

namespace {

// Kept in vip_offer_kind_, which holds one kind at a time, so the offer that was shown last
// decides which goods OpenVipPayWindow passes on. Each offer's clearing resets the kind only while
// it still names that same offer, so dropping one leaves the other's price alone.
enum OfferKind { OFFER_NONE = 0, OFFER_PLAY_END = 1, OFFER_FAVORABLE = 2 };

} // namespace

// ---- The end of a trial

CZimZimTryWatchEndWindow* CPlayerWndChildWnd::TrialEndWindow(TrialEnd kind)
{
    // Slot 0 is the window that needs membership, slot 1 the one that needs a login. The discount
    // code below writes to trial_ends_[0] directly, so the two must not change places.
    const bool vip = kind == TRIAL_END_VIP;
    ui::Ref<CZimZimTryWatchEndWindow>& end = trial_ends_[vip ? 0 : 1];
    if (end)
        return end;
    auto* window =
        new CZimZimTryWatchEndWindow(vip ? CZimZimTryWatchEndWindow::NEEDS_VIP : CZimZimTryWatchEndWindow::NEEDS_LOGIN);
    // The window enters its slot only after it was created. On failure the slot stays empty, the
    // caller gets nullptr, and the next call tries again.
    if (!CreateWindowLogged(*window, GetHWND(),
                            vip ? L"ZQClientPlayerVipTryWatchEndWindow" : L"ZQClientPlayerLoginTryWatchEndWindow",
                            WS_POPUP | WS_CLIPSIBLINGS | WS_CLIPCHILDREN, "CPlayerWndChildWnd::ShowTryWatchEndWindow"))
        return nullptr;
    window->SetHitTestOwner(this);
    return end = window;
}

// A cover that still waits gives way to the newer call, so the last kind wins. Both waits hang on
// trial_end_waits_, and HideTryWatchEndWindows cancels them there: otherwise the cover could still
// come up over a film that goes on again.
void CPlayerWndChildWnd::ShowTryWatchEndWindow(TrialEnd kind)
{
    trial_end_waits_.Cancel();
    const auto show = [this, kind] { CoverWithTrialEnd(kind); };
    ShowOnceSeen(GetHWND(), trial_end_waits_.ToWeakCallback([this, show] { ShowInWholeWindow(show); }));
}

// Puts the window on player_client2_ at the position of player_client_, and stows the normal cover
// meanwhile. HideTryWatchEndWindows takes back the attaching and the stowing, so a step of that
// kind added here needs its opposite there.
void CPlayerWndChildWnd::CoverWithTrialEnd(TrialEnd kind)
{
    CZimZimTryWatchEndWindow* window = TrialEndWindow(kind);
    if (!window)
        return;
    if (kind == TRIAL_END_VIP) {
        window->ShowLoginEntry(!IsViewerSignedIn());
        // Comes after TrialEndWindow, because it empties the discount through trial_ends_[0]. A
        // window kept from an earlier trial thus loses its old price before the new answer is
        // there.
        RequestPlayEndDiscount();
        if (IsViewerSignedIn())
            vip::AwaitTime(); // it can be bought on a phone, too
    }
    // RePlay refuses without an address, so the button is offered only when there is one.
    window->ShowReplay(!front_.record.url.empty());
    // Drops the other offer with its tip. Otherwise a purchase from this window could still carry
    // the goods of that one.
    ClearFavorableVipGoods();
    StowCover(true);
    player_client2_->AttachCover(window->GetHWND());
    player_client2_->SetPos(player_client_->GetPos());
    window->ShowWindow(true, IsInFront(GetHWND()));
    HoldClicks(window->GetHWND());
    platform::BringWindowToTop(window->GetHWND());
    platform::EnableWindow(window->GetHWND(), true);
    if (IsSidebarHidden())
        ShowSidebar(true);
    LOG(INFO) << "CPlayerWndChildWnd::ShowTryWatchEndWindow try watch end window is showed.";
}

// Also called when nothing covers the picture, as before each new film. The waiting covers are
// cancelled first, ahead of the early return, since one may be on its way while none is attached
// yet.
void CPlayerWndChildWnd::HideTryWatchEndWindows()
{
    ForgetAfterSmallWindow();
    trial_end_waits_.Cancel();
    // With no cover attached there is nothing stowed by CoverWithTrialEnd to bring back.
    if (!player_client2_ || !player_client2_->GetCover())
        return;
    for (const auto& end : trial_ends_)
        if (end)
            platform::ShowWindow(end->GetHWND(), SW_HIDE); // of a minimised player, too: it would come back with that
    player_client2_->AttachCover(nullptr);
    StowCover(false);
    UpdateAnchorLayout();
}

// ---- Offers

void CPlayerWndChildWnd::ClearVipDiscountOffer()
{
    play_end_request_.Cancel();
    play_end_discount_ = {};
    if (vip_offer_kind_ == OFFER_PLAY_END)
        vip_offer_kind_ = OFFER_NONE;
}

// The old offer goes first, from the member and from the window, so that a viewer who gets no new
// one is not left with the price of the last film.
void CPlayerWndChildWnd::RequestPlayEndDiscount()
{
    ClearVipDiscountOffer();
    if (trial_ends_[0])
        trial_ends_[0]->SetDiscountInfo(play_end_discount_);
    if (LacksVip() && GetLoginInterface()->CheckPlayDiscountQuota())
        CDataCenter::GetInstance().RequestPlayVipDiscountPopup(
            GetViewerToken(),
            play_end_request_.ToWeakCallback([this](const std::string& answer) { OnPlayEndDiscountResponse(answer); }));
}

// An empty answer leaves everything as RequestPlayEndDiscount has cleared it.
void CPlayerWndChildWnd::OnPlayEndDiscountResponse(const std::string& answer)
{
    if (answer.empty())
        return;
    play_end_discount_ = pay::vip_pay_parser::ParsePlayEndExpriedVipDiscount(answer);
    if (trial_ends_[0])
        trial_ends_[0]->SetDiscountInfo(play_end_discount_);
    CLoginInterface* login = GetLoginInterface();
    // Goods below 1 mean that there is no offer. The window has been told so by then, but the
    // purchase keeps its normal price and nothing is counted as shown.
    if (play_end_discount_.marketGoodsId < 1 || !login)
        return;
    vip_offer_kind_ = OFFER_PLAY_END; // a purchase from here gets the price that is shown
    const pay::VipDiscountGoods& offer = play_end_discount_;
    vip::AcknowledgeOffers({{offer.marketGoodsId, offer.preferentialId, offer.limitedTime}});
    login->CountPlayDiscountShown();
}

void CPlayerWndChildWnd::ClearFavorableVipGoods()
{
    // Stops both stages, the request and the tip that waits to be seen, as they share
    // favorable_request_.
    favorable_request_.Cancel();
    favorable_vip_goods_ = {};
    if (cover_)
        cover_->HideTipAnimated();
    if (vip_offer_kind_ == OFFER_FAVORABLE)
        vip_offer_kind_ = OFFER_NONE;
}

void CPlayerWndChildWnd::RequestMostFavorableVipGoods()
{
    ClearFavorableVipGoods();
    if (LacksVip())
        CDataCenter::GetInstance().RequestMostFavorableVipGoods(
            GetViewerToken(), favorable_request_.ToWeakCallback(
                                  [this](const std::string& answer) { OnFavorableVipGoodsResponse(answer); }));
}

void CPlayerWndChildWnd::OnFavorableVipGoodsResponse(const std::string& answer)
{
    if (answer.empty())
        return;
    favorable_vip_goods_ = pay::vip_pay_parser::ParsePlayingBottomLeftExpriedVipDiscount(answer);
    // The tip may have to wait, so the offer does not yet count for a purchase: ShowGiftTip
    // decides that.
    if (favorable_vip_goods_.marketGoodsId >= 1)
        ShowOnceSeen(GetHWND(), favorable_request_.ToWeakCallback([this] { ShowGiftTip(); }));
}

void CPlayerWndChildWnd::ShowGiftTip()
{
    // Asked only now, because the cover or the display mode may have changed while the tip waited.
    if (!cover_ || display_mode_ == DISPLAY_MODE_SMALL_WINDOW)
        return;
    cover_->ShowVipGiftTip(favorable_vip_goods_);
    // The kind follows what is visible, not what was answered. If the tip did not come up, a
    // purchase does not get a price the viewer has not seen.
    if (cover_->IsVipTipVisible())
        vip_offer_kind_ = OFFER_FAVORABLE;
}

// ---- Purchase, signing in, downloads

void CPlayerWndChildWnd::OpenVipPayWindow(const std::string& source, HWND owner, std::function<void()> as_member)
{
    CMainInterface* main = GetMainInterface();
    if (!main)
        return;
    const HWND over = owner ? owner : GetCoverHWND();

    const PlaySourceInfo& from = front_.record.source;
    PingbackModularClickEvent event;
    event.buttonName = "VEMO 开通VIP";
    event.sourcePage = "详情播放页";
    event.sourceChannel = pingback::JoinSource(from.channelPrefix, from.channel);
    event.sourceSection = pingback::JoinSource(from.sectionPrefix, from.section);
    event.sourceLocation = source;

    // This key, -1 with no plan, and an empty discount go out when no offer stands.
    CMainInterface::PreferentialKey key{-1, ""};
    pay::VipDiscountGoods discount;
    // The offer at the end of a trial hands over its whole discount and the key. The favourable
    // one hands over only its key, and the discount stays empty.
    if (vip_offer_kind_ == OFFER_PLAY_END) {
        discount = play_end_discount_;
        key = {discount.marketGoodsId, discount.planCode};
    } else if (vip_offer_kind_ == OFFER_FAVORABLE) {
        key = {favorable_vip_goods_.marketGoodsId, favorable_vip_goods_.planCode};
    }
    main->RequestZimZimVIPPayWndInfo(over, event,
                                     ToWeakCallback([this, over](HWND& parent, CModalParentWindow*& modal_parent) {
                                         return BeforePopVipPayWnd(parent, modal_parent, over);
                                     }),
                                     ToWeakCallback([as_member, hold = HoldFilm()](HWND&) mutable {
                                         // The hold is taken when the request is made and let go
                                         // here, whether or not anything was bought. The lambda is
                                         // mutable because it resets its own copy. Membership is
                                         // looked up at this moment, so as_member runs only for a
                                         // viewer who has it by then.
                                         hold.reset();
                                         if (as_member && IsViewerVip())
                                             as_member();
                                     }),
                                     discount, key);
    pingback::SendButtonClick(event);
}

// Refuses when the window from which the purchase was asked for is gone. Otherwise the player
// itself becomes the owner, not that window.
bool CPlayerWndChildWnd::BeforePopVipPayWnd(HWND& owner, CModalParentWindow*& parent, HWND given_owner)
{
    if (!platform::IsWindow(given_owner))
        return false;
    parent = this;
    owner = GetHWND();
    return true;
}

int CPlayerWndChildWnd::ShowLogin(HWND owner)
{
    CLoginInterface* login = GetLoginInterface();
    if (!login)
        return 1;
    login->Login(owner ? owner : GetCoverHWND(), this);
    // A disabled player window shows that the login still stands over it. Only then is the film
    // held; after a Login that left the window enabled nothing is.
    if (!platform::IsWindowEnabled(GetHWND()))
        login_hold_ = HoldFilm(); // a new account takes minutes
    return 0;
}

void CPlayerWndChildWnd::OpenDownloadWindow()
{
    // Without episodes, as before the details have come or for a bare address, there is nothing to
    // choose from and no window opens.
    if (!drama_detail_.episodeVo.empty())
        CPlayerDownloadWindow::Show(GetHWND(), drama_detail_, front_.definitions, GetCurrentDefinition());
}
