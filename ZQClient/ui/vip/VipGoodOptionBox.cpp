/*
 * Shows one purchasable item in two prepared looks, one for each selection state. Init loads the
 * skin and finds the parts of both, SetGoodsData fills both with the same terms, and Selected
 * merely switches which panel is visible. Until the skin is built, is_built_ keeps the other
 * methods away from the null part pointers.
 */
#include "ZQClient/ui/vip/VipGoodOptionBox.h"

#include "ZQClient/core/Constants.h"
#include "ZQClient/ui/vip/VipTexts.h"
#include "ZQClient/ui/windows/Skin.h"
#include "uikit/core/UiResources.h"

namespace {

constexpr int kPriceWidth = 112;

} // namespace

CVipGoodOptionBox::CVipGoodOptionBox(pay::VipGoods goods, int offer) : goods_(std::move(goods)), offer_(offer)
{
    SetFixedWidth(kWidth);
    SetFixedHeight(ui::kStretch);
    SetMouseChildEnabled(false);
    ApplyClass(L"vip_choice");
}

bool CVipGoodOptionBox::Look::Find(ui::Box* skin, const std::wstring& state)
{
    // The joined names, such as "price_selected", are temporaries that live only to the end of
    // this statement.
    return FindParts(skin, {{(L"good_" + state).c_str(), panel},
                            {(L"goods_name_" + state).c_str(), name},
                            {(L"unit_" + state).c_str(), unit},
                            {(L"price_" + state).c_str(), price},
                            {(L"crossed_price_" + state).c_str(), crossed_price},
                            {(L"desc_" + state).c_str(), desc},
                            {(L"subscript_" + state).c_str(), subscript}});
}

void CVipGoodOptionBox::Init()
{
    ui::OptionBox::Init();
    // A repeated Init must not add a second skin.
    if (is_built_)
        return;
    ui::Box* skin = ui::UiResources::CreateBoxFromXml(L"main/vip/VipGoodOptionBoxUI.xml", {});
    // The order matters: the skin is added before its parts are looked up, and the first failure
    // ends the chain. RemoveAll then leaves the box empty.
    is_built_ = skin && Add(skin) && looks_[0].Find(skin, L"unselect") && looks_[1].Find(skin, L"selected");
    if (!is_built_)
        return RemoveAll();
    SetGoodsData(offer_);
}

void CVipGoodOptionBox::Selected(bool selected, bool notify)
{
    if (is_built_) {
        looks_[0].panel->SetVisible(!selected);
        looks_[1].panel->SetVisible(selected);
    }
    // The base class takes the state even without a skin, so selection itself does not depend on
    // the layout.
    ui::OptionBox::Selected(selected, notify);
}

void CVipGoodOptionBox::SetGoodsData(int offer)
{
    // Kept before the check, so an offer set early is the one that Init shows.
    offer_ = offer;
    if (!is_built_)
        return;
    const pay::VipGoodsPreferential terms = pay::GetTerms(goods_, offer);
    for (const Look& look : looks_) {
        look.name->SetUTF8Text(goods_.goodsName);
        ShowPrice(*look.unit, *look.price, terms.localUnit, terms.localPrice);
        look.FitPrice();
        look.crossed_price->SetText(FormatPriceWithUnit(terms.localUnit, terms.localCrossedPrice));
        look.desc->SetUTF8Text(terms.desc);
        look.FitDesc();
        look.subscript->SetUTF8Text(terms.subscript);
        look.subscript->SetVisible(!terms.subscript.empty());
    }
    SetToolTipText(looks_[0].name->GetText());
}

// It says how the membership renews: what the viewer agrees to pay.
void CVipGoodOptionBox::Look::FitDesc() const
{
    // The smaller font is tried only when the text is too high in the larger one, and it stays
    // even if it does not fit either.
    for (const wchar_t* font : {L"system_12", L"system_10"}) {
        desc->SetFont(font);
        if (GetTextHeight(*desc, kWidth) <= desc->GetMaxHeight())
            break;
    }
}

void CVipGoodOptionBox::Look::FitPrice() const
{
    // Goes through the font pairs until unit and price together fit into 112; if none does, the
    // last pair stays.
    for (std::size_t step = 0; step < kPriceFontsLarge.size(); ++step) {
        unit->SetFont(std::wstring(kPriceFontsSmall[step]));
        // The bottom padding shrinks by one every second step: 4, 4, 3, 3, 2.
        unit->SetTextPadding({0, 0, 0, 4 - static_cast<int>(step) / 2}); // both stand on one line
        price->SetFont(std::wstring(kPriceFontsLarge[step]));
        if (GetTextWidth(*unit) + GetTextWidth(*price) <= kPriceWidth)
            break;
    }
}
