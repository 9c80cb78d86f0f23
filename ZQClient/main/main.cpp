/*
 * Runs the steps of the start in order and then turns the process's first thread into the UI
 * thread.
 */
#include <malloc.h>

#include "ZQClient/core/Language.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/http/DataCenter.h"
#include "ZQClient/main/MainThread.h"
#include "ZQClient/main/StartUp.h"
#include "platform/nbase/AtExitManager.h"
#include "platform/window/Window.h"
#include "utility/HttpClient.h"
#include "utility/LogFiles.h"
#include "utility/String.h"
#include "utility/System.h"

int main(int count, char** arguments)
{
    mallopt(M_ARENA_MAX, 2); // the engine's threads would keep hundreds of megabytes otherwise
    utility::system::InstallCrashHandler();
    // Before everything that touches folders or logs, so that a second start leaves nothing behind
    // but its request.
    if (!startup::BecomeTheClient(count, arguments))
        return 0;

    startup::CheckCacheDirs();
    utility::log::StartLogFiles("VemoClient");
    platform::RequireDisplay();
    utility::net::PrepareTls();
    startup::FillEnvironment();
    lang::PrepareInterface(utility::string::s2ws(CZQClientEnvManager::GetInstance().GetLanguageCode()));
    startup::CheckClientID();
    const startup::SystemInfo system = startup::GetSystemInfo();
    CDataCenter::GetInstance().SetSystemInfo(system.processor, system.version);

    // MainThread::Cleanup ends the process with _exit, so after it neither this object's
    // destructor nor anything below runs.
    nbase::AtExitManager at_exit;
    MainThread().RunOnCurrentThread();
}
