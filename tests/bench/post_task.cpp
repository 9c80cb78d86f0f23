/*
 * Measures how long a task takes from being posted until it runs on another thread. A worker
 * registers itself under the number 1, the main thread posts 5000 tasks to that number one by one,
 * and each brings back the moment when it ran.
 */
#include "platform/nbase/Thread.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <future>
#include <thread>
#include <vector>

// A task's way to a thread that sleeps, as an answer of the service finds it.
class Worker : public nbase::FrameworkThread {
public:
    Worker() : FrameworkThread("worker") {}
    // Stops the thread while the object is still whole.
    ~Worker() override { Stop(); }

protected:
    void Init() override { nbase::ThreadManager::RegisterThread(1); }
};

int main()
{
    using Clock = std::chrono::steady_clock;
    Worker worker;
    if (!worker.Start())
        return 1;
    std::vector<double> times;
    for (int i = 0; i < 5000; ++i) {
        std::promise<Clock::time_point> ran;
        // Gives the worker time to fall asleep again, so that each post has to wake it.
        std::this_thread::sleep_for(std::chrono::microseconds(100));
        const auto posted = Clock::now();
        nbase::PostTaskToThread(1, [&] { ran.set_value(Clock::now()); });
        // Waiting here also keeps the promise alive until the task has used it.
        times.push_back(std::chrono::duration<double, std::micro>(ran.get_future().get() - posted).count());
    }
    std::ranges::nth_element(times, times.begin() + times.size() / 2);
    std::printf("post_task_us %.1f us\n", times[times.size() / 2]);
}
