/*
 * Plays films while something goes wrong: a dead address, crippled answers, a service that ends,
 * hasty changes, a destroyed window, a foreign certificate. Player calls must still return soon,
 * and the reported states, times and picture must fit what happened. Tests with a service make the
 * StandIn before the Stage, so the player is destroyed while its service still exists; the test of
 * a dying service turns that order round on purpose.
 */
#include <doctest/doctest.h>

#include "platform/window/Window.h"
#include "tests/player/Stage.h"
#include "tests/support/HostNames.h"
#include "tests/support/StandIn.h"

using desktop::RunFor;
using desktop::WaitUntil;

namespace {

constexpr double kLongerThanAnyLimit = 20; // seconds; a call that waited for the network would take sixty

std::string FilmOf(const StandIn& service, int episode = 1)
{
    return "https://" + service.Host() + "/films/lantern-tide/" + std::to_string(episode) + ".QUIBO_LD.mkv";
}

// Whatever the environment says: pages don't go through a proxy, so films don't either.
const int proxy = setenv("http_proxy", "http://127.0.0.1:1", 1);

} // namespace

TEST_CASE("a film plays though the first address of its host is dead")
{
    TheDesktop();
    StandIn service;
    const std::string port = service.Host().substr(service.Host().find(':') + 1);
    const DeadAddress dead(std::stoi(port));
    Stage stage;
    // The name matters here: localhost can stand for several addresses, and the dead one is set up
    // on the service's own port.
    REQUIRE(stage.player.Play("https://localhost:" + port + "/films/lantern-tide/1.QUIBO_LD.mkv") == 1);
    CHECK(stage.IsPlaying());
}

TEST_CASE("a film of the service plays, whatever becomes of the network")
{
    TheDesktop();
    StandIn service;
    Stage stage;
    REQUIRE(stage.player.Play(FilmOf(service)) == 1);
    REQUIRE(stage.IsPlaying());
    stage.player.SetTime(20000);
    CHECK(WaitUntil([&] { return stage.time >= 20000; }, 90000));

    // Answers that come late, drop by drop, in part, or never.
    for (const char* weather : {R"("delay": 60000)", R"("rate": 3000)", R"("part": 0.001)", R"("status": 500)"}) {
        CAPTURE(weather);
        service.Control("POST", "weather", std::string(R"({"path": "/films/*", )") + weather + "}");
        CHECK(Seconds([&] { stage.player.SetTime(30000); }) < kLongerThanAnyLimit);
        RunFor(300);
        // Play answers 1 even when the film can't arrive: that means opening has begun, not that
        // it succeeded. The inner CHECK tests the answer, the outer one how long it took.
        CHECK(Seconds([&] { CHECK(stage.player.Play(FilmOf(service, 2)) == 1); }) < kLongerThanAnyLimit);
        RunFor(300);
        CHECK(Seconds([&] { stage.player.GetTime(); }) < kLongerThanAnyLimit);
        CHECK(Seconds([&] { CHECK(stage.player.Stop() == 1); }) < kLongerThanAnyLimit);
        // Leaves a film open for the seek that starts the next round.
        CHECK(stage.player.Play(FilmOf(service)) == 1);
    }
    service.Control("DELETE", "weather");
    REQUIRE(stage.player.Play(FilmOf(service)) == 1);
    CHECK(stage.IsPlaying());
}

TEST_CASE("a film goes on to its end or its error when the service dies")
{
    TheDesktop();
    Stage stage;
    {
        StandIn service;
        REQUIRE(stage.player.Play(FilmOf(service)) == 1);
        REQUIRE(stage.IsPlaying());
        stage.player.SetTime(30000);
    }
    RunFor(500);
    CHECK(Seconds([&] { CHECK(stage.player.Stop() == 1); }) < kLongerThanAnyLimit);
}

TEST_CASE("films change two hundred times in a row")
{
    TheDesktop();
    Stage stage;
    const std::string films[] = {MakeFilm("one", 60), MakeFilm("two", 60)};
    // The divisors differ, so the treatments mix: change 6 runs for 6 * 20 = 120 ms, while change
    // 165 runs for 80 ms, is sought in and is then stopped.
    for (int change = 0; change < 200; ++change) {
        REQUIRE(stage.player.Play(films[change % 2]) == 1);
        // Some get as far as a picture, some end while they open, some are sought in or stopped.
        if (change % 3 == 0)
            RunFor(change % 7 * 20);
        if (change % 5 == 0)
            stage.player.SetTime(30000);
        if (change % 11 == 0)
            CHECK(stage.player.Stop() == 1);
    }
    // Round 199 is not divisible by 3, 5 or 11, so its film is left running. With one round less
    // the last would be 198, a multiple of 11, which ends with a stop.
    CHECK(stage.IsPlaying());
}

TEST_CASE("a player never opens a window of its own, and survives the end of its anchor")
{
    TheDesktop();
    const std::string film = MakeFilm("film", 60);
    Stage stage;
    REQUIRE(stage.player.Play(film) == 1);
    REQUIRE(stage.IsPlaying());
    platform::DestroyWindow(stage.anchor);
    RunFor(300);
    CHECK(stage.player.Play(film) == 1); // heard, not seen
    // With its window gone there is no picture to look for, so advancing time is the proof of
    // playing.
    CHECK(WaitUntil([&] { return stage.player.GetTime() > 300; }));
    CHECK_FALSE(desktop::IsNear(TheDesktop().ColorAt(420, 280), 0x0000FE, 12));

    TestWindow next({100, 100, 740, 460}, 0xFF000000, WS_POPUP | WS_CLIPCHILDREN);
    next.Show();
    stage.player.Stop();
    stage.player.SetPlayerAnchorWnd(next);
    CHECK(stage.player.Play(film) == 1);
    CHECK(WaitUntil([] { return desktop::IsNear(TheDesktop().ColorAt(420, 280), 0x0000FE, 12); }));
    CHECK(WaitUntil([&] { return next.Got(UWM_PLAYER_TIME_CHANGED); }));
}

TEST_CASE("a service that can't prove itself is not watched")
{
    TheDesktop();
    StandIn service;
    // Another authority than the one that signed it.
    std::system("cd $HOME && openssl req -x509 -newkey rsa:2048 -nodes -subj /CN=other -keyout /dev/null "
                "-out other.pem 2>/dev/null && cp other.pem $XDG_DATA_HOME/vemo-standin/ca.pem");
    Stage stage;
    CHECK(stage.player.Play(FilmOf(service)) == 1);
    CHECK(WaitUntil([&] { return stage.Had(player::Failed) || stage.Had(player::Ended); }));
    // Not one position was reported, so the film was refused before any of it played.
    CHECK(stage.times == 0);
}
