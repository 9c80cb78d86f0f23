#pragma once

#include "uikit/controls/CheckBox.h"

namespace ui {

// A member of an option group, whatever it is made of.
class GroupMember {
public:
    virtual ~GroupMember() = default;
    // Another member was selected.
    virtual void UnselectInGroup(bool notify) = 0;
};

// A check box in a named group of its window: selecting one unselects the others.
template <typename Base>
class OptionTemplate : public CheckBoxTemplate<Base>, public GroupMember {
public:
    ~OptionTemplate() override;

    std::wstring GetType() const override { return L"Option"; }
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    void Selected(bool selected, bool notify = false) override;
    void Activate() override;
    void UnselectInGroup(bool notify) override { Selected(false, notify); }

    virtual std::wstring GetGroup() const { return group_; }
    virtual void SetGroup(const std::wstring& group);
    // On: selecting a selected option tells everybody again.
    virtual void SetReselect(bool value) { reselect_ = value; }

    using CheckBoxTemplate<Base>::SetWindow;
    void SetWindow(Window* window, Box* parent, bool init = true) override;

protected:
    // The option's own selecting, whatever a derived class makes of Selected. False when a handler destroyed it.
    bool SelectOption(bool selected, bool notify);

private:
    bool UnselectOthers(bool notify);
    void LeaveGroup();

    std::wstring group_;
    bool reselect_ = true;
};

extern template class OptionTemplate<Control>;
extern template class OptionTemplate<Box>;

using Option = OptionTemplate<Control>;
using OptionBox = OptionTemplate<Box>;

} // namespace ui
