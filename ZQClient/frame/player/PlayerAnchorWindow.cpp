#include "ZQClient/frame/player/PlayerAnchorWindow.h"

void CPlayerAnchorWindow::ShowWindow(bool show, bool take_focus)
{
    WindowImplBase::ShowWindow(show && !is_back_, take_focus && !is_back_);
}

LRESULT CPlayerAnchorWindow::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    return WindowImplBase::HandleMessage(message, wParam, lParam);
}
