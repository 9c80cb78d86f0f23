/*
 * Accepts what the player tells it without storing or showing it, and answers questions with
 * constants. No answer depends on an earlier call: IsFullScreenSidebarShown stays false after
 * ShowFullScreenSidebar(true), and IsVipTipVisible stays false after ShowVipGiftTip. Calls may
 * therefore come in any order.
 */
#include "ZQClient/frame/player/PlayerSimplifiedCoverWindow.h"

#include "ZQClient/data/pay/VipGoodsStruct.h"
#include "platform/window/Messages.h"

void CPlayerSimplifiedCoverWindow::InitWindow() {}
void CPlayerSimplifiedCoverWindow::SetTitle(const std::wstring&) {}
void CPlayerSimplifiedCoverWindow::SetWindowMode(int) {}
void CPlayerSimplifiedCoverWindow::SetSidebarShown(bool) {}
void CPlayerSimplifiedCoverWindow::OnMaxRestoreClick(const std::wstring&) {}
void CPlayerSimplifiedCoverWindow::ShowTopmostButtons(bool) {}
void CPlayerSimplifiedCoverWindow::ShowMainFrameButton(bool) {}
void CPlayerSimplifiedCoverWindow::SetPosition(int, int) {}
void CPlayerSimplifiedCoverWindow::SetVolume(int) {}
void CPlayerSimplifiedCoverWindow::ShowLoading(bool) {}
void CPlayerSimplifiedCoverWindow::SetNextEnabled(bool) {}
void CPlayerSimplifiedCoverWindow::ShowSubtitleButton(bool) {}
void CPlayerSimplifiedCoverWindow::ShowExitSmallWindow(bool) {}
void CPlayerSimplifiedCoverWindow::SetFlag(int) {}
void CPlayerSimplifiedCoverWindow::ShowFullScreenSidebar(bool) {}

bool CPlayerSimplifiedCoverWindow::IsFullScreenSidebarShown() const
{
    return false;
}

void CPlayerSimplifiedCoverWindow::HideTip(int) {}
void CPlayerSimplifiedCoverWindow::HideTipAnimated() {}
void CPlayerSimplifiedCoverWindow::ShowVipGiftTip(const pay::FavorableVipGoods&) {}

bool CPlayerSimplifiedCoverWindow::IsVipTipVisible() const
{
    return false;
}

void CPlayerSimplifiedCoverWindow::TogglePopup(bool) {}

int CPlayerSimplifiedCoverWindow::GetDanmuDisplayMode() const
{
    // The value for off, so a caller that asks before placing bullet comments finds them switched
    // off, also after ShowDanmu.
    return 2;
}

void CPlayerSimplifiedCoverWindow::ShowDanmu() {}

int CPlayerSimplifiedCoverWindow::CheckDanmuInput(const std::wstring&)
{
    return 0;
}

std::vector<HWND> CPlayerSimplifiedCoverWindow::GetOwnWindows() const
{
    // An empty list, so a loop that enables or disables the pop-ups has nothing to visit.
    return {};
}

bool CPlayerSimplifiedCoverWindow::OnPlayerKeyDown(int)
{
    // The key is not looked at; each one gets the same answer, as in OnPlayerKeyUp.
    return false;
}

bool CPlayerSimplifiedCoverWindow::OnPlayerKeyUp(int)
{
    return false;
}
