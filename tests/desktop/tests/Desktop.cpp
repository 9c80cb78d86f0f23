/*
 * Checks that desktops can run next to each other and that their programs end with them, whether
 * the desktop is destroyed or its process killed. Both tests count programs through ChildrenOf,
 * which reads the kernel's list.
 */
#include "tests/desktop/Desktop.h"

#include <doctest/doctest.h>

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <thread>

namespace {

// Processes below that one, as the kernel tells.
std::vector<pid_t> ChildrenOf(pid_t parent)
{
    // Holds only what the main thread has started; a process that is gone gives an empty list.
    std::ifstream file("/proc/" + std::to_string(parent) + "/task/" + std::to_string(parent) + "/children");
    std::vector<pid_t> children;
    for (pid_t child; file >> child;)
        children.push_back(child);
    return children;
}

} // namespace

TEST_CASE("several desktops stand side by side")
{
    {
        desktop::Desktop first(desktop::Kind::Bare, {640, 480});
        desktop::Desktop second;
        CHECK(first.DisplayName() != second.DisplayName());
        CHECK(first.Look().width == 640);
        CHECK(second.Look().width == 1280);
        // Four of the default desktop, as counted in the next test, and two of the bare one.
        CHECK(ChildrenOf(getpid()).size() == 6);
    }
    CHECK(ChildrenOf(getpid()).empty());
}

TEST_CASE("nothing stays behind when a test crashes")
{
    int ends[2];
    REQUIRE(pipe(ends) == 0);
    const pid_t test = fork();
    REQUIRE(test != -1);
    if (test == 0) {
        const desktop::Desktop screen;
        // Written once the desktop stands, so the parent does not count its programs too early.
        if (write(ends[1], "!", 1) == 1)
            pause();
        _exit(1);
    }
    char ready;
    REQUIRE(read(ends[0], &ready, 1) == 1);
    const std::vector<pid_t> programs = ChildrenOf(test);
    CHECK(programs.size() == 4); // the bus, the X server, the window manager and the compositor
    kill(test, SIGKILL);
    waitpid(test, nullptr, 0);

    // Signal 0 only asks whether the process exists.
    const auto lives = [](pid_t program) { return kill(program, 0) == 0; };
    for (int i = 0; i < 500 && std::any_of(programs.begin(), programs.end(), lives); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    CHECK(std::none_of(programs.begin(), programs.end(), lives));
    close(ends[0]);
    close(ends[1]);
}
