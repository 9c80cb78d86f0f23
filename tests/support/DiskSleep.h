#pragma once

#include <atomic>
#include <chrono>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <thread>
#include <unistd.h>

// A test lets the disk sleep until then.
inline std::atomic<std::chrono::steady_clock::time_point> disk_wakes_at{};

// What must be on the disk waits for this.
extern "C" [[gnu::weak]] int fsync(int file)
{
    std::this_thread::sleep_until(disk_wakes_at.load());
    return static_cast<int>(syscall(SYS_fsync, file));
}
extern "C" [[gnu::weak]] int fdatasync(int file)
{
    std::this_thread::sleep_until(disk_wakes_at.load());
    return static_cast<int>(syscall(SYS_fdatasync, file));
}

// The media engine reads its files by this.
extern "C" [[gnu::weak]] ssize_t readv(int file, const iovec* buffers, int count)
{
    struct stat status {};
    if (fstat(file, &status) == 0 && S_ISREG(status.st_mode))
        std::this_thread::sleep_until(disk_wakes_at.load());
    return syscall(SYS_readv, file, buffers, count);
}
