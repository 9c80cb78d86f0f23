/*
 * Checks which of two places in a film wins, the one reached on this computer or the one the
 * service tells of, and what the watch history keeps. The first test leads one FilmPlace through a
 * clock that is corrected, through deletions and changes of viewer; the second plays a table of
 * events, each case on a fresh Evening. Both work on the one history of the process, on the UI
 * thread, and let time pass by adding to machine_slept instead of waiting. Each step builds on the
 * ones before, so their order can't be changed freely.
 */
#include "ZQClient/data/local/FilmPlace.h"

#include <doctest/doctest.h>

#include <functional>

#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/local/LocalData.h"
#include "tests/support/ClientThreads.h"
#include "tests/support/FakeViewer.h"
#include "tests/support/MachineSleep.h"
#include "utility/Time.h"

using channel::HistoryAlbumStruct;

namespace {

// The first stands for a film that goes on where it is, the second for an album the history does
// not know. They share a number but are not compared with each other.
constexpr int kHere = -1;
constexpr int kNowhere = -1;

WatchHistory& History()
{
    return CLocalData::GetInstance().GetWatchHistory();
}

// 0 signs out. The history follows last, when id and token are already those of the new viewer.
// The viewer is never deleted, as its address stays registered.
void SignIn(std::uint64_t id)
{
    static FakeViewer& viewer = *new FakeViewer;
    CInterfaceComponent::GetInstance().Register("login", &viewer);
    viewer.id = id;
    viewer.token = id ? "token" : "";
    History().FollowViewer();
}

HistoryAlbumStruct Place(const std::string& album, int progress)
{
    HistoryAlbumStruct place;
    place.contentId = album;
    place.progress = progress;
    return place;
}

// As the service tells of it.
void WatchElsewhere(HistoryAlbumStruct place, std::uint64_t timestamp)
{
    place.timestamp = timestamp;
    place.state = channel::HISTORY_STATE_FROM_SERVICE;
    History().Put(place);
}

std::uint64_t ServiceTime()
{
    return CZQClientEnvManager::GetInstance().GetServerTimestamp();
}

int PlaceOf(const std::string& album)
{
    return History().Find(album) ? History().Find(album)->progress : kNowhere;
}

// A film here, and what becomes of it. All is told in seconds.
struct Evening {
    FilmPlace film;
    // What the player would save next. It can be ahead of the history, as Steps changes it without
    // saving.
    HistoryAlbumStruct here = Place("film", 0);
};
using Event = std::function<void(Evening& evening)>;

// Moved comes before Save because a place is as old as the moment it was reached, not as the
// moment it was saved.
Event Plays(int to) // and is paused
{
    return [=](Evening& evening) {
        evening.film.Moved();
        evening.here.progress = to;
        evening.film.Save(evening.here);
    };
}

// Four minutes are 48 saves of 5 seconds each, so a film at 100 ends at 340.
Event PlaysFor(int minutes) // it is saved every five seconds
{
    return [=](Evening& evening) {
        for (int saves = 0; saves < minutes * 12; ++saves)
            Plays(evening.here.progress + 5)(evening);
    };
}

// Nothing is saved here; the save at the end of each case brings the step into the history.
Event Steps(int by)
{
    return [=](Evening& evening) {
        evening.film.Stepped();
        evening.here.progress += by;
    };
}

Event Waits(int seconds)
{
    return [=](Evening&) { machine_slept += seconds; };
}

Event PhonePlays(int to)
{
    // The seconds before and after keep the phone's place apart in time from what happens around
    // it.
    return [=](Evening&) {
        machine_slept += 1;
        WatchElsewhere(Place("film", to), ServiceTime());
        machine_slept += 1;
    };
}

// And the service tells where they are.
Event SignsIn(int place)
{
    // The service's place is an hour old. It has to be in the history before TakeAlong, which
    // weighs what was watched signed out against it.
    return [=](Evening&) {
        SignIn(7);
        WatchElsewhere(Place("film", place), ServiceTime() - 3'600'000);
        History().TakeAlong();
    };
}

void Clears(Evening&)
{
    History().Delete([](const auto&) { return true; });
    // Whatever is played next is then later than the deletion.
    machine_slept += 1;
}

} // namespace

TEST_CASE("of two places in a film the newer counts, whatever this computer's clock says")
{
    constexpr std::uint64_t hour = 3'600'000;
    ClientThreads::Start();
    ClientThreads::OnUi([] {
        SignIn(0);
        WatchHistory& history = History();
        const auto time = [&](const std::string& album) {
            return static_cast<std::int64_t>(history.Find(album)->timestamp);
        };
        FilmPlace film;
        const auto pause = [] { machine_slept += 1; }; // what follows is later
        const auto save = [&](const std::string& album, int progress) { film.Save(Place(album, progress)); };
        const auto watch = [&](const std::string& album, int progress) {
            pause();
            film.Moved();
            save(album, progress);
        };

        // The clock is eight hours ahead, as the service tells after the first film, and was so the last time.
        const std::uint64_t wrong = utility::time::GetCurrentTimestampInMS();
        const std::int64_t right = wrong - 8 * hour;
        // An hour ahead even of the wrong clock, so nine hours ahead of the right one. Once the
        // time is known, such a record is drawn back to the present.
        HistoryAlbumStruct earlier = Place("earlier", 5);
        earlier.timestamp = wrong + hour;
        history.Put(earlier);
        CHECK(history.Write());
        WatchElsewhere(Place("resumed", 50), wrong - hour);
        watch("resumed", 60);
        film.Moved();
        machine_slept += 3600;
        save("offline", 10);
        CZQClientEnvManager::GetInstance().SetServerTime(right);
        history.OnTimeKnown();
        // The place was reached before the hour of sleep and saved after it. It is dated by when
        // it was reached, hence an hour before the time the service tells.
        CHECK(std::abs(time("offline") - (right - std::int64_t{hour})) < 1000);
        CHECK(std::abs(time("earlier") - right) < 1000);
        CHECK(PlaceOf("resumed") == 60);

        watch("film", 10);
        HistoryAlbumStruct faster = *history.Find("film");
        faster.progress = 11; // the engine's last word
        faster.rate = 2;      // chosen in the pause
        // No Moved since the last save, so the progress of 11 is passed over while the new rate is
        // taken.
        film.Save(faster);
        CHECK(PlaceOf("film") == 10);
        CHECK(history.Find("film")->rate == 2);
        film.Moved();
        pause(); // the machine falls asleep
        const std::int64_t by_phone = ServiceTime();
        WatchElsewhere(Place("film", 500), by_phone);
        pause();
        // 12 was reached before the phone came to 500, and saving it late makes it no newer.
        save("film", 12);
        CHECK(PlaceOf("film") == 500);
        film.Begin(); // and paused at once
        // Nothing has moved since Begin, so the record keeps the time of the phone.
        save("film", 500);
        CHECK(time("film") == by_phone);
        const auto all = history.GetAll();
        // A save without a move must not bring back a record that was deleted; the move to 501
        // further down may replace one.
        history.Replace({}); // deleted elsewhere
        save("film", 500);
        CHECK(PlaceOf("film") == -1);
        history.Replace(all);
        watch("film", 501);
        CHECK(PlaceOf("film") == 501);

        WatchElsewhere(Place("film", 70), wrong + hour); // by the client of before
        // The record lies in the future by the corrected clock. Playing on must win all the same,
        // so the new one is dated later still.
        watch("film", 71);
        CHECK(PlaceOf("film") == 71);
        CHECK(time("film") > static_cast<std::int64_t>(wrong + hour));

        film.Moved();
        pause();
        history.Delete([](const auto&) { return true; });
        // 72 was reached before the deletion and stays out, while 73 is reached after it and
        // counts.
        save("film", 72);
        CHECK(PlaceOf("film") == -1);
        watch("film", 73);
        CHECK(PlaceOf("film") == 73);

        HistoryAlbumStruct series = Place("series", 0);
        for (const auto& [episode, progress] : {std::pair("left", 30), std::pair("next", 0)}) {
            series.contentEpisodeId = episode;
            series.progress = progress;
            pause();
            film.Moved();
            film.Save(series);
        }
        // The album stands at its newest episode, while the one left behind keeps its own place
        // until the album is deleted.
        CHECK(PlaceOf("series") == 0);
        REQUIRE(history.FindEpisode("left"));
        CHECK(history.FindEpisode("left")->progress == 30);
        history.Delete([](const auto& record) { return record.contentId == "series"; });
        CHECK_FALSE(history.FindEpisode("left"));

        // The viewer's sign-in has ended meanwhile.
        SignIn(7);
        // A film belongs to whoever was signed in when it began: 80 goes to viewer 7, and the
        // history of nobody stays at 73.
        film.Begin();
        SignIn(0);
        watch("film", 80);
        CHECK(PlaceOf("film") == 73);
        SignIn(7);
        CHECK(PlaceOf("film") == 80);
        // Takes back the eight hours, so that tests that follow find service and computer agreed.
        CZQClientEnvManager::GetInstance().SetServerTime(utility::time::GetCurrentTimestampInMS());
    });
}

TEST_CASE("Where a film goes on, and what the history remembers of it")
{
    // After "a short pause" of some 22 seconds the film goes on here, after "a long one" of some
    // 62 at the phone's 500. The history keeps 500 in both, because closing the film adds no newer
    // place.
    const struct {
        std::string what;
        std::vector<Event> events;
        int goes_on; // when play is pressed then
        int remembered;
        bool after_trial = false;
    } cases[] = {
        {"a short pause", {Plays(100), PhonePlays(500), Waits(20)}, kHere, 500},
        {"a long one", {Plays(100), PhonePlays(500), Waits(60)}, 500, 500},
        {"older news", {PhonePlays(500), Plays(100), Waits(60)}, kHere, 100},
        {"an arrow key in a long pause", {Plays(100), Waits(60), Steps(-30)}, kHere, 70},
        {"which makes the place no newer", {Plays(100), PhonePlays(500), Waits(60), Steps(-30)}, 500, 500},
        {"as a choice does", {Plays(100), PhonePlays(500), Waits(60), Plays(70)}, kHere, 70},
        {"a cleared history", {Plays(100), Clears, Waits(60)}, kHere, kNowhere},
        {"a cleared history, and a key", {Plays(100), Clears, Waits(60), Steps(-30)}, kHere, kNowhere},
        {"a sign-in over the film", {Plays(100), SignsIn(50)}, kHere, 100},
        {"of who is further on", {Plays(100), SignsIn(500), Plays(110)}, kHere, 500},
        {"who stays all the same", {Plays(100), SignsIn(500), PlaysFor(4)}, kHere, 340},
        {"at the end of what is free", {Plays(100), SignsIn(500)}, 500, 500, true},
        {"of who is not as far", {Plays(100), SignsIn(50)}, kHere, 100, true},
    };
    ClientThreads::Start();
    ClientThreads::OnUi([&] {
        for (const auto& [what, events, goes_on, remembered, after_trial] : cases) {
            CAPTURE(what);
            Evening evening;
            // Signing out and clearing come before Begin, so that each case starts as nobody, with
            // an empty history.
            SignIn(0);
            Clears(evening);
            evening.film.Begin();
            for (const Event& event : events)
                event(evening);
            // FindNewer is asked only when the place may be old. No newer place and no question
            // both count as going on here.
            const bool is_old = evening.film.MayBeOld(after_trial);
            const auto* place = is_old ? evening.film.FindNewer(evening.here, after_trial) : nullptr;
            CHECK((place ? place->progress : kHere) == goes_on);
            evening.film.Save(evening.here); // it is closed
            CHECK(PlaceOf("film") == remembered);
        }
    });
}
