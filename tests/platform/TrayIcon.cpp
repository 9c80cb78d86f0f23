#include <doctest/doctest.h>
#include <gio/gio.h>

#include "tests/platform/TestWindow.h"

using namespace platform;
using desktop::WaitUntil;

namespace {

// The desktop's part of the protocol.
class Tray {
public:
    Tray()
    {
        gchar* address = g_dbus_address_get_for_bus_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
        bus_ = g_dbus_connection_new_for_address_sync(
            address,
            static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                              G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
            nullptr, nullptr, nullptr);
        g_free(address);
        REQUIRE(bus_);
        static const GDBusInterfaceVTable functions = {Register, nullptr, nullptr, {}};
        node_ = g_dbus_node_info_new_for_xml(
            "<node><interface name='org.kde.StatusNotifierWatcher'><method name='RegisterStatusNotifierItem'>"
            "<arg type='s' direction='in'/></method></interface></node>",
            nullptr);
        g_dbus_connection_register_object(bus_, "/StatusNotifierWatcher", node_->interfaces[0], &functions, this,
                                          nullptr, nullptr);
        GVariant* owned =
            g_dbus_connection_call_sync(bus_, "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus",
                                        "RequestName", g_variant_new("(su)", "org.kde.StatusNotifierWatcher", 0),
                                        nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr);
        REQUIRE(owned);
        g_variant_unref(owned);
    }
    ~Tray()
    {
        g_dbus_connection_close_sync(bus_, nullptr, nullptr);
        g_object_unref(bus_);
        g_dbus_node_info_unref(node_);
    }

    void Call(const char* method)
    {
        g_dbus_connection_call(bus_, owner.c_str(), path.c_str(), "org.kde.StatusNotifierItem", method,
                               g_variant_new("(ii)", 5, 5), nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr,
                               nullptr);
    }

    std::string owner;
    std::string path;

private:
    static void Register(GDBusConnection*, const gchar* sender, const gchar*, const gchar*, const gchar*,
                         GVariant* arguments, GDBusMethodInvocation* invocation, gpointer data)
    {
        const gchar* path;
        g_variant_get(arguments, "(&s)", &path);
        static_cast<Tray*>(data)->owner = sender;
        static_cast<Tray*>(data)->path = path;
        g_dbus_method_invocation_return_value(invocation, nullptr);
    }

    GDBusConnection* bus_ = nullptr;
    GDBusNodeInfo* node_ = nullptr;
};

} // namespace

TEST_CASE("the tray icon tells its window of clicks")
{
    TheDesktop();
    TestWindow window({100, 100, 200, 200});
    CHECK_FALSE(AddTrayIcon(window, 3, 0x8068, "", L"Vemo")); // no tray
    Tray tray;
    CHECK(AddTrayIcon(window, 3, 0x8068, "/nowhere.png", L"Vemo"));
    CHECK(WaitUntil([&] { return !tray.path.empty(); }));
    tray.Call("Activate");
    CHECK(WaitUntil([&] { return window.Last(0x8068).lParam == WM_LBUTTONUP; }));
    tray.Call("ContextMenu");
    CHECK(WaitUntil([&] { return window.Last(0x8068).lParam == WM_RBUTTONUP; }));
    CHECK(window.Last(0x8068).wParam == 3);
    RemoveTrayIcon(window, 3);
}
