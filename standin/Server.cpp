/*
 * Serves HTTPS on the loopback address, one request per connection. The constructor prepares TLS
 * and opens the port, and Run then accepts clients until a signal stops it. Each connection is a
 * coroutine that goes through handshake, Receive, handler, Send and shutdown on the thread that
 * called Run. The handler and the reading of content run on two thread pools instead, so slow work
 * does not hold up other connections, and the handler may be called from several threads at once.
 * An answer can ask to be delayed, held, slowed down or broken off, which Send carries out.
 */
#include "standin/Server.h"

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <optional>
#include <thread>

#include <boost/asio.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/ssl.hpp>
#include <glog/logging.h>

namespace standin {

namespace asio = boost::asio;
namespace beast = boost::beast;
using asio::use_awaitable;
using asio::ip::tcp;
using std::chrono::milliseconds;
using std::chrono::seconds;

namespace {

using Stream = beast::ssl_stream<beast::tcp_stream>;

// A POST repeats its body in a header field, so fields may be as long as a body.
constexpr std::size_t kMostHead = 9 << 20;
// 8 MiB, one less than the limit for the head, which leaves room for the other fields beside a
// repeated body.
constexpr std::uint64_t kMostBody = 8 << 20;
// The most that is read and written in one step when no rate is set, 256 KiB, which bounds the
// memory that a long film takes per connection.
constexpr std::size_t kPiece = 256 << 10;

// The bytes from "first" to first + length - 1. A length of 0 stands for a range that cannot be
// met, which Send answers with 416.
struct Range {
    std::uint64_t first = 0;
    std::uint64_t length = 0;
};

// The one range that a "Range" field asks for; nothing when it asks for none that we understand.
std::optional<Range> AskedRange(const std::string& field, std::uint64_t size)
{
    const std::size_t dash = field.find('-');
    // Several ranges, parted by commas, are not served one by one: the field is ignored and the
    // whole content is sent.
    if (!field.starts_with("bytes=") || dash == std::string::npos || field.find(',') != std::string::npos)
        return {};
    const std::string from = field.substr(6, dash - 6);
    const std::string to = field.substr(dash + 1);
    const auto number = [](const std::string& text) { return std::strtoull(text.c_str(), nullptr, 10); };
    // Without a first number, the field asks for the last bytes: "bytes=-500" of 2000 gives 1500
    // and length 500. Asking for more than there is gives everything, and the minimum keeps the
    // subtraction from wrapping.
    if (from.empty()) {
        const std::uint64_t last = std::min<std::uint64_t>(number(to), size);
        return Range{size - last, last};
    }
    const std::uint64_t first = number(from);
    if (first >= size)
        return Range{size, 0};
    // The last byte in the field is included, hence + 1: "bytes=0-499" ends at 500 and has length
    // 500. "bytes=1500-" runs to the end.
    const std::uint64_t end = to.empty() ? size : std::min<std::uint64_t>(number(to) + 1, size);
    return Range{first, end > first ? end - first : 0};
}

const char* Reason(int status)
{
    switch (status) {
    case 200:
        return "OK";
    case 206:
        return "Partial Content";
    case 302:
        return "Found";
    case 404:
        return "Not Found";
    case 416:
        return "Range Not Satisfiable";
    default:
        return "Answer";
    }
}

} // namespace

// The order of the members matters: the acceptor is built from io, and as members are destroyed in
// reverse, io outlives it.
struct Server::Parts {
    Handler handler;
    asio::io_context io;
    // hardware_concurrency may return 0 when the number is unknown; the maximum then still gives 8
    // threads.
    asio::thread_pool handling{std::max(8u, std::thread::hardware_concurrency())};
    asio::thread_pool reading{4}; // films are made while they are read: nobody else waits for that
    asio::ssl::context tls{asio::ssl::context::tls_server};
    tcp::acceptor acceptor{io};

    // Runs what takes a moment beside the thread that moves bytes.
    template <typename Task>
    auto Aside(asio::thread_pool& pool, Task task) -> asio::awaitable<decltype(task())>
    {
        // The task is a parameter of the inner coroutine, not a capture, because parameters live
        // in the coroutine's frame while the lambda itself is gone after this expression. The
        // caller resumes on its own executor, and an exception from the task is thrown again
        // there.
        co_return co_await asio::co_spawn(
            pool, [](Task mine) -> asio::awaitable<decltype(task())> { co_return mine(); }(std::move(task)),
            use_awaitable);
    }

    asio::awaitable<void> Pause(milliseconds time)
    {
        asio::steady_timer timer(co_await asio::this_coro::executor, time);
        co_await timer.async_wait(use_awaitable);
    }

    asio::awaitable<void> Listen()
    {
        for (;;) {
            tcp::socket socket(io);
            boost::system::error_code error;
            // The error goes into a variable because an exception would leave the loop and end all
            // accepting.
            co_await acceptor.async_accept(socket, asio::redirect_error(use_awaitable, error));
            if (error) {
                // Out of file handles, most likely: others will be closed soon.
                co_await Pause(milliseconds(50));
                continue;
            }
            asio::co_spawn(io, Serve(std::move(socket)), asio::detached);
        }
    }

    asio::awaitable<void> Serve(tcp::socket socket)
    {
        try {
            // Read before the socket is moved into the stream. It throws when the client is
            // already gone, so it belongs inside the try.
            const std::string peer = socket.remote_endpoint().address().to_string();
            socket.set_option(tcp::no_delay(true));
            Stream stream(std::move(socket), tls);
            // A deadline for the handshake, so a client that connects and stays silent does not
            // keep its connection.
            beast::get_lowest_layer(stream).expires_after(seconds(20));
            co_await stream.async_handshake(asio::ssl::stream_base::server, use_awaitable);

            const std::optional<Request> request = co_await Receive(stream, peer);
            if (!request)
                co_return;

            // Capturing by reference works because this coroutine, which owns the request, waits
            // until the handler is done.
            Answer answer = co_await Aside(handling, [&] { return handler(*request); });
            const bool whole = co_await Send(stream, *request, answer);
            // Without the TLS shutdown the connection just drops, which is how a client notices an
            // answer that was broken off on purpose.
            if (whole) {
                beast::get_lowest_layer(stream).expires_after(seconds(5));
                co_await stream.async_shutdown(use_awaitable);
            }
        } catch (const std::exception& problem) {
            // A client that leaves early or speaks nonsense is its own problem.
            VLOG(1) << "Server::Serve " << problem.what();
        }
    }

    // Nothing when what arrives is no request or longer than any that a client sends.
    asio::awaitable<std::optional<Request>> Receive(Stream& stream, std::string peer)
    {
        // One deadline for head and body together, since it is not renewed in between.
        beast::get_lowest_layer(stream).expires_after(seconds(30));
        std::string text;
        // Gives the length up to and including the empty line, but the text may already hold more.
        // If 260 bytes arrived and the head has 200, the other 60 begin the body; with a
        // Content-Length of 100, 40 are missing.
        const std::size_t head =
            co_await asio::async_read_until(stream, asio::dynamic_buffer(text, kMostHead), "\r\n\r\n", use_awaitable);
        std::optional<Request> request = ReadHead(std::string_view(text).substr(0, head));
        if (!request)
            co_return request;
        request->peer = std::move(peer);
        request->body = text.substr(head);
        const std::uint64_t length = std::strtoull(request->Header("Content-Length").c_str(), nullptr, 10);
        // The second test also protects the subtraction below, which would wrap if more had
        // arrived than was announced.
        if (length > kMostBody || length < request->body.size())
            co_return std::nullopt;
        const std::size_t missing = length - request->body.size();
        co_await asio::async_read(stream, asio::dynamic_buffer(request->body), asio::transfer_exactly(missing),
                                  use_awaitable);
        co_return request;
    }

    // False when the connection is to break.
    asio::awaitable<bool> Send(Stream& stream, const Request& request, Answer& answer)
    {
        auto& socket = beast::get_lowest_layer(stream);
        socket.expires_never();
        if (answer.delay > 0)
            co_await Pause(milliseconds(answer.delay));
        // Asks every 10 ms and gives up after 10000 ms of pauses, then answers anyway. "held" runs
        // on the thread that moves bytes, so it must be quick.
        for (int waited = 0; answer.held && answer.held() && waited < 10000; waited += 10)
            co_await Pause(milliseconds(10));
        // Nothing at all is sent then, not even the head.
        if (answer.part <= 0)
            co_return false;

        const std::uint64_t size = answer.content ? answer.content->Size() : answer.body.size();
        Range range{0, size};
        std::string head;
        if (const auto asked = AskedRange(request.Header("Range"), size); asked && answer.status == 200) {
            range = *asked;
            answer.status = range.length ? 206 : 416;
            head = "Content-Range: bytes " +
                   (range.length ? std::to_string(range.first) + "-" + std::to_string(range.first + range.length - 1)
                                 : std::string("*")) +
                   "/" + std::to_string(size) + "\r\n";
        }
        for (const auto& [name, value] : answer.headers)
            head += name + ": " + value + "\r\n";
        // Content-Length names the full range even when only a part follows or the method is HEAD.
        // That is how a client can tell that a broken answer is incomplete.
        head = "HTTP/1.1 " + std::to_string(answer.status) + " " + Reason(answer.status) +
               "\r\nContent-Type: " + answer.type + "\r\nContent-Length: " + std::to_string(range.length) +
               "\r\nAccept-Ranges: bytes\r\nConnection: close\r\n" + head + "\r\n";

        const std::uint64_t whole = request.method == "HEAD" ? 0 : range.length;
        // With a part of 0.5, a range of 1000 bytes stops after 500.
        const std::uint64_t end = range.first + static_cast<std::uint64_t>(static_cast<double>(whole) * answer.part);
        std::string piece = std::move(head);
        // The loop has no condition, so it runs at least once: the head travels with the first
        // piece and has to go out even when no content follows.
        for (std::uint64_t at = range.first;;) {
            // A tenth of the rate per round, with a pause of 100 ms after it: a rate of 50000
            // sends 5000 bytes at a time. The minimum of 1 keeps very low rates moving.
            const std::size_t most = answer.rate > 0 ? std::max(1, answer.rate / 10) : kPiece;
            if (at < end) {
                const std::size_t next = std::min<std::uint64_t>(most, end - at);
                std::string more;
                if (answer.content)
                    more = co_await Aside(reading, [&] { return answer.content->Read(at, next); });
                else
                    more = answer.body.substr(at, next);
                // The announced length can no longer be reached, so the connection breaks and
                // "sent" is not called.
                if (more.empty())
                    co_return false;
                at += more.size();
                piece += more;
            }
            // A player that pauses stops reading for as long as it likes.
            socket.expires_after(std::chrono::hours(1));
            co_await asio::async_write(stream, asio::buffer(piece), use_awaitable);
            piece.clear();
            if (at >= end)
                break;
            if (answer.rate > 0)
                co_await Pause(milliseconds(100));
        }
        // Also called when the answer was cut short by "part", but not after a failed read or
        // write.
        if (answer.sent)
            answer.sent();
        co_return answer.part >= 1;
    }
};

// Throws when a file or the port cannot be used. Afterwards clients can already connect, but they
// wait in the queue until Run. Port 0 lets the system choose a free one.
Server::Server(int port, const std::filesystem::path& certificate, const std::filesystem::path& key, Handler handler)
    : parts_(std::make_unique<Parts>())
{
    parts_->handler = std::move(handler);
    parts_->tls.set_options(asio::ssl::context::default_workarounds | asio::ssl::context::no_tlsv1 |
                            asio::ssl::context::no_tlsv1_1);
    parts_->tls.use_certificate_chain_file(certificate.string());
    parts_->tls.use_private_key_file(key.string(), asio::ssl::context::pem);

    const tcp::endpoint place(asio::ip::address_v4::loopback(), static_cast<unsigned short>(port));
    parts_->acceptor.open(place.protocol());
    // Has to be set before bind to have an effect.
    parts_->acceptor.set_option(tcp::acceptor::reuse_address(true));
    parts_->acceptor.bind(place);
    parts_->acceptor.listen(512);
}

// Defined here because deleting Parts needs its full definition.
Server::~Server() = default;

int Server::Port() const
{
    // Asks the socket itself, so it also tells the number that the system chose for port 0.
    return parts_->acceptor.local_endpoint().port();
}

// Blocks until SIGINT or SIGTERM. Stopping io leaves open connections unfinished; tasks already
// running on the pools are waited for before this returns.
void Server::Run()
{
    asio::signal_set signals(parts_->io, SIGINT, SIGTERM);
    signals.async_wait([this](auto, int) { parts_->io.stop(); });
    asio::co_spawn(parts_->io, parts_->Listen(), asio::detached);
    parts_->io.run();
    for (asio::thread_pool* pool : {&parts_->handling, &parts_->reading}) {
        pool->stop();
        pool->join();
    }
}

} // namespace standin
