#include "uikit/automation/AccessibilityBridge.h"

#include <algorithm>
#include <atk-bridge.h>
#include <gio/gio.h>
#include <vector>

#include "uikit/automation/Accessible.h"
#include "uikit/automation/UIAWindowProvider.h"
#include "uikit/controls/Box.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/Window.h"

namespace ui::AccessibilityBridge {

namespace {

std::vector<Window*>& Windows()
{
    static std::vector<Window*> windows;
    return windows;
}

class ProgramNode : public AccessibleNode {
public:
    std::wstring GetName() const override { return TextUtil::MBCSToUnicode(g_get_prgname() ? g_get_prgname() : ""); }
    AtkRole GetRole() const override { return ATK_ROLE_APPLICATION; }
    int GetChildCount() const override { return static_cast<int>(Windows().size()); }
    AtkObject* GetChild(int index) const override
    {
        if (index < 0 || index >= GetChildCount())
            return nullptr;
        return Windows()[static_cast<std::size_t>(index)]->GetUIAProvider()->GetAccessible();
    }
};

bool started = false;

void Connect()
{
    auto* util = ATK_UTIL_CLASS(g_type_class_ref(ATK_TYPE_UTIL));
    util->get_root = GetProgram;
    util->get_toolkit_name = [] { return "uikit"; };
    util->get_toolkit_version = [] { return "1"; };
    atk_bridge_adaptor_init(nullptr, nullptr);
}

// The accessibility bus starts when the first program asks for it, which takes a while; connecting to one that runs
// does not.
void AskForBus(GObject*, GAsyncResult* result, gpointer)
{
    GDBusConnection* session = g_bus_get_finish(result, nullptr);
    if (!session)
        return;
    g_dbus_connection_set_exit_on_close(session, FALSE);
    const auto connect = [](GObject* bus, GAsyncResult* answered, gpointer) {
        GVariant* answer = g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), answered, nullptr);
        if (!answer)
            return;
        g_variant_unref(answer);
        Connect();
    };
    g_dbus_connection_call(session, "org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress", nullptr,
                           G_VARIANT_TYPE("(s)"), G_DBUS_CALL_FLAGS_NONE, -1, nullptr, connect, nullptr);
    g_object_unref(session);
}

} // namespace

AtkObject* GetProgram()
{
    static AtkObject* program = MakeAccessible(std::make_unique<ProgramNode>(), 0);
    return program;
}

void Start()
{
    if (started || !g_getenv("DBUS_SESSION_BUS_ADDRESS"))
        return;
    started = true;
    g_bus_get(G_BUS_TYPE_SESSION, nullptr, AskForBus, nullptr);
}

void AddWindow(Window* window)
{
    Windows().push_back(window);
    if (started)
        g_signal_emit_by_name(GetProgram(), "children-changed::add", Windows().size() - 1,
                              window->GetUIAProvider()->GetAccessible());
}

void RemoveWindow(Window* window)
{
    const auto found = std::find(Windows().begin(), Windows().end(), window);
    if (found == Windows().end())
        return;
    const auto index = found - Windows().begin();
    Windows().erase(found);
    if (started)
        g_signal_emit_by_name(GetProgram(), "children-changed::remove", index,
                              window->GetUIAProvider()->GetAccessible());
}

void WindowActivated(Window* window, bool active)
{
    if (started)
        g_signal_emit_by_name(window->GetUIAProvider()->GetAccessible(), active ? "activate" : "deactivate");
}

// Assistive programs remember the children of what they have seen.
void ControlAdded(Control* control)
{
    const Box* parent = control->GetParent();
    if (!started || !parent || !parent->HasUIAProvider())
        return;
    g_signal_emit_by_name(const_cast<Box*>(parent)->GetUIAProvider()->GetAccessible(), "children-changed::add",
                          std::max(parent->GetItemIndex(control), 0), control->GetUIAProvider()->GetAccessible());
}

} // namespace ui::AccessibilityBridge
