#pragma once

#include <map>
#include <string>
#include <string_view>

// Text. A narrow string is UTF-8, a wide one holds one code point an element. Nothing here ever fails.
namespace utility::string {

// What is malformed becomes U+FFFD.
std::wstring s2ws(std::string_view text);
std::string ws2s(std::wstring_view text);

std::wstring trim(const std::wstring& text);

// Only A to Z, whatever the viewer's language: for what programs say to one another.
std::string to_lower(std::string text);

// --key and --key=value; the program's path is a key too. A quoted value keeps its quotes, another ends at a blank.
std::map<std::wstring, std::wstring> parse_cmdline(const std::wstring& command_line);
// The same for what this process was started with: whatever stands in a value, a file's name for one, belongs to it.
std::map<std::wstring, std::wstring> parse_cmdline(int count, const char* const* arguments);
// Takes the pair of quotes around a text away, if it has one.
std::wstring unquote(const std::wstring& text);

// The pairs behind the first "?", or of the whole text without one. Nothing is decoded.
std::map<std::string, std::string> parse_url_params(const std::string& url);

// Replaces from the end of the text towards its start. An empty search text changes nothing.
void replace_all(std::string& text, const std::string& search, const std::string& replacement);
void replace_all(std::wstring& text, const std::wstring& search, const std::wstring& replacement);

} // namespace utility::string
