#pragma once

#include <string>

// The viewer's preferences, as the settings file keeps them.
namespace env {

struct DanmuSettings {
    int danmu_switch = 0; // how bullet comments are shown: 0, 1 or 2
};

struct AppSettings {
    int auto_run = 1; // starts with the desktop
    std::string client_id;
    std::wstring video_cache_dir; // downloaded episodes
    int preview_mute = 1;
};

struct PlayerSettings {
    int volume = 100;
    std::string quality; // code of the definition chosen last
    double play_speed = 1.0;
};

struct SubtitleSettings {
    int mode = 0;     // 0 shows the subtitle of that name, 2 shows none
    std::string name; // as the subtitle's language is shown; empty for the first one
};

struct LangSettings {
    std::string tag; // empty: the desktop decides
};

struct UserSettings {
    std::string vip_last_refresh_time; // of the last login, in local time
};

struct ClientSettings {
    DanmuSettings danmu;
    AppSettings app;
    PlayerSettings player;
    SubtitleSettings subtitle;
    LangSettings lang;
    UserSettings user;
};

// A part that can't be read takes its first values; a text without one of the parts gives nothing but first values
// and is not sound.
ClientSettings ParseSettings(const std::string& text, bool* is_sound = nullptr);
std::string SerializeSettings(const ClientSettings& settings);

} // namespace env
