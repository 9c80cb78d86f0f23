/*
 * Plays a film to the end of its free part and checks the ways on from there: watching again,
 * trying again after a failed load, and signing in. The Right key is pressed again and again to
 * get there quickly. Spoil makes the film files fail, and a stop and start of the service ends
 * that.
 */
#include <doctest/doctest.h>

#include "tests/e2e/Shopping.h"

TEST_CASE("The free part ends with the reason, and what does not load can be tried again")
{
    e2e::Viewer viewer;
    e2e::Client client;
    const e2e::Film film = e2e::ClickFirstPoster(viewer);
    REQUIRE(e2e::WaitForPicture(viewer, film));
    // Reads the list anew at each call and presses the button whose text is exactly the number;
    // false means that there is none.
    const auto choose = [&](const std::string& number) {
        for (desktop::Element button : viewer.reader.Find("selector_episode_list").Children())
            if (button.Text() == number)
                return button.Press();
        return false;
    };

    REQUIRE(choose("11"));
    const std::uint32_t paid = e2e::FilmOf(viewer, film.id, 11).colour;
    REQUIRE(e2e::WaitUntil([&] { return e2e::Shows(viewer, paid); }, 90000));
    // Each round jumps ahead once and then gives the tip half a second to appear.
    CHECK(e2e::WaitUntil(
        [&] {
            viewer.screen.Key("Right");
            return static_cast<bool>(viewer.reader.Find("trywatch_tip_text", 500));
        },
        90000));
    REQUIRE(viewer.WaitForUninvited("replay"));
    REQUIRE(viewer.Click("replay"));
    CHECK(e2e::WaitUntil([&] { return e2e::Shows(viewer, paid); }, 90000));

    viewer.service.Spoil(R"({"path": "/films/*", "status": 404, "times": 40})");
    REQUIRE(choose("3"));
    REQUIRE(viewer.reader.Find("retry", 90000));
    viewer.service.Stop();
    viewer.service.Start(); // its bad day is over
    REQUIRE(viewer.Click("retry"));
    CHECK(e2e::WaitForPicture(viewer, e2e::FilmOf(viewer, film.id, 3)));
}

TEST_CASE("Who signs in where the free part ends, and watches on, is not offered that very film")
{
    e2e::Viewer viewer;
    e2e::Client client;
    const e2e::Film film = e2e::BeginTrial(viewer);
    // The comma presses the key first and then yields only whether the button came within 300
    // milliseconds.
    REQUIRE(e2e::WaitUntil([&] { return viewer.screen.Key("Right"), bool(viewer.reader.Find("replay", 300)); }, 90000));
    REQUIRE(viewer.WaitForUninvited("login_min"));
    REQUIRE(viewer.Click("login_min"));
    REQUIRE(viewer.ScanQrCode("&email=tor@example.org"));
    REQUIRE(e2e::WaitForPicture(viewer, film));
    REQUIRE(e2e::PlaysOn(viewer));
    SUBCASE("when they close it")
    {
        REQUIRE(e2e::ClosePlayer(viewer));
    }
    SUBCASE("when they look at the main window meanwhile")
    {
        REQUIRE(e2e::ClickInPlayer(viewer, "show_main_frame"));
    }
    // Passes only when the button has stayed away for the whole eight seconds.
    CHECK_FALSE(viewer.reader.Find("mask_btn", 8000));
}
