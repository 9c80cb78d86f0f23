/*
 * Drives the running client with the mouse and checks when the pop-up over a poster opens, which
 * film its preview plays, and what makes it close. The viewer supplies the screen, the element
 * reader and the service; it is created ahead of the client in each case, so answers can be
 * spoiled before they are asked for. A case collects the posters of the first row, rests on one,
 * waits for the preview, and then changes one thing: the mouse, the page, the focus or the wheel.
 * What the client does later is polled with WaitUntil.
 */
#include <doctest/doctest.h>

#include <iterator>

#include "ZQClient/data/env/ClientSettings.h"
#include "tests/desktop/OtherProgram.h"
#include "tests/e2e/Previews.h"
#include "utility/FileSystem.h"

namespace {

// Opens the settings file anew on each call, so polling it shows when the client has written the
// choice. A file that cannot be opened yields an empty string for the parser.
int SavedMute()
{
    std::ifstream file(std::filesystem::path(utility::fs::FileSystem::get_appdata_dir()) / "VemoClient.json");
    return env::ParseSettings({std::istreambuf_iterator<char>(file), {}}).app.preview_mute;
}

// Asks without patience, since the callers poll it. The name says what the next click does: it
// reads "Sound on" while the preview is mute, and "Mute" once preview_mute is 0.
std::string SoundButton(const e2e::Viewer& viewer)
{
    return viewer.reader.Find("mute", 0).Name();
}

} // namespace

TEST_CASE("The pop-up shows the preview of its own title, remembers the sound, and goes when it is not wanted")
{
    e2e::Viewer viewer;
    e2e::Client client;
    const std::vector<POINT> posters = e2e::PostersOfFirstRow(viewer);
    REQUIRE_FALSE(posters.empty());

    // The address of the first title comes when the pop-up shows another one.
    viewer.service.Spoil(R"({"path": "/cms/pc/movieDrama/getSimplePlayInfo", "times": 1, "delay": 2500})");
    // The fourth poster uses up the one delayed answer. Its pop-up has to close before the first
    // poster can open another.
    viewer.screen.MoveMouse(posters[3]);
    REQUIRE(viewer.reader.Find("body", 20000));
    REQUIRE(e2e::ClosePopup(viewer));
    viewer.screen.MoveMouse(posters[0]);
    // Two requests, because the fourth poster made the first of them. With a count of 1 the film
    // taken below could still be the slow one.
    REQUIRE(viewer.service.WaitForRequest(e2e::kPreviewAddresses, 2, 20000));
    const e2e::Film film = e2e::LastPreview(viewer);
    const std::optional<RECT> picture = e2e::WaitForPreview(viewer, film);
    REQUIRE(picture);
    const boost::json::array reads = e2e::Ask(viewer, "requests?path=/films/*").as_array();
    // Equal first and last paths show that the late address did not start the film of the fourth
    // poster, neither before nor after the right one.
    CHECK(reads.front().at("path") == reads.back().at("path"));

    CHECK(e2e::WaitUntil([&] { return SoundButton(viewer) == "Sound on"; }));
    REQUIRE(viewer.Click("mute"));
    CHECK(e2e::WaitUntil([&] { return SoundButton(viewer) == "Mute"; }));
    CHECK(e2e::WaitUntil([] { return SavedMute() == 0; }));

    // From the picture to the text below it: the pop-up stays without its preview.
    viewer.screen.MoveMouse({picture->left + 100, picture->bottom + 60});
    CHECK(e2e::WaitUntil([&] { return !e2e::HasRibbon(viewer, *picture, film); }));
    CHECK(e2e::IsPopupOpen(viewer));
    // Back inside the picture, 60 pixels below its upper edge, the preview has to start again, and
    // the sound chosen before must still be on.
    viewer.screen.MoveMouse({picture->left + 100, picture->top + 60});
    REQUIRE(e2e::WaitForPreview(viewer, film));
    CHECK(e2e::WaitUntil([&] { return SoundButton(viewer) == "Mute"; }));

    // The sweeps pause 0, 150, 300 and 450 ms on each poster. The condition is always false, so
    // WaitUntil serves as a plain pause here.
    for (int sweep = 0; sweep < 4; ++sweep)
        for (const POINT poster : posters) {
            viewer.screen.MoveMouse(poster);
            e2e::WaitUntil([] { return false; }, 150 * sweep); // at last slowly enough for each to open
        }
    viewer.screen.MoveMouse(e2e::kBesideTheWindow);
    CHECK(e2e::WaitUntilPopupIsGone(viewer));
    CHECK(e2e::WaitUntil([&] { return !e2e::HasRibbon(viewer, *picture, film); }));

    // The wheel goes to the page.
    REQUIRE(e2e::WaitForPreview(viewer, e2e::RestOnPoster(viewer, posters[0])));
    // The element is kept and its place is read again later, so scrolling shows as a smaller top.
    const desktop::Element first = viewer.reader.Find("main_frame").FindAll("poster").front();
    const int top = first.Place().top;
    // Counted before the wheel turns, so that a pop-up that is open afterwards passes only if a
    // new address was asked for. With 9 requests before, it takes at least 10.
    const int openings = viewer.service.CountRequests(e2e::kPreviewAddresses);
    viewer.screen.Wheel(posters[0], -3);
    CHECK(e2e::WaitUntil([&] { return first.Place().top < top; }, 20000));
    // It opens anew when the mouse comes to rest on a poster again.
    CHECK(e2e::WaitUntil(
        [&] { return !e2e::IsPopupOpen(viewer) || viewer.service.CountRequests(e2e::kPreviewAddresses) > openings; }));
}

TEST_CASE("The pop-up goes with its page and with the focus, though the mouse stays")
{
    e2e::Viewer viewer;
    e2e::Client client;
    const std::vector<POINT> posters = e2e::PostersOfFirstRow(viewer);
    REQUIRE_FALSE(posters.empty());

    REQUIRE(e2e::WaitForPreview(viewer, e2e::RestOnPoster(viewer, posters[0])));
    // The channel is opened through its own action and not by a click, so the mouse stays on the
    // poster and cannot be what closes the pop-up.
    desktop::Element channel = viewer.reader.Find("navigator_108");
    REQUIRE(channel.Do(channel.Actions().at(0)));
    CHECK(e2e::WaitUntil([&] { return !e2e::IsPopupOpen(viewer); }));

    // Back to the page with the posters, for a second pop-up that the focus shall close.
    REQUIRE(viewer.Click("navigator_101"));
    REQUIRE(e2e::WaitForPreview(viewer, e2e::RestOnPoster(viewer, posters[0])));
    // Another program's window takes the focus while the mouse rests. The long wait below leaves
    // it time to start.
    const e2e::Program other("Tindrel", {"--mode=FEEDBACK"});
    CHECK(e2e::WaitUntil([&] { return !e2e::IsPopupOpen(viewer); }, 30000));
    CHECK(e2e::WaitUntilPopupIsGone(viewer));
}

TEST_CASE("The pop-up goes when the mouse goes down to the panel, where a poster would go on")
{
    constexpr int kPanel = 60;
    e2e::Viewer viewer;
    desktop::OtherProgram desk;
    desk.OpenBottomPanel(kPanel, 0x123456);
    e2e::Client client;
    REQUIRE(viewer.MainWindow(60000));
    // Maximized, the window ends where the panel begins, so a poster can be cut by that edge.
    REQUIRE(viewer.Click("maxbtn"));
    const RECT monitor = platform::MonitorFromPoint({}).area;
    const int edge = monitor.bottom - kPanel;
    std::optional<POINT> cut; // on a poster that the window's lower edge cuts
    const auto find = [&] {
        for (const desktop::Element& poster : viewer.reader.Find("main_frame", 0).FindAll("poster")) {
            // On a monitor 1080 high the edge is at 1020. A poster fits if its top is above 980
            // and its bottom below 1050; the mouse then rests at 1000 and goes down to 1050, which
            // is on the panel but still within the poster's own rectangle.
            const RECT place = poster.Place();
            if (place.right < monitor.right && place.top < edge - 40 && place.bottom > edge + kPanel / 2)
                cut = {(place.left + place.right) / 2, edge - 20};
        }
        return cut.has_value();
    };
    // Polled, because the posters come some time after the window. If several fit, the last one
    // found is used.
    REQUIRE(e2e::WaitUntil(find, 30000));
    REQUIRE(e2e::WaitForPreview(viewer, e2e::RestOnPoster(viewer, *cut)));
    viewer.screen.MoveMouse({cut->x, edge + kPanel / 2});
    CHECK(e2e::WaitUntilPopupIsGone(viewer));
}

TEST_CASE("Who chooses the next film beside the small player gets previews at once")
{
    e2e::Viewer viewer;
    e2e::Client client;
    REQUIRE(e2e::WaitForPicture(viewer, e2e::ClickFirstPoster(viewer)));
    REQUIRE(viewer.Click("player_small_wnd_btn"));
    // The episode list has to be gone first, as a sign that the large player no longer covers the
    // posters.
    REQUIRE(e2e::WaitUntil([&] { return !viewer.reader.Find("selector_episode_list", 0); }));
    const std::vector<POINT> posters = e2e::PostersOfFirstRow(viewer);
    REQUIRE_FALSE(posters.empty());
    CHECK(e2e::WaitForPreview(viewer, e2e::RestOnPoster(viewer, posters[0])));
}
