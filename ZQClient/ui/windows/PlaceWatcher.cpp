/*
 * Follows one toolkit window through a message filter and calls back when its rectangle differs
 * from the last one kept.
 */
#include "ZQClient/ui/windows/PlaceWatcher.h"

#include <utility>

#include "platform/window/Window.h"

void CPlaceWatcher::Watch(HWND window, std::function<void()> on_change)
{
    Stop();
    ui::Window* watched = ui::Window::FromHandle(window);
    if (!watched)
        return;
    window_ = window;
    place_ = platform::GetWindowRect(window);
    on_change_ = std::move(on_change);
    watched->AddMessageFilter(this);
}

void CPlaceWatcher::Stop()
{
    if (ui::Window* watched = ui::Window::FromHandle(std::exchange(window_, nullptr)))
        watched->RemoveMessageFilter(this);
}

LRESULT CPlaceWatcher::MessageHandler(UINT message, WPARAM, LPARAM, bool&)
{
    // The place of a minimized window isn't kept, so coming back to the old one calls nobody.
    if (message != WM_WINDOWPOSCHANGED || platform::IsIconic(window_))
        return 0;
    const ui::UiRect place = platform::GetWindowRect(window_);
    // This message also comes when only the order or visibility changes.
    if (std::exchange(place_, place) != place)
        on_change_();
    return 0;
}
