#include "ZQClient/frame/browse/ChannelPageWindow.h"

bool CChannelPageWindow::LoadChannelPageData(const std::string&, const channel::ChannelPageStruct&, bool)
{
    return false;
}

bool CChannelPageWindow::OnChannelScrollChange(ui::EventArgs*)
{
    return true;
}
