#include "utility/Log.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <mutex>
#include <utility>

#include "utility/String.h"
#include "utility/Time.h"

namespace utility::log {

namespace {

bool IsNameCharacter(char character)
{
    return std::isalnum(static_cast<unsigned char>(character)) || character == '_' || character == '-';
}

bool IsSecretName(const std::string& text)
{
    const std::string name = string::to_lower(text);
    for (const char* part : {"token", "sign", "passw", "pwd", "secret", "cookie", "authorization", "captcha", "aeskey",
                             "accesskey", "verifycode", "keke", "oauthkey"})
        if (name.find(part) != std::string::npos)
            return true;
    return name == "key" || name == "code";
}

// An answer's own code ("00000", "A0802") says how a request went; it is no code that a viewer was sent.
bool IsAnswerCode(std::string_view name, std::string_view value)
{
    return name == "code" && value.size() <= 5 && !value.empty() && (value[0] == '0' || std::isupper(value[0])) &&
           std::all_of(value.begin() + 1, value.end(), [](unsigned char digit) { return std::isdigit(digit); });
}

// Where the value that begins here ends. A JSON text ends at its quote, a header field at the end of its line or at the
// quote of the curl command, a parameter at the next one.
std::size_t EndOfValue(std::string_view text, std::size_t begin, std::string_view quote, bool is_parameter)
{
    if (quote.empty())
        return std::min(text.find_first_of(is_parameter ? "& '\"#;\r\n" : "'\",}\r\n", begin), text.size());
    std::size_t end = text.find(quote, begin);
    while (quote == "\"" && end != std::string_view::npos && text[end - 1] == '\\')
        end = text.find(quote, end + 1);
    return std::min(end, text.size());
}

} // namespace

std::string WithoutDigits(std::string text)
{
    std::erase_if(text, [](char character) { return character >= '0' && character <= '9'; });
    return text;
}

std::string Masked(std::string_view text)
{
    std::string result;
    for (std::size_t i = 0; i < text.size();) {
        std::size_t name_end = i;
        while (name_end < text.size() && IsNameCharacter(text[name_end]))
            ++name_end;
        if (name_end == i) {
            result += text[i++];
            continue;
        }
        const std::string_view name = text.substr(i, name_end - i);
        result += name;
        i = name_end;

        std::size_t value = text.find_first_not_of("\\\" ", i);
        if (value == std::string_view::npos || (text[value] != ':' && text[value] != '=') ||
            !IsSecretName(std::string(name)))
            continue;
        const bool is_parameter = text[value] == '=';
        value = std::min(text.find_first_not_of(' ', value + 1), text.size());
        std::string_view quote; // JSON inside JSON has escaped ones
        for (std::string_view candidate : {"\"", "\\\""})
            if (text.substr(value).starts_with(candidate))
                quote = candidate;
        value += quote.size();
        const std::size_t end = EndOfValue(text, value, quote, is_parameter);
        if (end == value || IsAnswerCode(name, text.substr(value, end - value)))
            continue;
        result.append(text, i, value - i);
        result += "***";
        i = end;
    }
    return result;
}

std::string WithoutQueries(std::string_view text)
{
    std::string result;
    while (!text.empty()) {
        const std::size_t query = text.find('?');
        result += text.substr(0, query);
        text.remove_prefix(std::min(query, text.size()));
        text.remove_prefix(std::min(text.find_first_of(" '\"\r\n)>"), text.size()));
    }
    return result;
}

std::string FailureToSay(const std::string& what, const std::string& reason, std::uint64_t now)
{
    constexpr std::uint64_t kQuietTime = 60'000; // milliseconds
    constexpr std::size_t kMostKept = 1000;
    struct Failure {
        std::uint64_t said = 0;
        int left_out = 0;
    };
    static std::mutex& mutex = *new std::mutex;
    static auto& failures = *new std::map<std::string, std::map<std::string, Failure>>;

    const std::lock_guard lock(mutex);
    if (reason.empty()) {
        failures.erase(what);
        return {};
    }
    if (failures.size() >= kMostKept)
        failures.clear();
    const auto [found, is_new] = failures[what].try_emplace(WithoutDigits(reason)); // it may name a time
    Failure& failure = found->second;
    if (!is_new && now - failure.said < kQuietTime) {
        ++failure.left_out;
        return {};
    }
    const int left_out = std::exchange(failure, {now}).left_out;
    return Masked(reason) + (left_out ? " (and " + std::to_string(left_out) + " more like it)" : "");
}

std::string Outcome(const std::string& address, std::uint64_t start, const std::string& failure,
                    const std::string& server)
{
    const std::string reason = FailureToSay(server, failure);
    if (!failure.empty() && reason.empty())
        return {};
    const std::string time = std::to_string(time::GetTickCountInMS() - start) + " ms";
    return Masked(address) + (failure.empty() ? " takes " + time + "." : " failed after " + time + ": " + reason);
}

} // namespace utility::log
