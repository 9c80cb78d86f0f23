#include <doctest/doctest.h>

#include <filesystem>

#include "tests/player-window/Theatre.h"

TEST_CASE("A film that is to stand makes no sound")
{
    // The sound card hands everything on, and whatever is more than a zero is heard.
    const std::string home = std::string(std::getenv("HOME")) + "/";
    std::ofstream(home + "listen") << "tr -d '\\0\\200' | (head -c 1 > " << home << "heard; cat > /dev/null)\n";
    Theatre::sound_card = "type file slave.pcm null format raw file \"|sh " + home + "listen\"";
    const auto is_heard = [&] {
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
        CHECK(Theatre::WaitUntil(is_heard));
        player.ClosePlayer();
    });
}
