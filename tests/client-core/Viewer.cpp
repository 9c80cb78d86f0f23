/*
 * Checks which user id owns the downloads and the history, for a viewer who is signed in,
 * remembered or unknown. The fake viewer is shared, so each row sets both its token and its saved
 * user.
 */
#include "ZQClient/core/Viewer.h"

#include <doctest/doctest.h>

#include "tests/support/FakeViewer.h"

TEST_CASE("Whose downloads and whose history a computer shows, also without the service")
{
    // A current token outweighs the saved user.
    const struct {
        const char* token;
        login::SavedUserInfo last;
        const char* downloads;
        const char* history;
    } cases[] = {
        {"signed in", {.token = "of another", .userId = 5}, "7", "7"},
        {"", {.token = "not tried yet", .userId = 5}, "5", "5"},
        {"", {.userId = 5}, "5", ""}, // the service has ended their sign-in
        {"", {}, "", ""},
    };
    FakeViewer& viewer = FakeViewer::Get();
    for (const auto& c : cases) {
        CAPTURE(c.downloads);
        viewer.token = c.token;
        viewer.saved = c.last;
        CHECK(GetOwnerOfDownloads() == c.downloads);
        CHECK(GetOwner() == c.history);
    }
}
