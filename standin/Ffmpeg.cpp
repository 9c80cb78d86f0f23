/*
 * Runs ffmpeg as a child process that reads its input from a pipe and writes the output file
 * itself. RunFfmpeg starts it, lets the caller's function fill the pipe, usually by WriteAll, and
 * then waits for the exit status.
 */
#include "standin/Ffmpeg.h"

#include <iterator>
#include <sstream>
#include <vector>

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

extern char** environ;

namespace standin {

bool RunFfmpeg(const std::string& options, const std::filesystem::path& output, const std::function<void(int)>& feed)
{
    // Options are split at white space without quoting, so no single option may contain a space;
    // the output path is added whole and may.
    std::istringstream words("ffmpeg -nostdin -v error -y " + options);
    std::vector<std::string> arguments{std::istream_iterator<std::string>(words), {}};
    arguments.push_back(output.string());
    std::vector<char*> pointers;
    for (std::string& argument : arguments)
        pointers.push_back(argument.data());
    pointers.push_back(nullptr);

    int ends[2];
    // O_CLOEXEC keeps the writing end out of the child, which would otherwise hold its own input
    // open.
    if (pipe2(ends, O_CLOEXEC) != 0)
        return false;
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, ends[0], STDIN_FILENO);
    // Or the port and the connections of a service that has ended would stay open as long as its ffmpeg.
    posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
    pid_t process = 0;
    const int failed = posix_spawnp(&process, "ffmpeg", &actions, nullptr, pointers.data(), environ);
    posix_spawn_file_actions_destroy(&actions);
    close(ends[0]);
    if (!failed)
        feed(ends[1]);
    // Closing this end tells ffmpeg that its input is over; it must happen before waitpid, or both
    // sides would wait for each other.
    close(ends[1]);
    int status = 1;
    return !failed && waitpid(process, &status, 0) == process && status == 0;
}

void WriteAll(int file, const void* bytes, std::size_t size)
{
    const char* next = static_cast<const char*>(bytes);
    while (size > 0) {
        const ssize_t written = write(file, next, size);
        if (written <= 0)
            return; // ffmpeg has gone; its exit status tells
        next += written;
        size -= static_cast<std::size_t>(written);
    }
}

} // namespace standin
