/*
 * Speaks the accessibility protocol over D-Bus. An Element is just a bus name and an object path,
 * and each question is asked anew: through Ask for methods or GetProperty for properties, over the
 * connection that Bus keeps, with the reply unpacked by helpers that turn a missing answer into an
 * empty value. ScreenReader goes from the registry's root through the programs to their windows
 * and searches in those. Listener has a separate connection and collects signals, which arrive
 * only while Wait runs its context.
 */
#include "tests/desktop/ScreenReader.h"

#include <atspi/atspi.h>
#include <gio/gio.h>

#include <algorithm>
#include <chrono>
#include <memory>
#include <thread>
#include <utility>

namespace desktop {

namespace {

constexpr int kPatience = 10000; // milliseconds for one answer

struct Unref {
    void operator()(GVariant* value) const { g_variant_unref(value); }
    void operator()(GDBusConnection* bus) const { g_object_unref(bus); }
};
using Answer = std::unique_ptr<GVariant, Unref>;

Answer Call(GDBusConnection* bus, const std::string& program, const std::string& path, const char* interface,
            const char* method, GVariant* arguments)
{
    // An error or a timeout gives null, with the reason dropped. Floating arguments are taken over
    // by the call, so callers do not free them.
    return Answer(g_dbus_connection_call_sync(bus, program.c_str(), path.c_str(), interface, method, arguments, nullptr,
                                              G_DBUS_CALL_FLAGS_NONE, kPatience, nullptr, nullptr));
}

using Connection = std::unique_ptr<GDBusConnection, Unref>;

Connection ConnectTo(const char* address)
{
    const auto flags = static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                         G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
    // A private connection, unlike the shared one of g_bus_get_sync, so it can be replaced when a
    // test changes the address. The message bus flag makes it register with the bus, which gives
    // it a name.
    return Connection(g_dbus_connection_new_for_address_sync(address, flags, nullptr, nullptr, nullptr));
}

// The accessibility bus; the session's bus knows where it is.
Connection ConnectToAccessibility()
{
    const Connection session = ConnectTo(g_getenv("DBUS_SESSION_BUS_ADDRESS"));
    const Answer answer =
        session ? Call(session.get(), "org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress", nullptr) : nullptr;
    // Will point into answer, which therefore has to live until the connection is made.
    const char* address = nullptr;
    if (answer)
        g_variant_get(answer.get(), "(&s)", &address);
    return address ? ConnectTo(address) : nullptr;
}

// Each desktop of a test has its own.
GDBusConnection* Bus()
{
    static std::string session_address;
    static Connection bus;
    const char* const now = g_getenv("DBUS_SESSION_BUS_ADDRESS");
    // The connection is reused while the address stays the same. Without an address the last
    // connection is returned, or null if there was none.
    if (!now || session_address == now)
        return bus.get();
    // Kept before connecting, so an address that failed is not tried again on each question.
    session_address = now;
    bus = ConnectToAccessibility();
    return bus.get();
}

Answer Ask(const std::string& program, const std::string& path, const char* interface, const char* method,
           GVariant* arguments = nullptr)
{
    const std::string full_name = std::string("org.a11y.atspi.") + interface;
    // An empty path is the Element that stands for none, and no call is made for it.
    return Bus() && !path.empty() ? Call(Bus(), program, path, full_name.c_str(), method, arguments) : nullptr;
}

Answer GetProperty(const std::string& program, const std::string& path, const char* interface, const char* name)
{
    if (!Bus() || path.empty())
        return nullptr;
    const std::string full_name = std::string("org.a11y.atspi.") + interface;
    const Answer answer = Call(Bus(), program, path, "org.freedesktop.DBus.Properties", "Get",
                               g_variant_new("(ss)", full_name.c_str(), name));
    // The reply wraps the property in a variant; unpacking gives a reference of its own, which the
    // returned Answer frees.
    GVariant* value = nullptr;
    if (answer)
        g_variant_get(answer.get(), "(v)", &value);
    return Answer(value);
}

std::string ToText(const Answer& value)
{
    // Properties arrive as a bare string and method replies as a tuple of one; anything else, null
    // included, reads as empty. The text belongs to value and is copied on return.
    const char* text = "";
    if (value && g_variant_is_of_type(value.get(), G_VARIANT_TYPE_STRING))
        text = g_variant_get_string(value.get(), nullptr);
    else if (value && g_variant_is_of_type(value.get(), G_VARIANT_TYPE("(s)")))
        g_variant_get(value.get(), "(&s)", &text);
    return text;
}

bool IsTrue(const Answer& value)
{
    // GLib writes a gboolean, which is an int, so a bool would be too small here.
    gboolean result = FALSE;
    if (value)
        g_variant_get(value.get(), "(b)", &result);
    return result;
}

Element ToElement(const char* program, const char* path)
{
    // The protocol's way to say that there is no object, such as the parent of a topmost one.
    const bool none = std::string_view(path) == "/org/a11y/atspi/null";
    return none ? Element() : Element(program, path);
}

std::vector<Element> ToElements(const Answer& answer)
{
    std::vector<Element> elements;
    if (!answer)
        return elements;
    GVariantIter* pairs = nullptr;
    g_variant_get(answer.get(), "(a(so))", &pairs);
    const char* program = nullptr;
    const char* path = nullptr;
    // Both strings are borrowed from the answer and copied into the Element. A null object stays
    // in the list as an empty Element.
    while (g_variant_iter_next(pairs, "(&s&o)", &program, &path))
        elements.push_back(ToElement(program, path));
    g_variant_iter_free(pairs);
    return elements;
}

void Write(const Element& element, int depth, std::string& tree)
{
    // Two spaces a level, so a hidden button below a window reads: push button "OK" hidden, after
    // two spaces. Each line costs several calls to the program.
    tree += std::string(static_cast<std::size_t>(depth) * 2, ' ') + element.Role() + " \"" + element.Name() + "\"" +
            (element.Has("visible") ? "" : " hidden") + "\n";
    for (const Element& child : element.Children())
        Write(child, depth + 1, tree);
}

} // namespace

std::string Element::Id() const
{
    return ToText(GetProperty(program_, path_, "Accessible", "AccessibleId"));
}

std::string Element::Name() const
{
    return ToText(GetProperty(program_, path_, "Accessible", "Name"));
}

std::string Element::Role() const
{
    return ToText(Ask(program_, path_, "Accessible", "GetRoleName"));
}

std::string Element::Description() const
{
    return ToText(GetProperty(program_, path_, "Accessible", "Description"));
}

std::string Element::Text() const
{
    // From the first character to the end, which -1 stands for.
    return ToText(Ask(program_, path_, "Text", "GetText", g_variant_new("(ii)", 0, -1)));
}

double Element::Value() const
{
    const Answer value = GetProperty(program_, path_, "Value", "CurrentValue");
    return value ? g_variant_get_double(value.get()) : 0;
}

bool Element::Has(const std::string& state) const
{
    // The lookup by name needs the class loaded; the reference is kept for the life of the
    // process.
    static auto* const states = static_cast<GEnumClass*>(g_type_class_ref(ATSPI_TYPE_STATE_TYPE));
    const GEnumValue* bit = g_enum_get_value_by_nick(states, state.c_str());
    const Answer answer = Ask(program_, path_, "Accessible", "GetState");
    if (!bit || !answer)
        return false;
    const Answer words(g_variant_get_child_value(answer.get(), 0));
    // The states are bits spread over 32-bit words: number 35 would be bit 3 of word 1. A state
    // that has no such name was answered with false above.
    guint32 word = 0;
    g_variant_get_child(words.get(), static_cast<gsize>(bit->value / 32), "u", &word);
    return (word >> (bit->value % 32) & 1) != 0;
}

RECT Element::Place() const
{
    const Answer answer = Ask(program_, path_, "Component", "GetExtents", g_variant_new("(u)", 0));
    int x = 0, y = 0, width = 0, height = 0;
    if (answer)
        g_variant_get(answer.get(), "((iiii))", &x, &y, &width, &height);
    // The program gives a size, the RECT wants edges: 10, 20, 100, 50 becomes {10, 20, 110, 70}.
    // Without an answer all are 0.
    return {x, y, x + width, y + height};
}

std::vector<Element> Element::Children() const
{
    return ToElements(Ask(program_, path_, "Accessible", "GetChildren"));
}

Element Element::Parent() const
{
    const Answer pair = GetProperty(program_, path_, "Accessible", "Parent");
    const char* program = nullptr;
    const char* path = nullptr;
    if (pair)
        g_variant_get(pair.get(), "(&s&o)", &program, &path);
    return path ? ToElement(program, path) : Element();
}

Element Element::Window() const
{
    Element around = *this;
    // A frame is its own window. If no frame is found on the way up, the parent at the top is
    // none, which ends the loop and is returned.
    while (around && around.Role() != "frame")
        around = around.Parent();
    return around;
}

Element Element::Selected() const
{
    // 0 asks for the first of the selected children, not for the first child.
    const Answer answer = Ask(program_, path_, "Selection", "GetSelectedChild", g_variant_new("(i)", 0));
    const char* program = nullptr;
    const char* path = nullptr;
    if (answer)
        g_variant_get(answer.get(), "((&s&o))", &program, &path);
    return path ? ToElement(program, path) : Element();
}

std::vector<std::string> Element::Actions() const
{
    std::vector<std::string> actions;
    const Answer answer = Ask(program_, path_, "Action", "GetActions");
    if (!answer)
        return actions;
    GVariantIter* rows = nullptr;
    g_variant_get(answer.get(), "(a(sss))", &rows);
    const char* name = nullptr;
    // Only the first string of each row is kept. The order matters, since Do passes the position
    // in this list on to the program.
    while (g_variant_iter_next(rows, "(&s&s&s)", &name, nullptr, nullptr))
        actions.push_back(name);
    g_variant_iter_free(rows);
    return actions;
}

bool Element::Do(const std::string& action)
{
    // The program takes an index, not a name, so the list is asked for first. An action that is
    // not offered gives false, as does one that the program refuses.
    const std::vector<std::string> actions = Actions();
    for (std::size_t i = 0; i < actions.size(); ++i)
        if (actions[i] == action)
            return IsTrue(Ask(program_, path_, "Action", "DoAction", g_variant_new("(i)", static_cast<int>(i))));
    return false;
}

bool Element::SetText(const std::string& text)
{
    return IsTrue(Ask(program_, path_, "EditableText", "SetTextContents", g_variant_new("(s)", text.c_str())));
}

bool Element::SetValue(double value)
{
    if (!Bus() || path_.empty())
        return false;
    // Setting returns no value, so any reply at all means that the program accepted it; an error
    // gives null.
    return Call(Bus(), program_, path_, "org.freedesktop.DBus.Properties", "Set",
                g_variant_new("(ssv)", "org.a11y.atspi.Value", "CurrentValue", g_variant_new_double(value))) != nullptr;
}

bool Element::TakeFocus()
{
    return IsTrue(Ask(program_, path_, "Component", "GrabFocus"));
}

namespace {

// The program itself searches; asking for every control would take seconds.
GVariant* MakeSearch(const std::vector<gint32>& states, GVariant* attributes)
{
    const int how = g_variant_n_children(attributes) ? ATSPI_Collection_MATCH_ANY : ATSPI_Collection_MATCH_ALL;
    // ALL of an empty set holds for every control, so the empty roles and interfaces below exclude
    // nothing.
    constexpr int kAll = ATSPI_Collection_MATCH_ALL;
    GVariant* const all_states =
        g_variant_new_fixed_array(G_VARIANT_TYPE_INT32, states.data(), states.size(), sizeof(gint32));
    GVariant* const roles = g_variant_new_array(G_VARIANT_TYPE_INT32, nullptr, 0);
    GVariant* const interfaces = g_variant_new_array(G_VARIANT_TYPE_STRING, nullptr, 0);
    // The parts are floating and pass into the rule, and the rule into the result, so nothing is
    // freed here. FALSE means that the rule is not inverted.
    GVariant* const rule = g_variant_new("(@aii@a{ss}i@aii@asib)", all_states, kAll, attributes, how, roles, kAll,
                                         interfaces, kAll, FALSE);
    // The 0 sets no limit to the number of matches, and TRUE searches all levels below, not just
    // the children.
    return g_variant_new("(@(aiia{ss}iaiiasib)uib)", rule, ATSPI_Collection_SORT_ORDER_CANONICAL, 0, TRUE);
}

} // namespace

std::vector<Element> Element::FindAll(const std::string& name) const
{
    // The layout's name is matched as the attribute "id" of a control.
    GVariant* const id = g_variant_new_dict_entry(g_variant_new_string("id"), g_variant_new_string(name.c_str()));
    GVariant* const attributes = g_variant_new_array(G_VARIANT_TYPE("{ss}"), &id, 1);
    return ToElements(Ask(program_, path_, "Collection", "GetMatches", MakeSearch({}, attributes)));
}

std::vector<Element> Element::FindWith(int state) const
{
    GVariant* const any = g_variant_new_array(G_VARIANT_TYPE("{ss}"), nullptr, 0);
    // The same two words of bits as in Has, with only the first in use: state must be below 32, as
    // both states asked for here are.
    return ToElements(Ask(program_, path_, "Collection", "GetMatches", MakeSearch({1 << state, 0}, any)));
}

std::vector<Element> Element::FindShowing() const
{
    return FindWith(ATSPI_STATE_SHOWING);
}

Element Element::FindFocused() const
{
    const std::vector<Element> found = FindWith(ATSPI_STATE_FOCUSED);
    return found.empty() ? Element() : found.front();
}

std::vector<Element> ScreenReader::Windows() const
{
    std::vector<Element> windows;
    // The root's children are the programs, and theirs are the windows.
    for (const Element& program : Element("org.a11y.atspi.Registry", "/org/a11y/atspi/accessible/root").Children())
        for (Element& window : program.Children())
            windows.push_back(std::move(window));
    return windows;
}

Element ScreenReader::FindNow(const std::string& name) const
{
    Element hidden;
    for (const Element& window : Windows())
        for (Element& element : window.FindAll(name)) {
            // The first visible match wins over hidden ones in earlier windows. With none visible,
            // the last hidden one is returned, and with no match at all an empty Element.
            if (element.Has("visible"))
                return element;
            hidden = std::move(element);
        }
    return hidden;
}

Element ScreenReader::Find(const std::string& name, int milliseconds) const
{
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
    do {
        // FindNow also returns hidden controls, hence the second look. At least one search is
        // made, even with 0 milliseconds, and one that has begun is finished after the deadline.
        if (Element element = FindNow(name); element.Has("visible"))
            return element;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    } while (std::chrono::steady_clock::now() < deadline);
    return {};
}

Element ScreenReader::Focused() const
{
    for (const Element& window : Windows())
        if (Element element = window.FindFocused())
            return element;
    return {};
}

std::string ScreenReader::Tree() const
{
    std::string tree;
    for (const Element& window : Windows())
        Write(window, 0, tree);
    return tree;
}

// ---- Listening

Listener::Listener() : bus_(ConnectToAccessibility().release()), context_(g_main_context_new())
{
    // Programs may keep events to themselves until the registry knows of a listener for them.
    for (const char* event : {"object:state-changed", "object:property-change:accessible-name"})
        Call(bus_, "org.a11y.atspi.Registry", "/org/a11y/atspi/registry", "org.a11y.atspi.Registry", "RegisterEvent",
             g_variant_new("(s)", event));
    const auto hear = [](GDBusConnection*, const char* program, const char* path, const char*, const char*,
                         GVariant* event, gpointer data) {
        const char* state = nullptr;
        gint32 holds = 0;
        // The signal starts with a detail and a number: for a state, its name and 1 or 0; for a
        // new name, "accessible-name", where the number says nothing.
        g_variant_get_child(event, 0, "&s", &state);
        g_variant_get_child(event, 1, "i", &holds);
        Change change{{program, path}, state, holds != 0, {}};
        // The words are fetched at once, since a notification may be gone when a test asks. These
        // questions go over Bus, not over bus_.
        if (change.state == "showing" && change.holds && change.element.Role() == "notification")
            for (const Element& label : change.element.Children())
                change.words += label.Name();
        static_cast<Listener*>(data)->changes_.push_back(std::move(change));
    };
    // Signals are delivered to the context that is the thread's default at the time of
    // subscribing. So hear runs only when Wait or the destructor iterates context_, in that same
    // thread, and changes_ needs no lock.
    g_main_context_push_thread_default(context_);
    subscription_ = g_dbus_connection_signal_subscribe(bus_, nullptr, "org.a11y.atspi.Event.Object", nullptr, nullptr,
                                                       nullptr, G_DBUS_SIGNAL_FLAGS_NONE, hear, this, nullptr);
    g_main_context_pop_thread_default(context_);
}

Listener::~Listener()
{
    g_dbus_connection_signal_unsubscribe(bus_, subscription_);
    // Deliveries already queued carry a pointer to this object, so they are worked off while it
    // still exists.
    while (g_main_context_iteration(context_, FALSE)) {
    }
    g_main_context_unref(context_);
    // Leaving the bus is what tells others that this listener is gone. The connection is its own,
    // so the one in Bus stays open.
    g_dbus_connection_close_sync(bus_, nullptr, nullptr);
    g_object_unref(bus_);
}

bool Listener::Wait(const std::function<bool(const Change&)>& wanted, int milliseconds)
{
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
    do {
        while (g_main_context_iteration(context_, FALSE)) {
        }
        // Nothing is ever removed from changes_, so a change that came before this call counts
        // too, and one change can satisfy several waits.
        if (std::ranges::any_of(changes_, wanted))
            return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    } while (std::chrono::steady_clock::now() < deadline);
    return false;
}

bool Listener::Hears(const std::string& words, int milliseconds)
{
    // Changes other than notifications have no words, so they match only an empty search text.
    return Wait([&](const Change& change) { return change.words.find(words) != std::string::npos; }, milliseconds);
}

bool Listener::Hears(const Element& element, const std::string& state, bool holds, int milliseconds)
{
    return Wait(
        [&](const Change& change) {
            return change.element == element && change.state == state && change.holds == holds;
        },
        milliseconds);
}

bool Listener::HearsNewName(const Element& element, int milliseconds)
{
    // Name changes are stored in the same list as states, with holds false because their number is
    // 0.
    return Hears(element, "accessible-name", false, milliseconds);
}

} // namespace desktop
