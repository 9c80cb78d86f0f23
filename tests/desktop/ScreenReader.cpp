#include "tests/desktop/ScreenReader.h"

#include <atspi/atspi.h>

#include <chrono>
#include <thread>
#include <utility>

namespace desktop {

namespace {

std::string Take(char* text)
{
    std::string taken = text ? text : "";
    g_free(text);
    return taken;
}

template <typename Object>
std::shared_ptr<Object> Own(Object* object)
{
    return {object, [](Object* owned) {
                if (owned)
                    g_object_unref(owned);
            }};
}

void Write(const Element& element, int depth, std::string& tree)
{
    tree += std::string(static_cast<std::size_t>(depth) * 2, ' ') + element.Role() + " \"" + element.Name() + "\"" +
            (element.Has("showing") ? "" : " hidden") + "\n";
    for (const Element& child : element.Children())
        Write(child, depth + 1, tree);
}

} // namespace

Element::Element(AtspiAccessible* accessible) : accessible_(Own(accessible))
{
    if (!accessible)
        accessible_.reset();
}

std::string Element::Name() const
{
    return accessible_ ? Take(atspi_accessible_get_name(accessible_.get(), nullptr)) : "";
}

std::string Element::Role() const
{
    return accessible_ ? Take(atspi_accessible_get_role_name(accessible_.get(), nullptr)) : "";
}

std::string Element::Description() const
{
    return accessible_ ? Take(atspi_accessible_get_description(accessible_.get(), nullptr)) : "";
}

std::string Element::Text() const
{
    const auto text = Own(accessible_ ? atspi_accessible_get_text_iface(accessible_.get()) : nullptr);
    return text ? Take(atspi_text_get_text(text.get(), 0, -1, nullptr)) : "";
}

double Element::Value() const
{
    const auto value = Own(accessible_ ? atspi_accessible_get_value_iface(accessible_.get()) : nullptr);
    return value ? atspi_value_get_current_value(value.get(), nullptr) : 0;
}

bool Element::Has(const std::string& state) const
{
    static auto* const type = static_cast<GEnumClass*>(g_type_class_ref(ATSPI_TYPE_STATE_TYPE));
    const GEnumValue* value = g_enum_get_value_by_nick(type, state.c_str());
    const auto states = Own(accessible_ ? atspi_accessible_get_state_set(accessible_.get()) : nullptr);
    return value && states && atspi_state_set_contains(states.get(), static_cast<AtspiStateType>(value->value));
}

RECT Element::Place() const
{
    const auto component = Own(accessible_ ? atspi_accessible_get_component_iface(accessible_.get()) : nullptr);
    AtspiRect* extents =
        component ? atspi_component_get_extents(component.get(), ATSPI_COORD_TYPE_SCREEN, nullptr) : nullptr;
    if (!extents)
        return {};
    const RECT place{extents->x, extents->y, extents->x + extents->width, extents->y + extents->height};
    g_free(extents);
    return place;
}

std::vector<Element> Element::Children() const
{
    std::vector<Element> children;
    const int count = accessible_ ? atspi_accessible_get_child_count(accessible_.get(), nullptr) : 0;
    for (int i = 0; i < count; ++i)
        if (Element child(atspi_accessible_get_child_at_index(accessible_.get(), i, nullptr)); child)
            children.push_back(std::move(child));
    return children;
}

Element Element::Parent() const
{
    return Element(accessible_ ? atspi_accessible_get_parent(accessible_.get(), nullptr) : nullptr);
}

Element Element::Selected() const
{
    const auto selection = Own(accessible_ ? atspi_accessible_get_selection_iface(accessible_.get()) : nullptr);
    return Element(selection ? atspi_selection_get_selected_child(selection.get(), 0, nullptr) : nullptr);
}

std::vector<std::string> Element::Actions() const
{
    std::vector<std::string> actions;
    const auto iface = Own(accessible_ ? atspi_accessible_get_action_iface(accessible_.get()) : nullptr);
    const int count = iface ? atspi_action_get_n_actions(iface.get(), nullptr) : 0;
    for (int i = 0; i < count; ++i)
        actions.push_back(Take(atspi_action_get_action_name(iface.get(), i, nullptr)));
    return actions;
}

bool Element::Do(const std::string& action)
{
    const std::vector<std::string> actions = Actions();
    for (std::size_t i = 0; i < actions.size(); ++i)
        if (actions[i] == action) {
            const auto iface = Own(atspi_accessible_get_action_iface(accessible_.get()));
            return atspi_action_do_action(iface.get(), static_cast<int>(i), nullptr);
        }
    return false;
}

bool Element::SetText(const std::string& text)
{
    const auto iface = Own(accessible_ ? atspi_accessible_get_editable_text_iface(accessible_.get()) : nullptr);
    return iface && atspi_editable_text_set_text_contents(iface.get(), text.c_str(), nullptr);
}

bool Element::SetValue(double value)
{
    const auto iface = Own(accessible_ ? atspi_accessible_get_value_iface(accessible_.get()) : nullptr);
    return iface && atspi_value_set_current_value(iface.get(), value, nullptr);
}

bool Element::TakeFocus()
{
    const auto iface = Own(accessible_ ? atspi_accessible_get_component_iface(accessible_.get()) : nullptr);
    return iface && atspi_component_grab_focus(iface.get(), nullptr);
}

ScreenReader::ScreenReader()
{
    atspi_init();
    // What is asked is asked anew: nothing listens for changes here.
    atspi_accessible_set_cache_mask(Own(atspi_get_desktop(0)).get(), ATSPI_CACHE_NONE);
}

std::vector<Element> ScreenReader::Windows() const
{
    std::vector<Element> windows;
    for (const Element& program : Element(atspi_get_desktop(0)).Children())
        for (Element& window : program.Children())
            windows.push_back(std::move(window));
    return windows;
}

Element ScreenReader::FindNow(const std::string& name) const
{
    // The program itself searches; asking for every control would take seconds.
    GHashTable* attributes = g_hash_table_new(g_str_hash, g_str_equal);
    g_hash_table_insert(attributes, const_cast<char*>("id"), const_cast<char*>(name.c_str()));
    const auto rule =
        Own(atspi_match_rule_new(nullptr, ATSPI_Collection_MATCH_ALL, attributes, ATSPI_Collection_MATCH_ALL, nullptr,
                                 ATSPI_Collection_MATCH_ALL, nullptr, ATSPI_Collection_MATCH_ALL, FALSE));
    g_hash_table_unref(attributes);

    Element hidden;
    for (const Element& window : Windows()) {
        const auto collection = Own(atspi_accessible_get_collection_iface(window.accessible_.get()));
        GArray* matches = collection
                              ? atspi_collection_get_matches(collection.get(), rule.get(),
                                                             ATSPI_Collection_SORT_ORDER_CANONICAL, 0, TRUE, nullptr)
                              : nullptr;
        if (!matches)
            continue;
        std::vector<Element> found;
        for (guint i = 0; i < matches->len; ++i)
            found.emplace_back(g_array_index(matches, AtspiAccessible*, i));
        g_array_free(matches, TRUE);
        for (Element& element : found) {
            if (element.Has("showing"))
                return element;
            hidden = std::move(element);
        }
    }
    return hidden;
}

Element ScreenReader::Find(const std::string& name, int milliseconds) const
{
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
    do {
        if (Element element = FindNow(name); element.Has("showing"))
            return element;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    } while (std::chrono::steady_clock::now() < deadline);
    return {};
}

std::string ScreenReader::Tree() const
{
    std::string tree;
    for (const Element& window : Windows())
        Write(window, 0, tree);
    return tree;
}

} // namespace desktop
