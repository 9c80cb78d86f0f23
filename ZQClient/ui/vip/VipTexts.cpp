/*
 * Turns prices, day counts and membership data into texts and text ids for labels. Both price
 * functions rely on pay::FormatLocalPrice, and FormatDays supplies the counted days that other
 * texts put between two bracketed string ids. The last two functions measure a label, so that
 * callers can fit fonts and widths.
 */
#include "ZQClient/ui/vip/VipTexts.h"

#include <algorithm>

#include "ZQClient/core/Language.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/data/pay/VipGoodsStruct.h"
#include "ZQClient/ui/windows/Skin.h"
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
    // A price of 0 or less gives an empty text, which blanks a label; ShowPrice has no such
    // exception and writes any number.
    return price > 0 ? utility::string::s2ws(unit) + L" " + pay::FormatLocalPrice(price, unit) : L"";
}

std::wstring GetGiftTextId(const std::vector<pay::GiveConfig>& gifts)
{
    std::wstring id;
    for (const pay::GiveConfig& gift : gifts) {
        // Other kinds of gift and empty ones are passed over. A later match replaces an earlier
        // one: gifts of 3 and then 7 days give the text for 7.
        if (gift.giveType == kGiftOfDays && gift.giveQuantity > 0)
            id = L"[STRID_BASIC_VIP_GIFT_FORE]" + FormatDays(gift.giveQuantity) + L"[STRID_BASIC_VIP_GIFT_BACK]";
    }
    return id;
}

std::wstring FormatDays(std::int64_t days)
{
    const std::string language = CZQClientEnvManager::GetInstance().GetLanguageCode();
    // Negative counts are raised to 0, and the language code goes along because the wording of a
    // count depends on it.
    return lang::CountText(TextOf(L"STRID_DAYS"), utility::string::s2ws(language), std::max<std::int64_t>(days, 0));
}

void ShowVipState(ui::Control& badge, ui::Label& time, const login::UserVipInfo& vip)
{
    const bool is_member = vip.IsMember();
    const std::uint64_t end = vip.expireTime / 1000;
    badge.SetBkImage(is_member ? L"main/vip/vip.png" : L"main/vip/not_vip.png");
    time.SetStateTextColor(ui::kNormal, is_member ? L"app_vip_color" : L"app_not_vip_color");
    time.SetUTF8Text(is_member ? utility::time::GetStringOfTimestampInS(end) : "");
    const std::uint64_t now = CZQClientEnvManager::GetInstance().GetServerTimestamp() / 1000;
    // Both times are unsigned seconds, so the days are asked for only once the end is past; before
    // that they stay 0.
    const std::uint32_t days = now > end ? utility::time::GetExpriedDays(end, now) : 0;
    if (!vip.HasExpired())
        time.SetTextId(L"STRID_VIP_NO_ACTIVATED");
    else if (days == 0)
        time.SetTextId(L"STRID_VIP_ENDED_TITLE");
    else
        time.SetTextId(L"[STRID_EXPIRED_TIME_TIP_FORE]" + FormatDays(days) + L"[STRID_EXPIRED_TIME_TIP_BACK]");
}

std::wstring GetVipButtonTextId()
{
    return IsViewerVip() ? L"STRID_VIP_CONTINUE_PAY" : L"STRID_GO_VIP_NOW";
}

int GetTextWidth(ui::Label& label)
{
    bool again = false;
    return label.EstimateText({}, again).cx;
}

int GetTextHeight(ui::Label& label, int width)
{
    bool again = false;
    // The width goes in as the available room with a height of 0, and only the resulting height is
    // used.
    return label.EstimateText({width, 0}, again).cy;
}
