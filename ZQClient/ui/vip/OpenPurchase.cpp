/*
 * Passes a purchase request to the main window and then reports the click; without a main window
 * neither happens.
 */
#include "ZQClient/ui/vip/OpenPurchase.h"

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/pingback/Pingback.h"

void OpenPurchase(PingbackModularClickEvent click, const pay::VipDiscountGoods& discount,
                  std::function<void()> on_closed)
{
    CMainInterface* main = GetMainInterface();
    if (!main)
        return;
    // Drops the window handle that the callback receives, and lets callers leave on_closed empty.
    const auto on_finished = [on_closed = std::move(on_closed)](HWND&) {
        if (on_closed)
            on_closed();
    };
    main->RequestZimZimVIPPayWndInfo(nullptr, click, {}, on_finished, discount,
                                     {discount.marketGoodsId, discount.planCode});
    pingback::SendButtonClick(click);
}
