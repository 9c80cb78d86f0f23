/*
 * Takes each call and keeps nothing: the setters have empty bodies, SetPanel and
 * SetDownloadEnabled return false, and GetPlayingEpisode gives an empty string even after
 * SetPlayingEpisode, so callers can't read back what they set.
 */
#include "ZQClient/frame/player/PlayerSidebarWindow.h"

void CPlayerSidebarWindow::InitWindow() {}
void CPlayerSidebarWindow::SetDramaDetail(const channel::DramaDetailStruct&, const std::string&) {}
void CPlayerSidebarWindow::Refresh() {}
void CPlayerSidebarWindow::Reset() {}
void CPlayerSidebarWindow::ShowAlbum(bool) {}

bool CPlayerSidebarWindow::SetPanel(int)
{
    return false;
}

void CPlayerSidebarWindow::SetPlayingEpisode(const std::string&) {}

std::string CPlayerSidebarWindow::GetPlayingEpisode() const
{
    return {};
}

void CPlayerSidebarWindow::SetVipState(bool) {}
void CPlayerSidebarWindow::ShowVipBoxes(bool) {}

bool CPlayerSidebarWindow::SetDownloadEnabled(bool)
{
    return false;
}

void CPlayerSidebarWindow::SetDisplayMode(int) {}
