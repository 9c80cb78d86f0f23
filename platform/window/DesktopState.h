#pragma once

#include "platform/window/Types.h"

// What the desktop may change while the program runs.

// The window manager has put a window into full screen or on top (WS_EX_TOPMOST), or has ended that, without being
// asked by this program. The window has its new place already.
inline constexpr UINT WM_DESKTOPSTATECHANGED = 0x03F0;

namespace platform {

// The window covers its monitor, panels too, whatever its limits are; another that is activated still comes before it.
// Afterwards it is as it was: maximised, or at its normal place.
void SetFullScreen(HWND window, bool full_screen);
bool IsFullScreen(HWND window);

// An icon that was added while there was none shows as soon as there is one.
bool HasTray();

} // namespace platform
