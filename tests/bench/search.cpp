// From Return in the search box until the first results stand with their posters, which come from the service.

#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

#include "tests/bench/Measure.h"
#include "tests/e2e/Viewer.h"

namespace {

using Clock = std::chrono::steady_clock;

// The first search of a new client, until the column of posters looks as it stays; negative without results.
double MeasureSearch(e2e::Viewer& viewer)
{
    e2e::Client client;
    if (!viewer.MainWindow() || !viewer.reader.Find("poster", 20000) || !viewer.Click("main_search_edit"))
        return -1;
    const RECT box = viewer.reader.Find("search_parent_box").Place();
    const RECT posters{box.left, box.bottom + 70, box.left + 170, box.bottom + 800};
    viewer.screen.Type(L"lantern");
    std::this_thread::sleep_for(std::chrono::seconds(3));

    std::vector<std::uint32_t> before = viewer.screen.Look(posters).pixels;
    const Clock::time_point start = Clock::now();
    Clock::time_point changed = start;
    viewer.screen.Key("Return");
    while (Clock::now() - changed < std::chrono::seconds(3)) {
        if (std::vector<std::uint32_t> pixels = viewer.screen.Look(posters).pixels; pixels != before) {
            before = std::move(pixels);
            changed = Clock::now();
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(3));
    }
    return viewer.reader.Find("title_txt") ? std::chrono::duration<double, std::milli>(changed - start).count() : -1;
}

} // namespace

int main()
{
    const bench::PrivateFolders folders;
    e2e::Viewer viewer;
    MeasureSearch(viewer); // the service draws the pictures
    std::vector<double> times;
    for (int round = 0; round < 3; ++round) {
        std::filesystem::remove_all(folders.Path() / "XDG_DATA_HOME/vemo/search");
        times.push_back(MeasureSearch(viewer));
    }
    std::ranges::sort(times);
    if (times.front() < 0)
        return 1;
    bench::Print("search_ms", times[1], "ms");
}
