/*
 * Puts real windows on a test desktop and judges them by the colours on the screen and by the
 * messages that the windows record. It covers blending by alpha, a compositor that ends and
 * returns, round corners and tooltips. The screen answers in its own time, so an expected colour
 * or message is mostly polled with WaitUntil, and recorded messages are cleared before a click
 * whose effect must not be mixed up with earlier ones.
 */
#include <doctest/doctest.h>

#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::IsNear;
using desktop::WaitUntil;

namespace {

// A picture whose left half is empty, whose middle is a quarter opaque and whose right is opaque white.
void PresentStripes(HWND window, std::uint8_t alpha = 255)
{
    // For a client area 400 wide, columns 0 to 199 stay empty, 200 to 299 are a quarter opaque and
    // 300 to 399 are opaque.
    const RECT area = GetClientRect(window);
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, area.right, area.bottom);
    cairo_t* cairo = cairo_create(surface);
    cairo_set_source_rgba(cairo, 1, 1, 1, 0.25);
    cairo_rectangle(cairo, area.right / 2, 0, area.right / 4, area.bottom);
    cairo_fill(cairo);
    cairo_set_source_rgb(cairo, 1, 1, 1);
    // The width reaches past the surface; cairo clips it there, so no column is lost to rounding.
    cairo_rectangle(cairo, area.right * 3 / 4, 0, area.right, area.bottom);
    cairo_fill(cairo);
    cairo_destroy(cairo);
    PresentSurface(window, surface, area, alpha);
    cairo_surface_destroy(surface);
}

} // namespace

TEST_CASE("a layered window is blended by its alpha and see-through to the mouse where it is empty")
{
    auto& screen = TheDesktop();
    TestWindow below({100, 100, 500, 400}, 0xFF000000);
    below.Show();
    TestWindow layered({100, 100, 500, 400}, 0, WS_POPUP, WS_EX_LAYERED, below);
    // The handler holds this by reference, so a new value shows at the next WM_PAINT.
    std::uint8_t alpha = 255;
    layered.handler = [&](UINT message, WPARAM, LPARAM, LRESULT&) {
        if (message == WM_PAINT)
            PresentStripes(layered, alpha);
        return message == WM_PAINT;
    };
    ShowWindow(layered, SW_SHOWNOACTIVATE);
    CHECK(WaitUntil([&] {
        const auto picture = screen.Look();
        // The three points are columns 50, 250 and 350 of the picture. A quarter of white over
        // black is 255 / 4, about 0x40.
        return picture.At(150, 150) == 0 && IsNear(picture.At(350, 150), 0x404040) && picture.At(450, 150) == 0xFFFFFF;
    }));
    below.messages.clear();
    layered.messages.clear();
    screen.Click({150, 150});
    CHECK(WaitUntil([&] { return below.Got(WM_LBUTTONUP); }));
    screen.Click({450, 150});
    CHECK(WaitUntil([&] { return layered.Got(WM_LBUTTONUP); }));
    // One release in the lower window shows that the second click did not fall through the opaque
    // part as well.
    CHECK(below.Order({WM_LBUTTONUP}).size() == 1);

    alpha = 128;
    InvalidateRect(layered, nullptr);
    // White at 128 of 255 over black gives 0x80 in each channel.
    CHECK(WaitUntil([&] { return IsNear(screen.ColorAt(450, 150), 0x808080); }));

    SetWindowExtendedStyle(layered, WS_EX_LAYERED | WS_EX_TRANSPARENT);
    below.messages.clear();
    desktop::RunFor(200);
    // The picture is opaque here, so it is the WS_EX_TRANSPARENT style that lets this click
    // through.
    screen.Click({450, 160});
    CHECK(WaitUntil([&] { return below.Got(WM_LBUTTONUP); }));
}

TEST_CASE("a compositor may end and come back")
{
    auto& screen = TheDesktop();
    if (screen.IsBare())
        return;
    TestWindow below({100, 100, 300, 300}, 0xFF000000);
    below.Show();
    // White at 60 per cent. It reaches out of the frame, so it is the desktop's to blend.
    TestWindow layered({100, 100, 350, 300}, 0x99999999, WS_POPUP, WS_EX_LAYERED, below);
    ShowWindow(layered, SW_SHOWNOACTIVATE);
    CHECK(WaitUntil([&] { return IsNear(screen.ColorAt(200, 200), 0x999999); }));
    screen.KillCompositor();
    // The colour is premultiplied: 0x99 in each channel with an alpha of 0x99 is pure white, which
    // shows in full once nobody blends it.
    CHECK(WaitUntil([&] { return IsNear(screen.ColorAt(200, 200), 0xFFFFFF); }));
    CHECK_FALSE(HasCompositor());
    screen.StartCompositor();
    CHECK(WaitUntil([&] { return IsNear(screen.ColorAt(200, 200), 0x999999); }));
}

TEST_CASE("round corners let the mouse and the eye through")
{
    auto& screen = TheDesktop();
    TestWindow window({600, 100, 700, 200});
    SetRoundCorners(window, {40, 40});
    window.Show();
    CHECK(WaitUntil([&] { return screen.ColorAt(650, 150) == 0x3DDBC4; }));
    CHECK(screen.ColorAt(601, 101) != 0x3DDBC4);
    CHECK(screen.ColorAt(698, 198) != 0x3DDBC4);
    // The middle of the left edge lies beyond the curves and must stay filled, unlike the corners.
    CHECK(screen.ColorAt(600, 150) == 0x3DDBC4);
    SetRoundCorners(window, {});
    CHECK(WaitUntil([&] { return screen.ColorAt(601, 101) == 0x3DDBC4; }));
}

TEST_CASE("a tooltip shows near the pointer and takes no mouse")
{
    auto& screen = TheDesktop();
    TestWindow window({100, 450, 500, 700});
    window.Show();
    CHECK(WaitUntil([&] { return screen.ColorAt(150, 500) == 0x3DDBC4; }));
    screen.MoveMouse({200, 500});
    CHECK(WaitUntil([&] { return window.Got(WM_MOUSEMOVE); }));
    ShowTooltip(window, L"A long line that does not fit into the width\r\nand a second", 120);
    CHECK(WaitUntil([&] { return screen.ColorAt(203, 530) == 0x26292C; }));
    window.messages.clear();
    // This point is within the tooltip, yet the release has to arrive in the window under it.
    screen.Click({210, 535});
    CHECK(WaitUntil([&] { return window.Got(WM_LBUTTONUP); }));
    HideTooltip(window);
    CHECK(WaitUntil([&] { return screen.ColorAt(203, 530) == 0x3DDBC4; }));
}
