/*
 * Exercises the listeners of CEventBus on one channel: the order of calls, a refusal that ends the
 * round, an owner that has died, changes made from inside a call, and removal while another thread
 * notifies. Listeners append letters to a string or raise a counter, so the expected value shows
 * which of them ran and in what order.
 */
#include "ZQClient/core/EventBus.h"

#include <doctest/doctest.h>

#include <atomic>
#include <memory>
#include <thread>

#include "platform/nbase/WeakCallback.h"

namespace {

constexpr int kChannel = EVENT_ID_LOGIN_SUCCEEDED;

struct Listener : nbase::SupportWeakCallback {
    std::string heard;
};

} // namespace

TEST_CASE("Listeners hear in the order of their coming, up to the first that refuses")
{
    CEventBus bus;
    CHECK(bus.Notify(kChannel));
    std::string heard;
    const auto first = bus.AddListener(kChannel, [&](void* value) {
        CHECK(CEventBus::Number(value) == 7);
        heard += 'a';
        return true;
    });
    const auto second = bus.AddListener(kChannel, [&](void*) { return heard += 'b', false; });
    bus.AddListener(kChannel, [&](void*) { return heard += 'c', true; });
    CHECK_FALSE(bus.NotifyNumber(kChannel, 7));
    CHECK(heard == "ab");

    bus.RemoveListener(EVENT_ID_LOGOUT, second); // another channel's
    bus.RemoveListener(kChannel, second);
    CHECK(bus.NotifyNumber(kChannel, 7));
    // The second round adds "ac" to the "ab" of the first: with the refusing listener removed, the
    // third one is reached.
    CHECK(heard == "abac");
}

TEST_CASE("A listener whose owner is gone does not silence the others")
{
    CEventBus bus;
    auto owner = std::make_unique<Listener>();
    bus.AddListener(kChannel, owner->ToWeakCallback([](void*) { return true; }));
    int heard = 0;
    bus.AddListener(kChannel, [&](void*) { return ++heard, true; });
    owner.reset();
    CHECK(bus.Notify(kChannel));
    CHECK(heard == 1);
}

TEST_CASE("A listener may change its own channel while it is told")
{
    CEventBus bus;
    std::string heard, third;
    const auto first = bus.AddListener(kChannel, [&](void* value) {
        heard += 'a';
        // The id is captured by reference, because third is filled only after this listener has
        // been added.
        bus.RemoveListener(kChannel, third);
        bus.AddListener(kChannel, [&](void*) { return heard += 'd', true; });
        if (!value)
            bus.NotifyNumber(kChannel, 1);
        return true;
    });
    bus.AddListener(kChannel, [&](void*) { return heard += 'b', true; });
    third = bus.AddListener(kChannel, [&](void*) { return heard += 'c', true; });
    CHECK(bus.Notify(kChannel));
    // The outer round writes a and starts the inner one, which writes abd. Back outside only b
    // follows: c is removed, and a d is not told in the round that added it.
    CHECK(heard == "aabdb");
}

TEST_CASE("Once a listener is removed, no thread still runs it")
{
    CEventBus bus;
    std::atomic<bool> stop = false;
    std::thread notifier([&] {
        while (!stop)
            bus.Notify(kChannel);
    });
    for (int i = 0; i < 200; ++i) {
        auto alive = std::make_unique<std::atomic<int>>(0);
        const auto id = bus.AddListener(kChannel, [target = alive.get()](void*) { return ++*target, true; });
        std::this_thread::yield();
        // This must wait for a call in progress, or the counter would be freed while the notifier
        // still raises it.
        bus.RemoveListener(kChannel, id);
        alive.reset(); // the address sanitizer sees a late call
    }
    stop = true;
    notifier.join();
}
