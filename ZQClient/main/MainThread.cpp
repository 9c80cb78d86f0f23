#include "ZQClient/main/MainThread.h"

#include <glog/logging.h>
#include <unistd.h>

#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/frame/shell/MainFrame.h"
#include "ZQClient/pingback/PostLog.h"
#include "ZQClient/ui/shell/SharedControls.h"
#include "platform/nbase/WorkerThreads.h"
#include "uikit/core/UiResources.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

MainThread::MainThread() : FrameworkThread(uthread::GetThreadName(uthread::UI), LoopKind::Ui) {}

void MainThread::Init()
{
    uthread::StartWorkerThreads();
    const std::wstring language = utility::string::s2ws(CZQClientEnvManager::GetInstance().GetLanguageCode());
    ui::UiResources::Startup(utility::fs::FileSystem::GetCurrentProcessDirectory() + L"resources/", CreateSharedControl,
                             false, L"themes/default", L"lang/" + language);
    ui::UiResources::SetUIAutomationEnabled(true);
    (new CMainFrame)->Start(); // deletes itself with its native window
}

void MainThread::Cleanup()
{
    LOG(INFO) << "MainThread::Cleanup clean start.";
    CZQClientEnvManager::GetInstance().instance_mutex.Release();
    ui::UiResources::Shutdown();
    pingback::shutdown_log_post();
    google::FlushLogFiles(google::GLOG_INFO);
    _exit(0);
}
