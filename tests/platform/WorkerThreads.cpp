/*
 * Runs a small main thread on the calling thread, which starts the workers and then does one piece
 * of work inside its loop: a task posted to each id must run on the thread of that id. The workers
 * outlive that loop, and the end of the case deletes one of them in the middle of a task.
 */
#include "platform/nbase/WorkerThreads.h"

#include <doctest/doctest.h>

#include <atomic>
#include <future>

using namespace uthread;

namespace {

// What a program's main thread does: starts the workers in its Init.
class TestMainThread : public nbase::FrameworkThread {
public:
    TestMainThread() : FrameworkThread(GetThreadName(UI), LoopKind::Ui) {}
    ~TestMainThread() override { Stop(); }

    std::function<void()> work;

protected:
    void Init() override
    {
        StartWorkerThreads();
        // Posted, not called, so that the work runs once the loop does; Stop then lets
        // RunOnCurrentThread return.
        nbase::PostTaskToThread(UI, [this] {
            work();
            Stop();
        });
    }
};

} // namespace

TEST_CASE("Every id from UI to DEFAULT has a thread once the main thread runs")
{
    TestMainThread main_thread;
    std::atomic<int> reached = 0;
    main_thread.work = [&] {
        CHECK(nbase::ThreadManager::QueryThreadId() == UI);
        for (int id = DB; id <= DEFAULT; ++id) {
            std::promise<int> seen;
            nbase::PostTaskToThread(id, [&] { seen.set_value(nbase::ThreadManager::QueryThreadId()); });
            // get() blocks until the task has run, so an id without a thread hangs here.
            CHECK(seen.get_future().get() == id);
            CHECK(GetWorkerThreadTable()[id - 1]->Name() == GetThreadName(static_cast<ThreadId>(id)));
            ++reached;
        }
    };
    main_thread.RunOnCurrentThread();
    CHECK(reached == 21);

    // A running download sees the request to quit, and what waits behind it is dropped.
    std::promise<void> started;
    std::atomic<bool> saw_it = false, ran_next = false;
    nbase::PostTaskToThread(VIDEO_DOWNLOAD, [&] {
        started.set_value();
        while (!nbase::ThreadManager::IsQuitting())
            ;
        saw_it = true;
    });
    nbase::PostTaskToThread(VIDEO_DOWNLOAD, [&] { ran_next = true; });
    // Without this wait the first task could itself still be queued when the thread is deleted.
    started.get_future().wait();
    CCustomThread*& download = GetWorkerThreadTable()[VIDEO_DOWNLOAD - 1];
    delete download;
    download = nullptr;
    CHECK(saw_it);
    CHECK_FALSE(ran_next);
}
