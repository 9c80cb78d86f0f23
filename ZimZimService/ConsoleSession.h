#pragma once

#include <string>
#include <vector>

namespace ZQTVService {

// Starts the program under the service's account, with that account's variables and those that name the session at the
// console (XDG_SEAT, XDG_SESSION_ID, DISPLAY). Nobody waits for it. False also when no session is at the console.
bool RunInConsoleSession(const std::vector<std::string>& program_and_arguments);

} // namespace ZQTVService
