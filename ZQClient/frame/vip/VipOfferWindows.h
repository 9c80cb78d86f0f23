#pragma once

#include "ZQClient/data/pay/VipGoodsStruct.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/frame/vip/VipDialog.h"
#include "ZQClient/ui/windows/CountDown.h"
#include "uikit/controls/Label.h"

// A lower price in a pop-up, which goes when the offer ends. Accepted: the viewer wants it.
class CVipOfferWindow : public CVipDialog {
protected:
    using CVipDialog::CVipDialog;

    // The box shows only while there is something to count.
    void CountDownTo(std::uint64_t end, ui::Label& label, ui::Control& box);

private:
    CCountDown count_down_;
};

// For who leaves the purchase window.
class CVipPreferRetainPopWnd : public CVipOfferWindow {
public:
    CVipPreferRetainPopWnd(std::int64_t goods_id, pay::VipGoodsPreferential offer);

private:
    void InitWindow() override;

    std::int64_t goods_id_;
    pay::VipGoodsPreferential offer_;
};

// Over the main window.
class CVipDiscountNewsWindow : public CVipOfferWindow {
public:
    explicit CVipDiscountNewsWindow(pay::VipDiscountGoods goods);

private:
    void InitWindow() override;

    pay::VipDiscountGoods goods_;
};
