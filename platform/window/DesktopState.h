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

// Of several virtual desktops, onto the one that the viewer looks at, and back onto the screen when it was dragged out
// of it. Who asks for a window wants it there, and some window managers leave it where it is.
void BringToThisDesktop(HWND window);

// As near to the wanted place as can be on one monitor. A place that was kept for later may be on a monitor that has
// gone since.
RECT FitToScreen(const RECT& wanted);

// It is visible with all its parents, and the window manager, which takes its time, shows it by now.
bool IsWindowOnScreen(HWND window);

// The desktop has taken an icon of ours into its tray. It decides so a moment after the icon was added.
bool HasTray();

} // namespace platform
