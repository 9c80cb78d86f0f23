#include "ZQClient/main/MainThread.h"

#include <glib-unix.h>
#include <glog/logging.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <future>

#include "ZQClient/core/AppGlobalState.h"
#include "ZQClient/core/PlayerInterface.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/local/LocalData.h"
#include "ZQClient/frame/shell/MainFrame.h"
#include "ZQClient/main/StartUp.h"
#include "ZQClient/pingback/PostLog.h"
#include "ZQClient/ui/windows/SharedControls.h"
#include "platform/nbase/WorkerThreads.h"
#include "platform/window/Window.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/FreeImageLibrary.h"
#include "utility/FileSystem.h"
#include "utility/FileWriter.h"
#include "utility/LogFiles.h"
#include "utility/String.h"

using namespace std::chrono_literals;
using utility::fs::FileWriter;

namespace {

// The message loop ends by itself after this.
void SaveWhatPlays()
{
    GetAppGlobalState().quitting = true;
    if (CPlayerInterface* player = GetPlayerInterface())
        player->StopAndQuit();
}

// Waits until the thread has done what it was asked to.
void Finish(uthread::ThreadId thread, std::chrono::milliseconds longest)
{
    auto done = std::make_shared<std::promise<void>>();
    const std::future<void> is_done = done->get_future();
    nbase::PostTaskToThread(thread, [done = std::move(done)] { done->set_value(); });
    if (is_done.wait_for(longest) != std::future_status::ready)
        LOG(ERROR) << "MainThread::Cleanup " << uthread::GetThreadName(thread) << " is still busy.";
}

// The last films' progress, and what the disk did not take before.
void WriteWatchHistory()
{
    nbase::PostTaskToThread(uthread::DB, [] { CLocalData::GetInstance().GetWatchHistory().Write(); });
    Finish(uthread::DB, 2s);
    Finish(uthread::NET, 800ms); // the service hears of them, too
}

// When the session ends, or a terminal.
gboolean EndInOrder(gpointer)
{
    SaveWhatPlays();
    platform::PostQuitMessage(0);
    return G_SOURCE_CONTINUE;
}

// Whoever starts the client with a signal ignored, as nohup does, wants it to outlive that.
bool IsIgnored(int signal)
{
    struct sigaction action = {};
    return sigaction(signal, nullptr, &action) == 0 && action.sa_handler == SIG_IGN;
}

} // namespace

MainThread::MainThread() : FrameworkThread(uthread::GetThreadName(uthread::UI), LoopKind::Ui) {}

void MainThread::Init()
{
    platform::SetDisplayLostHandler(SaveWhatPlays);
    for (const int signal : {SIGTERM, SIGHUP, SIGINT}) {
        if (!IsIgnored(signal))
            g_unix_signal_add(signal, EndInOrder, nullptr);
    }
    uthread::StartWorkerThreads();
    startup::ChooseDownloadFolder();
    const std::wstring language = utility::string::s2ws(CZQClientEnvManager::GetInstance().GetLanguageCode());
    ui::UiResources::Startup(utility::fs::FileSystem::GetCurrentProcessDirectory() + L"resources/", CreateSharedControl,
                             false, L"themes/default", L"lang/" + language);
    ui::UiResources::SetUIAutomationEnabled(true);
    (new CMainFrame)->Start(); // deletes itself with its native window
}

void MainThread::Cleanup()
{
    LOG(INFO) << "MainThread::Cleanup clean start.";
    WriteWatchHistory();
    if (!FileWriter::GetInstance().Finish())
        LOG(ERROR) << "MainThread::Cleanup the last settings are not on the disk.";
    utility::log::LeaveLogFiles();
    CZQClientEnvManager::GetInstance().instance_mutex.Release();
    ui::UiResources::Shutdown();
    ui::ReleaseFreeImage();
    pingback::shutdown_log_post();
    _exit(0);
}
