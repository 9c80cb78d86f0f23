#include "utility/String.h"

#include <algorithm>
#include <iterator>

namespace utility::string {

namespace {

constexpr char32_t kReplacement = 0xFFFD;

// Takes the next code point off the text. Of a malformed sequence, the part that could have begun a character counts
// as one replacement.
char32_t TakeCodePoint(std::string_view& text)
{
    auto first = static_cast<unsigned char>(text.front());
    text.remove_prefix(1);
    if (first < 0x80)
        return first;
    int length = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
    if (first < 0xC2 || first > 0xF4)
        return kReplacement;
    // The second byte's range leaves out overlong forms, surrogates and what lies beyond Unicode.
    unsigned char low = first == 0xE0 ? 0xA0 : first == 0xF0 ? 0x90 : 0x80;
    unsigned char high = first == 0xED ? 0x9F : first == 0xF4 ? 0x8F : 0xBF;
    char32_t result = first & (0x3F >> length);
    for (; length > 0; --length, low = 0x80, high = 0xBF) {
        if (text.empty())
            return kReplacement;
        auto next = static_cast<unsigned char>(text.front());
        if (next < low || next > high)
            return kReplacement;
        result = (result << 6) | (next & 0x3F);
        text.remove_prefix(1);
    }
    return result;
}

void AppendCodePoint(std::string& result, char32_t code)
{
    if (code > 0x10FFFF || (code >= 0xD800 && code <= 0xDFFF))
        code = kReplacement;
    if (code < 0x80) {
        result += static_cast<char>(code);
        return;
    }
    int following = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
    result += static_cast<char>((0xFF00 >> (following + 1)) | (code >> (6 * following)));
    while (following-- > 0)
        result += static_cast<char>(0x80 | ((code >> (6 * following)) & 0x3F));
}

template <class Text>
Text WithoutTrailingBlanks(const Text& text)
{
    auto last = text.find_last_not_of(' ');
    return last == Text::npos ? text : text.substr(0, last + 1);
}

// Calls take(key, value) for each non-empty piece between separators.
template <class Text, class Take>
void ForEachPair(const Text& text, typename Text::value_type separator, Take take)
{
    for (std::size_t begin = 0; begin < text.size();) {
        std::size_t end = std::min(text.find(separator, begin), text.size());
        if (end > begin) {
            Text piece = WithoutTrailingBlanks(text.substr(begin, end - begin));
            auto equals = piece.find('=');
            take(piece.substr(0, equals), equals == Text::npos ? Text() : piece.substr(equals + 1));
        }
        begin = end + 1;
    }
}

bool IsQuoted(const std::wstring& text)
{
    return text.size() >= 2 && text.front() == '"' && text.back() == '"';
}

// The length of the quoted text that begins here, 0 when none does. Quotes open at the start of an argument or value
// and close before a blank or the end, so that a name may hold quotes itself.
std::size_t QuotedLength(const std::wstring& text, std::size_t begin)
{
    if (text[begin] != '"' || (begin > 0 && text[begin - 1] != ' ' && text[begin - 1] != '='))
        return 0;
    auto end = text.find('"', begin + 1);
    while (end != std::wstring::npos && end + 1 < text.size() && text[end + 1] != ' ')
        end = text.find('"', end + 1);
    return end == std::wstring::npos ? 0 : end + 1 - begin;
}

// Neither a blank of any script, nor a line break, nor a mark that nobody sees.
bool HasShape(wchar_t letter)
{
    struct Range {
        char32_t first;
        char32_t last;
    };
    constexpr Range shapeless[] = {{0, 0x20},        {0x7F, 0xA0},     {0xAD, 0xAD},     {0x61C, 0x61C},
                                   {0x1680, 0x1680}, {0x180E, 0x180E}, {0x2000, 0x200F}, {0x2028, 0x202F},
                                   {0x205F, 0x206F}, {0x3000, 0x3000}, {0xFEFF, 0xFEFF}, {0xFFF9, 0xFFFB}};
    return std::ranges::none_of(shapeless, [code = static_cast<char32_t>(letter)](const Range& range) {
        return code >= range.first && code <= range.last;
    });
}

template <class Text>
void ReplaceAll(Text& text, const Text& search, const Text& replacement)
{
    if (search.empty())
        return;
    // A replacement that begins with the search text would be found again and again.
    const std::size_t step = replacement.starts_with(search) ? 1 : 0;
    for (auto at = text.rfind(search); at != Text::npos; at = text.rfind(search, at - step)) {
        text.replace(at, search.size(), replacement);
        if (at < step)
            return;
    }
}

} // namespace

std::wstring s2ws(std::string_view text)
{
    std::wstring result;
    result.reserve(text.size());
    while (!text.empty())
        result += static_cast<wchar_t>(TakeCodePoint(text));
    return result;
}

std::string ws2s(std::wstring_view text)
{
    std::string result;
    result.reserve(text.size());
    for (wchar_t character : text)
        AppendCodePoint(result, static_cast<char32_t>(character));
    return result;
}

// Within a text some of these join letters and words. At its ends they are copied along from web pages and messages.
std::wstring trim(const std::wstring& text)
{
    const auto first = std::ranges::find_if(text, HasShape);
    const auto last = std::find_if(text.rbegin(), std::make_reverse_iterator(first), HasShape);
    return {first, last.base()};
}

std::string to_lower(std::string text)
{
    for (char& letter : text)
        if (letter >= 'A' && letter <= 'Z')
            letter = static_cast<char>(letter | 0x20);
    return text;
}

std::map<std::wstring, std::wstring> parse_cmdline(const std::wstring& command_line)
{
    constexpr wchar_t kSeparator = L'\0'; // can't stand in a command line, as a "|" in a quoted path can
    std::wstring pieces;
    for (std::size_t i = 0; i < command_line.size();) {
        std::size_t separator = command_line[i] == '|' ? 1 : command_line.compare(i, 2, L"--") == 0 ? 2 : 0;
        std::size_t length = separator ? separator : std::max<std::size_t>(QuotedLength(command_line, i), 1);
        if (separator)
            pieces += kSeparator;
        else
            pieces.append(command_line, i, length);
        i += length;
    }

    std::map<std::wstring, std::wstring> result;
    ForEachPair(pieces, kSeparator, [&](const std::wstring& key, const std::wstring& value) {
        result[key] = IsQuoted(value) ? value : value.substr(0, value.find(' '));
    });
    return result;
}

std::map<std::wstring, std::wstring> parse_cmdline(int count, const char* const* arguments)
{
    std::map<std::wstring, std::wstring> result;
    for (int i = 1; i < count; ++i) {
        const std::wstring argument = s2ws(arguments[i]);
        const std::size_t equals = std::min(argument.find(L'='), argument.size());
        if (argument.starts_with(L"--"))
            result[argument.substr(2, equals - 2)] = argument.substr(std::min(equals + 1, argument.size()));
    }
    return result;
}

std::wstring unquote(const std::wstring& text)
{
    return IsQuoted(text) ? text.substr(1, text.size() - 2) : text;
}

std::map<std::string, std::string> parse_url_params(const std::string& url)
{
    std::map<std::string, std::string> result;
    auto mark = url.find('?');
    ForEachPair(mark == std::string::npos ? url : url.substr(mark + 1), '&',
                [&](const std::string& key, const std::string& value) { result[key] = value; });
    return result;
}

void replace_all(std::string& text, const std::string& search, const std::string& replacement)
{
    ReplaceAll(text, search, replacement);
}

void replace_all(std::wstring& text, const std::wstring& search, const std::wstring& replacement)
{
    ReplaceAll(text, search, replacement);
}

} // namespace utility::string
