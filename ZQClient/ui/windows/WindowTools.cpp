#include "ZQClient/ui/windows/WindowTools.h"

#include <glog/logging.h>

#include "platform/window/Window.h"
#include "utility/Window.h"

bool CreateWindowLogged(ui::Window& window, HWND parent, const std::wstring& name, UINT style, const char* caller,
                        bool layered)
{
    if (platform::IsWindow(window.Create(parent, name, style, 0, layered)))
        return true;
    LOG(ERROR) << caller << " Window create failed. error code:" << ui::Window::GetLastCreateError();
    return false;
}

ui::CSize FitLabelToText(ui::Label& label, int width)
{
    bool again = false;
    label.SetFixedWidth(ui::kStretch);
    const ui::CSize size = label.EstimateText({width, 1080}, again);
    label.SetFixedWidth(size.cx);
    label.SetFixedHeight(size.cy);
    return size;
}

bool IsMouseOverWindow(HWND window)
{
    return platform::IsWindowVisible(window) &&
           utility::window::IsPtInRect(platform::GetCursorPos(), platform::GetWindowRect(window));
}
