/*
 * Starts other programs and answers questions about the system: kernel version, running processes,
 * error numbers. Both StartProgram forms and OpenLink go through Start, which detaches the program
 * and reports only whether it started, while RunChildProcess waits for its child and passes its
 * output on. Either way a pipe links parent and child, and the parent must close its writing end
 * before it reads. Results differ: StartProgram gives 0 or an errno value, whereas RunChildProcess
 * and GetNtVersionNumbers give 1 for success.
 */
#include "utility/System.h"

#include <dirent.h>
#include <fcntl.h>
#include <strings.h>
#include <sys/syscall.h>
#include <sys/utsname.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <memory>
#include <ostream>

#include "utility/Encrypt.h"
#include "utility/File.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

namespace utility::system {

namespace {

// The pointers borrow the strings' memory, so the vector must outlive them unchanged. The null at
// the end is how exec finds the end of the list.
std::vector<char*> Pointers(const std::vector<std::string>& arguments)
{
    std::vector<char*> pointers;
    for (const std::string& argument : arguments)
        pointers.push_back(const_cast<char*>(argument.c_str()));
    pointers.push_back(nullptr);
    return pointers;
}

// Splits a command at blanks outside double quotes.
std::vector<std::string> SplitCommand(const std::string& command)
{
    // Quotes are dropped and may stand inside a word, and a pair with nothing in it is an empty
    // argument: a "b c"d "" gives a, b cd and an empty one. A quote left open runs to the end.
    std::vector<std::string> arguments;
    bool quoted = false;
    bool inside = false;
    for (char character : command) {
        if (character == ' ' && !quoted) {
            inside = false;
            continue;
        }
        if (!inside)
            arguments.emplace_back();
        inside = true;
        if (character == '"')
            quoted = !quoted;
        else
            arguments.back() += character;
    }
    return arguments;
}

// The list must begin with the program. The result is 0 once it runs, otherwise the errno value of
// the step that failed.
int Start(const std::vector<std::string>& program_and_arguments, char* const* environment)
{
    // Built before the fork: in a child of a process with several threads, allocating memory could
    // block forever.
    std::vector<char*> arguments = Pointers(program_and_arguments);
    int channel[2]; // closes by itself when the program has started, or says why it did not
    if (pipe2(channel, O_CLOEXEC) != 0)
        return errno;
    File reader(channel[0]);
    File writer(channel[1]);
    const pid_t child = fork();
    if (child < 0)
        return errno;
    if (child == 0) {
        // The second child belongs to nobody here, so nobody must wait for it.
        if (setsid() > 0 && fork() == 0) {
            // The signal mask survives fork and exec, so signals blocked in the calling thread
            // would stay blocked in the new program.
            sigset_t none;
            sigemptyset(&none);
            sigprocmask(SIG_SETMASK, &none, nullptr);
            // Marks the descriptors instead of closing them, because the channel is still needed
            // if exec fails.
            close_range(3, ~0U, CLOSE_RANGE_CLOEXEC);
            // The search hands a file that is no program to the shell, and would call that a start.
            if (std::strchr(arguments[0], '/'))
                execve(arguments[0], arguments.data(), environment);
            else
                execvpe(arguments[0], arguments.data(), environment);
            // Reached only when exec has failed. The number is saved before write can change
            // errno.
            const int error = errno;
            [[maybe_unused]] auto written = write(channel[1], &error, sizeof error);
        }
        // Unlike exit, this runs no exit handlers and flushes no buffers copied from the parent.
        _exit(0);
    }
    // While this process holds a writing end, the read below would never come to an end.
    writer = File();
    waitpid(child, nullptr, 0);
    int error = 0;
    // A whole number is the errno value of the failed exec. An end without one means that exec
    // closed the channel, so the program runs.
    return ReadFully(reader, &error, sizeof error) == sizeof error ? error : 0;
}

} // namespace

int GetNtVersionNumbers(std::uint32_t& major, std::uint32_t& minor, std::uint32_t& build)
{
    utsname name = {};
    unsigned numbers[3] = {};
    // Two numbers are enough: "1.2.3-x" gives 1, 2 and 3, and "1.2-x" gives 1, 2 and 0. The
    // outputs are set only on success.
    if (uname(&name) != 0 || std::sscanf(name.release, "%u.%u.%u", &numbers[0], &numbers[1], &numbers[2]) < 2)
        return 0;
    major = numbers[0];
    minor = numbers[1];
    // Keeps the low 16 bits: 65537 becomes 1.
    build = numbers[2] & 0xFFFF;
    return 1;
}

std::string GetSystemNumbers()
{
    std::uint32_t major = 0;
    std::uint32_t minor = 0;
    std::uint32_t build = 0;
    if (!GetNtVersionNumbers(major, minor, build))
        return "";
    return std::to_string(major) + "." + std::to_string(minor) + "." + std::to_string(build);
}

int IsWow64()
{
    return 0;
}

int StartProgram(const std::vector<std::string>& program_and_arguments)
{
    return Start(program_and_arguments, environ);
}

int StartProgram(const std::vector<std::string>& program_and_arguments, const std::vector<std::string>& environment)
{
    // The temporary pointers last until Start has returned. A program without a slash is searched
    // for in this process's PATH, not in that of the given environment.
    return Start(program_and_arguments, Pointers(environment).data());
}

bool OpenLink(const std::string& url)
{
    const bool is_web = url.starts_with("https://") || url.starts_with("http://");
    const std::size_t host = url.find("//") + 2;
    // Refuses an empty host, quotes, brackets, blanks and control characters. Bytes are compared
    // unsigned, so those of UTF-8 letters pass. The scheme must be in lower case.
    const bool well_formed = is_web && url.size() > host && url[host] != '/' &&
                             url.find_first_of(std::string("\"'<>\\^`{|} \x7F")) == std::string::npos &&
                             std::all_of(url.begin(), url.end(), [](unsigned char byte) { return byte > 0x20; });
    return well_formed && StartProgram({"xdg-open", url}) == 0;
}

// Passes on the child's output up to its first empty line, one encoded line at a time. Gives 1
// only when the child ends by itself with code 0.
int RunChildProcess(const std::string& command, std::ostream& output)
{
    const std::vector<std::string> words = SplitCommand(command);
    std::vector<char*> arguments = Pointers(words);
    int channel[2];
    if (words.empty() || pipe2(channel, O_CLOEXEC) != 0)
        return 0;
    // The stream now owns the reading end and closes it, so only the writing end gets a File.
    std::unique_ptr<FILE, decltype([](FILE* file) { fclose(file); })> lines(fdopen(channel[0], "r"));
    File writer(channel[1]);
    const pid_t child = fork();
    if (child < 0)
        return 0;
    if (child == 0) {
        int nothing = open("/dev/null", O_RDWR | O_CLOEXEC);
        dup2(nothing, STDIN_FILENO);
        dup2(nothing, STDERR_FILENO);
        // The copies that dup2 makes stay open across exec, while the originals close.
        dup2(channel[1], STDOUT_FILENO);
        execvp(arguments[0], arguments.data());
        // A program that can't be run thus ends with a code other than 0, and the result is 0.
        _exit(127);
    }
    writer = File();

    // Read to the end, so that a child that goes on writing can end.
    bool wanted = true;
    std::string line;
    // The second condition gives a last line without a line break one more round: for "a\nb", the
    // b is written at the end of input, and the next test finds the line empty and stops.
    for (int character = 0; (character = fgetc(lines.get())) != EOF || !line.empty();) {
        if (character != '\n' && character != EOF) {
            line += static_cast<char>(character);
            continue;
        }
        // The first empty line turns this off for good: of "a\n\nb\n" only a is written.
        wanted = wanted && !line.empty();
        if (wanted)
            output << encrypt::url::UrlEncode(line) << std::endl;
        line.clear();
    }
    int status = -1;
    // A signal may interrupt the wait. After any other failure the status stays -1, which gives 0.
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) {
    }
    return status == 0;
}

// Compares the file name of each process's program without regard to letter case and opens the
// first match. The result is a process descriptor that the caller must close, or -1.
int GetProcessHandleByName(const wchar_t* name)
{
    const std::string wanted = string::ws2s(name ? name : L"");
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator("/proc", error)) {
        // Entries that are no processes, such as "meminfo", become 0 and are passed over.
        const int process = std::atoi(entry.path().filename().c_str());
        std::error_code denied;
        // The link can't be read for processes that this user may not inspect; those are skipped.
        const auto program = std::filesystem::read_symlink(entry.path() / "exe", denied).filename();
        if (process > 0 && !denied && strcasecmp(program.c_str(), wanted.c_str()) == 0)
            return static_cast<int>(syscall(SYS_pidfd_open, process, 0));
    }
    return -1;
}

// Several errno values may share a code, as EACCES and EPERM do with 5. What the table lacks
// becomes 31.
std::uint32_t ErrorCode(int error_number)
{
    constexpr std::uint32_t kGeneralFailure = 31;
    constexpr struct {
        int from;
        std::uint32_t to;
    } kCodes[] = {
        {0, 0},        {ENOENT, 2},   {ENOTDIR, 3},        {EMFILE, 4},   {EACCES, 5},
        {EPERM, 5},    {EROFS, 19},   {EWOULDBLOCK, 32},   {ETXTBSY, 32}, {ENOSPC, 112},
        {EDQUOT, 112}, {EEXIST, 183}, {ENAMETOOLONG, 206}, {EFBIG, 223},
    };
    for (const auto& [from, to] : kCodes)
        if (from == error_number)
            return to;
    return kGeneralFailure;
}

} // namespace utility::system
