/*
 * Switches starting with the desktop on and off by writing or removing a desktop entry. The file
 * decides: IsOn reads it, and auto_run in the settings only notes what IsOn says. Switch makes
 * that note at once, and again on the UI thread if the file operation fails.
 */
#include "ZQClient/frame/settings/AutoStart.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "ZQClient/data/env/EnvManager.h"
#include "platform/nbase/Thread.h"
#include "platform/nbase/WorkerThreads.h"
#include "utility/FileSystem.h"
#include "utility/FileWriter.h"
#include "utility/Folders.h"
#include "utility/String.h"

namespace auto_start {

namespace {

using utility::fs::FileSystem;
using utility::fs::FileWriter;

std::wstring GetStartupLinkPath()
{
    return utility::BaseFolder("XDG_CONFIG_HOME", "/.config") + L"autostart/Vemo.desktop";
}

// Nothing that would mean something in a command line.
std::string PlainChannel()
{
    const std::string& channel = CZQClientEnvManager::GetInstance().channel;
    const auto is_plain = [](unsigned char letter) {
        return std::isalnum(letter) || letter == '_' || letter == '-' || letter == '.';
    };
    // One odd character drops the whole channel: "a b" becomes empty, not "ab".
    return std::ranges::all_of(channel, is_plain) ? channel : "";
}

std::string EntryText()
{
    return FileSystem::fs_link_text(L"Vemo", FileSystem::GetCurrentProcessDirectory() + L"VemoClient",
                                    L"--mode=autorun --channel=" + utility::string::s2ws(PlainChannel()), L"vemo");
}

void NoteInSettings()
{
    CZQClientEnvManager::GetInstance().ChangeSettings([](auto& settings) { settings.app.auto_run = IsOn(); });
}

} // namespace

// An entry that cannot be read counts as off. The line break before each key ties it to the start
// of a line, so a longer key that merely ends in Hidden does not match.
bool IsOn()
{
    std::string entry;
    if (!FileWriter::GetInstance().Read(GetStartupLinkPath(), entry))
        return false;
    // So desktops switch off what they start.
    return entry.find("\nHidden=true") == std::string::npos &&
           entry.find("\nX-GNOME-Autostart-enabled=false") == std::string::npos;
}

void Switch(bool on, std::function<void()> on_failure)
{
    const auto done = [on_failure = std::move(on_failure)](bool is_done) {
        if (is_done)
            return;
        nbase::PostTaskToThread(uthread::UI, [on_failure] {
            NoteInSettings();
            on_failure();
        });
    };
    // An entry that is there but disabled reads as off, so switching on writes over it. One that
    // is already on is left alone.
    if (!on)
        FileWriter::GetInstance().Remove(GetStartupLinkPath(), done);
    else if (!IsOn())
        FileWriter::GetInstance().Write(GetStartupLinkPath(), EntryText(), done);
    NoteInSettings();
}

} // namespace auto_start
