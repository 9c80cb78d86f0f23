/*
 * Puts the program's windows on the accessibility bus through ATK. Start asks for the session bus,
 * AskForBus then asks the accessibility service for its address, and Connect hooks this program
 * into the library once that is answered. The list of entries records which window lies in which,
 * and parents, indexes and children are worked out from it at each question. Changes go out as
 * signals only after Start has found a bus to ask for, but windows are recorded from the
 * beginning, so that those added earlier are found as well.
 */
#include "uikit/automation/AccessibilityBridge.h"

#include <algorithm>
#include <array>
#include <atk-bridge.h>
#include <gio/gio.h>
#include <vector>

#include "platform/window/KeyListener.h"
#include "uikit/automation/Accessible.h"
#include "uikit/automation/UIAWindowProvider.h"
#include "uikit/controls/Box.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/Window.h"

namespace ui::AccessibilityBridge {

namespace {

struct Entry {
    Window* window;
    const Window* around; // none: the program's own
};

// The order of adding is the order of the children, so that an index follows from the place in
// this list.
std::vector<Entry>& Entries()
{
    static std::vector<Entry> entries;
    return entries;
}

AtkObject* GetProgram();

class ProgramNode : public AccessibleNode {
public:
    std::wstring GetName() const override { return TextUtil::MBCSToUnicode(g_get_prgname() ? g_get_prgname() : ""); }
    AtkRole GetRole() const override { return ATK_ROLE_APPLICATION; }
    int GetChildCount() const override { return static_cast<int>(GetWindowsIn(nullptr).size()); }
    AtkObject* GetChild(int index) const override
    {
        const std::vector<Window*> windows = GetWindowsIn(nullptr);
        // A negative index becomes a huge number here, so that the one comparison below turns it
        // away too.
        const auto number = static_cast<std::size_t>(index);
        return number < windows.size() ? windows[number]->GetUIAProvider()->GetAccessible() : nullptr;
    }
};

// Set when the bus is asked for, not when it answers; it stays true where the connection fails.
bool started = false;
bool is_heard = false;

// A screen reader has commands of its own, and tells what a key has done only where it has heard the key. The bus asks
// for the keys when the first program begins to listen, and no longer when the last one is gone.
guint AddKeyListener(AtkKeySnoopFunc hear, gpointer data)
{
    // The event wants text that may be written to, hence the copy, which lives until the listener
    // has returned. What the listener answers is handed back to the source of the keys.
    platform::SetKeyListener([hear, data](const platform::KeyStroke& key) {
        std::string text = key.text;
        AtkKeyEventStruct event{key.is_down ? ATK_KEY_EVENT_PRESS : ATK_KEY_EVENT_RELEASE,
                                key.modifiers,
                                key.symbol,
                                static_cast<gint>(text.size()),
                                text.data(),
                                static_cast<guint16>(key.code),
                                key.time};
        return hear(&event, data) != 0;
    });
    is_heard = true;
    // There is room for one listener, so the number is fixed and removing ignores it.
    return 1;
}

void Connect()
{
    // The functions have to be in place before the adaptor starts at the end, because it asks for
    // the root and may add its key listener while it does.
    auto* util = ATK_UTIL_CLASS(g_type_class_ref(ATK_TYPE_UTIL));
    util->get_root = GetProgram;
    util->get_toolkit_name = [] { return "uikit"; };
    util->get_toolkit_version = [] { return "1"; };
    util->add_key_event_listener = AddKeyListener;
    util->remove_key_event_listener = [](guint) {
        platform::SetKeyListener({});
        is_heard = false;
    };
    atk_bridge_adaptor_init(nullptr, nullptr);
}

// The accessibility bus starts when the first program asks for it, which takes a while; connecting to one that runs
// does not.
void AskForBus(GObject*, GAsyncResult* result, gpointer)
{
    GDBusConnection* session = g_bus_get_finish(result, nullptr);
    if (!session)
        return;
    // A shared bus connection ends the process by default when it closes; losing the bus must not
    // take the program along.
    g_dbus_connection_set_exit_on_close(session, FALSE);
    // The address itself is not used. An answer shows that the bus runs, so that connecting will
    // not wait for it to start.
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

AtkObject* GetProgram()
{
    // Made at the first question and kept, so that the windows have the same parent each time.
    static AtkObject* program = MakeAccessible(std::make_unique<ProgramNode>(), 0);
    return program;
}

// A screen reader reads out the labels of a notification that shows.
class NoticeNode : public AccessibleNode {
public:
    NoticeNode(AtkRole role, AtkObject* parent, std::wstring words = {})
        : role_(role), parent_(parent), words_(std::move(words))
    {
    }
    // The notice owns its label, so that releasing the notice ends both.
    ~NoticeNode() override { ReleaseAccessible(label); }

    std::wstring GetName() const override { return words_; }
    AtkRole GetRole() const override { return role_; }
    std::vector<AtkStateType> GetStates() const override { return {ATK_STATE_VISIBLE, ATK_STATE_SHOWING}; }
    AtkObject* GetParent() const override { return parent_; }
    int GetChildCount() const override { return label ? 1 : 0; }
    AtkObject* GetChild(int index) const override { return index == 0 ? label : nullptr; }

    // Set after construction, because the label needs the finished notice as its parent.
    AtkObject* label = nullptr;

private:
    AtkRole role_;
    AtkObject* parent_;
    std::wstring words_;
};

void Announce(const char* change, Window* window)
{
    // Parent and index are read from the list, so the window must be in it: adding announces after
    // the entry is made, removing before it is erased.
    AtkObject* const object = window->GetUIAProvider()->GetAccessible();
    g_signal_emit_by_name(AccessibilityBridge::GetParent(window), change, GetIndexInParent(window), object);
}

} // namespace

AtkObject* GetParent(const Window* window)
{
    const auto entry = std::ranges::find(Entries(), window, &Entry::window);
    const bool is_inner = entry != Entries().end() && entry->around;
    // A window that is not in the list is answered with the program, like one that stands by
    // itself.
    return is_inner ? const_cast<Window*>(entry->around)->GetUIAProvider()->GetAccessible() : GetProgram();
}

int GetIndexInParent(const Window* window)
{
    const auto entry = std::ranges::find(Entries(), window, &Entry::window);
    if (entry == Entries().end())
        return -1;
    const std::vector<Window*> siblings = GetWindowsIn(entry->around);
    // The root control of the outer window comes first and counts as one. The second window inside
    // one with a root has place 1 among its siblings and so index 2.
    const bool follows_root = entry->around && entry->around->GetRoot();
    return static_cast<int>(std::ranges::find(siblings, window) - siblings.begin()) + follows_root;
}

std::vector<Window*> GetWindowsIn(const Window* around)
{
    std::vector<Window*> windows;
    for (const Entry& entry : Entries())
        if (entry.around == around)
            windows.push_back(entry.window);
    return windows;
}

void Start()
{
    // Without a session bus nothing is marked as started, and a later call may try again.
    if (started || !g_getenv("DBUS_SESSION_BUS_ADDRESS"))
        return;
    started = true;
    g_bus_get(G_BUS_TYPE_SESSION, nullptr, AskForBus, nullptr);
}

bool IsHeard()
{
    return is_heard;
}

void AddWindow(Window* window)
{
    // The style and the parent are read once, here, so the handle must exist already and a later
    // change of parent is not followed.
    const bool is_inner = platform::GetWindowStyle(window->GetHWND()) & WS_CHILD;
    Entries().push_back({window, is_inner ? Window::FromHandle(platform::GetParent(window->GetHWND())) : nullptr});
    if (started)
        Announce("children-changed::add", window);
}

void RemoveWindow(Window* window)
{
    const auto found = std::ranges::find(Entries(), window, &Entry::window);
    if (found == Entries().end())
        return;
    if (started)
        Announce("children-changed::remove", window);
    Entries().erase(found);
    // Windows that were inside the removed one now belong to the program; otherwise their entries
    // would point to a window that may be gone.
    for (Entry& entry : Entries())
        if (entry.around == window)
            entry.around = nullptr;
}

void WindowActivated(Window* window, bool active)
{
    if (!started)
        return;
    AtkObject* const object = window->GetUIAProvider()->GetAccessible();
    window->GetUIAProvider()->RaiseNameChanged();                     // it may begin with other words than before
    atk_object_notify_state_change(object, ATK_STATE_ACTIVE, active); // listeners remember the states
    g_signal_emit_by_name(object, active ? "activate" : "deactivate");
    // Focus is told last, when listeners already know that the window is active, and not at all
    // when it is left.
    if (Control* const focus = window->GetFocusControl(); active && focus)
        focus->GetUIAProvider()->RaiseFocused(true); // it may have had it since before the window showed
}

// Assistive programs remember the children of what they have seen.
void ControlAdded(Control* control)
{
    const Box* parent = control->GetParent();
    // A parent without a provider has not been shown to anybody, so there is nobody to correct and
    // none is made for it.
    if (!started || !parent || !parent->HasUIAProvider())
        return;
    g_signal_emit_by_name(const_cast<Box*>(parent)->GetUIAProvider()->GetAccessible(), "children-changed::add",
                          std::max(parent->GetItemIndex(control), 0), control->GetUIAProvider()->GetAccessible());
    NameChanged(control->GetParent()); // a button says what is in it
}

void NameChanged(Control* control)
{
    // Goes up through the parents, since a box may take its name from what is inside, and passes
    // over those without a provider.
    for (; started && control; control = control->GetParent())
        if (control->HasUIAProvider())
            control->GetUIAProvider()->RaiseNameChanged();
}

void Say(const std::wstring& words)
{
    if (!started || words.empty())
        return;
    // A screen reader asks for the words when it has said what came before, and by then the toast may be gone.
    static std::array<AtkObject*, 8> last_notices{};
    static std::size_t next = 0;
    // The last eight notices stay alive in a ring. The ninth call comes back to the first place
    // and releases what was there; a place not used yet is null, which releasing accepts.
    AtkObject*& notice = last_notices[next++ % last_notices.size()];
    ReleaseAccessible(notice);
    // The plain pointer is kept because the notice owns the node from the next line on, while the
    // label is still to be put in.
    auto* const node = new NoticeNode(ATK_ROLE_NOTIFICATION, GetProgram());
    notice = MakeAccessible(std::unique_ptr<AccessibleNode>(node), 0);
    node->label = MakeAccessible(std::make_unique<NoticeNode>(ATK_ROLE_LABEL, notice, words), 0);
    // Told last, when the label is in place for whoever looks at once.
    atk_object_notify_state_change(notice, ATK_STATE_SHOWING, TRUE);
}

} // namespace ui::AccessibilityBridge
