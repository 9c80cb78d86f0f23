#include "utility/Connection.h"

#include <boost/asio/steady_timer.hpp>
#include <glog/logging.h>
#include <poll.h>
#include <resolv.h>

#include <algorithm>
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

using Endpoints = std::vector<tcp::endpoint>;

struct Found {
    error_code error;
    Endpoints endpoints;
};

// What the name servers said.
auto& KnownEndpoints()
{
    static auto* endpoints = new LastKnown<Endpoints>;
    return *endpoints;
}

// Whether the last connection failed: the host may have moved, and somebody else be there now.
auto& Missed()
{
    static auto* missed = new LastKnown<bool>;
    return *missed;
}

Found AskSystem(const std::string& host, const std::string& port)
{
    Found answer;
    for (const auto& entry : tcp::resolver(Io()).resolve(host, port, answer.error))
        answer.endpoints.push_back(entry.endpoint());
    return answer;
}

// Usually the system waits 5 s for each name server that is dead, and for each packet that is lost. On this thread it
// asks every second, for as long in all; late answers count too.
void AskEverySecond()
{
    res_init();
    _res.retry *= _res.retrans;
    _res.retrans = 1;
    _res.options |= RES_NORELOAD; // it would bring the usual times back
}

struct LookUp {
    std::chrono::steady_clock::time_point begin;
    std::shared_future<Found> answer;

    // Not for long: the computer may have got another network since it began.
    bool ServesOthers() const
    {
        using namespace std::chrono_literals;
        return answer.valid() && answer.wait_for(0s) != std::future_status::ready &&
               std::chrono::steady_clock::now() - begin < 1s;
    }
};

// The system's resolver can't be interrupted, so it works on a thread of its own that may be left behind. What it finds
// out then is there for the next connection.
std::shared_future<Found> BeginLookUp(const std::string& host, const std::string& port)
{
    static std::mutex mutex;
    static auto* last_ones = new LastKnown<LookUp>;
    const std::string server = host + ":" + port;
    std::lock_guard lock(mutex);
    LookUp look_up = last_ones->Find(server);
    if (look_up.ServesOthers())
        return look_up.answer;
    std::packaged_task<Found()> task([host, port, server] {
        AskEverySecond();
        Found answer = AskSystem(host, port);
        if (!answer.error) {
            KnownEndpoints().Remember(server, answer.endpoints);
            Missed().Remember(server, false);
        }
        return answer;
    });
    look_up = {std::chrono::steady_clock::now(), task.get_future().share()};
    std::thread(std::move(task)).detach();
    last_ones->Remember(server, look_up);
    return look_up.answer;
}

// Each connection has its host looked up anew, because hosts move. Nobody waits long for that when the host was reached
// the last time; and while no name server answers, its last answer holds.
Found Resolve(const std::string& host, const std::string& port, const std::function<bool()>& is_given_up = {})
{
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::milliseconds kBetweenQuestions{50};
    if (IsAddress(host))
        return AskSystem(host, port);
    const std::string server = host + ":" + port;
    const Endpoints known = KnownEndpoints().Find(server);
    const bool is_there = !known.empty() && !Missed().Find(server);
    const std::shared_future<Found> look_up = BeginLookUp(host, port);
    const auto end = Clock::now() + (is_there ? Limits().known_host : Limits().resolve);
    auto state = std::future_status::timeout;
    while (state != std::future_status::ready && Clock::now() < end && !(is_given_up && is_given_up()))
        state = look_up.wait_for(kBetweenQuestions);
    const Found answer = state == std::future_status::ready ? look_up.get() : Found{asio::error::timed_out, {}};
    return answer.error && !known.empty() ? Found{{}, known} : answer;
}

void PutGoodAddressFirst(const std::string& host, Endpoints& endpoints)
{
    std::ranges::stable_partition(endpoints, [known = GoodAddresses().Find(host)](const tcp::endpoint& endpoint) {
        return endpoint.address() == known;
    });
}

// Some addresses of a host may be dead, as those of IPv6 are in many homes. So each is tried a little later than the
// one before, and beside it; the first that answers counts, and is the first that is tried the next time.
tcp::socket ConnectToFirst(const std::string& host, Endpoints endpoints, std::chrono::milliseconds limit,
                           error_code& error)
{
    PutGoodAddressFirst(host, endpoints);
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

} // namespace

void PrepareTls()
{
    std::thread([] { TlsContext(); }).detach();
}

std::vector<std::string> AddressesOf(const std::string& host, unsigned port, const std::function<bool()>& is_given_up)
{
    constexpr std::chrono::seconds kSoon{2};
    Endpoints endpoints = Resolve(host, std::to_string(port), is_given_up).endpoints;
    if (endpoints.size() > 1) {
        error_code error;
        ConnectToFirst(host, endpoints, kSoon, error);
        PutGoodAddressFirst(host, endpoints);
    }
    std::vector<std::string> addresses;
    for (const tcp::endpoint& endpoint : endpoints)
        addresses.push_back(endpoint.address().to_string());
    return addresses;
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
    const std::string server = host + ":" + port;
    const Found answer = Resolve(host, port);
    ThrowIf(answer.error, "resolve");
    try {
        error_code error;
        socket_.Connect(host, answer.endpoints, error);
        ThrowIf(error, "connect");
        if (https)
            Handshake(host, server);
        Missed().Remember(server, false);
    } catch (...) {
        Missed().Remember(server, true);
        throw;
    }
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

bool Address::Parse(const std::string& url)
{
    return CHttpClient::ParseUrl(url, https, host, port, target);
}

std::string Address::Resolve(const std::string& location) const
{
    if (location.empty() || location.find("://") < location.find_first_of("/?"))
        return location;
    const std::string scheme = https ? "https:" : "http:";
    if (location.starts_with("//"))
        return scheme + location;
    const std::string folder = target.substr(0, target.rfind('/', target.find('?')) + 1);
    return scheme + "//" + host + ":" + port + (location.starts_with('/') ? "" : folder) + location;
}

bool IsRedirect(std::int32_t status)
{
    constexpr std::int32_t kRedirects[] = {301, 302, 303, 307, 308};
    return std::ranges::find(kRedirects, status) != std::end(kRedirects);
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
