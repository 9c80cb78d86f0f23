/*
 * Runs the Tindrel program from the folder of the test and checks what it prints about dumps and
 * logs, then what it left in the log. The wish is passed by argument, the dump by an environment
 * variable that the child inherits.
 */
#include <doctest/doctest.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "utility/FileSystem.h"
#include "utility/String.h"
#include "utility/System.h"

using utility::fs::FileSystem;
using utility::string::ws2s;

static std::string RunReport(const std::string& arguments)
{
    // DISPLAY is emptied for this one command, so the program has no X display to open a window
    // on.
    const std::string program = "DISPLAY= " + ws2s(FileSystem::GetCurrentProcessDirectory()) + "Tindrel ";
    std::FILE* output = popen((program + arguments).c_str(), "r");
    REQUIRE(output);
    std::string text(4096, '\0');
    // Reads up to the end of the output or 4096 bytes, whichever comes first.
    text.resize(std::fread(text.data(), 1, text.size(), output));
    CHECK(pclose(output) == 0);
    return text;
}

TEST_CASE("After a crash its own dump is named, if it left one, and the logs for a viewer who reports something")
{
    const std::string dumps = ws2s(FileSystem::get_dump_dir());
    std::filesystem::create_directories(dumps);
    std::filesystem::create_directories(ws2s(FileSystem::get_log_dir()));
    // A dump of some other crash lies ready, to show that the report does not name whatever it
    // finds in the folder.
    REQUIRE(FileSystem::save_local_string_file(FileSystem::get_dump_dir() + L"another crash.DMP", "x"));

    setenv(utility::system::kDumpVariable, (dumps + "new.DMP").c_str(), 1);
    CHECK(RunReport("").find(dumps + "new.DMP") != std::string::npos);
    const std::string feedback = RunReport("--mode=FEEDBACK");
    CHECK(feedback.find(ws2s(FileSystem::get_log_dir())) != std::string::npos);
    CHECK(feedback.find(".DMP") == std::string::npos);

    setenv(utility::system::kDumpVariable, "", 1);
    CHECK(RunReport("").find("left no dump") != std::string::npos);

    // Both starts are in one log.
    std::string log;
    for (const auto& entry : std::filesystem::directory_iterator(ws2s(FileSystem::get_log_dir()))) {
        if (entry.path().filename().string().starts_with("Tindrel-INFO.log"))
            FileSystem::load_local_string_file(utility::string::s2ws(entry.path().string()), log);
    }
    CHECK(log.find("new.DMP") != std::string::npos);
    // First and last occurrence differ only if the sentence is there at least twice; if it were
    // missing, both would be npos and the check would fail.
    CHECK(log.rfind("The logs are in") != log.find("The logs are in"));
}
