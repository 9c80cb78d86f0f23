#pragma once

#include <fstream>
#include <functional>
#include <string>

#include "ZQClient/frame/player/PlayerWindow.h"
#include "ZQClient/main/StartUp.h"
#include "ZQClient/ui/windows/SharedControls.h"
#include "platform/window/Window.h"
#include "tests/desktop/Desktop.h"
#include "tests/support/BeginAnew.h"
#include "tests/support/ClientThreads.h"
#include "tests/support/MachineSleep.h"
#include "uikit/core/UiResources.h"
#include "utility/FileSystem.h"

// The player window with its engine, over a desktop and a service of the test's own. Its body runs on the client's UI
// thread, with the window as the rest of the client sees it.
class Theatre {
public:
    static void
    Run(const std::function<void(CPlayerInterface& player, desktop::Desktop& screen, StandIn& service)>& body)
    {
        static auto& screen = *new desktop::Desktop(desktop::DefaultKind(), {1600, 900}); // outlives the UI thread
        static StandIn service;
        ClientThreads::Start();
        static const bool is_open = (ClientThreads::OnUi(Open), true);
        (void)is_open;
        ClientThreads::OnUi([&] {
            BeginAnew(service);
            body(*GetPlayerInterface(), screen, service);
        });
        ClientThreads::On(uthread::PLAYER, [] {}); // what was stopped has ended then
    }

    static bool Plays(CPlayerInterface& player) { return Reaches(player, PLAY_STATE_PLAYING); }
    static bool Reaches(CPlayerInterface& player, int state)
    {
        return WaitUntil([&] { return player.GetPlayState() == state; });
    }
    // The service makes its films while they are watched, which takes long on a busy machine.
    static bool WaitUntil(const std::function<bool()>& condition) { return desktop::WaitUntil(condition, 90000); }

    // The second episode of "Lantern Tide" as a download that holds the film's first bytes.
    static channel::DownloadTask AddDownload(StandIn& service, int bytes)
    {
        channel::DownloadTask task{.seasonId = "1001", .episodeId = "1001002", .quality = "QUIBO_FD", .sort = 2};
        task.localPath = std::string(std::getenv("HOME")) + "/episode.mkv";
        const std::string range = "bytes=0-" + std::to_string(bytes - 1);
        std::ofstream(task.localPath)
            << service.Ask("GET", "/films/lantern-tide/2.QUIBO_LD.mkv", {}, {{"Range", range}}).body;
        CLocalData::GetInstance().InsertDownloadTask(task);
        return task;
    }

    template <class Type = ui::Control>
    static Type& Find(HWND window, const wchar_t* name)
    {
        return dynamic_cast<Type&>(*ui::Window::FromHandle(window)->FindControl(name));
    }

    static inline std::atomic<int>& slept = machine_slept;

    // Set them before the first Run.
    static inline std::string usage_address;            // where usage events go
    static inline std::string sound_card = "type null"; // a machine without one still has somewhere to send it

private:
    static void SendUsageEvents()
    {
        if (usage_address.empty())
            return;
        const std::string file = std::string(std::getenv("XDG_CONFIG_HOME")) + "/vemo/service.json";
        std::string text;
        std::getline(std::ifstream(file), text);
        const std::size_t member = text.find("\"cloud_log\"");
        text.replace(member, text.find('}', member) - member,
                     R"("cloud_log":{"access_key_id":"id","access_key_secret":"secret","address":")" + usage_address +
                         '"');
        std::ofstream(file) << text;
    }

    static void Open()
    {
        std::ofstream(std::string(std::getenv("HOME")) + "/.asoundrc") << "pcm.!default { " << sound_card << " }\n";
        SendUsageEvents();
        ui::UiResources::Startup(utility::fs::FileSystem::GetCurrentProcessDirectory() + L"resources/",
                                 CreateSharedControl, false, L"themes/default", L"lang/en");
        startup::CheckCacheDirs();
        startup::FillEnvironment();
        env::ClientSettings settings = CZQClientEnvManager::GetInstance().GetSettings();
        settings.player.quality = "QUIBO_LD"; // the quickest to make and to show
        CZQClientEnvManager::GetInstance().SaveSettings(settings);
        CPlayerWindow::CreatePlayerWindow();
        desktop::WaitUntil([] { return GetPlayerInterface() != nullptr; });
    }
};
