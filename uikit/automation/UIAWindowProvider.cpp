#include "uikit/automation/UIAWindowProvider.h"

#include "uikit/automation/AccessibilityBridge.h"
#include "uikit/automation/Accessible.h"
#include "uikit/controls/Box.h"
#include "uikit/core/Window.h"

#include <utility>

namespace ui {

namespace {

class WindowNode : public AccessibleNode {
public:
    explicit WindowNode(UIAWindowProvider& provider) : provider_(provider) {}

    // Without a title: what the desktop lists it as; a window that is not listed begins with what it is about.
    std::wstring GetName() const override
    {
        if (IsInner())
            return {};
        if (!provider_.GetTitle().empty())
            return provider_.GetTitle();
        Box* const root = provider_.GetWindow()->GetRoot();
        const bool is_tool = platform::GetWindowExtendedStyle(window()) & WS_EX_TOOLWINDOW;
        if (!root || (!platform::GetOwner(window()) && !is_tool))
            return platform::GetWindowText(window());
        const auto says = [](Control* control) { return control->GetWords().empty() ? nullptr : control; };
        Control* const first = root->FindControl(says, kFindVisible);
        return first ? first->GetWords() : std::wstring();
    }
    std::wstring GetId() const override { return provider_.GetWindow()->GetWindowClassName(); }
    AtkRole GetRole() const override { return IsInner() ? ATK_ROLE_PANEL : ATK_ROLE_FRAME; }
    std::vector<AtkStateType> GetStates() const override
    {
        std::vector<AtkStateType> states = {ATK_STATE_ENABLED, ATK_STATE_SENSITIVE, ATK_STATE_FOCUSABLE};
        if (platform::IsWindowVisible(window()))
            states.insert(states.end(), {ATK_STATE_VISIBLE, ATK_STATE_SHOWING});
        if (platform::GetForegroundWindow() == window())
            states.push_back(ATK_STATE_ACTIVE);
        if (provider_.GetVisualState() == UIAWindowProvider::VisualState::Minimized)
            states.push_back(ATK_STATE_ICONIFIED);
        if (provider_.CanResize())
            states.push_back(ATK_STATE_RESIZABLE);
        if (provider_.IsModal())
            states.push_back(ATK_STATE_MODAL);
        return states;
    }

    AtkObject* GetParent() const override { return AccessibilityBridge::GetParent(provider_.GetWindow()); }
    int GetIndexInParent() const override { return AccessibilityBridge::GetIndexInParent(provider_.GetWindow()); }
    int GetChildCount() const override { return static_cast<int>(GetChildren().size()); }
    AtkObject* GetChild(int index) const override
    {
        const std::vector<AtkObject*> children = GetChildren();
        const auto number = static_cast<std::size_t>(index);
        return number < children.size() ? children[number] : nullptr;
    }

    UiRect GetBounds() const override { return provider_.GetBoundingRectangle(); }
    AtkObject* GetChildAt(CPoint point) const override
    {
        UIAControlProvider* found = provider_.ElementProviderFromPoint(point);
        return found ? found->GetAccessible() : nullptr;
    }
    void TakeFocus() override { platform::SetForegroundWindow(window()); }

    std::vector<const char*> GetActions() const override { return {kClose, kMinimize, kMaximize, kRestore}; }
    void DoAction(const char* action) override
    {
        using State = UIAWindowProvider::VisualState;
        if (action == kClose)
            provider_.Close();
        else
            provider_.SetVisualState(action == kMinimize   ? State::Minimized
                                     : action == kMaximize ? State::Maximized
                                                           : State::Normal);
    }

private:
    static constexpr const char* kClose = "close";
    static constexpr const char* kMinimize = "minimize";
    static constexpr const char* kMaximize = "maximize";
    static constexpr const char* kRestore = "restore";

    HWND window() const { return provider_.GetWindow()->GetHWND(); }
    bool IsInner() const { return platform::GetWindowStyle(window()) & WS_CHILD; }
    std::vector<AtkObject*> GetChildren() const
    {
        std::vector<AtkObject*> children;
        if (UIAControlProvider* root = provider_.GetFirstChild())
            children.push_back(root->GetAccessible());
        for (Window* inner : AccessibilityBridge::GetWindowsIn(provider_.GetWindow()))
            children.push_back(inner->GetUIAProvider()->GetAccessible());
        return children;
    }

    UIAWindowProvider& provider_;
};

} // namespace

UIAWindowProvider::~UIAWindowProvider()
{
    ReleaseAccessible(accessible_);
}

AtkObject* UIAWindowProvider::GetAccessible()
{
    if (!accessible_) {
        accessible_ = MakeAccessible(std::make_unique<WindowNode>(*this), kHasActions | kIsWindow);
        told_name_ = WindowNode(*this).GetName();
    }
    return accessible_;
}

void UIAWindowProvider::SetTitle(const std::wstring& title)
{
    title_ = title;
    RaiseNameChanged();
}

void UIAWindowProvider::RaiseNameChanged()
{
    if (!accessible_)
        return;
    const std::wstring name = WindowNode(*this).GetName();
    if (std::exchange(told_name_, name) != name)
        g_object_notify(G_OBJECT(accessible_), "accessible-name");
}

void UIAWindowProvider::RaiseVisible(bool visible)
{
    if (!accessible_)
        return;
    atk_object_notify_state_change(accessible_, ATK_STATE_VISIBLE, visible);
    atk_object_notify_state_change(accessible_, ATK_STATE_SHOWING, visible);
    const auto tell = [visible](Control* control) -> Control* {
        if (control->HasUIAProvider())
            control->GetUIAProvider()->TellVisible(visible);
        return nullptr;
    };
    if (Box* const root = window_->GetRoot())
        root->FindControl(tell, kFindVisible);
}

UIAControlProvider* UIAWindowProvider::GetFirstChild() const
{
    return ProviderOf(window_->GetRoot());
}

UIAControlProvider* UIAWindowProvider::ElementProviderFromPoint(CPoint screen_point) const
{
    return ProviderOf(window_->FindControlAt(platform::ScreenToClient(window_->GetHWND(), screen_point)));
}

UIAControlProvider* UIAWindowProvider::GetFocus() const
{
    return ProviderOf(window_->GetFocusControl());
}

UiRect UIAWindowProvider::GetBoundingRectangle() const
{
    return platform::GetWindowRect(window_->GetHWND());
}

void UIAWindowProvider::SetVisualState(VisualState state)
{
    const WPARAM command = state == VisualState::Normal      ? SC_RESTORE
                           : state == VisualState::Maximized ? SC_MAXIMIZE
                                                             : SC_MINIMIZE;
    window_->SendMessage(WM_SYSCOMMAND, command);
}

UIAWindowProvider::VisualState UIAWindowProvider::GetVisualState() const
{
    if (platform::IsIconic(window_->GetHWND()))
        return VisualState::Minimized;
    return platform::IsZoomed(window_->GetHWND()) ? VisualState::Maximized : VisualState::Normal;
}

void UIAWindowProvider::Close()
{
    window_->Close(1);
}

bool UIAWindowProvider::IsModal() const
{
    return window_->IsModal();
}

bool UIAWindowProvider::IsTopmost() const
{
    return (platform::GetWindowExtendedStyle(window_->GetHWND()) & WS_EX_TOPMOST) != 0;
}

bool UIAWindowProvider::CanMove() const
{
    const UiRect& caption = window_->GetCaptionRect();
    return caption.GetWidth() != 0 && caption.GetHeight() != 0;
}

bool UIAWindowProvider::CanResize() const
{
    const UiRect& borders = window_->GetSizeBox();
    return borders.GetWidth() != 0 || borders.GetHeight() != 0;
}

void UIAWindowProvider::Move(int x, int y)
{
    window_->SetWindowPosRect({CPoint(x, y), window_->GetWindowPos().GetSize()}, false,
                              SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void UIAWindowProvider::Resize(int width, int height)
{
    window_->SetInitSize(width, height, false, false);
}

} // namespace ui
