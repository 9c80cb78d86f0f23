#pragma once

#include <atomic>
#include <ctime>
#include <sys/syscall.h>
#include <unistd.h>

// How long the machine has slept, in seconds. A test adds to it to let time pass.
inline std::atomic<int> machine_slept = 0;

// Of the machine's clocks, one stands still while it sleeps.
extern "C" [[gnu::weak]] int clock_gettime(clockid_t clock, timespec* time) noexcept
{
    const int result = static_cast<int>(syscall(SYS_clock_gettime, clock, time));
    if (result == 0 && clock == CLOCK_BOOTTIME)
        time->tv_sec += machine_slept;
    return result;
}
