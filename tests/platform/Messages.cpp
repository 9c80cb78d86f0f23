/*
 * Checks the message queue, calls between threads, timers and the end of loops with windows that
 * only receive messages. The test's own thread runs the loop, through WaitUntil, RunMessageLoop or
 * GetMessage, while other threads post or send to a window's handle. Several cases open a loop
 * inside a handler or a task, because an inner loop must neither swallow nor block what the outer
 * one waits for.
 */
#include <doctest/doctest.h>
#include <glib.h>

#include <atomic>
#include <thread>

#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::WaitUntil;

// All of this works without a display: a window that only receives messages needs none.
namespace {

class Receiver : public TestWindow {
public:
    Receiver() : TestWindow({}, 0, 0, 0, HWND_MESSAGE) {}
};

} // namespace

TEST_CASE("posted messages keep their order, from any thread")
{
    Receiver receiver;
    constexpr UINT count = 2000;
    // The handle is taken out before the thread starts, so the thread does not touch the receiver
    // itself.
    std::thread poster([&, window = HWND{receiver}] {
        for (UINT i = 0; i < count; ++i)
            PostMessage(window, WM_USER, i, -1);
    });
    CHECK(WaitUntil([&] { return receiver.Order({WM_USER}).size() == count; }));
    poster.join();
    // Each message carries its number, so a lost, doubled or swapped one breaks the count from 0
    // to 1999.
    UINT expected = 0;
    for (const MSG& message : receiver.messages) {
        if (message.message == WM_USER)
            REQUIRE(message.wParam == expected++);
    }
}

TEST_CASE("what waits for a dead window is given back")
{
    // Static, because a lambda without captures can still reach it; it therefore has to be set
    // back to zero by hand.
    static int freed;
    freed = 0;
    const auto dropped = [](WPARAM wParam, LPARAM) { freed += static_cast<int>(wParam); };
    HWND window;
    {
        Receiver receiver;
        window = receiver;
        CHECK(PostMessage(window, WM_USER, 1, 0, dropped));
    }
    CHECK(freed == 1);
    // A post that fails also gives its parameters back. The amounts 1 and 10 keep the two ways
    // apart: 1 after the window's death, 11 after this call.
    CHECK_FALSE(PostMessage(window, WM_USER, 10, 0, dropped));
    CHECK(freed == 11);
}

TEST_CASE("another thread waits until its message is handled, also inside a nested loop")
{
    Receiver receiver;
    std::atomic<LRESULT> result = 0;
    std::thread sender;
    receiver.handler = [&](UINT message, WPARAM wParam, LPARAM, LRESULT& answer) {
        if (message == WM_USER) {
            // The sender's message can be handled only by the loop on the next line, as this
            // handler has not returned yet. The inner call answers 21 * 2 = 42, which ends that
            // loop.
            sender = std::thread([&, window = HWND{receiver}] { result = SendMessage(window, WM_USER + 1, 21, 0); });
            WaitUntil([&] { return result != 0; }); // a modal window's loop
        }
        answer = static_cast<LRESULT>(wParam) * 2;
        return message >= WM_USER;
    };
    PostMessage(receiver, WM_USER, 0, 0);
    CHECK(WaitUntil([&] { return result == 42; }));
    sender.join();
}

TEST_CASE("a sender does not hang when the window dies or the loop ends")
{
    auto receiver = std::make_unique<Receiver>();
    const HWND window = *receiver;
    std::atomic<int> returned = 0;
    std::thread first([&] {
        CHECK(SendMessage(window, WM_USER, 0, 0) == 0);
        ++returned;
    });
    // Time for the thread to get into SendMessage. No loop runs here, so its message is still
    // unhandled when the window dies.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    receiver.reset();
    first.join();
    CHECK(returned == 1);

    Receiver other;
    PostQuitMessage(7);
    CHECK(RunMessageLoop() == 7);
    // This window is alive, but its loop has ended, so the call must come back with 0 instead of
    // waiting.
    std::thread second([&, handle = HWND{other}] {
        CHECK(SendMessage(handle, WM_USER, 0, 0) == 0);
        ++returned;
    });
    second.join();
    CHECK(returned == 2);
}

TEST_CASE("a timer repeats, starts again when it is set again, and ticks in the loop that it opens itself")
{
    Receiver receiver;
    int ticks = 0;
    receiver.handler = [&](UINT message, WPARAM id, LPARAM, LRESULT&) {
        // The first tick stays in here until the third has come, so ticks must arrive while their
        // own handler is still running.
        if (message == WM_TIMER && id == 1 && ++ticks == 1)
            WaitUntil([&] { return ticks >= 3; });
        return false;
    };
    SetTimer(receiver, 1, 20);
    CHECK(WaitUntil([&] { return ticks >= 4; }));
    KillTimer(receiver, 1);
    KillTimer(receiver, 99);
    const int before = ticks;
    SetTimer(receiver, 2, 150);
    // Set again every 60 ms, a timer of 150 ms never gets to its end, though the five rounds take
    // 300 ms together.
    for (int i = 0; i < 5; ++i) {
        desktop::RunFor(60);
        SetTimer(receiver, 2, 150);
    }
    CHECK(ticks == before);
    CHECK_FALSE(receiver.Last(WM_TIMER).wParam == 2);
    CHECK(WaitUntil([&] { return receiver.Last(WM_TIMER).wParam == 2; }));
}

TEST_CASE("the end of a window wakes every loop that waits for it")
{
    auto receiver = std::make_unique<Receiver>();
    const HWND window = *receiver;
    // The inner loop, run by a task, sees the wake first; the outer one must not miss it.
    g_idle_add(
        [](gpointer data) -> gboolean {
            auto& dying = *static_cast<std::unique_ptr<Receiver>*>(data);
            dying.reset();
            MSG message;
            CHECK(GetMessage(message));
            // The task must run once only, since a second run would wait in GetMessage with no
            // window left to end.
            return G_SOURCE_REMOVE;
        },
        &receiver);
    MSG message;
    while (IsWindow(window) && GetMessage(message))
        DispatchMessage(message);
    CHECK_FALSE(IsWindow(window));
}

TEST_CASE("WM_QUIT ends the loop after what was posted before, and an inner loop can hand it on")
{
    Receiver receiver;
    PostMessage(receiver, WM_USER, 1, 0);
    PostQuitMessage(3);
    // Posted after the quit and still handled before it: the handler for this message takes the 3
    // out in its own loop and posts 4, which the outer loop returns.
    PostMessage(receiver, WM_USER, 2, 0);
    receiver.handler = [&](UINT message, WPARAM wParam, LPARAM, LRESULT&) {
        MSG inner;
        if (message == WM_USER && wParam == 2) {
            CHECK_FALSE(GetMessage(inner));
            PostQuitMessage(4);
        }
        return false;
    };
    CHECK(RunMessageLoop() == 4);
    CHECK(receiver.Last(WM_USER).wParam == 2);
}
