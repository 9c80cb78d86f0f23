#pragma once

#include <vector>

#include "ZQClient/ui/cards/CustomBaseBox.h"
#include "ZQClient/ui/windows/CountDown.h"
#include "ZQClient/ui/windows/Uninvited.h"
#include "uikit/controls/Button.h"
#include "uikit/core/WindowImplBase.h"

namespace pay {
struct VipDiscountGoods;
}

// Covers the picture when the free part of an episode has ended and says what is needed to watch on: membership, for
// which there may be an offer that ends soon, or signing in.
class CZimZimTryWatchEndWindow : public ui::WindowImplBase {
public:
    enum Mode { NEEDS_VIP = 0, NEEDS_LOGIN = 1 };

    explicit CZimZimTryWatchEndWindow(int mode) : mode_(mode) {}

    std::wstring GetWindowClassName() const override { return L"AppPlayerTryWatchEndUI"; }
    std::wstring GetSkinFolder() const override { return L"player"; }
    std::wstring GetSkinFile() const override { return L"AppTryWatchEnd.xml"; }

    // The player window: its edges and caption lie below this one.
    void SetHitTestOwner(ui::Window* owner) { hit_test_owner_ = owner; }
    void ShowLoginEntry(bool show); // beside the offer, for who is not signed in
    void ShowReplay(bool show);     // where there is a free part
    void SetDiscountInfo(const pay::VipDiscountGoods& offer);

protected:
    void InitWindow() override;
    LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    std::vector<SkinPart> GetParts();
    void AttachHandlers();
    void OnOpenVipClicked();
    void ShowOffer(bool show);
    void RefreshLimitTime(std::int64_t seconds);
    void OnOfferEnded();

    int mode_;
    ui::Window* hit_test_owner_ = nullptr;
    bool is_complete_ = false;
    CCountDown count_down_;

    ui::Button* open_vip_ = nullptr;
    ui::HBox* vip_box_ = nullptr;
    ui::HBox* login_min_box_ = nullptr;
    ui::Button* login_min_ = nullptr;
    ui::HBox* login_box_ = nullptr;
    ui::Button* login_ = nullptr;
    ui::HBox* offer_ = nullptr;
    ui::Label* offer_title_ = nullptr;
    ui::Label* offer_sub_title_ = nullptr;
    ui::HBox* limit_time_box_ = nullptr;
    ui::Label* limit_time_ = nullptr;
    ui::Label* offer_unit_ = nullptr;
    ui::Label* offer_price_ = nullptr;
    ui::Label* tip_text_ = nullptr;
    ui::VBox* bottom_box_ = nullptr;
    ui::Button* replay_ = nullptr;
    ui::VBox* vip_right_box_ = nullptr;
};
