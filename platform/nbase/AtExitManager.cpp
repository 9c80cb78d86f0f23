/*
 * Keeps callbacks on one stack for the whole process and calls each after the lock is released, so
 * that registering from inside a callback can't deadlock.
 */
#include "platform/nbase/AtExitManager.h"

#include <mutex>
#include <utility>
#include <vector>

namespace nbase {

namespace {

struct Callbacks {
    std::mutex mutex;
    std::vector<std::function<void()>> waiting;
};

Callbacks& GetCallbacks()
{
    // Never deleted, so registering still works while static objects are being destroyed.
    static Callbacks& callbacks = *new Callbacks;
    return callbacks;
}

std::function<void()> TakeLast()
{
    Callbacks& callbacks = GetCallbacks();
    std::lock_guard lock(callbacks.mutex);
    if (callbacks.waiting.empty())
        return nullptr;
    auto last = std::move(callbacks.waiting.back());
    callbacks.waiting.pop_back();
    return last;
}

} // namespace

AtExitManager::AtExitManager() = default;

AtExitManager::~AtExitManager()
{
    // One at a time: a callback may register another.
    while (auto callback = TakeLast())
        callback();
}

void AtExitManager::RegisterCallback(std::function<void()> callback)
{
    // An empty function is TakeLast's sign for the end, and would stop the destructor with others
    // still waiting.
    if (!callback)
        return;
    Callbacks& callbacks = GetCallbacks();
    std::lock_guard lock(callbacks.mutex);
    callbacks.waiting.push_back(std::move(callback));
}

} // namespace nbase
