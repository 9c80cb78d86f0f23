#include "ZimZimService/Log.h"

#include <algorithm>
#include <cstdio>
#include <string_view>
#include <system_error>

namespace ZQTVService {

void Print(std::string text)
{
    std::ranges::replace_if(
        text, [](unsigned char byte) { return byte < 0x20 || byte == 0x7F; }, '?');
    std::fputs((text + '\n').c_str(), stdout);
    std::fflush(stdout);
}

void Log(const std::string& text, std::source_location caller)
{
    std::string_view name = caller.function_name(); // "bool ZQTVService::Start()"
    name = name.substr(0, name.rfind('('));
    name.remove_prefix(name.find_last_of(": ") + 1);
    Print("ZQTVService::" + std::string(name) + " " + text);
}

void Log(const std::string& text, int error, std::source_location caller)
{
    Log(text + std::to_string(error) + " (" + std::system_category().message(error) + ")", caller);
}

} // namespace ZQTVService
