/*
 * Tests threads that run posted tasks, along with weak callbacks and the list of work done at
 * exit. A test thread registers a number in Init, and tasks are posted to that number, not to the
 * object. Promises hold the threads at chosen points, and WaitFor blocks until a task posted
 * behind the others has run, after which their results can be read. The numbers are shared by the
 * whole process, so a thread has to end before another can take its number.
 */
#include "platform/nbase/Thread.h"

#include <doctest/doctest.h>

#include <atomic>
#include <chrono>
#include <future>
#include <thread>
#include <vector>

#include "platform/nbase/AtExitManager.h"
#include "platform/nbase/WeakCallback.h"
#include "platform/window/Window.h"

using namespace nbase;
using namespace std::chrono_literals;

namespace {

class NumberedThread : public FrameworkThread {
public:
    NumberedThread(int id, LoopKind kind = LoopKind::Default) : FrameworkThread("test_thread", kind), id_(id) {}
    // Stops while this object is still whole: the running thread uses registered and id_, which
    // are gone by the time the base destructor runs.
    ~NumberedThread() override { Stop(); }

    // Written by the thread in Init and read by the test, hence atomic.
    std::atomic<bool> registered = false;

protected:
    void Init() override { registered = ThreadManager::RegisterThread(id_); }

private:
    int id_;
};

// Ends without doing what is still queued.
class ImpatientThread : public NumberedThread {
public:
    using NumberedThread::NumberedThread;
    // The stop has to happen here. Once this destructor is done, a virtual call reaches the base's
    // StopSoon and no longer the override below.
    ~ImpatientThread() override { Stop(); }

protected:
    void StopSoon() override { QuitNow(); }
};

void WaitFor(int id)
{
    std::promise<void> reached;
    PostTaskToThread(id, [&] { reached.set_value(); });
    // The limit turns a task that is not run into a failed test instead of a hang.
    REQUIRE(reached.get_future().wait_for(10s) == std::future_status::ready);
}

} // namespace

TEST_CASE("Tasks run one by one in the order of posting, never inside the call")
{
    NumberedThread thread(5);
    REQUIRE(thread.Start());
    CHECK(thread.registered);
    CHECK_FALSE(thread.Start());

    std::vector<int> order;
    std::promise<void> second_posted;
    // This task holds the thread until 2 is queued, then posts 3 and only afterwards notes 1. If
    // posting ran the task inside the call, 3 would come before 1.
    PostTaskToThread(5, [&] {
        CHECK(ThreadManager::QueryThreadId() == 5);
        second_posted.get_future().wait();
        PostTaskToThread(5, [&] { order.push_back(3); });
        order.push_back(1);
    });
    PostTaskToThread(5, [&] { order.push_back(2); });
    second_posted.set_value();
    // One wait is not enough: its marker may be queued before the first task has posted 3. When
    // the first wait returns, 3 is surely queued, so the second marker stands behind it.
    WaitFor(5);
    WaitFor(5);
    CHECK(order == std::vector{1, 2, 3});
    CHECK(ThreadManager::QueryThreadId() == -1);
}

TEST_CASE("Delayed tasks run when they are due; equal times keep the posting order")
{
    NumberedThread thread(5);
    REQUIRE(thread.Start());
    std::vector<int> order;
    std::promise<void> done;
    const auto start = std::chrono::steady_clock::now();
    // Posting from one task keeps the thread busy until the four are queued, so the due time
    // decides the order and not the speed of posting.
    PostTaskToThread(5, [&] {
        PostDelayedTaskToThread(
            5, [&] { order.push_back(3), done.set_value(); }, 60ms);
        PostDelayedTaskToThread(
            5, [&] { order.push_back(2); }, 30ms);
        // A negative delay counts as due at once.
        PostDelayedTaskToThread(
            5, [&] { order.push_back(1); }, -7us);
        // Added to the present time, this delay would overflow. If it wrapped into the past, 9
        // would run early and spoil the order.
        PostDelayedTaskToThread(
            5, [&] { order.push_back(9); }, std::chrono::microseconds::max());
    });
    done.get_future().wait();
    CHECK(std::chrono::steady_clock::now() - start >= 60ms);
    WaitFor(5);
    CHECK(order == std::vector{1, 2, 3});
}

TEST_CASE("A task without a thread is destroyed where it is posted")
{
    for (int id : {-1, 22}) {
        auto captured = std::make_shared<int>();
        PostTaskToThread(id, [captured] { FAIL("ran"); });
        // The lambda's copy must be gone when the post returns, which leaves the one reference
        // held here.
        CHECK(captured.use_count() == 1);
    }
}

TEST_CASE("An id belongs to one thread until that ends")
{
    CHECK_FALSE(ThreadManager::RegisterThread(7)); // not one of the kit's threads
    NumberedThread first(7), second(7), negative(-1);
    REQUIRE(first.Start());
    REQUIRE(second.Start());
    REQUIRE(negative.Start());
    // Read without waiting, so the test relies on Init having run by the time Start returns.
    CHECK(first.registered);
    CHECK_FALSE(second.registered);
    CHECK_FALSE(negative.registered);
    first.Stop();
    second.Stop();
    // A refused registration leaves the thread running without a number. Init tries again only at
    // a new start, and by now the first thread has given up 7.
    REQUIRE(second.Start());
    CHECK(second.registered);
}

TEST_CASE("Stop does what is queued, unless the thread quits at once")
{
    std::atomic<int> done = 0;
    const auto fill = [&](NumberedThread& thread) {
        REQUIRE(thread.Start());
        done = 0;
        std::promise<void> started;
        // Keeps the thread busy so that Stop comes while three tasks are queued behind this one.
        // It ends as soon as the thread is quitting, or after 100 sleeps of 1 ms.
        PostTaskToThread(8, [&] {
            started.set_value();
            for (int i = 0; i < 100 && !ThreadManager::IsQuitting(); ++i)
                std::this_thread::sleep_for(1ms);
        });
        for (int i = 0; i < 3; ++i)
            PostTaskToThread(8, [&] { ++done; });
        // Without this wait an impatient thread could quit before the first task had begun.
        started.get_future().wait();
        thread.Stop();
        CHECK_FALSE(thread.IsRunning());
    };
    NumberedThread patient(8);
    fill(patient);
    CHECK(done == 3);
    ImpatientThread impatient(8);
    fill(impatient);
    CHECK(done == 0);
}

TEST_CASE("The UI loop runs on the calling thread and serves tasks inside a nested loop too")
{
    // Not started like the others: RunOnCurrentThread lends it the thread of the test.
    NumberedThread ui(0, FrameworkThread::LoopKind::Ui);
    NumberedThread worker(1);
    REQUIRE(worker.Start());
    std::vector<int> order;
    // Registered in Init only, so the first task comes from another thread once the loop runs.
    PostTaskToThread(1, [&] {
        while (!ui.IsRunning() || !ui.registered)
            std::this_thread::sleep_for(1ms);
        PostTaskToThread(0, [&] {
            order.push_back(1);
            PostTaskToThread(0, [&] { order.push_back(2); });
            PostDelayedTaskToThread(
                0, [] { platform::PostQuitMessage(0); }, 20ms);
            // The outer loop is stuck in this task, so 2 and the delayed quit can be served only
            // by this nested loop. The quit ends the inner loop after 20 ms, then 3 is noted and
            // Stop ends the outer one.
            platform::RunMessageLoop(); // a modal window
            order.push_back(3);
            ui.Stop();
        });
    });
    ui.RunOnCurrentThread();
    CHECK(order == std::vector{1, 2, 3});
    CHECK(ThreadManager::QueryThreadId() == -1);
}

TEST_CASE("Weak callbacks do nothing once their owner is gone")
{
    struct Owner : virtual SupportWeakCallback {
        int calls = 0;
    };
    auto owner = std::make_unique<Owner>();
    auto* raw = owner.get();
    std::function<bool(int)> callback = owner->ToWeakCallback([raw](int by) { return (raw->calls += by) > 0; });
    CHECK(callback(2));
    CHECK(owner->calls == 2);
    CHECK_FALSE(IsExpired(callback));

    // The callback belongs to the original, so it expires with that one even though the copy lives
    // on.
    Owner copy = *owner; // an owner of its own
    owner.reset();
    CHECK(IsExpired(callback));
    // An expired callback returns a default value. Had it run, the sum would be 2 + 2 = 4 and the
    // answer true.
    CHECK_FALSE(callback(2));

    // The test is made when the task runs, not when it is posted.
    NumberedThread thread(5);
    REQUIRE(thread.Start());
    auto late = std::make_unique<Owner>();
    PostDelayedTaskToThread(5, late->ToWeakCallback([] { FAIL("ran without its owner"); }), 10ms);
    late.reset();
    std::promise<void> after;
    // Due 10 ms after the weak task, so when this one runs the other has had its turn.
    PostDelayedTaskToThread(
        5, [&] { after.set_value(); }, 20ms);
    after.get_future().wait();
}

TEST_CASE("A cancelled flag silences its callbacks and can be used again")
{
    WeakCallbackFlag flag;
    CHECK_FALSE(flag.HasUsed());
    int calls = 0;
    std::function<void()> first = flag.ToWeakCallback([&] { ++calls; });
    flag.Cancel();
    // Cancelling also puts the flag back to unused, and the next callback gets a fresh tie that
    // the earlier Cancel does not touch.
    CHECK_FALSE(flag.HasUsed());
    std::function<void()> second = flag.ToWeakCallback([&] { ++calls; });
    first();
    CHECK(calls == 0);
    second();
    CHECK(calls == 1);
}

TEST_CASE("What was registered last runs first at the end")
{
    std::vector<int> order;
    {
        // Its destructor runs the callbacks at the end of this block, so order is declared outside
        // to outlive it.
        AtExitManager at_exit;
        AtExitManager::RegisterCallback([&] { order.push_back(3); });
        AtExitManager::RegisterCallback([&] {
            order.push_back(1);
            // Registered while the callbacks are running, this one is now the latest and goes
            // ahead of the waiting 3.
            AtExitManager::RegisterCallback([&] { order.push_back(2); });
        });
        CHECK(order.empty());
    }
    CHECK(order == std::vector{1, 2, 3});
}
