#include "ZQClient/frame/shell/MainFrameLoginAndVip.h"

#include "ZQClient/data/login/SavedUserInfo.h"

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
