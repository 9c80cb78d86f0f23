// How far the film jumps ahead when another quality takes over.

#include <algorithm>

#include "tests/bench/Measure.h"
#include "tests/player-window/Theatre.h"
#include "utility/Time.h"

namespace {

// Of the time that has passed; less than 0 when there was no film.
int MeasureJump()
{
    const bench::PrivateFolders folders;
    int most_ahead = -1;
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
    return most_ahead;
}

} // namespace

int main()
{
    const int jump = MeasureJump();
    if (jump >= 0)
        bench::Print("quality_change_jump_ms", jump, "ms");
    std::_Exit(jump < 0); // its threads still run
}
