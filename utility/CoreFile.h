#pragma once

#include <sys/types.h>
#include <ucontext.h>

#include <csignal>

namespace utility::system {

// Writes an ELF core of this process: the registers and stacks of all threads and the data of all modules, but not
// the heap, where a viewer's secrets lie. The context is the calling thread's; without a signal the process is fine
// and goes on. Safe in a signal handler: the work is done by a forked child that allocates nothing.
bool WriteCoreFile(const char* path, const siginfo_t* signal, const ucontext_t& context);

} // namespace utility::system
