#pragma once

#include "ZQClient/ui/windows/DropDownWindow.h"
#include "ZQClient/ui/windows/HeadImage.h"
#include "uikit/controls/Label.h"

// The card under the top bar's VIP button: who the viewer is, how their membership stands, and the way to buy it.
class CVipRechargeTipWindow : public CDropDownWindow {
public:
    CVipRechargeTipWindow() { linger_ = 1000; }

    void UpdateUserInfo();

    std::wstring GetSkinFolder() const override { return L"main/vip"; }
    std::wstring GetSkinFile() const override { return L"VipRechargeTipUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientVipRechargeTipUI"; }

private:
    void InitWindow() override;
    void OnUserClicked();
    void OnGoVipClicked();

    bool is_complete_ = false;
    ui::Control* head_ = nullptr;
    ui::Label* nick_name_ = nullptr;
    ui::Control* vip_badge_ = nullptr;
    ui::Label* vip_time_ = nullptr;
    ui::Label* go_vip_ = nullptr;
    CHeadImage head_image_;
};
