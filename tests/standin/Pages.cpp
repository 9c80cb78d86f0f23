#include <doctest/doctest.h>

#include "tests/standin/Client.h"

namespace json = boost::json;

TEST_CASE("a client that follows the rules finds the service, its channels and their pages")
{
    StandIn service;
    Client client(service);

    const auto list = service.Ask("GET", "/config/high_defense_domain_prd_win_pc_vemo_default");
    const json::value domains = json::parse(client.OpenDomainList(list.body));
    CHECK(domains.at(0).at("clientType") == "windows_pc_vemo_default");
    CHECK(domains.at(0).at("i") == json::value(service.Host()));

    const json::value bar = client.Get("/home/pc/navigationBar");
    REQUIRE(bar.at("code") == "00000");
    for (const json::value& channel : bar.at("data").at("navigationBarItemList").as_array()) {
        const std::string id = std::to_string(channel.at("id").as_int64());
        const json::value page = client.Get("/home/pc/getHome", {{"navigationId", id}, {"page", "0"}});
        REQUIRE(page.at("code") == "00000");
        const json::array& sections = page.at("data").at("recommendItems").as_array();
        const json::value& leads_to = channel.at("redirectContentType");
        if (leads_to == "RANK" || leads_to == "MOVIE_RESERVE") // these have requests of their own
            continue;
        CHECK(sections.size() >= 9);
        CHECK(sections.at(0).at("homeSectionType") == "BANNER");
        for (const json::value& section : sections) {
            const json::value& type = section.at("homeSectionType");
            const bool has_wide_cards = type == "BLOCK_GROUP" || type == "MOVIE_RESERVE";
            CHECK(section.at("recommendContentVOList").as_array().size() >= (has_wide_cards ? 6 : 8));
        }
    }

    client.language = "ar";
    CHECK(client.Get("/home/pc/navigationBar").at("data").at("navigationBarItemList").at(0).at("name") == "مختارات");
}

TEST_CASE("a request that does not prove itself is refused")
{
    StandIn service;
    Client client(service);
    const auto refused = [](const json::value& answer) { return answer.at("code") == "A0340"; };

    CHECK(refused(json::parse(service.Ask("GET", "/home/pc/navigationBar").body)));

    StandIn::Headers headers = client.Headers("");
    for (const char* name : {"sign", "usertype", "aesKey", "currentTime"}) {
        StandIn::Headers changed = headers;
        for (auto& [field, value] : changed) {
            if (field == name)
                value.back() = value.back() == '1' ? '2' : '1';
        }
        INFO(name);
        CHECK(refused(json::parse(service.Ask("GET", "/home/pc/navigationBar", {}, changed).body)));
    }
    // The signature covers what is asked for.
    CHECK(refused(
        json::parse(service.Ask("GET", "/home/pc/getHome?navigationId=101&page=0", {}, client.Headers("1020")).body)));
}
