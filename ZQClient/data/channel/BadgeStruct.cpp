#include "ZQClient/data/channel/BadgeTable.h"
#include "ZQClient/data/json/Answer.h"

namespace channel {

std::string CornerInfoToText(const CornerInfoMap& badges)
{
    return data::ToJson(badges);
}

CornerInfoMap CornerInfoFromText(const std::string& text)
{
    CornerInfoMap badges;
    data::ReadText({.parser = "channel::CornerInfoFromText"}, text, [&](const data::JsonValue& value) {
        CornerInfoMap read;
        if (value.is_array())
            data::ReadValue(value, read);
        badges = std::move(read);
        return true;
    });
    return badges;
}

void ReadJumpAddress(const std::string& address, bool required, std::uint64_t& id, int& category)
{
    const auto parameters = utility::string::parse_url_params(address);
    const auto value_of = [&](const char* name) {
        const auto found = parameters.find(name);
        return found == parameters.end() ? std::string() : found->second;
    };
    if (required || parameters.contains("id"))
        id = std::stoull(value_of("id"));
    if (required || parameters.contains("type"))
        category = std::stoi(value_of("type"));
}

} // namespace channel

template std::string data::ToJson(const channel::CornerInfoStruct&);
template std::string data::ToJson(const std::vector<channel::CornerInfoStruct>&);
