/*
 * Lets ATK objects answer from an AccessibleNode. MakeAccessible picks or registers a class for
 * the wanted interfaces, creates an object of it and gives it the node; calls from the library
 * then arrive in the plain functions here, which ask the node and convert strings, ranges,
 * coordinates and references. ReleaseAccessible deletes the node at once, while the object itself
 * lives for as long as somebody holds a reference. That is why a missing node is an ordinary case,
 * answered with an empty or neutral value.
 */
#include "uikit/automation/Accessible.h"

#include <algorithm>
#include <array>
#include <cwctype>
#include <string>
#include <utility>

#include "uikit/core/TextUtil.h"

// A class of the accessibility library whose objects ask an AccessibleNode. The library calls plain functions with its
// own object first, so that each of them begins by finding the node; without one there is nothing to tell.
namespace ui {

namespace {

// The library's object must stay the first member, as pointers to it are cast to this type and
// back. GObject allocates the memory and runs no constructors, so the other members are plain
// pointers, both owned by the object.
struct Accessible {
    AtkObject object;
    AccessibleNode* node;
    std::string* text; // what the library only borrows
};

// Each class registered here has the same parent, so one variable serves them although it is set
// again for each.
gpointer parent_class = nullptr;

// An interface pointer such as AtkText* is the address of the object itself, so the same cast
// serves them all.
template <typename Object>
AccessibleNode* NodeOf(Object* object)
{
    return reinterpret_cast<Accessible*>(object)->node;
}

// The result holds until the next text is lent by the same object: name and description share one
// string.
template <typename Object>
const char* Lend(Object* object, const std::wstring& text)
{
    std::string& lent = *reinterpret_cast<Accessible*>(object)->text;
    lent = TextUtil::UnicodeToMBCS(text);
    return lent.c_str();
}

// For results that the caller frees with g_free.
char* Copy(const std::wstring& text)
{
    return g_strdup(TextUtil::UnicodeToMBCS(text).c_str());
}

// Functions with "ref" in their name give the caller a reference to drop later. Without one of its
// own, the caller would drop the one that the node's side lives by.
AtkObject* WithReference(AtkObject* object)
{
    return object ? ATK_OBJECT(g_object_ref(object)) : nullptr;
}

// ---- Every object

const char* GetName(AtkObject* object)
{
    const AccessibleNode* node = NodeOf(object);
    return node ? Lend(object, node->GetName()) : nullptr;
}

const char* GetDescription(AtkObject* object)
{
    const AccessibleNode* node = NodeOf(object);
    return node ? Lend(object, node->GetDescription()) : nullptr;
}

AtkObject* GetParent(AtkObject* object)
{
    const AccessibleNode* node = NodeOf(object);
    // Passed on without a reference, since the library only borrows a parent.
    return node ? node->GetParent() : nullptr;
}

int GetChildCount(AtkObject* object)
{
    const AccessibleNode* node = NodeOf(object);
    return node ? node->GetChildCount() : 0;
}

AtkObject* RefChild(AtkObject* object, int index)
{
    const AccessibleNode* node = NodeOf(object);
    return node ? WithReference(node->GetChild(index)) : nullptr;
}

int GetIndexInParent(AtkObject* object)
{
    const AccessibleNode* node = NodeOf(object);
    return node ? node->GetIndexInParent() : -1;
}

AtkRole GetRole(AtkObject* object)
{
    const AccessibleNode* node = NodeOf(object);
    return node ? node->GetRole() : ATK_ROLE_INVALID;
}

// The set is new and belongs to the caller. An object that has lost its node is defunct and
// nothing else, which tells a program that still holds it to let it go.
AtkStateSet* RefStates(AtkObject* object)
{
    AtkStateSet* states = atk_state_set_new();
    if (const AccessibleNode* node = NodeOf(object)) {
        for (const AtkStateType state : node->GetStates())
            atk_state_set_add_state(states, state);
    } else {
        atk_state_set_add_state(states, ATK_STATE_DEFUNCT);
    }
    return states;
}

// By its id a test finds a control without asking for all of them.
AtkAttributeSet* GetAttributes(AtkObject* object)
{
    const AccessibleNode* node = NodeOf(object);
    if (!node || node->GetId().empty())
        return nullptr;
    // The caller frees the list with its names and values, so even the constant name is copied.
    auto* attribute = g_new(AtkAttribute, 1);
    *attribute = {g_strdup("id"), Copy(node->GetId())};
    return g_slist_prepend(nullptr, attribute);
}

void Finalize(GObject* object)
{
    auto* accessible = reinterpret_cast<Accessible*>(object);
    // The node is null here if ReleaseAccessible came first, and deleting null does nothing. The
    // parent's part is taken down last.
    delete accessible->node;
    delete accessible->text;
    G_OBJECT_CLASS(parent_class)->finalize(object);
}

void InitClass(gpointer type_class, gpointer)
{
    parent_class = g_type_class_peek_parent(type_class);
    G_OBJECT_CLASS(type_class)->finalize = Finalize;
    AtkObjectClass* atk = ATK_OBJECT_CLASS(type_class);
    atk->get_name = GetName;
    atk->get_description = GetDescription;
    atk->get_parent = GetParent;
    atk->get_n_children = GetChildCount;
    atk->ref_child = RefChild;
    atk->get_index_in_parent = GetIndexInParent;
    atk->get_role = GetRole;
    atk->ref_state_set = RefStates;
    atk->get_attributes = GetAttributes;
}

void InitInstance(GTypeInstance* instance, gpointer)
{
    // The memory comes zeroed, so the node stays null until MakeAccessible sets it.
    reinterpret_cast<Accessible*>(instance)->text = new std::string;
}

// ---- Place on the screen

// Where the coordinates that an assistive program uses begin.
CPoint OriginOf(AtkObject* object, AtkCoordType type)
{
    // For screen coordinates no base is chosen and the origin is 0, 0. The same comes out when
    // there is no parent, or when the way up meets no frame.
    AtkObject* base = type == ATK_XY_PARENT ? GetParent(object) : nullptr;
    // An object that is a frame itself is its own base.
    if (type == ATK_XY_WINDOW)
        for (base = object; base && GetRole(base) != ATK_ROLE_FRAME;)
            base = GetParent(base);
    const AccessibleNode* node = base ? NodeOf(base) : nullptr;
    return node ? node->GetBounds().GetTopLeft() : CPoint();
}

void GetExtents(AtkComponent* component, int* x, int* y, int* width, int* height, AtkCoordType type)
{
    const AccessibleNode* node = NodeOf(component);
    UiRect bounds = node ? node->GetBounds() : UiRect();
    const CPoint origin = OriginOf(ATK_OBJECT(component), type);
    // From the screen to the asked origin: a left edge at 130 in a frame that begins at 100
    // becomes 30. Size is not touched.
    bounds.Offset(-origin.x, -origin.y);
    *x = bounds.left;
    *y = bounds.top;
    *width = bounds.GetWidth();
    *height = bounds.GetHeight();
}

AtkObject* RefChildAt(AtkComponent* component, int x, int y, AtkCoordType type)
{
    const AccessibleNode* node = NodeOf(component);
    // The way back: 30 in a frame that begins at 100 is 130 on the screen, where the node looks
    // for its child.
    const CPoint point = CPoint(x, y) + OriginOf(ATK_OBJECT(component), type);
    return node ? WithReference(node->GetChildAt(point)) : nullptr;
}

gboolean TakeFocus(AtkComponent* component)
{
    if (AccessibleNode* node = NodeOf(component))
        node->TakeFocus();
    return TRUE;
}

void InitComponent(gpointer type_interface, gpointer)
{
    auto* component = static_cast<AtkComponentIface*>(type_interface);
    component->get_extents = GetExtents;
    component->ref_accessible_at_point = RefChildAt;
    component->grab_focus = TakeFocus;
}

// ---- Actions

const char* ActionAt(AtkAction* action, int index)
{
    // Only the list is a copy; the names in it are handed out and used after it is gone, so a node
    // must give strings that last, such as literals.
    const AccessibleNode* node = NodeOf(action);
    const std::vector<const char*> actions = node ? node->GetActions() : std::vector<const char*>();
    return index >= 0 && index < static_cast<int>(actions.size()) ? actions[static_cast<std::size_t>(index)] : nullptr;
}

// An action may open a dialog that runs a loop of its own; the assistive program gets its answer first.
gboolean DoAction(AtkAction* action, int index)
{
    const char* name = ActionAt(action, index);
    // A wrong index is refused now, while the caller can still be told.
    if (!name)
        return FALSE;
    // What the later call needs. The reference taken below keeps the object alive until then,
    // though not its node.
    struct Call {
        AtkAction* action;
        const char* name;
    };
    const auto run = [](gpointer data) -> gboolean {
        const auto* call = static_cast<Call*>(data);
        // The node is looked up again, as it may have been released since the action was asked
        // for.
        if (AccessibleNode* node = NodeOf(call->action))
            node->DoAction(call->name);
        return G_SOURCE_REMOVE;
    };
    // Runs when the source goes away, whether or not the action ran, so that the reference is
    // dropped in either case.
    const auto end = [](gpointer data) {
        const auto* call = static_cast<Call*>(data);
        g_object_unref(call->action);
        delete call;
    };
    // Default priority puts the action among ordinary events and does not make it wait for the
    // loop to be idle.
    g_idle_add_full(G_PRIORITY_DEFAULT, run, new Call{ATK_ACTION(g_object_ref(action)), name}, end);
    return TRUE;
}

void InitActions(gpointer type_interface, gpointer)
{
    auto* action = static_cast<AtkActionIface*>(type_interface);
    action->do_action = DoAction;
    action->get_name = ActionAt;
    action->get_localized_name = ActionAt; // the one that travels over the bus
    // Counts the same list that ActionAt looks in, so that each index below the count has a name.
    action->get_n_actions = [](AtkAction* object) {
        const AccessibleNode* node = NodeOf(object);
        return node ? static_cast<int>(node->GetActions().size()) : 0;
    };
}

// ---- Texts

std::wstring TextOf(AtkText* text)
{
    const AccessibleNode* node = NodeOf(text);
    return node ? node->GetText() : std::wstring();
}

// A negative end means the end of the text. Other places are moved into range, the start first
// because the end may not lie before it: in a text of 5, from 2 to 9 gives the 3 letters from 2 to
// 5.
char* GetText(AtkText* object, int start, int end)
{
    const std::wstring text = TextOf(object);
    const int length = static_cast<int>(text.size());
    start = std::clamp(start, 0, length);
    end = end < 0 ? length : std::clamp(end, start, length);
    return Copy(text.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(end - start)));
}

// The letter, the word with what follows it, or the line around a place.
char* GetStringAt(AtkText* object, int offset, AtkTextGranularity granularity, int* start, int* end)
{
    const std::wstring text = TextOf(object);
    const int length = static_cast<int>(text.size());
    // Whether a new piece begins at a place, judged by the character before it, so the place must
    // be at least 1. A word begins where a letter follows a space; a line begins after \r, which
    // thus belongs to the line it ends. Granularities other than letter and word count as line.
    const auto begins = [&](int place) {
        const wchar_t before = text[static_cast<std::size_t>(place - 1)];
        if (granularity == ATK_TEXT_GRANULARITY_WORD)
            return std::iswspace(static_cast<wint_t>(before)) &&
                   !std::iswspace(static_cast<wint_t>(text[static_cast<std::size_t>(place)]));
        return granularity == ATK_TEXT_GRANULARITY_CHAR || before == L'\r';
    };
    *start = std::clamp(offset, 0, length);
    *end = std::min(*start + 1, length);
    // At offset 1 in "ab cd" the word goes back to 0 and forward to 3, giving "ab " with its
    // space. At the very end, offset 5, the start steps back at least once and the piece is "cd".
    // An empty text leaves both at 0.
    while (*start > 0 && (*start == length || !begins(*start)))
        --*start;
    while (*end < length && !begins(*end))
        ++*end;
    return GetText(object, *start, *end);
}

char* GetTextAt(AtkText* object, int offset, AtkTextBoundary boundary, int* start, int* end)
{
    // The older way of asking, turned into the newer one. Start and end of a word are not told
    // apart, and what is neither letter nor word gives the line.
    const bool is_word = boundary == ATK_TEXT_BOUNDARY_WORD_START || boundary == ATK_TEXT_BOUNDARY_WORD_END;
    return GetStringAt(object, offset,
                       boundary == ATK_TEXT_BOUNDARY_CHAR ? ATK_TEXT_GRANULARITY_CHAR
                       : is_word                          ? ATK_TEXT_GRANULARITY_WORD
                                                          : ATK_TEXT_GRANULARITY_LINE,
                       start, end);
}

AccessibleNode::Selection SelectionOf(AtkText* text)
{
    const AccessibleNode* node = NodeOf(text);
    return node ? node->GetSelection() : AccessibleNode::Selection();
}

gboolean SelectText(AtkText* text, int start, int end)
{
    if (AccessibleNode* node = NodeOf(text))
        node->Select({start, end});
    return TRUE;
}

// There is one selection at most, the number 0.
void InitTextSelection(AtkTextIface* text)
{
    text->get_caret_offset = [](AtkText* object) {
        const AccessibleNode* node = NodeOf(object);
        return node ? node->GetCaret() : 0;
    };
    // The caret is a selection without length, so moving it also drops what was selected.
    text->set_caret_offset = [](AtkText* object, int place) { return SelectText(object, place, place); };
    // A selection without length is only the caret and does not count.
    text->get_n_selections = [](AtkText* object) {
        const AccessibleNode::Selection selection = SelectionOf(object);
        return selection.start == selection.end ? 0 : 1;
    };
    text->get_selection = [](AtkText* object, int, int* start, int* end) {
        const AccessibleNode::Selection selection = SelectionOf(object);
        *start = selection.start;
        *end = selection.end;
        return GetText(object, *start, *end);
    };
    // Adding replaces the selection there is, as a node holds just one.
    text->add_selection = SelectText;
    text->set_selection = [](AtkText* object, int, int start, int end) { return SelectText(object, start, end); };
    // The caret stays where the selection ended.
    text->remove_selection = [](AtkText* object, int) {
        const int end = SelectionOf(object).end;
        return SelectText(object, end, end);
    };
}

void InitText(gpointer type_interface, gpointer)
{
    auto* text = static_cast<AtkTextIface*>(type_interface);
    text->get_text = GetText;
    text->get_string_at_offset = GetStringAt;
    text->get_text_at_offset = GetTextAt;
    InitTextSelection(text);
    // Counts wide characters, the same unit in which the offsets of the other text functions are
    // taken.
    text->get_character_count = [](AtkText* object) { return static_cast<int>(TextOf(object).size()); };
    text->get_character_at_offset = [](AtkText* object, int offset) -> gunichar {
        const std::wstring all = TextOf(object);
        return offset >= 0 && offset < static_cast<int>(all.size())
                   ? static_cast<gunichar>(all[static_cast<std::size_t>(offset)])
                   : 0;
    };
}

void InsertText(AtkEditableText* object, const char* added, int bytes, int* position)
{
    AccessibleNode* node = NodeOf(object);
    if (!node)
        return;
    // A node only takes a whole text, so an edit fetches it, changes the copy and sets it again.
    std::wstring text = node->GetTextToEdit();
    // A negative count means that the text ends at its zero; otherwise it counts bytes, not
    // letters.
    const std::wstring wide = TextUtil::MBCSToUnicode(
        bytes < 0 ? std::string_view(added) : std::string_view(added, static_cast<std::size_t>(bytes)));
    // In "abc", position 9 becomes 3; after adding "de" the caller gets 5 back, the place behind
    // what was added.
    const auto place = static_cast<std::size_t>(std::clamp(*position, 0, static_cast<int>(text.size())));
    node->SetText(text.insert(place, wide));
    *position = static_cast<int>(place + wide.size());
}

void DeleteText(AtkEditableText* object, int start, int end)
{
    AccessibleNode* node = NodeOf(object);
    if (!node)
        return;
    std::wstring text = node->GetTextToEdit();
    const int length = static_cast<int>(text.size());
    start = std::clamp(start, 0, length);
    // The same rules as for reading a range. With 5 letters, from 4 to 2 becomes 4 to 4 and
    // nothing is erased.
    end = end < 0 ? length : std::clamp(end, start, length);
    node->SetText(text.erase(static_cast<std::size_t>(start), static_cast<std::size_t>(end - start)));
}

void InitEditableText(gpointer type_interface, gpointer)
{
    auto* text = static_cast<AtkEditableTextIface*>(type_interface);
    text->insert_text = InsertText;
    text->delete_text = DeleteText;
    text->set_text_contents = [](AtkEditableText* object, const char* contents) {
        if (AccessibleNode* node = NodeOf(object))
            node->SetText(TextUtil::MBCSToUnicode(contents));
    };
}

// ---- Values

void InitValue(gpointer type_interface, gpointer)
{
    auto* value = static_cast<AtkValueIface*>(type_interface);
    value->get_value_and_text = [](AtkValue* object, double* now, char** text) {
        const AccessibleNode* node = NodeOf(object);
        *now = node ? node->GetRange().value : 0;
        // Values have no words of their own, and the caller must not be left with a pointer that
        // was not set.
        if (text)
            *text = nullptr;
    };
    value->get_range = [](AtkValue* object) {
        const AccessibleNode* node = NodeOf(object);
        const AccessibleNode::Range range = node ? node->GetRange() : AccessibleNode::Range();
        // The caller owns the new range; the last argument, a description, is left out.
        return atk_range_new(range.low, range.high, nullptr);
    };
    value->set_value = [](AtkValue* object, double wanted) {
        if (AccessibleNode* node = NodeOf(object))
            node->SetRangeValue(wanted);
    };
}

// ---- Selections: one child at most

AtkObject* SelectedOf(AtkSelection* selection)
{
    const AccessibleNode* node = NodeOf(selection);
    return node ? node->GetSelected() : nullptr;
}

void InitSelection(gpointer type_interface, gpointer)
{
    auto* selection = static_cast<AtkSelectionIface*>(type_interface);
    selection->get_selection_count = [](AtkSelection* object) { return SelectedOf(object) ? 1 : 0; };
    selection->ref_selection = [](AtkSelection* object, int index) -> AtkObject* {
        return index == 0 ? WithReference(SelectedOf(object)) : nullptr;
    };
    selection->is_child_selected = [](AtkSelection* object, int index) -> gboolean {
        // Compares addresses, so a node must give the same object for a child whether it is asked
        // by index or by selection. The check for null keeps a missing child from matching a
        // missing selection.
        const AccessibleNode* node = NodeOf(object);
        return node && node->GetSelected() && node->GetSelected() == node->GetChild(index);
    };
    selection->add_selection = [](AtkSelection* object, int index) -> gboolean {
        AccessibleNode* node = NodeOf(object);
        return node && node->SelectChild(index);
    };
}

// One class for each combination of interfaces, because the library reads them from an object's class.
GType TypeWith(unsigned interfaces)
{
    // Six kinds can be combined, which makes 2^6 = 64 classes. The combination is the index, so it
    // must stay below 64, and a seventh kind needs a larger table.
    static std::array<GType, 64> types{};
    GType& type = types[interfaces];
    // A class can be registered only once under its name and stays for as long as the program
    // runs, so the first one made is used again.
    if (type)
        return type;
    // The class itself gets no new members, so it keeps the size of its parent's; only the objects
    // are larger.
    GTypeQuery base;
    g_type_query(ATK_TYPE_OBJECT, &base);
    const GTypeInfo info = {static_cast<guint16>(base.class_size),
                            nullptr,
                            nullptr,
                            InitClass,
                            nullptr,
                            nullptr,
                            sizeof(Accessible),
                            0,
                            InitInstance,
                            nullptr};
    // The number makes the name unique, as the type system requires.
    const std::string name = "VemoAccessible" + std::to_string(interfaces);
    type = g_type_register_static(ATK_TYPE_OBJECT, name.c_str(), &info, GTypeFlags(0));

    // Interfaces are added right after registering, before the first object is made, since the
    // class is set up with them then.
    const auto add = [&type](GType interface_type, GInterfaceInitFunc init) {
        const GInterfaceInfo interface_info = {init, nullptr, nullptr};
        g_type_add_interface_static(type, interface_type, &interface_info);
    };
    add(ATK_TYPE_COMPONENT, InitComponent);
    if (interfaces & kHasActions)
        add(ATK_TYPE_ACTION, InitActions);
    if (interfaces & kHasText)
        add(ATK_TYPE_TEXT, InitText);
    if (interfaces & kHasEditableText)
        add(ATK_TYPE_EDITABLE_TEXT, InitEditableText);
    if (interfaces & kHasRange)
        add(ATK_TYPE_VALUE, InitValue);
    if (interfaces & kHasSelection)
        add(ATK_TYPE_SELECTION, InitSelection);
    // There are no functions to fill in, but the interface brings the signals "activate" and
    // "deactivate", which can be emitted only on an object that has it.
    if (interfaces & kIsWindow)
        add(ATK_TYPE_WINDOW, nullptr);
    return type;
}

} // namespace

// Takes over the node and returns the first reference, which the caller gives back through
// ReleaseAccessible and not by dropping it directly, or the node would outlive what it tells about
// for as long as others hold the object.
AtkObject* MakeAccessible(std::unique_ptr<AccessibleNode> node, unsigned interfaces)
{
    auto* object = ATK_OBJECT(g_object_new(TypeWith(interfaces), nullptr));
    // The id is read while the node is still at hand here; setting it may notify listeners, who
    // find an object without a node until the next line.
    atk_object_set_accessible_id(object, TextUtil::UnicodeToMBCS(node->GetId()).c_str());
    reinterpret_cast<Accessible*>(object)->node = node.release();
    return object;
}

void ReleaseAccessible(AtkObject* object)
{
    if (!object)
        return;
    // The field is null before the node's destructor runs, so that a question asked meanwhile
    // finds no node, not one half taken down.
    delete std::exchange(reinterpret_cast<Accessible*>(object)->node, nullptr);
    // Told after the node is gone, so that who asks in return gets the defunct state from
    // RefStates, and before the reference is dropped, which may end the object.
    atk_object_notify_state_change(object, ATK_STATE_DEFUNCT, TRUE);
    g_object_unref(object);
}

} // namespace ui
