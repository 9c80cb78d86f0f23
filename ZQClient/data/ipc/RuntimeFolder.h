#pragma once

#include <string>

namespace ipc {

// Where the running programs of this user meet: locks and sockets. Nobody else may enter it; ends in "/". Empty when
// there is no safe place.
std::string GetRuntimeFolder();

} // namespace ipc
