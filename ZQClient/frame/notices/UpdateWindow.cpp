/*
 * Lets the user start a new version that is ready or turn it down, and closes with a result for
 * either. InitWindow fits the window to the reason and to whether the update is forced. A click on
 * update_ locks both buttons through SetStarting and hands package_path_ to StartPackage; the
 * answer comes back to OnPackageStarted, which ends the prompt or unlocks it for another try.
 * While is_starting_ holds, a wish to close is ignored.
 */
#include "ZQClient/frame/notices/UpdateWindow.h"

#include <algorithm>

#include "ZQClient/pingback/Pingback.h"
#include "ZQClient/ui/windows/Skin.h"
#include "ZQClient/ui/windows/ToastWindow.h"
#include "ZQClient/ui/windows/WindowTools.h"
#include "platform/window/Window.h"

namespace {

constexpr ui::CSize kSize{446, 372};
constexpr ui::CSize kReasonSize{350, 69};
constexpr int kCancelHeight = 39;   // with the gap
constexpr int kFailureShows = 5000; // milliseconds

} // namespace

void CUpdateWindow::InitWindow()
{
    ui::Label* reason = nullptr;
    ui::Control* gap = nullptr;
    if (!FindParts(
            GetRoot(),
            {{L"update_reason", reason}, {L"update", update_}, {L"cancel_update", cancel_update_}, {L"btn_gap", gap}}))
        return;
    reason->SetText(reason_);
    // A short reason still gets 69, so the window never drops below its normal height.
    const int reason_height = std::max(FitLabelToText(*reason, kReasonSize.cx).cy, kReasonSize.cy);
    reason->SetFixedWidth(kReasonSize.cx);
    reason->SetFixedHeight(reason_height);
    cancel_update_->SetVisible(!is_forced_);
    gap->SetVisible(!is_forced_);
    WhenClicked(*update_, [this] { OnUpdateClicked(); });
    WhenClicked(*cancel_update_, [this] { OnCloseWish(); });
    // Only the part of the reason beyond 69 adds height, and a forced prompt loses the hidden
    // button with its gap: a reason 100 high gives 372 + 100 - 69 - 39 = 364 when forced,
    // otherwise 403.
    SetInitSize(kSize.cx, kSize.cy + reason_height - kReasonSize.cy - (is_forced_ ? kCancelHeight : 0));
}

void CUpdateWindow::OnCloseWish()
{
    if (!is_forced_ && !is_starting_)
        End(Cancelled);
}

// Who closes a forced prompt closes the main window.
HWND CUpdateWindow::GetCloseParent(HWND window) const
{
    return is_forced_ ? platform::GetParent(window) : CDialogWindow::GetCloseParent(window);
}

void CUpdateWindow::OnUpdateClicked()
{
    // Locked before the request goes out, so no second click can start the package twice.
    SetStarting(true);
    update::StartPackage(package_path_, ToWeakCallback([this](update::Started result) { OnPackageStarted(result); }));

    PingbackContentClickEvent event;
    event.contentName = "立即更新";
    event.contentType = "弹窗";
    event.sourcePage = "首页";
    pingback::SendContentClick(event);
}

void CUpdateWindow::OnPackageStarted(update::Started result)
{
    if (result == update::Started::Yes)
        return End(Accepted);
    SetStarting(false);
    const bool stays = result == update::Started::Failed;
    // After a failed start the prompt stays and carries the toast; when the proof is lost the
    // toast needs the covered window, which is fetched before End.
    const HWND below = stays ? GetHWND() : GetCovered();
    if (!stays)
        End(PackageChanged);
    CToastWindow::Show(below, L"STRID_UPDATE_NOT_STARTED", {}, kFailureShows);
}

void CUpdateWindow::SetStarting(bool is_starting)
{
    is_starting_ = is_starting;
    update_->SetEnabled(!is_starting);
    cancel_update_->SetEnabled(!is_starting);
}
