/*
 * Turns the service's answer about the channel bar into a list of items. Parse hands ReadAnswer
 * the rules and a reader for the data part, and the table maps each item's keys to its members.
 */
#include "ZQClient/data/channel/NavigatorStruct.h"

#include "ZQClient/data/json/Answer.h"

namespace channel {

using namespace data;

constexpr auto Table(Of<ChannelNavigatorStruct>)
{
    using R = ChannelNavigatorStruct;
    // idText is made from the finished id, so its step stands behind the id's: an id of 12 gives
    // "12".
    return Record{
        kBecomesDefault,
        Member("id", &R::id, 0),
        Member("name", &R::name),
        Member("cnName", &R::cnName),
        Member("redirectContentType", &R::redirectContentType),
        Then{[](R& item) { item.idText = std::to_string(item.id); }},
    };
}

std::optional<std::vector<ChannelNavigatorStruct>> navigator_parser::Parse(const std::string& answer)
{
    using Items = std::vector<ChannelNavigatorStruct>;
    const AnswerRules rules{.parser = "channel::navigator_parser::Parse",
                            .wrong_data = "parse json failed, get empty data."};
    return ReadAnswer<Items>(rules, answer, [](const JsonValue& data, Items& items) {
        const JsonObject* object = data.if_object();
        const JsonValue* list = object ? object->if_contains("navigationBarItemList") : nullptr;
        if (list)
            ReadValue(*list, items);
        // Tells only whether the key was there, so an empty list still counts as read.
        return list != nullptr;
    });
}

} // namespace channel
