#pragma once

#include <array>

#include "ZQClient/data/pay/VipGoodsStruct.h"
#include "uikit/controls/Option.h"

// One length of membership with its price, in the row of the purchase window.
class CVipGoodOptionBox : public ui::OptionBox {
public:
    static constexpr int kWidth = 124;

    CVipGoodOptionBox(pay::VipGoods goods, int offer);

    void Init() override;
    void Selected(bool selected, bool notify = false) override;
    void SetGoodsData(int offer); // an index that is none of its offers shows the goods themselves

private:
    // The same things twice, in the colours of either state.
    struct Look {
        ui::Box* panel = nullptr;
        ui::Label* name = nullptr;
        ui::Label* unit = nullptr;
        ui::Label* price = nullptr;
        ui::Label* crossed_price = nullptr;
        ui::Label* desc = nullptr;
        ui::Label* subscript = nullptr;

        bool Find(ui::Box* skin, const std::wstring& state);
        void FitPrice() const;
        void FitDesc() const;
    };

    pay::VipGoods goods_;
    int offer_;
    std::array<Look, 2> looks_; // not selected, selected
    bool is_built_ = false;
};
