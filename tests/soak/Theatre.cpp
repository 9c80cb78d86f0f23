/*
 * Plays scenes around one film: it is left for a phone, switched to a quality that fails, or
 * interrupted by sleep. Each scene draws its choices, starts a film and sees it play before the
 * trouble begins. Afterwards the clock and the colour of the picture tell whether the same film
 * goes on. Downloaded films are found through the client's own database, so that a film on the
 * disk can be told from its colour as well.
 */
#include "tests/soak/Checks.h"
#include "tests/soak/Steps.h"

#include <algorithm>

#include "platform/window/Window.h"
#include "tests/e2e/Downloading.h"
#include "tests/e2e/Shopping.h"

using e2e::WaitUntil;

namespace soak {

namespace {

// Members of a rule without its braces, which ChooseLostQuality adds. The delay of 60 seconds
// outlasts the check there, so it counts as a stream that does not come.
constexpr const char* kLosses[] = {R"("path": "/films/*", "status": 404)", R"("path": "/films/*", "delay": 60000)",
                                   R"("path": "/films/*", "location": "https://127.0.0.1:1/")",
                                   R"("path": "/media/pc/getPlayInfo", "code": "B0001")"};

std::vector<e2e::Film> Downloaded(Run& run)
{
    const boost::json::object user = run.KnownUser("name", run.signed_in);
    std::vector<channel::DownloadTask> tasks;
    if (!user.empty())
        CLocalData(e2e::DatabaseFile())
            .LoadDownloadTasks(serialize(user.at("id")), channel::DOWNLOAD_STATE_FINISHED, tasks);
    std::vector<e2e::Film> films;
    // The last three digits of the episode's id are taken as its number: 7002 would give 2.
    for (const channel::DownloadTask& task : tasks)
        films.push_back(e2e::FilmOf(run.viewer, task.seasonId, std::atoi(task.episodeId.c_str()) % 1000));
    return films;
}

// One that the viewer has; a member gets it now if need be. A membership from elsewhere may only be known when the shop
// has opened in the download's place: then the next try gets it.
e2e::Film BeginDownloadedFilm(Run& run)
{
    // Does nothing when a finished download is there already. The clicks are not checked, because
    // the wait for the database tells whether the try has worked.
    for (int i = 0; i < 2 && Downloaded(run).empty(); ++i) {
        SeePlaying(run, BeginFilm(run));
        for (const char* button :
             {"download_btn", "download_quality_btn", "quality_QUIBO_LD", "download_episode_2", "start_download"})
            run.Click(button);
        CloseWindows(run);
        WaitUntil([&] { return !Downloaded(run).empty(); }, 60000);
    }
    for (const char* button : {"main_download_btn", "downloaded", "expand_sub_episodes", "play"})
        run.Click(button);
    const std::vector<e2e::Film> films = Downloaded(run);
    auto film = films.end();
    const auto shows = [&](const e2e::Film& one) { return e2e::Shows(run.viewer, one.colour); };
    // The list does not say which film was started, so it is known by its colour. Expect throws
    // when none matches, so film can be used below.
    Expect(WaitUntil([&] { return (film = std::ranges::find_if(films, shows)) != films.end(); }, 20000),
           "a downloaded film does not play");
    // The map holds what was watched on a phone and not here, and this film has now played here.
    run.watched.erase(film->id);
    return *film;
}

void PressPause(Run& run)
{
    run.Say("key space");
    run.viewer.screen.Key("space");
    Pause(1000);
}

// What played well plays on, or stands where the viewer has paused it.
void ExpectSameFilm(Run& run, const e2e::Film& film, bool is_paused, const std::string& after)
{
    // Read after the trouble, so time lost in it does not count. A paused film has to keep this
    // value for 3 seconds, then it is started again. From 42 the clock must reach at least 44
    // within 10 seconds, with the same colour showing.
    const int clock = e2e::ClockOf(run.viewer);
    if (is_paused) {
        Pause(3000);
        Expect(e2e::ClockOf(run.viewer) == clock, "a film that was paused plays " + after);
        PressPause(run);
    }
    Expect(WaitUntil([&] { return e2e::ClockOf(run.viewer) > clock + 1; }, 10000) &&
               e2e::Shows(run.viewer, film.colour),
           "a film that played well has stopped " + after);
}

} // namespace

// A film is paused here and watched on elsewhere, and then closed here.
void LeaveFilmToPhone(Run& run, Dice& dice)
{
    const int rest = dice.Pick({1000, 7000});
    // 0 closes by the keyboard, 1 ends the client and starts it again, and 2 leaves the closing to
    // CloseWindows, which runs in every case.
    const int end = dice.Below(3);
    const int episode = 1 + dice.Below(2);
    const int seconds = 60 + dice.Below(60);
    const e2e::Film film = BeginFilm(run);
    SeePlaying(run, film);
    PressPause(run);
    WatchByPhone(run, film.id, episode, seconds);
    Pause(rest);
    if (end == 0) {
        run.viewer.screen.Key("Alt+F4");
    } else if (end == 1) {
        run.Say("kill the client");
        run.client.reset();
        run.StartClient();
    }
    CloseWindows(run);
}

// Another quality is chosen, whose stream does not come.
void ChooseLostQuality(Run& run, Dice& dice)
{
    const std::string loss = dice.Pick(kLosses);
    const int choice = 1 + dice.Below(3);
    const bool is_paused = dice.Below(3) == 0;
    const e2e::Film film = BeginFilm(run);
    SeePlaying(run, film);
    // The newest request for a film is the stream that plays now, so this has to come after
    // SeePlaying and before another quality is chosen.
    const std::string now(e2e::Ask(run.viewer, "requests?path=/films/*").as_array().back().at("path").as_string());
    run.Say("only " + now + " is spared of " + loss);
    // The first rule names the current stream and has no effect; it stands before the loss, so
    // that only other streams are hit.
    run.viewer.service.Spoil(R"([{"path": ")" + now + R"("}, {)" + loss + "}]");
    if (is_paused)
        PressPause(run);
    Expect(e2e::ClickInPlayer(run.viewer, "definition_ctrl"), "there are no qualities");
    e2e::Choose(run.viewer, "definition_popup", choice);
    Pause(15000);
    ExpectSameFilm(run, film, is_paused, "for another quality that does not come");
}

void SleepInFilm(Run& run, Dice& dice)
{
    const int rest = dice.Pick({2000, 12000, 25000});
    // The dice come first in the condition, so a number is drawn for members and others alike and
    // the next draw stays the same.
    const bool is_downloaded = dice.Below(3) > 0 && !MemberUntil(run, run.signed_in).empty();
    const bool is_paused = dice.Below(3) == 0;
    const e2e::Film film = is_downloaded ? BeginDownloadedFilm(run) : BeginFilm(run);
    SeePlaying(run, film);
    if (is_paused)
        PressPause(run);
    run.Say("the machine sleeps");
    run.Sleep(rest);
    Pause(3000);
    ExpectSameFilm(run, film, is_paused, "as the machine slept");
}

} // namespace soak
