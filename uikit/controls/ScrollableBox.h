#pragma once

#include <memory>

#include "uikit/controls/Box.h"

namespace ui {

class AnimationPlayer;
class ScrollBar;

// A box whose content may be larger than itself. The children are laid out once, in the size that they need; scrolling
// moves their picture, never them.
class ScrollableBox : public Box {
public:
    explicit ScrollableBox(std::unique_ptr<Layout> layout = std::make_unique<Layout>());
    ~ScrollableBox() override;

    std::wstring GetType() const override { return L"ScrollBox"; }
    UIAControlProvider* GetUIAProvider() override;
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    // ---- Position: 0 to the range on each axis
    virtual CSize GetScrollPos() const;
    virtual CSize GetScrollRange() const;
    virtual void SetScrollPos(CSize position);
    virtual void SetScrollPosY(int y);
    virtual void SetScrollPosX(int x);
    virtual void AnimateScrollToY(int y);
    virtual void AnimateScrollToX(int x);

    // A step of -1 is the unit of the axis.
    virtual void LineUp(int step = -1, bool animate = true);
    virtual void LineDown(int step = -1, bool animate = true);
    virtual void LineLeft(int step = -1);
    virtual void LineRight(int step = -1);
    virtual void PageUp();
    virtual void PageDown();
    virtual void PageLeft();
    virtual void PageRight();
    virtual void HomeUp();
    virtual void HomeLeft();
    virtual void EndDown(bool arrange = true, bool animate = true);
    virtual void EndRight();
    virtual void TouchUp(int distance);
    virtual void TouchDown(int distance);

    // ---- Bars
    virtual void EnableScrollBar(bool vertical = true, bool horizontal = false);
    void UseHidenScrollBar(bool vertical, bool horizontal);
    virtual ScrollBar* GetVerticalScrollBar() const { return vertical_bar_.get(); }
    virtual ScrollBar* GetHorizontalScrollBar() const { return horizontal_bar_.get(); }
    bool IsVScrollBarValid() const;
    bool IsHScrollBarValid() const;
    void SetScrollBarFloat(bool value) { bar_float_ = value; } // over the content instead of beside it
    void SetScrollBarPadding(UiRect padding);
    void SetVScrollBarLeft(bool value) { vertical_bar_left_ = value; }

    int GetVerScrollUnit() const { return vertical_unit_; }
    void SetVerScrollUnit(int pixels);
    int GetHorScrollUnit() const { return horizontal_unit_; }
    void SetHorScrollUnit(int pixels);
    bool IsHoldEnd() const { return hold_end_; }
    void SetHoldEnd(bool value) { hold_end_ = value; } // stay at the bottom while content is added
    void SetDisableMouseKeyboardScroll(bool value) { no_user_scroll_ = value; }

    // The content slides into its place from the offset.
    void PlayRenderOffsetAnimation(int from);
    // Pictures near the view are taken from the cache, all others given back.
    virtual void UpdateImageCacheInView(bool from_top);

    using Box::SetWindow;
    void SetWindow(Window* window, Box* parent, bool init = true) override;
    void SetPos(UiRect rect) override;
    void SetMouseEnabled(bool value) override;
    Control* FindControl(const FindControlProc& find, std::uint32_t flags, CPoint point = {}) override;
    void HandleMessage(EventArgs& event) override;
    void PaintChild(IRenderContext& context, const UiRect& update) override;
    void ClearImageCache() override;
    bool IsScrollable() const override { return IsVScrollBarValid() || IsHScrollBarValid(); }
    CPoint GetContentOffset() const override;

protected:
    bool MouseEnter(EventArgs& event) override;
    bool MouseLeave(EventArgs& event) override;

    virtual CSize CalcRequiredSize(UiRect content);
    virtual void ProcessVScrollBar(UiRect rect, int required_height);
    virtual void ProcessHScrollBar(UiRect rect, int required_width);

private:
    struct Axis; // what the two axes have in common, written once

    void Place(UiRect rect);
    void ProcessBar(bool vertical, UiRect rect, int required);
    void PlaceBar(bool vertical, UiRect area);
    std::unique_ptr<ScrollBar> CreateBar(bool horizontal, const std::wstring& class_name);
    void ChangeBars(bool vertical, bool horizontal, const std::wstring& class_prefix);
    void Animate(AnimationPlayer& player, int from, int to, std::function<void(int)> step);
    void FadeBars(bool show);
    bool HandleVertical(EventArgs& event);
    bool HandleHorizontal(EventArgs& event);
    bool HandleTouch(EventArgs& event);

    std::unique_ptr<ScrollBar> vertical_bar_;
    std::unique_ptr<ScrollBar> horizontal_bar_;
    int vertical_unit_ = 30;
    int horizontal_unit_ = 30;
    bool in_bar_process_ = false;
    bool hold_end_ = false;
    bool bar_float_ = true;
    bool vertical_bar_left_ = false;
    bool no_user_scroll_ = false;
    UiRect bar_padding_;
    CPoint last_touch_{-1, -1};
    std::unique_ptr<AnimationPlayer> horizontal_animation_;
    std::unique_ptr<AnimationPlayer> vertical_animation_;
    std::unique_ptr<AnimationPlayer> offset_animation_;
};

class HScrollableBox : public ScrollableBox {
public:
    HScrollableBox() : ScrollableBox(std::make_unique<HLayout>()) {}
    std::wstring GetType() const override { return L"HScrollBox"; }
};

class VScrollableBox : public ScrollableBox {
public:
    VScrollableBox() : ScrollableBox(std::make_unique<VLayout>()) {}
    std::wstring GetType() const override { return L"VScrollBox"; }
};

class TileScrollableBox : public ScrollableBox {
public:
    TileScrollableBox() : ScrollableBox(std::make_unique<TileLayout>()) {}
    std::wstring GetType() const override { return L"TileScrollBox"; }
    virtual bool RemoveItems(const std::vector<Control*>& controls) { return RemoveItemsFrom(controls); }
};

} // namespace ui
