/*
 * Keeps the state that the whole client shares: how it was launched, its channel and language, the
 * service's clock, the settings and the news. Settings and news are read from files in the
 * application's data folder, held in memory and written back through FileWriter. The settings and
 * the clock each have a mutex. Loading the settings comes before ChooseLanguage, which takes the
 * viewer's tag from them.
 */
#include "ZQClient/data/env/EnvManager.h"

#include <glog/logging.h>

#include <chrono>
#include <filesystem>

#include "ZQClient/core/Language.h"
#include "utility/Client.h"
#include "utility/FileSystem.h"
#include "utility/String.h"
#include "utility/Time.h"

using utility::fs::FileSystem;
using utility::fs::FileWriter;
using utility::string::s2ws;
using utility::string::ws2s;

namespace {

constexpr std::string_view kChannelPrefix = "windows_pc_";

// Leaves a name without the prefix as it is, so applying it twice does no harm.
std::string WithoutPrefix(const std::string& channel)
{
    return channel.starts_with(kChannelPrefix) ? channel.substr(kChannelPrefix.size()) : channel;
}

std::wstring SettingsFile()
{
    return FileSystem::get_appdata_dir() + L"VemoClient.json";
}

std::wstring NewsFile()
{
    return FileSystem::get_appdata_dir() + L"VemoNews.json";
}

// Puts the file under another name beside itself.
void SetAside(const std::wstring& file)
{
    std::error_code error;
    // A ".damaged" file from an earlier time is replaced, so at most one is kept. With the error
    // code a failed rename doesn't throw: it is logged, and the save goes on.
    std::filesystem::rename(ws2s(file), ws2s(file) + ".damaged", error);
    if (error)
        LOG(ERROR) << "CZQClientEnvManager::SaveSettings can't keep the old file: " << error.message();
    else
        LOG(ERROR) << "CZQClientEnvManager::SaveSettings set aside a damaged file: " << ws2s(file);
}

} // namespace

CZQClientEnvManager& CZQClientEnvManager::GetInstance()
{
    // The object is created at the first call and never destroyed, so code that runs while the
    // program exits can still use it.
    static CZQClientEnvManager& manager = *new CZQClientEnvManager;
    return manager;
}

CZQClientEnvManager::CZQClientEnvManager() : version_code(std::to_string(utility::client::GetClientVersion().minor)) {}

void CZQClientEnvManager::ReadCommandLine(const std::map<std::wstring, std::wstring>& arguments)
{
    const auto value = [&](const wchar_t* key) {
        const auto found = arguments.find(key);
        return found == arguments.end() ? std::wstring() : found->second;
    };
    const std::wstring mode = value(L"mode");
    const std::wstring file = utility::string::unquote(value(L"file"));
    mode_argument = ws2s(mode);
    // Stays in force for an unknown mode, and for "fsopen" without a file.
    launch_mode = LAUNCH_NORMAL;
    if (mode == L"autorun") {
        launch_mode = LAUNCH_AUTORUN;
    } else if (mode == L"fsopen" && !file.empty()) {
        launch_mode = LAUNCH_FILE_OPEN;
        // A client that runs already has another working folder.
        std::error_code error;
        const std::filesystem::path whole = std::filesystem::absolute(ws2s(file), error);
        // If the full path can't be found, the path is kept as it was given.
        file_to_open = error ? file : utility::string::s2ws(whole.string());
    }

    std::string id = ws2s(value(L"channel"));
    // The command line wins over the stored channel. If both are empty, the channel stays unset
    // and GetChannel falls back to its default name.
    if (id.empty())
        id = utility::client::ReadChannelID();
    if (!id.empty())
        SetChannel(id);
}

void CZQClientEnvManager::ChooseLanguage()
{
    language_code = ws2s(lang::ChooseLanguageCode(GetSettings().lang.tag, lang::GetDesktopLanguage()));
}

void CZQClientEnvManager::SetChannel(const std::string& id)
{
    channel = WithoutPrefix(id);
}

std::string CZQClientEnvManager::GetChannel() const
{
    // The prefix is taken off before it is put on, so it appears once: both "abc" and
    // "windows_pc_abc" give "windows_pc_abc".
    return std::string(kChannelPrefix) + (channel.empty() ? "vemo_default" : WithoutPrefix(channel));
}

void CZQClientEnvManager::SetServerTime(std::uint64_t milliseconds)
{
    // Zero means that no time has come from the service yet, so it must not replace a time already
    // known.
    if (milliseconds == 0)
        return;
    std::lock_guard lock(clock_mutex_);
    server_time_ms_ = milliseconds;
    sync_tick_ = utility::time::GetTickCountInMS();
}

std::int64_t CZQClientEnvManager::GetServerTimestamp() const
{
    using namespace std::chrono;
    std::lock_guard lock(clock_mutex_);
    if (server_time_ms_ == 0)
        return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    // The service's time moves on by the ticks since it was set. Set to 1000000 at tick 5000, it
    // reads 1002500 at tick 7500.
    return server_time_ms_ + (utility::time::GetTickCountInMS() - sync_tick_);
}

env::ClientSettings CZQClientEnvManager::load_settings()
{
    const std::wstring path = SettingsFile();
    LOG(INFO) << "CZQClientEnvManager::load_settings load setting file " << ws2s(path) << ".";
    std::string text;
    const bool was_read = FileWriter::GetInstance().Read(path, text);
    if (!was_read && !FileSystem::path_file_exists(path)) {
        LOG(INFO) << "CZQClientEnvManager::load_settings there is none yet.";
        // GetSettings locks settings_mutex_ itself, so it is called before the lock below is
        // taken.
        return GetSettings();
    }
    std::lock_guard lock(settings_mutex_);
    bool is_sound = false;
    if (was_read && !text.empty())
        settings_ = env::ParseSettings(text, &is_sound);
    // Remembers that the file holds something this client couldn't use: it exists but can't be
    // read, or its text isn't sound. An empty file has nothing worth keeping and leaves the flag
    // false, as a sound one does.
    keeps_old_settings_ = !is_sound && (!was_read || !text.empty());
    return settings_;
}

env::ClientSettings CZQClientEnvManager::GetSettings() const
{
    std::lock_guard lock(settings_mutex_);
    return settings_;
}

void CZQClientEnvManager::SaveSettings(const env::ClientSettings& settings, FileWriter::Done done)
{
    // Held until Write has been called, so that saves from several threads reach the writer in the
    // order in which they changed settings_.
    std::lock_guard lock(settings_mutex_);
    settings_ = settings;
    // Must come before Write, which puts the new text under the same name. The flag is then
    // cleared, or the next save would set aside the good file just written.
    if (keeps_old_settings_)
        SetAside(SettingsFile());
    keeps_old_settings_ = false;
    FileWriter::GetInstance().Write(SettingsFile(), env::SerializeSettings(settings_), std::move(done));
}

env::news::NewsFile CZQClientEnvManager::load_news()
{
    const std::wstring path = NewsFile();
    LOG(INFO) << "CZQClientEnvManager::load_news load news file " << ws2s(path) << ".";
    std::string text;
    if (!FileWriter::GetInstance().Read(path, text)) {
        LOG(INFO) << "CZQClientEnvManager::load_news there is none yet.";
        return {};
    }
    if (text.empty())
        return {};
    env::news::NewsFile file = env::news::ParseNewsFile(text);
    // Only the items stay in the manager; the ids already shown and the date go to the caller, who
    // has to hand them back to save_news.
    news = file.news;
    return file;
}

void CZQClientEnvManager::save_news(const std::vector<env::news::NewsItem>& items,
                                    const std::set<std::uint64_t>& showed_id,
                                    const std::set<std::uint64_t>& showed_unlogin_id, const env::news::NewsDate& date)
{
    news = items;
    // The sets are copied in ascending order and without duplicates.
    const env::news::NewsFile file{
        {showed_id.begin(), showed_id.end()}, {showed_unlogin_id.begin(), showed_unlogin_id.end()}, news, date};
    FileWriter::GetInstance().Write(NewsFile(), env::news::SerializeNewsFile(file));
}
