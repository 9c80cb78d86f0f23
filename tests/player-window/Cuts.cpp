/*
 * Plays films that the service delivers in special forms, as one transport stream or as a playlist
 * with cuts, and follows the player's clock through jumps, changes of quality and the passage to
 * the next episode. Begin sets the form before it asks for the episode, since the service must
 * know it by then. Each test ends in CheckEnd, which closes the player.
 */
#include <doctest/doctest.h>

#include "tests/player-window/Theatre.h"

namespace {

// A clock that is already past the time passes too, so after a jump back only an upper limit shows
// that the jump took place.
bool GetsTo(CPlayerInterface& player, int time)
{
    return Theatre::WaitUntil([&] { return player.GetTime() >= time; });
}

// Of "Lantern Tide", in the form that the service's wish names.
void Begin(CPlayerInterface& player, StandIn& service, const std::string& form)
{
    service.Control("POST", "wishes", R"({"films": ")" + form + "\"}");
    REQUIRE(player.PlayEpisodeOfDrama("1001", 1, 1, {}, {}, 0, 1, {}));
    REQUIRE(Theatre::Plays(player));
}

void CheckEnd(CPlayerInterface& player)
{
    // Jumps to eight seconds before the end and lets the film run out, so that the player moves on
    // to the second episode by itself.
    player.SeekTo(player.GetPlayInfo().record.durationMs - 8000);
    CHECK(Theatre::WaitUntil([&] { return player.GetPlayInfo().record.episodeId == "1001002"; }));
    CHECK(Theatre::Plays(player));
    player.ClosePlayer();
}

} // namespace

TEST_CASE("A film that is one transport stream goes where it is sent, has its subtitles, and leads on")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        Begin(player, service, "ts");
        // First ahead, then back. For 30,000 the clock must reach 31,000 and stay under 40,000,
        // which a clock still at 100,000 would not.
        for (const int place : {100'000, 30'000}) {
            player.SeekTo(place);
            CHECK(GetsTo(player, place + 1000));
            CHECK(player.GetTime() < place + 10'000);
        }
        CHECK(Theatre::WaitUntil([&] { return !player.GetSubtitles().empty(); }));
        CheckEnd(player);
    });
}

TEST_CASE("The clock of a film goes on where others are cut in, jumps lead to their place, and the next episode comes")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        Begin(player, service, "m3u8?seconds=6&cuts=2");
        CHECK(GetsTo(player, 15'000));
        for (const int place : {100'000, 40'000}) {
            player.SeekTo(place);
            REQUIRE(Theatre::Plays(player));
            // It begins with a whole piece.
            const int begin = player.GetTime();
            // For 100,000 the film may begin between 92,000 and 103,000, and has to get to 114,000
            // without leaping to 120,000.
            CHECK(begin > place - 8000);
            CHECK(begin < place + 3000);
            CHECK(GetsTo(player, place + 14'000));
            CHECK(player.GetTime() < place + 20'000);
        }
        for (const bool has_it : {false, true}) { // the service, that quality
            CAPTURE(has_it);
            if (!has_it)
                service.Control("POST", "weather", R"({"path": "/media/pc/getPlayInfo", "code": "A0404", "times": 1})");
            const int now = player.GetTime();
            const std::string before = player.GetCurrentDefinition();
            const std::string quality = before == "QUIBO_LD" ? "QUIBO_SD" : "QUIBO_LD";
            player.ChangeResolution(quality, 0, 1);
            CHECK(player.GetPlayState() == PLAY_STATE_PLAYING); // until the other one can be had
            CHECK(GetsTo(player, now + 3000));
            CHECK(player.GetCurrentDefinition() == (has_it ? quality : before));
            CHECK(player.GetTime() < now + 12'000);
        }
        // A jump while the service is asked for it loses no choice.
        const std::string chosen = player.GetCurrentDefinition() == "QUIBO_LD" ? "QUIBO_SD" : "QUIBO_LD";
        // Holds the answer back for 1.5 seconds, so that the jump falls between the choice and its
        // answer. Both must take effect: the new quality and the new place.
        service.Control("POST", "weather", R"({"path": "/media/pc/getPlayInfo", "delay": 1500, "times": 1})");
        player.ChangeResolution(chosen, 0, 1);
        player.SeekTo(20'000);
        CHECK(Theatre::WaitUntil([&] { return player.GetCurrentDefinition() == chosen && player.GetTime() > 20'000; }));
        player.Pause(PLAY_STATE_PAUSED);
        player.SeekTo(70'000);
        // A jump in a paused film must leave it paused, within eight seconds of the place. It is
        // started again because CheckEnd needs a running film.
        CHECK(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        CHECK(std::abs(player.GetTime() - 70'000) < 8000);
        player.Start();
        CheckEnd(player);
    });
}
