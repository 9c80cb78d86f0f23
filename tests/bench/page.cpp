// Scrolling a channel page of twenty rows at 1600 x 900.

#include <cairo.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <vector>

#include "ZQClient/data/channel/ChannelPageStruct.h"
#include "ZQClient/data/http/PictureLoader.h"
#include "ZQClient/frame/browse/ChannelPageWindow.h"
#include "ZQClient/ui/cards/HCacheCardBox.h"
#include "ZQClient/ui/windows/SharedControls.h"
#include "platform/window/Window.h"
#include "tests/desktop/Desktop.h"
#include "uikit/controls/ListBox.h"
#include "uikit/core/UiResources.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

using utility::fs::FileSystem;

namespace {

constexpr int kRows = 20;
constexpr int kCards = 12;

// A poster as the picture server sends it.
void DrawPoster(std::uint64_t number, const std::wstring& file)
{
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 382, 534);
    cairo_t* cairo = cairo_create(surface);
    cairo_pattern_t* sky = cairo_pattern_create_linear(0, 0, 382, 534);
    cairo_pattern_add_color_stop_rgb(sky, 0, (number % 7) / 7.0, (number % 11) / 11.0, 0.6);
    cairo_pattern_add_color_stop_rgb(sky, 1, 0.1, (number % 5) / 5.0, (number % 3) / 3.0);
    cairo_set_source(cairo, sky);
    cairo_paint(cairo);
    cairo_surface_write_to_png(surface, utility::string::ws2s(file).c_str());
    cairo_pattern_destroy(sky);
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
}

// Its pictures lie in the cache already.
channel::ChannelPageStruct MakePage()
{
    std::filesystem::create_directories(FileSystem::get_album_cache_dir());
    channel::ChannelPageStruct page;
    for (int row = 0; row < kRows; ++row) {
        channel::HomeSectionStruct section;
        section.homeSectionId = row + 1;
        section.homeSectionName = L"Popular this week";
        section.homeSectionType = "VIDEO_RECOMMEND";
        for (int card = 0; card < kCards; ++card) {
            channel::AlbumStruct album;
            album.id = static_cast<std::uint64_t>(row * kCards + card + 1);
            album.title = L"A film with a long name " + std::to_wstring(album.id);
            album.score = 8.5F;
            album.imageUrl = "https://pictures/" + std::to_string(album.id) + ".png";
            DrawPoster(album.id, PictureCachePath(album.imageUrl));
            section.recommendContentVOList.push_back(album);
        }
        page.recommendItems.push_back(section);
    }
    return page;
}

} // namespace

int main()
{
    char home[] = "/tmp/vemo-bench-XXXXXX";
    setenv("HOME", mkdtemp(home), 1);
    setenv("XDG_DATA_HOME", home, 1);
    const desktop::Desktop screen(desktop::Kind::Full, {1600, 900});
    ui::UiResources::Startup(FileSystem::GetCurrentProcessDirectory() + L"resources/", CreateSharedControl, false,
                             L"themes/default", L"lang/en");

    auto* window = new CChannelPageWindow;
    window->Create(nullptr, L"page", WS_POPUP, 0, false, {0, 0, 1600, 900});
    window->ShowWindow();
    auto* list = dynamic_cast<ui::ListBox*>(window->FindControl(L"client"));
    window->LoadChannelPageData("1", MakePage(), false);
    for (ui::Control* row : list->GetItems())
        static_cast<CHCacheCardBox*>(row)->LayoutCards({190, 301}, 7);
    desktop::RunFor(2000);

    // There and back, as a wheel moves it.
    std::vector<double> frames;
    for (const int step : {60, -60})
        for (int i = 0; i < 130; ++i) {
            const auto start = std::chrono::steady_clock::now();
            list->SetScrollPosY(list->GetScrollPos().cy + step);
            window->Paint();
            frames.push_back(
                std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
            desktop::RunFor(8);
        }
    std::sort(frames.begin(), frames.end());
    std::printf("page_scroll_p95_ms %.2f ms\n", frames[frames.size() * 95 / 100]);
    std::fflush(stdout);
    std::filesystem::remove_all(home);
    std::_Exit(0); // the worker threads never end
}
