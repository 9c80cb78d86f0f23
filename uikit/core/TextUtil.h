#pragma once

#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

// Texts as the toolkit's files and attributes hold them.
namespace ui::TextUtil {

// What layout and language files write as a path, with "/" between the folders and no empty steps.
std::wstring NormalizeFilePath(std::wstring_view path);

// From and to UTF-8. Bytes that are no text become U+FFFD.
std::wstring MBCSToUnicode(std::string_view text);
std::string UnicodeToMBCS(std::wstring_view text);

std::wstring MakeLowerString(std::wstring text); // A to Z only
// The digits of every script as 0 to 9, and what input methods type as wide as a Chinese letter in its usual form.
std::wstring MakePlainString(std::wstring text);
// From left to right; how often it was found.
int ReplaceAll(std::wstring_view find, std::wstring_view replacement, std::wstring& text);
// Blanks and control characters at the ends.
void TrimLeft(std::wstring& text);
void TrimRight(std::wstring& text);
// The pieces between any of the delimiters, without the empty ones.
std::vector<std::wstring> Split(std::wstring_view text, std::wstring_view delimiters);

// An attribute's number: reading stops at the first character that does not belong to it; none reads as 0.
int ToInt(std::wstring_view text);
unsigned ToHex(std::wstring_view text);

using Argument = std::variant<long long, unsigned long long, double, std::wstring>;
std::wstring Format(std::wstring_view format, const std::vector<Argument>& arguments);

template <typename T>
Argument ToArgument(const T& value)
{
    if constexpr (std::is_floating_point_v<T>)
        return static_cast<double>(value);
    else if constexpr (std::is_same_v<T, wchar_t>)
        return std::wstring(1, value);
    else if constexpr (std::is_integral_v<T> && std::is_unsigned_v<T>)
        return static_cast<unsigned long long>(value);
    else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
        return static_cast<long long>(value);
    else
        return std::wstring(value);
}

// Formats come from language files, so each argument is written as what it is, whatever the format says; "%s" takes
// wide text. Places without an argument stay empty.
template <typename... Arguments>
std::wstring Printf(std::wstring_view format, const Arguments&... arguments)
{
    return Format(format, {ToArgument(arguments)...});
}

} // namespace ui::TextUtil
