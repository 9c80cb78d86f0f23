#include <doctest/doctest.h>

#include "tests/standin/Client.h"

namespace json = boost::json;

namespace {

std::string SignIn(const StandIn& service, const char* email)
{
    return json::value_to<std::string>(
        json::parse(service.Control("POST", "sign-in", "{\"email\":\"" + std::string(email) + "\"}")).at("token"));
}

} // namespace

TEST_CASE("an account signs in, renews its token, and signs in quickly after it has signed out")
{
    StandIn service;
    Client client(service);
    const char* body = R"({"countryCode":"","loginType":"email","param":"mira@example.org","pwd":"lantern7"})";
    const json::value login = client.Post("/user/auth/pc/login", body, "emailmira%40example.orglantern7");
    REQUIRE(login.at("code") == "00000");
    client.token = json::value_to<std::string>(login.at("data").at("token"));

    const json::value info = client.Post("/auth/pc/userInfo").at("data");
    CHECK(info.at("userId") == login.at("data").at("userId"));
    CHECK(info.at("userVipInfo").at("status") == 0);

    const std::string old = client.token;
    client.token = json::value_to<std::string>(client.Post("/auth/pc/refreshToken").at("data"));
    CHECK(client.token != old);
    const json::value saved = client.Post("/auth/pc/fastLogout").at("data");
    CHECK(client.Post("/auth/pc/userInfo").at("code") == "A0230");
    client.token = json::value_to<std::string>(saved);
    CHECK(client.Post("/auth/pc/fastLogin", R"({"pcModel":"","pcSystem":""})").at("code") == "00000");

    const char* wrong = R"({"countryCode":"","loginType":"email","param":"mira@example.org","pwd":"lantern8"})";
    CHECK(client.Post("/user/auth/pc/login", wrong, "emailmira%40example.orglantern8").at("code") != "00000");
}

TEST_CASE("a QR code signs in once its address has been opened")
{
    StandIn service;
    Client client(service);
    const json::value code = client.Get("/user/pc/qrcode/info").at("data");
    const Client::Parameters key{{"oauthKey", json::value_to<std::string>(code.at("oauthKey"))}};
    CHECK(client.Get("/user/pc/qrcode/state", key).at("data").is_null());
    CHECK(service.Ask("GET", json::value_to<std::string>(code.at("url"))).status == 200);
    client.token = json::value_to<std::string>(client.Get("/user/pc/qrcode/state", key).at("data").at("token"));
    CHECK(client.Post("/auth/pc/userInfo").at("data").at("email") == "mira@example.org");
}

TEST_CASE("what a viewer watches and keeps comes back, also after the service has started anew")
{
    const std::filesystem::path folder = std::filesystem::path(std::getenv("XDG_DATA_HOME")) / "kept";
    std::string token;
    {
        StandIn service(folder);
        Client client(service);
        token = client.token = SignIn(service, "mira@example.org");
        const char* watched = R"([{"category":1,"contentEpisodeId":1001003,"contentId":"1001","definition":"QUIBO_HD",)"
                              R"("episodeNo":3,"progress":77,"timestamp":1700000000000,"totalDuration":240}])";
        CHECK(client.Post("/user/behavior/pc/history/addBatchLog", watched, "110010031001QUIBO_HD3771700000000000240")
                  .at("code") == "00000");
        CHECK(client.Post("/user/behavior/pc/favorites/add", R"({"contentId":"1002","type":0})", "10020").at("code") ==
              "00000");
    }
    StandIn service(folder);
    Client client(service);
    client.token = token;
    const json::value history = client.Get("/user/behavior/pc/history/findLimit").at("data");
    REQUIRE(history.as_array().size() == 1);
    CHECK(history.at(0).at("contentTitle") == "Lantern Tide");
    CHECK(history.at(0).at("progress") == 77);
    CHECK(client.Get("/user/behavior/pc/history/getBingeWatching").at("data").at(0).at("contentId") == "1001");

    const json::value page =
        client.Post("/user/behavior/pc/favorites/findNew", R"({"orders":[],"page":0,"size":10})", "010").at("data");
    CHECK(page.at("content").at(0).at("title") == "Saltbird");
    CHECK(page.at("endFlag") == true);

    client.Post("/user/behavior/pc/history/delBatch");
    CHECK(client.Get("/user/behavior/pc/history/findLimit").at("data").as_array().empty());
}

TEST_CASE("an order is paid by opening its payment page, and makes a member")
{
    StandIn service;
    Client client(service);
    client.token = SignIn(service, "mira@example.org");
    const json::value goods = client.Get("/commodity/pc/market/vip/goods/list").at("data").at("basicVipGoods").at(0);
    const std::string price = json::serialize(goods.at("localPrice"));
    const std::string body = R"({"goodsCode":"vip31","goodsId":11,"localUnit":"USD","marketId":11,"packageName":"x",)"
                             R"("payMethod":"card","planCode":"","price":)" +
                             price + "}";
    const json::value order =
        client.Post("/order/h5/vip/aggregation/prePay", body, "vip3111USD11xcard" + price).at("data");
    const Client::Parameters number{{"orderSn", json::value_to<std::string>(order.at("orderSn"))}};
    CHECK(client.Get("/order/h5/vip/user/deliverStatus", number).at("data").is_null());
    service.Ask("GET", json::value_to<std::string>(order.at("paymentUrl")));
    CHECK(client.Get("/order/h5/vip/user/deliverStatus", number).at("data") == true);
    CHECK(client.Post("/auth/pc/userInfo").at("data").at("userVipInfo").at("status") == 1);
    CHECK(client.Get("/order/h5/vip/user/subscribe_goods").at("data").as_array().size() == 1);
}
