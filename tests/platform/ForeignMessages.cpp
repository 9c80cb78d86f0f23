/*
 * Starts a helper program with a window of its own and checks that the window functions reach
 * across the border between two processes. The helper writes its window's number to a pipe, and
 * the tests then deal with it by that handle. One test sends it messages and data and has it post
 * back; the other puts its window inside one of ours and destroys the parent. Messages under a
 * number that the receiver has not allowed are expected to get lost.
 */
#include <doctest/doctest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <utility>

#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::WaitUntil;

namespace {

// A second process with a window.
class Peer {
public:
    explicit Peer(HWND parent = nullptr)
    {
        const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "window-peer";
        char argument[32] = "";
        if (parent)
            std::snprintf(argument, sizeof argument, " %lX", reinterpret_cast<unsigned long>(parent));
        // The exec puts the helper in the shell's place, so that pclose waits for the helper
        // itself and gets its exit status.
        pipe_ = popen(("exec " + program.string() + argument).c_str(), "r");
        unsigned long id = 0;
        REQUIRE(std::fscanf(pipe_, "%lX", &id) == 1);
        window = reinterpret_cast<HWND>(id);
    }
    ~Peer() { End(); }

    // Its exit code.
    int End()
    {
        if (!pipe_)
            return -1;
        // pclose waits until the helper has ended, so it has to be asked to end first.
        PostMessage(window, WM_USER + 4, 0, 0);
        const int status = pclose(std::exchange(pipe_, nullptr));
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
    // Posts nothing, for a helper that ends because its window is gone. The pipe must still be
    // open; afterwards it is null, and the destructor has nothing left to do.
    int AwaitEnd()
    {
        const int status = pclose(std::exchange(pipe_, nullptr));
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    HWND window = nullptr;

private:
    FILE* pipe_ = nullptr;
};

} // namespace

TEST_CASE("windows of another process are found, asked and told")
{
    TheDesktop();
    Peer peer;
    CHECK(IsWindow(peer.window));
    CHECK(FindWindow(L"VemoPeer", L"") == peer.window);
    CHECK(FindWindow(L"VemoPeer", L"Peer") == peer.window);
    CHECK(FindWindow(L"VemoPeer", L"Other") == nullptr);

    LRESULT result = 0;
    CHECK(SendMessageTimeout(peer.window, WM_USER + 1, 5, 12, 5000, &result));
    CHECK(result == -7);
    const std::string bytes = "a command line";
    const COPYDATASTRUCT data{100, static_cast<std::uint32_t>(bytes.size()), bytes.data()};
    CHECK(SendCopyData(peer.window, nullptr, data, 5000, &result));
    // The tag 100 plus the 14 bytes of the text.
    CHECK(result == 114);
    CHECK_FALSE(SendMessageTimeout(peer.window, WM_CLOSE, 0, 0, 300, &result)); // it has not allowed that
    CHECK(IsWindow(peer.window));

    TestWindow window({100, 100, 200, 200});
    CHECK(PostMessage(peer.window, WM_USER + 2, reinterpret_cast<WPARAM>(HWND{window}), 77));
    desktop::RunFor(300);
    CHECK_FALSE(window.Got(WM_USER + 3)); // neither have we
    AllowForeignMessages(WM_USER + 3, WM_USER + 3);
    for (LPARAM i = 0; i < 200; ++i)
        PostMessage(peer.window, WM_USER + 2, reinterpret_cast<WPARAM>(HWND{window}), i);
    CHECK(WaitUntil([&] { return window.Order({WM_USER + 3}).size() == 200; }));
    // Runs from 0 to 199, so a lost or reordered message fails, as would the refused one with 77
    // if it came late.
    WPARAM expected = 0;
    for (const MSG& message : window.messages) {
        if (message.message == WM_USER + 3) {
            REQUIRE(message.wParam == expected++);
            REQUIRE(message.lParam == -5);
        }
    }

    CHECK(peer.End() == 0);
    CHECK_FALSE(IsWindow(peer.window));
    CHECK_FALSE(PostMessage(peer.window, WM_USER + 2, 0, 0));
}

TEST_CASE("a window inside that of another process is placed from there and dies with it")
{
    TheDesktop();
    auto parent = std::make_unique<TestWindow>(RECT{100, 100, 400, 400});
    parent->Show();
    Peer peer(*parent);
    CHECK(GetFirstChild(*parent) == peer.window);
    CHECK(GetWindowRect(peer.window).left == 110);
    CHECK(GetParent(peer.window) == *parent);
    CHECK(GetTopLevel(peer.window) == *parent);
    SetWindowPos(peer.window, nullptr, 20, 20, 100, 100, SWP_NOZORDER);
    // 100 for the parent's left edge, 20 inside it and 100 of width.
    CHECK(GetWindowRect(peer.window).right == 220);
    parent.reset();
    CHECK_FALSE(IsWindow(peer.window));
    CHECK(peer.AwaitEnd() == 0); // its own loop has heard of it
}
