#pragma once

#include <functional>

#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/ui/cards/CustomBaseBox.h"

// A membership that renews by itself, and the button that stops that.
class VipSubscriptionItemBox : public CCustomBaseBox {
public:
    VipSubscriptionItemBox(pay::SubscribedGoods goods, std::function<void()> on_cancel);

    bool CustomInit() override;

private:
    pay::SubscribedGoods goods_;
    std::function<void()> on_cancel_;
};
