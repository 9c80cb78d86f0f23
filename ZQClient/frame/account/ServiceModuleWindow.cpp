#include "ZQClient/frame/account/ServiceModuleWindow.h"

#include <glog/logging.h>

#include "ZQClient/core/EventBus.h"
#include "ZQClient/core/LoginInterface.h"
#include "ZQClient/core/Viewer.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "utility/String.h"

bool CServiceModuleWindow::InitModule()
{
    if (!FindParts(GetRoot(), {{L"net_disconnect_box", net_disconnect_box_}, {L"failure", failure_}}) ||
        !WhenClicked(GetRoot(), L"net_refresh", [this] { OnNetRefreshClicked(); }) ||
        !FindParts(GetRoot(), {{L"main_tab", main_tab_}}))
        return false;
    ShowPage(L"empty_box");
    WhenAnnounced(*this, EVENT_ID_USER_INFO_UNREACHABLE, [this] { ShowFailure(); });
    return true;
}

void CServiceModuleWindow::Refresh(bool with_loading_toast, bool with_result_toast)
{
    if (!IsBuilt())
        return;
    has_failed_ = IsViewerUnknown(); // they may have something here
    ShowFailure();
    if (!IsViewerSignedIn())
        return ShowContent();
    if (IsEmpty())
        ShowPage(L"loading_box");
    const auto show = [this](const std::string& answer) -> std::optional<bool> {
        if (!Fill(answer))
            return std::nullopt;
        if (load_.IsRunning()) // the next part
            return true;
        CoverPage(false);
        ShowContent();
        return true;
    };
    load_.Start({.ask = [this](CPageLoad::Answer then) { Ask(GetViewerToken(), std::move(then)); },
                 .show = show,
                 .fail = [=, this] { OnFailed(with_loading_toast); },
                 .give_up = [this] { ShowContent(); },
                 .with_toast = with_loading_toast && !IsEmpty(), // else the page has a ring of its own
                 .announce_newest = with_result_toast});
}

void CServiceModuleWindow::OnFailed(bool was_asked)
{
    LOG(ERROR) << utility::string::ws2s(GetWindowClassName()) << "::OnResponse get data empty.";
    ShowContent();
    has_failed_ = IsEmpty();
    ShowFailure();
    if (was_asked && !IsEmpty())
        ShowFailureToast();
}

// In place of nothing else.
void CServiceModuleWindow::ShowFailure()
{
    failure_->SetTextId(load_.WhyNot());
    CoverPage(IsEmpty() && (has_failed_ || GetLoginInterface()->IsUserInfoUnreachable()));
}

// What nobody sees under it, neither the keyboard nor a screen reader finds.
void CServiceModuleWindow::CoverPage(bool cover)
{
    for (ui::Control* part : net_disconnect_box_->GetParent()->GetItems())
        part->SetVisible((part == net_disconnect_box_) == cover);
}

void CServiceModuleWindow::OnNetRefreshClicked()
{
    GetLoginInterface()->RefreshUserInfo(true, 30000);
    Refresh(false, true);
    CoverPage(has_failed_);
}

void CServiceModuleWindow::OnSignedOut()
{
    if (!IsBuilt())
        return;
    load_.Stop();
    has_failed_ = false;
    CoverPage(false);
    Clear();
    ShowContent();
}

void CServiceModuleWindow::ShowFailureToast()
{
    CToastWindow::Show(GetHWND(), L"STRID_LOGIN_ERROR_STH_FAILED", {}, -1, GetHWND());
}
