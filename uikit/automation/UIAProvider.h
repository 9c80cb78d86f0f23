#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "uikit/controls/TextServices.h"
#include "uikit/core/Geometry.h"
#include "uikit/core/Ref.h"

using AtkObject = struct _AtkObject;

// What assistive programs and tests learn of a control, and what they may do with it. A control makes its provider when
// something first asks for it, owns it, and deletes it in its destructor; whoever still asks afterwards is told that
// the control is gone. Everything runs on the UI thread.
//
//     UIAControlProvider* Progress::GetUIAProvider() { return MakeUIAProvider<UIAProgressProvider>(); }
namespace ui {

class Box;
class Control;
class ScrollableBox;
class Window;

enum class UIAControlType {
    Custom,
    Text,
    Button,
    CheckBox,
    Option,
    ListItem,
    Tree,
    ProgressBar,
    Slider,
    Edit,
    ScrollBar,
    List,
    ComboBox,
    Window
};

// What can be done with a control besides looking at it.
enum UIAPattern : std::uint32_t {
    kUIAValue = 1 << 0, // a text
    kUIAInvoke = 1 << 1,
    kUIARangeValue = 1 << 2,
    kUIAToggle = 1 << 3,
    kUIAItemContainer = 1 << 4,
    kUIAScroll = 1 << 5,
    kUIASelection = 1 << 6,
    kUIASelectionItem = 1 << 7,
    kUIAExpandCollapse = 1 << 8,
};

enum class UIAExpandState { Collapsed, Expanded, LeafNode };
enum class UIADirection { Parent, NextSibling, PreviousSibling, FirstChild, LastChild };
enum class UIAScrollAmount { LargeDecrement, SmallDecrement, NoAmount, LargeIncrement, SmallIncrement };

class UIAControlProvider;
UIAControlProvider* ProviderOf(Control* control); // none for none

// An operation that a kind of control does not have answers false or nothing.
class UIAControlProvider {
public:
    explicit UIAControlProvider(Control* control) : control_(control) {}
    virtual ~UIAControlProvider();
    UIAControlProvider(const UIAControlProvider&) = delete;
    UIAControlProvider& operator=(const UIAControlProvider&) = delete;

    Control* GetControl() const { return control_; }

    // ---- Properties of every control
    virtual UIAControlType GetControlType() const { return UIAControlType::Custom; }
    virtual std::uint32_t GetPatterns() const { return 0; }
    std::wstring GetId() const;   // the control's name in its layout
    std::wstring GetName() const; // what a viewer would call it: its words, or else its tooltip
    std::wstring GetHelpText() const;
    void SetLabelledBy(Control& label); // for what has no words of its own, like a picture above its title
    // For one of several to choose from, when only its look tells whether it is the chosen one.
    void SetChosen(bool is_chosen);
    bool IsChoice() const { return is_chosen_.has_value(); }
    bool HasKeyboardFocus() const;
    bool IsKeyboardFocusable() const;
    bool IsEnabled() const;
    bool IsOffscreen() const; // hidden, wherever it lies
    bool IsInView() const;
    virtual bool IsPassword() const { return false; }
    UiRect GetBoundingRectangle() const; // on the screen
    std::vector<int> GetRuntimeId() const;

    // ---- The tree; hidden controls belong to it. None past its ends: the parent of the root is the window.
    UIAControlProvider* Navigate(UIADirection direction) const;
    void SetFocus();

    // ---- Patterns
    virtual std::wstring GetValue() const { return {}; }
    virtual bool SetValue(const std::wstring&) { return false; }
    virtual bool IsReadOnly() const { return false; }

    virtual bool Invoke() { return false; }

    virtual double GetRangeValue() const { return 0; }
    virtual bool SetRangeValue(double) { return false; }
    virtual double GetMinimum() const { return 0; }
    virtual double GetMaximum() const { return 0; }

    virtual bool Toggle() { return false; }
    virtual bool IsToggledOn() const { return is_chosen_.value_or(false); }

    virtual UIAControlProvider* FindItemByName(const std::wstring&) const { return nullptr; }

    virtual void Scroll(UIAScrollAmount /*horizontal*/, UIAScrollAmount /*vertical*/) {}
    virtual void SetScrollPercent(double /*horizontal*/, double /*vertical*/) {} // 0 to 1

    virtual UIAControlProvider* GetSelection() const { return nullptr; }

    virtual bool Select() { return false; }
    virtual bool IsSelected() const { return false; }

    virtual bool Expand() { return false; }
    virtual bool Collapse() { return false; }
    virtual UIAExpandState GetExpandState() const { return UIAExpandState::LeafNode; }

    // ---- What a control says when it changes: if (uia_provider_) uia_provider_->RaiseCaretMoved();
    void RaiseToggled(bool on);
    void RaiseValueChanged(); // reads the value itself, so that a password's text goes nowhere
    void RaiseCaretMoved();
    void RaiseRangeValueChanged(double value);
    void RaiseFocused(bool focused);
    void RaiseEnabled(bool enabled);
    void RaiseVisible(bool visible);
    void TellVisible(bool visible); // without a change of its own: with its window, or when it gets a place
    void RaiseNameChanged();

    // An announced control has words that come by themselves, like a toast or an error. Who cannot see them hears them
    // whenever they show or change.
    void SetAnnounced(bool announced);

    // The object that stands for this control on the accessibility bus; made on first use.
    AtkObject* GetAccessible();

private:
    void AnnounceSoon();

    Control* control_;
    Ref<Control> label_;
    bool is_announced_ = false;
    bool will_announce_ = false;
    std::optional<bool> is_chosen_; // none: it is no choice
    AtkObject* accessible_ = nullptr;
    std::wstring told_name_; // what listeners know of the name
    std::wstring told_text_; // and of the value
    TextRange told_selection_;
};

class UIALabelProvider : public UIAControlProvider {
public:
    using UIAControlProvider::UIAControlProvider;
    UIAControlType GetControlType() const override { return UIAControlType::Text; }
    std::uint32_t GetPatterns() const override { return kUIAValue; }
    std::wstring GetValue() const override;
    bool SetValue(const std::wstring& text) override;
    bool IsReadOnly() const override { return true; }
};

class UIAButtonProvider : public UIALabelProvider {
public:
    using UIALabelProvider::UIALabelProvider;
    UIAControlType GetControlType() const override { return UIAControlType::Button; }
    std::uint32_t GetPatterns() const override { return kUIAValue | kUIAInvoke; }
    bool Invoke() override;
};

// Check boxes and options.
class UIACheckBoxProvider : public UIAButtonProvider {
public:
    using UIAButtonProvider::UIAButtonProvider;
    UIAControlType GetControlType() const override;
    std::uint32_t GetPatterns() const override { return UIAButtonProvider::GetPatterns() | kUIAToggle; }
    bool Toggle() override;
    bool IsToggledOn() const override;
};

class UIAListBoxItemProvider : public UIACheckBoxProvider {
public:
    using UIACheckBoxProvider::UIACheckBoxProvider;
    UIAControlType GetControlType() const override { return UIAControlType::ListItem; }
    std::uint32_t GetPatterns() const override { return UIACheckBoxProvider::GetPatterns() | kUIASelectionItem; }
    bool Select() override;
    bool IsSelected() const override { return IsToggledOn(); }
};

class UIATreeNodeProvider : public UIAListBoxItemProvider {
public:
    using UIAListBoxItemProvider::UIAListBoxItemProvider;
    UIAControlType GetControlType() const override { return UIAControlType::Tree; }
    std::uint32_t GetPatterns() const override { return UIAListBoxItemProvider::GetPatterns() | kUIAExpandCollapse; }
    bool Expand() override;
    bool Collapse() override;
    UIAExpandState GetExpandState() const override;
};

// Progress bars, sliders and rings.
class UIAProgressProvider : public UIALabelProvider {
public:
    using UIALabelProvider::UIALabelProvider;
    UIAControlType GetControlType() const override;
    std::uint32_t GetPatterns() const override { return kUIAValue | kUIARangeValue; }
    bool IsReadOnly() const override { return !IsEnabled(); }
    double GetRangeValue() const override;
    bool SetRangeValue(double value) override;
    double GetMinimum() const override;
    double GetMaximum() const override;
};

// A password shows as so many signs, here as on the screen.
class UIARichEditProvider : public UIAControlProvider {
public:
    using UIAControlProvider::UIAControlProvider;
    UIAControlType GetControlType() const override { return UIAControlType::Edit; }
    std::uint32_t GetPatterns() const override { return kUIAValue; }
    bool IsPassword() const override;
    std::wstring GetValue() const override;
    bool SetValue(const std::wstring& text) override;
    bool IsReadOnly() const override;
};

class UIAScrollBarProvider : public UIAControlProvider {
public:
    using UIAControlProvider::UIAControlProvider;
    UIAControlType GetControlType() const override { return UIAControlType::ScrollBar; }
    std::uint32_t GetPatterns() const override { return kUIARangeValue; }
    bool IsReadOnly() const override { return !IsEnabled(); }
    double GetRangeValue() const override;
    bool SetRangeValue(double value) override;
    double GetMaximum() const override;
};

class UIABoxProvider : public UIAControlProvider {
public:
    using UIAControlProvider::UIAControlProvider;
    UIAControlType GetControlType() const override { return UIAControlType::List; }
    std::uint32_t GetPatterns() const override { return kUIAItemContainer; }
    UIAControlProvider* FindItemByName(const std::wstring& name) const override;
};

class UIAScrollableBoxProvider : public UIABoxProvider {
public:
    using UIABoxProvider::UIABoxProvider;
    std::uint32_t GetPatterns() const override { return kUIAItemContainer | kUIAScroll; }
    void Scroll(UIAScrollAmount horizontal, UIAScrollAmount vertical) override;
    void SetScrollPercent(double horizontal, double vertical) override;
};

class UIAListBoxProvider : public UIAScrollableBoxProvider {
public:
    using UIAScrollableBoxProvider::UIAScrollableBoxProvider;
    std::uint32_t GetPatterns() const override { return UIAScrollableBoxProvider::GetPatterns() | kUIASelection; }
    UIAControlProvider* GetSelection() const override;
};

class UIAComboBoxProvider : public UIAControlProvider {
public:
    using UIAControlProvider::UIAControlProvider;
    UIAControlType GetControlType() const override { return UIAControlType::ComboBox; }
    std::uint32_t GetPatterns() const override { return kUIAValue | kUIASelection | kUIAExpandCollapse; }
    std::wstring GetValue() const override;
    bool SetValue(const std::wstring& index) override; // an item's number
    bool IsReadOnly() const override { return !IsEnabled(); }
    UIAControlProvider* GetSelection() const override;
    bool Expand() override;
    bool Collapse() override;
    UIAExpandState GetExpandState() const override;
};

} // namespace ui
