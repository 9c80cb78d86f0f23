/*
 * Translates the viewer's preferences between the text of the settings file and ClientSettings.
 * Each part has a table of its own, and the table of ClientSettings joins the six under their
 * keys. ParseSettings reports through is_sound whether the text could be used, so that a caller
 * can tell real first values from a fallback.
 */
#include "ZQClient/data/env/ClientSettings.h"

#include "ZQClient/data/json/Record.h"

namespace env {

using data::kBecomesDefault;
using data::Member;

constexpr auto Table(data::Of<DanmuSettings>)
{
    return data::Record(kBecomesDefault, Member("danmu_switch", &DanmuSettings::danmu_switch));
}

constexpr auto Table(data::Of<AppSettings>)
{
    return data::Record(kBecomesDefault, Member("auto_run", &AppSettings::auto_run, 0),
                        Member("client_id", &AppSettings::client_id),
                        data::As<data::Path>("video_cache_dir", &AppSettings::video_cache_dir),
                        Member("preview_mute", &AppSettings::preview_mute));
}

constexpr auto Table(data::Of<PlayerSettings>)
{
    return data::Record(kBecomesDefault, Member("volume", &PlayerSettings::volume),
                        Member("quality", &PlayerSettings::quality),
                        Member("play_speed", &PlayerSettings::play_speed, 0));
}

constexpr auto Table(data::Of<SubtitleSettings>)
{
    return data::Record(kBecomesDefault, Member("mode", &SubtitleSettings::mode),
                        Member("name", &SubtitleSettings::name));
}

constexpr auto Table(data::Of<LangSettings>)
{
    return data::Record(kBecomesDefault, Member("tag", &LangSettings::tag));
}

constexpr auto Table(data::Of<UserSettings>)
{
    return data::Record(kBecomesDefault, Member("vip_last_refresh_time", &UserSettings::vip_last_refresh_time));
}

constexpr auto Table(data::Of<ClientSettings>)
{
    using R = ClientSettings;
    // Every file has had these. One that is added later must do without, or it costs each viewer all the others.
    constexpr auto key = data::Need::Key;
    // The parts and the whole fail differently: trouble inside "player" costs only the player's
    // values, but a text without the key "player" costs all six parts.
    return data::Record(data::kBreaksAll, data::Object("danmu", &R::danmu, key), data::Object("app", &R::app, key),
                        data::Object("player", &R::player, key), data::Object("subtitle", &R::subtitle, key),
                        data::Object("lang", &R::lang, key), data::Object("user", &R::user, key));
}

// Doesn't let a standard exception out. Malformed text makes parse throw, and a missing part makes
// the record fail; both end in the handler, which returns first values and false. For example,
// "{}" is proper JSON but has none of the parts, so it isn't sound. A caller that doesn't care may
// pass null for is_sound.
ClientSettings ParseSettings(const std::string& text, bool* is_sound)
{
    try {
        const auto settings = data::ReadRecord<ClientSettings>(boost::json::parse(text));
        if (is_sound)
            *is_sound = true;
        return settings;
    } catch (const std::exception&) {
        if (is_sound)
            *is_sound = false;
        return {};
    }
}

// The text has to hold all six parts, even those the viewer never changed, because ParseSettings
// accepts no less when it reads the file again.
std::string SerializeSettings(const ClientSettings& settings)
{
    return data::ToJson(settings);
}

} // namespace env
