#pragma once

#include <array>
#include <functional>
#include <type_traits>
#include <utility>

#include "platform/nbase/Thread.h"

// The named threads that the client and the preview program run, each for one kind of work.
namespace uthread {

enum ThreadId : int {
    UI = 0,
    DB = 1,
    FILE = 2,
    PLAYER = 3,
    PLAYER_BACK = 4,
    PLAYER_PREVIEW = 5,
    PIPE_SERVER = 6,
    LARGE_FILE = 7,
    VIDEO_DOWNLOAD = 8,
    BANNER_IMAGE = 9,
    POSTER_IMAGE_1 = 10,
    POSTER_IMAGE_2 = 11,
    POSTER_IMAGE_3 = 12,
    NET = 13,
    NET_CHANNEL = 14,
    NET_PLAYER = 15,
    SUBTITLE_1 = 16,
    SUBTITLE_2 = 17,
    SUBTITLE_END = 18,
    LOG = 19,
    PINGBACK = 20,
    DEFAULT = 21,
    DOWNLOAD_DISK = 22,      // the folder of the downloads may sleep for long: nothing else waits behind it
    NET_ORDERS = 23,         // whoever has paid waits behind nothing else, and no page behind them
    POSTER_IMAGE_ASIDE = 24, // for pictures that may keep it in vain
};
inline constexpr int kThreadCount = 25;

// "ZQClient_" and the name of the id.
const char* GetThreadName(ThreadId id);

class CCustomThread : public nbase::FrameworkThread {
public:
    explicit CCustomThread(ThreadId id);
    ~CCustomThread() override;

    // The task that runs now can see it (nbase::ThreadManager::IsQuitting) and end early; queued tasks are dropped.
    void RequestQuit() { QuitNow(); }

protected:
    void Init() override;
    void Cleanup() override;
    void StopSoon() override;

private:
    ThreadId id_;
};

// The workers, id 1 first. They live until the process ends, so nothing ever deletes them.
using WorkerThreadTable = std::array<CCustomThread*, kThreadCount - 1>;
WorkerThreadTable& GetWorkerThreadTable();

// Registers the calling thread as UI, then starts the workers one after another. Throws a standard exception when one
// can't be started.
void StartWorkerThreads();

// What may take a while is done on another thread, and the UI thread goes on with what came of it. What one thread is
// asked is done in the order in which it was asked.
//
//     AskThread(FILE, [path] { return Read(path); }, ToWeakCallback([this](const Text& text) { Show(text); }));
template <typename Work>
void AskThread(ThreadId thread, Work work, std::function<void(std::invoke_result_t<Work>)> go_on)
{
    nbase::PostTaskToThread(thread, [work = std::move(work), go_on = std::move(go_on)] {
        nbase::PostTaskToThread(UI, [go_on, result = work()]() mutable { go_on(std::move(result)); });
    });
}
inline void AskThread(ThreadId thread, nbase::Task work, nbase::Task go_on) // without a result
{
    nbase::PostTaskToThread(thread, [work = std::move(work), go_on = std::move(go_on)] {
        work();
        nbase::PostTaskToThread(UI, go_on);
    });
}

} // namespace uthread
