#include <doctest/doctest.h>

#include "tests/player/Stage.h"

using desktop::WaitUntil;

namespace {

// It ends by itself some time after the test.
void StartSoundServer()
{
    REQUIRE(std::system("pulseaudio -n --daemonize --exit-idle-time=20 --log-level=error --disable-shm "
                        "--load=module-native-protocol-unix --load=module-null-sink") == 0);
}

bool HasSound()
{
    return std::system("pactl list short sink-inputs | grep -q .") == 0;
}

} // namespace

// CI has the server.
TEST_CASE("a film is heard again after the sound server has started anew" *
          doctest::skip(std::system("command -v pulseaudio >/dev/null") != 0))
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
