#include "ZQClient/frame/account/PersonalCenterHeader.h"

#include <glog/logging.h>

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/ui/vip/VipTexts.h"
#include "ZQClient/ui/windows/DialogWindow.h"
#include "ZQClient/ui/windows/Skin.h"
#include "utility/Time.h"

namespace {

void OnLogoutClicked()
{
    Confirm(nullptr, {.text = L"STRID_CONFIRM_LOGOUT", .yes_text = L"STRID_CONFIRM", .no_text = L"STRID_CANCEL"},
            [] { GetLoginInterface()->Logout(false, true); });
}

void Say(ui::Label& label, const std::wstring& text, const std::wstring& text_id)
{
    label.SetText(text);
    label.SetTextId(text_id);
}

} // namespace

bool CPersonalCenterHeader::Bind(ui::Box* skin, std::function<void(const char* button)> purchase)
{
    if (!FindParts(skin, {{L"head_img", head_},
                          {L"nick_name", nick_name_},
                          {L"logout", logout_},
                          {L"continue_vip", continue_vip_},
                          {L"open_vip", open_vip_},
                          {L"expired_date", expired_date_},
                          {L"vip_label", vip_label_}}))
        return false;
    for (ui::Button* button : {head_, nick_name_})
        WhenClicked(*button, [] { GetLoginInterface()->Login(nullptr, nullptr); });
    WhenClicked(*logout_, OnLogoutClicked);
    WhenClicked(*continue_vip_, [purchase] { purchase("VEMO 会员续费"); });
    WhenClicked(*open_vip_, [purchase] { purchase(kOpenVipButton); });
    return true;
}

void CPersonalCenterHeader::UpdateUserInfo()
{
    if (!IsViewerSignedIn())
        return ShowNobody();
    const login::UserInfo user = GetViewer();

    head_image_.Show(*head_, user.headImgUrl, L"main/personal_center_head_login_normal.png");
    Say(*nick_name_, user.nickName, L"STRID_ACCOUNT"); // the id shows for who has no name
    logout_->SetVisible(true);
    ShowMembership(user);
    LOG(INFO) << "CPersonalCenterWindow::UpdateUserInfo get timezone string:" << utility::time::GetTimezoneString();
}

void CPersonalCenterHeader::ShowMembership(const login::UserInfo& user)
{
    const bool is_vip = user.userVipInfo.IsMember();
    ShowVipState(*vip_label_, *expired_date_, user.userVipInfo);
    vip_label_->SetVisible(user.userVipInfo.status > 0);
    expired_date_->SetVisible(user.userVipInfo.status > 0);
    continue_vip_->SetVisible(is_vip);
    open_vip_->SetVisible(!is_vip);
}

void CPersonalCenterHeader::ShowNobody()
{
    head_image_.Show(*head_, {}, L"main/personal_center_headimg_normal.png");
    Say(*nick_name_, {}, L"STRID_PCCENTER_LOGIN_TITLE");
    logout_->SetVisible(false);
    ShowMembership({});
    Say(*expired_date_, {}, L"STRID_MAIN_POP_WND_ACTIVATE_VIP_TIP");
    expired_date_->SetAttribute(L"normaltextcolor", L"app_vip_color");
    expired_date_->SetVisible(true);
}
