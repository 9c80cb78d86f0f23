#pragma once

#include <string>

namespace utility::log {

// From now on what this program logs is appended to the files NAME-INFO.log, NAME-WARNING.log and NAME-ERROR.log of
// the log folder, each with the day of this start behind its name. Those of the newest ten days are kept. Without that
// folder they lie beside the program.
void StartLogFiles(const std::string& name);

// The next process of that name can write to them from now on, this one no more. Without this its first lines would be
// lost while this process still ends.
void LeaveLogFiles();

} // namespace utility::log
