#include "tests/e2e/UpdateOffers.h"

using namespace packages;

TEST_CASE("An update can wait until the next start, is proved again, runs, and ends the client")
{
    e2e::Viewer viewer;
    Offer(viewer, 1);
    // Written after the Viewer, whose constructor clears the client's folders, and before the
    // client starts.
    const Path used_up = e2e::DataFolder() / "update/1.0.0.0/vemo-update.run";
    WriteFile(used_up, "what brought this version");
    {
        e2e::Client client;
        REQUIRE(WaitForPrompt(viewer));
        CHECK_FALSE(exists(used_up));
        REQUIRE(viewer.Click("cancel_update"));
        CHECK(WaitUntilPromptIsGone(viewer));
        REQUIRE(viewer.Click("main_setting_btn")); // no cover is left
        CHECK(viewer.reader.Find("settings", kPatience));
    }
    e2e::Client client;
    REQUIRE(WaitForPrompt(viewer));
    // Still one request after two starts, so the second prompt came from the kept file.
    CHECK(viewer.service.CountRequests("/updates/vemo-update.run") == 1);

    const Path package = KeptFiles().at(0);
    const Path evil_trace = e2e::DataFolder() / "evil.ran";
    // A changed package must not run: the click has to lead to a second download and a new prompt
    // instead.
    WriteFile(package, "#!/bin/sh\ntouch '" + evil_trace.string() + "'\n");
    REQUIRE(viewer.Click("update"));
    REQUIRE(viewer.service.WaitForRequest("/updates/vemo-update.run", 2, kPatience));
    REQUIRE(WaitForPrompt(viewer));
    CHECK(client.IsRunning());

    REQUIRE(viewer.Click("update"));
    CHECK(client.WaitForEnd(kPatience) == 0);
    CHECK(e2e::WaitUntil([&] { return fs::exists(package.string() + ".ran"); }, kPatience));
    CHECK_FALSE(exists(evil_trace));
}

TEST_CASE("A forced update can't be turned down, and the client stays when its package does not start")
{
    e2e::Viewer viewer;
    // The content has no "#!" line, so the kernel refuses to execute it, which gives the error
    // counted below.
    Offer(viewer, 2, Publish("no program", "true\n"));
    e2e::Client client;
    REQUIRE(WaitForPrompt(viewer));
    CHECK_FALSE(viewer.reader.Find("cancel_update", 0));
    viewer.screen.Key("Escape");
    for (int attempt = 1; attempt <= 2; ++attempt) {
        REQUIRE(e2e::WaitUntil([&] { return viewer.reader.Find("update").Has("enabled"); }, kPatience));
        REQUIRE(viewer.reader.Find("update").Press()); // the toast may lie in the mouse's way
        REQUIRE(e2e::WaitUntil([&] { return e2e::CountInLog("ERROR", "Exec format error") == attempt; }, kPatience));
    }
    CHECK(client.IsRunning());
}
