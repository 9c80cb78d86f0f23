#pragma once

#include <string>

#include "ZQClient/ui/windows/DropDownWindow.h"
#include "ZQClient/ui/windows/HeadImage.h"
#include "uikit/controls/Label.h"

// The signed-in viewer's card under their picture in the top bar.
class CLoginTipWindow : public CDropDownWindow {
public:
    // Shows the viewer as they are now. The texts say where the card was opened, for usage events.
    void UpdateUserInfo(const std::string& page, const std::string& channel, const std::string& section);

    std::wstring GetSkinFolder() const override { return L"login"; }
    std::wstring GetSkinFile() const override { return L"LoginTipUI.xml"; }
    std::wstring GetWindowClassName() const override { return L"ZQClientLoginTipWindow"; }

protected:
    void InitWindow() override;

private:
    void OnVipClicked();

    bool is_built_ = false;
    ui::Control* head_ = nullptr;
    ui::Label* nick_name_ = nullptr;
    ui::Control* vip_badge_ = nullptr;
    ui::Label* vip_time_ = nullptr;
    ui::Label* go_vip_ = nullptr;
    CHeadImage head_image_;
    std::string page_;
    std::string channel_;
    std::string section_;
};
