#include "ZQClient/frame/settings/AutoStart.h"

#include <glog/logging.h>

#include <algorithm>
#include <filesystem>

#include "ZQClient/data/env/EnvManager.h"
#include "utility/FileSystem.h"
#include "utility/Folders.h"
#include "utility/String.h"

namespace auto_start {

namespace {

using utility::fs::FileSystem;
using utility::string::s2ws;

std::filesystem::path GetStartupLinkPath()
{
    return utility::string::ws2s(utility::BaseFolder("XDG_CONFIG_HOME", "/.config")) + "autostart/Vemo.desktop";
}

// Nothing that would mean something in a command line.
std::string PlainChannel()
{
    const std::string& channel = CZQClientEnvManager::GetInstance().channel;
    const auto is_plain = [](unsigned char letter) {
        return std::isalnum(letter) || letter == '_' || letter == '-' || letter == '.';
    };
    return std::ranges::all_of(channel, is_plain) ? channel : "";
}

void WriteEntry()
{
    std::error_code ignored;
    std::filesystem::create_directories(GetStartupLinkPath().parent_path(), ignored);
    const std::wstring program = FileSystem::GetCurrentProcessDirectory() + L"VemoClient";
    const std::wstring arguments = L"--mode=autorun --channel=" + s2ws(PlainChannel());
    if (FileSystem::create_fs_link(program.c_str(), arguments.c_str(), L"vemo",
                                   s2ws(GetStartupLinkPath().string()).c_str()) != 0)
        LOG(ERROR) << "CSettingsWindow::OnAutoStartSelected  create auto start lnk failed.";
}

} // namespace

bool IsOn()
{
    std::string entry;
    if (!FileSystem::load_local_string_file(s2ws(GetStartupLinkPath().string()), entry))
        return false;
    // So desktops switch off what they start.
    return entry.find("\nHidden=true") == std::string::npos &&
           entry.find("\nX-GNOME-Autostart-enabled=false") == std::string::npos;
}

bool Switch(bool on)
{
    std::error_code ignored;
    if (!on)
        std::filesystem::remove(GetStartupLinkPath(), ignored);
    else if (!IsOn())
        WriteEntry();

    CZQClientEnvManager::GetInstance().ChangeSettings([](auto& settings) { settings.app.auto_run = IsOn(); });
    return IsOn() == on;
}

} // namespace auto_start
