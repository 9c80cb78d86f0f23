/*
 * Tests the life of windows on a real X display: creation, painting, destruction, handles, focus
 * and activation. What a call does to messages, focus and handles is checked as soon as it
 * returns. Pixels, clicks and keys travel through the X server, so these are waited for. Each test
 * makes its own windows and lets them go at its end, while the desktop is shared.
 */
#include <doctest/doctest.h>

#include <X11/Xlib.h>
#include <X11/extensions/XRes.h>

#include <filesystem>
#include <set>
#include <thread>

#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::WaitUntil;

TEST_CASE("a window is created, shown and painted")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 300, 250});
    CHECK(window.Order({WM_NCCREATE, WM_CREATE}) == std::vector<UINT>{WM_NCCREATE, WM_CREATE});
    CHECK_FALSE(IsWindowVisible(window));
    window.Show();
    CHECK(IsWindowVisible(window));
    // lParam holds the client size and not a position: 300 - 100 = 200 wide and 250 - 100 = 150
    // high.
    CHECK(window.Last(WM_SIZE).lParam == MAKELPARAM(200, 150));
    CHECK(WaitUntil([&] { return screen.ColorAt(150, 150) == 0x3DDBC4; }));
    CHECK(screen.ColorAt(99, 99) != 0x3DDBC4);

    window.SetColor(0xFFFF6B6B);
    UpdateWindow(window); // has painted when it returns; no loop is needed
    // Sleeps and handles no messages, so the new colour must come from the painting inside
    // UpdateWindow. The screen gets up to 200 times 10 ms to show it; (299, 249) is the last pixel
    // inside the window.
    for (int i = 0; i < 200 && screen.ColorAt(299, 249) != 0xFF6B6B; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    CHECK(screen.ColorAt(299, 249) == 0xFF6B6B);
}

TEST_CASE("a window that answers -1 to its creation does not exist")
{
    TheDesktop();
    HWND seen = nullptr;
    // The procedure below captures nothing, so it reaches the local variable through this static
    // pointer, which is set anew on each run.
    static HWND* seen_by_procedure;
    seen_by_procedure = &seen;
    const auto refuse = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        *seen_by_procedure = window;
        return message == WM_CREATE ? -1 : DefaultWindowProcedure(window, message, wParam, lParam);
    };
    CHECK(CreateWindow({L"Refuses", refuse}, L"", WS_POPUP, 0, {0, 0, 10, 10}, nullptr, nullptr) == nullptr);
    CHECK(LastCreateError() != 0);
    // The handle was real while the creation messages ran, and is dead once the creation has been
    // refused.
    CHECK(seen != nullptr);
    CHECK_FALSE(IsWindow(seen));
    // A dead parent makes the creation of a child fail too.
    CHECK(CreateWindow({L"Child"}, L"", WS_CHILD, 0, {}, seen, nullptr) == nullptr);
}

TEST_CASE("destroying a window takes its children and pop-ups along, its last message comes last")
{
    TheDesktop();
    TestWindow owner({100, 100, 400, 400});
    TestWindow child({10, 10, 50, 50}, 0xFFFFFFFF, WS_CHILD | WS_VISIBLE, 0, owner);
    // Made over the child, it belongs to the top-level window and outlives the child.
    TestWindow pop_up({120, 120, 200, 200}, 0xFFFFFFFF, WS_POPUP, 0, child);
    CHECK(GetParent(child) == owner);
    CHECK(GetOwner(child) == nullptr);
    CHECK(GetParent(pop_up) == owner);
    CHECK(GetTopLevel(child) == owner);

    std::vector<HWND> ends;
    for (TestWindow* window : {&owner, &child, &pop_up}) {
        window->handler = [&ends, window](UINT message, WPARAM, LPARAM, LRESULT&) {
            if (message == WM_NCDESTROY)
                ends.push_back(window->LastHandle());
            // Returning false lets the window procedure go on and clear handle_, so the
            // destructors at the end of the test do not destroy these windows again.
            return false;
        };
    }
    // Kept as a plain value, because owner converts to null once its window is gone.
    const HWND handle = owner;
    CHECK(DestroyWindow(owner));
    // The pop-up goes first, then the child, and the owner after both.
    CHECK(ends == std::vector{pop_up.LastHandle(), child.LastHandle(), handle});
    CHECK(owner.messages.back().message == WM_NCDESTROY);
    CHECK_FALSE(IsWindow(handle));
    CHECK_FALSE(DestroyWindow(handle));
    CHECK(SendMessage(handle, WM_USER, 0, 0) == 0);
    CHECK_FALSE(SetWindowPos(handle, nullptr, 0, 0, 5, 5, 0));
    CHECK_FALSE(ShowWindow(handle, SW_SHOW));
}

TEST_CASE("a window may delete its object inside its own handler")
{
    auto& screen = TheDesktop();
    auto window = std::make_unique<TestWindow>(RECT{200, 200, 400, 300});
    window->handler = [&](UINT message, WPARAM, LPARAM, LRESULT&) {
        if (message != WM_LBUTTONDOWN)
            return false;
        // Moved out first, so window is already null while the object dies. Destroying it sends
        // more messages into this handler, and they leave by the return false above.
        auto dying = std::move(window);
        dying.reset();
        // True is required here: the window procedure would otherwise go on to use the deleted
        // object.
        return true;
    };
    window->Show();
    CHECK(WaitUntil([&] { return screen.ColorAt(250, 250) == 0x3DDBC4; }));
    screen.Click({250, 250});
    CHECK(WaitUntil([&] { return !window; }));
    CHECK(WaitUntil([&] { return screen.ColorAt(250, 250) != 0x3DDBC4; }));
}

TEST_CASE("a handle is never given twice")
{
    TheDesktop();
    std::set<HWND> handles;
    for (int i = 0; i < 300; ++i) {
        // Both windows die at the end of each round, so a reused number would show up as a
        // duplicate. 300 rounds with an ordinary and a message-only window make 600 different
        // handles.
        TestWindow window({0, 0, 20, 20});
        TestWindow receiver({}, 0, 0, 0, HWND_MESSAGE);
        handles.insert({window, receiver});
    }
    CHECK(handles.size() == 600);
}

namespace {

// What the X server keeps for the process that this window belongs to.
int CountServerResources(HWND window)
{
    // Asks over a connection of its own, so the question adds nothing to the count. The handle is
    // the X id of the window, and any id of a client is enough to name that client.
    const std::unique_ptr<Display, decltype(&XCloseDisplay)> display(XOpenDisplay(nullptr), XCloseDisplay);
    int count = 0;
    XResType* types = nullptr;
    XResQueryClientResources(display.get(), reinterpret_cast<XID>(window), &count, &types);
    int all = 0;
    for (int i = 0; i < count; ++i)
        all += static_cast<int>(types[i].count);
    XFree(types);
    return all;
}

int CountDescriptors()
{
    // The iterator's own descriptor is in the list as well; it is there in every count, so
    // comparing two counts cancels it.
    const std::filesystem::directory_iterator all("/proc/self/fd");
    return static_cast<int>(std::distance(begin(all), end(all)));
}

} // namespace

TEST_CASE("windows leave nothing behind")
{
    TheDesktop();
    // Stays alive through the test, so there is a window to name the process by after the others
    // have gone.
    TestWindow witness({0, 0, 20, 20});
    const auto use_windows = [](int count) {
        for (int i = 0; i < count; ++i) {
            TestWindow window({100, 100, 300, 300}, 0xFF3DDBC4, WS_POPUP, WS_EX_LAYERED);
            TestWindow child({0, 0, 30, 30}, 0xFF3DDBC4, WS_CHILD | WS_VISIBLE, 0, window);
            window.Show();
            SetFocus(child);
            UpdateWindow(window);
            SetTimer(window, 1, 1000);
        }
        // Gives the destroyed windows time to finish what is still under way before anything is
        // counted.
        desktop::RunFor(200);
    };
    // A first small round pays for whatever is set up once and then kept. After it, 200 more
    // rounds must not raise the numbers.
    use_windows(5);
    const int resources = CountServerResources(witness);
    const int descriptors = CountDescriptors();
    use_windows(200);
    CHECK(CountServerResources(witness) <= resources);
    CHECK(CountDescriptors() == descriptors);
}

TEST_CASE("null and dead handles are borne by every call")
{
    TheDesktop();
    HWND dead;
    {
        TestWindow window({0, 0, 20, 20});
        // The value outlives the window, which is destroyed at the end of this block.
        dead = window;
    }
    for (const HWND window : {HWND{}, dead}) {
        CHECK_FALSE(IsWindow(window));
        CHECK_FALSE(IsWindowVisible(window));
        CHECK_FALSE(PostMessage(window, WM_USER, 0, 0));
        CHECK(GetWindowRect(window).right == 0);
        CHECK(GetWindowStyle(window) == 0);
        CHECK(GetWindowText(window).empty());
        CHECK(GetParent(window) == nullptr);
        CHECK(GetFirstChild(window) == nullptr);
        // From here on the calls give no result to check; the test is that they return.
        SetWindowText(window, L"x");
        SetFocus(dead);
        SetCapture(window);
        TrackMouseLeave(window);
        SetTimer(window, 1, 10);
        InvalidateRect(window, nullptr);
        UpdateWindow(window);
        ShowTooltip(window, L"x", 100);
        SetRoundCorners(window, {4, 4});
        EnableWindow(window, false);
        BringWindowToTop(window);
        SetForegroundWindow(window);
    }
    // Asking for a dead window in the foreground must not make it count as the foreground window.
    CHECK_FALSE(GetForegroundWindow() == dead);
}

TEST_CASE("the focus moves inside the call, and the new window has it already")
{
    auto& screen = TheDesktop();
    TestWindow top({100, 100, 400, 400});
    TestWindow first({0, 0, 100, 100}, 0xFFFFFFFF, WS_CHILD | WS_VISIBLE, 0, top);
    TestWindow second({100, 0, 200, 100}, 0xFFFFFFFF, WS_CHILD | WS_VISIBLE, 0, top);
    top.Show();
    SetFocus(first);
    HWND focus_seen = nullptr;
    first.handler = [&](UINT message, WPARAM, LPARAM, LRESULT&) {
        if (message == WM_KILLFOCUS)
            focus_seen = GetFocus();
        return false;
    };
    // The result is the window that had the focus before.
    CHECK(SetFocus(second) == first);
    // By the time the old window hears of its loss, GetFocus already names the new one.
    CHECK(focus_seen == second);
    CHECK(first.Last(WM_KILLFOCUS).wParam == reinterpret_cast<WPARAM>(HWND{second}));
    CHECK(second.Got(WM_SETFOCUS));

    // Real keys go where our focus is, not where the pointer is.
    CHECK(WaitUntil([&] {
        screen.Key("a");
        return second.Got(WM_KEYDOWN);
    }));
    CHECK_FALSE(first.Got(WM_KEYDOWN));
    CHECK_FALSE(top.Got(WM_KEYDOWN));

    SetFocus(first);
    first.handler = nullptr;
    DestroyWindow(first);
    // When the focused child is destroyed, the focus falls back to its parent.
    CHECK(GetFocus() == top);
}

TEST_CASE("late news of the window manager do not move the focus back")
{
    TheDesktop();
    TestWindow first({100, 100, 300, 300});
    TestWindow second({400, 100, 600, 300});
    first.Show();
    second.Show();
    // Clears what the two Show calls caused themselves, so anything recorded from here on comes
    // from later events.
    first.messages.clear();
    second.messages.clear();
    // Within this second the window manager may still report on the first window, although the
    // second is in front by now. Acting on that report would show as WM_ACTIVATE in the first or
    // WM_KILLFOCUS in the second.
    desktop::RunFor(1000);
    CHECK(GetForegroundWindow() == second);
    CHECK_FALSE(first.Got(WM_ACTIVATE));
    CHECK_FALSE(second.Got(WM_KILLFOCUS));
}

TEST_CASE("a click activates a window, a disabled owner passes that on to its dialog")
{
    auto& screen = TheDesktop();
    TestWindow owner({100, 100, 500, 500}, 0xFF0000FF);
    owner.Show();
    TestWindow other({600, 100, 800, 300}, 0xFF00FF00);
    other.Show();
    // Checked without waiting: showing a window activates it within the call.
    CHECK(GetForegroundWindow() == other);
    // The clicks below are real ones, so both windows must be on the screen first. The colours are
    // read without alpha: 0xFF is the owner's blue, 0xFF00 the other's green.
    CHECK(WaitUntil([&] { return screen.ColorAt(150, 150) == 0xFF && screen.ColorAt(650, 150) == 0xFF00; }));
    screen.Click({450, 450});
    CHECK(WaitUntil([&] { return GetForegroundWindow() == owner; }));
    CHECK(other.Last(WM_ACTIVATE).wParam == WA_INACTIVE);
    CHECK(other.Got(WM_KILLFOCUS));

    TestWindow dialog({200, 200, 300, 300}, 0xFFFFFFFF, WS_POPUP, 0, owner);
    dialog.Show();
    EnableWindow(owner, false);
    CHECK(WaitUntil([&] { return screen.ColorAt(250, 250) == 0xFFFFFF; }));
    // Takes the activation away from the dialog, so that its return below is a change that the
    // test can see.
    screen.Click({650, 150});
    CHECK(WaitUntil([&] { return GetForegroundWindow() == other; }));
    // Forgets the button press of the first click, which the owner received while it was enabled.
    owner.messages.clear();
    // This point is in the owner but outside the dialog's 200 to 300, so the click hits the
    // disabled window itself.
    screen.Click({450, 450});
    CHECK(WaitUntil([&] { return GetForegroundWindow() == dialog; }));
    CHECK_FALSE(owner.Got(WM_LBUTTONDOWN));
}
