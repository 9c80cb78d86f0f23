/*
 * With DISPLAY set to a server that is not there, opening it and creating a window must fail,
 * while queries still answer and a message-only window still gets its timer.
 */
#include <doctest/doctest.h>

#include <cstdlib>

#include "tests/platform/TestWindow.h"

using namespace platform;

TEST_CASE("without a display there are no windows, but messages and timers")
{
    setenv("DISPLAY", ":4711", 1);
    CHECK_FALSE(OpenDisplay());
    TestWindow window({0, 0, 100, 100});
    CHECK(HWND{window} == nullptr);
    CHECK(LastCreateError() != 0);
    CHECK(Monitors().size() == 1);
    CHECK(GetClipboardText().empty());
    CHECK(FindWindow(L"Any", L"") == nullptr);

    TestWindow receiver({}, 0, 0, 0, HWND_MESSAGE);
    SetTimer(receiver, 1, 20);
    CHECK(desktop::WaitUntil([&] { return receiver.Got(WM_TIMER); }));
}
