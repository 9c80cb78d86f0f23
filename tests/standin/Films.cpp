#include <doctest/doctest.h>

#include <cstdlib>

#include "tests/standin/Client.h"

namespace json = boost::json;

namespace {

std::string Output(const std::string& command)
{
    std::string text;
    FILE* pipe = popen(command.c_str(), "r");
    for (int letter = 0; pipe && (letter = fgetc(pipe)) != EOF;)
        text += static_cast<char>(letter);
    if (pipe)
        pclose(pipe);
    return text;
}

} // namespace

TEST_CASE("a film plays from any place in each of its forms, and its pixels tell which episode it is")
{
    StandIn service;
    Client client(service);
    for (const std::string form : {"mkv", "ts", "m3u8", "m3u8?seconds=10&open"}) {
        CAPTURE(form);
        service.Control("POST", "wishes", R"({"films": ")" + form + "\"}");
        const json::value info = client.Get("/media/pc/getPlayInfo", {{"category", "1"},
                                                                      {"contentId", "1001"},
                                                                      {"definition", "QUIBO_LD"},
                                                                      {"episodeId", "1001002"},
                                                                      {"formats", ""},
                                                                      {"tryCode", "0"}});
        const std::string sealed = json::value_to<std::string>(info.at("data"));
        const json::value play = json::parse(Client::Decrypt(client.key, Client::FromBase64(sealed), true));
        const std::string url = json::value_to<std::string>(play.at("mediaUrl"));

        const StandIn::Reply head = service.Ask("GET", url, {}, {{"Range", "bytes=0-99"}});
        CHECK(head.status == 206);
        const std::string size = head.headers.at("content-range").substr(std::string("bytes 0-99/").size());
        CHECK(service.Ask("GET", url, {}, {{"Range", "bytes=" + size + "-"}}).status == 416);

        // The colour of the ribbon at the left edge, far into the film.
        const std::string authority = (service.Folder() / "ca.pem").string();
        const std::string pixel = Output("ffmpeg -v error -ss 130.5 -ca_file " + authority + " -tls_verify 1 -i '" +
                                         url + "' -frames:v 1 -vf crop=2:2:4:180 -f rawvideo -pix_fmt rgb24 -");
        REQUIRE(pixel.size() == 12);
        const json::value film = json::parse(service.Control("GET", "film?id=1001&episode=2"));
        CHECK(film.at("seconds") == play.at("totalDuration"));
        const long colour = std::strtol(json::value_to<std::string>(film.at("colour")).c_str() + 1, nullptr, 16);
        for (int part = 0; part < 3; ++part)
            CHECK(std::abs(static_cast<unsigned char>(pixel[part]) - (colour >> (16 - part * 8) & 255)) < 12);
    }
}

TEST_CASE("a download address opens with the sign that came with it")
{
    StandIn service;
    Client client(service);
    const json::value user = json::parse(service.Control("POST", "sign-in", R"({"email":"tor@example.org"})"));
    const std::string query = "episodeSid=1001001&hsdrOpen=0&quality=QUIBO_LD&seasonId=1001&subtitle=0";
    const std::string source =
        "GET\naliId:device\nct:windows_pc_vemo_default\ncv:100\nt:5\n/app/drama/download?" + query;
    StandIn::Headers headers{
        {"aliId", "device"},
        {"ct", "windows_pc_vemo_default"},
        {"cv", "100"},
        {"t", "5"},
        {"token", json::value_to<std::string>(user.at("token"))},
        {"uet", "8"},
        {"x-ca-sign", Client::Base64(Client::Hmac(client.Setting("download_signing_key"), source))}};
    const json::value answer = json::parse(service.Ask("GET", "/app/drama/download?" + query, {}, headers).body);
    REQUIRE(answer.at("code") == "0000");

    // Every block is laid over with the same vector, so it is opened block by block.
    const std::string bytes = Client::FromBase64(json::value_to<std::string>(answer.at("data").at("m3u8").at("url")));
    const std::string key = json::value_to<std::string>(answer.at("data").at("newSign")).substr(4, 16);
    const std::string vector = client.Setting("download_address_vector");
    std::string address;
    for (std::size_t at = 0; at < bytes.size(); ++at) {
        const std::size_t block = at / 16 * 16;
        const std::string opened = Client::Decrypt(key, bytes.substr(block, 16));
        address += static_cast<char>(opened[at % 16] ^ std::stoi(vector.substr(at % 16 * 2, 2), nullptr, 16));
    }
    address.resize(address.size() - static_cast<std::size_t>(address.back()));
    CHECK(service.Ask("GET", address, {}, {{"Range", "bytes=0-3"}}).body == "\x1A\x45\xDF\xA3");

    headers.back().second[0] ^= 1;
    CHECK(json::parse(service.Ask("GET", "/app/drama/download?" + query, {}, headers).body).at("code") != "0000");
}
