#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <limits>
#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace utility::net {

using Headers = std::map<std::string, std::string>; // sent in this order

// Servers and proxies write the names of header fields in a case of their own.
struct WithoutCase {
    bool operator()(const std::string& left, const std::string& right) const;
};
using AnswerHeaders = std::map<std::string, std::string, WithoutCase>;

struct HttpResponse {
    std::int32_t status = 0; // 0: the request failed
    AnswerHeaders headers;   // named as received
    std::string body;
};

// Synchronous requests over HTTP and HTTPS, from any thread. Certificates and host names are verified, every step
// has a time limit, and an answer may have 8 MiB. Each request has a connection of its own.
//
// The log text is the request as a curl command without its secrets. The error text is only written on failure, also
// when an answer came whose status is none of success ("status 404"). Only a GET without headers is redirected. The two
// integers before the HTTP version (11 for 1.1) have no effect.
class CHttpClient {
public:
    CHttpClient() = default;
    CHttpClient(const CHttpClient&) = delete;
    CHttpClient& operator=(const CHttpClient&) = delete;

    HttpResponse Get(const std::string& url, const Headers& headers, std::string& log, std::string& error, int = 1,
                     int = 3, int version = 11);
    // The answer's body, whatever its status; empty on failure.
    std::string Post(const std::string& url, const Headers& headers, const std::string& body, std::string& log,
                     std::string& error, int = 1, int = 3, int version = 11);
    std::string Delete(const std::string& url, const Headers& headers, int = 1, int = 3, int version = 11);

    // The service's clock in milliseconds, as its last answer told it; 0 before any did.
    std::uint64_t GetServerTime() const;
    // Where the service sees the viewer; empty before an answer told it.
    std::string GetPingbackCountry() const;

    // http and https only, in lower case. The target holds path and query and must not be missing.
    static bool ParseUrl(const std::string& url, bool& https, std::string& host, std::string& port,
                         std::string& target);
    static std::string urlEncode(const std::string& text); // as in forms: a blank is "+", digits are lower case
    static std::string urlDecode(const std::string& text);

private:
    struct Request;

    HttpResponse Send(const Request& request, std::string* error);
    void LearnFrom(const AnswerHeaders& headers);

    static constexpr std::int64_t kUnknown = std::numeric_limits<std::int64_t>::min();
    std::atomic<std::int64_t> server_time_offset_ = kUnknown; // to GetTickCountInMS
    mutable std::mutex country_mutex_;
    std::string country_;
};

struct DNSResult {
    std::string address;
    std::int32_t port = 0;
};

class CDNSResolver {
public:
    // The service is a port number. Empty on failure.
    std::vector<DNSResult> Resolve(const std::string& host, const std::string& service);
};

// The addresses of a host, for somebody who tries them in their order: one that answers soon comes first. None when the
// host is not found, or not before the caller gives up.
std::vector<std::string> AddressesOf(const std::string& host, unsigned port, const std::function<bool()>& is_given_up);

// Begins, on a thread of its own, what the first HTTPS request of the process would otherwise have to do first.
void PrepareTls();

} // namespace utility::net
