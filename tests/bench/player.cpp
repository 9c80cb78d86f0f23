// What a viewer feels of the player: from the click on a poster to the picture, from a key to another place in the
// film, and what fifty films leave behind.

#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

#include "player/VLCPlayer.h"
#include "tests/bench/Measure.h"
#include "tests/desktop/OtherProgram.h"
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

// While it pauses, only the seek changes the picture's clock.
double MeasureSeek(e2e::Viewer& viewer)
{
    const RECT player = platform::GetWindowRect(platform::FindWindow(L"ZQClientPlayerUI", L""));
    const RECT clock{player.left + 1000, player.top + 150, player.left + 1270, player.top + 270};
    const std::vector<std::uint32_t> before = viewer.screen.Look(clock).pixels;
    const auto start = std::chrono::steady_clock::now();
    viewer.screen.Key("Right");
    double passed = 0;
    while (passed < 5000 && viewer.screen.Look(clock).pixels == before) {
        Wait(5);
        passed = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    }
    return passed;
}

// Per cent of one core.
struct Load {
    double program = 0;
    double server = 0;
};

// While the film plays in full, and the controls have gone.
Load MeasureLoad(pid_t program)
{
    constexpr int seconds = 8;
    const pid_t server = desktop::OtherProgram().ServerProcess();
    Wait(8000);
    const Load before{bench::ProcessorSeconds(program), bench::ProcessorSeconds(server)};
    Wait(seconds * 1000);
    return {(bench::ProcessorSeconds(program) - before.program) * 100 / seconds,
            (bench::ProcessorSeconds(server) - before.server) * 100 / seconds};
}

// The same engine in a window of the player's size that shows nothing else and, being a drop-down, has no frame.
int PlayAlone(const std::string& film)
{
    platform::WindowClass window_class{.name = L"bare"};
    const HWND window = platform::CreateWindow(window_class, L"", WS_POPUP, WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE,
                                               {160, 90, 1760, 990}, nullptr, nullptr);
    platform::ShowWindow(window, SW_SHOW);
    player::VLCPlayer engine;
    engine.Init(window, {}, true, 70);
    engine.Play("file://" + film);
    return platform::RunMessageLoop();
}

Load MeasureExtraLoad(const std::filesystem::path& folder)
{
    const std::string film = folder / "film.mkv";
    const std::string command = "ffmpeg -y -loglevel error -f lavfi -i testsrc2=s=1920x1080:r=25:d=30 -pix_fmt yuv420p "
                                "-c:v libx264 -preset ultrafast " +
                                film;
    if (std::system(command.c_str()) != 0)
        return {-1, -1};
    Load alone;
    {
        e2e::Program bare("bench-player", {"--play", film});
        alone = MeasureLoad(bare.Id());
    }
    e2e::Client client({"--mode=fsopen", "--file=" + film});
    const Load whole = MeasureLoad(client.Id());
    return {whole.program - alone.program, whole.server - alone.server};
}

double Middle(std::vector<double> values)
{
    std::ranges::nth_element(values, values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2));
    return values[values.size() / 2];
}

} // namespace

int main(int count, char** arguments)
{
    if (count == 3)
        return PlayAlone(arguments[2]);
    const bench::PrivateFolders folders;
    e2e::Viewer viewer;
    const Load extra = MeasureExtraLoad(folders.Path());
    bench::Print("playing_cpu_extra_percent", extra.program, "%");
    bench::Print("playing_server_extra_percent", extra.server, "%");

    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    if (film.id.empty() || !e2e::WaitForPicture(viewer, film))
        return 1;

    std::vector<double> clicks;
    std::vector<double> memory; // with the player closed: what a film needs depends on where it plays
    for (int opening = 0; opening <= kOpenings; ++opening) {
        viewer.Click("close_player_btn");
        if (opening == kWarmUp || opening == kOpenings) {
            Wait(2000);
            memory.push_back(bench::ResidentMegabytes(client.Id()));
        }
        Wait(300);
        clicks.push_back(MeasureClick(viewer, film));
        Wait(300);
    }
    bench::Print("click_to_picture_ms", Middle(clicks), "ms");
    bench::Print("player_50_times_mb", memory.back() - memory.front(), "MB");

    viewer.screen.Key("space");
    Wait(4000); // the controls have gone
    std::vector<double> seeks;
    for (int seek = 0; seek < 9; ++seek) {
        seeks.push_back(MeasureSeek(viewer));
        Wait(1000);
    }
    bench::Print("seek_ms", Middle(seeks), "ms");
}
