/*
 * Gives a thread a task loop and lets other threads post to it by number. Run makes the loop
 * current, calls Init, works off tasks and calls Cleanup; RegisterThread, called on that thread,
 * enters the loop in a shared registry, where posting finds it. Whoever posts shares ownership of
 * the loop, so it can't vanish during the call, and a closed loop drops the task. Stop asks for
 * the end, waits until the loop is closed and joins the thread.
 */
#include "platform/nbase/Thread.h"

#include <pthread.h>

#include <future>
#include <map>
#include <mutex>
#include <shared_mutex>
#include <system_error>
#include <thread>
#include <utility>

#include "platform/nbase/Loop.h"
#include "platform/nbase/SignalStack.h"

namespace nbase {

namespace {

using LoopPointer = std::shared_ptr<FrameworkThread::Loop>;

// What the calling thread runs, and the id that it has registered.
thread_local LoopPointer current_loop;
thread_local int current_id = -1;

struct Registry {
    std::shared_mutex mutex;
    std::map<int, LoopPointer> loops;
};

// Never destroyed: threads post until the process is gone.
Registry& GetRegistry()
{
    static Registry& registry = *new Registry;
    return registry;
}

LoopPointer FindLoop(int id)
{
    Registry& registry = GetRegistry();
    std::shared_lock lock(registry.mutex);
    const auto found = registry.loops.find(id);
    return found == registry.loops.end() ? nullptr : found->second;
}

// The system keeps 15 characters; the end of a name tells threads apart, not its beginning.
void NameCurrentThread(const std::string& name)
{
    constexpr std::size_t kept = 15;
    // ZQClient_POSTER_IMAGE_1 has 23 characters, loses the first 8 and becomes _POSTER_IMAGE_1.
    // The system refuses a name that is too long instead of cutting it.
    pthread_setname_np(pthread_self(), name.substr(name.size() - std::min(name.size(), kept)).c_str());
}

} // namespace

void PostTaskToThread(int id, Task task)
{
    PostDelayedTaskToThread(id, std::move(task), {});
}

void PostDelayedTaskToThread(int id, Task task, std::chrono::microseconds delay)
{
    if (const LoopPointer loop = FindLoop(id))
        loop->Post(std::move(task), delay.count());
}

struct FrameworkThread::Native {
    std::thread thread;
};

FrameworkThread::FrameworkThread(std::string name, LoopKind kind)
    : name_(std::move(name)), loop_(std::make_shared<Loop>(kind)), native_(std::make_unique<Native>())
{
}

FrameworkThread::~FrameworkThread()
{
    Stop();
}

bool FrameworkThread::Start()
{
    if (!loop_->Open())
        return false;
    // A thread whose loop has ended is still joinable, and assigning a new one over it would end
    // the program.
    if (native_->thread.joinable())
        native_->thread.join();

    std::promise<void> started;
    try {
        native_->thread = std::thread([this, &started] {
            NameCurrentThread(name_);
            const SignalStack signal_stack;
            Run([&started] { started.set_value(); });
        });
    } catch (const std::system_error&) {
        // Otherwise the loop would count as running: another Start would fail and Stop would wait
        // for ever.
        loop_->Close();
        return false;
    }
    started.get_future().wait();
    return true;
}

void FrameworkThread::RunOnCurrentThread()
{
    if (loop_->Open())
        Run(nullptr);
}

void FrameworkThread::Run(const Task& when_started)
{
    // Also when Init throws: nobody may post to a loop that never runs.
    struct Closer {
        LoopPointer loop;
        ~Closer()
        {
            // Unregistering first keeps new posts from finding the loop. Close comes last because
            // it releases a waiting Stop, after which the FrameworkThread may be gone; the pointer
            // held here keeps the loop itself alive.
            ThreadManager::UnregisterThread();
            current_loop.reset();
            loop->Close();
        }
    } closer{loop_};

    // Set before Init, where a thread may register: RegisterThread refuses one without a current
    // loop.
    current_loop = loop_;
    Init();
    if (when_started)
        when_started();
    loop_->Run();
    Cleanup();
}

void FrameworkThread::Stop()
{
    if (loop_->IsOpen())
        StopSoon();
    // The loop's own thread would wait for itself for ever.
    if (current_loop == loop_)
        return;
    loop_->WaitUntilClosed();
    if (native_->thread.joinable())
        native_->thread.join();
}

void FrameworkThread::StopSoon()
{
    loop_->Post([this] { QuitNow(); }, 0);
}

void FrameworkThread::QuitNow()
{
    loop_->Quit();
}

bool FrameworkThread::IsRunning() const
{
    return loop_->IsOpen();
}

bool ThreadManager::RegisterThread(int id)
{
    if (id < 0 || !current_loop)
        return false;
    if (id == current_id)
        return true;
    {
        Registry& registry = GetRegistry();
        std::unique_lock lock(registry.mutex);
        // Entered before the old id goes: a thread that moves from 5 to 7 keeps 5 when 7 is taken.
        // Without an old id the erase looks for -1, which is never registered.
        if (!registry.loops.emplace(id, current_loop).second)
            return false;
        registry.loops.erase(current_id);
    }
    current_id = id;
    return true;
}

void ThreadManager::UnregisterThread()
{
    if (current_id < 0)
        return;
    Registry& registry = GetRegistry();
    std::unique_lock lock(registry.mutex);
    registry.loops.erase(current_id);
    current_id = -1;
}

int ThreadManager::QueryThreadId()
{
    return current_id;
}

bool ThreadManager::IsQuitting()
{
    return current_loop && current_loop->IsQuitting();
}

} // namespace nbase
