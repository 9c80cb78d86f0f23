#include "ZQClient/frame/download/PlayerDownloadStartedTipWindow.h"

#include "ZQClient/ui/windows/Skin.h"
#include "uikit/core/TimerQueue.h"

void CPlayerDownloadStartedTipWindow::InitWindow()
{
    WhenClicked(GetRoot(), L"go_download_list", [this] { End(Accepted); });
    ui::TimerQueue::Instance()->AddTimer(
        GetWeakFlag(), [this] { End(Cancelled); }, 2000);
}
