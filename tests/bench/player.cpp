// What a viewer feels of the player: from the click on a poster to the picture, and what fifty films leave behind.

#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

#include "tests/bench/Measure.h"
#include "tests/e2e/Films.h"

namespace {

constexpr int kWarmUp = 10;
constexpr int kOpenings = 60;

void Wait(int milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

double MeasureClick(e2e::Viewer& viewer, const e2e::Film& film)
{
    const auto start = std::chrono::steady_clock::now();
    viewer.Click("poster");
    while (!e2e::Shows(viewer, film.colour))
        Wait(5);
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

} // namespace

int main()
{
    const bench::PrivateFolders folders;
    e2e::Viewer viewer;
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    if (film.id.empty() || !e2e::WaitForPicture(viewer, film))
        return 1;

    std::vector<double> clicks;
    double memory = 0;
    for (int opening = 0; opening < kOpenings; ++opening) {
        viewer.Click("close_player_btn");
        Wait(300);
        clicks.push_back(MeasureClick(viewer, film));
        Wait(300);
        if (opening == kWarmUp)
            memory = bench::ResidentMegabytes(client.Id());
    }
    std::ranges::nth_element(clicks, clicks.begin() + kOpenings / 2);
    bench::Print("click_to_picture_ms", clicks[kOpenings / 2], "ms");
    bench::Print("player_50_times_mb", bench::ResidentMegabytes(client.Id()) - memory, "MB");
}
