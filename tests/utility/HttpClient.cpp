#include "utility/HttpClient.h"

#include <doctest/doctest.h>
#include <zlib.h>

#include <chrono>

#include "tests/support/HostNames.h"
#include "tests/utility/TestServer.h"
#include "utility/Connection.h"

using namespace utility::net;

namespace {

struct Answer {
    HttpResponse response;
    std::string log;
    std::string error;
};

Answer Get(CHttpClient& client, const std::string& url, const Headers& headers = {})
{
    Answer answer;
    answer.response = client.Get(url, headers, answer.log, answer.error);
    return answer;
}

TestServer::Handler Always(const std::string& answer)
{
    return [answer](TestServer::Client& client, const std::string&) {
        client.Send(answer);
        if (answer.find("Content-Length") == std::string::npos && answer.find("chunked") == std::string::npos)
            client.Drop();
    };
}

std::string Gzip(const std::string& text)
{
    z_stream stream = {};
    deflateInit2(&stream, 6, Z_DEFLATED, 16 + MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
    std::string result(1000, '\0');
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(text.data()));
    stream.avail_in = static_cast<uInt>(text.size());
    stream.next_out = reinterpret_cast<Bytef*>(result.data());
    stream.avail_out = static_cast<uInt>(result.size());
    deflate(&stream, Z_FINISH);
    result.resize(stream.total_out);
    deflateEnd(&stream);
    return result;
}

} // namespace

TEST_CASE("Splitting addresses")
{
    struct Case {
        const char* url;
        bool https;
        const char* host;
        const char* port;
        const char* target;
    };
    for (const auto& expected : {Case{"https://example/a?b=1", true, "example", "443", "/a?b=1"},
                                 {"https://example:8080/a", true, "example", "8080", "/a"},
                                 {"http://example:/", false, "example", "80", "/"},
                                 {"http:xx/p", false, "", "80", "/p"}}) {
        CAPTURE(expected.url);
        bool https = false;
        std::string host, port, target;
        CHECK(CHttpClient::ParseUrl(expected.url, https, host, port, target));
        CHECK(https == expected.https);
        CHECK(host == expected.host);
        CHECK(port == expected.port);
        CHECK(target == expected.target);
    }
    for (const char* url : {"", "example", "ftp://h/", "HTTPS://h/", "https:/", "https://", "https://h", "http"}) {
        CAPTURE(url);
        bool https = false;
        std::string host, port, target;
        CHECK_FALSE(CHttpClient::ParseUrl(url, https, host, port, target));
    }
}

TEST_CASE("Encoding as forms do")
{
    CHECK(CHttpClient::urlEncode("a b/\xC3\xA4-._~\n") == "a+b%2f%c3%a4-._~%0a");
    CHECK(CHttpClient::urlDecode("a+b%2F%c3%a4") == "a b/\xC3\xA4");
    CHECK(CHttpClient::urlDecode("%4") == "\x04");
    CHECK(CHttpClient::urlDecode("%2Gx") == "\x02x");
    CHECK(CHttpClient::urlDecode("%zzx").size() == 2);
}

TEST_CASE("What is sent and what is logged")
{
    std::string request;
    TestServer server([&](TestServer::Client& client, const std::string& received) {
        request = received;
        client.Send("HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\nX-A: 1\r\nX-A: 2\r\n\r\nbody");
    });
    CHttpClient client;
    Answer answer =
        Get(client, server.Url("/a?b=1"), {{"User-Agent", "me"}, {"token", "secret"}, {"lang", "e\r\nX: y"}});
    CHECK(request ==
          "GET /a?b=1 HTTP/1.1\r\nHost: 127.0.0.1\r\nUser-Agent: me\r\nlang: eX: y\r\ntoken: secret\r\n\r\n");
    CHECK(answer.log ==
          "curl --location --request GET '" + server.Url("/a?b=1") +
              "' \\\n--header 'User-Agent: me' \\\n--header 'lang: e\r\nX: y' \\\n--header 'token: ***' ");
    CHECK(answer.response.status == 404);
    CHECK(answer.response.body == "body");
    CHECK(answer.response.headers["x-a"] == "2");
    CHECK(answer.error == "status 404");

    std::string log, error;
    CHECK(client.Post(server.Url("/p"), {}, R"({"a":1})", log, error) == "body");
    CHECK(request == "POST /p HTTP/1.1\r\nHost: 127.0.0.1\r\nUser-Agent: Boost.Beast/351\r\nBody: {\"a\":1}\r\n"
                     "Content-Length: 7\r\n\r\n{\"a\":1}");
    CHECK(log == "curl --location --request POST '" + server.Url("/p") + "' \\\n--data-raw '{\"a\":1}'");
    for (const std::string body : {"", R"({"password":"x"})", "a\r\nb"}) {
        client.Post(server.Url("/p"), {}, body, log, error);
        CHECK(request.find("\r\nBody:") == std::string::npos);
        CHECK(request.find("\r\nContent-Length: " + std::to_string(body.size())) != std::string::npos);
    }
    CHECK(client.Delete(server.Url("/d"), {}) == "body");
    CHECK(request.starts_with("DELETE /d HTTP/1.1\r\n"));
}

TEST_CASE("Answers of all kinds")
{
    const std::string packed = Gzip("unasked");
    struct Case {
        std::string answer;
        std::int32_t status;
        std::string body;
    };
    for (const auto& [answer, status, body] : {
             Case{"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n3\r\nabc\r\n2;x\r\nde\r\n0\r\n\r\n", 200,
                  "abcde"},
             {"HTTP/1.1 200 OK\r\n\r\nuntil the end", 200, "until the end"},
             {"HTTP/1.1 103 Early Hints\r\nLink: x\r\n\r\nHTTP/1.1 500 No\r\nContent-Length: 1\r\n\r\nx", 500, "x"},
             {"HTTP/1.1 200 OK\r\nContent-Encoding: gzip\r\nContent-Length: " + std::to_string(packed.size()) +
                  "\r\n\r\n" + packed,
              200, "unasked"},
             {"HTTP/1.1 200 OK\r\nContent-Encoding: gzip\r\nContent-Length: 3\r\n\r\nabc", 0, ""},
             {"HTTP/1.1 200 OK\r\nX: " + std::string(9000, 'x') + "\r\nContent-Length: 0\r\n\r\n", 0, ""},
             {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n1;" + std::string(100'000, 'x') +
                  "\r\na\r\n0\r\n\r\n",
              0, ""},
             {"HTTP/1.1 200 OK\r\nContent-Length: 8388609\r\n\r\n" + std::string(8388609, 'x'), 0, ""},
             {"HTTP/1.1 200 OK\r\nContent-Length: 8388608\r\n\r\n" + std::string(8388608, 'x'), 200,
              std::string(8388608, 'x')},
             {"SSH-2.0 hello\r\n", 0, ""},
         }) {
        CAPTURE(answer.substr(0, 100));
        TestServer server(Always(answer));
        CHttpClient client;
        Answer got = Get(client, server.Url("/"));
        CHECK(got.response.status == status);
        CHECK((got.response.body == body));
        CHECK(got.error.empty() == (status == 200));
    }
    TestServer cut([](TestServer::Client& client, const std::string&) {
        client.Send("HTTP/1.1 200 OK\r\nContent-Length: 10\r\n\r\nhalf");
        client.Drop();
    });
    CHttpClient client;
    CHECK(Get(client, cut.Url("/")).response.status == 0);
}

TEST_CASE("The service's clock and the viewer's country")
{
    std::string fields;
    TestServer server([&](TestServer::Client& client, const std::string&) {
        client.Send("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n" + fields + "\r\n");
    });
    CHttpClient client;
    CHECK(client.GetServerTime() == 0);
    for (const auto& [sent, country] : {std::pair{"currenttime: 1700000000000\r\nUM_Event_Country: ID\r\n", "ID"},
                                        {"currentTime: 0\r\nUM_EVENT_COUNTRY: TH\r\n", "TH"},
                                        {"currentTime: soon\r\n", "TH"}}) {
        fields = sent;
        Get(client, server.Url("/"));
        CHECK(client.GetPingbackCountry() == country);
        const std::uint64_t past = client.GetServerTime() - 1700000000000;
        CHECK(past < 20000);
    }
}

TEST_CASE("A file is followed to where it lies, but who says in the headers who they are stays")
{
    std::string location;
    TestServer server([&](TestServer::Client& client, const std::string& request) {
        if (request.starts_with("GET /a/file?b "))
            client.Send("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok");
        else
            client.Send("HTTP/1.1 301 Moved\r\nContent-Length: 0\r\nLocation: " + location + "\r\n\r\n");
    });
    CHttpClient client;
    for (const std::string& lies :
         {server.Url("/a/file?b"), server.Url("/a/file?b").substr(5), std::string("file?b")}) {
        location = lies;
        CAPTURE(location);
        const Answer answer = Get(client, server.Url("/a/list?c=/d/"));
        CHECK(answer.response.body == "ok");
        CHECK(answer.error == "");
    }
    CHECK(Get(client, server.Url("/a/list"), {{"token", "secret"}}).response.status == 301);
    for (const char* nowhere : {"", "list", "ftp://h/"}) {
        location = nowhere;
        CHECK(Get(client, server.Url("/a/list")).error == "status 301");
    }
}

TEST_CASE("Servers that are slow, gone or not there")
{
    Limits().transfer = std::chrono::milliseconds(300);
    TestServer silent([](TestServer::Client&, const std::string&) {});
    CHttpClient client;
    const auto begin = std::chrono::steady_clock::now();
    Answer answer = Get(client, silent.Url("/"));
    CHECK(answer.response.status == 0);
    CHECK(answer.error.starts_with("read: Connection timed out"));
    CHECK(std::chrono::steady_clock::now() - begin < std::chrono::seconds(5));
    Limits() = {};

    CHECK(Get(client, "http://127.0.0.1:1/").error.starts_with("connect: Connection refused"));
    CHECK(Get(client, "http://no-such-host.invalid/").error.starts_with("resolve: "));
    answer = Get(client, "ftp://h/");
    CHECK(answer.response.status == 0);
    CHECK(answer.error == "");
    CHECK(answer.log == "curl --location --request GET 'ftp://h/' ");
}

TEST_CASE("A dead address of a host costs a moment, and only once")
{
    const Certificate certificate = Certificate::Make("DNS:localhost", &TrustedAuthority());
    TestServer server(Always("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok"), &certificate);
    const DeadAddress dead(server.Port());
    CHttpClient client;
    const auto begin = std::chrono::steady_clock::now();
    CHECK(Get(client, server.Url("/", "localhost")).response.body == "ok");
    CHECK(std::chrono::steady_clock::now() - begin < std::chrono::seconds(5));

    Limits().next_address = std::chrono::hours(1);
    CHECK(Get(client, server.Url("/", "localhost")).response.body == "ok");
    Limits() = {};
}

TEST_CASE("Nobody waits long for a name server, and who has moved is found")
{
    constexpr int kAll = 1'000'000;
    const Certificate certificate = Certificate::Make("DNS:localhost", &TrustedAuthority());
    TestServer server(Always("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok"), &certificate);
    NameServer names;
    CHttpClient client;
    const auto fetch = [&](double longest) {
        const auto begin = std::chrono::steady_clock::now();
        const std::string body = Get(client, server.Url("/", "localhost")).response.body;
        CHECK(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count() < longest);
        return body;
    };
    const auto fetch_many = [&](double longest) {
        std::atomic<int> right = 0;
        std::vector<std::thread> threads;
        for (int thread = 0; thread < 20; ++thread)
            threads.emplace_back([&] { right += fetch(longest) == "ok"; });
        for (std::thread& thread : threads)
            thread.join();
        return right.load();
    };

    // A page and its pictures ask at once; the first packet is lost.
    names.lost = 1;
    CHECK(fetch_many(4) == 20);
    CHECK(names.questions < 10);
    names.lost = kAll;
    CHECK(fetch_many(2) == 20);
    CHECK(fetch(2) == "ok");

    // The host moves to where nobody is. The answer comes too late for this connection, but not for the next.
    names.address = INADDR_LOOPBACK + 2;
    CHECK(fetch(2) == "ok");
    const int before = names.answers;
    names.lost = 0;
    for (int i = 0; i < 100 && names.answers == before; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    names.lost = kAll;
    CHECK(fetch(2) == "");

    // Nobody was there, so the next one waits until it is known where the host is now.
    names.address = INADDR_LOOPBACK;
    names.lost = 1;
    CHECK(fetch(4) == "ok");

    // A moment without a network, and nobody to ask after it: the host is where it was.
    names.lost = kAll;
    Limits().connect = {};
    CHECK(fetch(2) == "");
    Limits() = {};
    Limits().resolve = std::chrono::seconds(1);
    CHECK(fetch(3) == "ok");
    Limits() = {};
}

TEST_CASE("Only the right certificate is trusted")
{
    const Certificate good = Certificate::Make("DNS:localhost,IP:127.0.0.1", &TrustedAuthority());
    const Certificate other_host = Certificate::Make("DNS:example.com", &TrustedAuthority());
    const Certificate stranger = Certificate::Make("");
    const Certificate unknown = Certificate::Make("DNS:localhost,IP:127.0.0.1", &stranger);
    const std::string answer = "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok";
    struct Case {
        const Certificate* certificate;
        const char* body;
        const char* error;
    };
    for (const auto& [certificate, body, error_begin] : {Case{&good, "ok", ""},
                                                         {&other_host, "", "hostname mismatch: "},
                                                         {&unknown, "", "unable to get local issuer certificate: "}}) {
        TestServer server(Always(answer), certificate);
        for (const char* host : {"127.0.0.1", "localhost"}) {
            CHttpClient client;
            Answer got = Get(client, server.Url("/", host));
            CHECK(got.response.body == body);
            CHECK(got.error.empty() == !got.response.body.empty());
            CHECK(got.error.starts_with(error_begin));
            std::string log, error;
            CHECK(client.Post(server.Url("/", host), {}, "x", log, error) == body);
        }
    }
}

TEST_CASE("Many threads share one client and resume its TLS sessions")
{
    const Certificate certificate = Certificate::Make("IP:127.0.0.1", &TrustedAuthority());
    std::atomic<int> resumed = 0;
    TestServer server(
        [&](TestServer::Client& client, const std::string& request) {
            resumed += client.WasResumed();
            const std::string target = request.substr(4, request.find(' ', 4) - 4);
            client.Send("HTTP/1.1 200 OK\r\nUM_Event_Country: " + target +
                        "\r\nContent-Length: " + std::to_string(target.size()) + "\r\n\r\n" + target);
        },
        &certificate);
    CHttpClient client;
    std::atomic<int> right = 0;
    std::vector<std::thread> threads;
    for (int thread = 0; thread < 8; ++thread)
        threads.emplace_back([&, thread] {
            for (int i = 0; i < 25; ++i) {
                const std::string target = "/" + std::to_string(thread) + "/" + std::to_string(i);
                right += Get(client, server.Url(target)).response.body == target;
                client.GetPingbackCountry();
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    CHECK(right == 200);
    CHECK(resumed >= 150);
}

TEST_CASE("Resolving names")
{
    auto results = CDNSResolver().Resolve("127.0.0.1", "443");
    REQUIRE(results.size() == 1);
    CHECK(results[0].address == "127.0.0.1");
    CHECK(results[0].port == 443);
    CHECK(CDNSResolver().Resolve("127.0.0.1", "https").empty());
}
