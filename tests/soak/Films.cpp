/*
 * Plays films and compares places and downloads with what the service and the local database hold.
 * BeginFilm clicks a poster and SeePlaying waits until the player's clock moves; PlayFilm joins
 * them, closes the player and then expects the place in the local history and at the service. GoOn
 * takes the latest entry from the service and expects the client to resume there. CheckPlaces and
 * CheckDownloads start no film: one looks at what was watched on a phone, the other at files and
 * unfinished tasks. Most of this looks the viewer up by run.signed_in, so that must be right
 * beforehand.
 */
#include "tests/soak/Checks.h"

#include <algorithm>

#include "platform/window/Window.h"
#include "tests/e2e/Pages.h"
#include "tests/e2e/StoredHistory.h"
#include "tests/support/Packages.h"
#include "utility/HttpClient.h"

using e2e::MiddleOf;
using e2e::WaitUntil;

namespace soak {

namespace {

// In parts, as an answer has a bound.
bool IsAsServed(const channel::DownloadTask& task)
{
    constexpr std::size_t part = 4 << 20;
    const std::string kept = packages::ReadFile(task.localPath);
    std::string log;
    std::string error;
    for (std::size_t at = 0; at < kept.size(); at += part) {
        // Both ends of a range count, hence the - 1: the second part is bytes=4194304-8388607. The
        // last range may reach past the end, and the answer is then just what is left. Of a 6 MiB
        // film kept to 5 MiB, the second answer has 2 MiB against 1, and they differ.
        const std::string range = "bytes=" + std::to_string(at) + "-" + std::to_string(at + part - 1);
        if (utility::net::CHttpClient().Get(task.downloadUrl, {{"Range", range}}, log, error).body !=
            kept.substr(at, part))
            return false;
    }
    // An empty file passes the loop without a request, so it is refused here.
    return !kept.empty();
}

// Where the service has the viewer in it; -1 for nowhere.
int PlaceKnown(Run& run, const std::string& film)
{
    const boost::json::object user = run.KnownUser("name", run.signed_in);
    const boost::json::value* entry = user.empty() ? nullptr : user.at("history").as_object().if_contains(film);
    return entry ? entry->at("progress").to_number<int>() : -1;
}

struct Left {
    e2e::Film film;
    int seconds = 0;
};

// As the service has it; a film without a name when there is none.
Left LastWatched(Run& run)
{
    const boost::json::object user = run.KnownUser("name", run.signed_in);
    // Refers into user, which must stay alive as long. The viewer must be known, or at() throws;
    // GoOn turns back before that.
    const boost::json::object& history = user.at("history").as_object();
    const auto time = [](const auto& entry) {
        return entry.value().at("timestamp").template to_number<std::int64_t>();
    };
    const auto last = std::ranges::max_element(history, {}, time);
    if (last == history.end())
        return {};
    return {e2e::FilmOf(run.viewer, last->key(), last->value().at("episodeNo").to_number<int>()),
            last->value().at("progress").to_number<int>()};
}

// Tells where it opens.
int SeeOpened(Run& run, const e2e::Film& film)
{
    Expect(e2e::WaitForPicture(run.viewer, film, 60000), "the film does not play");
    const RECT place = platform::GetWindowRect(run.Listed(kPlayer));
    Expect(place.right - place.left >= 800, "the film opens in a stamp");
    int began = 0;
    // Zero counts as no time yet, so what this returns is above zero even for a film that begins
    // at its start.
    Expect(WaitUntil([&] { return (began = e2e::ClockOf(run.viewer)) > 0; }, 20000), "the film has no time");
    return began;
}

void ClosePlayer(Run& run)
{
    Expect(e2e::ClosePlayer(run.viewer), "the player does not close");
}

} // namespace

e2e::Film BeginFilm(Run& run)
{
    // Counted before the click, so that a request for an earlier film can't pass for this one's.
    const int before = run.viewer.service.CountRequests(e2e::kAddresses);
    const auto is_there = [&] { return run.Seen("navigator_101").Has("checked"); }; // the page before has posters, too
    const auto go_up = [&] { // else the title bar lies over the middle of a poster that is half scrolled away
        const RECT page = run.Seen("navigator_101").Window().Place();
        run.viewer.screen.Wheel({(page.left + page.right) / 2, page.bottom - 100}, 30);
        return true;
    };
    // The order matters, and the first step that fails ends the chain: the page must have changed
    // before the wheel turns, and be at its top before a poster is clicked. go_up returns true
    // just to fit in.
    Expect(run.Click("navigator_101") && WaitUntil(is_there, 10000) && go_up() && run.Click("poster") &&
               run.viewer.service.WaitForRequest(e2e::kAddresses, before + 1),
           "a click plays no film");
    return e2e::LastFilm(run.viewer);
}

int SeePlaying(Run& run, const e2e::Film& film)
{
    int began = SeeOpened(run, film);
    const auto has_moved_on = [&] { return e2e::ClockOf(run.viewer) > began + 2; };
    // Either outcome will do here, so the result is not looked at; the check after it decides.
    WaitUntil([&] { return has_moved_on() || run.Seen("replay"); }, 20000);
    if (run.Click("replay", 0)) // it was left at the end of its free part
        began = 0;
    Expect(WaitUntil(has_moved_on, 20000), "the film stands still");
    return began;
}

// What was watched elsewhere stands at the service until somebody watches it on here, or deletes it.
void CheckPlaces(Run& run)
{
    const boost::json::array requests = run.Requests();
    for (const auto& [film, place] : run.watched) {
        const auto is_about_it = [&](const boost::json::value& request) {
            const std::string path(request.at("path").as_string());
            // One deletion after the phone's entry excuses whatever film it was about; a play
            // excuses its own film alone.
            return request.at("time").to_number<std::int64_t>() > place.time &&
                   (path.ends_with("/history/delBatch") ||
                    (path == e2e::kAddresses && serialize(request).find("contentId=" + film) != std::string::npos));
        };
        if (std::ranges::any_of(requests, is_about_it))
            continue;
        // Looked up by the email kept with the place, as somebody else may be signed in by now.
        const boost::json::value kept = run.KnownUser("email", place.email).at("history").at(film);
        Expect(kept.at("episodeNo") == place.episode && kept.at("progress") == place.seconds,
               film + " was left in episode " + std::to_string(place.episode) + " at " + std::to_string(place.seconds) +
                   " s on a phone; the service has " + serialize(kept));
    }
}

void CheckDownloads(Run& run)
{
    const boost::json::object user = run.KnownUser("name", run.signed_in);
    if (user.empty())
        return;
    const std::string id = boost::json::serialize(user.at("id"));
    std::vector<channel::DownloadTask> finished;
    CLocalData database(e2e::DatabaseFile());
    // Asked anew at each call, as downloads may finish while the rest is being checked.
    const auto is_all_there = [&] {
        std::vector<channel::DownloadTask> others;
        database.LoadDownloadTasksNotState(id, others);
        return others.empty();
    };
    database.LoadDownloadTasks(id, channel::DOWNLOAD_STATE_FINISHED, finished);
    for (const channel::DownloadTask& task : finished)
        Expect(IsAsServed(task), task.localPath + " is not what the service has");
    if (is_all_there())
        return;

    Expect(run.Click("main_download_btn") && run.Click("downloading"), "the downloads do not open");
    const auto on_disk = [] {
        return utility::fs::FileSystem::get_directory_size(utility::fs::FileSystem::get_video_dir());
    };
    const std::int64_t before = on_disk();
    const bool is_member = !MemberUntil(run, run.signed_in).empty();
    std::string says;
    const auto is_well = [&] {
        says = run.Seen("speed").Text();
        // For a member, growth of the whole video folder counts, whichever task it comes from, and
        // so do a finished list, a pause and a network failure that is told. Anybody else must be
        // told of the end or see the way to pay.
        return is_member
                   ? on_disk() > before || is_all_there() || says == "Paused" || says.starts_with("The network failed")
                   : says.starts_with("Your VIP has ended") || run.Seen("pay_btn"); // who asks for them is offered it
    };
    Expect(WaitUntil(is_well, 30000), "a download stands still and says: " + says);
}

void PlayFilm(Run& run)
{
    // Taken before the film starts, so that the row below can't be one from an earlier play.
    const std::string now = std::to_string(Now());
    const e2e::Film film = BeginFilm(run);
    const int began = SeePlaying(run, film);
    ClosePlayer(run);

    const std::string row = " FROM play_history WHERE SEASON_ID = " + film.id + " AND LOCAL_TIMESTAMP > " + now;
    int kept = 0;
    Expect(WaitUntil([&] { return (kept = e2e::AskDatabase("SELECT POSITION" + row)) > began; }, 10000),
           "a film that played on from " + std::to_string(began) + " s has " + std::to_string(kept) +
               " s in the history");
    int known = 0;
    // Both sides are read again at each try, since either may still change after the player has
    // closed. A film the service lacks gives -1.
    const auto agree = [&] { return (known = PlaceKnown(run, film.id)) == e2e::AskDatabase("SELECT POSITION" + row); };
    Expect(run.signed_in.empty() || WaitUntil(agree, 30000),
           "the history has the film at " + std::to_string(kept) + " s, the service at " + std::to_string(known));
}

// What was watched last, here or elsewhere, goes on where it was left.
void GoOn(Run& run)
{
    if (run.KnownUser("name", run.signed_in).empty())
        return;
    Expect(run.Click("main_history_btn") && run.Click("watch_history"), "the history does not open");
    Pause(1000); // that tells the service what it lacked
    Left last;
    const auto shows_it = [&] {
        // Read again at each try, as the service may learn of a later film meanwhile. An empty
        // history ends the wait as well.
        last = LastWatched(run);
        return last.film.name.empty() || run.Seen("title_text_1").Text().starts_with(last.film.name);
    };
    Expect(WaitUntil(shows_it, 30000), "the history does not begin with " + last.film.name);
    if (last.film.name.empty())
        return;
    const int before = run.viewer.service.CountRequests(e2e::kAddresses);
    Expect(run.Click("title_text_1"), "the history closes by itself");
    // A film that was watched elsewhere alone has no row here; its length is then 0, and the step
    // for watched films is passed over.
    const int length =
        e2e::AskDatabase("SELECT IFNULL(MAX(DURATION), 0) FROM play_history WHERE SEASON_ID = " + last.film.id);
    if (length > 0 && last.seconds >= length - 10) { // was watched to its end: the next one, if there is one
        Expect(run.viewer.service.WaitForRequest(e2e::kAddresses, before + 1), "a click plays no film");
        // Leaves seconds at 0, so the next film has to open within its first 10 seconds.
        last = {e2e::LastFilm(run.viewer)};
    }
    const int began = SeeOpened(run, last.film);
    // A film left at 60 s may open from 59 to 70, as the clock runs on before it is read.
    Expect(began >= last.seconds - 1 && began <= last.seconds + 10,
           "a film that was left at " + std::to_string(last.seconds) + " s goes on at " + std::to_string(began));
    SeePlaying(run, last.film);
    ClosePlayer(run);
}

} // namespace soak
