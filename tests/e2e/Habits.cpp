/*
 * Runs the same short visit against a service that behaves differently each time: start, posters,
 * sign-in by QR code and a film. Each habit gets a viewer and a client of its own, and is set
 * before the client starts so that the first requests meet it too.
 */
#include <doctest/doctest.h>

#include <set>

#include "tests/e2e/AccountSteps.h"
#include "tests/e2e/Films.h"

using namespace e2e;

namespace {

// A grey shape stands there until the picture has come.
bool ShowsPoster(Viewer& viewer)
{
    const RECT place = viewer.reader.Find("poster").Place();
    std::set<std::uint32_t> colours;
    // Looks at 19 points on the diagonal, from 1/20 to 19/20 of the way, and so leaves out the
    // corners. At least 11 different colours are needed, which a plain shape does not have.
    for (int i = 1; i < 20; ++i)
        colours.insert(viewer.screen.ColorAt(place.left + (place.right - place.left) * i / 20,
                                             place.top + (place.bottom - place.top) * i / 20));
    return colours.size() > 10;
}

} // namespace

TEST_CASE("Servers have their habits: the client starts, shows pictures, signs in and plays with each")
{
    for (const std::string habit : {R"({"clock": 180})", R"({"clock": -180})", R"({"capitals": true})",
                                    R"({"redirect": 308})", R"({"waiting": {"state": 0, "token": null}})"}) {
        CAPTURE(habit);
        Viewer viewer;
        viewer.service.Control("wishes", habit);
        Client client;
        REQUIRE(viewer.MainWindow(kPatience));
        REQUIRE(Comes(viewer, "poster"));
        CHECK(WaitUntil([&] { return ShowsPoster(viewer); }, 3 * kPatience)); // the service may have to draw it first

        Use(viewer, "main_login_btn");
        const std::string code = viewer.ReadQrCode();
        // After three questions about its state the code on show must still be the same one, or a
        // phone would scan a code that has been replaced.
        REQUIRE(viewer.service.WaitForRequest("/user/pc/qrcode/state", 3)); // nobody has opened it yet
        CHECK(viewer.ReadQrCode() == code);
        REQUIRE(viewer.ScanQrCode());
        REQUIRE(GetsSignedIn(viewer));

        const Film film = ClickFirstPoster(viewer);
        REQUIRE_FALSE(film.id.empty());
        CHECK(WaitForPicture(viewer, film));
    }
}
