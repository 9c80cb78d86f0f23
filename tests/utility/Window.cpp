/*
 * Places plain windows on a test desktop and checks where CenterShowWindow moves them, when a
 * window counts as visible and which points a rectangle holds.
 */
#include "utility/Window.h"

#include <doctest/doctest.h>

#include "platform/window/Window.h"
#include "tests/desktop/Desktop.h"

using namespace utility::window;

namespace {

HWND Create(const RECT& place, UINT style, HWND parent = nullptr)
{
    return platform::CreateWindow({L"Test"}, L"", style, 0, place, parent, nullptr);
}

bool IsAt(HWND window, const RECT& place)
{
    const RECT now = platform::GetWindowRect(window);
    return now.left == place.left && now.top == place.top && now.right == place.right && now.bottom == place.bottom;
}

} // namespace

TEST_CASE("Windows are centred on their owner, their parent or another window")
{
    desktop::Desktop screen(desktop::Kind::Bare);
    HWND owner = Create({100, 100, 901, 601}, WS_POPUP | WS_VISIBLE);
    HWND popup = Create({0, 0, 200, 100}, WS_POPUP, owner);
    HWND child = Create({0, 0, 101, 50}, WS_CHILD, owner);
    CHECK(IsWindowVisible(popup) == 0);
    CenterShowWindow(popup);
    // The owner's middle is (500.5, 350.5), so a popup of 200 by 100 would start at 400.5 and
    // 300.5; the halves are dropped.
    CHECK(IsAt(popup, {400, 300, 600, 400}));
    CHECK(IsWindowVisible(popup) == 1);
    CenterShowWindow(child);
    CHECK(IsAt(child, {450, 325, 551, 375}));

    HWND other = Create({0, 0, 100, 100}, WS_POPUP);
    CenterShowWindow(other, popup);
    // The second argument is the measure now: the popup's middle is (500, 350), less 50 each way
    // gives 450 and 300.
    CHECK(IsAt(other, {450, 300, 550, 400}));
    CenterShowWindow(other, nullptr);
    CenterShowWindow(nullptr);
    // A null on either side moves nothing.
    CHECK(IsAt(other, {450, 300, 550, 400}));

    platform::ShowWindow(owner, SW_HIDE);
    // The child's own state counts, even while its parent is hidden.
    CHECK(IsWindowVisible(child) == 1);
    platform::DestroyWindow(child);
    // A handle whose window is gone is answered with 0.
    CHECK(IsWindowVisible(child) == 0);
    CHECK(ShowTaskbarIcon(child, 1) == 0);
}

TEST_CASE("All edges of a rectangle belong to it")
{
    const RECT rectangle = {10, 10, 20, 30};
    CHECK(IsPtInRect({10, 10}, rectangle) == 1);
    // Right and bottom are inside too, unlike for the PtInRect of Windows.
    CHECK(IsPtInRect({20, 30}, rectangle) == 1);
    CHECK(IsPtInRect({21, 30}, rectangle) == 0);
    CHECK(IsPtInRect({20, 9}, rectangle) == 0);
}
