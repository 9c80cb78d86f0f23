/*
 * Shows one child page at a time and hides the others. The overloads of SelectItem that take a
 * page or a name come down to the one that takes an index; it moves current_, shows, hides or
 * slides the pages, passes on the focus and then sends the Select event. The methods that add and
 * remove pages correct current_ as the indexes shift. Without fade_switch_ a hidden page is made
 * invisible; with it the page stays visible at alpha 0 and deaf to the mouse, ready to slide.
 */
#include "uikit/controls/TabBox.h"

#include "uikit/controls/Attributes.h"
#include "uikit/core/ControlAnimations.h"
#include "uikit/core/Window.h"

namespace ui {

void TabBox::SetAttribute(const std::wstring& name, const std::wstring& value)
{
    if (name == L"selectedid") {
        // An index that comes before DoInit waits in initial_, because SelectItem would refuse it
        // while the pages are not there yet.
        if (initialised_)
            SelectItem(ToInt(value));
        else
            initial_ = ToInt(value);
    } else if (name == L"fadeswitch") {
        SetFadeSwitch(ToBool(value));
    } else {
        Box::SetAttribute(name, value);
    }
}

void TabBox::DoInit()
{
    initialised_ = true;
    // The exchange empties initial_, so a second DoInit does not select the page again.
    if (const int initial = std::exchange(initial_, -1); initial != -1)
        SelectItem(initial);
}

void TabBox::SetPageShown(Control* page, bool shown)
{
    if (!page)
        return;
    page->SetMouseEnabled(shown);
    if (auto* box = dynamic_cast<Box*>(page))
        box->SetMouseChildEnabled(shown);
    page->SetAlpha(shown ? 255 : 0);
}

void TabBox::HideAsPage(Control* page)
{
    if (!fade_switch_)
        page->SetFadeVisible(false);
    SetPageShown(page, false);
}

void TabBox::SetFadeSwitch(bool value)
{
    fade_switch_ = value;
    // Moves the hidden pages from one way of hiding to the other. The current page is visible
    // either way and is left out.
    for (int i = 0; i < GetCount(); ++i)
        if (i != current_)
            items_[i]->SetFadeVisible(value);
}

void TabBox::Slide(Control* page, int from, int to, std::function<void()> done)
{
    AnimationPlayer* player = page->GetAnimationManager().SetFadeInOutX(true, true);
    player->SetFromValue(from);
    player->SetToValue(to);
    player->SetAccelFactor(0.015);
    player->SetDoneCallback(std::move(done));
    player->PlayFromStart();
}

bool TabBox::SelectItem(int index)
{
    if (index < 0 || index >= GetCount())
        return false;
    if (index == current_)
        return true;

    const nbase::WeakFlag alive = GetWeakFlag();
    // Set before any page is touched, so that the end of an earlier slide already compares its
    // page with the new index.
    const int old_index = std::exchange(current_, index);
    // A page that goes takes the focus along; without that, nobody asked for the next field to get it.
    const bool focus_goes =
        window_ && old_index >= 0 && old_index < GetCount() && items_[old_index]->IsChild(window_->GetFocusControl());
    // With a width of 300, going from page 0 to page 2 runs the new page from -300 to 0 and the
    // old one from 0 to 300; going back mirrors both.
    const int way = index < old_index ? GetWidth() : -GetWidth();
    for (int i = 0; i < GetCount(); ++i) {
        Control* page = items_[i];
        if (i == index) {
            SetPageShown(page, true);
            if (fade_switch_)
                Slide(page, way, 0, {});
            else
                page->SetFadeVisible(true);
        } else if (i == old_index && fade_switch_) {
            // Pages may come, go or be shown again before the old one is out.
            const nbase::WeakFlag page_alive = page->GetWeakFlag();
            Slide(page, 0, -way, ToWeakCallback([this, page, page_alive] {
                      if (!page_alive.expired() && GetItemIndex(page) != current_)
                          SetPageShown(page, false);
                  }));
        } else {
            HideAsPage(page);
        }
        // The calls above may end the life of the box, and after that no member may be read.
        if (alive.expired())
            return true;
    }
    if (focus_goes) {
        const std::vector<Control*> stops = Window::GetTabStops(GetItemAt(index));
        if (stops.empty())
            window_->MoveFocusByTab(true);
        else
            window_->SetFocusControl(stops.front());
    }
    if (!alive.expired())
        Notify(EventType::Select, static_cast<WPARAM>(index), old_index);
    return true;
}

bool TabBox::SelectItem(const Control* page)
{
    return SelectItem(GetItemIndex(page));
}

bool TabBox::SelectItem(const std::wstring& name)
{
    // With several pages of the name, the last one.
    for (int i = GetCount() - 1; i >= 0; --i)
        if (items_[i]->GetName() == name)
            return SelectItem(i);
    return false;
}

bool TabBox::Add(Control* control)
{
    if (!Box::Add(control))
        return false;
    const int index = GetItemIndex(control);
    // The first visible page to be added becomes the current one, without a Select event.
    if (current_ == -1 && control->IsVisible())
        current_ = index;
    if (index != current_)
        HideAsPage(control);
    return true;
}

bool TabBox::AddAt(Control* control, std::size_t index)
{
    if (!Box::AddAt(control, index))
        return false;
    if (current_ == -1 && control->IsVisible())
        current_ = static_cast<int>(index);
    else if (current_ >= static_cast<int>(index))
        ++current_; // the new page keeps its own look
    else
        HideAsPage(control);
    return true;
}

bool TabBox::Remove(Control* control)
{
    const int index = GetItemIndex(control);
    const nbase::WeakFlag alive = GetWeakFlag();
    if (!Box::Remove(control) || alive.expired())
        return false;
    // With page 2 current, removing page 0 makes it page 1 and nothing changes on screen. If the
    // current page itself goes, the first one is shown in its place.
    if (index < current_) {
        --current_;
    } else if (index == current_) {
        current_ = items_.empty() ? -1 : 0;
        if (Control* first = GetItemAt(0)) {
            if (!fade_switch_)
                first->SetFadeVisible(true);
            SetPageShown(first, true);
        }
        ArrangeAncestor();
    }
    return true;
}

bool TabBox::RemoveAt(std::size_t index)
{
    return Remove(GetItemAt(index));
}

void TabBox::RemoveAll()
{
    current_ = -1;
    Box::RemoveAll();
    ArrangeAncestor();
}

} // namespace ui
