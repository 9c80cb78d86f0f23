/*
 * Checks how films find and recognise their host, with a name server that can lose queries and an
 * https server that records each request and refuses it. Speed is measured from Play to the first
 * request. Whether a host was accepted shows in the difference between connections made and
 * requests received, as a request can follow only after the handshake.
 */
#include "tests/support/HostNames.h"

#include <doctest/doctest.h>

#include <mutex>

#include "tests/player/Stage.h"
#include "tests/utility/TestServer.h"

using desktop::WaitUntil;

namespace {

// Refuses a film, and keeps what it was asked.
class Cinema {
public:
    explicit Cinema(const Certificate& certificate)
        : server_(
              [this](TestServer::Client& client, const std::string& request) {
                  {
                      std::lock_guard lock(mutex_);
                      last_ = client.ServerName() + "\n" + request;
                  }
                  // Counted after the request is stored, so a test that sees the new count also
                  // finds the text in LastRequest.
                  ++requests;
                  client.Send("HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\n\r\n");
              },
              &certificate)
    {
        // With HTTP/2 preferred on this side, a request in HTTP/1.1 shows that the player didn't
        // offer the newer one.
        server_.PreferHttp2();
    }

    std::string Film() const { return server_.Url("/film.mkv", "localhost"); }
    std::string Host() const { return "localhost:" + std::to_string(server_.Port()); }
    int Connections() const { return server_.Connections(); }
    std::string LastRequest()
    {
        std::lock_guard lock(mutex_);
        return last_;
    }

    std::atomic<int> requests = 0;

private:
    std::mutex mutex_;
    std::string last_;
    // Declared last, so it is destroyed first: its handler uses the mutex, the text and the
    // counter, which must outlive it.
    TestServer server_;
};

} // namespace

TEST_CASE("films wait for no silent name server, and their host is known by its name")
{
    TheDesktop();
    // Both certificates come from the trusted authority and differ in what they vouch for, so a
    // refusal can't be blamed on the signature.
    const Certificate by_name = Certificate::Make("DNS:localhost", &TrustedAuthority());
    const Certificate by_address = Certificate::Make("IP:127.0.0.1", &TrustedAuthority());
    constexpr int kAll = 1'000'000;
    NameServer names;
    Stage stage;
    Cinema cinema(by_name);

    names.lost = 1;
    CHECK(Seconds([&] {
              stage.player.Play(cinema.Film());
              CHECK(WaitUntil([&] { return cinema.requests > 0; }, 30000));
          }) < 4);
    CHECK(cinema.LastRequest().starts_with("localhost\nGET /film.mkv "));
    CHECK(cinema.LastRequest().find("\r\nHost: " + cinema.Host() + "\r\n") != std::string::npos);
    stage.player.Stop();

    names.lost = kAll;
    // Earlier requests must not satisfy the wait below. The host and port are those of the film
    // before, but now no name query is answered.
    const int before = cinema.requests;
    CHECK(Seconds([&] {
              stage.player.Play(cinema.Film());
              CHECK(WaitUntil([&] { return cinema.requests > before; }, 30000));
          }) < 2);
    stage.player.Stop();

    Cinema stranger(by_address);
    stage.player.Play(stranger.Film());
    desktop::RunFor(1000);
    CHECK(Seconds([&] { stage.player.Stop(); }) < 2); // while nobody knows where its host is
    names.lost = 0;
    stage.player.Play(stranger.Film());
    // The host must have been found and reached before the missing request means anything;
    // otherwise a failed lookup would pass as a refusal.
    CHECK(WaitUntil([&] { return stranger.Connections() > 0; }, 30000));
    desktop::RunFor(1000);
    CHECK(stranger.requests == 0);
}

TEST_CASE("films are not asked for over HTTP/2, where a lost connection would hold them up")
{
    TheDesktop();
    const Certificate by_name = Certificate::Make("DNS:localhost", &TrustedAuthority());
    Stage stage;
    Cinema cinema(by_name);
    stage.player.Play(cinema.Film());
    CHECK(WaitUntil([&] { return cinema.requests > 0; }, 30000));
    CHECK(cinema.LastRequest().starts_with("localhost\nGET /film.mkv HTTP/1.1\r\n"));
}
