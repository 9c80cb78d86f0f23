/*
 * Tests what CZQClientEnvManager keeps: settings and news on disk, the channel, the way the client
 * was started and the service's clock. Files are written in the background by one shared
 * FileWriter, so the helpers here let it finish before they touch a file themselves. A restart is
 * played by a second manager that loads what the first one saved. Parsing is also tested on plain
 * text, without a file.
 */
#include "ZQClient/data/env/EnvManager.h"

#include <doctest/doctest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include "ZQClient/data/json/Record.h"
#include "tests/support/DiskSleep.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

using utility::fs::FileSystem;

namespace {

std::string Folder()
{
    // The path ends in a separator, so file names are simply appended to it.
    const std::string folder = utility::string::ws2s(FileSystem::get_appdata_dir());
    std::filesystem::create_directories(folder);
    return folder;
}

void FinishFiles()
{
    REQUIRE(utility::fs::FileWriter::GetInstance().Finish());
}

void WriteFile(const wchar_t* name, const std::string& text)
{
    Folder();
    // A write still waiting from before would otherwise replace the text put here.
    FinishFiles();
    REQUIRE(FileSystem::save_local_string_file(FileSystem::get_appdata_dir() + name, text));
}

std::string ReadFile(const wchar_t* name)
{
    FinishFiles();
    std::string text;
    FileSystem::load_local_string_file(FileSystem::get_appdata_dir() + name, text);
    return text;
}

// Compared as text, so the order of members counts too. 1E0 is how Boost.JSON writes the double
// 1.0.
const std::string kFirstSettings =
    R"({"danmu":{"danmu_switch":0},"app":{"auto_run":1,"client_id":"","video_cache_dir":"","preview_mute":1},)"
    R"("player":{"volume":100,"quality":"","play_speed":1E0},"subtitle":{"mode":0,"name":""},"lang":{"tag":""},)"
    R"("user":{"vip_last_refresh_time":""}})";

// All six parts, one of them changed.
std::string With(const std::string& part, const std::string& value)
{
    // With("app", "7") gives "app":7 and {} for the other five. A part that is named by none of
    // them, such as "", leaves six empty objects.
    std::string text = "{";
    for (const char* name : {"danmu", "app", "player", "subtitle", "lang", "user"})
        text += std::string(text.size() > 1 ? "," : "") + '"' + name + "\":" + (part == name ? value : "{}");
    return text + "}";
}

} // namespace

TEST_CASE("What can't be read of the settings takes its first value")
{
    CHECK(env::SerializeSettings({}) == kFirstSettings);
    CHECK(env::SerializeSettings(env::ParseSettings(kFirstSettings)) == kFirstSettings);
    // One missing part resets the whole file: the last text has a readable danmu_switch of 2, and
    // it is lost as well.
    for (const char* text : {"", "{", "[]", "{}", R"({"danmu":{"danmu_switch":2}})"})
        CHECK(env::SerializeSettings(env::ParseSettings(text)) == kFirstSettings);

    // Missing members are not always the first values.
    const env::ClientSettings empty = env::ParseSettings(With("", ""));
    // The part is there but empty, which gives 0 here, while a missing part gives 1.
    CHECK(empty.app.auto_run == 0);
    CHECK(empty.app.preview_mute == 1);
    CHECK(empty.player.volume == 100);
    CHECK(empty.player.play_speed == 0);

    const auto player = env::ParseSettings(With("player", R"({"volume":"5","quality":"a","play_speed":1.5})")).player;
    // One member of the wrong type resets its whole part, so the readable quality and speed are
    // lost along with the volume.
    CHECK(player.volume == 100);
    CHECK(player.quality.empty());
    CHECK(player.play_speed == 1.0);
    // A double without a fraction passes as an integer; 1.5 does not and gives 0.
    CHECK(env::ParseSettings(With("danmu", R"({"danmu_switch":2.0})")).danmu.danmu_switch == 2);
    CHECK(env::ParseSettings(With("danmu", R"({"danmu_switch":1.5})")).danmu.danmu_switch == 0);
    // Null counts as a missing member and gives 0. A part that is no object, as in the next check,
    // falls back to the first value, 1.
    CHECK(env::ParseSettings(With("app", R"({"auto_run":null})")).app.auto_run == 0);
    CHECK(env::ParseSettings(With("app", "7")).app.auto_run == 1);
}

namespace later_version {

struct Look {
    bool is_animated = true;
};
struct Settings {
    int volume = 50;
    double speed = 1.0;
    Look look;
};

// Stands in the namespace of its type, where argument-dependent lookup through data::Of<Look> can
// find it.
constexpr auto Table(data::Of<Look>)
{
    return data::Record(data::kBecomesDefault, data::Member("is_animated", &Look::is_animated));
}

constexpr auto Table(data::Of<Settings>)
{
    // The 2 is what a missing speed becomes, in place of the 1.0 in the struct.
    return data::Record(data::kBreaksAll, data::Member("volume", &Settings::volume),
                        data::Member("speed", &Settings::speed, 2), data::Object("look", &Settings::look));
}

} // namespace later_version

TEST_CASE("What an older file lacks has its first value, unless its row names another")
{
    for (const char* text : {"{}", R"({"volume":null,"look":{}})", R"({"look":null})"}) {
        const auto settings = data::ReadRecord<later_version::Settings>(boost::json::parse(text));
        CHECK(settings.volume == 50);
        CHECK(settings.speed == 2);
        CHECK(settings.look.is_animated);
    }
}

TEST_CASE("Settings are there again at the next start")
{
    CZQClientEnvManager first;
    Folder();
    CHECK(first.load_settings().player.volume == 100); // no file yet
    env::ClientSettings settings = first.GetSettings();
    // Letters outside ASCII, a space and a backslash have to survive both the JSON escapes and the
    // change of encoding.
    settings.app.video_cache_dir = L"/home/影片 \\ä/";
    settings.player.play_speed = 1.25;
    first.SaveSettings(settings);

    CZQClientEnvManager next;
    // No FinishFiles comes before this, so loading itself has to see what was just saved.
    CHECK(next.load_settings().app.video_cache_dir == settings.app.video_cache_dir);
    CHECK(next.GetSettings().player.play_speed == 1.25);
    // A file that was not there yet must not be treated as one that could not be read.
    CHECK_FALSE(std::filesystem::exists(Folder() + "VemoClient.json.damaged"));
}

TEST_CASE("A choice waits for no disk, and is there soon")
{
    CZQClientEnvManager manager;
    Folder();
    // Disk work is held up for a second. The four calls below have to return before that, and the
    // later reads wait for the writes.
    disk_wakes_at = std::chrono::steady_clock::now() + std::chrono::seconds(1);
    for (const int volume : {10, 20, 30})
        manager.ChangeSettings([&](auto& settings) { settings.player.volume = volume; });
    manager.save_news({}, {7}, {}, {});
    CHECK(std::chrono::steady_clock::now() < disk_wakes_at.load());
    CHECK(env::ParseSettings(ReadFile(L"VemoClient.json")).player.volume == 30);
    CHECK(env::news::ParseNewsFile(ReadFile(L"VemoNews.json")).showed_id.size() == 1);
}

TEST_CASE("Saving over a settings file that could not be read keeps the old one beside it")
{
    // Cut off in the middle, so it can't be parsed. Loading gives the first values, and the next
    // save moves this very text aside.
    WriteFile(L"VemoClient.json", R"({"player":{"volume":5)");
    CZQClientEnvManager manager;
    CHECK(manager.load_settings().player.volume == 100);
    manager.SaveSettings(manager.GetSettings());
    CHECK(ReadFile(L"VemoClient.json") == kFirstSettings);
    CHECK(ReadFile(L"VemoClient.json.damaged") == R"({"player":{"volume":5)");
}

TEST_CASE("Settings that can't be written count for this run")
{
    CZQClientEnvManager manager;
    const std::filesystem::path folder = Folder();
    std::filesystem::remove_all(folder);
    // parent_path just takes off the closing separator, so the file gets the name the folder had
    // and nothing can be written below it.
    std::ofstream(folder.parent_path()) << "a file in the folder's place";
    env::ClientSettings settings;
    settings.player.volume = 3;
    // Begins as true, so the check below fails unless the callback ran and reported a failure.
    // Atomic, as the callback may run on another thread.
    std::atomic<bool> is_written = true;
    manager.SaveSettings(settings, [&](bool is_done) { is_written = is_done; });
    FinishFiles();
    CHECK_FALSE(is_written);
    CHECK(manager.GetSettings().player.volume == 3);
    // Makes room for Folder to create the folder again in later tests.
    std::filesystem::remove(folder.parent_path());
}

TEST_CASE("The news file")
{
    using namespace env::news;
    CZQClientEnvManager manager;
    Folder();
    CHECK(manager.load_news().showed_id.empty());
    // The id is the largest unsigned 64-bit number, which a signed one can't hold. The shown ids
    // come out sorted: 7, 3 is written as 3, 7.
    manager.save_news({{.id = 18446744073709551615u, .img = "a", .displayFrequency = 2}}, {7, 3}, {3}, {124, 4, 3});
    CHECK(ReadFile(L"VemoNews.json") ==
          R"({"showed_id":[3,7],"showed_unlogin_id":[3],"news":[{"id":18446744073709551615,"img":"a","url":"",)"
          R"("needLogin":0,"displayFrequency":2}],"date":{"year":124,"mon":4,"day":3}})");
    CZQClientEnvManager next;
    CHECK(next.load_news().date.year == 124);
    CHECK(next.news.at(0).displayFrequency == 2);

    // One bad entry among the shown ids costs the news too. A bad news item, as in the next text,
    // stays in the list with id 0, so three entries remain three.
    CHECK(ParseNewsFile(R"({"showed_id":[1,"2"],"news":[{"id":1}]})").news.empty());
    const NewsFile file = ParseNewsFile(R"({"showed_id":[1],"news":["x",{"id":-1},{"id":4}],"date":{"year":"1"}})");
    CHECK(file.showed_id.size() == 1);
    REQUIRE(file.news.size() == 3);
    CHECK(file.news[1].id == 0);
    CHECK(file.news[2].id == 4);
    CHECK(file.date.year == 0);
}

TEST_CASE("Answers with news")
{
    const struct {
        const char* answer;
        bool good;
        std::size_t items; // of a list that held one before
    } cases[] = {
        {R"({"code":"00000","data":[]})", true, 0},
        {R"({"code":"00000","data":[{"id":1},"x"]})", true, 2},
        {R"({"code":"00000","data":null})", false, 1},
        {R"({"code":"00001","data":[]})", false, 1},
        {R"({"code":"00000"})", false, 0},
        {R"({"code":0,"data":[]})", false, 0},
        {"<html>", false, 1},
    };
    for (const auto& row : cases) {
        CAPTURE(row.answer);
        // The one item shows what a failure does to the list: a missing member or a code that is
        // no string empties it, while another code, null data or text that is no JSON leaves it
        // alone.
        std::vector<env::news::NewsItem> news(1);
        CHECK(env::news::parse_https_news(row.answer, news) == row.good);
        CHECK(news.size() == row.items);
    }
}

TEST_CASE("The channel's full name")
{
    CZQClientEnvManager manager;
    CHECK(manager.GetChannel() == "windows_pc_vemo_default");
    // The prefix is there once in the result, however often it was given.
    for (const char* id : {"abc", "windows_pc_abc", "windows_pc_windows_pc_abc"}) {
        manager.SetChannel(id);
        CHECK(manager.GetChannel() == "windows_pc_abc");
    }
    // Without the closing underscore this is no prefix but a name, so it gets one.
    manager.SetChannel("windows_pc");
    CHECK(manager.GetChannel() == "windows_pc_windows_pc");
}

TEST_CASE("How the client was started")
{
    // The mode has to match in letter case. A file counts with fsopen alone, loses its quotes, and
    // when nothing is left the start is a normal one.
    const struct {
        std::wstring mode, file;
        LaunchMode launch;
        std::wstring opened;
    } cases[] = {
        {L"", L"\"/a.mp4\"", LAUNCH_NORMAL, L""},
        {L"autorun", L"", LAUNCH_AUTORUN, L""},
        {L"Autorun", L"", LAUNCH_NORMAL, L""},
        {L"fsopen", L"\"/a--b c.mp4\"", LAUNCH_FILE_OPEN, L"/a--b c.mp4"},
        {L"fsopen", L"/a.mp4", LAUNCH_FILE_OPEN, L"/a.mp4"},
        {L"fsopen", L"\"\"", LAUNCH_NORMAL, L""},
        {L"fsopen", L"", LAUNCH_NORMAL, L""},
    };
    for (const auto& row : cases) {
        CZQClientEnvManager manager;
        manager.ReadCommandLine({{L"mode", row.mode}, {L"file", row.file}, {L"channel", L"abc"}});
        CHECK(manager.launch_mode == row.launch);
        CHECK((manager.file_to_open == row.opened));
        CHECK(manager.mode_argument == utility::string::ws2s(row.mode));
        CHECK(manager.channel == "abc");
    }
}

TEST_CASE("The service's clock goes on between its answers")
{
    CZQClientEnvManager manager;
    const std::int64_t local = std::time(nullptr) * 1000;
    // 0 sets no clock, so local time is given. std::time drops the part of a second, up to 999 ms,
    // which the 2000 allows for.
    manager.SetServerTime(0);
    CHECK(std::abs(manager.GetServerTimestamp() - local) <= 2000);
    // Far from local time, so the bounds below can hold only if the clock runs on from this value.
    manager.SetServerTime(1'000'000);
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    CHECK(manager.GetServerTimestamp() >= 1'000'030);
    CHECK(manager.GetServerTimestamp() < 1'010'000);
}
