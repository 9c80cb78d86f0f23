#pragma once

#include <atomic>
#include <cerrno>
#include <chrono>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <thread>
#include <unistd.h>

// A test lets the disk sleep until then.
inline std::atomic<std::chrono::steady_clock::time_point> disk_wakes_at{};

// The disk fails with the file or folder that has this number.
inline std::atomic<ino_t> failing_file = 0;

inline int AskDiskFor(long call, int file, long size = 0)
{
    struct stat status {};
    if (failing_file != 0 && fstat(file, &status) == 0 && status.st_ino == failing_file)
        return errno = EIO, -1;
    return static_cast<int>(syscall(call, file, size));
}

// What must be on the disk waits for this.
extern "C" [[gnu::weak]] int fsync(int file)
{
    std::this_thread::sleep_until(disk_wakes_at.load());
    return AskDiskFor(SYS_fsync, file);
}
extern "C" [[gnu::weak]] int fdatasync(int file)
{
    std::this_thread::sleep_until(disk_wakes_at.load());
    return AskDiskFor(SYS_fdatasync, file);
}
extern "C" [[gnu::weak]] int ftruncate(int file, off_t size) noexcept
{
    return AskDiskFor(SYS_ftruncate, file, size);
}

// The media engine reads its files by this.
extern "C" [[gnu::weak]] ssize_t readv(int file, const iovec* buffers, int count)
{
    struct stat status {};
    if (fstat(file, &status) == 0 && S_ISREG(status.st_mode))
        std::this_thread::sleep_until(disk_wakes_at.load());
    return syscall(SYS_readv, file, buffers, count);
}
