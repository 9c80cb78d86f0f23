#include "standin/Http.h"

#include <algorithm>
#include <cctype>
#include <charconv>

namespace standin {

std::string Request::Header(std::string_view name) const
{
    const auto same = [&](const auto& header) {
        return std::ranges::equal(header.first, name,
                                  [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); });
    };
    const auto found = std::ranges::find_if(headers, same);
    return found == headers.end() ? std::string() : found->second;
}

std::string Request::Parameter(const std::string& name) const
{
    const auto found = parameters.find(name);
    return found == parameters.end() ? std::string() : found->second;
}

std::string Decode(std::string_view escaped)
{
    std::string text;
    for (std::size_t i = 0; i < escaped.size(); ++i) {
        unsigned value = 0;
        if (escaped[i] == '%' && i + 2 < escaped.size() &&
            std::from_chars(&escaped[i + 1], &escaped[i + 1] + 2, value, 16).ptr == &escaped[i + 1] + 2) {
            text += static_cast<char>(value);
            i += 2;
        } else {
            text += escaped[i];
        }
    }
    return text;
}

std::map<std::string, std::string> SplitQuery(std::string_view query)
{
    std::map<std::string, std::string> parameters;
    while (!query.empty()) {
        const std::string_view pair = query.substr(0, query.find('&'));
        query.remove_prefix(std::min(query.size(), pair.size() + 1));
        const std::size_t equals = std::min(pair.find('='), pair.size());
        if (equals > 0)
            parameters[Decode(pair.substr(0, equals))] = Decode(pair.substr(std::min(pair.size(), equals + 1)));
    }
    return parameters;
}

} // namespace standin
