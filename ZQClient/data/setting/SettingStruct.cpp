/*
 * Reads the switches of the content shield and writes the request that changes one. ShieldInfo and
 * ShieldSetRequest share the keys id and shieldOn, so an entry from parse_shield_msg supplies what
 * BuildShieldSetBody needs, and IsSetSuccess then judges the reply.
 */
#include "ZQClient/data/setting/SettingStruct.h"

#include "ZQClient/data/json/Answer.h"

namespace setting {

using namespace data;

constexpr auto Table(Of<ShieldInfo>)
{
    using R = ShieldInfo;
    return Record{
        kIsLeftOut,
        Member("id", &R::id),
        Member("shieldOn", &R::shieldOn),
        Member("shieldMsg", &R::shieldMsg),
    };
}

constexpr auto Table(Of<ShieldSetRequest>)
{
    using R = ShieldSetRequest;
    return Record{
        kBreaksAll,
        Member("id", &R::id),
        Member("shieldOn", &R::shieldOn),
    };
}

// Callers need no JSON header for this, since the table stays in this file.
std::string BuildShieldSetBody(const ShieldSetRequest& request)
{
    return ToJson(request);
}

std::optional<std::vector<ShieldInfo>> setting_parser::parse_shield_msg(const std::string& answer)
{
    return ParseList<ShieldInfo>({.parser = "setting::setting_parser::parse_shield_msg"}, answer);
}

bool setting_parser::IsSetSuccess(const std::string& answer)
{
    return Judge({.parser = "setting::setting_parser::IsSetSuccess"}, answer).good;
}

} // namespace setting
