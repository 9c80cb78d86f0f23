/*
 * Implements options that unselect the other members of their named group when selected. The
 * window holds the groups, so an option registers when it has both a window and a group name, and
 * leaves before either changes or it is destroyed. Selection runs through SelectOption, which sets
 * the state, then clears the others, then raises the select event.
 */
#include "uikit/controls/Option.h"

#include "uikit/automation/UIAProvider.h"
#include "uikit/core/Window.h"

namespace ui {

template <typename Base>
OptionTemplate<Base>::~OptionTemplate()
{
    LeaveGroup();
}

template <typename Base>
void OptionTemplate<Base>::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    if (name == L"group")
        SetGroup(value);
    else
        CheckBoxTemplate<Base>::SetAttribute(name, value);
}

template <typename Base>
void OptionTemplate<Base>::LeaveGroup()
{
    if (!group_.empty() && this->window_)
        this->window_->RemoveOptionGroup(group_, this);
}

template <typename Base>
void OptionTemplate<Base>::SetWindow(Window* window, Box* parent, bool init)
{
    // Must come before the base call, because LeaveGroup needs the old window_.
    if (window != this->window_)
        LeaveGroup();
    CheckBoxTemplate<Base>::SetWindow(window, parent, init);
    if (init && window && !group_.empty())
        window->AddOptionGroup(group_, this);
}

template <typename Base>
void OptionTemplate<Base>::SetGroup(const std::wstring& group)
{
    if (group == group_)
        return;
    LeaveGroup();
    group_ = group;
    if (!group_.empty() && this->window_)
        this->window_->AddOptionGroup(group_, this);
    // Applies the current state to the new group, so an option that is already selected unselects
    // the members it joins.
    Selected(this->selected_, true);
}

template <typename Base>
void OptionTemplate<Base>::Selected(bool selected, bool notify)
{
    SelectOption(selected, notify);
}

template <typename Base>
bool OptionTemplate<Base>::SelectOption(bool selected, bool notify)
{
    // With reselect_ on, as by default, an unchanged state still goes through and raises its
    // events again.
    if (!reselect_ && this->selected_ == selected)
        return true;
    this->selected_ = selected;
    this->Invalidate();
    if (this->uia_provider_)
        this->uia_provider_->RaiseToggled(selected);
    if (!selected)
        return this->Notify(EventType::Unselect);
    // Select is raised last, and not at all if an unselect handler destroyed this option.
    return UnselectOthers(notify) && (!notify || this->Notify(EventType::Select));
}

template <typename Base>
bool OptionTemplate<Base>::UnselectOthers(bool notify)
{
    const std::vector<Control*>* members =
        this->window_ && !group_.empty() ? this->window_->GetOptionGroup(group_) : nullptr;
    if (!members)
        return true;
    // A handler may add or destroy members meanwhile.
    std::vector<std::pair<Control*, nbase::WeakFlag>> others;
    for (Control* member : *members)
        if (member != this)
            others.emplace_back(member, member->GetWeakFlag());

    const nbase::WeakFlag alive = this->GetWeakFlag();
    for (const auto& [member, flag] : others) {
        if (auto* other = flag.expired() ? nullptr : dynamic_cast<GroupMember*>(member))
            other->UnselectInGroup(notify);
        if (alive.expired())
            return false;
    }
    return true;
}

template <typename Base>
void OptionTemplate<Base>::Activate()
{
    // Checked again after the click, as its handlers may have disabled the option.
    if (this->IsActivatable() && this->Click() && this->IsActivatable())
        Selected(true, true);
}

// The bodies are in this source file, so another base class needs its own instantiation here.
template class OptionTemplate<Control>;
template class OptionTemplate<Box>;

} // namespace ui
