/*
 * Builds a row for one subscription from the goods it holds: CustomInit loads the layout, writes
 * the name and the date, and ties the cancel control to the callback. If BuildSkin fails, it
 * returns false before touching any part.
 */
#include "ZQClient/ui/vip/VipSubscriptionItemBox.h"

#include "uikit/controls/Label.h"
#include "utility/Time.h"

VipSubscriptionItemBox::VipSubscriptionItemBox(pay::SubscribedGoods goods, std::function<void()> on_cancel)
    : goods_(std::move(goods)), on_cancel_(std::move(on_cancel))
{
    SetFixedWidth(343);
    SetFixedHeight(160);
}

bool VipSubscriptionItemBox::CustomInit()
{
    // Needed only while the row is filled, so they are not kept as members.
    ui::Label* name = nullptr;
    ui::Label* date = nullptr;
    ui::Control* cancel = nullptr;
    if (!BuildSkin(L"main/vip/VIPSubscriptionMgrItemUI.xml",
                   {{L"name", name}, {L"billing_date", date}, {L"cancel", cancel}}))
        return false;
    name->SetUTF8Text(goods_.goodsName);
    // Without the marks around it the date is turned round in Arabic.
    date->SetUTF8TextId("[STRID_VIP_SUB_DESC_FORE]\u200E" +
                        utility::time::GetDateStringOfTimestampInS(goods_.expiredTime / 1000) +
                        "\u200E[STRID_VIP_SUB_DESC_BACK]");
    WhenClicked(*cancel, on_cancel_);
    return true;
}
