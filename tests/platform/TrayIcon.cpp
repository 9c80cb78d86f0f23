#include <doctest/doctest.h>

#include "platform/window/DesktopState.h"
#include "tests/desktop/Tray.h"
#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::WaitUntil;

TEST_CASE("the tray icon tells its window of clicks")
{
    TheDesktop();
    TestWindow window({100, 100, 200, 200});
    CHECK_FALSE(AddTrayIcon(window, 3, 0x8068, "", L"Vemo")); // no tray
    CHECK_FALSE(HasTray());
    desktop::Tray tray;
    CHECK(HasTray());
    CHECK(WaitUntil([&] { return tray.HasIcon(); })); // the one that has waited for it
    tray.Click();
    CHECK(WaitUntil([&] { return window.Last(0x8068).lParam == WM_LBUTTONUP; }));
    tray.RightClick();
    CHECK(WaitUntil([&] { return window.Last(0x8068).lParam == WM_RBUTTONUP; }));
    CHECK(window.Last(0x8068).wParam == 3);
    CHECK(AddTrayIcon(window, 3, 0x8068, "/nowhere.png", L"Vemo"));
    RemoveTrayIcon(window, 3);
}
