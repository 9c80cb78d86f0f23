#pragma once

#include <functional>

#include "ZQClient/ui/windows/HeadImage.h"
#include "uikit/controls/Box.h"
#include "uikit/controls/Button.h"

namespace login {
struct UserInfo;
}

// The head of the personal centre: who is signed in, the membership, and the buttons that change either.
class CPersonalCenterHeader {
public:
    // False when a control is missing. The purchase gets the button's name in usage events.
    bool Bind(ui::Box* skin, std::function<void(const char* button)> purchase);

    void UpdateUserInfo();
    void ShowNobody();

    static constexpr char kOpenVipButton[] = "VEMO 立即成为VIP";

private:
    void ShowMembership(const login::UserInfo& user);

    CHeadImage head_image_;

    ui::Button* head_ = nullptr;
    ui::Button* nick_name_ = nullptr;
    ui::Button* logout_ = nullptr;
    ui::Button* continue_vip_ = nullptr;
    ui::Button* open_vip_ = nullptr;
    ui::Label* expired_date_ = nullptr;
    ui::Label* vip_label_ = nullptr;
};
