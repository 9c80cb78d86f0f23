#include <doctest/doctest.h>

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "SimplePlayer/preview/PreviewMemory.h"
#include "SimplePlayer/preview/PreviewProtocol.h"
#include "ZQClient/core/ChildProcess.h"
#include "tests/platform/TestWindow.h"

namespace fs = std::filesystem;
using desktop::WaitUntil;

namespace {

// The client's part, played by the test.
class Client {
public:
    Client() : window({100, 100, 420, 280}, 0xFF000000, WS_POPUP | WS_CLIPCHILDREN)
    {
        window.handler = [this](UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) {
            if (message == UWM_PREVIEW_CHILD && wParam == PREVIEW_CHILD_WINDOW)
                hidden = reinterpret_cast<HWND>(lParam);
            // Once set it stays set, whatever messages follow.
            is_ready |= message == UWM_PREVIEW_CHILD && wParam == PREVIEW_CHILD_READY;
            if (message == UWM_PREVIEW_ANCHOR_CREATED)
                videos.push_back(reinterpret_cast<HWND>(lParam));
            return false;
        };
        window.Show();
        platform::AllowForeignMessages(UWM_PREVIEW_CHILD, UWM_PREVIEW_MUTE_CHANGED);
        // The space in the name shows whether a path reaches the program as one argument.
        REQUIRE(memory.Create(folder_ / "a memory", folder_ / "mutex") == CPreviewMemory::None);
        REQUIRE(memory.Write(PreviewPlayerInitBlock()));
    }

    // The last arguments replace sound ones.
    void Start(const std::string& odd_argument = "--lang=en")
    {
        std::ostringstream handle;
        // The handle is passed as bare hexadecimal digits, so 0x1a2b becomes 1A2B.
        handle << std::uppercase << std::hex << reinterpret_cast<std::uintptr_t>(static_cast<HWND>(window));
        // The program is looked for in the folder of the test's own executable.
        std::vector<std::string> command{fs::read_symlink("/proc/self/exe").parent_path() / "VemoSimplePlayer",
                                         "--memory=" + (folder_ / "a memory").string(),
                                         "--mutex=" + (folder_ / "mutex").string(),
                                         "--lang=en",
                                         "--h_main=" + handle.str(),
                                         "--idx=0"};
        // The part before the equals sign picks the argument to replace: "--idx=x" takes the place
        // of "--idx=0". The default replaces "--lang=en" by itself and so changes nothing.
        for (std::string& argument : command)
            if (argument.starts_with(odd_argument.substr(0, odd_argument.find('='))))
                argument = odd_argument;
        // The callback owns a share of the flag, so it may still set it after the Client is gone.
        REQUIRE(StartChildProcess(command, [ended = ended_] { *ended = true; }));
    }
    bool WaitForEnd() const
    {
        return WaitUntil([this] { return *ended_; });
    }
    void Play(const PreviewStartBlock& preview)
    {
        // The record must be in the memory before the message that makes the program read it.
        // Sending waits for the program's answer, up to 20 seconds, so a later Play() does not
        // overwrite a record that is still to be read.
        REQUIRE(memory.Write(preview));
        LRESULT answer = 0;
        REQUIRE(platform::SendMessageTimeout(hidden, UWM_PREVIEW_START, 0, 0, 20000, &answer));
    }

    TestWindow window;
    CPreviewMemory memory;
    HWND hidden = nullptr;
    bool is_ready = false;
    std::vector<HWND> videos;

private:
    fs::path folder_ = std::getenv("XDG_RUNTIME_DIR");
    std::shared_ptr<bool> ended_ = std::make_shared<bool>();
};

// Two seconds each of red, green and blue, and then white.
std::string MakeFilm()
{
    const std::string home = std::getenv("HOME");
    std::ofstream(home + "/.asoundrc") << "pcm.!default { type null }\n";
    std::string command = "ffmpeg -y -loglevel error";
    // Lime is the full 0x00FF00 that the test looks for; ffmpeg's green is a darker 0x008000.
    for (const char* part : {"red:d=2", "lime:d=2", "blue:d=2", "white:d=60"})
        command += std::string(" -f lavfi -i color=") + part + ":s=160x90";
    // A key frame every five frames lets a seek land close to the time asked for.
    command += " -filter_complex concat=n=4 -pix_fmt yuv420p -c:v libx264 -preset ultrafast -g 5 " + home + "/film.mkv";
    REQUIRE(std::system(command.c_str()) == 0);
    return "file://" + home + "/film.mkv";
}

bool Shows(std::uint32_t colour)
{
    // The pixel is the middle of the client's window, which spans 100 to 420 and 100 to 280. The
    // tolerance of 40 allows for what the encoding does to a colour.
    return desktop::IsNear(TheDesktop().Look({260, 190, 261, 191}).At(0, 0), colour, 40);
}

} // namespace

TEST_CASE("The preview program plays a loop into the client's window, stops, and ends when it is told to")
{
    TheDesktop();
    Client client;
    client.Start();
    REQUIRE(WaitUntil([&] { return client.is_ready; }));
    LRESULT answer = 0;
    CHECK(platform::SendMessageTimeout(client.hidden, UWM_PREVIEW_CHILD, PREVIEW_CHILD_ALIVE, 0, 20000, &answer));
    CHECK(answer == 1);

    // The loop runs from 2.4 to 5 seconds. Green lasts until the fourth second and blue until the
    // jump back, so the two must alternate and the white after the sixth second is never reached.
    PreviewStartBlock preview{.notifyWindow = client.window, .startMs = 2400, .loopStartMs = 2400, .loopEndMs = 5000};
    PreviewStartBlock endless = preview;
    // Filling the whole field leaves no terminating zero. Such a record must be turned down
    // without a video window being made.
    std::ranges::fill(endless.url, 'x');
    client.Play(endless);
    CHECK_FALSE(platform::GetFirstChild(client.window));

    REQUIRE(FillTextField(preview.url, MakeFilm()));
    client.Play(preview);
    REQUIRE(WaitUntil([&] { return !client.videos.empty(); }));
    CHECK(platform::GetParent(client.videos.front()) == client.window);
    platform::PostMessage(client.hidden, UWM_PREVIEW_SHOW, 1, 0);
    for (const std::uint32_t colour : {0x00FF00U, 0x0000FFU, 0x00FF00U, 0x0000FFU, 0x00FF00U})
        CHECK(WaitUntil([&] { return Shows(colour); }));

    platform::PostMessage(client.hidden, UWM_PREVIEW_STOP, 0, 0);
    CHECK(WaitUntil([&] { return !platform::GetFirstChild(client.window); }));

    // The window of a preview goes without a word.
    {
        // This window is destroyed at the end of the block while its preview is still running.
        // Waiting for the buffering message makes sure that the preview had really begun.
        TestWindow other({500, 100, 820, 280}, 0xFF000000, WS_POPUP);
        other.Show();
        preview.notifyWindow = other;
        client.Play(preview);
        CHECK(WaitUntil([&] { return other.Got(UWM_PREVIEW_BUFFERING); }));
    }
    preview.notifyWindow = client.window;
    // One start need not be enough right after the other window has gone, so it is sent again
    // until a video window stands in the client's.
    CHECK(WaitUntil([&] { return client.Play(preview), platform::GetFirstChild(client.window); }));
    platform::PostMessage(client.hidden, UWM_PREVIEW_SHOW, 1, 0);
    CHECK(WaitUntil([&] { return Shows(0x0000FF); }));
    CHECK_FALSE(client.window.Got(UWM_PREVIEW_ERROR));

    platform::PostMessage(client.hidden, UWM_PREVIEW_CHILD, PREVIEW_CHILD_QUIT, 0);
    CHECK(client.WaitForEnd());
}

TEST_CASE("A preview program that is started wrongly ends without a word to the client")
{
    TheDesktop();
    // One argument is wrong at a time: an index that is missing or no number, a handle that is no
    // hexadecimal number, one that is a number but no window of the client's, and files that can't
    // be opened.
    for (const char* argument :
         {"--idx=", "--idx=x", "--h_main=ZZ", "--h_main=7ABCDE", "--memory=/none", "--mutex=/none", "--lang=en"}) {
        CAPTURE(argument);
        Client client;
        if (argument == std::string("--lang=en")) { // nothing is wrong but the record
            // This replaces the good record that the constructor wrote, and it has to happen
            // before the program starts and reads it.
            PreviewPlayerInitBlock endless;
            std::ranges::fill(endless.logPath, 'x');
            client.memory.Write(endless);
        }
        client.Start(argument);
        CHECK(client.WaitForEnd());
        CHECK_FALSE(client.hidden);
    }
}

TEST_CASE("Only those left-overs are ended whose client is gone")
{
    TheDesktop();
    const fs::path folder = fs::path(std::getenv("HOME")) / "programs";
    fs::create_directories(folder);
    // Copies under other names give the processes executables of their own to be told apart by.
    // copy_file throws if the target exists, so the folder must not hold them yet.
    fs::copy_file("/bin/sleep", folder / "preview");
    fs::copy_file("/bin/sh", folder / "client");
    // A file not yet written gives an empty process number, and a process that is gone has no
    // readable link; both count as not running.
    const auto runs = [&](const char* name, const fs::path& program) {
        std::string process;
        std::ifstream(folder / name) >> process;
        std::error_code error;
        return !process.empty() && fs::read_symlink("/proc/" + process + "/exe", error).filename() == program;
    };
    const std::string begin = "cd " + folder.string() + "; ";
    // The shell ends at once and leaves both processes without their parent. Only the first runs
    // the program that is asked for below, so the second must survive. Their outputs are closed so
    // that they don't hold the test's open.
    REQUIRE(std::system(
                (begin + "./preview 30 >&- 2>&- & echo $! > orphan; sleep 30 >&- 2>&- & echo $! > other").c_str()) ==
            0);
    // The shell waits, so this preview keeps a living parent.
    const int client =
        StartChildProcess({folder / "client", "-c", begin + "./preview 30 >&- 2>&- & echo $! > child; wait"});
    REQUIRE(WaitUntil([&] { return runs("orphan", "preview") && runs("child", "preview") && runs("other", "sleep"); }));

    EndOrphans(folder / "preview");
    CHECK(WaitUntil([&] { return !runs("orphan", "preview"); }));
    CHECK(runs("child", "preview"));
    CHECK(runs("other", "sleep"));
    kill(client, SIGKILL);
    // The kill also confirms that both processes were still there.
    CHECK(std::system((begin + "kill $(cat child other)").c_str()) == 0);
}
