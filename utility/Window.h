#pragma once

#include "platform/window/Types.h"

namespace utility::window {

int IsWindowVisible(HWND window); // its own style only, whatever its parents are
int ShowTaskbarIcon(HWND window, int show);
int IsPtInRect(POINT point, RECT rectangle); // all four edges are inside

// Centres the window on its parent or owner, or on another window, and shows it without activating it.
void CenterShowWindow(HWND window);
void CenterShowWindow(HWND window, HWND reference);

} // namespace utility::window
