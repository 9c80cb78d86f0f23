#include "ZQClient/frame/vip/VipOfferWindows.h"

#include "ZQClient/frame/vip/VipService.h"
#include "ZQClient/ui/vip/VipTexts.h"
#include "ZQClient/ui/windows/Skin.h"

void CVipOfferWindow::CountDownTo(std::uint64_t end, ui::Label& label, ui::Control& box)
{
    const auto show = [&label](std::int64_t seconds) { label.SetText(CCountDown::Format(seconds)); };
    // One that has ended already ends here too, while the window is still being made: hence the message.
    const auto close = [this] { EndByItself(*this, [this] { PostMessage(WM_CLOSE); }); };
    box.SetVisible(end != 0 && count_down_.StartUntil(static_cast<std::int64_t>(end), show, close));
}

CVipPreferRetainPopWnd::CVipPreferRetainPopWnd(std::int64_t goods_id, pay::VipGoodsPreferential offer)
    : CVipOfferWindow(L"VipPreferRetainPopWnd.xml", L"VipPreferRetainPopWndClass", L"buy_now_btn"),
      goods_id_(goods_id),
      offer_(std::move(offer))
{
}

void CVipPreferRetainPopWnd::InitWindow()
{
    ui::Label *title = nullptr, *subtitle = nullptr, *unit = nullptr, *price = nullptr, *time = nullptr;
    ui::Box* time_box = nullptr;
    if (!FindParts(GetRoot(), {{L"popup_desc", title},
                               {L"popup_subtitle", subtitle},
                               {L"unit", unit},
                               {L"price", price},
                               {L"limit_time", time},
                               {L"limit_time_box", time_box}}))
        return;
    CVipDialog::InitWindow();
    title->SetUTF8Text(offer_.popupDesc);
    subtitle->SetUTF8Text(offer_.popupSubtitle);
    ShowPrice(*unit, *price, offer_.localUnit, offer_.localPrice);
    CountDownTo(offer_.limitedTime, *time, *time_box);
    vip::AcknowledgeOffers({{goods_id_, offer_.preferentialId, offer_.limitedTime}});
}

CVipDiscountNewsWindow::CVipDiscountNewsWindow(pay::VipDiscountGoods goods)
    : CVipOfferWindow(L"DiscountNewsUI.xml", L"VipDiscountNewsUI", L"open_vip"), goods_(std::move(goods))
{
}

void CVipDiscountNewsWindow::InitWindow()
{
    ui::Label *title = nullptr, *subtitle = nullptr, *off = nullptr, *unit = nullptr, *price = nullptr;
    ui::Label *crossed_price = nullptr, *time = nullptr;
    ui::Box* off_box = nullptr;
    if (!FindParts(GetRoot(), {{L"main_title", title},
                               {L"sub_title", subtitle},
                               {L"off_box", off_box},
                               {L"off", off},
                               {L"unit", unit},
                               {L"price", price},
                               {L"cross_price", crossed_price},
                               {L"limit_time", time}}))
        return;
    CVipDialog::InitWindow();
    title->SetUTF8Text(goods_.popupTitle);
    subtitle->SetUTF8Text(goods_.popupSubtitle);
    off->SetUTF8Text(goods_.subscript);
    off_box->SetVisible(!goods_.subscript.empty());
    ShowPrice(*unit, *price, goods_.localUnit, goods_.localPrice);
    crossed_price->SetText(FormatPriceWithUnit(goods_.localUnit, goods_.underlinedPrice));
    crossed_price->SetVisible(goods_.underlinedPrice > 0);
    CountDownTo(goods_.limitedTime, *time, *time);
    vip::AcknowledgeOffers({{goods_.marketGoodsId, goods_.preferentialId, goods_.limitedTime}});
}
