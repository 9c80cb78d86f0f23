#include "utility/Connection.h"

#include <boost/asio/steady_timer.hpp>
#include <glog/logging.h>
#include <netdb.h>
#include <poll.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <functional>
#include <future>
#include <list>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include "utility/HttpClient.h"
#include "utility/ServiceConfig.h"

namespace utility::net {

namespace {

namespace asio = boost::asio;
namespace ssl = boost::asio::ssl;
using asio::ip::tcp;

// Sockets want one. It never runs, because every call here blocks; it outlives all threads.
asio::io_context& Io()
{
    static auto* io = new asio::io_context;
    return *io;
}

// Whether the system keeps its store as files that are named by their hash, and nobody has asked for another.
bool HasFolderOfCertificates()
{
    std::error_code error;
    const auto names_another = [&](const char* variable, const char* usual) {
        const char* path = std::getenv(variable);
        return path && !std::filesystem::equivalent(path, usual, error);
    };
    if (names_another(X509_get_default_cert_file_env(), X509_get_default_cert_file()) ||
        names_another(X509_get_default_cert_dir_env(), X509_get_default_cert_dir()))
        return false;
    for (std::filesystem::directory_iterator file(X509_get_default_cert_dir(), error), end; file != end;
         file.increment(error)) {
        if (file->path().extension() == ".0")
            return true;
    }
    return false;
}

ssl::context& TlsContext()
{
    static auto* context = [] {
        auto* made = new ssl::context(ssl::context::tlsv12_client);
        // The folder is read certificate by certificate, when one is needed; the file of all of them costs 50 ms.
        if (HasFolderOfCertificates())
            SSL_CTX_set_default_verify_dir(made->native_handle());
        else
            made->set_default_verify_paths();
        made->set_verify_mode(ssl::verify_peer);
        const std::string& file = GetServiceConfig().certificate_file;
        error_code error;
        if (!file.empty() && made->load_verify_file(file, error))
            LOG(ERROR) << "Connection::TlsContext certificate file " << file << ": " << error.message();
        return made;
    }();
    return *context;
}

// What was learned last of each server.
template <class Value>
class LastKnown {
public:
    void Remember(const std::string& server, Value value)
    {
        std::lock_guard lock(mutex_);
        if (values_.size() >= kMost)
            values_.clear();
        values_[server] = std::move(value);
    }
    Value Find(const std::string& server)
    {
        std::lock_guard lock(mutex_);
        const auto found = values_.find(server);
        return found == values_.end() ? Value() : found->second;
    }

private:
    static constexpr std::size_t kMost = 100;
    std::mutex mutex_;
    std::map<std::string, Value> values_;
};

auto& TlsSessions()
{
    static auto* sessions = new LastKnown<std::shared_ptr<SSL_SESSION>>;
    return *sessions;
}

// The one that answered.
auto& GoodAddresses()
{
    static auto* addresses = new LastKnown<asio::ip::address>;
    return *addresses;
}

bool IsAddress(const std::string& host)
{
    error_code error;
    asio::ip::make_address(host, error);
    return !error;
}

// The system's resolver can't be interrupted, so it works on a thread of its own that may be left behind.
std::vector<tcp::endpoint> Resolve(const std::string& host, const std::string& port, error_code& error)
{
    struct Answer {
        error_code error;
        std::vector<tcp::endpoint> endpoints;
    };
    auto resolve = [host, port] {
        Answer answer;
        for (const auto& entry : tcp::resolver(Io()).resolve(host, port, answer.error))
            answer.endpoints.push_back(entry.endpoint());
        return answer;
    };
    Answer answer;
    if (IsAddress(host)) {
        answer = resolve();
    } else {
        auto task = std::make_shared<std::packaged_task<Answer()>>(resolve);
        std::future<Answer> future = task->get_future();
        std::thread([task] { (*task)(); }).detach();
        if (future.wait_for(Limits().resolve) == std::future_status::ready)
            answer = future.get();
        else
            answer.error = asio::error::timed_out;
    }
    error = answer.error;
    return answer.endpoints;
}

// Some addresses of a host may be dead, as those of IPv6 are in many homes. So each is tried a little later than the
// one before, and beside it; the first that answers counts, and is the first that is tried the next time.
tcp::socket ConnectToFirst(const std::string& host, std::vector<tcp::endpoint> endpoints,
                           std::chrono::milliseconds limit, error_code& error)
{
    std::ranges::stable_partition(endpoints, [known = GoodAddresses().Find(host)](const tcp::endpoint& endpoint) {
        return endpoint.address() == known;
    });
    asio::io_context io;
    asio::steady_timer patience(io);
    std::list<tcp::socket> attempts;
    tcp::socket connected(Io());
    std::function<void()> try_next = [&] {
        patience.cancel();
        if (attempts.size() == endpoints.size())
            return;
        const tcp::endpoint endpoint = endpoints[attempts.size()];
        tcp::socket& socket = attempts.emplace_back(io);
        socket.async_connect(endpoint, [&, endpoint](const error_code& result) {
            error = result;
            if (error)
                return try_next();
            GoodAddresses().Remember(host, endpoint.address());
            connected.assign(endpoint.protocol(), socket.release());
            io.stop();
        });
        patience.expires_after(Limits().next_address);
        patience.async_wait([&](const error_code& cancelled) {
            if (!cancelled)
                try_next();
        });
    };
    error = asio::error::timed_out;
    try_next();
    io.run_for(limit);
    return connected;
}

tcp::endpoint EndpointOf(const addrinfo& address)
{
    tcp::endpoint endpoint;
    std::memcpy(endpoint.data(), address.ai_addr, address.ai_addrlen);
    endpoint.resize(address.ai_addrlen);
    return endpoint;
}

} // namespace

void PrepareTls()
{
    std::thread([] { TlsContext(); }).detach();
}

void PutAnsweringFirst(const std::string& host, addrinfo*& addresses)
{
    constexpr std::chrono::seconds kSoon{2};
    std::vector<tcp::endpoint> endpoints;
    for (const addrinfo* address = addresses; address; address = address->ai_next)
        endpoints.push_back(EndpointOf(*address));
    if (endpoints.size() < 2)
        return;
    error_code error;
    const tcp::endpoint found = ConnectToFirst(host, endpoints, kSoon, error).remote_endpoint(error);
    addrinfo** link = &addresses;
    while (*link && EndpointOf(**link) != found)
        link = &(*link)->ai_next;
    if (addrinfo* const first = *link) {
        *link = first->ai_next;
        first->ai_next = addresses;
        addresses = first;
    }
}

void ThrowIf(const error_code& error, const char* step)
{
    // A fresh code, without the line of the library that found out.
    if (error)
        throw boost::system::system_error(error_code(error.value(), error.category()), step);
}

TimeLimits& Limits()
{
    static TimeLimits limits;
    return limits;
}

thread_local Deadline::Clock::time_point Deadline::end_ = Clock::time_point::max();

TimedSocket::TimedSocket() : socket_(Io()) {}

bool TimedSocket::Wait(short events, std::chrono::milliseconds limit, error_code& error)
{
    pollfd waiting = {socket_.native_handle(), events, 0};
    const auto end = std::min(std::chrono::steady_clock::now() + limit, Deadline::End());
    for (;;) {
        auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - std::chrono::steady_clock::now());
        int ready = poll(&waiting, 1, static_cast<int>(std::max<std::int64_t>(left.count(), 0)));
        if (ready < 0 && errno == EINTR)
            continue;
        error = ready == 0  ? error_code(asio::error::timed_out)
                : ready < 0 ? error_code(errno, boost::system::system_category())
                            : error_code();
        return !error;
    }
}

void TimedSocket::Connect(const std::string& host, const std::vector<tcp::endpoint>& endpoints, error_code& error)
{
    socket_ = ConnectToFirst(host, endpoints, Limits().connect, error);
    if (!error)
        socket_.non_blocking(true, error);
}

void TimedSocket::Shutdown(error_code& error)
{
    socket_.shutdown(tcp::socket::shutdown_both, error);
    if (error == asio::error::not_connected)
        error = {};
}

Connection::Connection(bool https, const std::string& host, const std::string& port)
{
    error_code error;
    const std::vector<tcp::endpoint> endpoints = Resolve(host, port, error);
    ThrowIf(error, "resolve");
    socket_.Connect(host, endpoints, error);
    ThrowIf(error, "connect");
    if (https)
        Handshake(host, host + ":" + port);
}

void Connection::Handshake(const std::string& host, const std::string& session_name)
{
    tls_.emplace(socket_, TlsContext());
    SSL* connection = tls_->native_handle();
    socket_.lowest_layer().set_option(tcp::no_delay(true));
    if (!IsAddress(host) && !SSL_set_tlsext_host_name(connection, host.c_str()))
        ThrowIf(error_code(static_cast<int>(ERR_get_error()), asio::error::get_ssl_category()), "server name");
    tls_->set_verify_callback([names = ssl::host_name_verification(host)](bool is_good, ssl::verify_context& context) {
        const bool names_host = names(is_good, context);
        if (is_good && !names_host)
            X509_STORE_CTX_set_error(context.native_handle(), X509_V_ERR_HOSTNAME_MISMATCH);
        return names_host;
    });
    if (const auto known = TlsSessions().Find(session_name))
        SSL_set_session(connection, known.get());
    error_code error;
    tls_->handshake(ssl::stream_base::client, error);
    const long judgement = SSL_get_verify_result(connection);
    ThrowIf(error, judgement == X509_V_OK ? "handshake" : X509_verify_cert_error_string(judgement));
    if (!SSL_session_reused(connection))
        TlsSessions().Remember(session_name, {SSL_get1_session(connection), SSL_SESSION_free});
}

void Connection::Finish(error_code& error)
{
    // OpenSSL forgets sessions of connections that it thinks were broken off.
    if (tls_)
        SSL_set_shutdown(tls_->native_handle(), SSL_SENT_SHUTDOWN | SSL_RECEIVED_SHUTDOWN);
    socket_.Shutdown(error);
}

std::string OneLine(const std::string& text)
{
    std::string line;
    for (char character : text)
        if (static_cast<unsigned char>(character) >= 0x20 && character != 0x7F)
            line += character;
    return line;
}

} // namespace utility::net
