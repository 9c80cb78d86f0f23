/*
 * Decides whether a download action may run. For a signed-in member it runs inside the call;
 * without a sign-in the viewer gets the login and the action is dropped. Others are asked first,
 * and a yes reports the click and requests the payment window.
 */
#include "ZQClient/ui/download/DownloadGate.h"

#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/MainInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/data/pay/VipPayStruct.h"
#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/windows/DialogWindow.h"

namespace {

constexpr char kPageName[] = "下载页"; // in usage events

void StartPurchase(DownloadGate place, const std::function<void()>& action)
{
    CMainInterface* main = GetMainInterface();
    if (!main)
        return;
    PingbackModularClickEvent click;
    click.buttonName = "VEMO 立即成为VIP";
    click.sourcePage = kPageName;
    // A row reports the main window's page as the source and the download page as channel and
    // section; the list reports only the download page, as the source.
    if (place == DownloadGate::Row) {
        click.sourcePage = main->GetCurrentPageName();
        click.sourceChannel = click.sourceSection = kPageName;
    }
    pingback::SendButtonClick(click);
    // Membership is looked up anew: being called back is not taken as proof of a purchase.
    const auto after = [action](HWND&) {
        if (IsViewerVip())
            action();
    };
    main->RequestZimZimVIPPayWndInfo(nullptr, click, {}, after, {}, {});
}

} // namespace

void PassDownloadGate(DownloadGate place, std::function<void()> action)
{
    CLoginInterface* login = GetLoginInterface();
    if (!login)
        return;
    if (!login->IsLoggedIn())
        login->Login(nullptr, nullptr);
    else if (login->IsVip())
        action();
    else
        Confirm(nullptr, {L"STRID_EXPIRED_TIP", {}, L"STRING_OK", L"STRING_CANCEL"},
                [place, action] { StartPurchase(place, action); });
}

void ConfirmDeletion(const std::wstring& question_id, std::function<void()> on_yes)
{
    Confirm(nullptr, {question_id, {}, L"STRID_CONFIRM", L"STRID_CANCEL"}, std::move(on_yes));
}
