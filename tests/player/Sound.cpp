/*
 * Runs real sound servers, plays films through a Stage's player and asks the server with pactl how
 * loud the stream is and whether it is muted. A server has to be running before the player opens
 * its stream, so each case starts one ahead of its Stage. In the two looped cases this order also
 * destroys the Stage first, and the player is gone before its server ends. Without the server
 * programs the cases are skipped.
 */
#include <doctest/doctest.h>

#include <utility>

#include "tests/player/Stage.h"

using desktop::WaitUntil;

namespace {

// The forgetful kind is PulseAudio without module-stream-restore, so a new stream gets no volume
// or mute from an earlier one.
enum class Server { ForgetfulPulseAudio, PulseAudio, PipeWire };

// CI has them.
const bool has_servers =
    std::system("for program in pulseaudio pipewire wireplumber pipewire-pulse; do command -v $program || exit 1; done "
                ">/dev/null") == 0;

// Each process number goes into the file that End() reads, and timeout ends the programs after 300
// seconds if End() is never reached. The socket must exist before the other two can connect, and
// loading the null sink is tried again until the last one answers.
constexpr const char* kStartPipeWire = R"(
    cd $XDG_RUNTIME_DIR
    start() { timeout 300 $1 >/dev/null 2>&1 & echo $! >>servers; }
    start pipewire
    until [ -S pipewire-0 ]; do sleep 0.1; done
    start wireplumber
    start pipewire-pulse
    until pactl load-module module-null-sink; do sleep 0.1; done >/dev/null 2>&1)";

void Run(const std::string& command)
{
    REQUIRE(std::system(command.c_str()) == 0);
}

// Of this test's own; it ends by itself some time after the test.
class SoundServer {
public:
    explicit SoundServer(Server kind) : kind_(kind)
    {
        // With -n PulseAudio loads only the modules named here, so the machine's own configuration
        // can't change the outcome.
        if (kind == Server::PipeWire)
            Run(kStartPipeWire);
        else
            Run("pulseaudio -n --daemonize --exit-idle-time=20 --log-level=error --disable-shm "
                "--load=module-native-protocol-unix --load=module-null-sink " +
                std::string(kind == Server::PulseAudio ? "--load=module-stream-restore" : ""));
    }
    ~SoundServer() { End(); }
    SoundServer(const SoundServer&) = delete;
    SoundServer& operator=(const SoundServer&) = delete;

    void End()
    {
        // The test may call End() before the destructor does. A second kill would find no server
        // and fail the REQUIRE in Run().
        if (!std::exchange(has_ended_, true))
            Run(kind_ == Server::PipeWire ? "cd $XDG_RUNTIME_DIR; kill $(cat servers); rm servers"
                                          : "pulseaudio --kill");
    }

private:
    Server kind_;
    bool has_ended_ = false;
};

// Any line at all means that some program has a stream open on the server.
bool HasSound()
{
    return std::system("pactl list short sink-inputs | grep -q .") == 0;
}

// By the server's own word, and for a while: it may remember late how the last stream was.
bool IsHeard(int volume, bool is_muted)
{
    const std::string command =
        "pactl list sink-inputs | tr -d '\\n' | grep -q 'Mute: " + std::string(is_muted ? "yes" : "no") + "[^/]*/ *" +
        std::to_string(volume) + "% '";
    const auto is_so = [&] { return std::system(command.c_str()) == 0; };
    if (!WaitUntil(is_so))
        return false;
    desktop::RunFor(500);
    return is_so();
}

// The pieces are copied from the film without encoding again. A list size of 0 keeps every piece
// in the playlist, which a jump to the sixtieth second needs.
std::string MakeFilmInPieces()
{
    MakeFilm("film", 120);
    Run("cd && ffmpeg -y -loglevel error -i film.mkv -c copy -f hls -hls_list_size 0 film.m3u8");
    return std::string("file://") + std::getenv("HOME") + "/film.m3u8";
}

} // namespace

TEST_CASE("a film is heard again after the sound server has started anew" * doctest::skip(!has_servers))
{
    TheDesktop();
    SoundServer first(Server::ForgetfulPulseAudio);
    Stage stage;
    REQUIRE(stage.player.Play(MakeFilm("film", 120)) == 1);
    REQUIRE(stage.IsPlaying());
    REQUIRE(WaitUntil(HasSound));
    first.End();
    CHECK(WaitUntil([&] { return stage.player.GetVolume() < 0; })); // the engine has found no server
    // The choice is made while there is no server. The Stage began with 70 and the second server
    // remembers nothing, so the 30% heard below has to come from the player.
    CHECK(stage.player.SetVolume(30) == 0);
    const SoundServer second(Server::ForgetfulPulseAudio);
    CHECK(IsHeard(30, false));
    stage.player.Stop();
}

TEST_CASE("what is heard is what was chosen, whatever the sound server remembers" * doctest::skip(!has_servers))
{
    TheDesktop();
    const std::string film = MakeFilmInPieces();
    for (const Server kind : {Server::PulseAudio, Server::PipeWire}) {
        CAPTURE(kind);
        const SoundServer server(kind);
        Stage stage;

        // This stream ends at 70% and muted, which a server with a memory may give to the next
        // stream of the same program.
        player::VLCPlayer preview;
        preview.Init(nullptr, "", true, 70);
        preview.SetPlayerAnchorWnd(stage.anchor);
        REQUIRE(preview.Play(film) == 1);
        preview.SetMute(1);
        CHECK(IsHeard(70, true));
        preview.Stop();

        for (const int volume : {30, 60}) {
            CAPTURE(volume);
            REQUIRE(stage.player.Play(film) == 1);
            stage.player.SetVolume(volume);
            stage.player.SetMute(0);
            CHECK(IsHeard(volume, false));
            // A time above 61000 shows that the film plays on after the jump, so the next check
            // hears the sound from behind it.
            stage.player.SetTime(60000);
            CHECK(WaitUntil([&] { return stage.time > 61000; }, 20000));
            CHECK(IsHeard(volume, false));
            stage.player.SetMute(1); // as a pause does
            CHECK(IsHeard(volume, true));
            stage.player.Stop();
        }
        // Neither the player's own settings nor what the server restored may be reported as a
        // choice made in the desktop's volume control.
        CHECK(stage.by_desktop.empty());

        Run("timeout 10 pacat --property=media.role=video /dev/zero &"); // another program's film
        CHECK(IsHeard(100, false));
    }
}

TEST_CASE("a film in pieces is as loud after a jump as before" * doctest::skip(!has_servers))
{
    TheDesktop();
    const std::string film = MakeFilmInPieces();
    for (const Server kind : {Server::ForgetfulPulseAudio, Server::PulseAudio, Server::PipeWire}) {
        CAPTURE(kind);
        const SoundServer server(kind);
        Stage stage;
        REQUIRE(stage.player.Play(film) == 1);
        REQUIRE(stage.IsPlaying());
        REQUIRE(WaitUntil(HasSound));
        const auto is_quiet = [&] { return stage.player.GetVolume() == 30 && stage.player.IsMute() == 1; };
        // Sets 30% and mute, and leaves time for the news to reach the player. WaitUntil repeats
        // it until the player itself reports both.
        const auto make_quiet = [&] {
            if (kind == Server::ForgetfulPulseAudio) {
                stage.player.SetVolume(30);
                stage.player.SetMute(1);
            } else { // by the desktop's volume control; at first that counts as what the server remembers
                Run("stream=$(pactl list short sink-inputs | cut -f1)\n"
                    "pactl set-sink-input-volume $stream 30%; pactl set-sink-input-mute $stream 1");
            }
            desktop::RunFor(300);
            return is_quiet();
        };
        REQUIRE(WaitUntil(make_quiet));
        stage.player.SetTime(60000);
        CHECK(WaitUntil([&] { return stage.time > 62000; }, 20000));
        CHECK(is_quiet());
        // Volume and mute may be reported in either order. After sorting, 1 is the mute and 30 the
        // volume, each told exactly once; a report caused by the jump would make the list longer.
        std::ranges::sort(stage.by_desktop);
        CHECK(stage.by_desktop == (kind == Server::ForgetfulPulseAudio ? std::vector<int>() : std::vector{1, 30}));
        stage.player.Stop();
    }
}
