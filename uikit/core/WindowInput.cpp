// Which control hears of the mouse and the keyboard.

#include <algorithm>
#include <cstdint>
#include <functional>

#include "uikit/automation/AccessibilityBridge.h"
#include "uikit/automation/UIAProvider.h"
#include "uikit/controls/Box.h"
#include "uikit/controls/Option.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/controls/ScrollableBox.h"
#include "uikit/core/Contact.h"
#include "uikit/core/Window.h"

namespace ui {

namespace {

bool TakesTab(Control* control)
{
    const auto* edit = dynamic_cast<RichEdit*>(control);
    return edit && edit->IsVisible() && edit->IsEnabled() && edit->IsWantTab();
}

bool IsEdit(const Control* control)
{
    return dynamic_cast<const RichEdit*>(control) != nullptr;
}

// Only what answers keys counts: every plain box and label would be a stop otherwise.
bool IsStop(const Control* control)
{
    return control->GetControlFlags() & 1 && (control->IsKeyboardEnabled() || IsEdit(control));
}

// The neighbour that has come as this one went, like "Start" after "Pause"; of a box, its first stop.
Control* FindSuccessor(Control* hidden)
{
    while (hidden->IsOwnVisible() && hidden->GetParent())
        hidden = hidden->GetParent();
    const Box* const parent = hidden->GetParent();
    const int place = parent ? parent->GetItemIndex(hidden) : 0;
    for (const int next : {place - 1, place + 1}) {
        Control* const item = parent ? parent->GetItemAt(static_cast<std::size_t>(next)) : nullptr;
        if (!item || !item->IsVisible() || item->GetVisibilityChange() != hidden->GetVisibilityChange())
            continue;
        if (const std::vector<Control*> stops = Window::GetTabStops(item); !stops.empty())
            return stops.front();
    }
    return nullptr;
}

void TellAssistivePrograms(Control* control, bool focused)
{
    if (!control || !(control->HasUIAProvider() || AccessibilityBridge::IsHeard()))
        return;
    const Window* const window = control->GetWindow();
    if (focused && window && !platform::IsWindowVisible(platform::GetTopLevel(window->GetHWND())))
        return; // it is told with its window
    control->GetUIAProvider()->RaiseFocused(focused);
}

bool IsMouseMoveOrPress(UINT message)
{
    return message == WM_MOUSEMOVE || message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK ||
           message == WM_RBUTTONDOWN || message == WM_MBUTTONDOWN;
}

// Whether the text stands on the control already, or is what names it beside it.
bool CanBeRead(const std::wstring& text, Control& control)
{
    if (control.GetWords(true).find(text) != std::wstring::npos)
        return true;
    const Box* box = control.GetParent();
    return box && std::ranges::any_of(box->GetItems(),
                                      [&](Control* item) { return item->IsVisible() && item->GetWords(true) == text; });
}

Control* ItselfIfScrollable(Control* control)
{
    const auto* box = dynamic_cast<Box*>(control);
    return box && box->IsScrollable() ? control : nullptr;
}

bool IsScrollKey(WPARAM key)
{
    return key == VK_PRIOR || key == VK_NEXT || key == VK_HOME || key == VK_END;
}

bool CanScroll(Control* control) // or a box around it can
{
    while (control && !ItselfIfScrollable(control))
        control = control->GetParent();
    return control;
}

// A menu or a drop-down is one, however few entries it has.
bool HasList(Box* root)
{
    const auto is_list = [](Control* control) {
        const auto* box = dynamic_cast<ScrollableBox*>(control);
        return box && (box->GetVerticalScrollBar() || box->GetHorizontalScrollBar()) ? control : nullptr;
    };
    return root && root->FindControl(is_list, kFindVisible);
}

// What lies under the mouse. Where that can't scroll, the wheel goes through it to what can.
Control* FindForWheel(const Window& window, CPoint point)
{
    Control* control = window.FindControlAt(point);
    if (!window.GetRoot() || CanScroll(control))
        return control;
    Control* below =
        window.GetRoot()->FindControl(ItselfIfScrollable, kFindVisible | kFindHitTest | kFindTopFirst, point);
    return below ? below : control;
}

} // namespace

bool Window::is_by_key_ = false;

Window::Handled Window::HandleInput(UINT message, WPARAM wParam, LPARAM lParam)
{
    Contact& contact = Contact::Instance();
    if (contact.IsIn(this) && IsMouseMoveOrPress(message))
        return {};
    const nbase::WeakFlag alive = GetWeakFlag();
    const auto follow = [&] { return last_mouse_point_ = platform::ScreenToClient(hwnd_, PointFromLParam(lParam)); };
    switch (message) {
    case WM_POINTERDOWN:
        if (pressed_)
            return {true, 0};
        HideTooltip();
        TakeFocusByPointer();
        return {alive.expired() || contact.Begin(*this, follow(), wParam, lParam), 0};
    case WM_POINTERUPDATE:
        if (contact.IsIn(this) && UpdateHover(contact.IsScrolling() ? CPoint(-1, -1) : follow(), 0, 0) &&
            !alive.expired())
            contact.Move(follow());
        return {true, 0};
    case WM_POINTERUP:
        contact.Lift(follow(), lParam);
        if (!alive.expired())
            UpdateHover({-1, -1}, 0, 0); // nothing stays hot under a finger that has gone
        return {true, 0};
    case WM_POINTERCAPTURECHANGED:
        contact.Cancel();
        return {true, 0};
    case WM_MOUSEMOVE:
        OnMouseMove(wParam, lParam);
        return {};
    case WM_MOUSELEAVE:
        OnMouseLeave();
        return {};
    case WM_MOUSEHOVER:
        OnMouseHover(lParam);
        return {};
    case WM_LBUTTONDOWN:
        OnPress(EventType::ButtonDown, wParam, lParam);
        return {};
    case WM_LBUTTONDBLCLK:
        OnPress(EventType::InternalDoubleClick, wParam, lParam);
        return {};
    case WM_RBUTTONDOWN:
        OnPress(EventType::RButtonDown, wParam, lParam);
        return {};
    case WM_MBUTTONDOWN:
        OnPress(EventType::MButtonDown, wParam, lParam);
        return {};
    case WM_LBUTTONUP:
        OnRelease(EventType::ButtonUp, wParam, lParam);
        return {};
    case WM_RBUTTONUP:
        OnRelease(EventType::RButtonUp, wParam, lParam);
        return {};
    case WM_MBUTTONUP:
        OnRelease(EventType::MButtonUp, wParam, lParam);
        return {};
    case WM_CONTEXTMENU:
        OnContextMenu(wParam, lParam);
        return {};
    case WM_MOUSEWHEEL: {
        // The window around this one hears of it in any case, the one below only when there is no list here.
        const bool keeps = !(platform::GetWindowStyle(hwnd_) & WS_CHILD) && HasList(GetRoot());
        OnMouseWheel(wParam, lParam);
        return {keeps, 0};
    }
    case WM_SETCURSOR:
        return {OnSetCursor(wParam, lParam), 0};
    default:
        return HandleKeyboard(message, wParam, lParam);
    }
}

Window::Handled Window::HandleKeyboard(UINT message, WPARAM wParam, LPARAM lParam)
{
    const auto key = static_cast<wchar_t>(wParam);
    switch (message) {
    case WM_KEYDOWN:
        swallow_tab_ = false;
        OnKeyDown(wParam, lParam);
        break;
    case WM_KEYUP:
        if (Control* control = std::exchange(key_down_, nullptr))
            control->SendEvent(EventType::KeyUp, wParam, lParam, key);
        break;
    case WM_CHAR:
        if (std::exchange(swallow_tab_, false) && wParam == VK_TAB)
            break;
        if (focus_)
            focus_->SendEvent(EventType::Char, wParam, lParam, key);
        break;
    case WM_IME_STARTCOMPOSITION:
        if (focus_)
            focus_->SendEvent(EventType::ImeStartComposition, wParam, lParam, key);
        break;
    case WM_IME_ENDCOMPOSITION:
        if (focus_)
            focus_->SendEvent(EventType::ImeEndComposition, wParam, lParam, key);
        break;
    case WM_SETFOCUS:
        GiveFocusBack();
        break;
    case WM_KILLFOCUS:
        OnKillFocus(lParam);
        break;
    default:
        break;
    }
    return {};
}

// ---- Mouse

Control* Window::GetHoverControl() const
{
    return new_hover_;
}

void Window::OnMouseMove(WPARAM wParam, LPARAM lParam)
{
    const CPoint point = PointFromLParam(lParam);
    const bool left = point == CPoint(-1, -1); // OnMouseLeave says so
    if (!left && !std::exchange(mouse_tracking_, true)) {
        platform::TrackMouseLeave(hwnd_);
        platform::TrackMouseHover(hwnd_);
    }
    last_mouse_point_ = point;

    const nbase::WeakFlag alive = GetWeakFlag();
    if (!captured_ && !UpdateHover(point, wParam, lParam))
        return;
    if (alive.expired())
        return;
    if (Control* control = pressed_ ? pressed_ : new_hover_)
        control->SendEvent(EventType::MouseMove, wParam, lParam, 0, point);
}

bool Window::UpdateHover(CPoint point, WPARAM wParam, LPARAM lParam)
{
    new_hover_ = FindControlAt(point);
    if (new_hover_ && new_hover_->GetWindow() != this)
        return false;
    if (hover_ == new_hover_)
        return true;

    const nbase::WeakFlag alive = GetWeakFlag();
    if (Control* control = std::exchange(hover_, nullptr)) {
        HideTooltip();
        control->SendEvent(EventType::MouseLeave, 0, 0, 0, point);
    }
    if (!alive.expired() && new_hover_) {
        hover_ = new_hover_;
        hover_->SendEvent(EventType::MouseEnter, wParam, lParam, 0, point);
    }
    return true;
}

// Also when a window has opened over this one under a resting mouse, so that nothing stays hot.
void Window::OnMouseLeave()
{
    mouse_tracking_ = false;
    HideTooltip();
    if (!captured_)
        SendMessage(WM_MOUSEMOVE, 0, MAKELPARAM(-1, -1));
}

void Window::OnMouseHover(LPARAM lParam)
{
    const CPoint point = PointFromLParam(lParam);
    mouse_tracking_ = false;
    const Ref<Control> control = FindControlAt(point);
    if (!control)
        return;
    const nbase::WeakFlag alive = GetWeakFlag();
    if (hover_)
        hover_->SendEvent(EventType::MouseHover, 0, 0, 0, point);
    if (alive.expired() || !control || pressed_) // it would lie over what the click opens
        return;

    const std::wstring text = control->GetToolTipText();
    if (text.empty() || (control == tooltip_control_ && text == tooltip_text_))
        return;
    if (CanBeRead(text, *control))
        return;
    tooltip_control_ = control;
    tooltip_text_ = text;
    platform::ShowTooltip(hwnd_, text, control->GetToolTipWidth());
}

void Window::HideTooltip()
{
    if (!tooltip_text_.empty())
        platform::HideTooltip(hwnd_);
    tooltip_text_.clear();
    tooltip_control_ = nullptr;
}

void Window::SkipTooltip()
{
    HideTooltip();
    tooltip_control_ = hover_; // as if it had been shown
    tooltip_text_ = hover_ ? hover_->GetToolTipText() : L"";
}

void Window::OnPress(EventType type, WPARAM wParam, LPARAM lParam)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    const CPoint point = PointFromLParam(lParam);
    HideTooltip();
    TakeFocusByPointer();
    if (alive.expired())
        return;

    Control* control = FindControlAt(point);
    const Window* owner = control ? control->GetWindow() : nullptr;
    // A press may go to a control of a child window that a finder has named.
    const bool child = type == EventType::ButtonDown && owner && platform::GetParent(owner->GetHWND()) == hwnd_;
    if (!owner || (owner != this && !child))
        return;
    pressed_ = control;
    if (type != EventType::InternalDoubleClick)
        FocusByPointer(*control);
    if (alive.expired())
        return;
    SetCapture();
    if (pressed_)
        pressed_->SendEvent(type, wParam, lParam, 0, point);
}

void Window::OnRelease(EventType type, WPARAM wParam, LPARAM lParam)
{
    last_mouse_point_ = PointFromLParam(lParam);
    ReleaseCapture();
    const Ref<Control> control = pressed_;
    // The menu that follows a right click belongs to the same control.
    if (type != EventType::RButtonUp)
        pressed_ = nullptr;
    const nbase::WeakFlag alive = GetWeakFlag();
    if (control)
        control->SendEvent(type, wParam, lParam, 0, last_mouse_point_);
    // While the mouse was captured it may have gone elsewhere.
    if (!alive.expired())
        UpdateHover(PointFromLParam(lParam), wParam, lParam);
}

void Window::CancelPress()
{
    if (Contact::Instance().IsIn(this))
        Contact::Instance().Cancel();
    Control* control = std::exchange(pressed_, nullptr);
    if (!control)
        return;
    ReleaseCapture();
    control->SendEvent(EventType::ButtonUp, 0, 0, 0, kFarAway);
}

void Window::OnContextMenu(WPARAM wParam, LPARAM lParam)
{
    last_mouse_point_ = platform::ScreenToClient(hwnd_, PointFromLParam(lParam));
    Control* control = std::exchange(pressed_, nullptr);
    if (!control)
        return;
    ReleaseCapture();
    control->SendEvent(EventType::InternalContextMenu, wParam, reinterpret_cast<LPARAM>(control), 0, last_mouse_point_);
}

void Window::OnMouseWheel(WPARAM wParam, LPARAM lParam)
{
    const Ref<Control> control = FindForWheel(*this, platform::ScreenToClient(hwnd_, PointFromLParam(lParam)));
    if (!control || control->GetWindow() != this)
        return;
    FocusByWheel(*control);
    if (control)
        control->SendEvent(EventType::ScrollWheel, static_cast<WPARAM>(WheelDelta(wParam)), lParam);
}

bool Window::OnSetCursor(WPARAM wParam, LPARAM lParam)
{
    if (LOWORD(static_cast<std::uintptr_t>(lParam)) != HTCLIENT)
        return false;
    if (pressed_)
        return true;
    last_mouse_point_ = platform::ScreenToClient(hwnd_, platform::GetCursorPos());
    Control* control = FindControlAt(last_mouse_point_);
    if (!control)
        return false;
    control->SendEvent(EventType::SetCursor, wParam, lParam, 0, last_mouse_point_);
    return true;
}

void Window::SetCapture()
{
    platform::SetCapture(hwnd_);
    captured_ = true;
}

void Window::ReleaseCapture()
{
    platform::ReleaseCapture();
    captured_ = false;
}

// ---- Keyboard and focus

void Window::OnKeyDown(WPARAM wParam, LPARAM lParam)
{
    if (wParam == VK_TAB && !TakesTab(focus_)) {
        // The character follows the key and would be typed into the next edit.
        swallow_tab_ = true;
        MoveFocusByTab(!platform::IsKeyDown(VK_SHIFT));
    } else if (Control* const control = wParam == VK_TAB ? nullptr : FindForKey(wParam)) {
        if (IsKeyOfFocus(wParam) && !std::exchange(is_by_key_, true))
            InvalidateFocusRing();
        key_down_ = control;
        control->SendEvent(EventType::KeyDown, wParam, lParam, static_cast<wchar_t>(wParam));
    }
}

// Keys that scroll are for the list in which the focus is, and from anywhere else for the page: from an option, too,
// which has led there, and from a field of one line, as far as it has no use for them.
Control* Window::FindForKey(WPARAM key) const
{
    if (!IsScrollKey(key) || !TakesFocusByPointer())
        return focus_;
    const auto* edit = dynamic_cast<const RichEdit*>(focus_.Get());
    const bool is_taken = edit ? edit->IsMultiLine() || key == VK_HOME || key == VK_END
                               : !dynamic_cast<const Option*>(focus_.Get()) && FindScrolled(focus_);
    Control* const page = is_taken ? nullptr : FindPage();
    return page ? page : focus_.Get();
}

void Window::OnKillFocus(LPARAM lParam)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    gives_focus_back_ = gives_focus_back_ || focus_;
    DropFocus();
    if (alive.expired())
        return;
    last_mouse_point_ = PointFromLParam(lParam);
    if (!pressed_ || !pressed_->IsButtonUpOnFocusLoss())
        return;
    ReleaseCapture();
    std::exchange(pressed_, nullptr)->SendEvent(EventType::ButtonUp, 0, lParam, 0, last_mouse_point_);
}

void Window::DropFocus()
{
    const Ref<Control> control = focus_;
    if (!control)
        return;
    InvalidateFocusRing();
    control->SendEvent(EventType::InternalKillFocus);
    focus_ = nullptr;
    TellAssistivePrograms(control, false);
    if (control)
        SendNotify(control, EventType::KillFocus);
}

void Window::TakeFocusByPointer()
{
    InvalidateFocusRing();
    gives_focus_back_ = false;
    platform::SetFocus(hwnd_);
    is_by_key_ = false;
}

void Window::FocusByPointer(Control& control)
{
    if (TakesFocusByPointer())
        control.SetFocus();
    else
        SetFocusControl(nullptr);
}

// Whoever scrolls a page means it with the next key, too, as after a click between its cards. Typing goes on, and so
// does whatever the keys are for in another window: a film beside the page.
void Window::FocusByWheel(Control& control)
{
    const Ref<ScrollableBox> list = FindScrolled(&control);
    const Window* const holder = FromHandle(platform::GetFocus());
    if (!list || !holder || !TakesFocusByPointer() ||
        platform::GetTopLevel(holder->hwnd_) != platform::GetTopLevel(hwnd_) || IsEdit(holder->focus_) ||
        list->IsChild(holder->focus_))
        return;
    TakeFocusByPointer();
    if (list) // whoever loses the focus may take it away
        list->SetFocus();
}

bool Window::IsKeyOfFocus(WPARAM key) const
{
    return focus_ && (key == VK_RETURN || key == VK_SPACE);
}

// As soon as the control that had it can have it again, or another has taken its place.
void Window::GiveFocusBack()
{
    if (!gives_focus_back_ || !last_focus_ || platform::GetFocus() != hwnd_)
        return;
    Control* const next = last_focus_->IsVisible() ? last_focus_.Get() : FindSuccessor(last_focus_);
    Window* const window = next && next->IsActivatable() ? next->GetWindow() : nullptr;
    if (window && platform::IsWindowVisible(window->hwnd_))
        window->ChangeFocus(next, true);
}

Control* Window::GetFocusControl() const
{
    return focus_;
}

void Window::SetFocusControl(Control* control)
{
    ChangeFocus(control, false);
}

void Window::ChangeFocus(Control* control, bool is_return)
{
    const nbase::WeakFlag alive = GetWeakFlag();
    const Ref<Control> next = control;
    gives_focus_back_ = !next && is_by_key_ && focus_ && !focus_->IsActivatable();
    // A window that is still hidden gets the keyboard when it shows.
    if (next && next != focus_ && platform::GetFocus() != hwnd_ && platform::IsWindowVisible(hwnd_))
        platform::SetFocus(hwnd_);
    if (alive.expired() || next == focus_)
        return;
    DropFocus();
    // A handler of the old control may have destroyed the next one, or moved the focus itself.
    if (alive.expired() || !next || focus_ || next->GetWindow() != this || !next->IsVisible() || !next->IsEnabled())
        return;
    focus_ = last_focus_ = next;
    InvalidateFocusRing();
    for (HWND inner = hwnd_; platform::GetWindowStyle(inner) & WS_CHILD;) {
        inner = platform::GetParent(inner);
        if (Window* around = FromHandle(inner)) {
            around->last_focus_ = next;
            around->gives_focus_back_ = true;
        }
    }
    next->SendEvent(EventType::InternalSetFocus, is_return && !is_by_key_);
    TellAssistivePrograms(next, true);
    if (!alive.expired() && next)
        SendNotify(next, EventType::SetFocus, is_return);
}

bool Window::MoveFocusByTab(bool forward, Control* within)
{
    is_by_key_ = true;
    const Ref<Control> next = NextTabStop(forward, within);
    if (next)
        next->ScrollIntoView();
    if (next && next->GetWindow() != this)
        SetFocusControl(nullptr); // this window has nothing to give back
    if (next)
        next->GetWindow()->SetFocusControl(next);
    return true;
}

bool Window::MoveInMenu(WPARAM key, Control* menu)
{
    const bool forward = key == VK_TAB ? !platform::IsKeyDown(VK_SHIFT) : key == VK_DOWN;
    return (forward || key == VK_TAB || key == VK_UP) && MoveFocusByTab(forward, menu);
}

void Window::GoOnByKey()
{
    if (focus_)
        return;
    last_focus_ = nullptr; // from which the next Tab would go on
    if (is_by_key_)
        MoveFocusByTab(true, root_);
}

namespace {

struct TabOrder {
    std::vector<Control*> stops;
    std::size_t place = 0; // of the first stop that is not in front of the control asked for
};

// A card of a row's next page is not, and the button that turns the page is a stop itself. What has no place yet is.
bool CanComeIntoView(const Control* control)
{
    UiRect place = control->GetPos();
    for (const Box* box = control->GetParent(); box && !place.IsEmpty(); box = box->GetParent()) {
        if (box->IsScrollable())
            place = box->GetPos();
        else if (!place.Intersect(box->GetPos()))
            return false;
    }
    return true;
}

// Also in the windows that lie inside.
void Visit(Control* within, const std::function<void(Control* control)>& visit)
{
    const auto go_on = [&](Control* control) -> Control* {
        visit(control);
        const HWND inner = control->IsVisible() && control->IsEnabled() ? control->GetInnerWindow() : nullptr;
        if (platform::IsWindowVisible(inner) && platform::IsWindowEnabled(inner))
            Visit(Window::FromHandle(inner)->GetRoot(), visit);
        return nullptr;
    };
    if (within)
        within->FindControl(go_on, kFindMeFirst);
}

void AddTabStops(Control* within, const Control* from, TabOrder& order)
{
    Visit(within, [&](Control* control) {
        if (from && control->IsChild(from))
            order.place = order.stops.size(); // also where the focus is hidden by now
        if (control->IsVisible() && control->IsEnabled() && IsStop(control) && CanComeIntoView(control))
            order.stops.push_back(control);
    });
}

} // namespace

std::vector<Control*> Window::GetTabStops(Control* within)
{
    TabOrder order;
    AddTabStops(within, nullptr, order);
    return order.stops;
}

// The window that this one belongs to the content of.
Window* Window::GetHolder() const
{
    const auto holds = [this](Control* control) { return control->GetInnerWindow() == hwnd_ ? control : nullptr; };
    for (HWND outer = platform::GetParent(hwnd_); outer; outer = platform::GetParent(outer)) {
        Window* window = FromHandle(outer);
        if (window && window->root_ && window->root_->FindControl(holds, kFindVisible | kFindEnabled | kFindMeFirst))
            return window;
    }
    return nullptr;
}

Box* Window::GetOutermostRoot() const
{
    const Window* outermost = this;
    while (const Window* holder = outermost->GetHolder())
        outermost = holder;
    return outermost->root_;
}

// The largest list that shows; beside it stand bars and columns.
Control* Window::FindPage() const
{
    Control* page = nullptr;
    std::int64_t largest = 0;
    Visit(GetOutermostRoot(), [&](Control* control) {
        const auto* list = dynamic_cast<const ScrollableBox*>(control);
        if (!list || !list->IsVScrollBarValid() || !list->IsVisible() || !list->GetWindow()->TakesFocusByPointer())
            return;
        const UiRect place = list->GetPos();
        if (const std::int64_t size = std::int64_t{place.GetWidth()} * place.GetHeight(); size > largest) {
            largest = size;
            page = control;
        }
    });
    return page;
}

// Past the last one comes the first, and the other way round.
Control* Window::NextTabStop(bool forward, Control* within) const
{
    const Control* from = last_focus_ ? static_cast<Control*>(last_focus_) : root_;
    TabOrder order;
    AddTabStops(within ? within : GetOutermostRoot(), from, order);
    const std::size_t count = order.stops.size();
    if (count == 0)
        return nullptr;
    const bool is_on_stop = order.place < count && order.stops[order.place] == from;
    return order.stops[(order.place + (forward ? is_on_stop : count - 1)) % count];
}

} // namespace ui
