#include "utility/FileSystem.h"

#include <glog/logging.h>
#undef CHECK // the tests' own is meant
#include <doctest/doctest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <set>

#include "utility/Encrypt.h"
#include "utility/File.h"
#include "utility/LogFiles.h"
#include "utility/String.h"

using utility::fs::FileSystem;
using utility::string::s2ws;
using utility::string::ws2s;

namespace {

// A new empty folder, ending in "/".
std::wstring NewFolder()
{
    static int count = 0;
    std::string folder = std::string(std::getenv("HOME")) + "/folder" + std::to_string(count++) + "/";
    std::filesystem::create_directories(folder);
    return s2ws(folder);
}

std::string Content(const std::wstring& path)
{
    std::string content;
    REQUIRE(FileSystem::load_local_string_file(path, content) == 1);
    return content;
}

} // namespace

TEST_CASE("The user's folders")
{
    const std::wstring data = s2ws(std::getenv("XDG_DATA_HOME"));
    CHECK(FileSystem::get_appdata_dir() == data + L"/vemo/");
    CHECK(FileSystem::get_dump_dir() == data + L"/vemo/DMP/");
    setenv("XDG_DATA_HOME", "relative", 1);
    CHECK(FileSystem::get_log_dir() == s2ws(std::getenv("HOME")) + L"/.local/share/vemo/log/");
    setenv("XDG_DATA_HOME", ws2s(data).c_str(), 1);
    CHECK(FileSystem::path_file_exists(FileSystem::GetCurrentProcessDirectory() + L"tests-utility"));
    CHECK(FileSystem::get_appinstall_dir() + L"/" == FileSystem::GetCurrentProcessDirectory());
}

TEST_CASE("A program keeps the logs of its newest ten days, and touches no other file")
{
    const std::wstring folder = FileSystem::get_log_dir();
    std::filesystem::create_directories(ws2s(folder));
    const auto logs = [&](const std::string& name) {
        std::set<std::string> found;
        for (const auto& entry : std::filesystem::directory_iterator(ws2s(folder)))
            if (const std::string file = entry.path().filename(); file.starts_with(name))
                found.insert(file);
        return found;
    };
    for (int day = 10; day < 30; ++day) {
        for (const char* name : {"VemoTest-INFO.log", "VemoTest-ERROR.log", "VemoTest2-INFO.log"}) {
            const std::wstring file = folder + s2ws(name + ("202001" + std::to_string(day)));
            FileSystem::save_local_string_file(file, "x");
            std::filesystem::last_write_time(ws2s(file), std::filesystem::file_time_type::clock::now() -
                                                             std::chrono::hours(24) * (100 - day));
        }
    }
    for (const wchar_t* name : {L"VemoTest-INFO.log", L"VemoTest-INFO.log20200101.gz", L"VemoTest-INFO.log2020010x"})
        FileSystem::save_local_string_file(folder + name, "x");

    utility::log::StartLogFiles("VemoTest");
    LOG(INFO) << "today";
    utility::log::LeaveLogFiles();
    const auto kept = logs("VemoTest-INFO.log2020012");
    CHECK(kept.size() == 9);
    CHECK_FALSE(kept.contains("VemoTest-INFO.log20200120"));
    CHECK(logs("VemoTest-INFO").size() == 9 + 1 + 3);
    CHECK(logs("VemoTest-ERROR").size() == 9);
    CHECK(logs("VemoTest2").size() == 20);
}

TEST_CASE("Files are saved whole")
{
    const std::wstring folder = NewFolder();
    const std::wstring path = folder + L"\u4E2D.json";
    CHECK(FileSystem::save_local_string_file(path, "old") == 1);
    CHECK(Content(path) == "old");
    CHECK(FileSystem::save_local_string_file(folder + L"missing/a", "x") == 0);
    std::string nothing;
    CHECK(FileSystem::load_local_string_file(folder + L"missing", nothing) == 0);

    SUBCASE("with no room on the disk the old content stays")
    {
        rlimit limit = {};
        getrlimit(RLIMIT_FSIZE, &limit);
        const rlimit small = {1000, limit.rlim_max};
        signal(SIGXFSZ, SIG_IGN);
        setrlimit(RLIMIT_FSIZE, &small);
        CHECK(FileSystem::save_local_string_file(path, std::string(5000, 'n')) == 0);
        setrlimit(RLIMIT_FSIZE, &limit);
        CHECK(Content(path) == "old");
        CHECK(std::distance(std::filesystem::directory_iterator(ws2s(folder)), {}) == 1);
    }
    SUBCASE("killed at any moment, a program leaves the old or the new content")
    {
        const std::string contents[] = {std::string(300'000, 'a'), std::string(200'000, 'b')};
        FileSystem::save_local_string_file(path, contents[0]);
        for (int round = 0; round < 20; ++round) {
            pid_t child = fork();
            if (child == 0)
                for (int i = 0;; ++i)
                    FileSystem::save_local_string_file(path, contents[i % 2]);
            usleep(static_cast<useconds_t>(2000 + round * 317));
            kill(child, SIGKILL);
            waitpid(child, nullptr, 0);
            const std::string left = Content(path);
            CHECK((left == contents[0] || left == contents[1]));
        }
        FileSystem::clear_directory(folder, L".vemo.tmp"); // as each start does
        CHECK(std::distance(std::filesystem::directory_iterator(ws2s(folder)), {}) == 1);
    }
    SUBCASE("nobody else opens a file that is being written")
    {
        utility::File writer = utility::OpenToWrite(path);
        CHECK(FileSystem::load_local_string_file(path, nothing) == 0);
        CHECK(FileSystem::save_local_string_file(path, "new") == 0);
        CHECK_FALSE(utility::OpenToWrite(path));
        CHECK(utility::encrypt::md5::GetMD5(path) == "");
        // Whom others can keep waiting does not wait.
        std::filesystem::permissions(ws2s(path), std::filesystem::perms(0644));
        CHECK(FileSystem::load_local_string_file(path, nothing) == 1);
    }
    SUBCASE("a file is free when its writer closes it, also while a program is being started")
    {
        utility::File writer = utility::OpenToWrite(path);
        const pid_t child = fork();
        if (child == 0)
            while (true)
                pause();
        writer = utility::File();
        CHECK(utility::OpenToWrite(path));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
    }
    SUBCASE("through a link")
    {
        std::filesystem::create_symlink(ws2s(path), ws2s(folder) + "link");
        CHECK(FileSystem::save_local_string_file(folder + L"link", "new") == 1);
        CHECK(Content(path) == "new");
    }
}

TEST_CASE("CSV")
{
    const std::wstring path = NewFolder() + L"a.csv";
    using Table = std::vector<std::vector<std::string>>;
    for (const auto& [text, table] : {std::pair<std::string, Table>{"", {}},
                                      {"a,b\r\nc,\"d,e\",f,\n\n", {{"a", "b"}, {"c", "\"d,e\"", "f", ""}, {}}},
                                      {",a\rb\n\rc", {{"", "a"}, {"b"}, {"c"}}}}) {
        FileSystem::save_string_file(path, text);
        CHECK(FileSystem::read_csv_file(path) == table);
    }
    CHECK_THROWS(FileSystem::read_csv_file(path + L"x"));
    CHECK_THROWS(FileSystem::save_string_file(path + L"/x", ""));
}

TEST_CASE("Names from addresses and paths")
{
    for (const auto& [url, extension] : {std::pair{"https://h/a/b.jpg", "jpg"},
                                         {"https://h/a.b/c", ""},
                                         {"b.jpg", ""},
                                         {"https://h/b.jpg?x=1", "jpg?x=1"}})
        CHECK(FileSystem::get_url_file_ext(url) == extension);
    CHECK(FileSystem::generate_file_name("https://h/a/b.png", "_s") ==
          s2ws(utility::encrypt::md5::GetMD5("https://h/a/b.png")) + L"_s.png");
    CHECK(FileSystem::generate_file_name("", "_s") == L"");
    const std::string signed_url = "https://h/a/b.srt?key=a/b.c" + std::string(300, 'x');
    CHECK(FileSystem::generate_file_name(signed_url, "") == s2ws(utility::encrypt::md5::GetMD5(signed_url)) + L".srt");
    CHECK(FileSystem::get_file_name("https://h/a/b.png") == L"b.png");
    CHECK(FileSystem::get_file_name(LR"(D:\films\a.mp4)") == L"a.mp4");
    CHECK(FileSystem::get_file_name(L"/films/a.mp4") == L"a.mp4");
    CHECK(FileSystem::get_file_name(L"a.mp4") == L"a.mp4");
}

TEST_CASE("Names from outside")
{
    for (const wchar_t* name : {L"", L".", L"..", L"a/b", LR"(..\b)", L"a\nb", L"a\x7F"})
        CHECK(utility::fs::SafeFileName(name) == L"");
    CHECK(utility::fs::SafeFileName(std::wstring(100, L'\u4E2D')) == L"");
    CHECK(utility::fs::SafeFileName(L"..a film: \u4E2D?.mp4") == L"..a film: \u4E2D?.mp4");
}

TEST_CASE("Stored paths with other separators and letter case")
{
    const std::wstring folder = NewFolder();
    FileSystem::create_diretory(folder + L"Film");
    FileSystem::save_local_string_file(folder + L"Film/Poster.JPG", "");
    for (const wchar_t* stored : {LR"(Film\Poster.JPG)", LR"(film\poster.jpg)", L"FILM/Poster.jpg"})
        CHECK(utility::fs::LocalPath(folder + stored) == folder + L"Film/Poster.JPG");
    CHECK(utility::fs::LocalPath(folder + LR"(film\new.jpg)") == folder + L"Film/new.jpg");
    CHECK(utility::fs::LocalPath(L"") == L"");
}

TEST_CASE("Folders: making, measuring, searching, clearing")
{
    const std::wstring folder = NewFolder();
    const std::wstring outside = NewFolder();
    CHECK(FileSystem::create_diretory(folder + L"sub"));
    CHECK_FALSE(FileSystem::create_diretory(folder + L"sub/"));
    CHECK_THROWS(FileSystem::create_diretory(folder + L"no/parent"));
    for (const wchar_t* name : {L"a.jpg", L"a.jpg.vemo.tmp", L"sub/b.vemo.tmp"})
        FileSystem::save_local_string_file(folder + name, "12345");
    FileSystem::save_local_string_file(outside + L"precious", "12345");
    std::filesystem::create_directory_symlink(ws2s(outside), ws2s(folder) + "link");

    CHECK(FileSystem::get_file_size(folder + L"a.jpg") == 5);
    CHECK(FileSystem::get_file_size(folder + L"missing") == 0);
    CHECK(FileSystem::get_directory_size(folder) == 15);
    CHECK(FileSystem::find_file_name(folder, L"a.", L"tmp") == folder + L"a.jpg.vemo.tmp");
    CHECK(FileSystem::find_file_name(folder, L"su", L"") == L"");

    CHECK(FileSystem::clear_directory(folder, L".vemo.tmp") == 1);
    CHECK_FALSE(FileSystem::path_file_exists(folder + L"a.jpg.vemo.tmp"));
    CHECK(FileSystem::get_directory_size(folder) == 10);
    CHECK(FileSystem::clear_directory(folder) == 1);
    CHECK(FileSystem::get_directory_size(folder) == 0);
    CHECK(FileSystem::path_is_folder(folder + L"sub"));
    CHECK(FileSystem::get_file_size(outside + L"precious") == 5);
    CHECK(FileSystem::clear_directory(folder + L"missing/") == 0);
}

TEST_CASE("Renaming never replaces a file")
{
    const std::wstring folder = NewFolder();
    std::wstring path;
    FileSystem::save_local_string_file(folder + L"a.tmp", "1");
    CHECK(FileSystem::rename_local_file(folder + L"a.tmp", L"a.jpg", path) != 0);
    CHECK(path == folder + L"a.jpg");
    FileSystem::save_local_string_file(folder + L"a.tmp", "2");
    CHECK(FileSystem::rename_local_file(folder + L"a.tmp", L"a.jpg", path) == 0);
    CHECK(Content(folder + L"a.jpg") == "1");
    CHECK(FileSystem::rename_local_file(folder + L"missing", L"a", path) == 0);
}

TEST_CASE("A link that starts a program")
{
    CHECK(FileSystem::fs_link_text(L"Vemo", L"/opt/my $app/Vemo", L"--mode=autorun --channel=50%", {}) ==
          "[Desktop Entry]\nType=Application\nName=Vemo\n"
          "Exec=\"/opt/my \\\\$app/Vemo\" --mode=autorun --channel=50%%\n");
    CHECK(FileSystem::fs_link_text(L"Vemo", L"/a", L"x\nExec=evil", {}).empty());
}
