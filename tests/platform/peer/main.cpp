// The other process of the tests: a window that answers, or one that asks.
#include <cstdio>
#include <cstring>
#include <string>

#include "platform/window/Window.h"

using namespace platform;

namespace {

LRESULT Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_COPYDATA) {
        const auto* data = reinterpret_cast<COPYDATASTRUCT*>(lParam);
        return static_cast<LRESULT>(data->dwData + data->cbData);
    }
    if (message == WM_USER + 1)
        return static_cast<LRESULT>(wParam) - static_cast<LRESULT>(lParam);
    if (message == WM_USER + 2) // tells the sender by a message of its own
        PostMessage(reinterpret_cast<HWND>(wParam), WM_USER + 3, static_cast<WPARAM>(lParam), -5);
    if (message == WM_USER + 4)
        PostQuitMessage(0);
    return DefaultWindowProcedure(window, message, wParam, lParam);
}

} // namespace

// Without an argument it waits in a window of its own, with a handle it lies inside that window.
int main(int argc, char** argv)
{
    if (!OpenDisplay())
        return 1;
    AllowForeignMessages(WM_USER + 1, WM_USER + 4);
    const HWND parent = argc > 1 ? reinterpret_cast<HWND>(std::stoul(argv[1], nullptr, 16)) : nullptr;
    const UINT style = parent ? WS_CHILD | WS_VISIBLE : WS_POPUP;
    const HWND window = CreateWindow({L"VemoPeer", Handle}, L"Peer", style, 0, {10, 10, 60, 60}, parent, nullptr);
    if (!window)
        return 2;
    std::printf("%lX\n", reinterpret_cast<unsigned long>(window));
    std::fflush(stdout);
    MSG message;
    while (IsWindow(window) && GetMessage(message))
        DispatchMessage(message);
    return 0;
}
