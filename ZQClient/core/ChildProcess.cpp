#include "ZQClient/core/ChildProcess.h"

#include <glib.h>
#include <glog/logging.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <csignal>

int StartChildProcess(const std::vector<std::string>& program_and_arguments)
{
    std::vector<char*> arguments;
    for (const std::string& argument : program_and_arguments)
        arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);

    // Runs in the child, before the program.
    const auto end_with_parent = [](gpointer parent) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        if (getppid() != GPOINTER_TO_INT(parent)) // it ended before the line above
            _exit(1);
    };
    GPid child = 0;
    GError* error = nullptr;
    if (!g_spawn_async(nullptr, arguments.data(), nullptr, G_SPAWN_DO_NOT_REAP_CHILD, end_with_parent,
                       GINT_TO_POINTER(getpid()), &child, &error)) {
        LOG(ERROR) << "StartChildProcess " << error->message;
        g_error_free(error);
        return 0;
    }
    g_child_watch_add(
        child, [](GPid ended, gint, gpointer) { g_spawn_close_pid(ended); }, nullptr);
    return child;
}
