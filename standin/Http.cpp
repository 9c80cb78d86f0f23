/*
 * Takes the head of an HTTP/1 request apart into method, path, parameters and header fields, and
 * looks single values up in the result. ReadHead and SplitQuery cut at the question mark,
 * ampersands and equals signs first and have Decode undo the escapes afterwards, so an escaped
 * separator stays part of its name or value. A malformed request line or field gives no request at
 * all, while a malformed escape is kept as plain text.
 */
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
    // ReadHead keeps the fields in the order they came, so the first one counts when a name was
    // sent twice.
    const auto found = std::ranges::find_if(headers, same);
    return found == headers.end() ? std::string() : found->second;
}

std::string Request::Parameter(const std::string& name) const
{
    const auto found = parameters.find(name);
    return found == parameters.end() ? std::string() : found->second;
}

std::optional<Request> ReadHead(std::string_view head)
{
    // Each call takes one line and its break off the front of the head. Once nothing is left it
    // returns an empty line, which ends the loop over the fields as the real empty line does.
    const auto line = [&] {
        const std::string_view text = head.substr(0, head.find("\r\n"));
        head.remove_prefix(std::min(head.size(), text.size() + 2));
        return text;
    };
    const std::string_view first = line();
    const std::size_t blank = first.find(' ');
    const std::size_t end = first.rfind(" HTTP/1.");
    if (blank == std::string_view::npos || end == std::string_view::npos || end <= blank + 1 || first[blank + 1] != '/')
        return {};

    Request request;
    request.method = first.substr(0, blank);
    const std::string_view target = first.substr(blank + 1, end - blank - 1);
    const std::size_t mark = std::min(target.find('?'), target.size());
    request.path = Decode(target.substr(0, mark));
    request.query = target.substr(std::min(mark + 1, target.size()));
    request.parameters = SplitQuery(request.query);
    for (std::string_view field = line(); !field.empty(); field = line()) {
        const std::size_t colon = field.find(':');
        if (colon == std::string_view::npos || colon == 0)
            return {};
        std::string_view value = field.substr(colon + 1);
        value.remove_prefix(std::min(value.find_first_not_of(" \t"), value.size()));
        // For a value of blanks alone the search finds npos, and npos + 1 is 0, so the value is
        // empty.
        request.headers.emplace_back(field.substr(0, colon), value.substr(0, value.find_last_not_of(" \t") + 1));
    }
    return request;
}

std::string Decode(std::string_view escaped)
{
    std::string text;
    for (std::size_t i = 0; i < escaped.size(); ++i) {
        unsigned value = 0;
        // Both digits must be hexadecimal: %41 becomes A, while %zz or a %4 at the very end stays
        // as it is.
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
        // A pair without a name is dropped, one without an equals sign gets an empty value, and a
        // repeated name keeps its last value.
        if (equals > 0)
            parameters[Decode(pair.substr(0, equals))] = Decode(pair.substr(std::min(pair.size(), equals + 1)));
    }
    return parameters;
}

} // namespace standin
