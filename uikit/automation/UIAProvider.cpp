/*
 * Answers accessibility questions about a control by casting it to its concrete class and reading
 * it, then passes the answers to the bus in ATK's terms. GetAccessible makes the ATK object on the
 * first request around a ControlNode, and from then on a call from the bus goes through that node
 * to the provider and on to the control. News travels the other way: the Raise methods emit
 * signals on the object. What listeners last heard of name, text and selection is kept in the
 * provider, so that an unchanged name, text or selection raises no signal. The provider's
 * destructor releases the object.
 */
#include "uikit/automation/UIAProvider.h"

#include "platform/window/DesktopState.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/nbase/WorkerThreads.h"
#include "uikit/automation/AccessibilityBridge.h"
#include "uikit/automation/Accessible.h"
#include "uikit/automation/UIAWindowProvider.h"
#include "uikit/controls/CheckBox.h"
#include "uikit/controls/Combo.h"
#include "uikit/controls/ListBox.h"
#include "uikit/controls/Progress.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/controls/ScrollBar.h"
#include "uikit/controls/Slider.h"
#include "uikit/controls/TreeView.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/Window.h"

namespace ui {

namespace {

// Labels, buttons and check boxes exist as plain controls and as boxes. Calls the function with whichever this is.
template <template <typename> class Template, typename Function>
bool With(Control* control, Function function)
{
    // The two instantiations are separate classes, so each needs its own cast. The function is
    // called at most once, and it has to compile for both, which is why callers pass generic
    // lambdas.
    if (auto* plain = dynamic_cast<Template<Control>*>(control)) {
        function(*plain);
        return true;
    }
    if (auto* box = dynamic_cast<Template<Box>*>(control)) {
        function(*box);
        return true;
    }
    return false;
}

} // namespace

// Null passes through, so the result of a parent or item lookup can be handed in without a test.
UIAControlProvider* ProviderOf(Control* control)
{
    return control ? control->GetUIAProvider() : nullptr;
}

// ---- Every control

std::wstring UIAControlProvider::GetId() const
{
    return control_->GetName();
}

// The words of the label win over the control's own, and the tooltip of whichever was chosen
// stands in when there are no words. A box of type List without a label therefore goes by its
// tooltip alone.
std::wstring UIAControlProvider::GetName() const
{
    Control* const named = label_ ? label_.Get() : control_;
    // A box that only holds others would repeat all of them.
    const bool has_words = named != control_ || GetControlType() != UIAControlType::List;
    const std::wstring words = has_words ? named->GetWords() : std::wstring();
    return words.empty() ? named->GetToolTipText() : words;
}

std::wstring UIAControlProvider::GetHelpText() const
{
    return control_->GetToolTipText();
}

void UIAControlProvider::SetLabelledBy(Control& label)
{
    label_ = &label;
}

// Raises the signal only on a real change: setting true twice is told once.
void UIAControlProvider::SetChosen(bool is_chosen)
{
    if (std::exchange(is_chosen_, is_chosen) != is_chosen)
        RaiseToggled(is_chosen);
}

// Focus that came from the mouse does not count here.
bool UIAControlProvider::HasKeyboardFocus() const
{
    return control_->IsFocused() && !control_->IsMouseFocused();
}

bool UIAControlProvider::IsKeyboardFocusable() const
{
    return control_->IsKeyboardEnabled();
}

bool UIAControlProvider::IsEnabled() const
{
    return control_->IsEnabled();
}

// Scrolling plays no part here: a control scrolled out of its box is still not offscreen. IsInView
// adds that test.
bool UIAControlProvider::IsOffscreen() const
{
    const Window* window = control_->GetWindow();
    return !control_->IsVisible() || !window || !platform::IsWindowOnScreen(window->GetHWND());
}

bool UIAControlProvider::IsInView() const
{
    return !control_->GetPartInSight().IsEmpty() && !IsOffscreen();
}

UiRect UIAControlProvider::GetBoundingRectangle() const
{
    // Who asks may click there, so it has to be the place that the screen shows. A layout waits for the next paint.
    const nbase::WeakFlag alive = control_->GetWeakFlag();
    // The top-level window is painted first, then the control's own window, so the pending layout
    // is done before the position is read.
    if (const Window* window = control_->GetWindow())
        for (const HWND painted : {platform::GetTopLevel(window->GetHWND()), window->GetHWND()})
            platform::UpdateWindow(painted);
    // Painting can run code that destroys the control, and with it whatever control_ points to.
    // Nothing of it may be touched before this test.
    if (alive.expired())
        return {};
    UiRect rect = control_->GetPosWithScrollOffset();
    // The position counts from the window's client area. With a client area that begins at (300,
    // 200) on the screen, a control at (10, 20) is reported at (310, 220).
    if (const Window* window = control_->GetWindow())
        rect.Offset(platform::ClientToScreen(window->GetHWND(), {}));
    return rect;
}

// Builds the id from the control's index in each box up to the root, innermost first, and ends it
// with 1 and 3. The third child of a box that is itself the root's first child gets {2, 0, 1, 3};
// the root gets {1, 3}. The id depends on position, so it changes when an earlier sibling is added
// or removed.
std::vector<int> UIAControlProvider::GetRuntimeId() const
{
    std::vector<int> id;
    for (const Control* control = control_; const Box* parent = control->GetParent(); control = parent)
        id.push_back(parent->GetItemIndex(control));
    id.insert(id.end(), {1, 3});
    return id;
}

UIAControlProvider* UIAControlProvider::Navigate(UIADirection direction) const
{
    const Box* parent = control_->GetParent();
    const auto* box = dynamic_cast<const Box*>(control_);
    const auto sibling = [this, parent](int step) -> UIAControlProvider* {
        // A control without a parent gives -1, and so does the step back from the first child at
        // index 0. Both end in nullptr before the cast to an unsigned index.
        const int index = parent ? parent->GetItemIndex(control_) + step : -1;
        return index < 0 ? nullptr : ProviderOf(parent->GetItemAt(static_cast<std::size_t>(index)));
    };
    switch (direction) {
    case UIADirection::Parent:
        return ProviderOf(control_->GetParent());
    case UIADirection::NextSibling:
        return sibling(1);
    case UIADirection::PreviousSibling:
        return sibling(-1);
    case UIADirection::FirstChild:
        return box ? ProviderOf(box->GetItemAt(0)) : nullptr;
    case UIADirection::LastChild:
        // The count is tested first because an empty box would turn -1 into a huge unsigned index.
        return box && box->GetCount() > 0 ? ProviderOf(box->GetItemAt(static_cast<std::size_t>(box->GetCount() - 1)))
                                          : nullptr;
    }
    return nullptr;
}

void UIAControlProvider::SetFocus()
{
    control_->SetFocus();
}

// ---- Labels and buttons

std::wstring UIALabelProvider::GetValue() const
{
    std::wstring text;
    // The text stays empty when the control is neither kind of label.
    With<LabelTemplate>(GetControl(), [&text](auto& label) { text = label.GetText(); });
    return text;
}

bool UIALabelProvider::SetValue(const std::wstring& text)
{
    return With<LabelTemplate>(GetControl(), [&text](auto& label) { label.SetText(text); });
}

// True means that the control is a button of either kind, whatever its activation led to.
bool UIAButtonProvider::Invoke()
{
    return With<ButtonTemplate>(GetControl(), [](auto& button) { button.Activate(); });
}

UIAControlType UIACheckBoxProvider::GetControlType() const
{
    // The empty function makes With a pure type test: only its result counts.
    const bool option = With<OptionTemplate>(GetControl(), [](auto&) {});
    return option ? UIAControlType::Option : UIAControlType::CheckBox;
}

bool UIACheckBoxProvider::Toggle()
{
    return With<CheckBoxTemplate>(GetControl(), [](auto& box) { box.Selected(!box.IsSelected(), true); });
}

bool UIACheckBoxProvider::IsToggledOn() const
{
    bool on = false;
    With<CheckBoxTemplate>(GetControl(), [&on](auto& box) { on = box.IsSelected(); });
    return on;
}

// ---- Items of lists and trees

bool UIAListBoxItemProvider::Select()
{
    auto* item = dynamic_cast<ListContainerElement*>(GetControl());
    if (!item)
        return false;
    // An item that is already selected is left alone and still counts as success, so a repeated
    // request does not run the selection again.
    if (!item->IsSelected())
        item->Selected(true, true);
    return true;
}

// The result tells whether the control is a tree node, not whether anything opened. Collapse
// answers the same way.
bool UIATreeNodeProvider::Expand()
{
    auto* node = dynamic_cast<TreeNode*>(GetControl());
    if (node)
        node->SetExpand(true);
    return node != nullptr;
}

bool UIATreeNodeProvider::Collapse()
{
    auto* node = dynamic_cast<TreeNode*>(GetControl());
    if (node)
        node->SetExpand(false);
    return node != nullptr;
}

UIAExpandState UIATreeNodeProvider::GetExpandState() const
{
    const auto* node = dynamic_cast<const TreeNode*>(GetControl());
    // A node without children is a leaf even if its expand flag is set, so GetStates does not
    // offer it as expandable.
    if (!node || node->GetChildNodeCount() == 0)
        return UIAExpandState::LeafNode;
    return node->IsExpand() ? UIAExpandState::Expanded : UIAExpandState::Collapsed;
}

// ---- Values

UIAControlType UIAProgressProvider::GetControlType() const
{
    // One provider serves both kinds, and the class of the control decides between them.
    return dynamic_cast<const Slider*>(GetControl()) ? UIAControlType::Slider : UIAControlType::ProgressBar;
}

double UIAProgressProvider::GetRangeValue() const
{
    // The unchecked cast needs a control that is a Progress or derives from it. The same holds for
    // the other static casts below, each for its own class.
    return static_cast<const Progress*>(GetControl())->GetValue();
}

bool UIAProgressProvider::SetRangeValue(double value)
{
    static_cast<Progress*>(GetControl())->SetValue(value);
    return true;
}

double UIAProgressProvider::GetMinimum() const
{
    return static_cast<const Progress*>(GetControl())->GetMinValue();
}

double UIAProgressProvider::GetMaximum() const
{
    return static_cast<const Progress*>(GetControl())->GetMaxValue();
}

double UIAScrollBarProvider::GetRangeValue() const
{
    return static_cast<double>(static_cast<const ScrollBar*>(GetControl())->GetScrollPos());
}

bool UIAScrollBarProvider::SetRangeValue(double value)
{
    // Scroll positions are whole numbers, so the fraction is cut off: 12.9 becomes 12.
    static_cast<ScrollBar*>(GetControl())->SetScrollPos(static_cast<std::int64_t>(value));
    return true;
}

// The largest position is the scroll range, so value and maximum are in the same unit.
double UIAScrollBarProvider::GetMaximum() const
{
    return static_cast<double>(static_cast<const ScrollBar*>(GetControl())->GetScrollRange());
}

bool UIARichEditProvider::IsPassword() const
{
    return static_cast<const RichEdit*>(GetControl())->IsPassword();
}

std::wstring UIARichEditProvider::GetValue() const
{
    const std::wstring text = static_cast<const RichEdit*>(GetControl())->GetText();
    // A password is answered with one circle for each character, so "abc" gives three circles.
    // RaiseValueChanged compares and sends this masked text too, so the signals do not carry the
    // password either.
    return IsPassword() ? std::wstring(text.size(), L'\u25CF') : text;
}

bool UIARichEditProvider::SetValue(const std::wstring& text)
{
    static_cast<RichEdit*>(GetControl())->SetText(text);
    return true;
}

bool UIARichEditProvider::IsReadOnly() const
{
    return static_cast<const RichEdit*>(GetControl())->IsReadOnly();
}

// ---- Boxes

UIAControlProvider* UIABoxProvider::FindItemByName(const std::wstring& name) const
{
    return ProviderOf(static_cast<Box*>(GetControl())->FindSubControl(name));
}

void UIAScrollableBoxProvider::Scroll(UIAScrollAmount horizontal, UIAScrollAmount vertical)
{
    auto* box = static_cast<ScrollableBox*>(GetControl());
    // The unit is halved as an integer before it is doubled for a large step: a unit of 25 gives
    // 12 for a small step and 24 for a large one.
    const auto step = [](int unit, UIAScrollAmount amount) {
        const bool large = amount == UIAScrollAmount::LargeDecrement || amount == UIAScrollAmount::LargeIncrement;
        return unit / 2 * (large ? 2 : 1);
    };
    const int up_down = step(box->GetVerScrollUnit(), vertical);
    const int left_right = step(box->GetHorScrollUnit(), horizontal);
    // The comparisons rely on the order of the enum: decrements stand before NoAmount and
    // increments after it. NoAmount itself moves nothing, and each axis is handled on its own.
    if (vertical < UIAScrollAmount::NoAmount)
        box->LineUp(up_down, false);
    else if (vertical > UIAScrollAmount::NoAmount)
        box->LineDown(up_down, false);
    if (horizontal < UIAScrollAmount::NoAmount)
        box->LineLeft(left_right);
    else if (horizontal > UIAScrollAmount::NoAmount)
        box->LineRight(left_right);
}

// Each argument is taken as a fraction of the range: 0.25 of a range of 400 scrolls to 100.
void UIAScrollableBoxProvider::SetScrollPercent(double horizontal, double vertical)
{
    auto* box = static_cast<ScrollableBox*>(GetControl());
    const CSize range = box->GetScrollRange();
    box->SetScrollPos({static_cast<int>(range.cx * horizontal), static_cast<int>(range.cy * vertical)});
}

UIAControlProvider* UIAListBoxProvider::GetSelection() const
{
    const auto* list = static_cast<const ListBox*>(GetControl());
    // A negative index means that nothing is selected, and it must not reach the unsigned cast.
    return list->GetCurSel() < 0 ? nullptr : ProviderOf(list->GetItemAt(static_cast<std::size_t>(list->GetCurSel())));
}

// ---- Combo boxes

std::wstring UIAComboBoxProvider::GetValue() const
{
    return static_cast<const Combo*>(GetControl())->GetText();
}

// Takes the index of an item written in digits, not its text. SelectChild of ControlNode relies on
// this.
bool UIAComboBoxProvider::SetValue(const std::wstring& index)
{
    auto* combo = static_cast<Combo*>(GetControl());
    // The test for empty is needed because a search in an empty string also finds no wrong
    // character. A sign or a space is refused, so "-1" selects nothing.
    const bool number = !index.empty() && index.find_first_not_of(L"0123456789") == std::wstring::npos;
    const int wanted = TextUtil::ToInt(index);
    // Choosing the item that is already current returns false and does not call SelectItem.
    return number && combo->IsActivatable() && wanted != combo->GetCurSel() && combo->SelectItem(wanted);
}

UIAControlProvider* UIAComboBoxProvider::GetSelection() const
{
    const auto* combo = static_cast<const Combo*>(GetControl());
    return combo->GetCurSel() < 0 ? nullptr
                                  : ProviderOf(combo->GetListItemAt(static_cast<std::size_t>(combo->GetCurSel())));
}

// Opening and closing are the control's activation and deactivation, which is also what
// GetExpandState reads.
bool UIAComboBoxProvider::Expand()
{
    GetControl()->Activate();
    return true;
}

bool UIAComboBoxProvider::Collapse()
{
    GetControl()->Deactivate();
    return true;
}

UIAExpandState UIAComboBoxProvider::GetExpandState() const
{
    // A combo box that cannot be activated has nothing to open, so it is reported as a leaf.
    if (!GetControl()->IsActivatable())
        return UIAExpandState::LeafNode;
    return GetControl()->IsActivated() ? UIAExpandState::Expanded : UIAExpandState::Collapsed;
}

// ---- On the accessibility bus

namespace {

// DoAction compares these pointers, not the characters. An action must come from the list that
// GetActions returns; an equal string stored elsewhere matches nothing.
constexpr const char* kPress = "press";
constexpr const char* kToggle = "toggle";
constexpr const char* kExpand = "expand or contract";
constexpr const char* kScrollUp = "scroll up";
constexpr const char* kScrollDown = "scroll down";
constexpr const char* kScrollLeft = "scroll left";
constexpr const char* kScrollRight = "scroll right";

// Puts one provider behind the bus's object. It stores no answers of its own, so each question
// reads the control as it is at that moment.
class ControlNode : public AccessibleNode {
public:
    explicit ControlNode(UIAControlProvider& provider) : provider_(provider) {}

    std::wstring GetName() const override { return provider_.GetName(); }
    std::wstring GetId() const override { return provider_.GetId(); }
    std::wstring GetDescription() const override
    {
        const std::wstring help = provider_.GetHelpText();
        // GetName falls back to the tooltip, which is also the help text. Without this test such a
        // control would be described by its own name.
        return help == GetName() ? std::wstring() : help;
    }
    AtkRole GetRole() const override;
    std::vector<AtkStateType> GetStates() const override;

    AtkObject* GetParent() const override
    {
        // The topmost control has no parent control, so the window's object stands above it.
        // Asking for a parent makes its object if there is none yet.
        if (UIAControlProvider* parent = provider_.Navigate(UIADirection::Parent))
            return parent->GetAccessible();
        Window* window = control().GetWindow();
        return window ? window->GetUIAProvider()->GetAccessible() : nullptr;
    }
    int GetIndexInParent() const override
    {
        const Box* parent = control().GetParent();
        // The topmost control answers 0, its place under the window, rather than the base class's
        // -1.
        return parent ? parent->GetItemIndex(&control()) : 0;
    }
    int GetChildCount() const override
    {
        const auto* box = dynamic_cast<const Box*>(&control());
        return box ? static_cast<int>(box->GetItems().size()) : 0;
    }
    AtkObject* GetChild(int index) const override
    {
        Control* child = ChildAt(index);
        return child ? child->GetUIAProvider()->GetAccessible() : nullptr;
    }

    UiRect GetBounds() const override { return provider_.GetBoundingRectangle(); }
    AtkObject* GetChildAt(CPoint point) const override
    {
        Window* window = control().GetWindow();
        // The search covers the whole window, and nothing here limits the result to a direct
        // child.
        UIAControlProvider* found = window ? window->GetUIAProvider()->ElementProviderFromPoint(point) : nullptr;
        return found ? found->GetAccessible() : nullptr;
    }
    void TakeFocus() override { provider_.SetFocus(); }

    std::vector<const char*> GetActions() const override
    {
        // An action's place in the list depends on the patterns before it: with toggle and scroll,
        // toggle is 0 and scroll up is 1. InterfacesOf has to test the same four patterns, or an
        // object could have actions without the interface for them.
        std::vector<const char*> actions;
        if (Has(kUIAInvoke))
            actions.push_back(kPress);
        if (Has(kUIAToggle))
            actions.push_back(kToggle);
        if (Has(kUIAExpandCollapse))
            actions.push_back(kExpand);
        if (Has(kUIAScroll))
            actions.insert(actions.end(), {kScrollUp, kScrollDown, kScrollLeft, kScrollRight});
        return actions;
    }
    void DoAction(const char* action) override;

    std::wstring GetText() const override { return provider_.GetValue(); }
    void SetText(const std::wstring& text) override { provider_.SetValue(text); }
    // Gives the real text of an edit, where GetText gives circles for a password.
    std::wstring GetTextToEdit() const override { return edit() ? edit()->GetText() : GetText(); }
    int GetCaret() const override { return edit() ? edit()->GetCaret() : 0; }
    Selection GetSelection() const override
    {
        const TextRange selection = edit() ? edit()->GetSel() : TextRange();
        return {selection.start, selection.end};
    }
    void Select(Selection selection) override
    {
        if (edit())
            edit()->SetSel(selection.start, selection.end);
    }
    Range GetRange() const override
    {
        return {provider_.GetRangeValue(), provider_.GetMinimum(), provider_.GetMaximum()};
    }
    void SetRangeValue(double value) override { provider_.SetRangeValue(value); }

    AtkObject* GetSelected() const override
    {
        UIAControlProvider* selected = provider_.GetSelection();
        return selected ? selected->GetAccessible() : nullptr;
    }
    bool SelectChild(int index) override
    {
        // A combo box takes the index through SetValue as digits: 3 arrives as "3", while a
        // negative index is refused there for its sign.
        if (provider_.GetControlType() == UIAControlType::ComboBox)
            return provider_.SetValue(std::to_wstring(index));
        Control* child = ChildAt(index);
        return child && child->GetUIAProvider()->Select();
    }

private:
    bool Has(UIAPattern pattern) const { return (provider_.GetPatterns() & pattern) != 0; }
    Control& control() const { return *provider_.GetControl(); }
    RichEdit* edit() const { return dynamic_cast<RichEdit*>(provider_.GetControl()); }
    Control* ChildAt(int index) const
    {
        // The index comes from outside the program, so both ends are checked before the cast to
        // unsigned.
        if (index < 0 || index >= GetChildCount())
            return nullptr;
        return static_cast<const Box&>(control()).GetItems()[static_cast<std::size_t>(index)];
    }

    UIAControlProvider& provider_;
};

AtkRole ControlNode::GetRole() const
{
    // This comes before the control type, so a control marked as a choice is a radio button
    // whatever its type.
    if (provider_.IsChoice())
        return ATK_ROLE_RADIO_BUTTON;
    switch (provider_.GetControlType()) {
    case UIAControlType::Text:
        return ATK_ROLE_LABEL;
    case UIAControlType::Button:
        return ATK_ROLE_PUSH_BUTTON;
    case UIAControlType::CheckBox:
        return ATK_ROLE_CHECK_BOX;
    case UIAControlType::Option:
        return ATK_ROLE_RADIO_BUTTON;
    case UIAControlType::ListItem:
        return ATK_ROLE_LIST_ITEM;
    case UIAControlType::Tree:
        return ATK_ROLE_TREE_ITEM;
    case UIAControlType::ProgressBar:
        return ATK_ROLE_PROGRESS_BAR;
    case UIAControlType::Slider:
        return ATK_ROLE_SLIDER;
    case UIAControlType::Edit:
        return provider_.IsPassword() ? ATK_ROLE_PASSWORD_TEXT : ATK_ROLE_ENTRY;
    case UIAControlType::ScrollBar:
        return ATK_ROLE_SCROLL_BAR;
    case UIAControlType::ComboBox:
        return ATK_ROLE_COMBO_BOX;
    case UIAControlType::List:
        // Many kinds of box share the type List, so the patterns tell them apart. Selection is
        // asked first: a list that also scrolls stays a list.
        return Has(kUIASelection) ? ATK_ROLE_LIST : Has(kUIAScroll) ? ATK_ROLE_SCROLL_PANE : ATK_ROLE_PANEL;
    default:
        return ATK_ROLE_PANEL;
    }
}

std::vector<AtkStateType> ControlNode::GetStates() const
{
    std::vector<AtkStateType> states;
    const auto add = [&states](bool holds, std::initializer_list<AtkStateType> added) {
        if (holds)
            states.insert(states.end(), added);
    };
    const bool edit = provider_.GetControlType() == UIAControlType::Edit;
    const UIAExpandState expand = provider_.GetExpandState();
    add(provider_.IsEnabled(), {ATK_STATE_ENABLED, ATK_STATE_SENSITIVE});
    // Visible and showing differ for a control that is scrolled out of sight: it is visible but
    // not showing.
    add(!provider_.IsOffscreen(), {ATK_STATE_VISIBLE});
    add(provider_.IsInView(), {ATK_STATE_SHOWING});
    add(provider_.IsKeyboardFocusable(), {ATK_STATE_FOCUSABLE});
    add(provider_.HasKeyboardFocus(), {ATK_STATE_FOCUSED});
    add(Has(kUIAToggle) || provider_.IsChoice(), {ATK_STATE_CHECKABLE});
    add(provider_.IsToggledOn(), {ATK_STATE_CHECKED});
    add(Has(kUIASelectionItem), {ATK_STATE_SELECTABLE});
    add(provider_.IsSelected(), {ATK_STATE_SELECTED});
    add(expand != UIAExpandState::LeafNode, {ATK_STATE_EXPANDABLE});
    add(expand == UIAExpandState::Expanded, {ATK_STATE_EXPANDED});
    // Only edits get one of these two states, and each edit gets exactly one of them.
    add(edit && !provider_.IsReadOnly(), {ATK_STATE_EDITABLE});
    add(edit && provider_.IsReadOnly(), {ATK_STATE_READ_ONLY});
    return states;
}

// Each action ends in one provider call, and a pointer that matches none does nothing. The expand
// action serves both ways: it collapses what is expanded and otherwise expands. Scroll actions
// move one axis by a large step and leave the other alone.
void ControlNode::DoAction(const char* action)
{
    constexpr auto kNone = UIAScrollAmount::NoAmount;
    if (action == kPress)
        provider_.Invoke();
    else if (action == kToggle)
        provider_.Toggle();
    else if (action == kExpand)
        provider_.GetExpandState() == UIAExpandState::Expanded ? provider_.Collapse() : provider_.Expand();
    else if (action == kScrollUp)
        provider_.Scroll(kNone, UIAScrollAmount::LargeDecrement);
    else if (action == kScrollDown)
        provider_.Scroll(kNone, UIAScrollAmount::LargeIncrement);
    else if (action == kScrollLeft)
        provider_.Scroll(UIAScrollAmount::LargeDecrement, kNone);
    else if (action == kScrollRight)
        provider_.Scroll(UIAScrollAmount::LargeIncrement, kNone);
}

// Turns the provider's patterns into the interfaces of its object. GetAccessible asks once, when
// it makes the object, so patterns that appear later add no interface.
unsigned InterfacesOf(const UIAControlProvider& provider)
{
    const std::uint32_t patterns = provider.GetPatterns();
    unsigned interfaces = 0;
    if (patterns & (kUIAInvoke | kUIAToggle | kUIAExpandCollapse | kUIAScroll))
        interfaces |= kHasActions;
    if (patterns & kUIAValue)
        interfaces |= kHasText;
    if (provider.GetControlType() == UIAControlType::Edit)
        interfaces |= kHasEditableText;
    if (patterns & kUIARangeValue)
        interfaces |= kHasRange;
    if (patterns & kUIASelection)
        interfaces |= kHasSelection;
    return interfaces;
}

} // namespace

UIAControlProvider::~UIAControlProvider()
{
    // An assistive program may hold the object longer than this provider lives, and the node
    // inside refers to the provider. The release has to happen here, while the provider still
    // exists.
    ReleaseAccessible(accessible_);
}

AtkObject* UIAControlProvider::GetAccessible()
{
    if (!accessible_) {
        accessible_ = MakeAccessible(std::make_unique<ControlNode>(*this), InterfacesOf(*this));
        // The present name and text become the starting point, so the first signal reports a
        // change from what a new listener could read.
        told_name_ = GetName();
        told_text_ = GetValue();
    }
    return accessible_;
}

// Only who has asked for the object can be listening to it.

void UIAControlProvider::RaiseToggled(bool on)
{
    if (!accessible_)
        return;
    atk_object_notify_state_change(accessible_, ATK_STATE_CHECKED, on);
    // For an item that can be selected, being checked and being selected are the same event, so
    // both states are told.
    if (GetPatterns() & kUIASelectionItem)
        atk_object_notify_state_change(accessible_, ATK_STATE_SELECTED, on);
}

void UIAControlProvider::RaiseFocused(bool focused)
{
    // Gaining the focus makes the object when someone listens; losing it never does.
    if (focused && AccessibilityBridge::IsHeard())
        GetAccessible(); // a window may begin with the focus in a control that nobody has asked for
    if (accessible_)
        atk_object_notify_state_change(accessible_, ATK_STATE_FOCUSED, focused);
}

void UIAControlProvider::RaiseEnabled(bool enabled)
{
    if (!accessible_)
        return;
    // GetStates derives both states from the one answer of IsEnabled, so both have to be told
    // together.
    atk_object_notify_state_change(accessible_, ATK_STATE_ENABLED, enabled);
    atk_object_notify_state_change(accessible_, ATK_STATE_SENSITIVE, enabled);
}

void UIAControlProvider::RaiseVisible(bool visible)
{
    AccessibilityBridge::NameChanged(control_); // a button says what shows in it
    TellVisible(visible);
}

void UIAControlProvider::TellVisible(bool visible)
{
    if (!accessible_)
        return;
    atk_object_notify_state_change(accessible_, ATK_STATE_VISIBLE, visible);
    atk_object_notify_state_change(accessible_, ATK_STATE_SHOWING, visible);
}

void UIAControlProvider::RaiseNameChanged()
{
    // This stands before the test for the object, so an announced control speaks even if nobody
    // has asked for its object.
    AnnounceSoon();
    if (!accessible_)
        return;
    const std::wstring name = GetName();
    // The exchange stores the new name and yields the old one, so the same name raised twice
    // notifies once.
    if (std::exchange(told_name_, name) != name)
        g_object_notify(G_OBJECT(accessible_), "accessible-name");
}

void UIAControlProvider::SetAnnounced(bool announced)
{
    is_announced_ = announced;
    AnnounceSoon();
}

// One change takes several calls, and a window may show only after them.
void UIAControlProvider::AnnounceSoon()
{
    // The order matters: a control that is not announced leaves the flag alone. Otherwise the
    // first call sets it and posts a task, and further calls return here until that task has run,
    // so three changes in a row are spoken once.
    if (!is_announced_ || std::exchange(will_announce_, true))
        return;
    nbase::PostTaskToThread(uthread::UI, control_->ToWeakCallback([this] {
        // Cleared before anything is said, so a later change can post a new task.
        will_announce_ = false;
        const Window* window = control_->GetWindow();
        // Visibility and words are read when the task runs, not when the change happened. If the
        // control or its window is hidden then, nothing is said.
        if (control_->IsVisible() && window && platform::IsWindowVisible(window->GetHWND()))
            AccessibilityBridge::Say(control_->GetWords());
    }));
}

// Listeners read out what they are told, so that is only the part that has changed.
void UIAControlProvider::RaiseValueChanged()
{
    if (!accessible_ || !ATK_IS_TEXT(accessible_))
        return;
    const std::wstring text = GetValue();
    const std::wstring before = std::exchange(told_text_, text);
    const std::size_t shorter = std::min(text.size(), before.size());
    std::size_t start = 0;
    while (start < shorter && text[start] == before[start])
        ++start;
    std::size_t same_at_end = 0;
    // The common end may only use what the common start has left, or characters would count twice.
    // From "aa" to "aaa" the start takes 2 and leaves 0 for the end, so one "a" is inserted at 2.
    while (same_at_end < shorter - start &&
           text[text.size() - 1 - same_at_end] == before[before.size() - 1 - same_at_end])
        ++same_at_end;
    // Cuts the changed middle out of either text and stays silent if it is empty. From "cat" to
    // "cart" the start is 2 and the common end 1: nothing is removed, and "r" is inserted at 2.
    // Position and length count characters, not the bytes of the converted text.
    const auto tell = [&](const char* signal, const std::wstring& whole) {
        const std::wstring part = whole.substr(start, whole.size() - same_at_end - start);
        if (!part.empty())
            g_signal_emit_by_name(accessible_, signal, static_cast<int>(start), static_cast<int>(part.size()),
                                  TextUtil::UnicodeToMBCS(part).c_str());
    };
    // The removal goes first because the insertion's position refers to the text without the
    // removed part. From "cold" to "cord", "l" leaves position 2 and then "r" enters there.
    tell("text-remove", before);
    tell("text-insert", text);
}

void UIAControlProvider::RaiseCaretMoved()
{
    const auto* edit = dynamic_cast<const RichEdit*>(control_);
    if (!accessible_ || !edit)
        return;
    RaiseValueChanged(); // the text comes first
    const TextRange selection = edit->GetSel();
    const TextRange before = std::exchange(told_selection_, selection);
    // Events that leave the selection where it was end here, after any change of the text has been
    // told.
    if (selection == before)
        return;
    g_signal_emit_by_name(accessible_, "text-caret-moved", edit->GetCaret());
    // A caret that moves from 3 to 4 with nothing selected changes no selection. Going from 2–5 to
    // an empty one at 5 does, which is why the old range is tested as well.
    if (!selection.IsEmpty() || !before.IsEmpty())
        g_signal_emit_by_name(accessible_, "text-selection-changed");
}

void UIAControlProvider::RaiseRangeValueChanged(double value)
{
    // The signal takes a number and a text that describes it; null says that there is no such
    // text.
    if (accessible_ && ATK_IS_VALUE(accessible_))
        g_signal_emit_by_name(accessible_, "value-changed", value, nullptr);
}

} // namespace ui
