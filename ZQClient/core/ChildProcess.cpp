#include "ZQClient/core/ChildProcess.h"

#include <glib.h>
#include <glog/logging.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>

namespace {

namespace fs = std::filesystem;

// Also when an update has replaced the file since. Empty for a process that we may not look into.
fs::path ProgramOf(const std::string& process)
{
    std::error_code error;
    const std::string file = fs::read_symlink("/proc/" + process + "/exe", error);
    return file.substr(0, file.rfind(" (deleted)"));
}

// The first word of that line of the process's status.
std::string StatusOf(const std::string& process, const std::string& name)
{
    std::ifstream status("/proc/" + process + "/status");
    std::string word;
    while (status >> word && word != name + ":")
        std::getline(status, word);
    return status >> word ? word : std::string();
}

} // namespace

int StartChildProcess(const std::vector<std::string>& program_and_arguments, std::function<void()> on_end)
{
    std::vector<char*> arguments;
    for (const std::string& argument : program_and_arguments)
        arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);

    const pid_t parent = getpid();
    volatile int error = 0;
    // The child works in our memory until it runs the program. Had it a copy, each page that we write next would cost a
    // fault, and the next click 30 ms.
    const pid_t child = vfork();
    if (child == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        if (getppid() == parent) { // else it ended before the line above
            close_range(3, ~0U, CLOSE_RANGE_CLOEXEC);
            execv(arguments[0], arguments.data());
            error = errno;
        }
        _exit(1);
    }
    if (child < 0)
        error = errno;
    else if (error != 0)
        waitpid(child, nullptr, 0);
    if (error != 0) {
        LOG(ERROR) << "StartChildProcess " << arguments[0] << ": " << std::strerror(error);
        return 0;
    }
    const auto tell_end = [](GPid, gint, gpointer callback) {
        if (const auto& on_end = *static_cast<std::function<void()>*>(callback))
            on_end();
    };
    g_child_watch_add_full(G_PRIORITY_DEFAULT, child, tell_end, new std::function(std::move(on_end)),
                           [](gpointer callback) { delete static_cast<std::function<void()>*>(callback); });
    return child;
}

void EndOrphans(const std::string& program_file)
{
    std::error_code error;
    const fs::path program = fs::canonical(program_file, error);
    if (error)
        return;
    for (fs::directory_iterator entry("/proc", error); entry != fs::directory_iterator(); entry.increment(error)) {
        const std::string process = entry->path().filename();
        const pid_t number = std::atoi(process.c_str());
        if (number > 0 && ProgramOf(process) == program && StatusOf(process, "Uid") == std::to_string(getuid()) &&
            ProgramOf(StatusOf(process, "PPid")).parent_path() != program.parent_path())
            kill(number, SIGKILL);
    }
}
