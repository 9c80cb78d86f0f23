#include "ZQClient/frame/vip/VipPayWindow.h"

#include <glog/logging.h>

#include <algorithm>
#include <chrono>
#include <utility>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/json/Answer.h"
#include "ZQClient/frame/vip/OpenOrders.h"
#include "ZQClient/frame/vip/VipMembershipCodeWindow.h"
#include "ZQClient/frame/vip/VipOfferWindows.h"
#include "ZQClient/frame/vip/VipPayQRWindow.h"
#include "ZQClient/frame/vip/VipSubscriptionMgrWindow.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/vip/VipGoodPaymentOptionBox.h"
#include "ZQClient/ui/vip/VipTexts.h"
#include "ZQClient/ui/windows/Skin.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/String.h"

using namespace std::chrono_literals;

namespace {

constexpr std::uintptr_t TIMER_ID_VIP_PAY_CLICK_GUARD = 5;
constexpr std::uintptr_t TIMER_ID_VIP_OFFER_CHECK = 102;
constexpr int kClickGuardMs = 5000;
constexpr int kOfferCheckMs = 500;
constexpr int kResultToastMs = 3000;
constexpr wchar_t kPaid[] = L"STRID_VIP_RECHARGE_SUCCESS";

} // namespace

CZimZimVIPPayWindow::CZimZimVIPPayWindow(vip::Stock stock, pay::VipDiscountGoods discount, CVipShop::Key key)
    : CVipDialog(L"AppVIPPayUI.xml", L"AppVIPPayWindowClass"),
      opening_{std::move(stock), std::move(discount), std::move(key)}
{
}

void CZimZimVIPPayWindow::InitWindow()
{
    ui::Box* skin = GetRoot();
    if (!FindParts(skin, {{L"head_tab", head_tab_},
                          {L"head_img", head_},
                          {L"nick_name", nick_name_},
                          {L"vip_png", vip_badge_},
                          {L"vip_time", vip_time_},
                          {L"goods_main_box", goods_main_box_},
                          {L"vip_good_invalid_tip", invalid_tip_}}) ||
        !goods_.Attach(skin, [this] { OnGoodsSelected(); }) || !payments_.Attach(skin, [this] { UpdateDetail(); }) ||
        !order_.Attach(skin))
        return;
    AttachHandlers();
    UpdateUserInfo();
    SetGoodsAndPayments(std::move(opening_.stock), opening_.discount, opening_.key);
    platform::SetTimer(GetHWND(), TIMER_ID_VIP_OFFER_CHECK, kOfferCheckMs);
}

void CZimZimVIPPayWindow::AttachHandlers()
{
    ui::Box* skin = GetRoot();
    WhenClicked(skin, L"login_img_btn", [this] { OnLoginClicked(); });
    WhenClicked(skin, L"login_tip_btn", [this] { OnLoginClicked(); });
    WhenClicked(skin, L"pay_btn", [this] { OnPayBtnClicked(); });
    WhenClicked(skin, L"membership_code_btn", [this] { OnMembershipCodeClicked(); });
    WhenClicked(skin, L"manage_subscription_btn", [this] { OnManageSubscriptionClicked(); });
    WhenClicked(skin, L"help_feedback_btn", [] {
        if (CMainInterface* main = GetMainInterface())
            main->OpenFeedBackWebPage();
    });
    WhenClicked(skin, L"service_agreement_btn", [] {
        if (CMainInterface* main = GetMainInterface())
            main->OpenRechargeAgreement();
    });
    WhenViewerChanges(*this, [this](const ViewerChange& change) {
        if (!HasEnded())
            OnViewerChanged(change);
    });
    // What was asked for and what it cost was the other's own.
    WhenSomebodyElseSignsIn([this] {
        loading_.reset();
        SetGoodsAndPayments({}, {}, {});
        invalid_tip_->SetVisible(false); // as long as nobody knows
    });
    WhenAnnounced(*this, EVENT_ID_ORDER_PAID, [this] {
        if (!HasEnded())
            OnPaid();
    });
}

LRESULT CZimZimVIPPayWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_TIMER && wParam == TIMER_ID_VIP_PAY_CLICK_GUARD) {
        platform::KillTimer(GetHWND(), wParam);
        pay_rests_ = nullptr;
    } else if (message == WM_TIMER && wParam == TIMER_ID_VIP_OFFER_CHECK) {
        // Not behind a code, which still costs what is shown around it.
        if (next_offer_end_ != 0 && next_offer_end_ < vip::GetServiceTime() && platform::IsWindowEnabled(GetHWND()))
            SendRefreshRequest();
    }
    return CVipDialog::HandleMessage(message, wParam, lParam);
}

// ---- The viewer

void CZimZimVIPPayWindow::UpdateUserInfo()
{
    const login::UserInfo user = GetViewer();
    head_tab_->SelectItem(IsViewerSignedIn() ? L"head_login" : L"head_unlogin");
    head_image_.Show(*head_, user.headImgUrl, L"login/tip/default_login_headimg_normal.png");
    nick_name_->SetText(user.nickName);
    ShowVipState(*vip_badge_, *vip_time_, user.userVipInfo);
    if (COpenOrders::GetInstance().IsTimeOnItsWay()) // whoever comes back from the phone has missed the toast
        vip_time_->SetTextId(kPaid);
}

void CZimZimVIPPayWindow::OnViewerChanged(const ViewerChange& change)
{
    UpdateUserInfo();
    const bool has_got_time = vip::GetAddedTime(change) > 0ms;
    if (has_got_time && !has_paid_)
        loading_.reset(); // somebody else has paid: no code comes for it
    if (change.IsOtherViewer())
        pay_rests_ = nullptr; // after a click of somebody else
    if (change.IsOtherViewer() || has_got_time)
        SendRefreshRequest();
}

void CZimZimVIPPayWindow::OnLoginClicked()
{
    if (CLoginInterface* login = GetLoginInterface())
        login->Login(GetHWND(), nullptr);
}

// ---- The goods

void CZimZimVIPPayWindow::SetGoodsAndPayments(vip::Stock stock, pay::VipDiscountGoods discount,
                                              const CVipShop::Key& key)
{
    const std::int64_t kept_goods = GetSelectedGoods() ? GetSelectedGoods()->goods.marketGoodsId : -1;
    const std::string kept_channel = payments_.GetSelected() ? payments_.GetSelected()->GetChannel().channelCode : "";
    const bool is_open = !stock.page.basicVipGoods.empty() && !stock.channels.empty();
    goods_main_box_->SetVisible(is_open);
    invalid_tip_->SetVisible(!is_open);
    if (!is_open)
        stock = {};

    const std::uint64_t now = vip::GetServiceTime();
    shop_.Fill(std::move(stock.page.basicVipGoods), std::move(discount), key, now);
    if (taken_offer_ && shop_.TakeOffer(*taken_offer_, now) < 0)
        taken_offer_.reset();
    next_offer_end_ = shop_.GetNextEnd(now);
    goods_.Fill(shop_.GetItems());
    payments_.Fill(stock.channels, kept_channel);
    if (!is_open)
        return UpdateDetail();

    const std::int64_t wanted = kept_goods > 0  ? kept_goods
                                : key.first > 0 ? key.first
                                                : shop_.GetDiscount().marketGoodsId;
    goods_.Select(wanted > 0 ? std::max(shop_.Find(wanted), 0) : 0);
    AcknowledgeOffers();
}

void CZimZimVIPPayWindow::AcknowledgeOffers()
{
    std::vector<vip::SeenOffer> seen;
    for (const CVipShop::Item& item : shop_.GetItems()) {
        if (const pay::VipGoodsPreferential terms = item.GetTerms(); !terms.planCode.empty())
            seen.push_back({item.goods.marketGoodsId, terms.preferentialId, terms.limitedTime});
    }
    vip::AcknowledgeOffers(seen);
}

void CZimZimVIPPayWindow::SendRefreshRequest()
{
    // Under a pop-up it happens unseen: a toast must not cover a code that is being read.
    if (!reloading_ && platform::IsWindowEnabled(GetHWND()))
        reloading_ = std::make_unique<CLoadingCover>(GetHWND(), [this] { reloading_.reset(); }); // it goes on unseen
    RaiseToast(); // what has become of a payment matters more
    RequestStock();
}

// Again until it is there. What stands can be bought meanwhile.
void CZimZimVIPPayWindow::RequestStock()
{
    next_offer_end_ = 0;
    reload_.Cancel();
    vip::RequestStock(reload_.ToWeakCallback([this](vip::Stock stock) {
        if (stock.why_not) {
            invalid_tip_->SetVisible(shop_.GetItems().empty());
            nbase::PostDelayedTaskToThread(uthread::UI, reload_.ToWeakCallback([this] { RequestStock(); }),
                                           before_next_try_.Next());
        } else {
            before_next_try_.Reset();
            SetGoodsAndPayments(std::move(stock), shop_.GetDiscount(), {});
        }
        reloading_.reset();
    }));
}

const CVipShop::Item* CZimZimVIPPayWindow::GetSelectedGoods() const
{
    return goods_.GetSelected() < 0 ? nullptr : &shop_.GetItems().at(goods_.GetSelected());
}

void CZimZimVIPPayWindow::OnGoodsSelected()
{
    payments_.FilterPaymentsByScene(*GetSelectedGoods());
    UpdateDetail();
}

// A narrow screen has made the window narrower than its rows were filled for.
void CZimZimVIPPayWindow::OnOpened()
{
    Layout();
    if (!GetSelectedGoods())
        return;
    goods_.ShowSelected();
    OnGoodsSelected();
}

void CZimZimVIPPayWindow::UpdateDetail()
{
    order_.UpdateDetail(GetSelectedGoods(), payments_.GetSelected());
}

// ---- Paying

CLoadingCover& CZimZimVIPPayWindow::BeginLoading()
{
    loading_ = std::make_unique<CLoadingCover>(GetHWND(), [this] { loading_.reset(); });
    return *loading_;
}

std::unique_ptr<CLoadingCover> CZimZimVIPPayWindow::EndLoading()
{
    loading_->Dismiss();
    return std::move(loading_);
}

void CZimZimVIPPayWindow::OnPayBtnClicked()
{
    if (!IsViewerSignedIn()) {
        OnLoginClicked();
        return ShowToast(L"STRID_PLEASE_LOGIN_BEFORE_RECHARGE");
    }
    if (pay_rests_)
        return ShowToast(pay_rests_);
    LetPayRest(L"STRID_DONOT_CLICK_FREQUENTLY");
    const CVipShop::Item* item = GetSelectedGoods();
    if (!item || !payments_.GetSelected())
        return;

    vip::AwaitTime(); // somebody else may have paid for the same account, or do so while the code shows
    // Until the answer the choice cannot change, so the code that comes pays what the window shows.
    const pay::VipPrePayRequest order = item->MakeOrder(payments_.GetSelected()->GetChannel());
    COpenOrders::GetInstance().Ask(BeginLoading().ToWeakCallback([this, order](COpenOrders::Word word) {
        if (word == COpenOrders::NotPaid)
            return SendOrder(order);
        const auto cover = EndLoading();
        if (word == COpenOrders::Paid)
            OnPaid();
        else
            ShowToast(COpenOrders::GetInstance().WhyUnknown());
    }));
    PingbackModularClickEvent click;
    click.buttonName = "立即支付";
    click.sourcePage = "VIP充值页";
    click.sourceGroup = std::to_string(item->goods.goodsId);
    pingback::SendButtonClick(click);
}

void CZimZimVIPPayWindow::LetPayRest(const wchar_t* text_id)
{
    pay_rests_ = text_id;
    platform::SetTimer(GetHWND(), TIMER_ID_VIP_PAY_CLICK_GUARD, kClickGuardMs);
}

void CZimZimVIPPayWindow::SendOrder(const pay::VipPrePayRequest& order)
{
    const auto on_answer = [this, buyer = GetViewer().userId](const std::string& answer) {
        const auto cover = EndLoading();
        if (GetViewer().userId == buyer)
            OnPayUrlResponse(answer);
    };
    CDataCenter::GetInstance().RequestVipPrePay(GetViewerToken(), order, loading_->ToWeakCallback(on_answer));
}

void CZimZimVIPPayWindow::OnPayUrlResponse(const std::string& answer)
{
    std::string message;
    const pay::VipPayLink link = pay::vip_pay_parser::ParseVipGoodPayLink(answer, message);
    if (link.paymentUrl.empty()) {
        ShowToast(data::WhyNot(answer), utility::string::s2ws(message));
        if (data::WorthOf(answer) == data::Worth::Refused)
            SendRefreshRequest(); // the price may be another by now
        return;
    }
    COpenOrders::GetInstance().Add(link.orderSn);
    const auto code = CVipPayQRWindow::DrawCode(link.orderSn);
    const OnResult on_result = ToWeakCallback([this](int outcome) { ReceivePayWndClose(outcome); });
    if (!code || !(new CVipPayQRWindow(*code, link.orderSn))->Open(GetHWND(), on_result))
        ShowToast(L"STRID_LOGIN_ERROR_STH_FAILED");
}

void CZimZimVIPPayWindow::ReceivePayWndClose(int outcome)
{
    LOG(INFO) << "CZimZimVIPPayWindow::ReceivePayWndClose " << outcome;
    RefreshViewer();
    if (outcome == CVipPayQRWindow::Failed)
        SendRefreshRequest();
    COpenOrders::GetInstance().Ask(ToWeakCallback([this, outcome](COpenOrders::Word word) {
        if (word == COpenOrders::Paid) // EVENT_ID_ORDER_PAID has told the viewer already
            return;
        if (outcome == CVipPayQRWindow::Failed && word == COpenOrders::NotPaid && IsViewerSignedIn())
            ShowToast(L"STRID_VIP_RECHARGE_FAIL", {}, kResultToastMs);
        else if (outcome == CVipPayQRWindow::Failed || outcome == CVipPayQRWindow::TimedOut)
            ShowToast(L"STRID_VIP_RECHARGE_OUTTIME", {}, kResultToastMs);
    }));
}

void CZimZimVIPPayWindow::OnPaid()
{
    has_paid_ = true;
    loading_.reset(); // no code comes for a click before the news
    UpdateUserInfo();
    ShowToast(kPaid, {}, kResultToastMs);
    LetPayRest(kPaid); // whoever is about to click has not read it yet
}

// ---- Codes and subscriptions

void CZimZimVIPPayWindow::OnMembershipCodeClicked()
{
    if (!IsViewerSignedIn())
        return ShowToast(L"STRID_PLEASE_LOGIN_BEFORE_REDEEM");
    auto* window = new CZimZimVIPMembershipCodeWindow;
    window->Open(GetHWND(), ToWeakCallback([this, window](int result) {
                     if (result == Accepted)
                         ReceiveMembershipCodeWndClose(window->GetDays());
                 }));
}

void CZimZimVIPPayWindow::ReceiveMembershipCodeWndClose(int days)
{
    has_paid_ = true;
    ShowToast(L"[STRID_VIP_REDEEM_SUCCESS_FORE]" + FormatDays(days) + L"[STRID_VIP_REDEEM_SUCCESS_BACK]", {},
              kResultToastMs);
}

void CZimZimVIPPayWindow::OnManageSubscriptionClicked()
{
    if (!IsViewerSignedIn()) // an empty list would say that nothing has to be stopped
        return ShowToast(L"STRID_PLEASE_LOGIN");
    CDataCenter::GetInstance().RequestSubscribeGoods(
        GetViewerToken(),
        BeginLoading().ToWeakCallback([this](const std::string& answer) { OnVIPDescriptionQueryResponse(answer); }));
}

void CZimZimVIPPayWindow::OnVIPDescriptionQueryResponse(const std::string& answer)
{
    const auto cover = EndLoading();
    if (!IsViewerSignedIn())
        return ShowToast(L"STRID_PLEASE_LOGIN");
    auto list = pay::vip_pay_parser::ParseSubscribedVipGoods(answer);
    if (!list) {
        LOG(ERROR) << "CZimZimVIPPayWindow::OnVIPDescriptionQueryResponse get empty json data.";
        return ShowToast(data::WhyNot(answer));
    }
    (new CZimZimVIPSubscriptionMgrWindow(std::move(*list)))->Open(GetHWND());
}

// ---- Leaving

void CZimZimVIPPayWindow::OnCloseWish()
{
    if (CheckLeave())
        End(Cancelled);
}

bool CZimZimVIPPayWindow::CheckLeave()
{
    CLoginInterface* login = GetLoginInterface();
    login::VipRechargeContinueInfo record;
    if (!login || !login->GetVipRechargeContinueInfo(record))
        return true;
    const auto answer = leave_check_.Check(shop_, has_paid_, record, std::time(nullptr), vip::GetServiceTime());
    if (answer == CLeaveCheck::Leave)
        return true;
    login->SetVipRechargeContinueInfo(record);
    if (answer == CLeaveCheck::MakeOffer)
        ShowPreferentialRetainWnd(leave_check_.GetOffer());
    else
        ShowMinRetainWnd();
    return false;
}

void CZimZimVIPPayWindow::ShowPreferentialRetainWnd(const CVipShop::Item& item)
{
    const CVipShop::OfferId id{item.goods.marketGoodsId, item.GetTerms().preferentialId};
    (new CVipPreferRetainPopWnd(id.first, item.GetTerms()))->Open(GetHWND(), ToWeakCallback([this, id](int result) {
                                                                      if (result == Accepted)
                                                                          TakeOffer(id);
                                                                  }));
}

void CZimZimVIPPayWindow::ShowMinRetainWnd()
{
    (new CVipMinRetainPopWnd)->Open(GetHWND(), ToWeakCallback([this](int result) {
                                        if (result != Accepted)
                                            OnCloseWish();
                                    }));
}

// By its ids: the goods may have been loaded again while the viewer thought about it.
void CZimZimVIPPayWindow::TakeOffer(const CVipShop::OfferId& id)
{
    const std::uint64_t now = vip::GetServiceTime();
    const int index = shop_.TakeOffer(id, now);
    if (index < 0)
        return;
    taken_offer_ = id;
    next_offer_end_ = shop_.GetNextEnd(now);
    goods_.ShowOffer(index, shop_.GetItems()[index].offer);
    goods_.Select(index);
}
