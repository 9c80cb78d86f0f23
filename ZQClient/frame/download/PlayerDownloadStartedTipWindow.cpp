#include "ZQClient/frame/download/PlayerDownloadStartedTipWindow.h"

#include "ZQClient/ui/windows/Skin.h"

void CPlayerDownloadStartedTipWindow::InitWindow()
{
    WhenClicked(GetRoot(), L"go_download_list", [this] { End(Accepted); });
    EndAfter(*this, 2000, [this] { End(Cancelled); });
}
