#include "utility/File.h"

#include <sys/file.h>
#include <sys/stat.h>

#include <cerrno>

#include "utility/String.h"

namespace utility {

namespace {

File Open(const std::wstring& path, int flags)
{
    return File(open(string::ws2s(path).c_str(), flags | O_CLOEXEC, 0600));
}

File Locked(File file, int lock)
{
    // Some file systems know no locks; that is no reason to refuse the file.
    if (file && flock(file.Get(), lock | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        file = File();
        errno = EWOULDBLOCK;
    }
    return file;
}

bool IsForUsAlone(const File& file)
{
    struct stat status = {};
    return file && fstat(file.Get(), &status) == 0 && status.st_uid == geteuid() &&
           (status.st_mode & (S_IRWXG | S_IRWXO)) == 0;
}

} // namespace

File::~File()
{
    if (descriptor_ < 0)
        return;
    // A program that is just being started still holds copies of all files here, and with them their locks.
    const int error = errno;
    flock(descriptor_, LOCK_UN);
    errno = error;
    close(descriptor_);
}

File OpenToRead(const std::wstring& path)
{
    File file = Open(path, O_RDONLY);
    return IsForUsAlone(file) ? Locked(std::move(file), LOCK_SH) : std::move(file);
}

File OpenToWrite(const std::wstring& path, int flags)
{
    return Locked(Open(path, O_WRONLY | O_NOFOLLOW | flags), LOCK_EX);
}

ssize_t ReadFully(const File& file, void* buffer, std::size_t size)
{
    std::size_t done = 0;
    while (done < size) {
        ssize_t read_now = read(file.Get(), static_cast<char*>(buffer) + done, size - done);
        if (read_now < 0 && errno == EINTR)
            continue;
        if (read_now < 0)
            return -1;
        if (read_now == 0)
            break;
        done += static_cast<std::size_t>(read_now);
    }
    return static_cast<ssize_t>(done);
}

std::size_t WriteFully(const File& file, const void* data, std::size_t size)
{
    std::size_t done = 0;
    while (done < size) {
        ssize_t written = write(file.Get(), static_cast<const char*>(data) + done, size - done);
        if (written < 0 && errno == EINTR)
            continue;
        if (written < 0)
            break;
        done += static_cast<std::size_t>(written);
    }
    return done;
}

} // namespace utility
