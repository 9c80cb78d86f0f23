#pragma once

#include "platform/window/Types.h"

// Fingers and pens. The first finger on the glass, or a pen's tip, comes to the window under it as WM_POINTERDOWN,
// WM_POINTERUPDATE and WM_POINTERUP, with the screen point in lParam; WM_POINTERCAPTURECHANGED takes the place of an
// end that was lost. The second of a double tap has 1 in the wParam of its WM_POINTERDOWN. Further fingers count for
// nothing, and a pen in the air is a mouse.
//
// When WM_POINTERDOWN reaches DefaultWindowProcedure, the contact is told once more as the left mouse button: a tap
// after its end, a stroke from when it is one. On a caption or a border it is the mouse and nothing else.
namespace platform {

enum class PointerType { Touch, Pen };

struct PointerInfo {
    PointerType type = PointerType::Touch;
    float pressure = 0; // up to 1; 0 when the device does not tell
};

PointerInfo GetPointerInfo(); // as of the message that is handled now

} // namespace platform
