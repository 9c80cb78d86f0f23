/*
 * Shows the viewer's state on the card and leads from it to login or purchase. InitWindow finds
 * the controls and ties clicks and viewer changes to the handlers; UpdateUserInfo redraws the
 * whole card from the current viewer. Both click handlers hide the card before they open anything
 * else.
 */
#include "ZQClient/frame/vip/VipRechargeTipWindow.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/vip/OpenPurchase.h"
#include "ZQClient/ui/vip/VipTexts.h"
#include "ZQClient/ui/windows/Skin.h"

void CVipRechargeTipWindow::InitWindow()
{
    // UpdateUserInfo is public and relies on this flag: until all parts are found, the control
    // pointers may be null.
    is_complete_ = FindParts(GetRoot(), {{L"head_img", head_},
                                         {L"nick_name", nick_name_},
                                         {L"vip_png", vip_badge_},
                                         {L"vip_time", vip_time_},
                                         {L"go_vip", go_vip_}});
    if (!is_complete_)
        return;
    WhenClicked(GetRoot(), L"head_btn", [this] { OnUserClicked(); });
    WhenClicked(*nick_name_, [this] { OnUserClicked(); });
    WhenClicked(*go_vip_, [this] { OnGoVipClicked(); });
    WhenViewerChanges(*this, [this] { UpdateUserInfo(); });
}

void CVipRechargeTipWindow::UpdateUserInfo()
{
    if (!is_complete_)
        return;
    const bool is_signed_in = IsViewerSignedIn();
    const login::UserInfo user = GetViewer();
    head_image_.Show(*head_, user.headImgUrl, L"main/vip/head_img_56.png");
    nick_name_->SetText(user.nickName);
    nick_name_->SetTextId(is_signed_in ? L"STRID_ACCOUNT" : L"STRID_PCCENTER_LOGIN_TITLE");
    go_vip_->SetTextId(GetVipButtonTextId());
    vip_badge_->SetVisible(is_signed_in);
    // Bold for the invitation to who is signed out, normal size for members, smaller for signed-in
    // viewers without membership.
    vip_time_->SetFont(!is_signed_in ? L"system_bold_14" : IsViewerVip() ? L"system_14" : L"system_12");
    ShowVipState(*vip_badge_, *vip_time_, user.userVipInfo);
    if (is_signed_in)
        return;
    // Must follow ShowVipState, which gets the same label; set earlier, the invitation and its
    // colour could be overwritten.
    vip_time_->SetTextId(L"STRID_MAIN_POP_WND_ACTIVATE_VIP_TIP");
    vip_time_->SetStateTextColor(ui::kNormal, L"app_vip_color");
}

void CVipRechargeTipWindow::OnUserClicked()
{
    Hide();
    if (CLoginInterface* login = GetLoginInterface())
        login->Login(nullptr, nullptr);
}

void CVipRechargeTipWindow::OnGoVipClicked()
{
    Hide();
    CPlayerInterface* player = GetPlayerInterface();
    if (player && player->IsFullScreen())
        player->ExitFullScreen();
    CMainInterface* main = GetMainInterface();
    if (!main)
        return;
    std::string page_id;
    PingbackModularClickEvent click;
    click.buttonName = "VEMO VIP";
    main->GetCurrentPageInfo(page_id, click.sourcePage);
    // Needs both values that GetCurrentPageInfo has just filled in.
    click.sourceChannel = pingback::JoinSource(page_id, click.sourcePage);
    // The callback does nothing when called; it is passed for what it captures. Without a player
    // it holds nothing.
    OpenPurchase(click, {}, [hold = player ? player->HoldFilm() : nullptr] {}); // lives as long as the purchase
}
