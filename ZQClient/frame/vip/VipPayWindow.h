#pragma once

#include <chrono>
#include <memory>
#include <optional>

#include "ZQClient/core/GrowingPause.h"
#include "ZQClient/frame/vip/OfferLimits.h"
#include "ZQClient/frame/vip/VipChoiceRows.h"
#include "ZQClient/frame/vip/VipDialog.h"
#include "ZQClient/frame/vip/VipOrderPanel.h"
#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/ui/windows/HeadImage.h"
#include "ZQClient/ui/windows/LoadingCover.h"
#include "uikit/controls/TabBox.h"

struct ViewerChange;

// Where membership is bought: the viewer chooses goods and a way to pay, and orders. Codes and subscriptions open from
// here. It stays after a payment and shows what has changed; the service is asked for that whenever something may have.
class CZimZimVIPPayWindow : public CVipDialog {
public:
    // With the offer that the viewer has come for, or the key of one; those goods are chosen.
    CZimZimVIPPayWindow(vip::Stock stock, pay::VipDiscountGoods discount, CVipShop::Key key);

private:
    void InitWindow() override;
    void AttachHandlers();
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    // ---- The viewer
    void UpdateUserInfo();
    void OnViewerChanged(const ViewerChange& change);
    void OnLoginClicked();

    // ---- The goods
    // What is chosen stays so while it is sold.
    void SetGoodsAndPayments(vip::Stock stock, pay::VipDiscountGoods discount, const CVipShop::Key& key);
    void AcknowledgeOffers();
    void SendRefreshRequest();
    void RequestStock();
    const CVipShop::Item* GetSelectedGoods() const;
    void OnGoodsSelected();
    void OnOpened() override;
    void UpdateDetail();

    // ---- Paying, codes, subscriptions
    void OnPayBtnClicked();
    void LetPayRest(const wchar_t* text_id);
    void SendOrder(const pay::VipPrePayRequest& order);
    void OnPayUrlResponse(const std::string& answer);
    void ReceivePayWndClose(int outcome);
    void OnPaid();
    void OnMembershipCodeClicked();
    void ReceiveMembershipCodeWndClose(int days);
    void OnManageSubscriptionClicked();
    void OnVIPDescriptionQueryResponse(const std::string& answer);
    CLoadingCover& BeginLoading();
    std::unique_ptr<CLoadingCover> EndLoading(); // dims until the caller lets go of it

    // ---- Leaving
    void OnCloseWish() override;
    bool CheckLeave(); // false: a pop-up has opened instead
    void ShowPreferentialRetainWnd(const CVipShop::Item& item);
    void ShowMinRetainWnd();
    void TakeOffer(const CVipShop::OfferId& id);

    struct Opening {
        vip::Stock stock;
        pay::VipDiscountGoods discount;
        CVipShop::Key key;
    } opening_;

    ui::TabBox* head_tab_ = nullptr;
    ui::Control* head_ = nullptr;
    ui::Label* nick_name_ = nullptr;
    ui::Control* vip_badge_ = nullptr;
    ui::Label* vip_time_ = nullptr;
    ui::Control* goods_main_box_ = nullptr;
    ui::Control* invalid_tip_ = nullptr;
    CHeadImage head_image_;
    CVipGoodsRow goods_;
    CVipPaymentRow payments_;
    CVipOrderPanel order_;

    CVipShop shop_;
    std::optional<CVipShop::OfferId> taken_offer_;
    std::uint64_t next_offer_end_ = 0;
    std::unique_ptr<CLoadingCover> loading_; // of what a click has asked for
    std::unique_ptr<CLoadingCover> reloading_;
    nbase::WeakCallbackFlag reload_;
    GrowingPause before_next_try_{std::chrono::seconds(5), std::chrono::seconds(5)};
    CLeaveCheck leave_check_;

    bool has_paid_ = false;
    const wchar_t* pay_rests_ = nullptr; // for a moment a click on Pay only says this
};
