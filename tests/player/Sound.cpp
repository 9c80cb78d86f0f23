#include <doctest/doctest.h>

#include "tests/player/Stage.h"

using desktop::WaitUntil;

namespace {

// CI has the server.
const bool has_server = std::system("command -v pulseaudio >/dev/null") == 0;

// It ends by itself some time after the test.
void StartSoundServer(const std::string& more = {})
{
    const std::string command = "pulseaudio -n --daemonize --exit-idle-time=20 --log-level=error --disable-shm "
                                "--load=module-native-protocol-unix --load=module-null-sink ";
    REQUIRE(std::system((command + more).c_str()) == 0);
}

bool HasSound()
{
    return std::system("pactl list short sink-inputs | grep -q .") == 0;
}

} // namespace

TEST_CASE("a film is heard again after the sound server has started anew" * doctest::skip(!has_server))
{
    TheDesktop();
    StartSoundServer();
    Stage stage;
    REQUIRE(stage.player.Play(MakeFilm("film", 120)) == 1);
    REQUIRE(stage.IsPlaying());
    REQUIRE(WaitUntil(HasSound));
    REQUIRE(std::system("pulseaudio --kill") == 0);
    CHECK(WaitUntil([&] { return stage.player.GetVolume() < 0; })); // the engine has found no server
    CHECK(stage.player.SetVolume(30) == 0);
    StartSoundServer();
    CHECK(WaitUntil(HasSound));
    CHECK(WaitUntil([&] { return stage.player.GetVolume() == 30; }));
    stage.player.Stop();
    std::system("pulseaudio --kill");
}

TEST_CASE("a film in pieces is as loud after a jump as before" * doctest::skip(!has_server))
{
    TheDesktop();
    MakeFilm("film", 120);
    REQUIRE(std::system("cd && ffmpeg -y -loglevel error -i film.mkv -c copy -f hls -hls_list_size 0 film.m3u8") == 0);
    // Most servers know a stream again, and how loud the desktop's volume control has made it.
    for (const bool knows_streams : {false, true}) {
        CAPTURE(knows_streams);
        StartSoundServer(knows_streams ? "--load=module-stream-restore" : "");
        Stage stage;
        REQUIRE(stage.player.Play(std::string("file://") + std::getenv("HOME") + "/film.m3u8") == 1);
        REQUIRE(stage.IsPlaying());
        REQUIRE(WaitUntil(HasSound));
        if (knows_streams) {
            CHECK(std::system("stream=$(pactl list short sink-inputs | cut -f1)\n"
                              "pactl set-sink-input-volume $stream 30%; pactl set-sink-input-mute $stream 1") == 0);
        } else {
            CHECK(stage.player.SetVolume(30));
            stage.player.SetMute(1);
        }
        const auto is_quiet = [&] { return stage.player.GetVolume() == 30 && stage.player.IsMute() == 1; };
        REQUIRE(WaitUntil(is_quiet));
        stage.player.SetTime(60000);
        CHECK(WaitUntil([&] { return stage.time > 62000; }, 20000));
        CHECK(is_quiet());
        stage.player.Stop();
        std::system("pulseaudio --kill");
    }
}
