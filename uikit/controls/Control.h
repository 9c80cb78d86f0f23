#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "uikit/controls/Events.h"
#include "uikit/controls/PlaceHolder.h"
#include "uikit/core/UserDataBase.h"

namespace ui {

struct BoxShadow;
class ControlAnimations;
class Image;
class IRenderContext;
class StateColors;
class StateImageKinds;
class UIAControlProvider;
struct ImageDrawParams;

enum class AnimationType;
enum ControlState { kNormal = 0, kHot = 1, kPushed = 2, kDisabled = 3 };
enum class CursorType { Arrow = 0, Hand = 1, IBeam = 2 };

// What a search passes over, and in which order it goes.
enum FindFlags : std::uint32_t {
    kFindVisible = 1,
    kFindEnabled = 2,
    kFindHitTest = 4,  // only what lies under the point and takes the mouse
    kFindTopFirst = 8, // the last child, which lies on top, comes first
    kFindMeFirst = 0x80000000,
};
// Gives the control that was sought, mostly its argument, or none to go on.
using FindControlProc = std::function<Control*(Control*)>;

// The base of everything that a window shows: state, colours, pictures, border, input and painting.
class Control : public PlaceHolder {
public:
    Control();
    ~Control() override;

    virtual std::wstring GetType() const { return L"Control"; }

    // ---- Attributes, as layout files write them. A name that no class knows is ignored.
    virtual void SetAttribute(const std::wstring& name, const std::wstring& value);
    void ApplyAttributeList(const std::wstring& list); // name="value" name="value"
    void ApplyClass(const std::wstring& names);        // classes of the theme or of the window
    // ARGB of a colour's name, #AARRGGBB or 0xAARRGGBB; 0, which paints nothing, for anything else.
    std::uint32_t GetColor(const std::wstring& text) const;

    // ---- Events
    CEventSource& OnEvent(EventType type) { return events_[type]; }
    void AttachEvent(EventType type, EventCallback callback) { events_[type] += std::move(callback); }
    void DetachEvent(EventType type) { events_.erase(type); } // all handlers of the type
    void AttachXmlEvent(EventType type, EventCallback callback) { xml_events_[type] += std::move(callback); }
    void AttachClick(EventCallback callback) { AttachEvent(EventType::Click, std::move(callback)); }
    void AttachMouseEnter(EventCallback callback) { AttachEvent(EventType::MouseEnter, std::move(callback)); }
    void AttachMouseLeave(EventCallback callback) { AttachEvent(EventType::MouseLeave, std::move(callback)); }
    void AttachMouseHover(EventCallback callback) { AttachEvent(EventType::MouseHover, std::move(callback)); }
    void AttachButtonUp(EventCallback callback) { AttachEvent(EventType::ButtonUp, std::move(callback)); }
    void AttachTextChange(EventCallback callback) { AttachEvent(EventType::TextChange, std::move(callback)); }

    // Builds the event and delivers it. A point of 0, 0 stands for the window's last mouse point.
    void SendEvent(EventType type, WPARAM wParam = 0, LPARAM lParam = 0, wchar_t key = 0, CPoint mouse_point = {},
                   float pressure = 0);
    // Handlers first, then the control's own handling, which may hand the event to the parent.
    virtual void HandleMessageTemplate(EventArgs& event);
    virtual void HandleMessage(EventArgs& event);

    // Run by the destructor. The number takes the callback back.
    int AttachCallback(std::function<void()> callback);
    void DetachCallback(int number) { destroy_callbacks_.erase(number); }

    // ---- Visibility and input
    virtual void SetVisible(bool value);
    virtual void SetFadeVisible(bool value); // with the show animations that are switched on
    virtual void SetInternVisible(bool value);
    virtual bool IsEnabled() const { return enabled_; }
    virtual void SetEnabled(bool value);
    virtual bool IsMouseEnabled() const { return mouse_enabled_; }
    virtual void SetMouseEnabled(bool value) { mouse_enabled_ = value; }
    virtual bool IsKeyboardEnabled() const { return keyboard_enabled_; }
    virtual void SetKeyboardEnabled(bool value) { keyboard_enabled_ = value; }
    virtual bool IsFocused() const;
    virtual void SetFocus();
    void ScrollIntoView(); // each box around it, as far as it takes
    virtual std::uint32_t GetControlFlags() const { return tab_stop_ ? 1 : 0; } // 1: the Tab key stops here
    virtual bool IsMouseFocused() const { return mouse_focused_; }
    virtual void SetMouseFocused(bool value) { mouse_focused_ = value; }
    virtual bool IsActivatable() const { return IsVisible() && IsEnabled(); }
    virtual void Activate() {}
    virtual void Deactivate() {}
    virtual bool IsActivated() const { return true; }
    virtual void SetReceivePointerMsg(bool value) { receive_pointer_ = value; }
    bool IsReceivePointerMsg() const { return receive_pointer_; }
    bool IsButtonUpOnFocusLoss() const { return button_up_on_focus_loss_; }
    void SetNoFocus() { no_focus_ = true; }
    void SetTabStop(bool value) { tab_stop_ = value; }
    CursorType GetCursorType() const { return cursor_type_; }
    void SetCursorType(CursorType type) { cursor_type_ = type; }

    virtual Control* FindControl(const FindControlProc& find, std::uint32_t flags, CPoint point = {});
    // A window that lies over the control and belongs to its content.
    virtual HWND GetInnerWindow() const { return nullptr; }
    virtual bool IsPointInWithScrollOffset(CPoint point) const;

    // ---- State
    int GetState() const { return state_; }
    virtual void SetState(int state);
    virtual void PrivateSetState(int state) { state_ = state; } // does not paint
    virtual bool HasHotState() const;

    // The number of the layout that shows the last change between seen and hidden.
    unsigned GetVisibilityChange() const { return visibility_change_; }

    // ---- Size and place
    CSize EstimateSize(CSize available) override;
    // The size of the control's text; it may ask for another estimate next time.
    virtual CSize EstimateText(CSize available, bool& re_estimate);
    UiRect GetPos(bool with_shadow = true) const override;
    void SetPos(UiRect rect) override;
    virtual UiRect GetMargin() const { return margin_; } // as the layouts use it
    virtual UiRect GetMarginOriginal() const;            // as it was given
    virtual void SetMargin(UiRect margin, bool forced = false, bool need_dpi_scale = true);
    CPoint GetRenderOffset() const { return render_offset_; }
    void SetRenderOffset(CPoint offset); // content appears moved by minus the offset
    void SetRenderOffsetX(int x) { SetRenderOffset({x, render_offset_.y}); }
    void SetRenderOffsetY(int y) { SetRenderOffset({render_offset_.x, y}); }

    // ---- Texts and data that travel with the control
    // What can be read on the control, for who cannot see it; with whole_only nothing of a text that is cut off.
    virtual std::wstring GetWords(bool /*whole_only*/ = false) { return {}; }
    virtual std::wstring GetToolTipText() const;
    virtual void SetToolTipText(const std::wstring& text); // "<n>" becomes a line break
    virtual void SetToolTipTextId(const std::wstring& id);
    std::string GetUTF8ToolTipText() const;
    void SetUTF8ToolTipText(const std::string& text);
    void SetUTF8ToolTipTextId(const std::string& id);
    int GetToolTipWidth() const { return tooltip_width_; }
    void SetToolTipWidth(int width);
    const std::wstring& GetDataID() const { return data_id_; }
    void SetDataID(const std::wstring& id) { data_id_ = id; }
    std::string GetUTF8DataID() const;
    void SetUTF8DataID(const std::string& id);
    bool IsContextMenuUsed() const { return context_menu_used_; }
    void SetContextMenuUsed(bool value) { context_menu_used_ = value; }
    const std::wstring& GetMenuPopup() const { return menu_popup_; }
    void SetMenuPopup(const std::wstring& text) { menu_popup_ = text; }
    const std::wstring& GetMenuAlign() const { return menu_align_; }
    void SetMenuAlign(const std::wstring& text) { menu_align_ = text; }
    UserDataBase* GetUserDataBase() const { return user_data_base_.get(); }
    void SetUserDataBase(std::unique_ptr<UserDataBase> data) { user_data_base_ = std::move(data); }
    void* GetUserData() const { return user_data_; }
    void SetUserData(void* data) { user_data_ = data; }

    // ---- Look. Colours are texts, resolved when painting; pictures are image strings.
    const std::wstring& GetBkColor() const { return bk_color_; }
    void SetBkColor(const std::wstring& color) { ChangeLook(bk_color_, color); }
    // One colour or none behind everything else, the same at every place.
    bool HasPlainBackground() const { return bk_color2_.empty() && GetBkImage().empty() && !HasStateImages(); }
    void SetBkColor2(const std::wstring& color) { ChangeLook(bk_color2_, color); }
    void SetBkColor2Angle(double angle);
    void SetHasBkColor(bool value) { ChangeLook(has_bk_color_, value); }
    bool IsHasBkColor() const { return has_bk_color_; }
    void SetForeColor(const std::wstring& color) { ChangeLook(fore_color_, color); }
    void SetBorderColor(const std::wstring& color) { ChangeLook(border_color_, color); }
    void SetCircleOutline(bool value) { ChangeLook(circle_outline_, value); }
    void SetOutlineSize(int size) { ChangeLook(outline_size_, size); }
    void SetOutlineColor(const std::wstring& color) { ChangeLook(outline_color_, color); }
    void SetHotOutlineColor(const std::wstring& color) { ChangeLook(hot_outline_color_, color); }
    void SetLoadingBkColor(const std::wstring& color) { ChangeLook(loading_bk_color_, color); }
    UiRect GetBorderWidths() const; // of what is drawn
    void SetBorderSizeInt(int width);
    void SetBorderSize(UiRect widths);
    void SetLeftBorderSize(int width);
    void SetTopBorderSize(int width);
    void SetRightBorderSize(int width);
    void SetBottomBorderSize(int width);
    CSize GetBorderRound() const { return border_round_; }
    void SetBorderRound(CSize ellipse);
    void SetBoxShadow(const std::wstring& shadow);
    void SetStateColor(int state, const std::wstring& color);
    std::wstring GetBkImage() const;
    void SetBkImage(const std::wstring& image);
    void SetLoadingImage(const std::wstring& image);
    void SetStateImage(int state, const std::wstring& image);
    std::wstring GetForeStateImage(int state) const;
    void SetForeStateImage(int state, const std::wstring& image);
    int GetAlpha() const { return alpha_; }
    void SetAlpha(int alpha) { ChangeLook(alpha_, alpha); }
    int GetHotAlpha() const { return hot_alpha_; }
    void SetHotAlpha(int alpha) { ChangeLook(hot_alpha_, alpha); }
    void PrivateSetHotAlpha(int alpha) { hot_alpha_ = alpha; }
    void SetHotScaleProgress(int progress) { ChangeLook(hot_scale_progress_, progress); }
    void PrivateSetHotScaleProgress(int progress) { hot_scale_progress_ = progress; }
    void SetHotImageMaxScale(int percent) { ChangeLook(hot_image_max_scale_, percent); }
    void SetUseCache(bool value) { ChangeLook(use_cache_, value); }
    void SetClip(bool value) { clip_ = value; }
    bool IsClip() const { return clip_; }

    ControlAnimations& GetAnimationManager() const { return *animations_; }
    // True while the animation of that kind is switched on.
    bool HasAnimation(AnimationType type) const;

    // ---- Painting
    // With alpha, cache, clip and offset; the control's children included.
    virtual void AlphaPaint(IRenderContext& context, const UiRect& update);
    virtual void Paint(IRenderContext& context, const UiRect& update);
    virtual void PaintChild(IRenderContext& /*context*/, const UiRect& /*update*/) {}
    // Draws one picture of the control. modify: an image string laid over the picture's own; fade -1: its own.
    bool DrawImage(IRenderContext& context, Image& image, const std::wstring& modify = {}, int fade = -1,
                   bool mirror = false);
    virtual void GetImageDestAndSource(const ImageDrawParams& params, const Image& image, bool mirror,
                                       UiRect& destination, UiRect& source) const;
    // Resolves and decodes the picture where that is not done yet; false when there is none.
    bool GetImage(Image& image, int width = 0, int height = 0);
    // The control's own surface; also measures text without a window.
    IRenderContext& GetRenderContext();

    // Pictures of controls far out of view are given back, and taken from the cache when they come near.
    virtual void LoadImageCache();
    virtual void UnloadImageCache();
    virtual void ClearImageCache();

    // While on, each paint remembers which part of the control was asked for.
    void SetRecordPaintRect(bool value) { record_paint_rect_ = value; }
    void GetRecordedPaintRect(UiRect& item, UiRect& paint, CPoint& offset) const;

    // Animated background pictures; frame -1 is the current one, kLastFrame the last.
    static constexpr int kLastFrame = 0xffff;
    void PlayGif();
    void StopGifPlay(int frame = -1);
    void StopGifPlayForUI(bool broadcast, int frame = -1);
    int GetGifFrameIndex(int frame) const;
    CEventSource& OnGifEvent() { return gif_events_; }

    // For screen readers; made when first asked for.
    virtual UIAControlProvider* GetUIAProvider();
    bool HasUIAProvider() const { return uia_provider_ != nullptr; }

protected:
    virtual bool MouseEnter(EventArgs& event);
    virtual bool MouseLeave(EventArgs& event);
    virtual bool ButtonDown(EventArgs& event);
    virtual bool ButtonUp(EventArgs& event);

    // The layers of Paint, from the lowest.
    virtual void PaintShadow(IRenderContext& context);
    virtual void PaintBkColor(IRenderContext& context);
    virtual void PaintBkImage(IRenderContext& context);
    virtual void PaintStatusColor(IRenderContext& context);
    virtual void PaintStatusImage(IRenderContext& context);
    virtual void PaintText(IRenderContext& /*context*/) {}
    virtual void PaintBorder(IRenderContext& context);
    virtual void PaintForeColor(IRenderContext& context); // over the children
    virtual void PaintForeImage(IRenderContext& context);

    virtual Image* GetEstimateImage();

    // ---- For derived classes
    void PassToParent(EventArgs& event);
    // Runs a type's handlers, then those for all events. False when the control was destroyed meanwhile.
    bool RunHandlers(const EventMap& handlers, EventArgs& event, bool& result);
    bool RunOwnHandlers(EventArgs& event, bool& result);
    // A notification through the window. False when a handler destroyed the control.
    bool Notify(EventType type, WPARAM wParam = 0, LPARAM lParam = 0);
    // After a change of content: a new layout when the size follows the content, else a new picture.
    void ArrangeOrInvalidate();
    // Stores a value that shows; nothing happens when it is the same.
    template <typename Value>
    void ChangeLook(Value& stored, const Value& value)
    {
        if (stored == value)
            return;
        stored = value;
        Invalidate();
    }
    // A mouse event that the control does not take goes to its parent.
    bool PassMouseOn(EventArgs& event);
    void SetFadeHotWhenHot(int state); // a look for the hot state switches the hover fade on
    StateImageKinds& GetStateImages(); // made when first asked for
    bool HasStateImages() const { return state_images_ != nullptr; }
    StateColors& GetStateColors();
    bool HasHoverFade() const;
    template <typename Provider>
    UIAControlProvider* MakeUIAProvider()
    {
        if (!uia_provider_)
            uia_provider_ = std::make_unique<Provider>(this);
        return uia_provider_.get();
    }

    EventMap events_;
    EventMap xml_events_;
    CSize estimated_size_;
    UiRect paint_rect_;
    std::unique_ptr<UIAControlProvider> uia_provider_;
    bool button_up_on_focus_loss_ = false;
    bool receive_pointer_ = true;
    bool context_menu_used_ = false;
    bool enabled_ = true;
    bool mouse_enabled_ = true;
    bool keyboard_enabled_ = false;
    bool mouse_focused_ = false;
    bool tab_stop_ = true;
    int state_ = kNormal;

private:
    void PaintFaded(IRenderContext& context, const UiRect& visible);
    void PaintCached(IRenderContext& context, const UiRect& visible);
    void PaintDirect(IRenderContext& context, UiRect update);
    void PaintOutline(IRenderContext& context);
    bool HasRoundClip() const { return border_round_.cx > 0 || border_round_.cy > 0; }
    void ResolveImagePath(ImageDrawParams& params) const;
    UiRect GetImageDest(const ImageDrawParams& params, bool mirror) const;
    void ScaleByHover(UiRect& destination, UiRect& source) const;
    void SetHoverProgress(bool hot);

    CEventSource gif_events_;
    std::map<int, std::function<void()>> destroy_callbacks_;
    std::unique_ptr<UserDataBase> user_data_base_;
    void* user_data_ = nullptr;
    std::unique_ptr<IRenderContext> render_context_;
    std::unique_ptr<ControlAnimations> animations_;
    std::unique_ptr<StateColors> state_colors_;
    std::unique_ptr<StateImageKinds> state_images_;
    std::unique_ptr<Image> bk_image_;      // none until one is set
    std::unique_ptr<Image> loading_image_; // likewise
    std::unique_ptr<BoxShadow> box_shadow_;
    nbase::WeakCallbackFlag gif_timer_;

    std::wstring tooltip_text_, tooltip_text_id_, data_id_, menu_popup_, menu_align_;
    std::wstring bk_color_, bk_color2_, fore_color_, border_color_;
    std::wstring outline_color_, hot_outline_color_, loading_bk_color_;
    double bk_color2_angle_ = 0;
    UiRect margin_;
    UiRect border_sizes_;
    CSize border_round_;
    CPoint render_offset_;
    UiRect recorded_paint_rect_;
    CPoint recorded_render_offset_;
    CursorType cursor_type_ = CursorType::Arrow;
    int border_size_ = 0;
    int outline_size_ = 1;
    int tooltip_width_ = 300;
    unsigned visibility_change_ = 0;
    int alpha_ = 255;
    int hot_alpha_ = 0;
    int hot_scale_progress_ = 0;
    int hot_image_max_scale_ = 100;
    bool circle_outline_ = false;
    bool has_bk_color_ = true;
    bool in_resize_notify_ = false;
    bool no_focus_ = false;
    bool clip_ = true;
    bool auto_play_ = true;
    bool use_cache_ = false;
    bool record_paint_rect_ = false;
};

} // namespace ui
