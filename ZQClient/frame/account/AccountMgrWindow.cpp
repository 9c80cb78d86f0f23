#include "ZQClient/frame/account/AccountMgrWindow.h"

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/account/ResetPasswdWindow.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "utility/String.h"

using utility::string::ws2s;

void CAccountMgrWindow::InitWindow()
{
    if (FindParts(GetRoot(),
                  {{L"account_email", email_}, {L"account_phone", phone_}, {L"change_password", change_password_}}) &&
        InitModule())
        WhenClicked(*change_password_, [this] { ChangePassword(); });
}

void CAccountMgrWindow::Ask(const std::string& token, CPageLoad::Answer on_answer)
{
    CDataCenter::GetInstance().RequestLoginAccount(token, std::move(on_answer));
}

bool CAccountMgrWindow::Fill(const std::string& answer)
{
    auto account = login::account_info::ParseAccountInfo(answer);
    if (account)
        account_ = std::move(account);
    return account.has_value();
}

void CAccountMgrWindow::ShowContent()
{
    // A label without a text says that it is not given.
    const login::AccountInfo account = account_.value_or(login::AccountInfo());
    email_->SetText(account.email);
    phone_->SetText(account.mobile.empty() ? L"" : KeepLeftToRight(L"+" + account.countryCode + L" " + account.mobile));
    change_password_->SetEnabled(!account.email.empty() || !account.mobile.empty());
    ShowPage(account_ ? L"account_box" : L"empty_box");
}

// The code goes to what the viewer signed in with.
void CAccountMgrWindow::ChangePassword()
{
    if (!account_)
        return;
    const login::UserInfo user = GetViewer();
    auto* window = new CResetPasswdWindow;
    if (account_->email.empty() || (user.accountType == 1 && !account_->mobile.empty()))
        window->SetAccountInfo({AccountRecord::Phone, ws2s(account_->mobile), ws2s(account_->countryCode)});
    else
        window->SetAccountInfo({AccountRecord::Email, ws2s(account_->email)});
    const CDialogWindow::OnResult on_closed = ToWeakCallback([user_id = user.userId](int result) {
        if (result == CDialogWindow::Accepted)
            OnPasswordChanged(user_id);
    });
    window->Open(nullptr, on_closed, {.name = L"ZQClientChangePasswdWindow"});
}

// Nothing that was got with the old password signs anybody in any more.
void CAccountMgrWindow::OnPasswordChanged(std::uint64_t user_id)
{
    CLocalData::GetInstance().ResetUserToken(user_id, {});
    GetLoginInterface()->Logout(true, false);
    CToastWindow::Show(new CToastWithIconWindow(L"STRID_LOGIN_RESET_SUCCEEDED", {}), GetMainInterface()->GetHWND());
}
