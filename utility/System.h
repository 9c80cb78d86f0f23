#pragma once

#include <csignal>
#include <cstdint>
#include <iosfwd>
#include <string>
#include <vector>

// The machine, other programs, and crash dumps.
namespace utility::system {

std::string GetSystemNumbers(); // version of the running system: major.minor.build
int GetNtVersionNumbers(std::uint32_t& major, std::uint32_t& minor, std::uint32_t& build);
int IsWow64(); // always 0

// Starts a program of its own life: it gets none of our open files, and nobody waits for it. The program is found as
// a shell would find it, but no shell takes part. 0, or the error number of why it did not start.
int StartProgram(const std::vector<std::string>& program_and_arguments);
// The same with these variables (NAME=value) in place of ours.
int StartProgram(const std::vector<std::string>& program_and_arguments, const std::vector<std::string>& environment);

// Opens an address that came from outside in the viewer's browser. Only well-formed http and https addresses.
bool OpenLink(const std::string& url);

// Runs a command to its end. Its lines, up to the first empty one, are written percent-encoded. 1 when it exits with 0.
int RunChildProcess(const std::string& command, std::ostream& output);

// A handle (pidfd) of the first process with this program name, whatever its letter case; -1 when there is none. The
// caller closes it.
int GetProcessHandleByName(const wchar_t* name);

// From now on a crash of this program leaves a dump in get_dump_dir() and starts the crash-report program. Call it
// first in main. The newest five dumps are kept; gdb opens them (gdb PROGRAM FILE.DMP).
void InstallCrashHandler();

// The variable that names the dump to the crash-report program; empty after a crash that left none.
inline constexpr char kDumpVariable[] = "VEMO_DUMP";

// The handler itself: writes the dump on the thread that crashed, starts the crash-report program and returns 1.
int WriteDumpFile(int signal, siginfo_t* information, void* context);

// Writes a dump of the running program, which goes on. The tag becomes part of its name.
void WriteTestDumpFile(const std::wstring& tag);

// The number that callers, records and texts know a failed file operation by (2 not found, 5 denied, 32 in use,
// 112 disk full) for an errno; 0 for 0.
std::uint32_t ErrorCode(int error_number);

} // namespace utility::system
