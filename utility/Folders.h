#pragma once

#include <cstddef>
#include <functional>
#include <string>

namespace utility {

// An XDG base directory, ending in "/": the variable's value when that is an absolute path, else the place below the
// home folder.
std::wstring BaseFolder(const char* variable, const char* below_home);

// Where the product's configuration of this user lies: $XDG_CONFIG_HOME/vemo/.
std::wstring ConfigFolder();

// Deletes the files of a kind, which is told by their names, but for those that were written last.
void KeepNewest(const std::wstring& folder, std::size_t count,
                const std::function<bool(const std::string& name)>& is_one);

} // namespace utility
