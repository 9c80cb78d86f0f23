#include "ZQClient/frame/shell/MainFrameLoginAndVip.h"

#include <glog/logging.h>

#include "ZQClient/data/login/SavedUserInfo.h"
#include "platform/window/Window.h"

namespace {

constexpr std::uintptr_t TIMER_ID_VALIDATE_VIP = 101;
constexpr int kHalfHour = 1'800'000;
constexpr int kHalfHoursUntilRefresh = 24;

} // namespace

// ---- CLoginInterface

bool CMainFrameLoginAndVip::IsLoggedIn()
{
    return false;
}

std::string CMainFrameLoginAndVip::GetToken()
{
    return {};
}

std::string CMainFrameLoginAndVip::GetStoredToken()
{
    return {};
}

bool CMainFrameLoginAndVip::IsVip()
{
    return false;
}

login::UserInfo CMainFrameLoginAndVip::GetUserInfo()
{
    return {};
}

login::SavedUserInfo CMainFrameLoginAndVip::GetSavedUserInfo()
{
    return {};
}

void CMainFrameLoginAndVip::RefreshUserInfo(bool, int)
{
    IsNotThereYet("RefreshUserInfo");
}

bool CMainFrameLoginAndVip::Login(HWND, CModalParentWindow*)
{
    return IsNotThereYet("Login");
}

void CMainFrameLoginAndVip::Logout(bool, bool)
{
    IsNotThereYet("Logout");
}

bool CMainFrameLoginAndVip::IsUserInfoUnreachable()
{
    return false;
}

bool CMainFrameLoginAndVip::GetVipRechargeContinueInfo(login::VipRechargeContinueInfo& info)
{
    info = {};
    return false;
}

void CMainFrameLoginAndVip::SetVipRechargeContinueInfo(const login::VipRechargeContinueInfo&) {}

bool CMainFrameLoginAndVip::CheckPlayDiscountQuota()
{
    return false;
}

void CMainFrameLoginAndVip::CountPlayDiscountShown() {}

// ---- CMainInterface

bool CMainFrameLoginAndVip::IsLoginWindowVisible(bool)
{
    return false;
}

bool CMainFrameLoginAndVip::ShowUserMessageFullWindow(bool)
{
    return IsNotThereYet("ShowUserMessageFullWindow");
}

bool CMainFrameLoginAndVip::RequestZimZimVIPPayWndInfo(HWND, const PingbackModularClickEvent&, BeforePurchase,
                                                       AfterPurchase, const pay::VipDiscountGoods&,
                                                       const PreferentialKey&)
{
    return IsNotThereYet("RequestZimZimVIPPayWndInfo");
}

// ---- Steps

bool CMainFrameLoginAndVip::InitWnd()
{
    if (!CMainFramePopWnd::InitWnd())
        return false;
    validate_vip_ticks_ = 0;
    platform::SetTimer(GetHWND(), TIMER_ID_VALIDATE_VIP, kHalfHour);
    return true;
}

bool CMainFrameLoginAndVip::OnTimer(std::uintptr_t timer)
{
    if (timer != TIMER_ID_VALIDATE_VIP)
        return CMainFramePopWnd::OnTimer(timer);
    LOG(INFO) << "CMainFrameLoginAndVip::OnTimer On TIMER_ID_VALIDATE_VIP.";
    if (++validate_vip_ticks_ >= kHalfHoursUntilRefresh)
        RefreshUserInfo(false, 10000);
    return true;
}

void CMainFrameLoginAndVip::RequestUninstallerCancelVip()
{
    IsNotThereYet("RequestUninstallerCancelVip");
}

void CMainFrameLoginAndVip::UpdateLoginButton(bool, const std::string&, const std::string&) {}

void CMainFrameLoginAndVip::DoLoginSucceed(bool, bool) {}

bool CMainFrameLoginAndVip::OnLogoutSucceed()
{
    return true;
}
