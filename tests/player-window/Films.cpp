#include <doctest/doctest.h>

#include <algorithm>

#include "tests/player-window/Theatre.h"
#include "utility/Time.h"

using desktop::RunFor;
using desktop::WaitUntil;

namespace {

constexpr const char* kSeries = "1001";

// The ribbon at the left edge of the picture tells the episode.
std::uint32_t RibbonOf(StandIn& service, int episode)
{
    const std::string film = service.Control("GET", "film?id=1001&episode=" + std::to_string(episode));
    return static_cast<std::uint32_t>(std::stoul(film.substr(film.find('#') + 1, 6), nullptr, 16));
}

bool Shows(CPlayerInterface& player, desktop::Desktop& screen, std::uint32_t color)
{
    const RECT place = platform::GetWindowRect(player.GetAnchorHWND());
    return desktop::IsNear(screen.Look().At(place.left + 6, (place.top + place.bottom) / 2), color, 16);
}

} // namespace

TEST_CASE("another quality takes over without a gap")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop& screen, StandIn& service) {
        REQUIRE(player.Play(kSeries, 1, {}, {}, 0));
        REQUIRE(Theatre::Plays(player));
        const std::uint32_t ribbon = RibbonOf(service, 1);
        CHECK(WaitUntil([&] { return Shows(player, screen, ribbon); }));

        const std::vector<channel::DefinitionStruct> definitions = player.GetPlayInfo().definitions;
        const std::string first = player.GetCurrentDefinition();
        const auto other = std::find_if(definitions.begin(), definitions.end(), [&](const auto& definition) {
            return !definition.is1080 && definition.code != first;
        });
        REQUIRE(other != definitions.end());
        const HWND window = player.GetAnchorHWND();
        REQUIRE(player.ChangeResolution(other->code, 0, 1));

        int position = player.GetTime();
        std::uint64_t looked = utility::time::GetTickCountInMS();
        bool has_stopped = false;
        int most_back = 0;
        int most_ahead = 0; // of the time that has passed
        CHECK(WaitUntil([&] {
            has_stopped |= player.GetPlayState() != PLAY_STATE_PLAYING;
            const int passed = static_cast<int>(utility::time::GetTickCountInMS() - looked);
            const int now = player.GetTime();
            most_back = std::max(most_back, position - now);
            most_ahead = std::max(most_ahead, now - position - passed);
            position = now;
            looked += static_cast<std::uint64_t>(passed);
            return player.GetCurrentDefinition() == other->code;
        }));
        CHECK_FALSE(has_stopped);
        CHECK(most_back < 500);
        CHECK(most_ahead < 1500);
        CHECK(player.GetAnchorHWND() != window);
        CHECK(WaitUntil([&] { return player.GetTime() > position + 1000; }));
        CHECK(WaitUntil([&] { return Shows(player, screen, ribbon); }));
        CHECK(WaitUntil([&] { return !platform::IsWindow(window); }));

        // And back, with the first engine.
        REQUIRE(player.ChangeResolution(first, 0, 1));
        CHECK(WaitUntil([&] { return player.GetCurrentDefinition() == first; }));
        player.Stop(0);
        RunFor(300);
        CHECK(player.GetPlayState() == PLAY_STATE_STOPPED);
    });
}

TEST_CASE("subtitles are there, one shows, and it goes and comes")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn&) {
        REQUIRE(player.Play(kSeries, 1, {}, {}, 0));
        REQUIRE(Theatre::Plays(player));
        const std::size_t count = player.GetPlayInfo().record.subtitles.size();
        REQUIRE(count > 1);
        REQUIRE(WaitUntil([&] { return player.GetSubtitles().size() == count; }));
        CHECK(player.GetPlayerSubtitleList().size() == count);

        const channel::SubTitleStruct last = player.GetSubtitles().back();
        player.SelectSubtitle(last);
        CHECK(player.GetSubtitle() == last.trackId);
        player.SetSubtitleOn(false);
        CHECK(player.GetSubtitle() == -1);
        player.SetSubtitleOn(true);
        CHECK(player.GetSubtitle() == last.trackId);
        player.Stop(0);
    });
}
