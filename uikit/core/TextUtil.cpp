/*
 * Converts, cleans, splits and formats texts that are wide in memory and UTF-8 outside, keeping no
 * state between calls. The longest path is Format: ReadPlace takes one place off the format,
 * WithinReason limits its flags, and Writer chooses by the argument's type how it is written, with
 * Pad and WriteNumber as helpers. So a letter in the format cannot make snprintf read an argument
 * as the wrong type.
 */
#include "uikit/core/TextUtil.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cwchar>
#include <glib.h>
#include <memory>

namespace ui::TextUtil {

namespace {

bool IsBlank(wchar_t character)
{
    return character == L' ' || character < 0x1E;
}

// One place of a format, such as "%-8.2f": what stands between the sign and the letter, and the letter.
struct Place {
    std::string flags;
    char kind = 0;
    std::size_t length = 0;
};

// Expects the sign at the front. "%-8.2f" gives the flags "-8.2", the kind 'f' and the length 6.
// Size letters such as "ll" are skipped, because Writer puts in its own. The kind stays 0 when the
// format ends early or a character outside ASCII follows, which is then left in the format as
// plain text.
Place ReadPlace(std::wstring_view format)
{
    Place place;
    std::size_t at = 1;
    while (at < format.size() && std::wstring_view(L"-+ #0123456789.").find(format[at]) != std::wstring_view::npos)
        place.flags += static_cast<char>(format[at++]);
    while (at < format.size() && std::wstring_view(L"hlIzjt").find(format[at]) != std::wstring_view::npos)
        ++at;
    if (at < format.size() && format[at] < 0x80)
        place.kind = static_cast<char>(format[at++]);
    place.length = at;
    return place;
}

// A width or precision from a language file must not fill the memory.
std::string WithinReason(const std::string& flags)
{
    // Six characters allow a width up to 999999. Longer flags are dropped as a whole, so
    // "%1000000d" writes like "%d".
    return flags.size() <= 6 ? flags : std::string();
}

template <typename T>
std::wstring WriteNumber(const std::string& format, T value)
{
    char buffer[512];
    const int length = std::snprintf(buffer, sizeof buffer, format.c_str(), value);
    // snprintf returns the length the full text would have had, which may exceed the buffer; at
    // most 511 characters are there to copy.
    return length < 0 ? std::wstring() : std::wstring(buffer, buffer + std::min<int>(length, sizeof buffer - 1));
}

std::wstring Pad(std::wstring text, const std::string& flags)
{
    const bool left = flags.starts_with('-');
    // A minus for left alignment is read as part of the number, hence abs. With "-8.3", "abcdef"
    // is first cut to "abc" and then gets five blanks on the right; the width has to be compared
    // with the text already cut.
    const auto width = static_cast<std::size_t>(std::abs(std::atoi(flags.c_str())));
    const std::size_t dot = flags.find('.');
    if (dot != std::string::npos)
        text.resize(std::min<std::size_t>(text.size(), std::strtoul(flags.c_str() + dot + 1, nullptr, 10)));
    if (text.size() < width)
        text.insert(left ? text.size() : 0, width - text.size(), L' ');
    return text;
}

// The visitor for an Argument. It only refers to the flags, so it must not outlive the string it
// was given.
struct Writer {
    const std::string& flags;
    char kind;

    bool Is(const char* kinds) const { return std::string_view(kinds).find(kind) != std::string_view::npos; }

    std::wstring operator()(const std::wstring& text) const { return Pad(text, flags); }
    std::wstring operator()(double value) const
    {
        // A letter that does not suit a double becomes 'g': 2.5 under "%d" is written as "2.5".
        return WriteNumber("%" + flags + (Is("eEfFgG") ? kind : 'g'), value);
    }
    std::wstring operator()(long long value) const
    {
        if (Is("eEfFgG"))
            return (*this)(static_cast<double>(value));
        if (kind == 'c')
            return std::wstring(1, static_cast<wchar_t>(value));
        // The "ll" and the letter have to match the type of the value. Other letters fall back to
        // decimal, so 7 under "%s" is written as "7".
        return WriteNumber("%" + flags + "ll" + (Is("xXou") ? kind : 'd'), value);
    }
    std::wstring operator()(unsigned long long value) const
    {
        return Is("xXo") ? WriteNumber("%" + flags + "ll" + kind, value) : WriteNumber("%" + flags + "llu", value);
    }
};

} // namespace

std::wstring NormalizeFilePath(std::wstring_view path)
{
    std::wstring normal;
    normal.reserve(path.size());
    for (const wchar_t character : path) {
        const bool separator = character == L'/' || character == L'\\';
        if (!separator)
            normal += character;
        else if (normal.empty() || normal.back() != L'/')
            normal += L'/';
    }
    return normal;
}

std::wstring MBCSToUnicode(std::string_view text)
{
    // g_utf8_to_ucs4_fast does not check its input, so the bytes are made valid first. Both
    // results are allocated by glib and go back through g_free.
    const std::unique_ptr<char, decltype(&g_free)> valid(
        g_utf8_make_valid(text.data(), static_cast<gssize>(text.size())), g_free);
    glong length = 0;
    const std::unique_ptr<gunichar, decltype(&g_free)> wide(g_utf8_to_ucs4_fast(valid.get(), -1, &length), g_free);
    return std::wstring(wide.get(), wide.get() + length);
}

std::string UnicodeToMBCS(std::wstring_view text)
{
    std::string bytes;
    bytes.reserve(text.size());
    char buffer[6];
    for (const wchar_t character : text) {
        const auto code = static_cast<gunichar>(character);
        // Surrogates and values above 0x10FFFF are written as U+FFFD. The buffer gets no closing
        // zero; the returned length says how much of it counts.
        bytes.append(buffer, g_unichar_to_utf8(g_unichar_validate(code) ? code : 0xFFFD, buffer));
    }
    return bytes;
}

std::wstring MakeLowerString(std::wstring text)
{
    for (wchar_t& character : text)
        if (character >= L'A' && character <= L'Z')
            character += L'a' - L'A';
    return text;
}

std::wstring MakePlainString(std::wstring text)
{
    // The wide forms lie in the same order as ASCII from '!' to '~', so one distance serves them
    // all: U+FF21 becomes 'A'.
    constexpr wchar_t wide_offset = L'\uFF01' - L'!';
    for (wchar_t& letter : text) {
        if (const int digit = g_unichar_digit_value(static_cast<gunichar>(letter)); digit >= 0)
            letter = static_cast<wchar_t>(L'0' + digit);
        else if (letter >= L'\uFF01' && letter <= L'\uFF5E')
            letter -= wide_offset;
    }
    return text;
}

int ReplaceAll(std::wstring_view find, std::wstring_view replacement, std::wstring& text)
{
    int count = 0;
    if (find.empty())
        return count;
    // Goes on behind the replacement, so "a" can become "aa" without being found again.
    for (std::size_t at = text.find(find); at != std::wstring::npos; at = text.find(find, at + replacement.size())) {
        text.replace(at, find.size(), replacement);
        ++count;
    }
    return count;
}

void TrimLeft(std::wstring& text)
{
    text.erase(text.begin(), std::find_if_not(text.begin(), text.end(), IsBlank));
}

void TrimRight(std::wstring& text)
{
    // base() points just behind the last character that is not blank. In a text of blanks alone
    // that is the beginning, and nothing is left.
    text.erase(std::find_if_not(text.rbegin(), text.rend(), IsBlank).base(), text.end());
}

std::vector<std::wstring> Split(std::wstring_view text, std::wstring_view delimiters)
{
    std::vector<std::wstring> pieces;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find_first_of(delimiters), text.size());
        if (end > 0)
            pieces.emplace_back(text.substr(0, end));
        // Steps over the delimiter too, but not past the end, where the last piece has none.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return pieces;
}

int ToInt(std::wstring_view text)
{
    const long value = std::wcstol(std::wstring(text).c_str(), nullptr, 10);
    // Numbers too large stop at the limits: "3000000000" gives 2147483647.
    return static_cast<int>(std::clamp<long>(value, INT32_MIN, INT32_MAX));
}

unsigned ToHex(std::wstring_view text)
{
    return static_cast<unsigned>(std::wcstoul(std::wstring(text).c_str(), nullptr, 16));
}

std::wstring Format(std::wstring_view format, const std::vector<Argument>& arguments)
{
    std::wstring result;
    std::size_t next = 0;
    while (!format.empty()) {
        const std::size_t sign = std::min(format.find(L'%'), format.size());
        result += format.substr(0, sign);
        format.remove_prefix(sign);
        if (format.empty())
            break;
        const Place place = ReadPlace(format);
        // The length is at least 1 for the sign, so the loop moves on even after a lone "%".
        format.remove_prefix(place.length);
        // "%%" uses up no argument: "%d%% of %s" with 5 and "x" gives "5% of x". Arguments left
        // over are ignored.
        if (place.kind == '%')
            result += L'%';
        else if (place.kind != 0 && next < arguments.size())
            result += std::visit(Writer{WithinReason(place.flags), place.kind}, arguments[next++]);
    }
    return result;
}

} // namespace ui::TextUtil
