#pragma once

#include <cairo.h>

#include <algorithm>
#include <chrono>
#include <vector>

#include "ZQClient/ui/windows/SharedControls.h"
#include "tests/bench/Measure.h"
#include "tests/desktop/Desktop.h"
#include "tests/support/ClientThreads.h"
#include "uikit/controls/ScrollableBox.h"
#include "uikit/core/UiResources.h"
#include "uikit/core/Window.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

// What the benchmarks of pages share.
namespace bench {

// On the client's own threads, without which no picture would arrive and no card be made ahead. Ends the process.
[[noreturn]] inline void RunAsClient(void (*measure)())
{
    {
        const PrivateFolders folders;
        new desktop::Desktop(desktop::Kind::Full, {1600, 900}); // ends with the process
        ClientThreads::Start();
        ClientThreads::OnUi([measure] {
            ui::UiResources::Startup(utility::fs::FileSystem::GetCurrentProcessDirectory() + L"resources/",
                                     CreateSharedControl, false, L"themes/default", L"lang/en");
            measure();
        });
    }
    std::_Exit(0); // the worker threads never end
}

// A poster as the picture server sends it.
inline void DrawPoster(std::uint64_t number, const std::wstring& file)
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

// So many steps there and back, as a wheel moves it. The milliseconds within which 95 in 100 frames are drawn.
inline double MeasureScrolling(ui::ScrollableBox& list, int steps)
{
    std::vector<double> frames;
    for (const int step : {60, -60})
        for (int i = 0; i < steps; ++i) {
            const auto start = std::chrono::steady_clock::now();
            list.SetScrollPosY(list.GetScrollPos().cy + step);
            list.GetWindow()->Paint();
            frames.push_back(
                std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
            desktop::RunFor(8);
        }
    std::sort(frames.begin(), frames.end());
    return frames[frames.size() * 95 / 100];
}

} // namespace bench
