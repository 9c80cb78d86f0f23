/*
 * Ends the X server under two open windows and checks that the message loop returns 1 and calls
 * the handler for the lost display. After that, calls for windows, clipboard, focus and capture
 * have to come back without a server, and a new window must fail with an error code.
 */
#include <doctest/doctest.h>

#include "tests/platform/TestWindow.h"

using namespace platform;

TEST_CASE("when the X server goes away the loop ends in order")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 100, 300, 300});
    TestWindow layered({100, 100, 300, 300}, 0x80808080, WS_POPUP, WS_EX_LAYERED, window);
    window.Show();
    layered.Show();
    // Something must be on the screen first, so that the server dies under windows that it really
    // knows.
    CHECK(desktop::WaitUntil([&] { return screen.ColorAt(200, 200) != 0; }));
    bool told = false;
    SetDisplayLostHandler([&] {
        told = true;
        CHECK(IsWindow(window)); // what is to be saved can still be asked
    });
    screen.KillServer();
    CHECK(RunMessageLoop() == 1);
    CHECK(told);

    // The way out goes through calls that find no server.
    for (TestWindow* left : {&window, &layered}) {
        InvalidateRect(*left, nullptr);
        UpdateWindow(*left);
        MoveWindow(*left, 5, 5, 50, 50, true);
        SetCursor(Cursor::Hand);
        SetClipboardText(L"x");
        GetClipboardText();
        GetCursorPos();
        SetFocus(*left);
        SetForegroundWindow(*left);
        SetCapture(*left);
        ReleaseCapture();
        ShowWindow(*left, SW_HIDE);
        ShowWindow(*left, SW_MAXIMIZE);
        GetFirstChild(*left);
    }
    TestWindow late({0, 0, 10, 10});
    CHECK(HWND{late} == nullptr);
    CHECK(LastCreateError() != 0);
}
