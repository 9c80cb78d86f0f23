/*
 * Changes the settings in the window and checks that each choice reaches its place: the settings
 * file, the autostart entry, the service or the cache folders. Several cases first put an obstacle
 * in the way, such as a folder where a file belongs, a refusing service or a writing thread that
 * stands still, and then look at what the window admits. Most waiting goes through Eventually, as
 * the window and the files follow a click only after a while. Files are prepared before the client
 * starts where it must find them so.
 */
#include <sys/ptrace.h>
#include <sys/wait.h>

#include <algorithm>
#include <csignal>

#include "tests/e2e/ClientFiles.h"
#include "tests/e2e/SignIn.h"

using namespace packages;

namespace {

constexpr int kPatience = 30000;

bool Eventually(const std::function<bool()>& condition)
{
    return e2e::WaitUntil(condition, kPatience);
}

// Waits for a poster first, so that the button is clicked in a main window that already has its
// page.
void OpenSettings(e2e::Viewer& viewer)
{
    REQUIRE(viewer.reader.Find("poster", 60000));
    REQUIRE(viewer.Click("main_setting_btn"));
    REQUIRE(viewer.reader.Find("settings", kPatience));
}

// The list of languages is open.
void ChooseLanguage(e2e::Viewer& viewer, const std::string& code)
{
    const desktop::Element list = viewer.reader.Find("languages", kPatience);
    const std::vector<desktop::Element> languages = list.FindAll("client").at(0).Children();
    REQUIRE(languages.size() == 11);
    // Just one language may be ticked, whichever it is, so this holds before each of the changes.
    CHECK(std::ranges::count_if(languages, [](const auto& language) { return language.Has("checked"); }) == 1);
    REQUIRE(list.FindAll("language_" + code).at(0).Press());
}

// As if the disk did: the thread of the client that writes small files stands still.
class SleepingDisk {
public:
    // Finds the thread by its name among the client's tasks and stops it alone; the rest of the
    // client runs on. Seizing does not stop a thread, so the interrupt follows, and waitpid
    // returns only when it really stands still. The client must have started this thread before.
    explicit SleepingDisk(pid_t client)
    {
        for (const auto& thread : std::filesystem::directory_iterator("/proc/" + std::to_string(client) + "/task"))
            if (ReadFile(thread.path() / "comm") == "file-writer\n")
                thread_ = std::stoi(thread.path().filename());
        REQUIRE(thread_ != 0);
        REQUIRE(ptrace(PTRACE_SEIZE, thread_, nullptr, nullptr) == 0);
        REQUIRE(ptrace(PTRACE_INTERRUPT, thread_, nullptr, nullptr) == 0);
        // Without __WALL, waitpid may pass over a thread that is not an ordinary child.
        REQUIRE(waitpid(thread_, nullptr, __WALL) == thread_);
    }
    // Detaching lets the thread go on with whatever has been waiting for it.
    ~SleepingDisk()
    {
        if (ptrace(PTRACE_DETACH, thread_, nullptr, nullptr) != 0)
            waitpid(thread_, nullptr, __WALL); // a client that did not wait can't end before
    }

private:
    pid_t thread_ = 0;
};

} // namespace

TEST_CASE("Another language, and back")
{
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(viewer.reader.Find("poster", 60000));
    const Path settings = e2e::DataFolder() / "VemoClient.json";
    remove(settings);
    // The file inside matters: an empty folder could simply be removed, but one with content can
    // neither be opened as a file nor replaced by one.
    WriteFile(settings / "x", "a folder in the file's place");
    REQUIRE(viewer.Click("main_language_btn"));
    ChooseLanguage(viewer, "ar");
    CHECK(viewer.reader.Find("toast_tip", kPatience).Text().find("not be saved") != std::string::npos);
    CHECK(client.IsRunning());
    remove_all(settings);

    REQUIRE(viewer.Click("main_language_btn"));
    ChooseLanguage(viewer, "ar");
    REQUIRE(client.FollowRestart());
    REQUIRE(Eventually([&] { return viewer.reader.Find("main_language_btn").Text() == "اللغة العربية"; }));
    // Arabic runs from right to left, so the button to close has moved to the left side.
    CHECK(viewer.reader.Find("main_close_btn").Place().left < 960);
    // The client that ends leaves the log to the new one, first line and all.
    const std::string log = e2e::ReadLog("INFO");
    // The first and the last find differ only when the line is there at least twice, once from
    // each client.
    CHECK(log.find(" start. Client ID=") != log.rfind(" start. Client ID="));

    OpenSettings(viewer);
    CHECK(viewer.reader.Find("change_language").Text() == "ar >");
    REQUIRE(viewer.Click("change_language"));
    ChooseLanguage(viewer, "en");
    REQUIRE(client.FollowRestart());
    CHECK(Eventually([&] { return viewer.reader.Find("main_language_btn").Text() == "English"; }));
}

TEST_CASE("Starting with the desktop is ticked only while there is an entry")
{
    e2e::Viewer viewer;
    const Path folder = Path(std::getenv("XDG_CONFIG_HOME")) / "autostart";
    // Reads the file and not the window, so it tells what has really been saved.
    const auto saved = [] {
        return boost::json::parse(ReadFile(e2e::DataFolder() / "VemoClient.json")).at("app").at("auto_run");
    };
    const auto is_ticked = [&] { return viewer.reader.Find("auto_run_on_start").Has("checked"); };
    e2e::Client client({"--channel=shop_7"});
    OpenSettings(viewer);

    // With a file of that name no entry can be made below it, so the choice has to fall back to 0
    // and the box must stay without its tick.
    WriteFile(folder, "a file in the folder's place");
    REQUIRE(viewer.Click("auto_run_on_start"));
    CHECK(Eventually([&] { return saved() == 0; }));
    CHECK_FALSE(is_ticked());
    remove(folder);

    REQUIRE(viewer.Click("auto_run_on_start"));
    REQUIRE(Eventually([&] { return saved() == 1; }));
    CHECK(is_ticked());
    CHECK(RunTool({"desktop-file-validate", folder / "Vemo.desktop"}) == 0);
    // The entry carries on the channel this client was started with. The line break at the end of
    // the text shows that nothing follows it.
    CHECK(ReadFile(folder / "Vemo.desktop").find("/VemoClient\" --mode=autorun --channel=shop_7\n") !=
          std::string::npos);

    REQUIRE(viewer.reader.Find("auto_run_on_start").Do("toggle"));
    // An empty folder means that the entry is gone and that no other file was left beside it.
    CHECK(Eventually([&] { return saved() == 0 && is_empty(folder); }));
}

TEST_CASE("A choice waits for no disk, and is there after an end that comes right behind it")
{
    e2e::Viewer viewer;
    const Path entry = Path(std::getenv("XDG_CONFIG_HOME")) / "autostart/Vemo.desktop";
    // Taken away before the client starts, so that the box surely begins without a tick.
    remove(entry);
    e2e::Client client;
    OpenSettings(viewer);
    const auto box = [&] { return viewer.reader.Find("auto_run_on_start"); };
    REQUIRE_FALSE(box().Has("checked"));
    {
        // Lives only in this block. The click and the signal both come while nothing can be
        // written, and the end of the block lets the writing go on.
        const SleepingDisk disk(client.Id());
        REQUIRE(viewer.Click("auto_run_on_start"));
        CHECK(e2e::WaitUntil([&] { return box().Has("checked"); }, 3000));
        kill(client.Id(), SIGTERM);
        // The client has to be still there after two seconds: it may not end before the choice is
        // written.
        CHECK_FALSE(client.WaitForEnd(2000));
        CHECK_FALSE(exists(entry));
    }
    CHECK(client.WaitForEnd() == 0);
    CHECK(exists(entry));
}

TEST_CASE("A shield shows what the service has accepted, and the pages follow")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    e2e::Client client;
    OpenSettings(viewer);
    // A box that is disabled does not count, whatever its tick, so a state that is still being
    // settled is not taken for the result.
    const auto shows = [&](bool on) {
        const desktop::Element box = viewer.reader.Find("block_lgbt");
        return box.Has("enabled") && box.Has("checked") == on;
    };
    REQUIRE(Eventually([&] { return shows(false); }));

    viewer.service.Spoil(R"({"path": "/user/pc/shield/setInfo", "times": 1, "code": "B0001"})");
    for (const bool is_accepted : {false, true}) {
        REQUIRE(viewer.reader.Find("block_lgbt").Do("toggle"));
        // The first request is refused and the second accepted: 1 + false waits for one request, 1
        // + true for two.
        REQUIRE(viewer.service.WaitForRequest("/user/pc/shield/setInfo", 1 + is_accepted, kPatience));
        CHECK(Eventually([&] { return shows(is_accepted); }));
    }
    // Counted while the settings are still open, so that only a page asked for after this can meet
    // the wait below; after 4 it waits for the fifth.
    const int pages = viewer.service.CountRequests("/home/pc/getHome");
    REQUIRE(viewer.Click("wnd_close"));
    CHECK(viewer.service.WaitForRequest("/home/pc/getHome", pages + 1, kPatience));

    REQUIRE(viewer.reader.Find("main_setting_btn").Press());
    CHECK(Eventually([&] { return shows(true); }));
    CHECK_FALSE(viewer.reader.Find("block_sex").Has("checked"));
}

TEST_CASE("Clearing the cache takes nothing else, and the log goes on")
{
    e2e::Viewer viewer;
    e2e::Browser browser;
    const Path data = e2e::DataFolder();
    // 3 << 20 is 3145728 bytes, three megabytes, which is why the size shown below has to begin
    // with "3.".
    WriteFile(data / "subtitle/below/film.srt", std::string(3 << 20, 's'));
    WriteFile(data / "log/old.log", "old");
    last_write_time(data / "log/old.log", std::filesystem::file_time_type::clock::now() - std::chrono::hours(48));
    WriteFile(data / "VIDEO/episode.mkv", "film");
    create_directory_symlink(data / "VIDEO", data / "danmu"); // as somebody may who is short of room
    e2e::Client client;
    OpenSettings(viewer);
    const auto size = [&] { return viewer.reader.Find("more_clear_cache").Text(); };
    CHECK(Eventually([&] { return size().starts_with("3.") && size().ends_with("M >"); }));

    REQUIRE(viewer.Click("more_clear_cache"));
    REQUIRE(viewer.Click("msg_box_btn_ok"));
    REQUIRE(Eventually([&] { return size() == "0M >"; }));
    CHECK_FALSE(exists(data / "subtitle/below/film.srt"));
    CHECK_FALSE(exists(data / "log/old.log"));
    // The episode can also be reached through the linked folder, so it is left only if the
    // clearing does not follow links.
    for (const char* kept : {"VIDEO/episode.mkv", "zqclient.db", "VemoClient.json"})
        CHECK(exists(data / kept));
    const std::string log = e2e::ReadLog("INFO");
    CHECK(log.find("the caches were cleared") != std::string::npos);
    // The line with the ID is written at the start, so its absence shows that the running log was
    // emptied too, and not only the old file removed.
    CHECK(log.find("Client ID") == std::string::npos);
    // A writer that kept its old position in the emptied file would leave a gap before its next
    // line, and such a gap reads as zero bytes.
    CHECK(log.find('\0') == std::string::npos);

    REQUIRE(viewer.Click("more_private"));
    CHECK(Eventually([&] {
        return browser.Links().find("/in/art/privacy-pcvemo?ct=windows_pc_vemo_default&cv=1.") != std::string::npos;
    }));
}
