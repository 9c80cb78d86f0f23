#include <doctest/doctest.h>

#include "tests/platform/WindowCase.h"

using namespace platform;
using desktop::WaitUntil;

namespace {

desktop::Desktop& Screen()
{
    static desktop::Desktop screen;
    return screen;
}

} // namespace

TEST_CASE("a window is created, shown, painted and clicked")
{
    auto& screen = Screen();
    TestWindow window({100, 100, 300, 250});
    CHECK(window.Order({WM_NCCREATE, WM_CREATE}) == std::vector<UINT>{WM_NCCREATE, WM_CREATE});
    CHECK_FALSE(IsWindowVisible(window));
    window.Show();
    CHECK(IsWindowVisible(window));
    CHECK(window.Last(WM_SIZE).lParam == MAKELPARAM(200, 150));

    CHECK(WaitUntil([&] { return screen.Look().At(150, 150) == 0x3DDBC4; }));
    CHECK(screen.Look().At(99, 99) != 0x3DDBC4);

    screen.Click({120, 130});
    CHECK(WaitUntil([&] { return window.Got(WM_LBUTTONUP); }));
    CHECK(window.Last(WM_LBUTTONDOWN).lParam == MAKELPARAM(20, 30));
    CHECK(window.Last(WM_LBUTTONDOWN).wParam == MK_LBUTTON);

    screen.Type(L"aÄж");
    CHECK(WaitUntil([&] { return window.Last(WM_CHAR).wParam == L'ж'; }));
    CHECK(window.Last(WM_KEYDOWN).hwnd == window);
}
