#include <doctest/doctest.h>

#include <future>

#include "tests/standin/Client.h"

namespace json = boost::json;

TEST_CASE("bad days come as wished, for one path and as often as wished")
{
    StandIn service;
    Client client(service);
    const char* path = "/home/pc/navigationBar";
    const auto wish = [&](const std::string& effects) {
        service.Control("POST", "weather", R"({"path":"/home/pc/navigationBar","times":1,)" + effects + "}");
    };

    wish(R"("code":"A0802")");
    CHECK(client.Get(path).at("code") == "A0802");
    wish(R"("body":"{not json")");
    CHECK(client.Get(path).is_null());
    wish(R"("part":0.5)");
    CHECK(service.Ask("GET", path, {}, client.Headers("")).status == 0);
    wish(R"("part":0)");
    CHECK(service.Ask("GET", path, {}, client.Headers("")).status == 0);
    wish(R"("data":{"navigationBarItemList":[]})");
    CHECK(client.Get(path).at("data").at("navigationBarItemList").as_array().empty());

    CHECK(client.Get(path).at("code") == "00000"); // each was wished once
    const json::value asked = json::parse(service.Control("GET", "requests?path=/home/pc/navigationBar"));
    CHECK(asked.as_array().size() == 6);
    CHECK(asked.at(0).at("remark") == "A0802");
}

TEST_CASE("an answer can be overtaken by the next one")
{
    StandIn service;
    Client client(service);
    service.Control("POST", "weather", R"({"path":"/home/pc/getHome","times":2,"overtaken":true})");
    const auto ask = [&] { return client.Get("/home/pc/getHome", {{"navigationId", "103"}, {"page", "0"}}); };
    std::future<json::value> first = std::async(std::launch::async, ask);
    CHECK(first.wait_for(std::chrono::milliseconds(600)) == std::future_status::timeout);
    CHECK(ask().at("code") == "00000");
    CHECK(first.get().at("code") == "00000");
}

TEST_CASE("whatever a client sends, the others are served")
{
    StandIn service;
    Client client(service);
    const std::string huge(200000, 'x');
    service.Ask("GET", "/pictures/../../../etc/passwd/poster.jpg");
    service.Ask("GET", "/pictures/lantern-tide/poster.en.jpg?imageMogr2/thumbnail/999999x999999/format/tiff");
    service.Ask("GET", "/films/lantern-tide/-1.QUIBO_LD.mkv");
    service.Ask("POST", "/user/behavior/pc/history/addBatchLog", "[[[[", client.Headers(""));
    service.Ask("POST", "/user/auth/pc/login", "[{\"param\":{}}]", client.Headers("{}"));
    service.Ask("BREW", "/" + huge.substr(0, 60000));
    service.Ask("POST", "/cms/pc/search/hot", huge, {{"Body", huge}, {"Range", "bytes=9-1"}});
    CHECK(client.Get("/home/pc/navigationBar").at("code") == "00000");
}
