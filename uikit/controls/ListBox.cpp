/*
 * Keeps a scrolling list in which one item at most is current, and turns keys, the wheel, context
 * menus and item calls into selection changes. An item asked to select itself does not change its
 * own state: it calls SelectItem on its owner with its index, and the list then calls the item's
 * SelectOption. This works only while each item's index matches its place in items_, so adding,
 * removing and moving renumber the items and shift current_ with them. Notifications run handlers
 * in the middle of these steps, which is why weak flags are checked before members are touched
 * again.
 */
#include "uikit/controls/ListBox.h"

#include "platform/window/Messages.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Attributes.h"
#include "uikit/controls/ScrollBar.h"
#include "uikit/core/Window.h"

namespace ui {

// ---- The item

ListContainerElement::ListContainerElement()
{
    SetReceivePointerMsg(false);
}

UIAControlProvider* ListContainerElement::GetUIAProvider()
{
    return MakeUIAProvider<UIAListBoxItemProvider>();
}

// Unselecting is ignored here. The list clears an item through SelectOption, which does not come
// back to this override and so cannot recurse.
void ListContainerElement::Selected(bool selected, bool notify)
{
    if (selected && IsEnabled() && owner_)
        owner_->SelectItem(index_, false, notify);
}

void ListContainerElement::SetFadeVisible(bool value)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    OptionBox::SetFadeVisible(value);
    // Only a selected item that has just become hidden goes on; the flag comes first because the
    // base call may have destroyed the item.
    if (alive.expired() || IsVisible() || !IsSelected())
        return;
    selected_ = false;
    // Index -1 matches no item, so the list drops its current one and ends with no selection.
    if (owner_)
        owner_->SelectItem(-1, false, true);
}

void ListContainerElement::InvokeDoubleClickEvent()
{
    Notify(EventType::DoubleClick);
}

void ListContainerElement::HandleMessage(EventArgs& event)
{
    // An item that takes no mouse input hands mouse events to the list, so the list still reacts
    // over that item.
    if (!IsMouseEnabled() && IsMouseEvent(event.type) && owner_) {
        owner_->HandleMessageTemplate(event);
        return;
    }
    if (event.type == EventType::InternalDoubleClick) {
        if (IsActivatable())
            InvokeDoubleClickEvent();
        return;
    }
    if (event.type == EventType::KeyDown && event.key == VK_RETURN && IsEnabled()) {
        if (IsActivatable())
            Notify(EventType::Return);
        return;
    }
    if (event.type == EventType::InternalContextMenu && IsEnabled()) {
        // The item is selected before the menu event is raised, so a menu handler finds it
        // current. A selection handler may destroy the item, hence the flag.
        const nbase::WeakFlag alive = GetWeakFlag();
        Selected(true, true);
        if (!alive.expired() && Notify(EventType::Menu, event.wParam, event.lParam))
            Invalidate();
        return;
    }
    OptionBox::HandleMessage(event);
}

// ---- The list

ListBox::ListBox(std::unique_ptr<Layout> layout) : ScrollableBox(std::move(layout)) {}

UIAControlProvider* ListBox::GetUIAProvider()
{
    return MakeUIAProvider<UIAListBoxProvider>();
}

void ListBox::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    if (name == L"scrollselect")
        scroll_select_ = ToBool(value);
    else
        ScrollableBox::SetAttribute(name, value);
}

// Any of the notifications may destroy the item or the list.
bool ListBox::SelectItem(int index, bool take_focus, bool trigger)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    const int old_index = current_;
    if (auto* old_item = dynamic_cast<ListContainerElement*>(old_index < 0 ? nullptr : GetItemAt(old_index)))
        old_item->SelectOption(false, trigger);
    if (alive.expired())
        return false;
    // Cleared before the new item is checked, so a hidden, disabled or absent target leaves the
    // list with no selection. The target is looked up only now because the unselect handlers may
    // have changed the items.
    current_ = -1;

    auto* item = dynamic_cast<ListContainerElement*>(index < 0 ? nullptr : GetItemAt(index));
    if (!item || !item->IsVisible() || !item->IsEnabled())
        return false;
    current_ = index;
    // False means that a handler destroyed the item. The list may still exist, so scrolling and
    // focus are skipped but the list's own event is still raised.
    const bool item_left = item->SelectOption(true, trigger);
    if (alive.expired())
        return true;
    if (item_left) {
        const nbase::WeakFlag item_alive = item->GetWeakFlag();
        EnsureVisible(item->GetPos());
        if (take_focus && !alive.expired() && !item_alive.expired())
            item->SetFocus();
    }
    // The event carries the new index in wParam and the previous one in lParam, -1 if there was
    // none. Selecting the current item again gives the same number twice.
    if (trigger && !alive.expired())
        Notify(EventType::Select, static_cast<WPARAM>(index), old_index);
    return true;
}

// Takes the item's place in content coordinates and shifts it by the content offset: a top of 500
// with an offset of 200 becomes 300. If ScrollTo returns false, the unshifted rectangle goes to
// the enclosing list.
void ListBox::EnsureVisible(const UiRect& item)
{
    const CPoint offset = GetContentOffset();
    UiRect place = item;
    place.Offset(-offset.x, -offset.y);
    if (ScrollTo(place))
        return;
    // A list inside an item of another list.
    if (auto* outer = dynamic_cast<ListContainerElement*>(GetParent()); outer && outer->GetOwner())
        outer->GetOwner()->EnsureVisible(item);
}

void ListBox::StopScroll()
{
    StopScrollAnimations();
}

bool ListBox::ButtonDown(EventArgs& event)
{
    const bool taken = ScrollableBox::ButtonDown(event);
    StopScroll();
    return taken;
}

// ---- Items

void ListBox::NumberItems(std::size_t first, std::size_t last)
{
    // The last index is included but capped by the item count, so callers can pass items_.size()
    // to mean up to the end.
    for (std::size_t i = first; i <= last && i < items_.size(); ++i)
        if (auto* item = dynamic_cast<ListContainerElement*>(items_[i]))
            item->SetIndex(static_cast<int>(i));
}

bool ListBox::Add(Control* control)
{
    return AddAt(control, items_.size());
}

bool ListBox::AddAt(Control* control, std::size_t index)
{
    // Owner and index are set before the base class attaches the control, so code that runs during
    // attaching already finds them.
    if (auto* item = dynamic_cast<ListContainerElement*>(control); item && index <= items_.size()) {
        item->SetOwner(this);
        item->SetIndex(static_cast<int>(index));
    }
    if (!ScrollableBox::AddAt(control, index))
        return false;
    NumberItems(index + 1, items_.size());
    // An insertion at or before the current item pushes it down: with current_ at 2, adding at 1
    // makes it 3, while adding at 3 leaves it at 2.
    if (current_ >= static_cast<int>(index))
        ++current_;
    return true;
}

bool ListBox::Remove(Control* control)
{
    const int index = GetItemIndex(control);
    return index >= 0 && RemoveAt(index);
}

bool ListBox::RemoveAt(std::size_t index)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    if (!ScrollableBox::RemoveAt(index) || alive.expired())
        return false;
    NumberItems(index, items_.size());
    const int removed = static_cast<int>(index);
    if (current_ == removed) {
        // The item that moved up is selected, or the new last one.
        --current_;
        SelectItem(FindSelectable(removed, false), false, true);
    } else if (current_ > removed) {
        // The same item stays selected under a lower number: with current_ at 4, removing item 1
        // makes it 3. No event is raised.
        --current_;
    }
    return true;
}

void ListBox::RemoveAll()
{
    // Reset first, so that current_ does not refer to an item that is being removed.
    current_ = -1;
    ScrollableBox::RemoveAll();
}

bool ListBox::SetItemIndex(Control* control, std::size_t index)
{
    const int old_index = GetItemIndex(control);
    if (old_index < 0)
        return false;
    if (old_index == static_cast<int>(index))
        return true;
    // The selected control is remembered by pointer, since its index may change. With A, B, C and
    // B selected, moving A to 2 gives B, C, A, and current_ goes from 1 to 0 without an event.
    const Control* selected = current_ < 0 ? nullptr : GetItemAt(current_);
    if (!ScrollableBox::SetItemIndex(control, index))
        return false;
    // Only the items between the old and the new place have changed their index.
    NumberItems(std::min<std::size_t>(old_index, index), std::max<std::size_t>(old_index, index));
    if (selected)
        current_ = GetItemIndex(selected);
    return true;
}

bool ListBox::ScrollItemToTop(const std::wstring& name)
{
    const int top = GetPaddingPos().top;
    for (const Control* item : items_) {
        if (item->GetName() != name)
            continue;
        // Item positions do not include scrolling, so the distance from the padded top is the
        // scroll position itself: an item at 130 under a top of 10 needs 120.
        const int distance = item->GetPos().top - top;
        if (GetScrollRange().cy == 0 || distance < 0)
            return false;
        SetScrollPosY(distance);
        return true;
    }
    return false;
}

Control* ListBox::GetTopItem() const
{
    // The visible top edge in the items' unscrolled coordinates. The first visible, non-floating
    // item that reaches down to it is returned.
    const int top = GetPaddingPos().top + GetScrollPos().cy;
    for (Control* item : items_)
        if (item->IsVisible() && !item->IsFloat() && item->GetPos().bottom >= top)
            return item;
    return nullptr;
}

// ---- Input

bool ListBox::SelectByKey(wchar_t key)
{
    if (FindSelectable(0, true) < 0)
        return false; // the keys scroll
    int index = 0;
    switch (key) {
    case VK_END:
        index = FindSelectable(GetCount() - 1, true);
        break;
    case VK_HOME:
        index = FindSelectable(0, false);
        break;
    case VK_DOWN:
        index = FindSelectable(current_ + 1, true);
        break;
    case VK_UP:
        index = FindSelectable(current_ - 1, false);
        break;
    default:
        return false;
    }
    // The key counts as handled even if the selection fails, so it does not scroll the list as
    // well.
    SelectItem(index, true, true);
    return true;
}

void ListBox::HandleMessage(EventArgs& event)
{
    if (PassMouseOn(event))
        return;
    if (event.type == EventType::KeyDown && SelectByKey(event.key))
        return;
    if (event.type == EventType::ButtonDown || event.type == EventType::ButtonUp)
        return;
    if (event.type == EventType::ScrollWheel && scroll_select_) {
        // The cast restores the sign of the wheel value, which WPARAM holds unsigned; without it a
        // turn down would also look like 1 or more.
        SelectByKey(static_cast<int>(event.wParam) >= 1 ? VK_UP : VK_DOWN);
        return;
    }
    ScrollableBox::HandleMessage(event);
}

} // namespace ui
