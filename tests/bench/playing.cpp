// What the client costs while a film plays, beside the bare engine that plays the same film in a window of the same
// size: the share of one core that its own windows, timers and threads take.

#include <chrono>
#include <functional>
#include <thread>

#include "tests/bench/Measure.h"
#include "tests/e2e/Films.h"
#include "tests/player/Stage.h"

namespace {

constexpr int kMeasureMs = 15000;

double Percent(pid_t process, const std::function<void(int milliseconds)>& wait)
{
    const double before = bench::ProcessorSeconds(process);
    const auto start = std::chrono::steady_clock::now();
    wait(kMeasureMs);
    const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
    return 100 * (bench::ProcessorSeconds(process) - before) / passed.count();
}

void Sleep(int milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

std::string PlayedAddress(e2e::Viewer& viewer)
{
    const boost::json::value last = e2e::Ask(viewer, "requests?path=/films/*").as_array().back();
    return "https://" + viewer.service.Host() + boost::json::value_to<std::string>(last.at("path")) + "?" +
           boost::json::value_to<std::string>(last.at("query"));
}

} // namespace

int main()
{
    const bench::PrivateFolders folders;
    e2e::Viewer viewer;
    double client_percent = 0;
    RECT picture{};
    std::string film;
    {
        e2e::Client client;
        if (!e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer)))
            return 1;
        Sleep(5000); // the bars have hidden, the pictures of the side bar are there
        picture = viewer.reader.FindNow("picture").Place();
        film = PlayedAddress(viewer);
        client_percent = Percent(client.Id(), Sleep);
    }
    Stage stage(picture);
    stage.player.Play(film);
    if (!stage.IsPlaying())
        return 1;
    desktop::RunFor(5000);
    const double bare_percent = Percent(getpid(), desktop::RunFor);
    bench::Print("playing_cpu_percent", client_percent, "%");
    bench::Print("playing_cpu_extra_percent", client_percent - bare_percent, "%");
}
