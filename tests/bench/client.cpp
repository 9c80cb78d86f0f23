// What a viewer feels of the client, with its service on the same machine and its pictures already drawn.

#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "tests/bench/Measure.h"
#include "tests/e2e/Viewer.h"

namespace {

using Clock = std::chrono::steady_clock;

double Milliseconds(Clock::duration time)
{
    return std::chrono::duration<double, std::milli>(time).count();
}

void Wait(int milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

// From the start of the process until the posters of the first page look as they stay.
double MeasureStart(e2e::Viewer& viewer)
{
    constexpr RECT posters{160 + 144, 90 + 815, 160 + 1570, 90 + 890};
    struct Look {
        double time;
        std::vector<std::uint32_t> pixels;
    };
    // A look is kept only if it differs from the one before, so the time of the last one is when
    // the posters took their final form. If they change at 300 and at 800 ms, the result is 800,
    // however long the watching goes on.
    std::vector<Look> looks;
    const Clock::time_point start = Clock::now();
    // Created after the clock is read, so that launching the process is part of the time.
    e2e::Client client;
    // The full four seconds are always watched, because a picture that seems finished may still
    // change.
    while (Clock::now() - start < std::chrono::seconds(4)) {
        std::vector<std::uint32_t> pixels = viewer.screen.Look(posters).pixels;
        if (looks.empty() || looks.back().pixels != pixels)
            looks.push_back({Milliseconds(Clock::now() - start), std::move(pixels)});
        Wait(5);
    }
    return looks.back().time;
}

} // namespace

int main()
{
    // Stands outside the inner block, so the viewer and the client are gone before their folders
    // are removed.
    const bench::PrivateFolders folders;
    {
        e2e::Viewer viewer;
        const std::filesystem::path album = folders.Path() / "XDG_DATA_HOME/vemo/album";
        MeasureStart(viewer); // the service draws the pictures
        // Without the album the client has to fetch its pictures again, while the service already
        // has them drawn. That makes the next start a cold one, and the five after it find the
        // album filled.
        std::filesystem::remove_all(album);
        bench::Print("start_cold_ms", MeasureStart(viewer), "ms");
        std::array<double, 5> warm;
        std::ranges::generate(warm, [&] { return MeasureStart(viewer); });
        std::ranges::sort(warm);
        // The middle one of the five sorted times, so a single slow start does not show.
        bench::Print("start_warm_ms", warm[warm.size() / 2], "ms");

        e2e::Client client;
        viewer.MainWindow();
        Wait(27000); // the banner has gone round once
        const double before = bench::ProcessorSeconds(client.Id());
        Wait(10000);
        // Seconds of work within ten seconds, times ten, are percent of one core: 0.5 seconds give
        // 5.
        bench::Print("idle_cpu_percent", (bench::ProcessorSeconds(client.Id()) - before) * 10, "%");
        for (int round = 0; round < 2; ++round)
            for (const char* channel :
                 {"navigator_103", "navigator_104", "navigator_105", "navigator_106", "navigator_107", "navigator_108",
                  "all_category_opt", "main_history_btn", "navigator_101"}) {
                viewer.Click(channel);
                Wait(1500);
            }
        viewer.Click("main_search_edit");
        viewer.screen.Type(L"the");
        viewer.screen.Key("Return");
        Wait(1500);
        bench::Print("memory_mb", bench::ResidentMegabytes(client.Id()), "MB");
    }
}
