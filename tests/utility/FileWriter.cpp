#include "utility/FileWriter.h"

#include <doctest/doctest.h>
#include <sys/stat.h>

#include <filesystem>

#include "tests/support/DiskSleep.h"
#include "utility/String.h"

using namespace std::chrono_literals;
using utility::fs::FileWriter;

namespace {

std::string NewFolder()
{
    std::string folder = "/tmp/vemo-writer-XXXXXX";
    REQUIRE(mkdtemp(folder.data()));
    return folder + "/";
}

std::string Content(const std::wstring& path)
{
    std::string text;
    return FileWriter::GetInstance().Read(path, text) ? text : "none";
}

ino_t Number(const std::wstring& path)
{
    struct stat status = {};
    return stat(utility::string::ws2s(path).c_str(), &status) == 0 ? status.st_ino : 0;
}

} // namespace

TEST_CASE("Who writes a file does not wait for a slow disk, and the newest text gets there")
{
    const std::string folder = NewFolder();
    const std::wstring file = utility::string::s2ws(folder) + L"new/a";
    FileWriter& writer = FileWriter::GetInstance();
    std::string told;
    const auto done = [&](bool is_done) { told += is_done ? "yes " : "no "; };

    disk_wakes_at = std::chrono::steady_clock::now() + 2s;
    for (const char* text : {"1", "2", "3"}) {
        writer.Write(file, text, done);
        CHECK(Content(file) == text);
    }
    CHECK(std::chrono::steady_clock::now() < disk_wakes_at.load() - 1s);
    CHECK_FALSE(writer.Finish(100ms));
    CHECK(Number(file) == 0);
    REQUIRE(writer.Finish());
    CHECK(told == "yes yes yes ");
    CHECK(Content(file) == "3");

    const ino_t written = Number(file);
    writer.Write(file, "3", done);
    REQUIRE(writer.Finish());
    CHECK(Number(file) == written); // not once more

    disk_wakes_at = std::chrono::steady_clock::now() + 200ms;
    writer.Write(file, "4");
    std::this_thread::sleep_for(50ms); // it is on its way
    writer.Remove(file, done);
    CHECK(Content(file) == "none");
    REQUIRE(writer.Finish());
    CHECK(Number(file) == 0);

    told.clear();
    writer.Write(file, "5");
    writer.Write(file + L"/b", "a file is no folder", done);
    REQUIRE(writer.Finish());
    CHECK(told == "no ");
    CHECK(Content(file + L"/b") == "none");
    std::filesystem::remove_all(folder);
}
