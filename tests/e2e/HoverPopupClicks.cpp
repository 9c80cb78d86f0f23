/*
 * Clicks three parts of the pop-up in turn and checks that each click plays the title of the
 * poster beneath. Each round rests on the same poster, waits for the preview, clicks, and looks at
 * the last address request; then it closes the player and returns to the first page, so that the
 * next round starts alike.
 */
#include <doctest/doctest.h>

#include "tests/e2e/Previews.h"

namespace {

// The count covers all address requests since the viewer began, not those of one click. The last
// request must name the film.
bool WasAskedToPlay(e2e::Viewer& viewer, const e2e::Film& film, int count)
{
    if (!viewer.service.WaitForRequest(e2e::kAddresses, count, 20000))
        return false;
    const auto requests = e2e::Ask(viewer, std::string("requests?path=") + e2e::kAddresses);
    return boost::json::serialize(requests.as_array().back()).find("contentId=" + film.id) != std::string::npos;
}

} // namespace

TEST_CASE("A click where the poster was plays its title, whatever part of the pop-up lies there")
{
    e2e::Viewer viewer;
    e2e::Client client;
    const std::vector<POINT> posters = e2e::PostersOfFirstRow(viewer);
    REQUIRE_FALSE(posters.empty());
    // The counter lives as long as the loop, so the three rounds wait for 1, 2 and 3 requests.
    for (int plays = 0; const std::string part : {"click_check_bk", "body", "play"}) {
        CAPTURE(part);
        const e2e::Film film = e2e::RestOnPoster(viewer, posters[0]);
        REQUIRE(e2e::WaitForPreview(viewer, film));
        REQUIRE(viewer.Click(part));
        CHECK(WasAskedToPlay(viewer, film, ++plays));
        CHECK(e2e::WaitUntilPopupIsGone(viewer));
        // The film has to be on the screen before its player is closed, or the next round could
        // begin while it is still opening.
        REQUIRE(e2e::WaitForPicture(viewer, film));
        REQUIRE(ClosePlayer(viewer));
        REQUIRE(viewer.Click("navigator_101"));
    }
}
