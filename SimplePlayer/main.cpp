// Plays the client's previews, so that an engine that hangs or crashes over one of them takes no window of the client
// with it. The client starts it and ends it: preview/PreviewProtocol.h.

#include <boost/algorithm/string/join.hpp>
#include <glog/logging.h>
#include <malloc.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <vector>

#include "SimplePlayer/frame/MainHideWnd.h"
#include "platform/nbase/AtExitManager.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/FreeImageLibrary.h"
#include "utility/Client.h"
#include "utility/FileSystem.h"
#include "utility/LogFiles.h"
#include "utility/String.h"
#include "utility/System.h"

using utility::string::ws2s;

namespace {

// Runs the UI loop on main's own thread. Init builds the hidden window, and Cleanup ends the whole
// process.
class MainThread : public nbase::FrameworkThread {
public:
    explicit MainThread(SharedPlayerData& client)
        : FrameworkThread(uthread::GetThreadName(uthread::UI), LoopKind::Ui), client_(client)
    {
    }

protected:
    void Init() override
    {
        // The workers come first: creating the window leads to InitWindow, which posts the
        // engine's setup to uthread::PLAYER, and the FreeImage task below goes to
        // uthread::DEFAULT.
        uthread::StartWorkerThreads();
        ui::UiResources::Startup(utility::fs::FileSystem::GetCurrentProcessDirectory() + L"resources/", {}, false,
                                 L"themes/default", client_.language);
        nbase::PostDelayedTaskToThread(uthread::DEFAULT, ui::StartFreeImage, ui::kFreeImageAfter);
        auto* window = new CMainHideWnd(client_); // deletes itself with its native window
        if (window->Create(nullptr, L"PlayerHideWindow", WS_POPUP, WS_EX_TOOLWINDOW))
            return;
        LOG(ERROR) << "MainThread::Init SimplePlayer Main Hide Window create failed. error code:"
                   << ui::Window::GetLastCreateError();
        // A window that was not created cannot end the loop through OnFinalMessage, so the quit is
        // posted here.
        platform::PostQuitMessage(0);
    }

    // The workers are not waited for: the engine may hang.
    void Cleanup() override
    {
        ui::UiResources::Shutdown();
        ui::ReleaseFreeImage();
        google::FlushLogFiles(google::GLOG_INFO);
        // _exit runs no destructors and no atexit handlers, so the log has to be flushed before
        // it, and main does not get past RunOnCurrentThread.
        _exit(0);
    }

private:
    SharedPlayerData& client_;
};

// Accepts the text only when all of it is one number. In base 10, "12" gives 12, while "12x" stops
// at the x and is refused, as are empty text and a number too large for the type. In base 16 a 0x
// prefix is refused too, since from_chars stops after the 0.
template <class Number>
bool ReadNumber(const std::string& text, Number& number, int base)
{
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
    return error == std::errc() && end == text.data() + text.size();
}

// Reads errno at the moment of the call, so nothing that may change it should come between the
// failure and this.
std::string WithErrorCode(const std::string& failure)
{
    return failure + " error code=" + std::to_string(errno);
}

// What went wrong; empty when nothing did.
std::string MeetClient(int count, const char* const* arguments, SharedPlayerData& client)
{
    auto keys = utility::string::parse_cmdline(count, arguments);
    const auto value = [&keys](const wchar_t* key) { return ws2s(keys[key]); };
    const std::vector<std::string> command(arguments, arguments + count);
    const auto version = utility::client::GetClientVersion();
    // Logged before the checks, so that a command line that is refused can be found in the log
    // too.
    LOG(INFO) << "main  VemoSimplePlayer " << version.major << '.' << version.minor << '.' << version.build << '.'
              << version.revision << " start. CmdLine=\"" << boost::algorithm::join(command, " ")
              << "\" Memory=" << value(L"memory") << " Mutex=" << value(L"mutex") << " Lang=" << value(L"lang")
              << " H_Main=" << value(L"h_main") << " Index=" << value(L"idx");

    std::uintptr_t window = 0;
    client.language = keys[L"lang"];
    // Empty text already fails in ReadNumber, so h_main and idx need no check for it. A signed
    // number may carry a minus, so "-1" is read as a number and only the lower bound turns it
    // away.
    if (value(L"memory").empty() || value(L"mutex").empty() || client.language.empty() ||
        !ReadNumber(value(L"h_main"), window, 16) || !ReadNumber(value(L"idx"), client.index, 10) || client.index < 0 ||
        client.index >= kMostPreviewPrograms)
        return "cmdline error.";

    // The memory has to be mapped before the window is created, because InitWindow reads its
    // settings from there.
    switch (client.memory.Open(value(L"memory"), value(L"mutex"))) {
    case CPreviewMemory::MemoryNotOpened:
        return WithErrorCode("share memory open failed.");
    case CPreviewMemory::MemoryNotMapped:
        return WithErrorCode("share memory ptr get failed.");
    case CPreviewMemory::MutexNotOpened:
        return WithErrorCode("mutex open failed.");
    case CPreviewMemory::None:
        break;
    }
    client.main_window = reinterpret_cast<HWND>(window);
    return platform::IsWindow(client.main_window) ? "" : WithErrorCode("main wnd hWnd invalidate.");
}

} // namespace

int main(int count, char** arguments)
{
    // Comes before any thread is started, as the limit does not take back arenas that exist
    // already.
    mallopt(M_ARENA_MAX, 2); // the engine's threads would keep hundreds of megabytes otherwise
    utility::system::InstallCrashHandler();
    utility::log::StartLogFiles("VemoSimplePlayer");

    // Lives in main's frame, because MainThread and the hidden window keep references to it.
    SharedPlayerData client;
    if (const std::string failure = MeetClient(count, arguments, client); !failure.empty()) {
        LOG(ERROR) << "main SimplePlayer Init Failed: " << failure;
        // A refused start gives the same exit code as a normal end; only the log tells them apart.
        return 0;
    }
    nbase::AtExitManager at_exit;
    MainThread(client).RunOnCurrentThread();
}
