#include "ZQClient/data/update/UpdateStruct.h"

#include "ZQClient/data/json/Answer.h"

namespace update {

using namespace data;

constexpr auto Table(Of<UpdateInfo>)
{
    using R = UpdateInfo;
    return Record{
        kBecomesDefault,
        Member("updateStatus", &R::updateStatus),
        Member("updateStatusDesc", &R::updateStatusDesc),
        Member("updateUrl", &R::updateUrl),
    };
}

UpdateInfo parser::ParseUpdateInfo(const std::string& answer)
{
    const AnswerRules rules{.parser = "update::parser::ParseUpdateInfo", .exception = nullptr};
    return ParseAnswer<UpdateInfo>(rules, answer, [](const JsonValue& data, UpdateInfo& info) {
        const JsonObject* object = data.if_object();
        const JsonValue* found = object ? object->if_contains("updateInfo") : nullptr;
        if (found)
            ReadValue(*found, info);
        return found != nullptr;
    });
}

} // namespace update
