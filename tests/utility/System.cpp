#include "utility/System.h"

#include <doctest/doctest.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

#include "platform/nbase/Thread.h"
#include "tests/support/SmallDisk.h"
#include "utility/Client.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

using namespace utility::system;
using utility::fs::FileSystem;
using utility::string::ws2s;

namespace {

std::vector<std::string> Dumps()
{
    std::vector<std::string> names;
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator(ws2s(FileSystem::get_dump_dir()), ignored))
        names.push_back(entry.path().filename());
    return names;
}

std::string OutputOf(const std::string& command)
{
    std::string output;
    FILE* lines = popen(command.c_str(), "r");
    for (int character = 0; (character = fgetc(lines)) != EOF;)
        output += static_cast<char>(character);
    pclose(lines);
    return output;
}

// What a debugger shows of the newest dump.
std::string Backtrace(const std::string& program, const std::string& dump)
{
    return OutputOf("gdb -batch -nx -ex 'bt 20' -ex 'thread apply all bt 20' " + program + " '" +
                    ws2s(FileSystem::get_dump_dir()) + dump + "' 2>&1");
}

bool AppearsSoon(const std::string& file)
{
    for (int i = 0; i < 200 && !std::filesystem::exists(file); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    return std::filesystem::exists(file);
}

std::string LineThatComes(const std::string& file)
{
    REQUIRE(AppearsSoon(file));
    std::string line;
    std::getline(std::ifstream(file), line);
    return line;
}

void WriteProgram(const std::string& file, const std::string& script)
{
    std::ofstream(file) << "#!/bin/sh\n" << script;
    chmod(file.c_str(), 0700);
}

// The sanitizers would end the program before the system does.
[[gnu::noinline, gnu::no_sanitize("undefined"), gnu::no_sanitize_address]] void CrashInAWorker(volatile int* address)
{
    *address = 1;
}
[[gnu::noinline, gnu::no_sanitize("undefined"), gnu::no_sanitize_address]] int NeverReturns(volatile int* from)
{
    volatile int room[1000];
    room[0] = *from + 1;
    return *from < 0 ? 0 : NeverReturns(room) + room[0];
}
[[gnu::noinline]] void MainWaits(std::thread& worker)
{
    worker.join();
    poll(nullptr, 0, 0); // no tail call
}

// Runs one of the test cases below in a process of its own, from a folder that has a report program.
std::string CrashingProgram(const std::string& test_case)
{
    const std::string folder = std::string(std::getenv("HOME")) + "/programs";
    std::filesystem::create_directories(folder);
    std::filesystem::copy_file("/proc/self/exe", folder + "/program",
                               std::filesystem::copy_options::overwrite_existing);
    std::filesystem::remove(folder + "/started");
    WriteProgram(folder + "/Tindrel",
                 "echo \"$#:$VEMO_DUMP\" > '" + folder + "/new'; mv '" + folder + "/new' '" + folder + "/started'");
    const std::string command = "VEMO_TEST_DATA='" + std::string(std::getenv("XDG_DATA_HOME")) + "' " + folder +
                                "/program --no-skip --test-case='" + test_case + "' > /dev/null 2>&1";
    CHECK(std::system(command.c_str()) != 0);
    return folder;
}

void PrepareToCrash()
{
    setenv("XDG_DATA_HOME", std::getenv("VEMO_TEST_DATA"), 1);
    std::signal(SIGCHLD, SIG_IGN); // as some launchers leave it
    InstallCrashHandler();
    utility::client::WriteClientID("ABC");
}

} // namespace

TEST_CASE("a program that crashes" * doctest::skip())
{
    PrepareToCrash();
    std::thread worker([] { CrashInAWorker(nullptr); });
    MainWaits(worker);
}

TEST_CASE("a program whose stack overflows" * doctest::skip())
{
    PrepareToCrash();
    struct Overflowing : nbase::FrameworkThread {
        Overflowing() : FrameworkThread("worker") {}
        void Init() override
        {
            volatile int first = 0;
            NeverReturns(&first);
        }
    };
    Overflowing().Start();
}

TEST_CASE("A crash leaves a dump that gdb opens and starts the report program")
{
    const std::string folder = CrashingProgram("a program that crashes");
    const auto dumps = Dumps();
    REQUIRE(dumps.size() == 1);
    const utility::client::ClientVersion version = utility::client::GetClientVersion();
    const std::time_t now = std::time(nullptr);
    const std::tm* local = std::localtime(&now);
    const std::string begin = "ABC." + std::to_string(version.major) + "." + std::to_string(version.minor) + "." +
                              std::to_string(version.build) + "." + std::to_string(version.revision) + "." +
                              std::to_string(local->tm_year + 1900) + "." + std::to_string(local->tm_mon + 1) + ".";
    CHECK(dumps[0].starts_with(begin));
    CHECK(std::count(dumps[0].begin(), dumps[0].end(), '.') == 13);
    CHECK(dumps[0].ends_with(".DMP"));

    CHECK(LineThatComes(folder + "/started") == "0:" + ws2s(FileSystem::get_dump_dir()) + dumps[0]);

    const std::string trace = Backtrace(folder + "/program", dumps[0]);
    CAPTURE(trace);
    const std::size_t first = trace.find("#0 ");
    REQUIRE(first != std::string::npos);
    CHECK(trace.substr(first, trace.find('\n', first) - first).find("CrashInAWorker") != std::string::npos);
    CHECK(trace.find("MainWaits") != std::string::npos);
}

TEST_CASE("A dump also tells of a thread whose stack has overflowed")
{
    std::filesystem::remove_all(ws2s(FileSystem::get_dump_dir()));
    const std::string folder = CrashingProgram("a program whose stack overflows");
    const auto dumps = Dumps();
    REQUIRE(dumps.size() == 1);
    CHECK(Backtrace(folder + "/program", dumps[0]).find("NeverReturns") != std::string::npos);
}

TEST_CASE("A dump leaves room on its disk, or is none")
{
    std::filesystem::remove_all(ws2s(FileSystem::get_dump_dir()));
    SmallDisk disk(ws2s(FileSystem::get_dump_dir()));
    if (!disk.Resize("size=4m")) {
        MESSAGE("skipped: only root can make a small disk");
        return;
    }
    const std::string folder = CrashingProgram("a program that crashes");
    CHECK(Dumps().empty());
    CHECK(LineThatComes(folder + "/started") == "0:");
}

TEST_CASE("A dump of a program that goes on")
{
    std::filesystem::remove_all(ws2s(FileSystem::get_dump_dir()));
    std::atomic<bool> end = false;
    std::atomic<int> turns = 0;
    std::thread worker([&] {
        while (!end)
            ++turns;
    });
    for (int i = 0; i < 7; ++i)
        WriteTestDumpFile(L"PlaySideBarDel");
    const int before = turns;
    while (turns == before)
        std::this_thread::yield();
    end = true;
    worker.join();
    const auto dumps = Dumps();
    CHECK(dumps.size() <= 5);
    REQUIRE(!dumps.empty());
    CHECK(dumps[0].ends_with(".PlaySideBarDel.DMP"));
    CHECK(Backtrace("/proc/" + std::to_string(getpid()) + "/exe", dumps[0]).find("WriteTestDumpFile") !=
          std::string::npos);
}

TEST_CASE("Links from outside")
{
    const std::string folder = std::string(std::getenv("HOME")) + "/browser";
    std::filesystem::create_directories(folder);
    WriteProgram(folder + "/xdg-open",
                 "echo \"$#:$1\" > '" + folder + "/new'; mv '" + folder + "/new' '" + folder + "/opened'");
    const std::string path = std::getenv("PATH");
    setenv("PATH", (folder + ":" + path).c_str(), 1);
    CHECK(OpenLink("https://h/a?b=$(id)&c=;ls"));
    CHECK(LineThatComes(folder + "/opened") == "1:https://h/a?b=$(id)&c=;ls");
    for (const char* url : {"", "file:///etc/passwd", "/bin/sh", "javascript:x", "HTTPS://h/", "https://", "https:///x",
                            "https://h/a b", "https://h/\n", "https://h/\"x\"", "--help"}) {
        CAPTURE(url);
        CHECK_FALSE(OpenLink(url));
    }
    setenv("PATH", path.c_str(), 1);
}

TEST_CASE("Starting programs")
{
    const std::string file = std::string(std::getenv("HOME")) + "/argument";
    CHECK(StartProgram({"touch", file}) == 0);
    CHECK(AppearsSoon(file));
    CHECK(StartProgram({"/no/such/program"}) == ENOENT);

    struct Case {
        const char* command;
        int result;
        const char* output;
    };
    for (const auto& [command, result, output] : {Case{R"(printf "x\n\ny\n")", 1, "x\n"},
                                                  {R"(printf "a b\r\n\r\nc")", 1, "a%20b%0D\n%0D\nc\n"},
                                                  {"false", 0, ""},
                                                  {"/no/such/program", 0, ""},
                                                  {"", 0, ""}}) {
        std::ostringstream lines;
        CHECK(RunChildProcess(command, lines) == result);
        CHECK(lines.str() == output);
    }
}

TEST_CASE("The system and its processes")
{
    std::uint32_t major = 0, minor = 0, build = 0;
    CHECK(GetNtVersionNumbers(major, minor, build) == 1);
    CHECK(GetSystemNumbers() == std::to_string(major) + "." + std::to_string(minor) + "." + std::to_string(build));
    const int handle = GetProcessHandleByName(L"TESTS-utility");
    CHECK(handle >= 0);
    close(handle);
    CHECK(GetProcessHandleByName(L"no such program") == -1);
}
