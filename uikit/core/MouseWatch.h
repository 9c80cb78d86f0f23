#pragma once

#include <functional>

namespace ui {

// Called for each move of the mouse over any window of the program: a window hears nothing of those inside it.
inline std::function<void()> on_mouse_moved;

} // namespace ui
