#include <doctest/doctest.h>
#include <vlc/vlc.h>

#include <cstdlib>
#include <filesystem>

#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::IsNear;
using desktop::WaitUntil;

namespace {

using Engine = std::unique_ptr<libvlc_instance_t, decltype(&libvlc_release)>;
using Player = std::unique_ptr<libvlc_media_player_t, decltype(&libvlc_media_player_release)>;

// A minute of plain blue, so that every pixel of it can be judged.
std::string MakeFilm()
{
    const std::string file = std::string(std::getenv("HOME")) + "/film.mp4";
    const std::string command =
        "ffmpeg -y -loglevel error -f lavfi -i color=0x0000FF:s=320x180:r=25:d=60 -pix_fmt yuv420p "
        "-c:v libx264 -preset ultrafast " +
        file;
    REQUIRE(std::system(command.c_str()) == 0);
    return file;
}

Player Play(libvlc_instance_t* engine, const std::string& file, HWND window)
{
    libvlc_media_t* media = libvlc_media_new_path(engine, file.c_str());
    Player player(libvlc_media_player_new_from_media(media), libvlc_media_player_release);
    libvlc_media_release(media);
    libvlc_media_player_set_xwindow(player.get(), static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(window)));
    libvlc_video_set_mouse_input(player.get(), 0);
    libvlc_video_set_key_input(player.get(), 0);
    REQUIRE(libvlc_media_player_play(player.get()) == 0);
    return player;
}

bool IsBlue(std::uint32_t color)
{
    return IsNear(color, 0x0000FE, 12);
}

// The hard case of this whole layer: a film that another library draws, a see-through window exactly over it, and a
// user who moves, resizes and hides what lies below.
void CheckFilm(UINT owners_style)
{
    auto& screen = TheDesktop();
    // Hardly there where the film is: the child has to be opaque by itself.
    const bool see_through = (owners_style & WS_EX_LAYERED) && !screen.IsBare();
    const std::uint32_t color = see_through ? 0x01000000 : 0xFF1C1E20;
    TestWindow owner({200, 150, 840, 540}, color, WS_POPUP, owners_style);
    TestWindow anchor({0, 30, 640, 390}, 0xFF000000, WS_CHILD | WS_CLIPCHILDREN | WS_VISIBLE, 0, owner);
    TestWindow cover({200, 180, 840, 540}, 0, WS_POPUP, WS_EX_LAYERED, owner);

    // The upper half of the cover is white at half strength, the lower half is empty but for an opaque bar.
    cover.handler = [&](UINT message, WPARAM, LPARAM, LRESULT&) {
        if (message != WM_PAINT)
            return false;
        const RECT area = GetClientRect(cover);
        cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, area.right, area.bottom);
        cairo_t* cairo = cairo_create(surface);
        cairo_set_source_rgba(cairo, 1, 1, 1, 0.5);
        cairo_rectangle(cairo, 0, 0, area.right, area.bottom / 2);
        cairo_fill(cairo);
        cairo_set_source_rgb(cairo, 1, 0, 0);
        cairo_rectangle(cairo, 0, area.bottom - 20, area.right, 20);
        cairo_fill(cairo);
        cairo_destroy(cairo);
        PresentSurface(cover, surface, area);
        cairo_surface_destroy(surface);
        return true;
    };
    owner.handler = [&](UINT message, WPARAM, LPARAM lParam, LRESULT& result) {
        if (message == WM_NCHITTEST) {
            const POINT point = ScreenToClient(owner, PointFromLParam(lParam));
            result = point.y < 30 ? HTCAPTION : HTCLIENT;
            return true;
        }
        if (message == WM_WINDOWPOSCHANGED && cover) {
            const RECT client = GetClientRect(owner);
            MoveWindow(anchor, 0, 30, client.right, client.bottom - 30, true);
            const RECT place = GetWindowRect(anchor);
            MoveWindow(cover, place.left, place.top, place.right - place.left, place.bottom - place.top, true);
        }
        return false;
    };
    owner.Show();
    ShowWindow(cover, SW_SHOWNOACTIVATE);

    // Where there is neither a frame nor a compositor, the half-transparent part is drawn opaque.
    const auto is_in_place = [&] {
        const RECT place = GetWindowRect(anchor);
        const auto picture = screen.Look();
        const int x = (place.left + place.right) / 2;
        const std::uint32_t veiled = picture.At(x, place.top + (place.bottom - place.top) / 4);
        const bool blended =
            screen.IsBare() && (owners_style & WS_EX_LAYERED) ? veiled == 0xFFFFFF : IsNear(veiled, 0x8080FF, 12);
        return blended && IsBlue(picture.At(x, place.top + (place.bottom - place.top) * 3 / 4)) &&
               picture.At(x, place.bottom - 10) == 0xFF0000;
    };

    const Engine engine(libvlc_new(0, nullptr), libvlc_release);
    REQUIRE(engine);
    const Player player = Play(engine.get(), MakeFilm(), anchor);
    CHECK(WaitUntil(is_in_place, 30000));

    screen.Drag({400, 160}, {520, 230});
    CHECK(WaitUntil([&] { return GetWindowRect(owner).left == 320; }));
    CHECK(WaitUntil(is_in_place));

    SetWindowPos(owner, nullptr, 0, 0, 800, 480, SWP_NOMOVE | SWP_NOZORDER);
    CHECK(WaitUntil(is_in_place));

    // The empty part leaves the mouse to the film's window.
    const RECT place = GetWindowRect(anchor);
    screen.Click({place.left + 50, place.top + (place.bottom - place.top) * 3 / 4});
    CHECK(WaitUntil([&] { return anchor.Got(WM_LBUTTONUP); }));
    desktop::RunFor(200); // the window manager brings the owner forward, and its pop-ups after it
    screen.Click({place.left + 50, place.top + 50});
    CHECK(WaitUntil([&] { return cover.Got(WM_LBUTTONUP); }));
    CHECK(WaitUntil(is_in_place)); // also after the owner was clicked

    SendMessage(owner, WM_SYSCOMMAND, SC_MINIMIZE, 0);
    CHECK(WaitUntil([&] {
        const auto picture = screen.Look();
        return !IsBlue(picture.At(place.left + 50, place.bottom - 60)) &&
               picture.At(place.left + 50, place.bottom - 10) != 0xFF0000;
    }));
    ShowWindow(owner, SW_RESTORE);
    CHECK(WaitUntil(is_in_place));
    libvlc_media_player_stop(player.get());
}

} // namespace

TEST_CASE("a half-transparent pop-up stays over a playing film")
{
    CheckFilm(0);
}

TEST_CASE("the desktop does not show through a film in a layered window")
{
    CheckFilm(WS_EX_LAYERED);
}
