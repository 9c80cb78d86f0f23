#pragma once

#include <functional>

// Starting with the desktop: an entry in the viewer's autostart folder, and "auto_run" of the settings.
namespace auto_start {

bool IsOn();
// on_failure is called later on the UI thread, when the entry could not be made or removed.
void Switch(bool on, std::function<void()> on_failure);

} // namespace auto_start
