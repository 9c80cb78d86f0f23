#include "tests/desktop/Tray.h"

#include <gio/gio.h>

#include <cstdlib>
#include <stdexcept>

namespace desktop {

namespace {

constexpr char kWatcher[] = "org.kde.StatusNotifierWatcher";

void AskBus(GDBusConnection* bus, const char* method, GVariant* arguments)
{
    if (GVariant* answer =
            g_dbus_connection_call_sync(bus, "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus",
                                        method, arguments, nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr))
        g_variant_unref(answer);
}

} // namespace

Tray::Tray() : context_(g_main_context_new())
{
    static GDBusNodeInfo* const node = g_dbus_node_info_new_for_xml(
        "<node><interface name='org.kde.StatusNotifierWatcher'><method name='RegisterStatusNotifierItem'>"
        "<arg type='s' direction='in'/></method></interface></node>",
        nullptr);
    static const GDBusInterfaceVTable functions = {[](GDBusConnection*, const gchar* sender, const gchar*, const gchar*,
                                                      const gchar*, GVariant* arguments,
                                                      GDBusMethodInvocation* invocation, gpointer tray) {
                                                       const gchar* path;
                                                       g_variant_get(arguments, "(&s)", &path);
                                                       static_cast<Tray*>(tray)->icon_owner_ = sender;
                                                       static_cast<Tray*>(tray)->icon_path_ = path;
                                                       g_dbus_method_invocation_return_value(invocation, nullptr);
                                                   },
                                                   nullptr,
                                                   nullptr,
                                                   {}};
    bus_ = g_dbus_connection_new_for_address_sync(
        std::getenv("DBUS_SESSION_BUS_ADDRESS"),
        static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                          G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
        nullptr, nullptr, nullptr);
    if (!bus_)
        throw std::runtime_error("the tray finds no bus");
    g_main_context_push_thread_default(context_);
    g_dbus_connection_register_object(bus_, "/StatusNotifierWatcher", node->interfaces[0], &functions, this, nullptr,
                                      nullptr);
    g_main_context_pop_thread_default(context_);
    AskBus(bus_, "RequestName", g_variant_new("(su)", kWatcher, 0));
}

Tray::~Tray()
{
    AskBus(bus_, "ReleaseName", g_variant_new("(s)", kWatcher));
    HasIcon(); // answers who waits
    g_dbus_connection_close_sync(bus_, nullptr, nullptr);
    g_object_unref(bus_);
    HasIcon(); // the connection's last words
    g_main_context_unref(context_);
}

bool Tray::HasIcon()
{
    while (g_main_context_iteration(context_, FALSE)) {
    }
    return !icon_path_.empty();
}

void Tray::Call(const char* method)
{
    if (HasIcon())
        g_dbus_connection_call(bus_, icon_owner_.c_str(), icon_path_.c_str(), "org.kde.StatusNotifierItem", method,
                               g_variant_new("(ii)", 5, 5), nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr,
                               nullptr);
}

} // namespace desktop
