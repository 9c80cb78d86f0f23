#pragma once

// Starting with the desktop: an entry in the viewer's autostart folder, and "auto_run" of the settings.
namespace auto_start {

bool IsOn();
// False when the entry could not be made or removed. The settings say what holds then.
bool Switch(bool on);

} // namespace auto_start
