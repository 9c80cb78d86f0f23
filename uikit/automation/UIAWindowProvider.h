#pragma once

#include "uikit/automation/UIAProvider.h"

namespace ui {

// What assistive programs learn of a window and may do with it: the root above its controls.
class UIAWindowProvider {
public:
    explicit UIAWindowProvider(Window* window) : window_(window) {}
    ~UIAWindowProvider();
    UIAWindowProvider(const UIAWindowProvider&) = delete;
    UIAWindowProvider& operator=(const UIAWindowProvider&) = delete;

    enum class VisualState { Normal, Maximized, Minimized };

    Window* GetWindow() const { return window_; }
    void SetTitle(const std::wstring& title); // what the window is, in the viewer's language
    const std::wstring& GetTitle() const { return title_; }

    UIAControlProvider* GetFirstChild() const;
    UIAControlProvider* ElementProviderFromPoint(CPoint screen_point) const;
    UIAControlProvider* GetFocus() const;
    UiRect GetBoundingRectangle() const; // on the screen

    void SetVisualState(VisualState state);
    VisualState GetVisualState() const;
    void Close();
    bool IsModal() const;
    bool IsTopmost() const;

    bool CanMove() const;
    bool CanResize() const;
    void Move(int x, int y);
    void Resize(int width, int height);

    AtkObject* GetAccessible();
    // Listeners remember what they have been told.
    void RaiseNameChanged();
    void RaiseVisible(bool visible);

private:
    Window* window_;
    std::wstring title_;
    std::wstring told_name_;
    AtkObject* accessible_ = nullptr;
};

} // namespace ui
