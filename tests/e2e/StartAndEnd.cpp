/*
 * Follows the client as a process: how it starts, hides, meets a second start, and ends by
 * message, signal or kill. Client stands for one started process and Viewer for the screen, the
 * reader and the service around it, so a second Client in the same test is a second start. What is
 * seen on the screen is checked by pixels as well as through the reader, because a window can be
 * known to the reader without being painted or in view.
 */
#include <doctest/doctest.h>
#include <sys/ptrace.h>
#include <sys/wait.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/window/Window.h"
#include "tests/e2e/Viewer.h"

namespace {

constexpr UINT kQuitFromInstaller = 0x8400;
constexpr std::uint32_t kWindowColor = 0x141516;

// What the client's programs leave running in this test: others run beside it.
int CountProcesses(const std::string& name)
{
    // Tells this test's processes from those of others by their home folder, which has to be set.
    const std::string home = std::string("HOME=") + std::getenv("HOME");
    int count = 0;
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator("/proc", error)) {
        const auto program = std::filesystem::read_symlink(entry.path() / "exe", error);
        // An entry that is no process, or one whose link may not be read, gives an error and is
        // passed over.
        if (error || program.filename() != name)
            continue;
        std::ifstream environment(entry.path() / "environ");
        // The entries are separated by zero bytes, so the text is read whole and not by line.
        const std::string all{std::istreambuf_iterator<char>(environment), {}};
        count += all.find(home) != std::string::npos;
    }
    return count;
}

} // namespace

TEST_CASE("The client starts, hides when it is closed, comes back with the next start and ends in order")
{
    e2e::Viewer viewer;
    e2e::Client client;
    const HWND window = viewer.MainWindow();
    REQUIRE(window);

    // Five sixths of the screen, in its middle.
    const RECT place = viewer.reader.Find("main_frame").Place();
    CHECK(place.right - place.left == 1600);
    CHECK(place.bottom - place.top == 900);
    CHECK(e2e::WaitUntil(
        [&] { return desktop::IsNear(viewer.screen.ColorAt(place.left + 8, place.bottom - 40), kWindowColor); }));

    // The centred window ends at 160 + 1600 = 1760, so a right edge at 1920 means that it is
    // maximised.
    const auto fills_screen = [&] { return viewer.reader.Find("main_frame").Place().right == 1920; };
    REQUIRE(viewer.Click("maxbtn"));
    CHECK(e2e::WaitUntil(fills_screen));

    REQUIRE(viewer.Click("main_close_btn"));
    CHECK(viewer.WaitUntilHidden());
    CHECK(client.IsRunning());

    e2e::Client second;
    CHECK(second.WaitForEnd() == 0);
    // The same handle as before: the running client showed its window again, and the second start
    // opened none of its own.
    CHECK(viewer.MainWindow(5000) == window);
    CHECK(fills_screen());
    CHECK(client.IsRunning());

    platform::PostMessage(window, kQuitFromInstaller, 0, 0);
    CHECK(client.WaitForEnd() == 0);
}

TEST_CASE("A second start brings the window to the virtual desktop that the viewer looks at")
{
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    const RECT place = viewer.reader.Find("main_frame").Place();
    const auto shows = [&] {
        return desktop::IsNear(viewer.screen.ColorAt(place.left + 8, place.bottom - 40), kWindowColor);
    };
    REQUIRE(e2e::WaitUntil(shows));
    // The window begins at 160, 90, so this point lies outside it and the wheel reaches the
    // desktop.
    viewer.screen.Wheel({20, 20}, -1); // over the bare screen: to the next desktop
    REQUIRE(e2e::WaitUntil([&] { return !shows(); }));
    e2e::Client second;
    CHECK(e2e::WaitUntil(shows));
}

TEST_CASE("A second start says that the running client does not answer")
{
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(viewer.MainWindow());
    const pid_t id = client.Id();
    SUBCASE("with any of its threads")
    {
        REQUIRE(kill(id, SIGSTOP) == 0);
    }
    SUBCASE("with its UI thread")
    {
        // Seizing does not stop anything yet. The interrupt stops the one thread whose id is the
        // process's, the first one, while the others run on; waitpid returns when it has really
        // stopped.
        REQUIRE(ptrace(PTRACE_SEIZE, id, nullptr, nullptr) == 0);
        REQUIRE(ptrace(PTRACE_INTERRUPT, id, nullptr, nullptr) == 0);
        REQUIRE(waitpid(id, nullptr, __WALL) == id);
    }
    e2e::Client second;
    const auto has_window = [] { return platform::FindWindow(L"ZQClientReportUI", L"Vemo") != nullptr; };
    CHECK(e2e::WaitUntil(has_window, 60000)); // a screen reader would wait for the client, too
    CHECK(second.WaitForEnd() == 0);
    // Both are called in either case, and the one that does not apply has no effect. The client
    // must run again before the click below, which goes through the reader.
    kill(id, SIGCONT);
    ptrace(PTRACE_DETACH, id, nullptr, nullptr);
    CHECK(viewer.Click("close"));
    CHECK(e2e::WaitUntil([&] { return !has_window(); }));
}

TEST_CASE("A client without a service waits for it with its window open")
{
    e2e::Viewer viewer;
    // Stopped before the client starts, so that its very first request already finds nobody.
    viewer.service.Stop();
    e2e::Client client;
    REQUIRE(viewer.MainWindow(60000));
    CHECK(viewer.reader.Find("loading_box"));

    viewer.service.Start();
    CHECK(e2e::WaitUntil([&] { return !viewer.reader.Find("loading_box", 0); }, 30000));
}

TEST_CASE("A killed client starts again and leaves nothing behind")
{
    e2e::Viewer viewer;
    {
        e2e::Client client;
        REQUIRE(viewer.MainWindow());
        client.Kill();
    }
    e2e::Client client;
    CHECK(viewer.MainWindow());
    CHECK(client.IsRunning());
    client.Kill();
    // Looks for helpers that outlived the kill, from the first client as well as from the second.
    CHECK(CountProcesses("Tindrel") == 0);
}

TEST_CASE("A client that was started with nohup goes on when its terminal is closed")
{
    e2e::Viewer viewer;
    // An ignored signal stays ignored in a program started from here, which is how nohup works.
    // The test takes its own default back right after the start.
    std::signal(SIGHUP, SIG_IGN);
    e2e::Client client;
    std::signal(SIGHUP, SIG_DFL);
    REQUIRE(viewer.MainWindow());
    kill(client.Id(), SIGHUP);
    CHECK_FALSE(client.WaitForEnd(2000));
    // Ignoring the hangup must not make it deaf to a request to end.
    kill(client.Id(), SIGTERM);
    CHECK(client.WaitForEnd() == 0);
}

TEST_CASE("Without a display the client ends with an error")
{
    e2e::Viewer viewer;
    // Copied, because the pointer from getenv need not stay valid once the variable is removed.
    const std::string display = std::getenv("DISPLAY");
    unsetenv("DISPLAY");
    e2e::Client client;
    // The client got its environment when it started, so the display can come back at once for the
    // tests that follow.
    setenv("DISPLAY", display.c_str(), 1);
    CHECK(client.WaitForEnd() == 1);
}
