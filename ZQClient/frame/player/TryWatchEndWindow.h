#pragma once

#include "uikit/core/WindowImplBase.h"

namespace pay {
struct VipDiscountGoods;
}

// Covers the picture when the free part of an episode has ended and says what is needed to watch on.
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
    void SetDiscountInfo(const pay::VipDiscountGoods& offer);

protected:
    void InitWindow() override;

private:
    int mode_;
    ui::Window* hit_test_owner_ = nullptr;
};
