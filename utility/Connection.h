#pragma once

#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/ssl.hpp>

#include <poll.h>

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// Only for the sources of the HTTP clients: these headers are heavy.
namespace utility::net {

using boost::system::error_code;

// Throws a boost::system::system_error whose text says which step failed.
void ThrowIf(const error_code& error, const char* step);

// How long a step may take; the tests make them shorter.
struct TimeLimits {
    std::chrono::milliseconds resolve{10'000};
    std::chrono::milliseconds known_host{250};   // to resolve one that has been found before
    std::chrono::milliseconds connect{8'000};    // to a host, however many addresses it has
    std::chrono::milliseconds next_address{250}; // before another one is tried beside those that are silent
    std::chrono::milliseconds transfer{20'000};  // without one byte in or out
};
TimeLimits& Limits();

// While it lives, nothing that this thread does on the network goes on beyond a certain moment, however much comes.
class Deadline {
public:
    using Clock = std::chrono::steady_clock;

    explicit Deadline(Clock::duration from_now) { Move(from_now); }
    ~Deadline() { end_ = Clock::time_point::max(); }
    Deadline(const Deadline&) = delete;
    Deadline& operator=(const Deadline&) = delete;

    void Move(Clock::duration from_now) { end_ = Clock::now() + from_now; }
    static Clock::time_point End() { return end_; }

private:
    static thread_local Clock::time_point end_;
};

// A TCP socket whose blocking calls end in time.
class TimedSocket {
public:
    using next_layer_type = boost::asio::ip::tcp::socket;
    using lowest_layer_type = next_layer_type::lowest_layer_type;
    using executor_type = next_layer_type::executor_type;

    TimedSocket();

    // To the first of the host's addresses that answers.
    void Connect(const std::string& host, const std::vector<boost::asio::ip::tcp::endpoint>& endpoints,
                 error_code& error);
    // In both directions.
    void Shutdown(error_code& error);

    template <class Buffers>
    std::size_t read_some(const Buffers& buffers, error_code& error)
    {
        return Repeat(POLLIN, error, [&] { return socket_.read_some(buffers, error); });
    }
    template <class Buffers>
    std::size_t write_some(const Buffers& buffers, error_code& error)
    {
        return Repeat(POLLOUT, error, [&] { return socket_.write_some(buffers, error); });
    }

    lowest_layer_type& lowest_layer() { return socket_.lowest_layer(); }
    executor_type get_executor() { return socket_.get_executor(); }

private:
    // Waits until the socket is ready; false with an error when it does not get so in time.
    bool Wait(short events, std::chrono::milliseconds limit, error_code& error);

    template <class Operation>
    std::size_t Repeat(short events, error_code& error, Operation operation)
    {
        std::size_t size = operation();
        while (error == boost::asio::error::would_block && Wait(events, Limits().transfer, error))
            size = operation();
        return size;
    }

    next_layer_type socket_;
};

// A connection to a server, over TLS or plain: a stream as Boost.Beast reads and writes it. Certificate and host name
// are verified against the system's store and the certificate file of the service's configuration.
class Connection {
public:
    // Resolves, connects and shakes hands. Throws boost::system::system_error, which names the step.
    Connection(bool https, const std::string& host, const std::string& port);

    // Ends the connection after a whole exchange. No closing alert is sent; the TLS session can be resumed all the
    // same, which saves the next connection most of its handshake.
    void Finish(error_code& error);
    // Whether it ended without TLS's goodbye: what came may lack its end.
    bool WasCut() const { return was_cut_; }

    template <class Buffers>
    std::size_t read_some(const Buffers& buffers, error_code& error)
    {
        if (!tls_)
            return socket_.read_some(buffers, error);
        std::size_t size = tls_->read_some(buffers, error);
        // Many servers just close. Whoever knows the length of an answer sees whether it is whole.
        was_cut_ = error == boost::asio::ssl::error::stream_truncated;
        if (was_cut_)
            error = boost::asio::error::eof;
        return size;
    }
    template <class Buffers>
    std::size_t write_some(const Buffers& buffers, error_code& error)
    {
        return tls_ ? tls_->write_some(buffers, error) : socket_.write_some(buffers, error);
    }
    template <class Buffers>
    std::size_t read_some(const Buffers& buffers)
    {
        error_code error;
        std::size_t size = read_some(buffers, error);
        return ThrowIf(error, "read"), size;
    }
    template <class Buffers>
    std::size_t write_some(const Buffers& buffers)
    {
        error_code error;
        std::size_t size = write_some(buffers, error);
        return ThrowIf(error, "write"), size;
    }

private:
    void Handshake(const std::string& host, const std::string& session_name);

    TimedSocket socket_;
    std::optional<boost::asio::ssl::stream<TimedSocket&>> tls_;
    bool was_cut_ = false;
};

// What is asked for, and of whom.
struct Address {
    bool https = false;
    std::string host;
    std::string port;
    std::string target;

    bool Parse(const std::string& url);
    // Where a redirect of this address leads; it may name only what is different there.
    std::string Resolve(const std::string& location) const;
};
bool IsRedirect(std::int32_t status);
inline constexpr int kMostRedirects = 10;

// Header fields and targets come from outside too: nothing in them may begin a new line.
std::string OneLine(const std::string& text);

} // namespace utility::net
