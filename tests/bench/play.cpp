// From the call that plays a film of the service to the first position that its window hears: the middle one of nine,
// each with a media player of its own. And how long a change from film to film holds its caller. Both for whole files
// and for films in pieces.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include "tests/player/Stage.h"
#include "tests/support/StandIn.h"

namespace {

double Middle(std::vector<double>& values)
{
    std::sort(values.begin(), values.end());
    return values[values.size() / 2] * 1000;
}

void MeasureFilms(const StandIn& service, const std::string& form, const std::string& name)
{
    Stage stage;
    std::vector<double> starts, changes;
    for (int play = 0; play < 9; ++play) {
        const std::string film =
            "https://" + service.Host() + "/films/lantern-tide/" + std::to_string(play % 3 + 1) + ".QUIBO_LD." + form;
        const int before = stage.times;
        starts.push_back(Seconds([&] {
            stage.player.Play(film);
            if (!desktop::WaitUntil([&] { return stage.times > before; }))
                std::abort();
        }));
        changes.push_back(Seconds([&] { stage.player.Play(film); }));
        stage.player.Stop();
        desktop::RunFor(50);
    }
    std::printf("play_%sto_first_time_ms %.0f ms\n", name.c_str(), Middle(starts));
    std::printf("change_%sfilm_ms %.0f ms\n", name.c_str(), Middle(changes));
}

} // namespace

int main()
{
    char folder[] = "/tmp/vemo-bench-XXXXXX";
    if (!mkdtemp(folder))
        return 1;
    for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
        setenv(name, folder, 1);
    {
        TheDesktop();
        StandIn service;
        MeasureFilms(service, "mkv", "");
        MeasureFilms(service, "m3u8", "pieces_");
    }
    std::filesystem::remove_all(folder);
}
