#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "ZQClient/core/NamedLock.h"
#include "ZQClient/data/env/ClientSettings.h"
#include "ZQClient/data/env/News.h"
#include "utility/FileWriter.h"

enum LaunchMode : int {
    LAUNCH_AUTORUN = 0, // by the desktop, when the viewer signed in to it
    LAUNCH_NORMAL = 1,
    LAUNCH_FILE_OPEN = 2, // to play a file of the viewer's
};

// What the client is, how it was started, where and when it runs, and what the viewer prefers.
class CZQClientEnvManager {
public:
    static CZQClientEnvManager& GetInstance();

    CZQClientEnvManager();

    // ---- Start-up, before there are other threads
    // Launch mode, file and channel from the keys of the command line.
    void ReadCommandLine(const std::map<std::wstring, std::wstring>& arguments);
    void ChooseLanguage(); // once the settings are loaded

    // ---- The distribution channel; "windows_pc_" heads its full name
    void SetChannel(const std::string& channel);
    std::string GetChannel() const;

    // ---- The service's clock in milliseconds since 1970; the local one until the service has told its own
    void SetServerTime(std::uint64_t milliseconds);
    std::int64_t GetServerTimestamp() const;

    std::string GetLanguageCode() const { return language_code; }

    // ---- The settings
    env::ClientSettings load_settings();
    env::ClientSettings GetSettings() const;
    // They count at once, and for this run even when they can't be written, which done is told by another thread.
    void SaveSettings(const env::ClientSettings& settings, utility::fs::FileWriter::Done done = {});
    // ChangeSettings([&](auto& settings) { settings.app.auto_run = on; });
    template <class Change>
    void ChangeSettings(Change change, utility::fs::FileWriter::Done done = {})
    {
        env::ClientSettings settings = GetSettings();
        change(settings);
        SaveSettings(settings, std::move(done));
    }

    // ---- The news. UI thread.
    env::news::NewsFile load_news();
    void save_news(const std::vector<env::news::NewsItem>& items, const std::set<std::uint64_t>& showed_id,
                   const std::set<std::uint64_t>& showed_unlogin_id, const env::news::NewsDate& date);

    // Written during start-up, then read by any thread.
    std::string version_code;
    std::string channel;
    std::string mode_argument;
    LaunchMode launch_mode = LAUNCH_NORMAL;
    std::wstring file_to_open;
    std::string time_zone;
    std::string language_code;
    bool extra_log = false; // every request is logged

    // UI thread.
    std::string area_code;  // of the viewer's telephone, as the service sees it
    std::string login_type; // "email", "mobile" or "qrcode"
    std::vector<env::news::NewsItem> news;
    CNamedLock instance_mutex;

private:
    mutable std::mutex clock_mutex_;
    std::uint64_t server_time_ms_ = 0;
    std::uint64_t sync_tick_ = 0;

    mutable std::mutex settings_mutex_;
    env::ClientSettings settings_;
    bool keeps_old_settings_ = false; // the file could not be read: a save must not destroy it
};
