#pragma once

#include <chrono>

// FreeImage lives as long as the program: it is started once the program stands, and released at its end.
namespace ui {

// Threads that are made meanwhile, and the engine's plug-ins, wait while the library is loaded.
inline constexpr std::chrono::seconds kFreeImageAfter(5);

void StartFreeImage();   // not for the UI thread
void ReleaseFreeImage(); // waits for a start that is under way

} // namespace ui
