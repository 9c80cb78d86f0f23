#pragma once

#include <string>

namespace utility {

// An XDG base directory, ending in "/": the variable's value when that is an absolute path, else the place below the
// home folder.
std::wstring BaseFolder(const char* variable, const char* below_home);

// Where the product's configuration of this user lies: $XDG_CONFIG_HOME/vemo/.
std::wstring ConfigFolder();

} // namespace utility
