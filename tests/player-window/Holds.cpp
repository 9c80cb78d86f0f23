/*
 * Runs short stories of named steps against one player and checks after each step whether the film
 * is meant to wait. Steps open and close a purchase and a sign-in window, act as the viewer or let
 * time pass. The table of cases tells which of these outlasts the other: a hold ends with its
 * window, while a pause by the viewer stays.
 */
#include <doctest/doctest.h>

#include <map>
#include <optional>
#include <vector>

#include "ZQClient/ui/windows/WindowCover.h"
#include "tests/player-window/Theatre.h"

TEST_CASE("A film waits for all windows that hold it, but for what its viewer does meanwhile")
{
    Theatre::Run([](CPlayerInterface& player, desktop::Desktop&, StandIn& service) {
        // Owning this pointer is the hold; resetting it lets the film go.
        std::shared_ptr<void> purchase;      // over the main window: the player can be reached
        std::optional<CWindowCover> sign_in; // over the player
        FakeViewer& viewer = FakeViewer::Get();
        viewer.SignIn(service);
        // The sign-in window opens from within ShowLogin, through this callback.
        viewer.on_login = [&] { sign_in.emplace(player.GetHWND()); };
        const std::map<std::string, std::function<void()>> steps{
            {"purchase opens", [&] { purchase = player.HoldFilm(); }},
            {"purchase closes", [&] { purchase.reset(); }},
            {"sign-in opens", [&] { player.ShowLogin(); }},
            {"sign-in closes", [&] { sign_in.reset(); }},
            {"viewer plays", [&] { player.Start(); }},
            {"viewer pauses", [&] { player.Pause(PLAY_STATE_PAUSED); }},
            {"next episode", [&] { player.PlayNext(); }},
            {"a minute passes", [] { Theatre::slept += 50; }}, // who plays on then may be further on elsewhere
            {"service answers", [] { desktop::RunFor(3000); }},
        };
        struct Step {
            std::string name;
            bool waits; // the film, after it
        };
        // In the fifth case the viewer plays in spite of the purchase, then pauses, and closing
        // the purchase does not start the film again. The next episode overrules a purchase but
        // not a sign-in, which covers the player itself.
        const std::vector<std::vector<Step>> cases{
            {{"viewer pauses", true},
             {"a minute passes", true},
             {"viewer plays", true},
             {"sign-in opens", true},
             {"service answers", true},
             {"sign-in closes", true},
             {"service answers", false}},
            {{"purchase opens", true}, {"purchase closes", false}},
            {{"viewer pauses", true}, {"purchase opens", true}, {"purchase closes", true}},
            {{"purchase opens", true}, {"viewer plays", false}, {"purchase closes", false}},
            {{"purchase opens", true}, {"viewer plays", false}, {"viewer pauses", true}, {"purchase closes", true}},
            {{"purchase opens", true}, {"sign-in opens", true}, {"purchase closes", true}, {"sign-in closes", false}},
            {{"purchase opens", true}, {"sign-in opens", true}, {"sign-in closes", true}, {"purchase closes", false}},
            {{"purchase opens", true}, {"next episode", false}, {"purchase closes", false}},
            {{"sign-in opens", true}, {"next episode", true}, {"sign-in closes", false}},
        };
        player.PlayEpisodeOfDrama("1001", 1, 1, {}, {}, 0, 1, {});
        REQUIRE(Theatre::Plays(player));
        for (std::size_t i = 0; i < cases.size(); ++i) {
            CAPTURE(i);
            // The cases share one player, and some end paused. Each closes the windows it opened,
            // so a start is all that the next one needs.
            player.Start();
            for (const Step& step : cases[i]) {
                CAPTURE(step.name);
                // A misspelt name throws here instead of passing as a step that does nothing.
                steps.at(step.name)();
                CHECK(player.IsPauseWished() == step.waits);
            }
        }
        CHECK(Theatre::Plays(player));
        player.ClosePlayer();
        // The callback refers to locals of this function and the viewer outlives them, so it has
        // to go before they do.
        viewer.on_login = nullptr;
        viewer.token.clear();
    });
}
