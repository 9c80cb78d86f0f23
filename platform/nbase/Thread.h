#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

// Threads that work off tasks, and posting to them by number.
namespace nbase {

using Task = std::function<void()>;

// Queues the task on the thread that has registered this id. Never runs it inside the call. Tasks of one
// thread run one at a time in the order in which they were posted; without such a thread the task is dropped.
void PostTaskToThread(int id, Task task);

// The same after a delay. Tasks due earlier run first; equal times keep the posting order.
void PostDelayedTaskToThread(int id, Task task, std::chrono::microseconds delay);

// A thread with a task loop. Derive and override Init and Cleanup, which run on the thread itself.
class FrameworkThread {
public:
    enum class LoopKind {
        Default, // tasks only
        Io,      // the same; kept apart because callers say what they post there
        Ui,      // window messages, timers and tasks, over GLib's main loop
    };

    class Loop;

    explicit FrameworkThread(std::string name, LoopKind kind = LoopKind::Default);
    // Stops the thread first. A class that overrides Cleanup or StopSoon calls Stop in its own destructor.
    virtual ~FrameworkThread();
    FrameworkThread(const FrameworkThread&) = delete;
    FrameworkThread& operator=(const FrameworkThread&) = delete;

    // Returns when Init has run on the new thread; false when it runs already or the system gives no thread.
    bool Start();
    // Runs the loop on the calling thread until it is told to quit.
    void RunOnCurrentThread();
    // Asks the loop to end and waits for the thread; on the thread itself it only asks.
    void Stop();

    bool IsRunning() const;
    const std::string& Name() const { return name_; }

protected:
    virtual void Init() {}
    virtual void Cleanup() {}
    // How Stop asks: by a task, so that everything queued before is still done.
    virtual void StopSoon();
    // Ends the loop after the task that runs now; what is queued is dropped.
    void QuitNow();

private:
    void Run(const Task& when_started);

    std::string name_;
    std::shared_ptr<Loop> loop_;
    struct Native;
    std::unique_ptr<Native> native_;
};

// The table of numbered threads.
class ThreadManager {
public:
    // Binds the calling thread, which must run a FrameworkThread's loop; false for a negative id and for one that
    // another thread has.
    static bool RegisterThread(int id);
    static void UnregisterThread();
    // The id of the calling thread, -1 when it has none.
    static int QueryThreadId();
    // True on a worker that was told to quit at once, so that a long task can end early.
    static bool IsQuitting();
};

} // namespace nbase
