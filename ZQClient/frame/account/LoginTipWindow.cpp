#include "ZQClient/frame/account/LoginTipWindow.h"

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/login/LoginStruct.h"
#include "ZQClient/ui/vip/OpenPurchase.h"
#include "ZQClient/ui/vip/VipTexts.h"
#include "ZQClient/ui/windows/Skin.h"

void CLoginTipWindow::InitWindow()
{
    linger_ = 1000;
    is_built_ = FindParts(GetRoot(), {{L"head_btn", head_},
                                      {L"tip_nick_name", nick_name_},
                                      {L"vip_png", vip_badge_},
                                      {L"vip_time", vip_time_},
                                      {L"go_vip", go_vip_}});
    if (!is_built_)
        return;
    WhenClicked(*go_vip_, [this] { OnVipClicked(); });
    for (const wchar_t* name : {L"head_btn", L"open_personal_center"}) {
        WhenClicked(GetRoot(), name, [this] {
            Hide();
            GetLoginInterface()->Login(nullptr, nullptr); // for who is signed in: the personal centre
        });
    }
    WhenClicked(GetRoot(), L"tip_logout", [this] {
        Hide();
        GetLoginInterface()->Logout(false, true);
    });
    WhenViewerChanges(*this, [this] { UpdateUserInfo(page_, channel_, section_); });
}

void CLoginTipWindow::UpdateUserInfo(const std::string& page, const std::string& channel, const std::string& section)
{
    page_ = page;
    channel_ = channel;
    section_ = section;
    if (!is_built_)
        return;
    const login::UserInfo user = GetViewer();
    head_image_.Show(*head_, user.headImgUrl);
    nick_name_->SetText(user.nickName);
    ShowVipState(*vip_badge_, *vip_time_, user.userVipInfo);
    go_vip_->SetTextId(GetVipButtonTextId());
}

void CLoginTipWindow::OnVipClicked()
{
    Hide();
    PingbackModularClickEvent event;
    event.buttonName = IsViewerVip() ? "VEMO 会员续费" : "VEMO 立即成为VIP";
    event.sourcePage = page_;
    event.sourceChannel = channel_;
    event.sourceSection = section_;
    OpenPurchase(event);
}
