#pragma once

#include "ZQClient/frame/vip/VipShop.h"
#include "ZQClient/ui/windows/CountDown.h"
#include "uikit/controls/Label.h"

class CVipGoodPaymentOptionBox;

// What the purchase window says of the choice: its gift, its price, how it is paid, how long the offer lasts, and the
// button that orders just that.
class CVipOrderPanel {
public:
    bool Attach(ui::Box* skin);
    // Without either of them nothing can be ordered.
    void UpdateDetail(const CVipShop::Item* item, const CVipGoodPaymentOptionBox* payment);

private:
    void UpdateGiftBoxes(const CVipShop::Item* item);
    void ShowNothing();
    void ShowTerms(const pay::VipGoodsPreferential& terms);
    void LetKeysScroll(); // through terms that are too long to be seen at once
    void FitButton();     // it says the whole price
    void StartPayLimitCountdown(std::uint64_t end);

    ui::Control* give_box_ = nullptr;
    ui::Label* give_text_ = nullptr;
    ui::Control* detail_give_box_ = nullptr;
    ui::Label* detail_give_text_ = nullptr;
    ui::Box* terms_ = nullptr; // the next two
    ui::Label* title_ = nullptr;
    ui::Label* description_ = nullptr;
    ui::Label* unit_ = nullptr;
    ui::Label* price_ = nullptr;
    ui::Label* crossed_price_beside_ = nullptr;
    ui::Label* crossed_price_below_ = nullptr;
    ui::Control* payment_icon_ = nullptr;
    ui::Label* payment_name_ = nullptr;
    ui::Control* count_down_box_ = nullptr;
    ui::Label* count_down_text_ = nullptr;
    ui::Control* button_ = nullptr;
    ui::Label* button_text_ = nullptr;
    ui::Label* button_unit_ = nullptr;
    ui::Label* button_price_ = nullptr;
    ui::Control* subscriptions_button_ = nullptr;
    CCountDown count_down_;
};
