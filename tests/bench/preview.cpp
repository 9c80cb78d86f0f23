// What a viewer feels of previews: from the moment when the resting mouse asks for one to its first picture, with the
// pop-up and the question to the service; and what a hundred of them leave behind in both processes.

#include <algorithm>
#include <chrono>
#include <thread>

#include "tests/bench/Measure.h"
#include "tests/e2e/Previews.h"

namespace {

using namespace std::chrono_literals;

constexpr int kWarmUp = 10;
constexpr int kPreviews = 110;
constexpr auto kRest = 400ms; // until the mouse counts as resting

struct Poster {
    POINT point;
    e2e::Film film;
    RECT picture;
};

// Negative when it does not come.
double MeasurePreview(e2e::Viewer& viewer, const Poster& poster)
{
    const auto asked = std::chrono::steady_clock::now() + kRest;
    viewer.screen.MoveMouse(poster.point);
    std::this_thread::sleep_until(asked);
    while (!e2e::HasRibbon(viewer, poster.picture, poster.film)) {
        if (std::chrono::steady_clock::now() > asked + 30s)
            return -1;
        std::this_thread::sleep_for(5ms);
    }
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - asked).count();
}

} // namespace

int main()
{
    const bench::PrivateFolders folders;
    e2e::Viewer viewer;
    e2e::Client client;
    const std::vector<POINT> points = e2e::PostersOfFirstRow(viewer);
    if (points.empty())
        return 1;
    // The stand-in makes a film when it is first read.
    std::vector<Poster> posters;
    for (const POINT point : {points[0], points[2]}) {
        const e2e::Film film = e2e::RestOnPoster(viewer, point);
        const std::optional<RECT> picture = e2e::WaitForPreview(viewer, film);
        if (!picture)
            return 1;
        posters.push_back({point, film, *picture});
        std::this_thread::sleep_for(3s);
    }

    std::vector<double> times;
    std::vector<double> memory;
    for (std::size_t done = posters.size(); done <= kPreviews; ++done) {
        if (!e2e::ClosePopup(viewer))
            return 1;
        std::this_thread::sleep_for(done == kWarmUp || done == kPreviews ? 3s : 200ms);
        const pid_t program = e2e::PreviewProgramOf(client);
        if (!program)
            return 1;
        if (done == kWarmUp || done == kPreviews)
            memory.push_back(bench::ResidentMegabytes(client.Id()) + bench::ResidentMegabytes(program));
        if (done < kPreviews && times.emplace_back(MeasurePreview(viewer, posters[done % 2])) < 0)
            return 1;
    }
    std::ranges::sort(times);
    bench::Print("preview_ms", times[times.size() / 2], "ms");
    bench::Print("preview_100_times_mb", memory.back() - memory.front(), "MB");
}
