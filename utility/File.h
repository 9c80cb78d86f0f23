#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <string>
#include <utility>

namespace utility {

// An open file that closes itself.
class File {
public:
    File() = default;
    explicit File(int descriptor) : descriptor_(descriptor) {}
    File(File&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
    File& operator=(File&& other) noexcept
    {
        std::swap(descriptor_, other.descriptor_);
        return *this;
    }
    ~File();

    explicit operator bool() const { return descriptor_ >= 0; }
    int Get() const { return descriptor_; }

private:
    int descriptor_ = -1;
};

// Opens a file for a reader, or alone for a writer: while one writes, nobody else can open the file here, in this
// process or another. Without a result errno says why; EWOULDBLOCK when someone else has it. A reader of a file that
// other users can open does not ask who has it: any of them could keep it for ever. A writer follows no link.
File OpenToRead(const std::wstring& path);
File OpenToWrite(const std::wstring& path, int flags = O_CREAT);

// Reads up to size bytes; fewer only at the end of the file, -1 on failure.
ssize_t ReadFully(const File& file, void* buffer, std::size_t size);
// Returns how many bytes were stored; fewer than size with errno on failure.
std::size_t WriteFully(const File& file, const void* data, std::size_t size);

} // namespace utility
