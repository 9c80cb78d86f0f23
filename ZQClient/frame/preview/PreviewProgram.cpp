/*
 * Runs the preview program as a child process and talks to it through window messages and a shared
 * memory block with a mutex. Start writes the settings and launches it; the child then reports its
 * hidden window and after that its readiness to the main window. From then on StartPreview writes
 * a block and posts a message. Two timers on the main window watch the start of the process and
 * the start of a preview. Failures after the launch go to Lose, whose listener may destroy this
 * object, so nothing may use a member after it.
 */
#include "ZQClient/frame/preview/PreviewProgram.h"

#include <glog/logging.h>
#include <unistd.h>

#include <csignal>
#include <sstream>

#include "ZQClient/core/AppGlobalState.h"
#include "ZQClient/core/ChildProcess.h"
#include "ZQClient/data/env/EnvManager.h"
#include "ZQClient/data/ipc/RuntimeFolder.h"
#include "platform/nbase/WorkerThreads.h"
#include "platform/window/Window.h"
#include "utility/FileSystem.h"
#include "utility/String.h"

namespace {

constexpr std::uintptr_t TIMER_ID_PREVIEW_ALIVE_CHECK = 2048;
constexpr int kAlivePeriod = 5000;
constexpr int kMostAliveChecks = 12;

// Counted in ticks, so that a pause of our own is not held against the program.
constexpr std::uintptr_t TIMER_ID_PREVIEW_START_GUARD = 2049;
constexpr int kGuardTick = 100;
// Counted from zero, the 31st tick is the first above 30, which is about 3.1 seconds.
constexpr int kMostSilentTicks = 30;

// Milliseconds for which the calling thread waits at most for the program's answer.
constexpr int kAnswerTime = 100;

} // namespace

CPreviewProgram::CPreviewProgram(HWND main_window, Listener listener)
    : main_window_(main_window), listener_(std::move(listener))
{
}

CPreviewProgram::~CPreviewProgram()
{
    platform::KillTimer(main_window_, TIMER_ID_PREVIEW_ALIVE_CHECK);
    platform::KillTimer(main_window_, TIMER_ID_PREVIEW_START_GUARD);
    RemoveFiles();
    // kill with process 0 would signal our own process group, so a process that has ended or quit
    // must be 0 here and be skipped.
    if (process_)
        kill(process_, SIGKILL);
}

// ---- Its start

bool CPreviewProgram::Start(const PreviewPlayerInitBlock& settings)
{
    if (!InitPreviewShareMemoryAndMutex(settings)) {
        PLOG(ERROR) << "Multithread Preview Player Init Failed: no shared memory at " << memory_file_;
        return false;
    }
    // Done before the process starts, so that its first message can already come through.
    platform::AllowForeignMessages(UWM_PREVIEW_CHILD, UWM_PREVIEW_MUTE_CHANGED);
    StartPreviewPlayerProcess();
    return true;
}

bool CPreviewProgram::InitPreviewShareMemoryAndMutex(const PreviewPlayerInitBlock& settings)
{
    index_ = GetAppGlobalState().preview_counter++;
    const std::string folder = ipc::GetRuntimeFolder();
    if (folder.empty() || index_ >= kMostPreviewPrograms)
        return false;
    memory_file_ = folder + "VemoSmpPlayerShareMem" + std::to_string(index_);
    mutex_file_ = folder + "VemoSmpPlayerMutex" + std::to_string(index_);
    // The settings are in the memory before the launch, so the child finds them there at once.
    return memory_.Create(memory_file_, mutex_file_) == CPreviewMemory::None && memory_.Write(settings);
}

void CPreviewProgram::StartPreviewPlayerProcess()
{
    std::ostringstream window;
    // Written as hexadecimal digits without a prefix: 0x1A2B becomes 1A2B.
    window << std::uppercase << std::hex << reinterpret_cast<std::uintptr_t>(main_window_);
    const std::vector<std::string> command{
        utility::string::ws2s(utility::fs::FileSystem::GetCurrentProcessDirectory()) + "VemoSimplePlayer",
        "--memory=" + memory_file_,
        "--mutex=" + mutex_file_,
        "--lang=" + CZQClientEnvManager::GetInstance().GetLanguageCode(),
        "--h_main=" + window.str(),
        "--idx=" + std::to_string(index_)};
    const std::function<void()> on_end = ToWeakCallback([this] {
        // Forgotten first, so that the destructor does not signal a number the system may have
        // given to another process.
        process_ = 0;
        Lose("has ended");
    });
    // Runs on another thread, so it takes copies and does not capture this object.
    const auto start = [command, on_end] {
        EndOrphans(command.front());
        return StartChildProcess(command, on_end);
    };
    uthread::AskThread(uthread::PLAYER_PREVIEW, start,
                       ToWeakCallback([this](int process) { OnProcessStarted(process); }));
}

void CPreviewProgram::OnProcessStarted(int process)
{
    process_ = process;
    if (!process)
        Lose("cannot be started");
    else if (!is_ready_)
        platform::SetTimer(main_window_, TIMER_ID_PREVIEW_ALIVE_CHECK, kAlivePeriod);
}

void CPreviewProgram::MainWndHandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == ChildMessage())
        OnChildMessage(wParam, reinterpret_cast<HWND>(lParam));
    else if (message == WM_TIMER && wParam == TIMER_ID_PREVIEW_ALIVE_CHECK)
        OnAliveTimer();
    else if (message == WM_TIMER && wParam == TIMER_ID_PREVIEW_START_GUARD && ++silent_ticks_ > kMostSilentTicks)
        Lose("does not answer");
}

void CPreviewProgram::OnChildMessage(WPARAM word, HWND window)
{
    if (word == PREVIEW_CHILD_WINDOW) {
        // Unlinked files stay usable for those who have them mapped, so StartPreview can still
        // write to the memory.
        RemoveFiles();
        hidden_window_ = window;
        if (!platform::IsWindow(window))
            Lose("has no window");
    } else if (word == PREVIEW_CHILD_READY && hidden_window_ && !std::exchange(is_ready_, true)) {
        LOG(INFO) << "CPreviewProgram::OnChildMessage the preview program is ready.";
        platform::KillTimer(main_window_, TIMER_ID_PREVIEW_ALIVE_CHECK);
        // Reached once, and only after the window was reported. It starts a preview that was asked
        // for in the meantime.
        listener_.on_ready();
    }
}

void CPreviewProgram::OnAliveTimer()
{
    LRESULT answer = 0;
    // Without a hidden window at the first tick, after 5 seconds, the program is given up. With
    // one it has 12 checks, and the 13th tick, after about 65 seconds, ends the wait. A check that
    // times out leaves the answer at 0 and ends it too.
    if (hidden_window_ && ++alive_checks_ <= kMostAliveChecks)
        platform::SendMessageTimeout(hidden_window_, ChildMessage(), PREVIEW_CHILD_ALIVE, 0, kAnswerTime, &answer);
    if (answer != 1)
        Lose("does not get ready");
}

void CPreviewProgram::RemoveFiles()
{
    // Each name is emptied as its file goes, so the destructor's later call cannot remove a newer
    // file of that name.
    for (std::string* file : {&memory_file_, &mutex_file_})
        unlink(std::exchange(*file, {}).c_str());
}

void CPreviewProgram::Lose(const char* reason)
{
    // Copied, because the call may destroy this object together with listener_ while the function
    // is still running.
    const auto on_lost = listener_.on_lost;
    on_lost(reason);
}

// ---- Its work

void CPreviewProgram::StartPreview(const PreviewStartBlock& preview)
{
    if (!memory_.Write(preview))
        return Lose("holds the mutex");
    // Runs until the anchor is reported or the preview is stopped.
    platform::SetTimer(main_window_, TIMER_ID_PREVIEW_START_GUARD, kGuardTick);
    Tell(UWM_PREVIEW_START, 0);
}

void CPreviewProgram::OnAnchorCreated()
{
    silent_ticks_ = 0;
    platform::KillTimer(main_window_, TIMER_ID_PREVIEW_START_GUARD);
}

void CPreviewProgram::Tell(UINT message, WPARAM wParam)
{
    if (message == UWM_PREVIEW_STOP) // nobody listens for the answer any more
        platform::KillTimer(main_window_, TIMER_ID_PREVIEW_START_GUARD);
    // Before the program is ready messages are dropped without an error. Posting does not wait for
    // the other process.
    if (is_ready_ && !platform::PostMessage(hidden_window_, message, wParam, 0))
        Lose("takes no messages");
}

void CPreviewProgram::Quit()
{
    LRESULT answer = 0;
    // Without an answer in time process_ stays set, and the destructor kills the process.
    if (is_ready_ &&
        platform::SendMessageTimeout(hidden_window_, ChildMessage(), PREVIEW_CHILD_QUIT, 0, kAnswerTime, &answer))
        process_ = 0; // it ends by itself
}
