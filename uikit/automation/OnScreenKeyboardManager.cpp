#include "uikit/automation/OnScreenKeyboardManager.h"

#include <gio/gio.h>
#include <memory>

#include "uikit/core/TimerQueue.h"

namespace ui {

namespace {

constexpr unsigned kDelay = 10; // milliseconds in which a later wish replaces an earlier one

} // namespace

OnScreenKeyboardManager* OnScreenKeyboardManager::Instance()
{
    static OnScreenKeyboardManager instance;
    return &instance;
}

void OnScreenKeyboardManager::ShowOSK(bool show)
{
    wanted_visible_ = show;
    TimerQueue::Instance()->AddTimer(
        GetWeakFlag(), [this] { OnShowTimer(); }, kDelay);
}

// The keyboard of a Linux desktop listens on the session bus. Nobody is started for it, and nobody waits.
void OnScreenKeyboardManager::OnShowTimer()
{
    if (!g_getenv("DBUS_SESSION_BUS_ADDRESS"))
        return;
    const auto call = [](GObject*, GAsyncResult* result, gpointer wanted) {
        const std::unique_ptr<GDBusConnection, decltype(&g_object_unref)> bus(g_bus_get_finish(result, nullptr),
                                                                              g_object_unref);
        if (!bus)
            return;
        g_dbus_connection_set_exit_on_close(bus.get(), FALSE);
        g_dbus_connection_call(bus.get(), "sm.puri.OSK0", "/sm/puri/OSK0", "sm.puri.OSK0", "SetVisible",
                               g_variant_new("(b)", wanted != nullptr), nullptr, G_DBUS_CALL_FLAGS_NO_AUTO_START, -1,
                               nullptr, nullptr, nullptr);
    };
    g_bus_get(G_BUS_TYPE_SESSION, nullptr, call, wanted_visible_ ? this : nullptr);
}

} // namespace ui
