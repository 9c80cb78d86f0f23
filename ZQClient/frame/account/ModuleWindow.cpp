#include "ZQClient/frame/account/ModuleWindow.h"

#include <utility>

#include "platform/window/Window.h"

void CModuleWindow::OnSignedIn()
{
    if (!std::exchange(is_just_refreshed_, false) && platform::IsWindowVisible(GetHWND()))
        Refresh(false, false);
}
