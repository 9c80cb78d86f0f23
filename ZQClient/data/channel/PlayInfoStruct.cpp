/*
 * Reads three kinds of answers about an episode: how to play it, its silent preview and where to
 * download it. Each parser passes its rules and the answer to the shared reader, and the tables
 * map the keys to members. Addresses of films and previews also go through a check of their
 * scheme, while a download's address is left as it came, since it is enciphered.
 */
#include "ZQClient/data/channel/PlayInfoStruct.h"

#include <strings.h>

#include "ZQClient/data/json/Answer.h"

namespace channel {

using namespace data;

constexpr auto Table(Of<MarkStruct>)
{
    using R = MarkStruct;
    return Record{
        kBecomesDefault,
        Member("markStarTimeIndex", &R::markStarTimeIndex),
        Member("markEndTimeIndex", &R::markEndTimeIndex),
        Member("markType", &R::markType),
    };
}

namespace {

// The engine would open anything: local files, devices, the screen.
void DropUnlessWebAddress(std::string& url)
{
    if (strncasecmp(url.c_str(), "http://", 7) == 0 || strncasecmp(url.c_str(), "https://", 8) == 0 || url.empty())
        return;
    LOG(ERROR) << "channel::drama_parser a film's address is refused: it is neither http nor https.";
    url.clear();
}

// The last mark of each type counts.
struct Marks {
    void Read(const JsonObject& from, PlayInfoStruct& to) const
    {
        const JsonValue* list = from.if_contains("markList");
        // Without a proper list both marks keep their first values, a stretch from 0 to 0.
        if (!list || !list->is_array())
            return;
        // Each type but 0 lands in creditsMark. With marks of types 0, 1 and 2 in this order, the
        // intro comes from the first and the credits from the last.
        for (const JsonValue& value : list->get_array()) {
            const auto mark = ReadRecord<MarkStruct>(value);
            (mark.markType == 0 ? to.introMark : to.creditsMark) = mark;
        }
    }
};

} // namespace

constexpr auto Table(Of<PlayInfoStruct>)
{
    using R = PlayInfoStruct;
    return Record{
        kBreaksAll,
        Member("currentDefinition", &R::currentDefinition),
        Member("episodeId", &R::episodeId),
        Member("mediaUrl", &R::mediaUrl),
        Member("totalDuration", &R::totalDuration),
        Member("freeDuration", &R::freeDuration),
        Member("businessType", &R::businessType, 0),
        Marks{},
        Then{[](R& info) { DropUnlessWebAddress(info.mediaUrl); }},
    };
}

constexpr auto Table(Of<PreviewStruct>)
{
    using R = PreviewStruct;
    return Record{
        kBecomesDefault,
        Member("playUrl", &R::playUrl),
        Member("totalDuration", &R::totalDuration),
        Member("tryDuration", &R::tryDuration),
        Then{[](R& preview) { DropUnlessWebAddress(preview.playUrl); }},
    };
}

constexpr auto Table(Of<DownloadStruct>)
{
    using R = DownloadStruct;
    return Record{
        kBecomesDefault,          Member("url", &R::url),         Member("currentQuality", &R::currentQuality),
        Member("size", &R::size), Member("mediaId", &R::mediaId), Member("ptype", &R::ptype),
    };
}

PlayInfoStruct drama_parser::ParsePlay(const std::string& answer)
{
    return ParseRecord<PlayInfoStruct>({.parser = "channel::drama_parser::ParsePlay"}, answer);
}

PreviewStruct drama_parser::ParsePreview(const std::string& answer)
{
    return ParseRecord<PreviewStruct>(
        {.parser = "channel::drama_parser::ParsePreview", .wrong_data = "parse json failed, null data: "}, answer);
}

DownloadStruct drama_parser::ParseDownloadSruct(const std::string& answer)
{
    const AnswerRules rules{.parser = "channel::drama_parser::ParseDownloadSruct",
                            .success = "0000",
                            .wrong_data = "parse json key failed: "};
    return ParseAnswer<DownloadStruct>(rules, answer, [](const JsonValue& data, DownloadStruct& result) {
        const JsonObject* object = data.if_object();
        const JsonValue* address = object ? object->if_contains("m3u8") : nullptr;
        // An answer without "m3u8" ends here with false, before result is touched.
        if (!address)
            return false;
        result = ReadRecord<DownloadStruct>(*address);
        // The sign lies beside "m3u8", not inside it. It must be read after the assignment above,
        // which replaces the whole result and would wipe it. Unlike if_contains, at throws when
        // the key is missing.
        ReadValue(object->at("newSign"), result.newSign);
        return true;
    });
}

} // namespace channel
