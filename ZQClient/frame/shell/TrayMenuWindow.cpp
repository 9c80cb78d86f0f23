#include "ZQClient/frame/shell/TrayMenuWindow.h"

#include <chrono>

#include "ZQClient/core/MainInterface.h"
#include "ZQClient/ui/windows/Skin.h"
#include "platform/nbase/WorkerThreads.h"
#include "platform/window/Window.h"
#include "uikit/controls/Button.h"

using namespace std::chrono_literals;

void CTrayMenuWindow::InitWindow()
{
    WhenClicked(GetRoot(), L"exit_app_btn", [this] {
        if (CMainInterface* main = GetMainInterface())
            main->ClosePopupWindow();
        const auto end = ToWeakCallback([] {
            if (CMainInterface* main = GetMainInterface())
                main->Exit();
        });
        nbase::PostDelayedTaskToThread(uthread::UI, end, 200ms);
        platform::ShowWindow(GetHWND(), SW_HIDE);
    });
}
