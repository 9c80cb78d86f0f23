#pragma once

#include <functional>
#include <string>
#include <vector>

// Starts a program that must not outlive this one, however it ends: previews. It ends with the THREAD that started it
// too, so call this on one of the named threads. Its number, or 0 when it could not be started.
// on_end runs on the UI thread when it has ended.
int StartChildProcess(const std::vector<std::string>& program_and_arguments, std::function<void()> on_end = {});

// Kills this user's processes of that program file whose parent is no program of the same folder any more.
void EndOrphans(const std::string& program_file);
