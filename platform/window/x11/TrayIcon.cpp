/*
 * Puts icons with a menu on the session bus for the desktop's tray, and sets the icon of a window
 * as an X property. AddTrayIcon exports an object for each icon and watches for the tray's
 * watcher; whenever that appears, Announce registers the object's path with it. The tray then
 * reads the properties and calls the methods, and clicks come back as messages posted to the
 * icon's window. The shared map owns the icons until RemoveTrayIcon or ForgetTrayIcons withdraws
 * them from the bus. Both kinds of icon load their pictures by the same helpers.
 */
#include "platform/window/x11/Subjects.h"

#include <gdk-pixbuf/gdk-pixbuf.h>
#include <gio/gio.h>
#include <glog/logging.h>
#include <libdbusmenu-glib/dbusmenu-glib.h>

#include <memory>

#include "platform/window/DesktopState.h"

// The icon in the desktop's tray, by the StatusNotifierItem protocol; and a window's own icon.
namespace platform {

using namespace x11;

namespace {

constexpr char Watcher[] = "org.kde.StatusNotifierWatcher";
constexpr char MenuOf[] = "/Menu"; // behind the path of its icon

constexpr char Description[] = R"xml(
<node><interface name="org.kde.StatusNotifierItem">
  <method name="Activate"><arg type="i" direction="in"/><arg type="i" direction="in"/></method>
  <method name="SecondaryActivate"><arg type="i" direction="in"/><arg type="i" direction="in"/></method>
  <method name="ContextMenu"><arg type="i" direction="in"/><arg type="i" direction="in"/></method>
  <method name="Scroll"><arg type="i" direction="in"/><arg type="s" direction="in"/></method>
  <property name="Category" type="s" access="read"/>
  <property name="Id" type="s" access="read"/>
  <property name="Title" type="s" access="read"/>
  <property name="Status" type="s" access="read"/>
  <property name="IconName" type="s" access="read"/>
  <property name="IconPixmap" type="a(iiay)" access="read"/>
  <property name="ToolTip" type="(sa(iiay)ss)" access="read"/>
  <property name="ItemIsMenu" type="b" access="read"/>
  <property name="Menu" type="o" access="read"/>
</interface></node>)xml";

template <typename Type>
using Object = std::unique_ptr<Type, decltype(&g_object_unref)>;
using Variant = std::unique_ptr<GVariant, decltype(&g_variant_unref)>;

// GDBus holds the address of this as callback data, so it lives behind a unique_ptr, and Remove
// has to run before it is freed. The destructor releases the menu, but neither the pixmaps nor the
// registration and the watch.
struct TrayIcon {
    HWND window = nullptr;
    UINT id = 0;
    UINT message = 0;
    std::string tip;
    std::string path;
    Object<DbusmenuServer> menu{nullptr, g_object_unref};
    GVariant* pixmaps = nullptr;
    guint registration = 0;
    guint watch = 0;
};

std::map<std::pair<HWND, UINT>, std::unique_ptr<TrayIcon>> icons;

using Pixels = Object<GdkPixbuf>;

// Scaled into a square, with alpha.
Pixels LoadIcon(const std::string& file, int size)
{
    GError* error = nullptr;
    // The file's proportions are kept: 100 by 50 at size 32 becomes 32 by 16. On failure the
    // result is empty, and the callers skip that size.
    Pixels loaded(gdk_pixbuf_new_from_file_at_size(file.c_str(), size, size, &error), g_object_unref);
    if (!loaded) {
        LOG(WARNING) << "TrayIcon::LoadIcon " << error->message;
        g_error_free(error);
        return loaded;
    }
    return {gdk_pixbuf_add_alpha(loaded.get(), FALSE, 0, 0, 0), g_object_unref};
}

// One number a pixel, its alpha first.
template <typename Function>
void ForEachPixel(GdkPixbuf* picture, Function function)
{
    // Needs four bytes a pixel, which LoadIcon ensures. Rows may be padded, hence the row stride.
    // The bytes 11 22 33 FF become 0xFF112233.
    const guchar* pixels = gdk_pixbuf_read_pixels(picture);
    for (int y = 0; y < gdk_pixbuf_get_height(picture); ++y) {
        const guchar* p = pixels + y * gdk_pixbuf_get_rowstride(picture);
        for (int x = 0; x < gdk_pixbuf_get_width(picture); ++x, p += 4)
            function(std::uint32_t{p[3]} << 24 | std::uint32_t{p[0]} << 16 | std::uint32_t{p[1]} << 8 | p[2]);
    }
}

GVariant* MakePixmaps(const std::string& file)
{
    GVariantBuilder all;
    g_variant_builder_init(&all, G_VARIANT_TYPE("a(iiay)"));
    for (const int size : {22, 32, 48}) {
        const Pixels icon = LoadIcon(file, size);
        if (!icon)
            continue;
        std::string bytes;
        ForEachPixel(icon.get(), [&](std::uint32_t pixel) {
            // Highest byte first, so that the order is alpha, red, green, blue on any host.
            for (int shift = 24; shift >= 0; shift -= 8)
                bytes += static_cast<char>(pixel >> shift);
        });
        g_variant_builder_add(&all, "(ii@ay)", gdk_pixbuf_get_width(icon.get()), gdk_pixbuf_get_height(icon.get()),
                              g_variant_new_fixed_array(G_VARIANT_TYPE_BYTE, bytes.data(), bytes.size(), 1));
    }
    // Sinking the floating reference makes the value ours; otherwise its first use in a reply
    // would consume it.
    return g_variant_ref_sink(g_variant_builder_end(&all));
}

GDBusConnection* Bus()
{
    // Asked for once: a failure stays null for the life of the process, and callers test for it.
    static GDBusConnection* const bus = [] {
        GDBusConnection* found = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
        // By default GIO ends the process when this shared connection closes.
        if (found)
            g_dbus_connection_set_exit_on_close(found, FALSE);
        return found;
    }();
    return bus;
}

void Choose(DbusmenuMenuitem*, guint, gpointer entry)
{
    static_cast<TrayMenuEntry*>(entry)->choose();
}

Object<DbusmenuServer> OfferMenu(const std::string& path, const std::vector<TrayMenuEntry>& entries)
{
    const Object<DbusmenuMenuitem> all(dbusmenu_menuitem_new(), g_object_unref);
    for (const TrayMenuEntry& entry : entries) {
        const Object<DbusmenuMenuitem> item(dbusmenu_menuitem_new(), g_object_unref);
        dbusmenu_menuitem_property_set(item.get(), DBUSMENU_MENUITEM_PROP_LABEL, ToUtf8(entry.text).c_str());
        // The handler gets its own copy of the entry, freed with the closure, because the caller's
        // list need not last until a click.
        g_signal_connect_data(item.get(), DBUSMENU_MENUITEM_SIGNAL_ITEM_ACTIVATED, G_CALLBACK(Choose),
                              new TrayMenuEntry(entry),
                              [](gpointer copy, GClosure*) { delete static_cast<TrayMenuEntry*>(copy); }, {});
        dbusmenu_menuitem_child_append(all.get(), item.get());
    }
    Object<DbusmenuServer> menu(dbusmenu_server_new(path.c_str()), g_object_unref);
    dbusmenu_server_set_root(menu.get(), all.get());
    return menu;
}

void CallMethod(GDBusConnection*, const gchar*, const gchar*, const gchar*, const gchar* method, GVariant*,
                GDBusMethodInvocation* invocation, gpointer data)
{
    const auto* icon = static_cast<TrayIcon*>(data);
    const std::string_view name = method;
    // The coordinates are ignored. The window gets the icon's id as wParam and the mouse message
    // as lParam.
    if (name == "Activate")
        PostMessage(icon->window, icon->message, icon->id, WM_LBUTTONUP);
    else if (name == "ContextMenu")
        PostMessage(icon->window, icon->message, icon->id, WM_RBUTTONUP);
    // Also answers SecondaryActivate and Scroll, which do nothing here; without a reply the caller
    // would wait until its timeout.
    g_dbus_method_invocation_return_value(invocation, nullptr);
}

GVariant* GetProperty(GDBusConnection*, const gchar*, const gchar*, const gchar*, const gchar* property, GError**,
                      gpointer data)
{
    const auto* icon = static_cast<TrayIcon*>(data);
    const std::string_view name = property;
    if (name == "Category")
        return g_variant_new_string("ApplicationStatus");
    if (name == "Id")
        return g_variant_new_string("vemo");
    if (name == "Title")
        return g_variant_new_string(icon->tip.c_str());
    if (name == "Status")
        return g_variant_new_string("Active");
    if (name == "IconName")
        return g_variant_new_string("");
    // The bus takes over a reference with the returned value, so the icon has to keep its own.
    if (name == "IconPixmap")
        return g_variant_ref(icon->pixmaps);
    if (name == "ToolTip")
        return g_variant_new("(s@a(iiay)ss)", "", icon->pixmaps, icon->tip.c_str(), "");
    if (name == "Menu")
        return g_variant_new_object_path((icon->path + MenuOf).c_str());
    // This is ItemIsMenu, the one property of the description that is left.
    return g_variant_new_boolean(FALSE);
}

// Also later, when the tray is started after us or again.
void Announce(GDBusConnection* bus, const gchar*, const gchar*, gpointer data)
{
    // Only the path is sent; the watcher can tell the connection by the sender's unique name,
    // which HasTray looks for. The reply is not awaited.
    g_dbus_connection_call(bus, Watcher, "/StatusNotifierWatcher", Watcher, "RegisterStatusNotifierItem",
                           g_variant_new("(s)", static_cast<TrayIcon*>(data)->path.c_str()), nullptr,
                           G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr, nullptr);
}

void Remove(const TrayIcon& icon)
{
    // Ends the callbacks first, since the callers free the icon right afterwards.
    g_bus_unwatch_name(icon.watch);
    g_dbus_connection_unregister_object(Bus(), icon.registration);
    g_variant_unref(icon.pixmaps);
}

} // namespace

namespace x11 {

void ForgetTrayIcons(HWND window)
{
    // A window may have several icons, told apart by their ids, and all of them go.
    std::erase_if(icons, [&](const auto& entry) {
        if (entry.first.first != window)
            return false;
        Remove(*entry.second);
        return true;
    });
}

} // namespace x11

// A tray may refuse an icon, and a watcher may run without any tray.
bool HasTray()
{
    if (!Bus())
        return false;
    // Blocks for up to a second and does not start a watcher. Right after the first AddTrayIcon
    // the result is still false, since Announce runs later, from the main loop.
    const Variant answer(g_dbus_connection_call_sync(Bus(), Watcher, "/StatusNotifierWatcher",
                                                     "org.freedesktop.DBus.Properties", "GetAll",
                                                     g_variant_new("(s)", Watcher), G_VARIANT_TYPE("(a{sv})"),
                                                     G_DBUS_CALL_FLAGS_NO_AUTO_START, 1000, nullptr, nullptr),
                         g_variant_unref);
    if (!answer)
        return false;
    const Variant state(g_variant_get_child_value(answer.get(), 0), g_variant_unref);
    // Stays true when the watcher does not give the property.
    gboolean is_shown = TRUE;
    g_variant_lookup(state.get(), "IsStatusNotifierHostRegistered", "b", &is_shown);
    const Variant items(
        g_variant_lookup_value(state.get(), "RegisteredStatusNotifierItems", G_VARIANT_TYPE_STRING_ARRAY),
        g_variant_unref);
    const std::string own = g_dbus_connection_get_unique_name(Bus()); // they go on with the path
    for (gsize i = 0; is_shown && items && i < g_variant_n_children(items.get()); ++i) {
        const gchar* item;
        g_variant_get_child(items.get(), i, "&s", &item);
        // If our name is :1.8, then :1.80/StatusNotifierItem belongs to another connection, as a
        // digit follows, while :1.8/StatusNotifierItem is ours. An item that ends with the name
        // has its terminator read here.
        if (std::string_view(item).starts_with(own) && !g_ascii_isdigit(item[own.size()]))
            return true;
    }
    return false;
}

void AddTrayIcon(HWND window, UINT id, UINT message, const std::string& picture_file, const std::wstring& tip,
                 const std::vector<TrayMenuEntry>& menu)
{
    // Replaces an icon with the same key; if the window is gone, the old icon is removed all the
    // same.
    RemoveTrayIcon(window, id);
    if (!IsWindow(window) || !Bus())
        return;
    static const GDBusInterfaceVTable functions = {CallMethod, GetProperty, nullptr, {}};
    static GDBusNodeInfo* const node = g_dbus_node_info_new_for_xml(Description, nullptr);
    static int number = 0;

    auto icon = std::make_unique<TrayIcon>();
    icon->window = window;
    icon->id = id;
    icon->message = message;
    icon->tip = ToUtf8(tip);
    // Numbers are not used again: the first icon lies at /StatusNotifierItem and the second at
    // /StatusNotifierItem/1, even if it replaces the first.
    icon->path = "/StatusNotifierItem" + (number ? "/" + std::to_string(number) : std::string());
    ++number;
    // GNOME's tray opens this menu by each click.
    std::vector<TrayMenuEntry> entries{{tip, [=] { PostMessage(window, message, id, WM_LBUTTONUP); }}};
    entries.insert(entries.end(), menu.begin(), menu.end());
    icon->menu = OfferMenu(icon->path + MenuOf, entries);
    // GetProperty hands out the pixmaps, so they have to exist before the registration. The watch
    // comes last, so that the object is there when Announce names it.
    icon->pixmaps = MakePixmaps(picture_file);
    icon->registration = g_dbus_connection_register_object(Bus(), icon->path.c_str(), node->interfaces[0], &functions,
                                                           icon.get(), nullptr, nullptr);
    icon->watch = g_bus_watch_name_on_connection(Bus(), Watcher, G_BUS_NAME_WATCHER_FLAGS_NONE, Announce, nullptr,
                                                 icon.get(), nullptr);
    // Moving the pointer does not change the address that the callbacks hold.
    icons[{window, id}] = std::move(icon);
}

void RemoveTrayIcon(HWND window, UINT id)
{
    const auto icon = icons.find({window, id});
    if (icon == icons.end())
        return;
    // This comes before the erase, which frees the icon and its menu.
    Remove(*icon->second);
    icons.erase(icon);
}

void SetWindowIcon(HWND window, const std::string& picture_file)
{
    const Record record = Find(window);
    if (!record || !record->id)
        return;
    // Each picture is its width, its height and then its pixels, one picture after the other. A
    // square file gives 2 + 1024 and 2 + 16384 numbers, 17412 in all.
    std::vector<unsigned long> numbers;
    for (const int size : {32, 128}) {
        const Pixels icon = LoadIcon(picture_file, size);
        if (!icon)
            continue;
        numbers.push_back(static_cast<unsigned long>(gdk_pixbuf_get_width(icon.get())));
        numbers.push_back(static_cast<unsigned long>(gdk_pixbuf_get_height(icon.get())));
        ForEachPixel(icon.get(), [&](std::uint32_t pixel) { numbers.push_back(pixel); });
    }
    // Xlib takes format 32 as an array of unsigned long, even where that has 64 bits. If no size
    // could be loaded, an empty list replaces the former icon.
    XChangeProperty(TheDisplay(), record->id, GetServer().atoms._NET_WM_ICON, XA_CARDINAL, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(numbers.data()), static_cast<int>(numbers.size()));
}

} // namespace platform
