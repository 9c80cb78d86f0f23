#include "uikit/controls/Box.h"

#include <glog/logging.h>

#include "uikit/automation/AccessibilityBridge.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Attributes.h"
#include "uikit/controls/ListBox.h"
#include "uikit/core/ControlAnimations.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/Window.h"
#include "uikit/render/RenderContext.h"

namespace ui {

Box::Box(std::unique_ptr<Layout> layout) : layout_(std::move(layout))
{
    layout_->SetOwner(this);
    mouse_enabled_ = false;
}

Box::~Box()
{
    delayed_destroy_ = false;
    DisposeOf(std::exchange(items_, {}));
}

UIAControlProvider* Box::GetUIAProvider()
{
    return MakeUIAProvider<UIABoxProvider>();
}

void Box::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    if (layout_->SetAttribute(name, value))
        return;
    if (name == L"mousechild")
        SetMouseChildEnabled(ToBool(value));
    else if (name == L"syncchildstate")
        SetSyncChildState(ToBool(value));
    else
        Control::SetAttribute(name, value);
}

// ---- Children

void Box::TakeIn(Control* control)
{
    // The tree is initialised once, when it stands: as a whole with its root, or child by child from then on.
    const PlaceHolder* top = this;
    while (top->GetParent())
        top = top->GetParent();
    if (window_ && top == window_->GetRoot())
        window_->InitControls(control, this);
    else
        control->SetWindow(window_, this, false);

    if (IsVisible())
        Arrange();
    else
        control->SetInternVisible(false);
}

bool Box::Add(Control* control)
{
    return Box::AddAt(control, items_.size());
}

bool Box::AddAt(Control* control, std::size_t index)
{
    if (!control || index > items_.size())
        return false;
    TakeIn(control);
    items_.insert(items_.begin() + static_cast<std::ptrdiff_t>(std::min(index, items_.size())), control);
    if (window_)
        AccessibilityBridge::ControlAdded(control);
    return true;
}

bool Box::Remove(Control* control)
{
    const int index = control ? GetItemIndex(control) : -1;
    if (index < 0)
        return false;
    Arrange();
    items_.erase(items_.begin() + index);
    DisposeOf({control});
    return true;
}

bool Box::RemoveAt(std::size_t index)
{
    return Box::Remove(GetItemAt(index));
}

void Box::RemoveAll()
{
    Arrange();
    DisposeOf(std::exchange(items_, {}));
}

bool Box::RemoveItemsFrom(const std::vector<Control*>& controls)
{
    std::vector<Control*> removed;
    std::erase_if(items_, [&](Control* item) {
        if (std::find(controls.begin(), controls.end(), item) == controls.end())
            return false;
        removed.push_back(item);
        return true;
    });
    if (removed.empty())
        return false;
    Arrange();
    DisposeOf(std::move(removed));
    return true;
}

// They have left the list already, so nothing that hears of their end meets them there. It may even destroy the box.
void Box::DisposeOf(std::vector<Control*> controls)
{
    const bool destroy = auto_destroy_;
    Window* const later = delayed_destroy_ ? window_ : nullptr;
    for (Control* control : controls) {
        if (!destroy)
            LetGo(control);
        else if (later)
            later->AddDelayedCleanup(control);
        else
            delete control;
    }
}

// The caller may keep the control for longer than the window lives.
void Box::LetGo(Control* control)
{
    if (Window* window = control->GetWindow())
        control->FindControl(
            [window](Control* item) {
                window->ForgetControl(item);
                return nullptr;
            },
            0);
    control->SetWindow(nullptr, nullptr, false);
}

int Box::GetItemIndex(const Control* control) const
{
    auto found = std::find(items_.begin(), items_.end(), control);
    return found == items_.end() ? -1 : static_cast<int>(found - items_.begin());
}

bool Box::SetItemIndex(Control* control, std::size_t index)
{
    const int old_index = GetItemIndex(control);
    if (old_index < 0 || index >= items_.size())
        return false;
    Arrange();
    items_.erase(items_.begin() + old_index);
    items_.insert(items_.begin() + static_cast<std::ptrdiff_t>(index), control);
    return true;
}

int Box::FindSelectable(int index, bool forward) const
{
    if (items_.empty())
        return -1;
    const int count = GetCount();
    auto selectable = [this](int at) {
        const auto* item = dynamic_cast<const ListContainerElement*>(items_[at]);
        return item && item->IsVisible() && item->IsEnabled();
    };
    index = std::clamp(index, 0, count - 1);
    if (!forward) {
        for (int at = index; at >= 0; --at)
            if (selectable(at))
                return at;
        index = 0;
    }
    for (int at = index; at < count; ++at)
        if (selectable(at))
            return at;
    return -1;
}

std::wstring Box::GetWords(bool whole_only)
{
    std::wstring words;
    for (Control* item : items_) {
        const std::wstring more = item->IsVisible() ? item->GetWords(whole_only) : std::wstring();
        words += words.empty() || more.empty() ? more : L", " + more;
    }
    return words;
}

Control* Box::FindSubControl(const std::wstring& name)
{
    if (name.empty())
        return nullptr;
    const std::wstring wanted = TextUtil::MakeLowerString(name);
    return FindControl(
        [&wanted](Control* control) {
            const std::wstring& found = control->GetName();
            return found.size() == wanted.size() && TextUtil::MakeLowerString(found) == wanted ? control : nullptr;
        },
        0);
}

void LogMissingControl(const std::wstring& box, const std::wstring& name, bool other_type)
{
    LOG(WARNING) << "Box::FindSubControl: " << (other_type ? "another type than expected: " : "not found: ")
                 << TextUtil::UnicodeToMBCS(name) << " in " << TextUtil::UnicodeToMBCS(box);
}

// ---- Layout

void Box::ResetLayout(std::unique_ptr<Layout> layout)
{
    layout_ = std::move(layout);
    layout_->SetOwner(this);
}

UiRect Box::WithoutPadding(UiRect rect) const
{
    rect.Deflate(layout_->GetPadding());
    return rect;
}

UiRect Box::GetPaddingPos() const
{
    return WithoutPadding(GetPos(true));
}

void Box::SetWindow(Window* window, Box* parent, bool init)
{
    // First, so that a child which fills itself in its Init finds the way up to the root.
    window_ = window;
    parent_ = parent;
    for (std::size_t i = 0; i < items_.size(); ++i) // an Init may add children
        items_[i]->SetWindow(window, this, init);
    Control::SetWindow(window, parent, init);
}

CSize Box::EstimateSize(CSize available)
{
    if (fixed_size_.cx != kAuto && fixed_size_.cy != kAuto)
        return fixed_size_;
    if (!re_estimate_)
        return estimated_size_;

    const UiRect padding = layout_->GetPadding();
    available.cx -= padding.left + padding.right;
    available.cy -= padding.top + padding.bottom;
    const CSize needed = layout_->EstimateSizeByChild(items_, available);
    estimated_size_ = {fixed_size_.cx == kAuto ? needed.cx : fixed_size_.cx,
                       fixed_size_.cy == kAuto ? needed.cy : fixed_size_.cy};
    // A child whose size depends on the room that it gets is asked again next time.
    re_estimate_ = std::any_of(items_.begin(), items_.end(), [](const Control* item) {
        return item->IsVisible() && (item->GetFixedWidth() == kAuto || item->GetFixedHeight() == kAuto) &&
               item->IsReEstimateSize();
    });
    return estimated_size_;
}

void Box::SetPos(UiRect rect)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    Control::SetPos(rect);
    if (!alive.expired() && !items_.empty())
        layout_->ArrangeChild(items_, WithoutPadding(rect));
}

// ---- What concerns all children

void Box::SetVisible(bool value)
{
    if (visible_ == value)
        return;
    const nbase::WeakFlag alive = GetWeakFlag();
    Control::SetVisible(value);
    for (std::size_t i = 0; !alive.expired() && i < items_.size(); ++i)
        items_[i]->SetInternVisible(IsVisible());
}

void Box::SetInternVisible(bool value)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    Control::SetInternVisible(value);
    for (std::size_t i = 0; !alive.expired() && i < items_.size(); ++i)
        items_[i]->SetInternVisible(IsVisible());
}

void Box::SetEnabled(bool value)
{
    if (enabled_ == value)
        return;
    const nbase::WeakFlag alive = GetWeakFlag();
    Control::SetEnabled(value);
    for (std::size_t i = 0; !alive.expired() && i < items_.size(); ++i)
        items_[i]->SetEnabled(value);
}

void Box::SetReceivePointerMsg(bool value)
{
    Control::SetReceivePointerMsg(value);
    for (Control* item : items_)
        item->SetReceivePointerMsg(value);
}

void Box::LoadImageCache()
{
    Control::LoadImageCache();
    for (Control* item : items_)
        if (item->IsVisible())
            item->LoadImageCache();
}

void Box::UnloadImageCache()
{
    Control::UnloadImageCache();
    for (Control* item : items_)
        item->UnloadImageCache();
}

void Box::ClearImageCache()
{
    Control::ClearImageCache();
    for (Control* item : items_)
        item->ClearImageCache();
}

void Box::SetSyncChildState(bool value)
{
    sync_child_state_ = value;
    if (value && !HasHoverFade())
        GetAnimationManager().SetFadeHot(true);
}

// ---- Search, events, painting

Control* Box::FindControl(const FindControlProc& find, std::uint32_t flags, CPoint point)
{
    return FindInBox(find, flags, point, {});
}

Control* Box::FindInBox(const FindControlProc& find, std::uint32_t flags, CPoint point, CPoint scroll_offset)
{
    if ((flags & kFindVisible && !IsVisible()) || (flags & kFindEnabled && !IsEnabled()))
        return nullptr;
    const bool hit_test = flags & kFindHitTest;
    if (hit_test && !item_rect_.Contains(point))
        return nullptr;
    if (hit_test && !mouse_child_enabled_)
        return Control::FindControl(find, flags, point);
    if (flags & kFindMeFirst)
        if (Control* found = Control::FindControl(find, flags, point))
            return found;

    const bool inside = !hit_test || WithoutPadding(item_rect_).Contains(point);
    const std::size_t count = items_.size();
    for (std::size_t i = 0; i < count; ++i) {
        Control* item = items_[flags & kFindTopFirst ? count - 1 - i : i];
        // Floating children do not scroll, and may lie over the padding.
        Control* found = item->FindControl(find, flags, item->IsFloat() ? point : point + scroll_offset);
        if (found && (inside || item->IsFloat() || found->IsFloat()))
            return found;
    }
    return flags & kFindMeFirst ? nullptr : Control::FindControl(find, flags, point);
}

void Box::HandleMessageTemplate(EventArgs& event)
{
    bool go_on = true;
    if (!IsInternalEvent(event.type)) {
        if (!RunOwnHandlers(event, go_on) || !RunHandlers(bubbled_events_, event, go_on))
            return;
        if (go_on && !RunHandlers(xml_bubbled_events_, event, go_on))
            return;
    }
    if (go_on)
        HandleMessage(event);
}

void Box::PaintItem(Control& child, IRenderContext& context, const UiRect& update)
{
    if (!sync_child_state_) {
        child.AlphaPaint(context, update);
        return;
    }
    const int state = child.GetState();
    const int hot_alpha = child.GetHotAlpha();
    child.PrivateSetState(GetState());
    child.PrivateSetHotAlpha(GetHotAlpha());
    child.AlphaPaint(context, update);
    child.PrivateSetState(state);
    child.PrivateSetHotAlpha(hot_alpha);
}

void Box::PaintChild(IRenderContext& context, const UiRect& update)
{
    if (Intersection(update, item_rect_).IsEmpty())
        return;
    for (Control* item : items_)
        if (item->IsVisible())
            PaintItem(*item, context, update);
    PaintForeColor(context);
}

} // namespace ui
