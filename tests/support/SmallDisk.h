/*
 * Puts a tmpfs over a folder, whose size a test can change; before the first Resize the folder is
 * an ordinary one.
 */
#pragma once

#include <sys/mount.h>

#include <filesystem>
#include <utility>

// Lies at a folder while it lives. Only root can make one.
class SmallDisk {
public:
    explicit SmallDisk(std::filesystem::path folder) : folder_(std::move(folder))
    {
        std::filesystem::create_directories(folder_);
    }
    // Detaching works even while files on the disk are still open.
    ~SmallDisk() { umount2(folder_.c_str(), MNT_DETACH); }
    SmallDisk(const SmallDisk&) = delete;
    SmallDisk& operator=(const SmallDisk&) = delete;

    // The size is a tmpfs option, such as "size=1m".
    bool Resize(const char* size)
    {
        const bool is_there = std::exchange(is_there_, true);
        return mount("none", folder_.c_str(), "tmpfs", is_there ? MS_REMOUNT : 0, size) == 0;
    }

private:
    std::filesystem::path folder_;
    bool is_there_ = false;
};
