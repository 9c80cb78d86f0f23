#pragma once

#include <chrono>
#include <list>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/nbase/WeakCallback.h"
#include "platform/window/Window.h"
#include "uikit/controls/Events.h"
#include "uikit/core/Ref.h"
#include "uikit/core/Region.h"
#include "uikit/core/Shadow.h"

namespace ui {

class Box;
class Control;
class IRenderContext;
class UIAWindowProvider;

inline constexpr UINT CS_DBLCLKS = 0x0008; // the class takes double clicks

// The window's own messages
inline constexpr UINT UWM_DELAYED_CLEANUP = WM_APP + 1;
inline constexpr UINT UWM_CLOSE_REQUEST = WM_APP + 2; // to the top of the owners: the viewer wants to close
inline constexpr UINT UWM_HIDDEN = WM_APP + 3;

// Sees every message of a window first.
class IUIMessageFilter {
public:
    virtual ~IUIMessageFilter() = default;
    virtual LRESULT MessageHandler(UINT message, WPARAM wParam, LPARAM lParam, bool& handled) = 0;
};

// Names the control at a point before the window searches its own; it may belong to another window.
class IControlFromPointFinder {
public:
    virtual ~IControlFromPointFinder() = default;
    virtual Control* ControlAt(CPoint point) = 0;
};

// A native window with a tree of controls in it. It sends each input to the control that it concerns, lays the tree
// out when something asked for it, and paints what was invalidated into a picture that it keeps.
//
// Handlers may destroy a control, or the window itself: nothing of either is used after a handler has run without a
// look at its weak flag.
class Window : public virtual nbase::SupportWeakCallback {
public:
    Window();
    ~Window() override;
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    // ---- Creation and end
    virtual std::wstring GetWindowClassName() const { return {}; }
    virtual UINT GetClassStyle() const { return 0; }

    // None on failure; the object then stays alive and does nothing. With WS_CHILD the parent holds the window,
    // otherwise it owns it.
    virtual HWND Create(HWND parent, const std::wstring& name, UINT style, UINT extended_style, bool layered = true,
                        const UiRect& rect = {});
    static int GetLastCreateError();
    static Window* FromHandle(HWND window); // none when it is gone
    static void DeleteFailedWindows();      // when the toolkit shuts down
    // Fades out, then closes; the code arrives with WM_CLOSE.
    virtual void Close(UINT code = 0);
    virtual void ShowWindow(bool show = true, bool take_focus = true);
    void CenterWindow(); // over its owner, else on its monitor

    HWND GetHWND() const { return hwnd_; }
    bool IsModal() const { return modal_; }
    bool IsClosing() const { return closing_; }
    bool IsLayeredWindow() const { return layered_; }

    LRESULT SendMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
    bool PostMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0);

    // ---- The control tree
    bool AttachRoot(Box* root); // owns it from now on
    Box* GetRoot() const { return root_; }
    bool InitControls(Control* control, Box* parent = nullptr);
    void ForgetControl(Control* control);
    // Deletes the control once no handler of this window runs any more.
    void AddDelayedCleanup(Control* control);

    Control* FindControl(const std::wstring& name) const;                           // exact
    Control* FindSubControlByName(Control* parent, const std::wstring& name) const; // whatever the letter case
    Control* FindControlAt(CPoint point) const;
    bool AddControlFromPointFinder(IControlFromPointFinder* finder);
    bool RemoveControlFromPointFinder(IControlFromPointFinder* finder);
    void AddMessageFilter(IUIMessageFilter* filter) { message_filters_.push_back(filter); }
    void RemoveMessageFilter(IUIMessageFilter* filter) { std::erase(message_filters_, filter); }

    // Options of which one is selected.
    bool AddOptionGroup(const std::wstring& group, Control* control);
    const std::vector<Control*>* GetOptionGroup(const std::wstring& group) const;
    void RemoveOptionGroup(const std::wstring& group, Control* control);

    // ---- Focus: the rules are the same in every window.
    //
    // Tab goes through all that answers keys, in the order of the layout, into the windows that lie inside and out
    // again, and scrolls to what it reaches. It goes on where the focus was last, or begins at the first stop.
    // A window that gets the keyboard back gives it to what had it; by key, a control that was disabled gets it back.
    // A dialog or menu that was opened by a key begins with its first stop.
    // The wheel gives the keyboard to the list that it scrolls. Page Up and Down, Home and End scroll the page from
    // wherever nothing else answers them.
    Control* GetFocusControl() const;
    void SetFocusControl(Control* control);
    void FocusByPointer(Control& control);
    bool IsKeyOfFocus(WPARAM key) const; // it presses the control that has the focus
    // As the Tab key does; within a menu or another part of the window, it goes round in that.
    bool MoveFocusByTab(bool forward, Control* within = nullptr);
    bool MoveInMenu(WPARAM key, Control* menu);                // the arrow keys do the same there; false for other keys
    static std::vector<Control*> GetTabStops(Control* within); // in the order of the Tab key
    // For a window that has just opened over another one, or shows something else now, and has no focus yet.
    void GoOnByKey();

    // ---- Mouse and events
    Control* GetHoverControl() const;
    CPoint GetLastMousePoint() const { return last_mouse_point_; }
    void SetCapture();
    void ReleaseCapture();
    bool IsCaptured() const { return captured_; }
    void CancelPress(); // what is held down by the mouse or a finger has been neither clicked nor dragged
    // For so long the window hears no press and no key: they were on their way to what was there before.
    void BeDeafFor(std::chrono::milliseconds time) { deaf_until_ = std::chrono::steady_clock::now() + time; }
    bool IsDeaf() const { return std::chrono::steady_clock::now() < deaf_until_; }
    void HideTooltip();
    void SkipTooltip(); // of the control under the mouse, until that leaves it: it would lie over what has opened

    // A SetFocus with wParam 1 gives back what the control had: it has not been chosen anew.
    bool SendNotify(Control* control, EventType type, WPARAM wParam = 0, LPARAM lParam = 0);
    void AttachWindowClose(const EventCallback& handler) { close_handlers_.push_back(handler); }
    void AttachWindowPaint(const EventCallback& handler) { paint_handlers_.push_back(handler); }
    // Removes every paint handler that is the same kind of function object.
    void DetachWindowPaint(const EventCallback& handler);

    // ---- Layout and painting
    void SetArrangeNeeded(bool needed);
    void Layout(); // of all that has changed since the last picture
    unsigned GetNextLayout() const { return next_layout_; }
    void Invalidate(const UiRect& rect); // client coordinates
    void Paint();                        // now, what is invalid
    void DrawAhead();                    // the same, but the screen gets it with the next paint
    // Moves the picture inside the rectangle instead of drawing it again; only what appears at its edges is drawn. What
    // lies over the control is drawn again. False when that cannot be done: the caller then invalidates.
    // `fixed` are the parts of it that do not move, such as a floating scroll bar.
    bool ScrollPixels(Control* control, const UiRect& rect, int dx, int dy, const std::vector<UiRect>& fixed = {});
    IRenderContext* GetRenderContext() const { return render_context_.get(); }
    void SetRenderTransparent(bool transparent);

    // ---- Place and size. The shadow's margin belongs to the native window but not to its content.
    void SetInitSize(int cx, int cy, bool contains_shadow = false, bool scale_by_dpi = true);
    void SetInitSizeIfNoRoot(int cx, int cy, bool contains_shadow = false, bool scale_by_dpi = true);
    CSize GetInitSize(bool contains_shadow = false) const;
    void SetMinInfo(int cx, int cy, bool contains_shadow = false, bool scale_by_dpi = true);
    CSize GetMinInfo(bool contains_shadow = false) const;
    void SetMaxInfo(int cx, int cy, bool contains_shadow = false, bool scale_by_dpi = true);
    CSize GetMaxInfo(bool contains_shadow = false) const;
    UiRect GetWindowPos(bool contains_shadow = false) const;
    void SetWindowPosRect(UiRect rect, bool scale_by_dpi, UINT flags, HWND insert_after = nullptr,
                          bool contains_shadow = false);
    void SetWindowPosXY(HWND insert_after, int x, int y, int cx, int cy, UINT flags, bool scale_by_dpi = false,
                        bool contains_shadow = false);

    void SetSizeBox(const UiRect& widths) { size_box_ = widths; }
    const UiRect& GetSizeBox() const { return size_box_; }
    void SetCaptionRect(UiRect rect, bool scale_by_dpi = true);
    const UiRect& GetCaptionRect() const { return caption_; }
    void SetRoundCorner(int cx, int cy);
    CSize GetRoundCorner() const { return round_corner_; }
    void SetAlphaFixCorner(UiRect rect);
    const UiRect& GetAlphaFixCorner() const { return alpha_fix_corner_; }
    void SetHeightPercent(double percent) { height_percent_ = percent; }

    void SetShadowAttached(bool attached) { shadow_.SetShadowAttached(attached); }
    void SetShadowImage(const std::wstring& image) { shadow_.SetShadowImage(image); }
    void SetShadowCorner(const UiRect& insets, bool scale_by_dpi = true)
    {
        shadow_.SetShadowCorner(insets, scale_by_dpi);
    }
    UiRect GetShadowCorner() const { return shadow_.GetShadowCorner(); }

    // ---- The window's own resources
    const std::wstring& GetResourcePath() const { return resource_path_; }
    void SetResourcePath(const std::wstring& path);
    void AddClass(const std::wstring& name, const std::wstring& attributes) { classes_[name] = attributes; }
    std::wstring GetClassAttributes(const std::wstring& name) const;
    void AddTextColor(const std::wstring& name, const std::wstring& value);
    std::uint32_t GetTextColor(const std::wstring& name) const; // 0 when there is none
    void SetTextId(const std::wstring& key);                    // the title, by its language key

    // What assistive programs see; made when one asks.
    UIAWindowProvider* GetUIAProvider();

protected:
    void InitNativeWindow(HWND window);
    // After the last message. An override cleans up first and calls its base last.
    virtual void OnFinalMessage(HWND window);
    virtual LRESULT HandleMessage(UINT message, WPARAM wParam, LPARAM lParam);
    virtual void OnFirstLayout(); // fades the window in
    // False: only Tab gives a control the focus, and after a click all keys are the window's.
    virtual bool TakesFocusByPointer() const { return true; }
    LRESULT CallDefaultProc(UINT message, WPARAM wParam, LPARAM lParam);
    // What a root of automatic size needs; false when its size is fixed.
    bool GetAutoSize(CSize& size) const;
    // The end of a window that was made with new. After a failed Create the object stays until the toolkit shuts down,
    // because its maker goes on using it.
    void DeleteThis();

    Shadow shadow_;

private:
    // While one lives, a handler of this window may be running: removed controls are kept.
    class HandlerScope;
    struct Handled {
        bool handled = false;
        LRESULT result = 0;
    };

    static LRESULT StaticWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    static platform::ClickTarget FindClickTarget(HWND window, POINT place);
    Handled HandleNativeMessage(UINT message, WPARAM wParam, LPARAM lParam);
    Handled HandleInput(UINT message, WPARAM wParam, LPARAM lParam);
    Handled HandleKeyboard(UINT message, WPARAM wParam, LPARAM lParam);

    void OnSize(WPARAM kind);
    void OnClose();
    void OnMouseMove(WPARAM wParam, LPARAM lParam);
    void OnMouseLeave();
    void OnMouseHover(LPARAM lParam);
    void OnPress(EventType type, WPARAM wParam, LPARAM lParam);
    void OnRelease(EventType type, WPARAM wParam, LPARAM lParam);
    void OnContextMenu(WPARAM wParam, LPARAM lParam);
    void OnMouseWheel(WPARAM wParam, LPARAM lParam);
    bool OnSetCursor(WPARAM wParam, LPARAM lParam);
    void OnKeyDown(WPARAM wParam, LPARAM lParam);
    void OnKillFocus(LPARAM lParam);

    bool UpdateHover(CPoint point, WPARAM wParam, LPARAM lParam);
    void TakeFocusByPointer();
    void FocusByWheel(Control& control);
    void GiveFocusBack();
    void ChangeFocus(Control* control, bool is_return);
    void DropFocus();
    Control* FindForKey(WPARAM key) const;
    Control* FindPage() const;
    Window* GetHolder() const;
    Box* GetOutermostRoot() const;
    Control* NextTabStop(bool forward, Control* within) const;
    void DeleteRemovedControls();
    void RaiseWindowEvent(EventType type, const std::vector<EventCallback>& handlers);

    void Draw();
    void DrawFocusRing(const UiRect& piece);
    UiRect GetFocusRing() const; // empty when there is none
    void InvalidateFocusRing() { Invalidate(GetFocusRing()); }
    void Present();
    void InvalidateScreen(); // the picture is right, but the screen shows something else
    void OnFadeInStep(int value);
    CSize ScaledSize(int cx, int cy, bool contains_shadow, bool scale_by_dpi) const;
    CSize WithoutShadow(CSize size, bool contains_shadow) const;

    HWND hwnd_ = nullptr;
    Box* root_ = nullptr;
    std::unique_ptr<IRenderContext> render_context_;
    std::unique_ptr<UIAWindowProvider> uia_provider_;

    CSize min_info_;
    CSize max_info_;
    CSize init_size_;
    UiRect size_box_;
    UiRect caption_;
    CSize round_corner_;
    UiRect alpha_fix_corner_;
    double height_percent_ = 0;

    bool layered_ = true;
    bool modal_ = false;
    bool creating_ = false;
    bool closing_ = false;
    nbase::WeakCallbackFlag close_flag_;

    // Painting
    bool arrange_needed_ = false;
    unsigned next_layout_ = 1;
    bool first_layout_pending_ = true;
    int window_alpha_ = 255;
    Region damage_;  // must be drawn again
    Region changed_; // has changed in the picture but not yet on the screen

    // Input
    Ref<Control> focus_;
    Ref<Control> last_focus_; // may lie in a window inside this one
    Ref<Control> new_hover_;  // under the mouse
    Ref<Control> hover_;      // has been told that the mouse entered
    Ref<Control> pressed_;
    Ref<Control> key_down_;
    Ref<Control> tooltip_control_;
    std::wstring tooltip_text_;
    CPoint last_mouse_point_{-1, -1};
    bool mouse_tracking_ = false;
    bool captured_ = false;
    std::chrono::steady_clock::time_point deaf_until_;
    bool gives_focus_back_ = false; // it was lost with the keyboard, or with the control that had it
    bool swallow_tab_ = false;      // the character of a Tab that moved the focus
    static bool is_by_key_;         // how the viewer moves; by key the focus shows where it is

    std::wstring resource_path_;
    std::map<std::wstring, std::wstring> classes_;
    std::map<std::wstring, std::uint32_t> text_colors_;
    std::map<std::wstring, std::vector<Control*>> option_groups_;
    std::map<std::wstring, Ref<Control>> names_;
    std::vector<EventCallback> close_handlers_;
    std::vector<EventCallback> paint_handlers_;
    std::vector<IUIMessageFilter*> message_filters_;
    std::vector<IControlFromPointFinder*> point_finders_;
    std::vector<Control*> removed_controls_;
    int running_handlers_ = 0;
    bool cleanup_waits_ = false;
};

} // namespace ui
