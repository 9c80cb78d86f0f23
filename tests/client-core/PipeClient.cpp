/*
 * Checks the way to a running client that leads through its main window when no socket answers.
 * Child processes play the second starts: each is forked early, sleeps on a pipe until Send wakes
 * it, and returns the outcome as its exit code. The window procedure keeps the text, which the
 * test then compares.
 */
#include "ZQClient/pipe/PipeClient.h"

#include <doctest/doctest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "ZQClient/data/ipc/IPCMessage.h"
#include "platform/window/Window.h"
#include "tests/desktop/Desktop.h"

namespace {

std::string received;

LRESULT MainWindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message != WM_COPYDATA)
        return platform::DefaultWindowProcedure(window, message, wParam, lParam);
    const auto* data = reinterpret_cast<const COPYDATASTRUCT*>(lParam);
    // The sender's memory is valid only during this call, so the text is copied, by its length and
    // not up to a zero byte.
    received.assign(static_cast<const char*>(data->lpData), data->cbData);
    return received == "yes";
}

// A second start that waits for its sign. Made before this process talks to the X server.
class SecondStart {
public:
    explicit SecondStart(const char* message)
    {
        REQUIRE(pipe(ends_) == 0);
        process_ = fork();
        char sign;
        if (process_ == 0)
            _exit(read(ends_[0], &sign, 1) == 1 && SendToRunningInstance(message) ? 1 : 0);
    }

    bool Send()
    {
        REQUIRE(write(ends_[1], "g", 1) == 1);
        int status = -1;
        // This process owns the window the child is talking to, so it must not block in waitpid
        // while the answer is due.
        REQUIRE(desktop::WaitUntil([&] { return waitpid(process_, &status, WNOHANG) == process_; }));
        return WEXITSTATUS(status);
    }

private:
    int ends_[2];
    pid_t process_;
};

} // namespace

TEST_CASE("Where the socket does not answer, the main window gets the message")
{
    desktop::Desktop screen;
    SecondStart accepted("yes"), refused("no");
    REQUIRE(platform::CreateWindow({ipc::kMainWindowClass, MainWindowProcedure}, ipc::kMainWindowTitle, WS_POPUP, 0,
                                   {0, 0, 100, 100}, nullptr, nullptr));
    CHECK(accepted.Send());
    CHECK(received == "yes");
    // A refusal is the window's answer and no lost message: the text arrives all the same.
    CHECK_FALSE(refused.Send());
    CHECK(received == "no");
}
