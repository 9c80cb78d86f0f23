#pragma once

#include <cstdint>

// Native windows and the numbers that travel with their messages. The names and values are the ones that
// desktop toolkits of this family have always used; X11's own headers stay out of here.

struct NativeWindow; // never defined: a handle is only copied, compared and handed back

// A window. Its value is the X window's id, so it means the same in every process of the session; a handle
// is not used again while the process lives. Windows without a screen window have ids of our own.
using HWND = NativeWindow*;

using UINT = std::uint32_t;
using WPARAM = std::uintptr_t;
using LPARAM = std::intptr_t;
using LRESULT = std::intptr_t;

struct POINT {
    int x = 0;
    int y = 0;
};

struct SIZE {
    int cx = 0;
    int cy = 0;
};

struct RECT {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;
};

// With WM_GETMINMAXINFO; the receiver changes it in place. 0 in a track size means no limit.
struct MINMAXINFO {
    POINT ptMaxSize;
    POINT ptMaxPosition;
    POINT ptMinTrackSize;
    POINT ptMaxTrackSize;
};

// With WM_WINDOWPOSCHANGING, where the receiver may change it, and WM_WINDOWPOSCHANGED.
struct WINDOWPOS {
    HWND hwnd = nullptr;
    HWND hwndInsertAfter = nullptr;
    int x = 0;
    int y = 0;
    int cx = 0;
    int cy = 0;
    UINT flags = 0;
};

// With WM_NCCREATE and WM_CREATE.
struct CREATESTRUCT {
    void* lpCreateParams = nullptr;
    HWND hwndParent = nullptr;
    int x = 0;
    int y = 0;
    int cx = 0;
    int cy = 0;
    UINT style = 0;
    UINT dwExStyle = 0;
};

// With WM_COPYDATA; the bytes are valid only while the message is handled.
struct COPYDATASTRUCT {
    std::uintptr_t dwData = 0;
    std::uint32_t cbData = 0;
    const void* lpData = nullptr;
};

// A message as it comes out of the queue.
struct MSG {
    HWND hwnd = nullptr;
    UINT message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
};

constexpr std::uint16_t LOWORD(std::uintptr_t value)
{
    return static_cast<std::uint16_t>(value & 0xFFFF);
}
constexpr std::uint16_t HIWORD(std::uintptr_t value)
{
    return static_cast<std::uint16_t>((value >> 16) & 0xFFFF);
}
constexpr LPARAM MAKELPARAM(int low, int high)
{
    return static_cast<LPARAM>((static_cast<std::uint32_t>(high & 0xFFFF) << 16) |
                               static_cast<std::uint32_t>(low & 0xFFFF));
}
// The point in a mouse message's lParam: both halves are signed.
constexpr POINT PointFromLParam(LPARAM value)
{
    return {static_cast<std::int16_t>(LOWORD(static_cast<std::uintptr_t>(value))),
            static_cast<std::int16_t>(HIWORD(static_cast<std::uintptr_t>(value)))};
}
// The signed turn in a wheel message's wParam: 120 a notch, positive away from the user.
constexpr int WheelDelta(WPARAM value)
{
    return static_cast<std::int16_t>(HIWORD(value));
}
