#include "tests/desktop/Desktop.h"

#include <doctest/doctest.h>

#include <X11/Xlib.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <thread>

namespace {

bool Answers(const std::string& display_name)
{
    Display* display = XOpenDisplay(display_name.c_str());
    if (display)
        XCloseDisplay(display);
    return display;
}

// Processes below that one, as the kernel tells.
std::vector<pid_t> ChildrenOf(pid_t parent)
{
    std::ifstream file("/proc/" + std::to_string(parent) + "/task/" + std::to_string(parent) + "/children");
    std::vector<pid_t> children;
    for (pid_t child; file >> child;)
        children.push_back(child);
    return children;
}

} // namespace

TEST_CASE("several desktops stand side by side")
{
    std::string first_name;
    std::string second_name;
    {
        desktop::Desktop first(desktop::Kind::Bare, {640, 480});
        desktop::Desktop second;
        first_name = first.DisplayName();
        second_name = second.DisplayName();
        CHECK(first_name != second_name);
        CHECK(first.Look().width == 640);
        CHECK(second.Look().width == 1280);
        CHECK(Answers(first_name));
        CHECK(Answers(second_name));
    }
    CHECK_FALSE(Answers(first_name));
    CHECK_FALSE(Answers(second_name));
}

TEST_CASE("nothing stays behind when a test crashes")
{
    int ends[2];
    REQUIRE(pipe(ends) == 0);
    const pid_t test = fork();
    REQUIRE(test != -1);
    if (test == 0) {
        const desktop::Desktop screen;
        char name[16] = "";
        std::strncpy(name, screen.DisplayName().c_str(), sizeof name - 1);
        if (write(ends[1], name, sizeof name) == sizeof name)
            pause();
        _exit(1);
    }
    char name[16];
    REQUIRE(read(ends[0], name, sizeof name) == sizeof name);
    const std::vector<pid_t> programs = ChildrenOf(test);
    CHECK(programs.size() == 4); // the bus, the X server, the window manager and the compositor
    kill(test, SIGKILL);
    waitpid(test, nullptr, 0);

    const auto lives = [](pid_t program) { return kill(program, 0) == 0; };
    for (int i = 0; i < 500 && std::any_of(programs.begin(), programs.end(), lives); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    CHECK(std::none_of(programs.begin(), programs.end(), lives));
    CHECK_FALSE(std::filesystem::exists(std::string("/tmp/.X11-unix/X") + (name + 1)));
    close(ends[0]);
    close(ends[1]);
}
