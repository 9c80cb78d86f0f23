#pragma once

#include "platform/window/x11/Xlib.h"

// Blends the children of a frame into the frame, inside the X server. It has a thread and a connection of its own and
// learns everything from the server, so a film goes on while the UI thread is busy, and it does not matter which
// process or library a window belongs to.
//
// A see-through child may tell in VEMO_INK which of its rows can be seen, as pairs of first row and end. The others are
// left out, so a film under hidden controls is only copied.
namespace platform::x11 {

// Starts it when it is first asked. False where the server can't do that; windows have no frames then.
bool CanCompose();
// From now on, until the frame is destroyed.
void Compose(::Window frame);

} // namespace platform::x11
