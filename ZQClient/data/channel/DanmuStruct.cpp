/*
 * Turns JSON text into viewers' comments grouped by the second at which they show. Both entry
 * points hand their list to GroupBySecond, which reads each item through the table of DanmuStruct.
 * That table ends by working out `time` from `p`, so the key of the map is known once an item is
 * read.
 */
#include "ZQClient/data/channel/DanmuStruct.h"

#include "ZQClient/data/json/Answer.h"
#include "ZQClient/data/json/Digits.h"

namespace channel {

using namespace data;

namespace {

constexpr std::size_t kMostComments = 50'000; // more than an episode has room for

// When a comment shows: the first of its attributes. A time beyond any episode counts as 0.
int SecondOf(const std::string& attributes)
{
    const std::size_t comma = attributes.find(',');
    if (comma == std::string::npos || !BeginsWithDigit(attributes))
        return 0;
    // "12.7,1,25" has its comma at 4, so "12.7" is read and the comment shows at second 12.
    const float seconds = LeadingFloat(std::string_view(attributes).substr(0, comma));
    // 2147483648 is 2^31, the first value an int can't hold; casting it or more would be
    // undefined.
    return seconds < 2147483648.0f ? static_cast<int>(seconds) : 0;
}

void GroupBySecond(const JsonValue& from, DanmuMap& comments)
{
    for (const JsonValue& value : FirstItems(from, kMostComments)) {
        auto comment = ReadRecord<DanmuStruct>(value);
        const int time = comment.time;
        comments[time].push_back(std::move(comment));
    }
}

} // namespace

constexpr auto Table(Of<DanmuStruct>)
{
    using R = DanmuStruct;
    return Record{
        kBreaksAll,         Member("d", &R::d), Member("p", &R::p),
        Member("a", &R::a), Member("e", &R::e), Then{[](R& comment) { comment.time = SecondOf(comment.p); }},
    };
}

// A file holds the list alone, without the envelope of an answer.
DanmuMap danmu_parser::ParseDanmu(const std::string& file_text)
{
    DanmuMap comments;
    const bool good = ReadText({.parser = "channel::danmu_parser::ParseDanmu"}, file_text, [&](const JsonValue& list) {
        GroupBySecond(list, comments);
        return true;
    });
    // A failed read gives an empty map, not what was gathered before the failure.
    return good ? comments : DanmuMap();
}

DanmuMap danmu_parser::ParseRealTimeDanmu(const std::string& answer)
{
    const AnswerRules rules{.parser = "channel::danmu_parser::ParseRealTimeDanmu", .success = "0000"};
    return ParseAnswer<DanmuMap>(rules, answer, [](const JsonValue& data, DanmuMap& comments) {
        if (!data.is_object())
            return false;
        const JsonValue& list = data.as_object().at("danmuList");
        // A `danmuList` that is present but no array, such as null, is a good answer without
        // comments.
        if (list.is_array())
            GroupBySecond(list, comments);
        return true;
    });
}

} // namespace channel
