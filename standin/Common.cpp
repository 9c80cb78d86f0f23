/*
 * Helpers for the rest of the service: the time in milliseconds, a repeatable text hash, and
 * whole-file reading and writing. WriteWhole fills a temporary neighbour and renames it, so
 * ReadWhole never meets half a text from it.
 */
#include "standin/Common.h"

#include <chrono>
#include <fstream>
#include <sstream>
#include <stdexcept>

#include <fcntl.h>
#include <unistd.h>

namespace standin {

std::int64_t Now()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

unsigned Number(std::string_view text)
{
    // FNV-1a over the bytes, in 32-bit arithmetic that wraps.
    unsigned number = 2166136261u;
    for (unsigned char letter : text)
        number = (number ^ letter) * 16777619u;
    // Folds the high bits into the low ones, on which callers' remainders such as % 90 depend.
    return number ^ (number >> 15);
}

void WriteWhole(const std::filesystem::path& file, const std::string& text)
{
    // Two threads or services may write the same file at once.
    const std::filesystem::path written =
        file.string() + ".new-" + std::to_string(getpid()) + "-" + std::to_string(gettid());
    const int descriptor = open(written.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    std::size_t done = 0;
    while (descriptor >= 0 && done < text.size()) {
        const ssize_t more = write(descriptor, text.data() + done, text.size() - done);
        if (more <= 0)
            break;
        done += static_cast<std::size_t>(more);
    }
    // close stands before the length test, so the descriptor is closed after a short write too. On
    // failure the old file stays, as the rename is not reached.
    if (descriptor < 0 || close(descriptor) != 0 || done != text.size())
        throw std::runtime_error("cannot write " + file.string());
    std::filesystem::rename(written, file);
}

std::string ReadWhole(const std::filesystem::path& file)
{
    std::ifstream stream(file, std::ios::binary);
    if (!stream)
        throw std::runtime_error("cannot read " + file.string());
    std::ostringstream text;
    text << stream.rdbuf();
    return text.str();
}

} // namespace standin
