// How far the film jumps ahead when another quality takes over.

#include <algorithm>

#include "tests/bench/Measure.h"
#include "tests/player-window/Theatre.h"
#include "utility/Time.h"

int main()
{
    static const bench::PrivateFolders folders; // goes after the player
    int most_ahead = -1;                        // of the time that has passed
    Theatre::Run([&](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        player.PlayEpisodeOfDrama("1001", 1, 1, {}, {}, 0, 1, "QUIBO_SD");
        if (!Theatre::Plays(player) || !player.ChangeResolution("QUIBO_LD", 0, 1))
            return;
        int position = player.GetTime();
        std::uint64_t looked = utility::time::GetTickCountInMS();
        Theatre::WaitUntil([&] {
            const std::uint64_t now = utility::time::GetTickCountInMS();
            const int passed = static_cast<int>(now - std::exchange(looked, now));
            const int before = std::exchange(position, player.GetTime());
            most_ahead = std::max({most_ahead, position - before - passed, 0});
            return player.GetCurrentDefinition() == "QUIBO_LD";
        });
        player.Stop(0);
    });
    if (most_ahead < 0)
        return 1;
    bench::Print("quality_change_jump_ms", most_ahead, "ms");
}
