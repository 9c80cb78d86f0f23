/*
 * Delivers a value to the listeners of one numbered channel, under that channel's own recursive
 * lock. AddListener hands out the id that RemoveListener needs. Notify works through a copy of the
 * list, so a listener may add or remove others meanwhile.
 */
#include "ZQClient/core/EventBus.h"

#include <utility>

#include "ZQClient/data/login/LoginStruct.h"
#include "utility/Client.h"

CEventBus& CEventBus::Instance()
{
    static CEventBus& bus = *new CEventBus;
    return bus;
}

std::string CEventBus::AddListener(int channel, Callback callback)
{
    auto listener = std::make_shared<Listener>(Listener{utility::uuid::GenerateGUID(), std::move(callback)});
    // at() throws std::out_of_range for a number outside 0 to EVENT_ID_END - 1.
    Channel& target = channels_.at(channel);
    std::lock_guard lock(target.mutex);
    target.listeners.push_back(listener);
    return listener->id;
}

void CEventBus::RemoveListener(int channel, const std::string& id)
{
    Channel& target = channels_.at(channel);
    std::lock_guard lock(target.mutex);
    std::erase_if(target.listeners, [&](const auto& listener) {
        if (listener->id != id)
            return false;
        listener->removed = true; // for the notification that may be running
        return true;
    });
}

bool CEventBus::Notify(int channel, void* value)
{
    Channel& target = channels_.at(channel);
    std::lock_guard lock(target.mutex);
    // One that stays behind its owner would answer false for ever and silence all that come after it.
    std::erase_if(target.listeners, [](const auto& listener) { return nbase::IsExpired(listener->callback); });
    // The copied shared pointers keep a listener alive that removes itself while it runs. One
    // added meanwhile is first told by the next notification.
    const auto listeners = target.listeners;
    for (const auto& listener : listeners) {
        if (listener->removed || !listener->callback || nbase::IsExpired(listener->callback))
            continue;
        if (!listener->callback(value))
            return false;
    }
    return true;
}

bool ViewerChange::IsOtherViewer() const
{
    return before.userId != now.userId;
}
