/*
 * Puts its own stat, statvfs, mkdir, unlink and renameat2 in front of the C library's, so that
 * calls by path pass through SlowFolder::Wait before the kernel is asked. While a SlowFolder
 * lives, a path that begins with its text costs the set delay, and the calls made on the UI thread
 * are counted. The functions find the object through one static pointer, which the constructor
 * sets and the destructor clears; while it is null they go on at once.
 */
#pragma once

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <string>
#include <string_view>
#include <thread>

#include "platform/nbase/WorkerThreads.h"

// A folder on a disk that takes its time for each question about it. One test at a time has one.
class SlowFolder {
public:
    SlowFolder(const std::string& path, std::chrono::milliseconds each) : path_(path), each_(each) { current_ = this; }
    ~SlowFolder() { current_ = nullptr; }
    SlowFolder(const SlowFolder&) = delete;
    SlowFolder& operator=(const SlowFolder&) = delete;

    int CountQuestionsOfUi() const { return questions_of_ui_; } // each of them stops the windows

    static void Wait(const char* file)
    {
        SlowFolder* folder = current_;
        // The paths are compared as plain text: for /tmp/a both /tmp/a/x and /tmp/ab wait, and a
        // relative path does not.
        if (!folder || !file || !std::string_view(file).starts_with(folder->path_))
            return;
        // The comparison adds 1 or 0. It is counted before the sleep, so a test can see the
        // question while it still waits.
        folder->questions_of_ui_ += nbase::ThreadManager::QueryThreadId() == uthread::UI;
        std::this_thread::sleep_for(folder->each_);
    }

private:
    static inline std::atomic<SlowFolder*> current_ = nullptr;
    const std::string path_;
    const std::chrono::milliseconds each_;
    std::atomic<int> questions_of_ui_ = 0;
};

extern "C" {

// Weak, so that several sources of one program can include this header without a clash of
// definitions.
[[gnu::weak]] int stat(const char* file, struct stat* status) noexcept
{
    SlowFolder::Wait(file);
    // Calling stat by its name would enter this function again, so the kernel is asked directly;
    // syscall still gives -1 and sets errno on failure.
    return static_cast<int>(syscall(SYS_newfstatat, AT_FDCWD, file, status, 0));
}

[[gnu::weak]] int statvfs(const char* file, struct statvfs* disk) noexcept
{
    SlowFolder::Wait(file);
    // O_PATH is enough for fstatvfs and needs no right to read the file itself.
    const int handle = open(file, O_PATH | O_CLOEXEC);
    const int result = handle < 0 ? -1 : fstatvfs(handle, disk);
    if (handle >= 0)
        close(handle);
    return result;
}

[[gnu::weak]] int mkdir(const char* file, mode_t mode) noexcept
{
    SlowFolder::Wait(file);
    return static_cast<int>(syscall(SYS_mkdirat, AT_FDCWD, file, mode));
}

[[gnu::weak]] int unlink(const char* file) noexcept
{
    SlowFolder::Wait(file);
    return static_cast<int>(syscall(SYS_unlinkat, AT_FDCWD, file, 0));
}

[[gnu::weak]] int renameat2(int from, const char* file, int to, const char* name, unsigned flags) noexcept
{
    // Only the old path is looked at; a move into the slow folder from elsewhere does not wait.
    SlowFolder::Wait(file);
    return static_cast<int>(syscall(SYS_renameat2, from, file, to, name, flags));
}

} // extern "C"
