/*
 * Adds a tray icon while there is no tray, then brings up one tray that refuses icons and one that
 * accepts them, and checks that clicks reach the window and menu choices reach their callbacks.
 */
#include <doctest/doctest.h>

#include "platform/window/DesktopState.h"
#include "tests/desktop/Tray.h"
#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::Tray;
using desktop::WaitUntil;

TEST_CASE("the tray icon tells its window of clicks, and the tray may show its menu")
{
    TheDesktop();
    TestWindow window({100, 100, 200, 200});
    std::wstring chosen;
    AddTrayIcon(window, 3, 0x8068, "/nowhere.png", L"Vemo",
                {{L"Open", [&] { chosen = L"Open"; }}, {L"Çıkış", [&] { chosen = L"Çıkış"; }}});
    CHECK_FALSE(HasTray());
    {
        Tray tray(Tray::Mood::RefusesIcons);
        // Waits for the offer first, since HasTray would also be false before the tray was
        // noticed.
        CHECK(WaitUntil([&] { return tray.WasOffered(); }));
        CHECK_FALSE(HasTray());
    }
    Tray tray;
    CHECK(WaitUntil(HasTray)); // the icon has waited for it
    tray.Click();
    CHECK(WaitUntil([&] { return window.Last(0x8068).lParam == WM_LBUTTONUP; }));
    tray.RightClick();
    CHECK(WaitUntil([&] { return window.Last(0x8068).lParam == WM_RBUTTONUP; }));
    // wParam carries the icon's number and lParam the mouse message.
    CHECK(window.Last(0x8068).wParam == 3);
    CHECK(tray.ReadMenu() == std::vector<std::string>{"Vemo", "Open", "Çıkış"});
    // Entry 0 is the icon's own name and acts as a left click. The last message was a right click,
    // so the earlier left one cannot satisfy this wait.
    tray.Choose(0);
    CHECK(WaitUntil([&] { return window.Last(0x8068).lParam == WM_LBUTTONUP; }));
    tray.Choose(2);
    CHECK(WaitUntil([&] { return chosen == L"Çıkış"; }));
    RemoveTrayIcon(window, 3);
}
