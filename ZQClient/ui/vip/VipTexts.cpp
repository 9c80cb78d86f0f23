#include "ZQClient/ui/vip/VipTexts.h"

#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/data/pay/VipGoodsStruct.h"
#include "utility/String.h"
#include "utility/Time.h"

namespace {

constexpr int kGiftOfDays = 3;

} // namespace

void ShowPrice(ui::Label& unit_label, ui::Label& price_label, const std::string& unit, int price)
{
    unit_label.SetUTF8Text(unit);
    price_label.SetText(pay::FormatLocalPrice(price, unit));
}

std::wstring FormatPriceWithUnit(const std::string& unit, int price)
{
    return price > 0 ? utility::string::s2ws(unit) + L" " + pay::FormatLocalPrice(price, unit) : L"";
}

std::wstring GetGiftTextId(const std::vector<pay::GiveConfig>& gifts)
{
    std::wstring id;
    for (const pay::GiveConfig& gift : gifts) {
        if (gift.giveType == kGiftOfDays && gift.giveQuantity > 0)
            id = L"[STRID_BASIC_VIP_GIFT_FORE]" + std::to_wstring(gift.giveQuantity) + L"[STRID_BASIC_VIP_GIFT_BACK]";
    }
    return id;
}

void ShowVipState(ui::Control& badge, ui::Label& time, const login::UserVipInfo& vip)
{
    const bool is_member = vip.status == 1;
    const std::uint64_t end = vip.expireTime / 1000;
    badge.SetBkImage(is_member ? L"main/vip/vip.png" : L"main/vip/not_vip.png");
    time.SetStateTextColor(ui::kNormal, is_member ? L"app_vip_color" : L"app_not_vip_color");
    time.SetUTF8Text(is_member ? utility::time::GetStringOfTimestampInS(end) : "");
    if (vip.status != 2)
        return time.SetTextId(L"STRID_VIP_NO_ACTIVATED");
    const auto days =
        utility::time::GetExpriedDays(end, CZQClientEnvManager::GetInstance().GetServerTimestamp() / 1000);
    time.SetTextId(L"[STRID_EXPIRED_TIME_TIP_FORE]" + std::to_wstring(days) + L" [STRID_EXPIRED_TIME_TIP_BACK]");
}

int GetTextWidth(ui::Label& label)
{
    bool again = false;
    return label.EstimateText({}, again).cx;
}
