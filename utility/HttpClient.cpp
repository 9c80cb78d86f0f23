#include "utility/HttpClient.h"

#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/http.hpp>
#include <zlib.h>

#include <algorithm>
#include <charconv>
#include <iostream>
#include <optional>

#include "utility/Connection.h"
#include "utility/Log.h"
#include "utility/String.h"
#include "utility/Time.h"

namespace utility::net {

namespace http = boost::beast::http;

struct CHttpClient::Request {
    http::verb method;
    const std::string& url;
    const Headers& headers;
    const std::string& body;
    int version;
};

namespace {

constexpr std::size_t kHeaderLimit = 8192;
constexpr std::size_t kBufferLimit = 64 * 1024; // a chunk's own header, or the fields behind the body, have no other
constexpr std::size_t kBodyLimit = 8 * 1024 * 1024;

// The request as a curl command; POST writes its body behind it.
std::string CurlCommand(const std::string& method, const std::string& url, const Headers& headers)
{
    std::string log = "curl --location --request " + method + " '" + url + "' \\\n";
    for (const auto& [name, value] : headers)
        log += "--header '" + name + ": " + value + "' \\\n";
    return log;
}

// The service reads small bodies from a header field too. What would break the header block, or is secret and would
// end up in the logs of proxies, stays out of it.
bool MayRepeatInHeader(const std::string& body)
{
    constexpr std::size_t kLongest = 1024;
    return !body.empty() && body.size() <= kLongest && OneLine(body) == body && log::Masked(body) == body;
}

http::request<http::string_body> Message(http::verb method, const std::string& host, const std::string& target,
                                         const Headers& headers, const std::string& body, int version)
{
    http::request<http::string_body> message(method, target, static_cast<unsigned>(version), body);
    message.set(http::field::host, host);
    message.set(http::field::user_agent, "Boost.Beast/351");
    if (MayRepeatInHeader(body))
        message.set("Body", body);
    for (const auto& [name, value] : headers)
        message.set(OneLine(name), OneLine(value));
    message.prepare_payload();
    return message;
}

// Reads one answer, passing over the provisional ones (1xx) before it.
http::response<http::string_body> ReadAnswer(Connection& connection)
{
    boost::beast::flat_buffer buffer(kBufferLimit);
    std::optional<http::response_parser<http::string_body>> parser;
    do {
        parser.emplace();
        parser->header_limit(kHeaderLimit);
        parser->body_limit(kBodyLimit);
        error_code error;
        http::read(connection, buffer, *parser, error);
        ThrowIf(error, "read");
    } while (parser->get().result_int() / 100 == 1);
    return parser->release();
}

// A server may send gzip although nobody asked for it.
std::string Unpacked(const std::string& packed)
{
    z_stream stream = {};
    if (inflateInit2(&stream, 16 + MAX_WBITS) != Z_OK)
        throw std::runtime_error("gzip");
    std::unique_ptr<z_stream, decltype(&inflateEnd)> owner(&stream, inflateEnd);
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
    stream.avail_in = static_cast<uInt>(packed.size());
    std::string result;
    int state = Z_OK;
    for (char piece[16 * 1024]; state == Z_OK && result.size() <= kBodyLimit;) {
        stream.next_out = reinterpret_cast<Bytef*>(piece);
        stream.avail_out = sizeof piece;
        state = inflate(&stream, Z_NO_FLUSH);
        result.append(piece, sizeof piece - stream.avail_out);
    }
    if (state != Z_STREAM_END || result.size() > kBodyLimit)
        throw std::runtime_error("gzip: damaged or too long");
    return result;
}

int HexDigit(char character)
{
    if (character >= '0' && character <= '9')
        return character - '0';
    const int letter = character | 0x20;
    return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : -1;
}

} // namespace

bool WithoutCase::operator()(const std::string& left, const std::string& right) const
{
    return string::to_lower(left) < string::to_lower(right);
}

HttpResponse CHttpClient::Send(const Request& request, std::string* error)
{
    Address address;
    if (!address.Parse(request.url))
        return {};
    try {
        Connection connection(address.https, address.host, address.port);
        error_code step;
        http::write(connection,
                    Message(request.method, address.host, OneLine(address.target), request.headers, request.body,
                            request.version),
                    step);
        ThrowIf(step, "write");
        auto answer = ReadAnswer(connection);
        // The answer is here: whatever happens to the connection now does not matter.
        connection.Finish(step);

        HttpResponse response;
        response.status = static_cast<std::int32_t>(answer.result_int());
        for (const auto& field : answer)
            response.headers[std::string(field.name_string())] = std::string(field.value());
        response.body = boost::beast::iequals(answer[http::field::content_encoding], "gzip") && !answer.body().empty()
                            ? Unpacked(answer.body())
                            : std::move(answer.body());
        LearnFrom(response.headers);
        if (error && response.status / 100 != 2)
            *error = "status " + std::to_string(response.status);
        return response;
    } catch (const std::exception& exception) {
        std::cerr << "Error: " << exception.what() << std::endl;
        if (error)
            *error = exception.what();
        return {};
    }
}

void CHttpClient::LearnFrom(const AnswerHeaders& headers)
{
    if (const auto found = headers.find("currentTime"); found != headers.end()) {
        const std::string& value = found->second;
        std::int64_t server_time = 0;
        const std::size_t begin = std::min(value.find_first_not_of(" \t"), value.size());
        std::from_chars(value.data() + begin, value.data() + value.size(), server_time);
        if (server_time > 0)
            server_time_offset_ = server_time - static_cast<std::int64_t>(time::GetTickCountInMS());
    }
    if (const auto found = headers.find("UM_Event_Country"); found != headers.end()) {
        std::lock_guard lock(country_mutex_);
        country_ = found->second;
    }
}

HttpResponse CHttpClient::Get(const std::string& url, const Headers& headers, std::string& log, std::string& error, int,
                              int, int version)
{
    log = log::Masked(CurlCommand("GET", url, headers));
    log.resize(log.size() - 2);
    HttpResponse response = Send({http::verb::get, url, headers, "", version}, &error);
    // A file may lie elsewhere. Who says in the headers who they are says it only to whom they have asked.
    Address address;
    std::string place = url;
    for (int left = kMostRedirects; headers.empty() && IsRedirect(response.status) && left > 0; --left) {
        address.Parse(place);
        place = address.Resolve(response.headers["Location"]);
        response = Send({http::verb::get, place, headers, "", version}, &error);
    }
    if (response.status / 100 == 2)
        error.clear();
    return response;
}

std::string CHttpClient::Post(const std::string& url, const Headers& headers, const std::string& body, std::string& log,
                              std::string& error, int, int, int version)
{
    log = log::Masked(CurlCommand("POST", url, headers) + "--data-raw '" + body + "'");
    return Send({http::verb::post, url, headers, body, version}, &error).body;
}

std::string CHttpClient::Delete(const std::string& url, const Headers& headers, int, int, int version)
{
    return Send({http::verb::delete_, url, headers, "", version}, nullptr).body;
}

std::uint64_t CHttpClient::GetServerTime() const
{
    const std::int64_t offset = server_time_offset_;
    return offset == kUnknown ? 0 : static_cast<std::uint64_t>(offset) + time::GetTickCountInMS();
}

std::string CHttpClient::GetPingbackCountry() const
{
    std::lock_guard lock(country_mutex_);
    return country_;
}

bool CHttpClient::ParseUrl(const std::string& url, bool& https, std::string& host, std::string& port,
                           std::string& target)
{
    const std::size_t scheme = url.find_first_of(":/");
    if (scheme == std::string::npos || (url.compare(0, scheme, "https") != 0 && url.compare(0, scheme, "http") != 0))
        return false;
    https = scheme == 5;
    port = https ? "443" : "80";
    const std::size_t begin = scheme + 3; // behind "://"
    const std::size_t path = url.find('/', begin);
    if (url.size() <= begin || path == std::string::npos)
        return false;
    host = url.substr(begin, path - begin);
    target = url.substr(path);
    if (const std::size_t colon = host.find(':'); colon != std::string::npos) {
        if (colon + 1 < host.size())
            port = host.substr(colon + 1);
        host.resize(colon);
    }
    return true;
}

std::string CHttpClient::urlEncode(const std::string& text)
{
    constexpr std::string_view kKept = "-._~";
    constexpr std::string_view kDigits = "0123456789abcdef";
    std::string result;
    for (char character : text) {
        const auto byte = static_cast<unsigned char>(character);
        const bool is_plain = byte < 0x80 && std::isalnum(byte);
        if (is_plain || kKept.find(character) != std::string_view::npos)
            result += character;
        else if (character == ' ')
            result += '+';
        else
            result.append({'%', kDigits[byte >> 4], kDigits[byte & 0xF]});
    }
    return result;
}

std::string CHttpClient::urlDecode(const std::string& text)
{
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '%') {
            result += text[i] == '+' ? ' ' : text[i];
            continue;
        }
        const int high = i + 1 < text.size() ? HexDigit(text[i + 1]) : -1;
        const int low = high >= 0 && i + 2 < text.size() ? HexDigit(text[i + 2]) : -1;
        result += static_cast<char>(low >= 0 ? high * 16 + low : std::max(high, 0));
        i += 2;
    }
    return result;
}

std::vector<DNSResult> CDNSResolver::Resolve(const std::string& host, const std::string& service)
{
    using boost::asio::ip::tcp;
    boost::asio::io_context io;
    error_code error;
    std::vector<DNSResult> results;
    for (const auto& entry : tcp::resolver(io).resolve(host, service, tcp::resolver::numeric_service, error))
        results.push_back({entry.endpoint().address().to_string(), entry.endpoint().port()});
    if (error) {
        std::cout << "Failed to resolve a DNS name.Error code = " << error.value() << ". Message = " << error.message();
        return {};
    }
    return results;
}

} // namespace utility::net
