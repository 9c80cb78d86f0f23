/*
 * Plays the tray on the session bus: it owns the watcher's name, notes the icon that registers,
 * and lets a test click that icon or use its menu. A thread of its own runs the loop in which
 * registrations reach Take and property reads reach Tell, while the test's thread calls the public
 * methods. Both sides share icon_, which is therefore read and written under mutex_. ReadMenu has
 * to come before Choose, as it fills the path and the entry ids that Choose sends.
 */
#include "tests/desktop/Tray.h"

#include <gio/gio.h>

#include <cstdlib>
#include <memory>
#include <stdexcept>
#include <utility>

#include "tests/desktop/Desktop.h"

namespace desktop {

namespace {

constexpr char kWatcher[] = "org.kde.StatusNotifierWatcher";
constexpr char kMenu[] = "com.canonical.dbusmenu";
constexpr char kDescription[] = R"xml(
<node><interface name='org.kde.StatusNotifierWatcher'>
  <method name='RegisterStatusNotifierItem'><arg type='s' direction='in'/></method>
  <property name='RegisteredStatusNotifierItems' type='as' access='read'/>
  <property name='IsStatusNotifierHostRegistered' type='b' access='read'/>
</interface></node>)xml";

void AskBus(GDBusConnection* bus, const char* method, GVariant* arguments)
{
    if (GVariant* answer =
            g_dbus_connection_call_sync(bus, "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus",
                                        method, arguments, nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr))
        g_variant_unref(answer);
}

using Variant = std::unique_ptr<GVariant, decltype(&g_variant_unref)>;

// The icon may be one of this process, so its loop runs meanwhile.
Variant Ask(GDBusConnection* bus, const std::string& owner, const std::string& path, const char* interface,
            const char* method, GVariant* arguments)
{
    struct Result {
        // Kept apart from answer, because a failed call comes back too and leaves that null; the
        // wait has to end then as well.
        bool has_come = false;
        Variant answer{nullptr, g_variant_unref};
    } result;
    const auto take = [](GObject* connection, GAsyncResult* answer, gpointer data) {
        auto* result = static_cast<Result*>(data);
        result->answer.reset(
            g_dbus_connection_call_finish(reinterpret_cast<GDBusConnection*>(connection), answer, nullptr));
        result->has_come = true;
    };
    // The callback comes in the calling thread's context, not in that of thread_. An icon that
    // stays silent lets the call fail after 10 seconds, with a null answer.
    g_dbus_connection_call(bus, owner.c_str(), path.c_str(), interface, method, arguments, nullptr,
                           G_DBUS_CALL_FLAGS_NONE, 10000, nullptr, take, &result);
    WaitUntil([&] { return result.has_come; });
    if (!result.answer)
        throw std::runtime_error(std::string("no answer to ") + method);
    // A member of a local is not moved by itself on return, and a unique_ptr cannot be copied.
    return std::move(result.answer);
}

} // namespace

Tray::Tray(Mood mood) : mood_(mood)
{
    static GDBusNodeInfo* const node = g_dbus_node_info_new_for_xml(kDescription, nullptr);
    static const GDBusInterfaceVTable functions = {
        [](GDBusConnection*, const gchar* sender, const gchar*, const gchar*, const gchar*, GVariant* arguments,
           GDBusMethodInvocation* invocation, gpointer tray) {
            // The & only borrows the string from arguments, so Take has to copy it before the
            // invocation is answered and given up.
            const gchar* path;
            g_variant_get(arguments, "(&s)", &path);
            static_cast<Tray*>(tray)->Take({sender, path});
            g_dbus_method_invocation_return_value(invocation, nullptr);
        },
        [](GDBusConnection*, const gchar*, const gchar*, const gchar*, const gchar* property, GError**, gpointer tray) {
            return static_cast<Tray*>(tray)->Tell(property);
        },
        nullptr,
        {}};
    // Not the connection that the process shares, so that the destructor can close it without
    // cutting off others.
    bus_ = g_dbus_connection_new_for_address_sync(
        std::getenv("DBUS_SESSION_BUS_ADDRESS"),
        static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                          G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
        nullptr, nullptr, nullptr);
    if (!bus_)
        throw std::runtime_error("the tray finds no bus");
    GMainContext* context = g_main_context_new();
    loop_ = g_main_loop_new(context, FALSE);
    // GDBus calls the functions in the context that is the thread's default at registration, hence
    // the push around it; thread_ then runs that context.
    g_main_context_push_thread_default(context);
    g_dbus_connection_register_object(bus_, "/StatusNotifierWatcher", node->interfaces[0], &functions, this, nullptr,
                                      nullptr);
    g_main_context_pop_thread_default(context);
    g_main_context_unref(context);
    thread_ = std::thread([this] { g_main_loop_run(loop_); });
    // Comes last, since icons may register as soon as the name appears, and object and thread have
    // to be ready by then.
    AskBus(bus_, "RequestName", g_variant_new("(su)", kWatcher, 0));
}

Tray::~Tray()
{
    AskBus(bus_, "ReleaseName", g_variant_new("(s)", kWatcher));
    g_dbus_connection_close_sync(bus_, nullptr, nullptr);
    GMainContext* context = g_main_loop_get_context(loop_);
    // Quitting directly could come before thread_ has entered g_main_loop_run and be lost, and
    // join would hang. The invoked function waits in the context until the loop runs.
    g_main_context_invoke(
        context, [](gpointer loop) -> gboolean { return g_main_loop_quit(static_cast<GMainLoop*>(loop)), FALSE; },
        loop_);
    thread_.join();
    g_object_unref(bus_);
    while (g_main_context_iteration(context, FALSE)) { // the connection's last words
    }
    g_main_loop_unref(loop_);
}

void Tray::Take(const Icon& icon)
{
    const std::lock_guard lock(mutex_);
    if (mood_ == Mood::TakesIcons)
        icon_ = icon;
    // Set also when the icon is refused, and after icon_, so whoever sees true finds an accepted
    // icon in place.
    was_offered_ = true;
}

GVariant* Tray::Tell(std::string_view property)
{
    if (property != "RegisteredStatusNotifierItems")
        return g_variant_new_boolean(TRUE);
    const Icon icon = TheIcon();
    // Owner and path in one string, such as ":1.42" and "/StatusNotifierItem" giving
    // ":1.42/StatusNotifierItem".
    const std::string name = icon.owner + icon.path;
    const char* const names[] = {name.c_str()};
    return g_variant_new_strv(names, icon.path.empty() ? 0 : 1);
}

Tray::Icon Tray::TheIcon()
{
    const std::lock_guard lock(mutex_);
    return icon_;
}

bool Tray::HasIcon()
{
    return !TheIcon().path.empty();
}

void Tray::Call(const char* method)
{
    const Icon icon = TheIcon();
    // Does not wait for an answer, as the icon may live in this process and could then only act
    // once the test runs its loop. Without an icon nothing is sent.
    if (!icon.path.empty())
        g_dbus_connection_call(bus_, icon.owner.c_str(), icon.path.c_str(), "org.kde.StatusNotifierItem", method,
                               g_variant_new("(ii)", 5, 5), nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr,
                               nullptr);
}

std::vector<std::string> Tray::ReadMenu()
{
    const Icon icon = TheIcon();
    const Variant property = Ask(bus_, icon.owner, icon.path, "org.freedesktop.DBus.Properties", "Get",
                                 g_variant_new("(ss)", "org.kde.StatusNotifierItem", "Menu"));
    GVariant* path;
    g_variant_get(property.get(), "(v)", &path);
    menu_path_ = g_variant_get_string(path, nullptr);
    g_variant_unref(path);

    // Asks from the root entry 0 down through all levels; the empty list of names stands for all
    // properties.
    const Variant layout =
        Ask(bus_, icon.owner, menu_path_, kMenu, "GetLayout", g_variant_new("(iias)", 0, -1, nullptr));
    GVariantIter* children;
    g_variant_get(layout.get(), "(u(ia{sv}av))", nullptr, nullptr, nullptr, &children);
    std::vector<std::string> texts;
    entries_.clear();
    GVariant* child;
    while (g_variant_iter_loop(children, "v", &child)) {
        const Variant properties(g_variant_get_child_value(child, 1), g_variant_unref);
        // An entry without a label, such as a separator, keeps the empty text, so that texts and
        // entries_ have the same indices.
        const gchar* text = "";
        g_variant_lookup(properties.get(), "label", "&s", &text);
        texts.emplace_back(text);
        g_variant_get_child(child, 0, "i", &entries_.emplace_back());
    }
    g_variant_iter_free(children);
    return texts;
}

void Tray::Choose(std::size_t entry)
{
    // An index beyond the last ReadMenu throws from at() before anything is sent.
    Ask(bus_, TheIcon().owner, menu_path_, kMenu, "Event",
        g_variant_new("(isvu)", entries_.at(entry), "clicked", g_variant_new_int32(0), 0));
}

} // namespace desktop
