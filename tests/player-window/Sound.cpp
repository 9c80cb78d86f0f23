/*
 * Checks when a film is heard and how volume and mute from outside the player are kept. The first
 * case puts a listening pipe in place of the sound card, which has to happen before Theatre::Run
 * starts the player. The second posts the messages of the desktop's volume control to the player's
 * window and follows their effect into the next film and the settings.
 */
#include <doctest/doctest.h>

#include <filesystem>

#include "player/PlayerMessages.h"
#include "tests/player-window/Theatre.h"

TEST_CASE("A film that is to stand makes no sound")
{
    // The sound card hands everything on, and whatever is more than a zero is heard.
    const std::string home = std::string(std::getenv("HOME")) + "/";
    // Zeros and bytes of octal 200, which is 128, are dropped as silence. The first other byte
    // makes the file one byte long, and cat swallows the rest so that the writer is not cut off.
    std::ofstream(home + "listen") << "tr -d '\\0\\200' | (head -c 1 > " << home << "heard; cat > /dev/null)\n";
    Theatre::sound_card = "type file slave.pcm null format raw file \"|sh " + home + "listen\"";
    const auto is_heard = [&] {
        // With an error code a missing file does not throw but gives the largest value, which is
        // not 1 and so counts as silence.
        std::error_code missing;
        return std::filesystem::file_size(home + "heard", missing) == 1;
    };
    Theatre::Run([&](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        player.PlayEpisodeOfDrama("1001", 1, 1, {}, {}, 10'000, 1, "QUIBO_LD");
        player.Pause(PLAY_STATE_PAUSED);
        REQUIRE(Theatre::Reaches(player, PLAY_STATE_PAUSED));
        desktop::RunFor(500);
        CHECK_FALSE(is_heard());
        player.ChangeResolution("QUIBO_SD", 0, 1);
        CHECK(Theatre::WaitUntil([&] { return player.GetCurrentDefinition() == "QUIBO_SD"; }));
        desktop::RunFor(500);
        CHECK_FALSE(is_heard());
        player.Start();
        // Proves that the pipe does hear, without which the silence above would mean nothing.
        CHECK(Theatre::WaitUntil(is_heard));
        player.ClosePlayer();
    });
}

TEST_CASE("What the desktop's volume control does to a film counts for the next ones, too")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        const auto play = [&](const char* film) {
            player.PlayEpisodeOfDrama(film, 1, 1, {}, {}, 0, 1, "QUIBO_LD");
            REQUIRE(Theatre::Plays(player));
        };
        const auto hear = [&](UINT message, int value) {
            // Posting only queues the message, so the loop has to run before its effect can be
            // checked.
            platform::PostMessage(player.GetAnchorHWND(), message, static_cast<WPARAM>(value), 0);
            desktop::RunFor(100);
        };
        play("1001");
        // More than full is cut to 100.
        hear(UWM_PLAYER_VOLUME_CHANGED, 130);
        CHECK(player.GetVolume() == 100);
        hear(UWM_PLAYER_VOLUME_CHANGED, 40);
        player.Pause(PLAY_STATE_PAUSED);
        hear(UWM_PLAYER_MUTE_CHANGED, 0); // with the slider, as some desktops do
        player.Start();
        CHECK_FALSE(player.IsMute());
        hear(UWM_PLAYER_MUTE_CHANGED, 1);
        play("1003");
        CHECK(player.GetVolume() == 40);
        CHECK(player.IsMute());
        // The settings may be saved later than the volume changes, so this is waited for.
        const auto is_kept = [] { return CZQClientEnvManager::GetInstance().GetSettings().player.volume == 40; };
        CHECK(Theatre::WaitUntil(is_kept));
        player.SetMute(false);
        player.ClosePlayer();
    });
}
