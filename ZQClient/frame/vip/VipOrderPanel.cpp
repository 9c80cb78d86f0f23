#include "ZQClient/frame/vip/VipOrderPanel.h"

#include "ZQClient/ui/vip/VipGoodPaymentOptionBox.h"
#include "ZQClient/ui/vip/VipTexts.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/automation/UIAProvider.h"

namespace {

constexpr int kRoomForPrices = 204; // without the gaps between them
constexpr int kRoomInButton = 176;  // likewise

} // namespace

bool CVipOrderPanel::Attach(ui::Box* skin)
{
    return FindParts(skin, {{L"give_box", give_box_},
                            {L"give_vip_txt", give_text_},
                            {L"detail_give_box", detail_give_box_},
                            {L"detail_give_vip_txt", detail_give_text_},
                            {L"terms", terms_},
                            {L"good_title", title_},
                            {L"good_description", description_},
                            {L"detail_unit", unit_},
                            {L"detail_price", price_},
                            {L"detail_crossed_price1", crossed_price_beside_},
                            {L"detail_crossed_price2", crossed_price_below_},
                            {L"detail_payment_icon", payment_icon_},
                            {L"detail_payment_desc", payment_name_},
                            {L"pay_limit_countdown_box", count_down_box_},
                            {L"pay_limit_countdown", count_down_text_},
                            {L"pay_btn", button_},
                            {L"pay_btn_main_txt", button_text_},
                            {L"pay_btn_unit", button_unit_},
                            {L"pay_btn_price", button_price_},
                            {L"manage_subscription_btn", subscriptions_button_}});
}

void CVipOrderPanel::UpdateDetail(const CVipShop::Item* item, const CVipGoodPaymentOptionBox* payment)
{
    const bool can_order = item && payment;
    for (ui::Control* control : std::initializer_list<ui::Control*>{subscriptions_button_, title_, description_,
                                                                    payment_icon_, button_unit_, button_price_})
        control->SetVisible(can_order);
    button_->SetEnabled(can_order);
    button_text_->SetTextId(can_order ? L"STRID_PAY" : L"STRID_UNALBE_PURCHASE");
    UpdateGiftBoxes(item);
    if (!can_order)
        return ShowNothing();
    title_->SetUTF8Text(item->goods.goodsName);
    ShowTerms(item->GetTerms());
    payment_icon_->SetBkImage(payment->GetLogoPath());
    payment_name_->SetUTF8Text(payment->GetChannel().channelName);
}

void CVipOrderPanel::UpdateGiftBoxes(const CVipShop::Item* item)
{
    const std::wstring text_id = item ? GetGiftTextId(item->goods.giveConfigs) : L"";
    give_text_->SetTextId(text_id);
    detail_give_text_->SetTextId(text_id);
    give_box_->SetVisible(!text_id.empty());
    detail_give_box_->SetVisible(!text_id.empty());
}

void CVipOrderPanel::ShowNothing()
{
    unit_->SetText({});
    price_->SetText(L"-");
    payment_name_->SetText(L"-");
    crossed_price_beside_->SetVisible(false);
    crossed_price_below_->SetVisible(false);
    detail_give_box_->SetVisible(false);
    StartPayLimitCountdown(0);
}

void CVipOrderPanel::ShowTerms(const pay::VipGoodsPreferential& terms)
{
    description_->SetUTF8Text(terms.description);
    LetKeysScroll();
    ShowPrice(*unit_, *price_, terms.localUnit, terms.localPrice);
    ShowPrice(*button_unit_, *button_price_, terms.localUnit, terms.localPrice);
    FitButton();

    const std::wstring crossed = FormatPriceWithUnit(terms.localUnit, terms.localCrossedPrice);
    crossed_price_beside_->SetText(crossed);
    crossed_price_below_->SetText(crossed);
    const bool fits =
        GetTextWidth(*unit_) + GetTextWidth(*price_) + GetTextWidth(*crossed_price_beside_) < kRoomForPrices;
    crossed_price_beside_->SetVisible(!crossed.empty() && fits);
    crossed_price_below_->SetVisible(!crossed.empty() && !fits);
    StartPayLimitCountdown(terms.limitedTime);
}

void CVipOrderPanel::LetKeysScroll()
{
    int height = 0;
    for (ui::Label* text : {title_, description_})
        height += text->GetMargin().top + GetTextHeight(*text, kRoomForPrices);
    terms_->SetKeyboardEnabled(height > terms_->GetMaxHeight());
    terms_->GetUIAProvider()->SetLabelledBy(*description_); // who stops there hears them
}

void CVipOrderPanel::FitButton()
{
    const std::initializer_list<ui::Label*> texts{button_text_, button_unit_, button_price_};
    for (const wchar_t* font : {L"system_bold_16", L"system_bold_14", L"system_bold_12"}) {
        int width = 0;
        for (ui::Label* text : texts) {
            text->SetFont(font);
            width += GetTextWidth(*text);
        }
        if (width <= kRoomInButton)
            break;
    }
}

void CVipOrderPanel::StartPayLimitCountdown(std::uint64_t end)
{
    count_down_.Stop();
    if (end != 0)
        count_down_.StartUntil(
            static_cast<std::int64_t>(end),
            [this](std::int64_t seconds) { count_down_text_->SetText(CCountDown::Format(seconds)); },
            [this] { count_down_box_->SetVisible(false); });
    count_down_box_->SetVisible(count_down_.IsRunning());
}
