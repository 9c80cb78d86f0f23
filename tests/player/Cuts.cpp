/*
 * Builds a film from three separately encoded ones and plays it, once from the start and once from
 * behind the cut. The reported time must run on over both joins as if it were one film of 8 + 4 +
 * 12 = 24 seconds, while the colour on the screen tells which part is really shown.
 */
#include <doctest/doctest.h>

#include "tests/player/Stage.h"

using desktop::WaitUntil;

namespace {

// Two films, blue and then green, with a red one of 4 seconds cut in between. Times begin anew in each.
std::string MakeCutFilm()
{
    // A key frame every 25 frames, one second, lets the pieces end at 4 seconds. The first list
    // loses its end mark so that the others can follow; grep -A1 takes each piece's length and
    // file name, and the last grep drops the separators that grep puts between matches.
    const std::string script = R"(
        cd "$HOME"
        shoot() {
            ffmpeg -y -loglevel error -f lavfi -i color=$2:s=160x90:r=25:d=$3 -f lavfi -i sine=d=$3 -pix_fmt yuv420p \
                -c:v libx264 -preset ultrafast -g 25 -c:a aac -f hls -hls_time 4 -hls_list_size 0 $1.m3u8 || exit 1
        }
        shoot one 0x0000FF 8
        shoot cut 0xFF0000 4
        shoot two 0x00FF00 12
        {
            grep -v ENDLIST one.m3u8
            for part in cut two; do echo '#EXT-X-DISCONTINUITY'; grep -A1 EXTINF $part.m3u8 | grep -v '^--'; done
            echo '#EXT-X-ENDLIST'
        } >film.m3u8
        printf '#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=100000\nfilm.m3u8\n' >qualities.m3u8
    )";
    REQUIRE(std::system(script.c_str()) == 0);
    return std::string("file://") + std::getenv("HOME") + "/qualities.m3u8";
}

bool Shows(std::uint32_t color)
{
    return desktop::IsNear(TheDesktop().ColorAt(420, 280), color, 12);
}

} // namespace

TEST_CASE("the clock of a film goes on where another one is cut in, and it begins anywhere")
{
    TheDesktop();
    const std::string film = MakeCutFilm();
    // 17000 lies in the last part, so the clock must count the 12 seconds before it without having
    // played them.
    for (const int start : {0, 17000}) {
        CAPTURE(start);
        Stage stage;
        REQUIRE(stage.player.Play(film) == 1);
        if (start > 0)
            stage.player.SetTime(start);
        int latest = 0;
        bool has_fallen = false;
        // The highest time is kept across calls, so a fall between two waits counts too. After
        // 7900, a clock that began anew at 0 is below 6900 and sets has_fallen; steps back of up
        // to a second pass.
        const auto reaches = [&](int time) {
            return WaitUntil(
                [&] {
                    has_fallen |= stage.time < latest - 1000;
                    latest = std::max(latest, stage.time);
                    return stage.time >= time;
                },
                30000);
        };
        if (start == 0) {
            // A clock that began anew at each join would reach 9000 only in the last part, where
            // the picture is green.
            CHECK(reaches(9000));
            CHECK(Shows(0xFE0000));
        }
        CHECK(reaches(18000));
        CHECK(stage.time < 19500);
        CHECK(Shows(0x00FF01));
        CHECK(WaitUntil([&] { return stage.Had(player::Ended); }, 30000));
        CHECK(stage.time > 22000);
        CHECK(stage.time < 26000);
        CHECK_FALSE(has_fallen);
        CHECK(stage.Had(player::HasCuts));
    }
}
