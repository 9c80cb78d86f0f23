#pragma once

#include <sys/stat.h>

#include <cstdlib>
#include <list>
#include <memory>

#include "tests/support/Packages.h"

// A machine of the test's own for the update service: the program in a folder of its own, and a system bus on which
// mocks play systemd and logind. Nothing reaches the bus of the real one.
class Machine {
public:
    Machine()
    {
        umask(022);
        char name[] = "/tmp/vemo-service-XXXXXX";
        REQUIRE(mkdtemp(name));
        folder = name;
        chmod(name, 0755); // other users come to the socket
        program = folder / "100% Vemo" / "VemoService";
        std::filesystem::create_directories(program.parent_path());
        const std::filesystem::path here = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        std::filesystem::copy_file(here / "VemoService", program);
        setenv("LD_LIBRARY_PATH", here.c_str(), 1); // its libraries stay there

        const std::string bus = "unix:path=" + (folder / "bus").string();
        setenv("DBUS_SYSTEM_BUS_ADDRESS", bus.c_str(), 1);
        StartTool({"dbus-daemon", "--session", "--nofork", "--address=" + bus});
        REQUIRE(e2e::WaitUntil([this] { return exists(folder / "bus"); }, kPatience));
    }
    ~Machine()
    {
        tools_.clear();
        std::error_code ignored;
        remove_all(folder, ignored);
    }

    void StartMock(const std::string& name, const std::string& kind, const std::string& parameters = "{}")
    {
        StartTool({"/usr/bin/python3", "-B", "-m", "dbusmock", "--system", "-l", folder / "mock.log", "-t", kind, "-p",
                   parameters});
        REQUIRE(packages::RunTool({"gdbus", "wait", "--system", name}) == 0);
    }

    std::unique_ptr<e2e::Program> Start(const std::string& argument = {}, const std::string& variables = {}) const
    {
        const std::string command = "exec env -u NOTIFY_SOCKET " + variables + " \"$0\" " + argument + " > \"$1\"";
        return std::make_unique<e2e::Program>("/bin/sh",
                                              std::vector<std::string>{"-c", command, program, folder / "output"});
    }
    std::string Output() const { return packages::ReadFile(folder / "output"); }
    bool HasSaid(const std::string& text) const { return Output().find(text) != std::string::npos; }

    static constexpr int kPatience = 30000;
    std::filesystem::path folder;
    std::filesystem::path program;

private:
    void StartTool(const std::vector<std::string>& command) { tools_.emplace_back("/usr/bin/env", command); }

    std::list<e2e::Program> tools_;
};
