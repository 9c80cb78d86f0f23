#include "ZQClient/ui/vip/OpenPurchase.h"

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/pingback/Pingback.h"

void OpenPurchase(PingbackModularClickEvent click, const pay::VipDiscountGoods& discount)
{
    CMainInterface* main = GetMainInterface();
    if (!main)
        return;
    main->RequestZimZimVIPPayWndInfo(nullptr, click, {}, {}, discount, {discount.marketGoodsId, discount.planCode});
    pingback::SendButtonClick(click);
}
