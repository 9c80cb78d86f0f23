/*
 * Starts the client with a stored sign-in while the service is away or gives no usable answer, and
 * checks that this is not taken for a refusal. The database is filled and the service spoiled
 * before the client starts, because the start is what has to fail. Afterwards the service
 * recovers, and the viewer has to be signed in without typing a password.
 */
#include "tests/e2e/Downloading.h"

// A sign-in that the start could not restore, for want of an answer.
using namespace e2e;

TEST_CASE("Downloads that are looked at before the line is there go on by themselves, and nobody has to sign in")
{
    Viewer viewer;
    const std::string user = std::to_string(SignIn(viewer, "tor@example.org").userId);
    StoreDownload(user);
    // doctest runs the whole case once for each of the two, so everything below has to hold for
    // both kinds of failure.
    SUBCASE("the service can't tell who that is")
    {
        viewer.service.Spoil(
            R"([{"path": "/auth/pc/refreshToken", "part": 0}, {"path": "/auth/pc/userInfo", "part": 0}])");
    }
    SUBCASE("there is no service at all")
    {
        viewer.service.Stop();
    }
    Client client;
    REQUIRE(viewer.MainWindow(60000));
    Use(viewer, "main_download_btn");
    Use(viewer, "downloading");
    CHECK(Says(viewer, "failure", "Check the network"));
    CHECK_FALSE(viewer.reader.Find("password_edit", 3000));
    Use(viewer, "net_refresh");
    CHECK_FALSE(viewer.reader.Find("password_edit", 3000));

    // One pair of calls ends both kinds of failure. Nothing is clicked after it: the list has to
    // come by itself.
    viewer.service.Stop();
    viewer.service.Start();
    REQUIRE(Comes(viewer, "delete_all_download"));
    CHECK(viewer.service.WaitForRequest("/app/drama/download", 1, kPatience));
    CHECK_FALSE(viewer.reader.Find("failure", 0));
}

TEST_CASE("Who comes back after weeks, while the service can't tell who they are, stays signed in")
{
    Viewer viewer;
    SignIn(viewer);
    // SignIn stores just the id, the token and the account type. The name and the account are
    // added here, and the time is moved back to make the sign-in an old one.
    AskDatabase(
        "UPDATE user_info SET NAME = 'Mira', ACCOUNT = 'mira@example.org', TIMESTAMP = DATETIME('now', '-20 days')");
    viewer.service.Spoil(R"([{"path": "/auth/pc/refreshToken", "code": "B0001"},
                             {"path": "/auth/pc/userInfo", "code": "B0001"}])");
    {
        Client client;
        WaitForFirstPage(viewer);
        Use(viewer, "main_login_btn");
        REQUIRE(Comes(viewer, "login_btn"));
        viewer.screen.Key("Escape");
        REQUIRE(Goes(viewer, "login_btn"));
    }
    viewer.service.Clear("weather");
    // The first answer succeeds but names nobody, so one question is not enough to get signed in.
    viewer.service.Spoil(R"({"path": "/auth/pc/userInfo", "times": 1, "data": null})");
    Client client;
    WaitForFirstPage(viewer);
    CHECK(GetsSignedIn(viewer));
}

TEST_CASE("A service that can't tell who the viewer is gets fewer questions the longer that lasts")
{
    constexpr const char* profile = "/auth/pc/userInfo";
    Viewer viewer;
    SignIn(viewer);
    Client client;
    WaitForFirstPage(viewer);
    REQUIRE(GetsSignedIn(viewer));
    REQUIRE(Goes(viewer, "tip"));
    viewer.service.Spoil(R"({"path": "/auth/pc/userInfo", "code": "B0001"})");
    // The limit counts from here over all four rounds together, not per click. With 5 requests so
    // far, the 23rd must not arrive before the last round ends.
    const int asked = viewer.service.CountRequests(profile);
    for (int click = 0; click < 4; ++click) { // each of them asks anew
        Use(viewer, "main_login_btn");
        CHECK_FALSE(viewer.service.WaitForRequest(profile, asked + 18, 4000));
    }
}
