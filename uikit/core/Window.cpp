/*
 * Ties a native window to a tree of controls: it creates the window, takes its messages and passes
 * events on to the controls. A message enters through StaticWindowProc, goes through HandleMessage
 * to the filters and the switch in HandleNativeMessage, and reaches the default procedure if
 * nobody has handled it. Handlers may delete controls or the window itself while they run, so
 * HandlerScope counts the running ones and tells whether the window still exists. Removed controls
 * wait in a list until no outer handler can still be inside them. Sizes are stored in scaled
 * pixels with the shadow included, and converted at the setters and getters.
 */
#include "uikit/core/Window.h"

#include <algorithm>
#include <cwctype>
#include <glog/logging.h>
#include <typeinfo>
#include <utility>

#include "uikit/automation/AccessibilityBridge.h"
#include "uikit/automation/UIAWindowProvider.h"
#include "uikit/controls/RichEdit.h"
#include "uikit/core/ControlAnimations.h"
#include "uikit/core/DpiScaler.h"
#include "uikit/core/LangStrings.h"
#include "uikit/core/MouseWatch.h"
#include "uikit/core/TextUtil.h"
#include "uikit/core/TimerQueue.h"
#include "uikit/core/UiResources.h"
#include "uikit/render/RenderContext.h"

namespace ui {

namespace {

constexpr unsigned kCloseDelay = 300; // milliseconds: the fade-out and a little more

// Written only when a creation fails; a later success leaves the old value standing.
int last_create_error = 0;

// Windows whose creation failed. Their makers still hold them.
std::vector<std::unique_ptr<Window>>& FailedWindows()
{
    static std::vector<std::unique_ptr<Window>> windows;
    return windows;
}

// A test that accepts whatever control it is given, so that a search is decided by its flags and
// its point alone.
Control* Itself(Control* control)
{
    return control;
}

// What a deaf window ignores. Button releases and mouse moves are not in the list, so a press that
// began earlier can still come to its end.
bool IsPressOrKey(UINT message)
{
    return message == WM_KEYDOWN || message == WM_CHAR || message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK ||
           message == WM_MBUTTONDOWN || message == WM_RBUTTONDOWN || message == WM_POINTERDOWN;
}

} // namespace

// ---- Helpers

class Window::HandlerScope {
public:
    // Put one on the stack wherever a handler may run. It holds a weak flag besides the pointer
    // because the handler may delete the window, after which the pointer must not be used.
    explicit HandlerScope(Window* window) : window_(window), alive_(window->GetWeakFlag())
    {
        ++window->running_handlers_;
    }
    ~HandlerScope()
    {
        // The flag is tested first, as the counter lies in the window. Only the outermost scope
        // brings the count to 0, and the exchange makes sure that it posts a waiting cleanup once.
        if (!alive_.expired() && --window_->running_handlers_ == 0 && std::exchange(window_->cleanup_waits_, false))
            window_->PostMessage(UWM_DELAYED_CLEANUP);
    }
    // A copy would count down a second time for a single count up.
    HandlerScope(const HandlerScope&) = delete;
    HandlerScope& operator=(const HandlerScope&) = delete;

    bool IsWindowGone() const { return alive_.expired(); }

private:
    Window* window_;
    nbase::WeakFlag alive_;
};

// ---- Creation and end

Window::Window() = default;

Window::~Window()
{
    AccessibilityBridge::RemoveWindow(this);
    // The list is emptied before its controls are deleted, so nothing that happens in their
    // destructors finds a half-deleted entry in it. The root below is taken out in the same way.
    for (Control* control : std::exchange(removed_controls_, {}))
        delete control;
    delete std::exchange(root_, nullptr);
    // Cuts the native window off from the object; later messages then go to the default procedure
    // instead of a dead pointer. After OnFinalMessage the handle is null and there is nothing left
    // to cut.
    if (hwnd_)
        platform::SetWindowData(hwnd_, nullptr);
}

HWND Window::Create(HWND parent, const std::wstring& name, UINT style, UINT extended_style, bool layered,
                    const UiRect& rect)
{
    layered_ = layered;
    if (layered)
        extended_style |= WS_EX_LAYERED;
    const platform::WindowClass window_class{GetWindowClassName(), StaticWindowProc,
                                             (GetClassStyle() & CS_DBLCLKS) != 0, FindClickTarget};

    // Whatever happens meanwhile, the object outlives this call: see DeleteThis.
    creating_ = true;
    // The last argument comes back in WM_NCCREATE, where StaticWindowProc ties the object to the
    // handle, so messages are handled before this call returns. The caption style is removed
    // whatever the caller asks for.
    const HWND window =
        platform::CreateWindow(window_class, name, style & ~WS_CAPTION, extended_style, rect, parent, this);
    // From here on DeleteThis really deletes the object.
    creating_ = false;
    if (!window) {
        last_create_error = platform::LastCreateError();
        LOG(ERROR) << "Window::Create " << TextUtil::UnicodeToMBCS(window_class.name)
                   << " failed: " << last_create_error;
    }
    return window;
}

int Window::GetLastCreateError()
{
    return last_create_error;
}

Window* Window::FromHandle(HWND window)
{
    return static_cast<Window*>(platform::GetWindowData(window));
}

void Window::InitNativeWindow(HWND window)
{
    hwnd_ = window;
    render_context_ = UiResources::CreateRenderContext();
    AccessibilityBridge::AddWindow(this);
}

void Window::Close(UINT code)
{
    // The exchange lets a second Close skip this part. The owner is enabled first, so that it can
    // take the keyboard in the next step.
    if (std::exchange(modal_, false)) {
        const HWND owner = platform::GetOwner(hwnd_);
        platform::EnableWindow(owner, true);
        platform::SetFocus(owner);
    }
    if (!platform::IsWindow(hwnd_))
        return;
    closing_ = true;
    // Without a tree there is nothing to fade, so the message is posted at once.
    if (!root_) {
        PostMessage(WM_CLOSE, code);
        return;
    }
    root_->SetFadeVisible(false);
    // The window closes once the fade-out has had its time. The timer hangs on close_flag_ and not
    // only on the pointer in the lambda: when that flag ends, the callback no longer runs.
    TimerQueue::Instance()->AddTimer(
        close_flag_.GetWeakFlag(), [this, code] { PostMessage(WM_CLOSE, code); }, kCloseDelay);
}

void Window::ShowWindow(bool show, bool take_focus)
{
    if (!platform::IsWindow(hwnd_))
        return;
    // take_focus counts only when the window is shown; hiding ignores it.
    const int shown = take_focus ? SW_SHOWNORMAL : SW_SHOWNOACTIVATE;
    platform::ShowWindow(hwnd_, show ? shown : SW_HIDE);
}

void Window::CenterWindow()
{
    const HWND owner = platform::GetOwner(hwnd_);
    // The work area is that of the owner's monitor, so a dialog opens on the screen where its
    // owner is. A minimized owner has no useful place of its own, and the middle of the work area
    // serves instead.
    const UiRect bounds = platform::MonitorFromWindow(owner ? owner : hwnd_).work_area;
    const UiRect around = owner && !platform::IsIconic(owner) ? UiRect(platform::GetWindowRect(owner)) : bounds;
    const CSize size = UiRect(platform::GetWindowRect(hwnd_)).GetSize();

    const CPoint corner = bounds.PlaceInside(size, around.GetCenter());
    platform::SetWindowPos(hwnd_, nullptr, corner.x, corner.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

LRESULT Window::SendMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    return platform::SendMessage(hwnd_, message, wParam, lParam);
}

bool Window::PostMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    return platform::PostMessage(hwnd_, message, wParam, lParam);
}

void Window::OnFinalMessage(HWND)
{
    // A close handler may delete the window, so the flag is taken before the handlers run and no
    // member is touched once it has expired.
    const nbase::WeakFlag alive = GetWeakFlag();
    RaiseWindowEvent(EventType::WindowClose, close_handlers_);
    if (alive.expired())
        return;
    AccessibilityBridge::RemoveWindow(this);
    uia_provider_.reset();
    hwnd_ = nullptr;
}

void Window::DeleteThis()
{
    // If the native window ends while Create is still running, deleting here would leave Create
    // and its caller with a dead pointer. The object is therefore parked until
    // DeleteFailedWindows. After any other call it is gone, and the caller must not use it again.
    if (creating_)
        FailedWindows().emplace_back(this);
    else
        delete this;
}

void Window::DeleteFailedWindows()
{
    FailedWindows().clear();
}

// ---- Messages

LRESULT Window::StaticWindowProc(HWND hwnd, UINT message, WPARAM wParam, LPARAM lParam)
{
    // Comes before the object is looked up, so it hears of moves over each window of this
    // procedure, deaf ones included.
    if (message == WM_MOUSEMOVE && on_mouse_moved)
        on_mouse_moved();
    // The first moment at which handle and object are known together. Messages that arrive before
    // it find no object and take the default way below.
    if (message == WM_NCCREATE) {
        auto* window = static_cast<Window*>(reinterpret_cast<CREATESTRUCT*>(lParam)->lpCreateParams);
        window->hwnd_ = hwnd;
        platform::SetWindowData(hwnd, window);
    }
    auto* window = static_cast<Window*>(platform::GetWindowData(hwnd));
    if (!window)
        return platform::DefaultWindowProcedure(hwnd, message, wParam, lParam);
    if (IsPressOrKey(message) && window->IsDeaf())
        return 0;
    if (message != WM_NCDESTROY)
        return window->HandleMessage(message, wParam, lParam);

    // The order matters: the default procedure finishes first, then the handle forgets the object,
    // and only then may OnFinalMessage end it. The result is kept in a local because the window
    // may no longer exist at the return.
    const LRESULT result = platform::DefaultWindowProcedure(hwnd, message, wParam, lParam);
    platform::SetWindowData(hwnd, nullptr);
    window->OnFinalMessage(hwnd);
    return result;
}

platform::ClickTarget Window::FindClickTarget(HWND hwnd, POINT place)
{
    const Window* window = FromHandle(hwnd);
    // The empty answer means that a click here reaches no control.
    if (!window || window->IsDeaf())
        return {};
    const Control* control = window->FindControlAt(platform::ScreenToClient(hwnd, place));
    // That of a list hears no click: it is hit between the entries, or while these are to hear none.
    const bool is_ground = dynamic_cast<const ScrollableBox*>(control) && !dynamic_cast<const RichEdit*>(control);
    // The weak flag lets the receiver notice that the control has been deleted since. A RichEdit
    // counts as a target although it is a scrollable box.
    return control && !is_ground ? platform::ClickTarget{control->GetWeakFlag(), control->GetPos()}
                                 : platform::ClickTarget();
}

LRESULT Window::HandleMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // Counts this message as a running handler, which DeleteRemovedControls relies on.
    const HandlerScope scope(this);
    const Handled handled = HandleNativeMessage(message, wParam, lParam);
    // When the window is gone, the default procedure must not be called, since it would read hwnd_
    // from the deleted object.
    if (handled.handled || scope.IsWindowGone())
        return handled.result;
    return CallDefaultProc(message, wParam, lParam);
}

LRESULT Window::CallDefaultProc(UINT message, WPARAM wParam, LPARAM lParam)
{
    return platform::DefaultWindowProcedure(hwnd_, message, wParam, lParam);
}

Window::Handled Window::HandleNativeMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // Works on a copy, because a filter may add or remove filters while it handles the message.
    for (IUIMessageFilter* filter : std::vector(message_filters_)) {
        Handled answer;
        answer.result = filter->MessageHandler(message, wParam, lParam, answer.handled);
        // The window follows the mouse in any case.
        if (answer.handled && message != WM_MOUSEMOVE)
            return answer;
    }

    switch (message) {
    case WM_PAINT:
        Paint();
        return {true, 0};
    case WM_ERASEBKGND:
        // 1 says that the background is done, so the system does not clear it before WM_PAINT,
        // which would flicker.
        return {true, 1};
    case WM_SIZE:
        OnSize(wParam);
        return {true, 0};
    case WM_CLOSE:
        OnClose();
        // Left unhandled so that the default procedure goes on to destroy the window.
        return {};
    case WM_ACTIVATE:
        AccessibilityBridge::WindowActivated(this, LOWORD(wParam) != WA_INACTIVE);
        return {};
    case UWM_DELAYED_CLEANUP:
        DeleteRemovedControls();
        return {};
    case WM_SHOWWINDOW:
        GetUIAProvider()->RaiseVisible(wParam != 0);
        // Posted, not done at once: if the window is shown again before the message arrives, the
        // check under UWM_HIDDEN finds it visible and the picture memory stays.
        if (!wParam && !lParam) // not with its owner, with which it comes back at once
            PostMessage(UWM_HIDDEN);
        return {};
    case UWM_HIDDEN:
        if (!platform::IsWindowVisible(hwnd_) && render_context_)
            render_context_->Resize(0, 0); // megabytes, for as long as nobody sees it
        return {};
    default:
        return HandleInput(message, wParam, lParam);
    }
}

void Window::OnSize(WPARAM kind)
{
    const HandlerScope scope(this);
    // The focused control hears of the new size before the tree is arranged. Its handler may close
    // the window, hence the test before root_ is read.
    if (focus_)
        focus_->SendEvent(EventType::WindowSize);
    if (scope.IsWindowGone())
        return;
    if (root_)
        root_->Arrange();
    // Minimizing leaves the shadow as it is.
    if (kind == SIZE_MAXIMIZED || kind == SIZE_RESTORED)
        shadow_.MaximizedOrRestored(kind == SIZE_MAXIMIZED);
}

// What the mouse and the keyboard had begun ends before the window does.
void Window::OnClose()
{
    const HandlerScope scope(this);
    // Each of these events can run a handler that deletes the window, so the scope is asked again
    // before the next member is read.
    if (hover_)
        hover_->SendEvent(EventType::MouseLeave);
    if (!scope.IsWindowGone() && pressed_)
        pressed_->SendEvent(EventType::ButtonUp);
    if (!scope.IsWindowGone())
        SetFocusControl(nullptr);
    if (scope.IsWindowGone())
        return;
    // A window that has got the keyboard meanwhile keeps it.
    const HWND focus = platform::GetFocus();
    if (const HWND owner = platform::GetOwner(hwnd_); owner && (!focus || platform::GetTopLevel(focus) == hwnd_))
        platform::SetFocus(owner);
}

void Window::DeleteRemovedControls()
{
    // A handler further up may still be running in one of them. It asks again when it ends.
    cleanup_waits_ = running_handlers_ > 1;
    if (cleanup_waits_)
        return;
    for (Control* control : std::exchange(removed_controls_, {}))
        delete control;
}

void Window::RaiseWindowEvent(EventType type, const std::vector<EventCallback>& handlers)
{
    if (handlers.empty())
        return;
    // Everything needed from the window is read before the first handler runs, and the loop goes
    // over a copy. A handler may therefore change the list or delete the window. The first one
    // that returns false keeps the rest from being called.
    EventArgs event(type, nullptr);
    event.mouse_point = last_mouse_point_;
    event.timestamp = platform::GetTickCount();
    for (const EventCallback& handler : std::vector(handlers))
        if (!handler(&event))
            return;
}

bool Window::SendNotify(Control* control, EventType type, WPARAM wParam, LPARAM lParam)
{
    // Keeps controls that the handler removes alive until it has returned, even if it runs a loop
    // of its own meanwhile.
    const HandlerScope scope(this);
    EventArgs event(type, control);
    event.mouse_point = last_mouse_point_;
    event.timestamp = platform::GetTickCount();
    event.wParam = wParam;
    event.lParam = lParam;
    control->HandleMessageTemplate(event);
    return true;
}

void Window::DetachWindowPaint(const EventCallback& handler)
{
    // Two std::function objects cannot be compared, so the type of what they hold decides. Each
    // lambda expression has a type of its own, but plain functions with the same signature share
    // one and are detached together.
    std::erase_if(paint_handlers_, [&handler](const EventCallback& attached) {
        return attached.target_type() == handler.target_type();
    });
}

// ---- The control tree

bool Window::AttachRoot(Box* root)
{
    // Done while the old tree is still in place, so that the control losing the focus can be told.
    // The other pointers into that tree are then cleared before it is handed over.
    SetFocusControl(nullptr);
    last_focus_ = key_down_ = new_hover_ = hover_ = pressed_ = nullptr;
    // The old tree is not deleted here, as this call may come from a handler of one of its
    // controls.
    if (root_)
        AddDelayedCleanup(root_);
    root_ = root;
    SetArrangeNeeded(true);
    first_layout_pending_ = true;
    return InitControls(root);
}

bool Window::InitControls(Control* control, Box* parent)
{
    if (!control)
        return false;
    // Without a parent given, the control keeps the one it has.
    control->SetWindow(this, parent ? parent : control->GetParent(), true);
    // Returns null for each control so that the search never stops early and visits the whole
    // tree. If two controls share a name, the one visited later is the one FindControl returns.
    const auto remember = [this](Control* found) -> Control* {
        if (!found->GetName().empty())
            names_[found->GetName()] = found;
        return nullptr;
    };
    control->FindControl(remember, 0);
    return true;
}

void Window::ForgetControl(Control* control)
{
    if (!control)
        return;
    // Every field that may point at the control has to be in this list; a new field of that kind
    // must be added, or it would go on naming a control that has left.
    for (Ref<Control>* field : {&focus_, &last_focus_, &new_hover_, &hover_, &pressed_, &key_down_, &tooltip_control_})
        if (*field == control)
            *field = nullptr;
    if (!control->GetName().empty())
        names_.erase(control->GetName());
}

void Window::AddDelayedCleanup(Control* control)
{
    // The control loses its parent but still knows its window. From the next line on the list owns
    // it: the posted message deletes it later, or the window's destructor if that comes first.
    control->SetWindow(this, nullptr, false);
    removed_controls_.push_back(control);
    PostMessage(UWM_DELAYED_CLEANUP);
}

Control* Window::FindControl(const std::wstring& name) const
{
    // Exact match in the table that InitControls fills; FindSubControlByName below walks the tree
    // instead and ignores letter case.
    const auto found = names_.find(name);
    return found == names_.end() ? nullptr : static_cast<Control*>(found->second);
}

Control* Window::FindSubControlByName(Control* parent, const std::wstring& name) const
{
    if (!parent)
        parent = root_;
    // An empty name would otherwise match the first control that has none.
    if (!parent || name.empty())
        return nullptr;
    const auto same_name = [&name](Control* control) -> Control* {
        const std::wstring& other = control->GetName();
        // The form of std::equal with both ends also compares the lengths, so "ok" does not match
        // "okay".
        const bool same = std::equal(name.begin(), name.end(), other.begin(), other.end(),
                                     [](wchar_t a, wchar_t b) { return std::towlower(a) == std::towlower(b); });
        return same ? control : nullptr;
    };
    return parent->FindControl(same_name, 0);
}

Control* Window::FindControlAt(CPoint point) const
{
    // The finders are asked in the order in which they were added, and the first control found
    // wins over the tree. The copy allows a finder to remove itself during the call.
    for (IControlFromPointFinder* finder : std::vector(point_finders_))
        if (Control* control = finder->ControlAt(point))
            return control;
    return root_ ? root_->FindControl(Itself, kFindVisible | kFindHitTest | kFindTopFirst, point) : nullptr;
}

bool Window::AddControlFromPointFinder(IControlFromPointFinder* finder)
{
    // The window only keeps the pointer, so a finder must be removed before it is deleted. One
    // added twice needs two removals.
    point_finders_.push_back(finder);
    return true;
}

bool Window::RemoveControlFromPointFinder(IControlFromPointFinder* finder)
{
    const auto found = std::find(point_finders_.begin(), point_finders_.end(), finder);
    if (found == point_finders_.end())
        return false;
    point_finders_.erase(found);
    return true;
}

bool Window::AddOptionGroup(const std::wstring& group, Control* control)
{
    // The group comes into being with its first member.
    std::vector<Control*>& members = option_groups_[group];
    if (std::find(members.begin(), members.end(), control) != members.end())
        return false;
    members.push_back(control);
    return true;
}

const std::vector<Control*>* Window::GetOptionGroup(const std::wstring& group) const
{
    // Null stands for a group without members, because RemoveOptionGroup drops a group together
    // with its last one. The pointer must not be kept across such a removal.
    const auto found = option_groups_.find(group);
    return found == option_groups_.end() ? nullptr : &found->second;
}

void Window::RemoveOptionGroup(const std::wstring& group, Control* control)
{
    const auto found = option_groups_.find(group);
    if (found == option_groups_.end())
        return;
    std::erase(found->second, control);
    if (found->second.empty())
        option_groups_.erase(found);
}

// ---- Place and size

CSize Window::ScaledSize(int cx, int cy, bool contains_shadow, bool scale_by_dpi) const
{
    // Scales first and adds the shadow afterwards, so the margins must already be in pixels. At
    // 150 % with margins of 10, a size of 400 x 300 becomes 600 x 450 and then 620 x 470.
    CSize size(cx, cy);
    if (scale_by_dpi)
        DpiScaler::Instance()->ScaleSize(size);
    if (contains_shadow)
        return size;
    const UiRect margin = GetShadowCorner();
    return {size.cx + margin.left + margin.right, size.cy + margin.top + margin.bottom};
}

// 0 stands for no size, with or without a shadow.
CSize Window::WithoutShadow(CSize size, bool contains_shadow) const
{
    if (contains_shadow)
        return size;
    const UiRect margin = GetShadowCorner();
    // With margins of 10, a stored width of 620 gives 600, while 0 stays 0 and does not become
    // -20.
    return {size.cx == 0 ? 0 : size.cx - margin.left - margin.right,
            size.cy == 0 ? 0 : size.cy - margin.top - margin.bottom};
}

void Window::SetInitSize(int cx, int cy, bool contains_shadow, bool scale_by_dpi)
{
    init_size_ = ScaledSize(cx, cy, contains_shadow, scale_by_dpi);
    platform::SetWindowPos(hwnd_, nullptr, 0, 0, init_size_.cx, init_size_.cy,
                           SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void Window::SetInitSizeIfNoRoot(int cx, int cy, bool contains_shadow, bool scale_by_dpi)
{
    // Once a tree is attached, the call changes nothing.
    if (!root_)
        SetInitSize(cx, cy, contains_shadow, scale_by_dpi);
}

CSize Window::GetInitSize(bool contains_shadow) const
{
    // Takes off the shadow only; the result stays in scaled pixels.
    return WithoutShadow(init_size_, contains_shadow);
}

void Window::SetMinInfo(int cx, int cy, bool contains_shadow, bool scale_by_dpi)
{
    const CSize size = ScaledSize(cx, cy, contains_shadow, scale_by_dpi);
    // A 0 from the caller means no limit and has to stay 0. ScaledSize may have turned it into the
    // bare width of the shadow, for example 20.
    min_info_ = {cx == 0 ? 0 : size.cx, cy == 0 ? 0 : size.cy};
}

CSize Window::GetMinInfo(bool contains_shadow) const
{
    return WithoutShadow(min_info_, contains_shadow);
}

void Window::SetMaxInfo(int cx, int cy, bool contains_shadow, bool scale_by_dpi)
{
    const CSize size = ScaledSize(cx, cy, contains_shadow, scale_by_dpi);
    // 0 is kept for the same reason as in SetMinInfo.
    max_info_ = {cx == 0 ? 0 : size.cx, cy == 0 ? 0 : size.cy};
}

CSize Window::GetMaxInfo(bool contains_shadow) const
{
    return WithoutShadow(max_info_, contains_shadow);
}

UiRect Window::GetWindowPos(bool contains_shadow) const
{
    UiRect rect = platform::GetWindowRect(hwnd_);
    if (!contains_shadow)
        rect.Deflate(GetShadowCorner());
    return rect;
}

void Window::SetWindowPosRect(UiRect rect, bool scale_by_dpi, UINT flags, HWND insert_after, bool contains_shadow)
{
    if (scale_by_dpi)
        DpiScaler::Instance()->ScaleRect(rect);
    // Grows the rectangle after scaling, so that the visible part lands where the caller wants it:
    // with margins of 10, left 100 and right 500 become 90 and 510.
    if (!contains_shadow)
        rect.Inflate(GetShadowCorner());
    platform::SetWindowPos(hwnd_, insert_after, rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), flags);
}

void Window::SetWindowPosXY(HWND insert_after, int x, int y, int cx, int cy, UINT flags, bool scale_by_dpi,
                            bool contains_shadow)
{
    SetWindowPosRect({{x, y}, CSize(cx, cy)}, scale_by_dpi, flags, insert_after, contains_shadow);
}

void Window::SetCaptionRect(UiRect rect, bool scale_by_dpi)
{
    // Scaled once and stored in pixels. The corner setters below always scale, so they must be
    // given unscaled values.
    if (scale_by_dpi)
        DpiScaler::Instance()->ScaleRect(rect);
    caption_ = rect;
}

void Window::SetRoundCorner(int cx, int cy)
{
    round_corner_ = {cx, cy};
    DpiScaler::Instance()->ScaleSize(round_corner_);
}

void Window::SetAlphaFixCorner(UiRect rect)
{
    DpiScaler::Instance()->ScaleRect(rect);
    alpha_fix_corner_ = rect;
}

// ---- The window's own resources

void Window::SetResourcePath(const std::wstring& path)
{
    resource_path_ = path;
    // Either separator at the end is accepted, so "skins/login" becomes "skins/login/" and
    // "skins\login\" stays. An empty path stays empty and does not turn into the root folder.
    if (!path.empty() && path.back() != L'/' && path.back() != L'\\')
        resource_path_ += L'/';
}

std::wstring Window::GetClassAttributes(const std::wstring& name) const
{
    // Looks at the window's own classes only; an empty result does not tell whether the shared
    // ones know the name.
    const auto found = classes_.find(name);
    return found == classes_.end() ? std::wstring() : found->second;
}

void Window::AddTextColor(const std::wstring& name, const std::wstring& value)
{
    // The first character, the "#", is cut off. substr(1) would throw for an empty string, which
    // therefore becomes 0, like an unknown name.
    text_colors_[name] = value.empty() ? 0 : TextUtil::ToHex(value.substr(1));
}

std::uint32_t Window::GetTextColor(const std::wstring& name) const
{
    const auto found = text_colors_.find(name);
    return found == text_colors_.end() ? 0 : found->second;
}

void Window::SetTextId(const std::wstring& key)
{
    const std::wstring title = LangStrings::Instance()->GetText(key);
    platform::SetWindowText(hwnd_, title);
    // Assistive programs get the same title as the native window, so both have to be set together.
    GetUIAProvider()->SetTitle(title);
}

UIAWindowProvider* Window::GetUIAProvider()
{
    // Made when first asked for. The window owns it and OnFinalMessage destroys it, so callers
    // should fetch it anew and not keep the pointer.
    if (!uia_provider_)
        uia_provider_ = std::make_unique<UIAWindowProvider>(this);
    return uia_provider_.get();
}

} // namespace ui
