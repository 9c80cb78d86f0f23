#include "ZQClient/frame/shell/MainFrameChannel.h"

bool CMainFrameChannel::ShowCurrentChannel()
{
    return IsNotThereYet("ShowCurrentChannel");
}

bool CMainFrameChannel::ShowChannelPage(int)
{
    return IsNotThereYet("ShowChannelPage");
}

int CMainFrameChannel::GetCurrentChannelId()
{
    return -1;
}

std::string CMainFrameChannel::GetCurrentPageName()
{
    return {};
}

void CMainFrameChannel::GetCurrentPageInfo(std::string& id, std::string& name)
{
    id = "-1";
    name.clear();
}

void CMainFrameChannel::GetPreviousPageInfo(std::string& id, std::string& name)
{
    id = "-1";
    name.clear();
}

void CMainFrameChannel::RefreshCurrentPage()
{
    IsNotThereYet("RefreshCurrentPage");
}

void CMainFrameChannel::RefreshAllPages(bool)
{
    IsNotThereYet("RefreshAllPages");
}

void CMainFrameChannel::DropLastRefreshRecord() {}

void CMainFrameChannel::ShowChannelNetDisconnectWnd()
{
    IsNotThereYet("ShowChannelNetDisconnectWnd");
}

void CMainFrameChannel::HideChannelNetDisconnectWnd() {}

void CMainFrameChannel::ShowChannelMoreAlbumWnd(const channel::HomeSectionStruct&, CCustomBaseBox*,
                                                std::function<void()>)
{
    IsNotThereYet("ShowChannelMoreAlbumWnd");
}

void CMainFrameChannel::SelectComingSoonChannel()
{
    IsNotThereYet("SelectComingSoonChannel");
}

void CMainFrameChannel::SelectAllCategoryChannel()
{
    IsNotThereYet("SelectAllCategoryChannel");
}

std::string CMainFrameChannel::GetPageName(int, int)
{
    return {};
}
