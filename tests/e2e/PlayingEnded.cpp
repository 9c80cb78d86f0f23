/*
 * Checks that the place reached in a film is kept however the playing ends: by a message from an
 * installer, by closing the player, by the tray or by a signal. Each case waits until the film
 * shows and its clock has passed a certain second, ends the playing and compares what was kept
 * with that second. The client's own history and its database are read for the local side, the
 * upload request and the service's store for the other. The cases about the service sign in before
 * the client starts.
 */
#include <doctest/doctest.h>

#include <csignal>

#include "tests/e2e/Films.h"
#include "tests/e2e/SignIn.h"
#include "tests/e2e/StoredHistory.h"

using e2e::LastWatched;

TEST_CASE("An installer that ends the client while a film plays leaves it knowing how far that was")
{
    constexpr UINT quit_from_installer = 0x8400;
    e2e::Viewer viewer;
    e2e::Client client;
    const HWND window = viewer.MainWindow();
    REQUIRE(e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer)));
    REQUIRE(e2e::WaitUntil([] { return LastWatched().progress > 0; }, 60000));
    const int saved = LastWatched().progress;
    // With 10 saved the clock must show at least 12, so the last check can tell a place saved at
    // the end from the one already there.
    REQUIRE(e2e::WaitUntil([&] { return e2e::ClockOf(viewer) > saved + 1; }, 60000));

    platform::PostMessage(window, quit_from_installer, 0, 0);
    CHECK(client.WaitForEnd() == 0);
    CHECK(LastWatched().progress > saved);
}

TEST_CASE("How far a signed-in viewer has come reaches the service when the player closes")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    REQUIRE(e2e::WaitForPicture(viewer, film));
    REQUIRE(e2e::WaitUntil([&] { return e2e::ClockOf(viewer) > 0; }, 60000));
    int seen = 0;
    viewer.screen.Key("Right"); // further than any save so far
    // Keeps the very reading that met the condition, as the clock runs on; it is the least that
    // the upload may report.
    REQUIRE(e2e::WaitUntil([&] { return (seen = e2e::ClockOf(viewer)) >= 15; }, 60000));
    REQUIRE(viewer.Click("close_player_btn"));

    const std::string uploads = "/user/behavior/pc/history/addBatchLog";
    REQUIRE(viewer.service.WaitForRequest(uploads, 1, 60000));
    CHECK(e2e::WaitUntil(
        [&] {
            const std::string sent =
                boost::json::serialize(e2e::Ask(viewer, "requests?path=" + uploads).as_array().back());
            // Takes the first run of digits behind the word, so "progress":17 gives 17. Without
            // the word or a digit the result is -1, which is below any reading that got this far.
            const std::size_t number = sent.find_first_of("0123456789", sent.find("progress"));
            const int progress = number == std::string::npos ? -1 : std::stoi(sent.substr(number));
            return sent.find(film.id) != std::string::npos && progress >= seen;
        },
        20000));
}

TEST_CASE("However the client ends in the middle of a film, the service knows how far that was")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    REQUIRE(e2e::WaitForPicture(viewer, film));
    REQUIRE(e2e::WaitUntil([&] { return e2e::ClockOf(viewer) > 3; }, 60000));
    SUBCASE("by the tray")
    {
        REQUIRE(viewer.tray->ReadMenu().at(1) == "Quit Vemo");
        viewer.tray->Choose(1);
    }
    SUBCASE("with the session")
    {
        kill(client.Id(), SIGTERM);
    }
    CHECK(client.WaitForEnd() == 0);
    // Read only after the client has ended, so the number is final and the service must hold
    // exactly the same one.
    const int place = e2e::AskDatabase("SELECT POSITION FROM play_history");
    CHECK(place > 2);
    const std::string known = viewer.service.Control("store");
    // The comma ends the number; without it a place of 12 would also be found in 120.
    CHECK(known.find("\"progress\":" + std::to_string(place) + ",") != std::string::npos);
}
