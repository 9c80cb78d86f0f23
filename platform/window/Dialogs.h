#pragma once

#include "platform/window/Types.h"

// A dialog belongs to one window of the desktop: it lies over all that is in that window, goes and comes back with it,
// and takes the keys only when that is in front. Shown or given the focus at another moment, it gets them with its
// window. What it holds is disabled meanwhile, also in another window: who wants that gets the dialog.
namespace platform {

// From now on this pop-up, and what belongs to it, lies over all else in its window.
void LieOverAll(HWND window);

// So wide is the shadow around it, on each side; the edge of the window that it lies in may cut that off.
void SetShadowMargin(HWND window, const RECT& margin);

// The dialog in the same window of the desktop that a disabled window waits for. An enabled one is its own answer.
HWND GetDialogOver(HWND window);

} // namespace platform
