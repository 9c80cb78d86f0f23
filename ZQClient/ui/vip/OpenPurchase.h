#pragma once

#include <functional>

#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/pingback/PingbackEvents.h"

// For the main window's buttons, cards and pop-ups: opens the purchase over the main window and reports the click.
void OpenPurchase(PingbackModularClickEvent click, const pay::VipDiscountGoods& discount = {},
                  std::function<void()> on_closed = {});
