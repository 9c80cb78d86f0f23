#include "utility/Url.h"

#include <cstring>
#include <string_view>

namespace utility::url {

bool UrlAppendParams(std::string& url, const Params& params)
{
    if (url.find('?') == std::string::npos)
        url += '?';
    const char* separator = "";
    for (const auto& [key, value] : params) {
        url += separator + key + "=" + value;
        separator = "&";
    }
    return true;
}

std::string ExtractSignSource(const std::string& url, const std::string& method, const Params& headers,
                              const Params& query)
{
    auto host = url.find("://");
    auto path = host == std::string::npos ? host : url.find('/', host + 3);
    if (path == std::string::npos)
        return "";
    std::string result = method + "\n";
    for (const auto& [key, value] : headers)
        result += key + ":" + value + "\n";
    result += url.substr(path, url.find('?', path) - path);
    char separator = '?';
    for (const auto& [key, value] : query) {
        result += separator + key + (value.empty() ? "" : "=" + value);
        separator = '&';
    }
    return result;
}

std::string ParseZQSPJump(const std::string& link, Params& params)
{
    constexpr std::string_view kScheme = "zqspjump://";
    auto scheme = link.find(kScheme);
    if (scheme == std::string::npos)
        return "";
    auto target = scheme + kScheme.size();
    auto mark = link.find('?');
    if (mark == std::string::npos)
        return link.substr(target);
    for (std::size_t begin = mark + 1; begin < link.size();) {
        std::size_t end = std::min(link.find('&', begin), link.size());
        std::string piece = link.substr(begin, end - begin);
        if (auto equals = piece.find('='); equals != std::string::npos)
            params[piece.substr(0, equals)] = piece.substr(equals + 1);
        begin = end + 1;
    }
    return mark < target ? "" : link.substr(target, mark - target);
}

std::string ServerOf(const std::string& url)
{
    return url.substr(0, url.find('/', std::strlen("https://")));
}

} // namespace utility::url
