#include "player/EngineArguments.h"

#include <glog/logging.h>

#include <ctime>
#include <filesystem>

#include "player/Playback.h"
#include "utility/File.h"
#include "utility/FileSystem.h"
#include "utility/ServiceConfig.h"
#include "utility/String.h"

namespace player {

namespace {

bool HasGraphicsCard()
{
    std::error_code error;
    return std::filesystem::exists("/dev/dri", error) || std::filesystem::exists("/dev/nvidiactl", error);
}

// The engine trusts whole folders, so the service's certificate gets one of its own. Empty when there is nothing to
// trust beside the system's certificates.
std::string TrustFolder()
{
    using utility::fs::FileSystem;
    const std::string& certificate_file = utility::GetServiceConfig().certificate_file;
    std::string certificate;
    if (certificate_file.empty() ||
        !FileSystem::load_local_string_file(utility::string::s2ws(certificate_file), certificate))
        return {};

    const std::wstring folder = FileSystem::get_local_appdata_dir() + L"trust/";
    std::error_code error;
    std::filesystem::create_directories(utility::string::ws2s(folder), error);
    std::string known;
    FileSystem::load_local_string_file(folder + L"service.pem", known);
    if (known != certificate && !FileSystem::save_local_string_file(folder + L"service.pem", certificate))
        LOG(ERROR) << "player::EngineArguments the service's certificate can't be written";
    // By a short name: the engine's TLS library has no room for more than 255 bytes.
    static const utility::File open_folder(open(utility::string::ws2s(folder).c_str(), O_PATH | O_CLOEXEC));
    return "/proc/self/fd/" + std::to_string(open_folder.Get());
}

} // namespace

std::string EngineLogFile(const std::string& name, bool keep_others)
{
    namespace fs = std::filesystem;
    const fs::path folder = utility::string::ws2s(utility::fs::FileSystem::get_log_dir());
    std::error_code error;
    if (!fs::is_directory(folder, error))
        return {};
    if (!keep_others)
        for (const fs::directory_entry& file : fs::directory_iterator(folder, error))
            if (file.path().filename().string().starts_with(name) && file.is_regular_file(error))
                fs::remove(file.path(), error);
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char time[32];
    std::strftime(time, sizeof(time), "%Y%m%d.%H%M%S.log", &local);
    return (folder / (name + time)).string();
}

std::vector<std::string> EngineArguments(const EngineSettings& settings)
{
    // "--sub-delay" counts tenths of a second: subtitles show 1.5 s after their time. The operator's files may be made
    // for that. "--sub-margin" lifts them over the player's controls.
    std::vector<std::string> arguments = {
        "--cr-average=10000", "--network-caching=3000", "--no-http-forward-cookies",
        "--http-reconnect",   "--plugins-cache",        "--clock-synchro=0",
        "--gain=2.0",         "--sub-delay=15",         "--input-repeat=0",
        "--sub-margin=50",    "--ipv4-timeout=5000",    "--no-video-title-show",
    };
    // By its role a sound server would remember a pause, which is muted, for the films of other programs, too. The
    // price: PulseAudio silences films during a phone call, and knows them by it.
    arguments.push_back("--role=");
    // Each subtitle runs as its language does. Else the full stop of an Arabic one stands where it begins.
    arguments.push_back("--freetype-text-direction=2");
    arguments.push_back(settings.hardware_decoding ? "--avcodec-fast" : "--no-audio");
    if (settings.is_preview)
        arguments.push_back("--no-disable-screensaver");
    // After a stream has run dry the last picture stays until there is a whole one. Else it is grey for seconds.
    arguments.push_back("--no-avcodec-corrupted");
    // Without a graphics card, OpenGL takes a second to begin and draws slower than X11 itself, which is what is left.
    if (!HasGraphicsCard())
        arguments.push_back("--no-xlib");
    // With no file named, it would write one into the current folder.
    if (settings.log_file.empty())
        arguments.push_back("--quiet");
    else
        arguments.insert(arguments.end(), {"--verbose=2", "--file-logging", "--logfile=" + settings.log_file});
    if (const std::string folder = TrustFolder(); !folder.empty())
        arguments.push_back("--gnutls-dir-trust=" + folder);
    return arguments;
}

std::vector<std::string> MediaOptions(const std::string& location, bool hardware_decoding)
{
    std::vector<std::string> options = {":network-caching=3000", ":http-reconnect", ":timeout=3000"};
    // At its end a film pauses on its last picture, which then follows its window, and the screen may go dark.
    options.push_back(":play-and-pause");
    // The engine forgets this one of its arguments when it gets a window.
    options.push_back(hardware_decoding && HasGraphicsCard() ? ":avcodec-hw=any" : ":avcodec-hw=none");
    if (location.starts_with("http"))
        options.insert(options.end(), {":adaptive-logic=highest", ":prefetch-read-size=67108864"});
    // Of a transport stream on a server the engine's own reader knows no length, and it goes to no place in it.
    if (location.starts_with("http") &&
        utility::string::to_lower(location.substr(0, location.find_first_of("?#"))).ends_with(".ts"))
        options.push_back(":demux=avformat");
    return options;
}

} // namespace player
