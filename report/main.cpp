#include <glog/logging.h>

#include <chrono>
#include <cstdlib>
#include <iostream>
#include <thread>

#include "ZQClient/core/Language.h"
#include "ZQClient/core/NamedLock.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/ipc/IPCMessage.h"
#include "platform/nbase/Thread.h"
#include "platform/window/Window.h"
#include "report/ReportWindow.h"
#include "uikit/core/UiResources.h"
#include "utility/FileSystem.h"
#include "utility/LogFiles.h"
#include "utility/String.h"
#include "utility/System.h"

// Tells the viewer of a crash: started without arguments by the program that crashed, with --mode=FEEDBACK by a viewer
// who wants to report something (--over=client in the main window), and with --mode=SILENCE by a second start that the
// running client does not answer. Without a display it says so to the terminal and the log only; so it does while the
// client runs, which replaces a preview program that has crashed.

using utility::fs::FileSystem;
using utility::string::s2ws;
using utility::string::ws2s;

namespace {

void Tell(const std::string& text)
{
    LOG(INFO) << "Tindrel::main " << text;
    std::cout << text << std::endl;
}

// A client that has crashed keeps its name until the system, too, has written its memory down.
bool DoesClientGoOn()
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (!CNamedLock().Take(kInstanceLock)) {
        if (std::chrono::steady_clock::now() > end)
            return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    return false;
}

// Shows the window until the viewer closes it.
class ReportThread : public nbase::FrameworkThread {
public:
    ReportThread(ReportWindow* window, bool is_over_client)
        : FrameworkThread("report", LoopKind::Ui), window_(window), is_over_client_(is_over_client)
    {
    }

protected:
    void Init() override
    {
        const std::wstring language = s2ws(CZQClientEnvManager::GetInstance().GetLanguageCode());
        lang::PrepareInterface(language);
        ui::UiResources::Startup(FileSystem::GetCurrentProcessDirectory() + L"resources/", {}, false, L"themes/default",
                                 L"lang/" + language);
        ui::UiResources::SetUIAutomationEnabled(true);
        platform::AllowForeignMessages(ReportWindow::kComeForward, ReportWindow::kGiveWay);
        // It lies over the window in which it was asked for.
        const HWND player = platform::FindWindow(ipc::kPlayerWindowClass, {});
        const HWND owner = is_over_client_ || !platform::IsWindowVisible(player)
                               ? platform::FindWindow(ipc::kMainWindowClass, ipc::kMainWindowTitle)
                               : player;
        if (!window_->Create(platform::IsWindowVisible(owner) ? owner : nullptr, L"Vemo", WS_POPUP, 0)) {
            QuitNow();
            return;
        }
        window_->CenterWindow();
        window_->ShowWindow();
    }
    void Cleanup() override { ui::UiResources::Shutdown(); }

private:
    ReportWindow* window_; // deletes itself
    bool is_over_client_;
};

} // namespace

int main(int count, char** arguments)
{
    utility::log::StartLogFiles("Tindrel");
    auto keys = utility::string::parse_cmdline(count, arguments);
    const std::string logs = ws2s(FileSystem::get_log_dir());
    const std::string mode = ws2s(keys[L"mode"]);
    const ReportWindow::Occasion occasion = mode == "FEEDBACK"  ? ReportWindow::Feedback
                                            : mode == "SILENCE" ? ReportWindow::Silence
                                                                : ReportWindow::Crash;
    const bool crashed = occasion == ReportWindow::Crash;
    const char* dump_left = std::getenv(utility::system::kDumpVariable);
    const std::string dump = crashed && dump_left ? dump_left : "";

    if (crashed)
        Tell(dump.empty() ? "A program of the client has crashed and left no dump."
                          : "A program of the client has crashed. Its dump is " + dump);
    Tell("The logs are in " + logs);
    google::FlushLogFiles(google::GLOG_INFO);

    if (!platform::OpenDisplay() || (crashed && DoesClientGoOn()))
        return 0;
    CNamedLock only_one;
    const HWND other = platform::FindWindow(ReportWindow::kClassName, {});
    if (crashed) {
        platform::PostMessage(other, ReportWindow::kGiveWay, 0, 0);
    } else if (!only_one.Take("Vemo" + mode)) {
        platform::PostMessage(other, ReportWindow::kComeForward, 0, 0);
        return 0;
    }
    CZQClientEnvManager::GetInstance().load_settings();
    CZQClientEnvManager::GetInstance().ChooseLanguage();
    ReportThread(new ReportWindow(occasion, s2ws(dump.empty() ? logs : dump)), keys[L"over"] == L"client")
        .RunOnCurrentThread();
    return 0;
}
