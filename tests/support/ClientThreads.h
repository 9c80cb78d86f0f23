#pragma once

#include <future>

#include "platform/nbase/WorkerThreads.h"

// The client's UI thread and its workers. They run until the process has ended.
class ClientThreads {
public:
    static void Start()
    {
        static const bool started = (new MainThread)->Start();
        (void)started;
    }

    // Runs on the UI thread, as a window would, and waits for it.
    template <class Function>
    static void OnUi(Function function)
    {
        On(uthread::UI, function);
    }

    template <class Function>
    static void On(uthread::ThreadId thread, Function function)
    {
        std::promise<void> done;
        nbase::PostTaskToThread(thread, [&] {
            function();
            done.set_value();
        });
        done.get_future().wait();
    }

private:
    class MainThread : public nbase::FrameworkThread {
    public:
        MainThread() : FrameworkThread("ui", LoopKind::Ui) {}

    protected:
        void Init() override { uthread::StartWorkerThreads(); }
    };
};
