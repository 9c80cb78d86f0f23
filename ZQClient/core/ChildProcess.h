#pragma once

#include <string>
#include <vector>

// Starts a program that must not outlive this one, however it ends: previews. It ends with the THREAD that started it
// too, so call this on one of the named threads. Its number, or 0 when it could not be started.
int StartChildProcess(const std::vector<std::string>& program_and_arguments);
