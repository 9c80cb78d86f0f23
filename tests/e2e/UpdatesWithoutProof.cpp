/*
 * One client stays up while the service offers it one bad package after another, and last a good
 * one. Each round sets an offer, provokes a new check through the message window and then waits
 * for the refusal in the log. Refusals are compared with the count from before the round, so the
 * rounds must run one at a time.
 */
#include "tests/e2e/SignIn.h"
#include "tests/e2e/UpdateOffers.h"
#include "tests/utility/TestServer.h"

using namespace packages;

TEST_CASE("Packages without proof are neither offered nor kept, and do not end the checks")
{
    e2e::Viewer viewer;
    e2e::SignIn(viewer);
    const std::string script = "#!/bin/sh\n" + std::string(300'000, '#') + "\n";
    const Path files = ServiceFolder() / "files";
    const std::string good = Publish("good", script);
    // Cuts the four letters of "good", which leaves an address ending in "/files/".
    const std::string there = good.substr(0, good.size() - 4);
    std::atomic<int> plain_requests = 0;
    // Serves the good package with its true signature, so that only the address can be the reason
    // to refuse it. The counter shows whether anyone asked.
    TestServer plain([&](TestServer::Client& client, const std::string& request) {
        ++plain_requests;
        const std::string body = ReadFile(files / (request.find(".sig") == std::string::npos ? "good" : "good.sig"));
        client.Send("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body);
    });

    // All begin as properly signed packages and are spoilt afterwards, because Publish would write
    // file and signature anew.
    for (const char* name : {"unsigned", "altered", "short", "stranger", "broken", "redirected", "range"})
        Publish(name, script);
    remove(files / "unsigned.sig");
    WriteFile(files / "altered", script + "#");
    resize_file(files / "short", 1000);
    MakeKey(ServiceFolder() / "stranger.key");
    Sign(files / "stranger", ServiceFolder() / "stranger.key");
    viewer.service.Spoil(R"({"path": "/files/broken", "part": 0.5})");
    viewer.service.Spoil(R"({"path": "/files/redirected", "location": ")" + plain.Url("/good") + "\"}");
    viewer.service.Spoil(R"({"path": "/files/range", "status": 416})");

    e2e::Client client;
    const auto refusals = [] {
        return e2e::CountInLog("ERROR", "skip update") + e2e::CountInLog("ERROR", "update status=");
    };
    REQUIRE(e2e::WaitUntil([] { return e2e::CountInLog("INFO", "there is no update") == 1; }, kPatience));
    REQUIRE(viewer.service.WaitForRequest("/config/pc/home/popup", 1, kPatience));

    // The service asks for a check by answering something else with this code.
    viewer.service.Spoil(R"({"path": "/user/message", "code": "A0802"})");
    // The count is taken before the press, so that a quick check is not missed. The message window
    // is closed again because the next round needs to open it anew.
    const auto check = [&](const std::string& address) {
        Offer(viewer, 2, address);
        const int checks = viewer.service.CountRequests(kVersionInfo);
        REQUIRE(viewer.reader.Find("main_message_btn").Press());
        REQUIRE(viewer.service.WaitForRequest(kVersionInfo, checks + 1, kPatience));
        REQUIRE(viewer.reader.Find("wnd_close", kPatience).Press());
        REQUIRE(e2e::WaitUntil([&] { return !viewer.reader.Find("wnd_close", 0); }, kPatience));
    };
    for (const std::string& address :
         {there + "unsigned", there + "altered", there + "short", there + "stranger", there + "broken",
          there + "redirected", plain.Url("/good"), there, there + "..", there + "a\\good", good + "?a=1"}) {
        CAPTURE(address);
        const int before = refusals();
        check(address);
        // Exactly one refusal per address, with nothing left on disk.
        REQUIRE(e2e::WaitUntil([&] { return refusals() == before + 1 && KeptFiles().empty(); }, kPatience));
        CHECK_FALSE(viewer.reader.Find("update", 0));
    }
    CHECK(plain_requests == 0);

    const int before = refusals();
    check(there + "range");
    // Here one offer brings five refusals, matching the five requests counted at the end.
    REQUIRE(e2e::WaitUntil([&] { return refusals() == before + 5; }, kPatience));

    check(good);
    CHECK(WaitForPrompt(viewer));
    // Counted after the good offer was handled, so a sixth try in the meantime would show.
    CHECK(viewer.service.CountRequests("/files/range") == 5);
}
