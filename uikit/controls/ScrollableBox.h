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
    void ScrollTo(const Control& child); // as far as it takes to see it whole
    virtual void AnimateScrollPosX(int x);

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

    // Lays the content out in its rectangle and returns the size that it needs.
    virtual CSize CalcRequiredSize(UiRect content);
    void StopScrollAnimations();
    // The same for a place, as it shows now. False when it is in view already.
    bool ScrollTo(const UiRect& place);
    CSize GetPageSize() const;

private:
    struct Glide; // a position on its way

    void Place(UiRect rect);
    UiRect GetContentRect(UiRect rect) const; // without the padding and the bars that take room
    void ProcessBar(ScrollBar* bar, UiRect rect, CSize required);
    void ChangeBars(bool vertical, bool horizontal, const std::wstring& vertical_class,
                    const std::wstring& horizontal_class);
    std::unique_ptr<ScrollBar> CreateBar(bool horizontal, const std::wstring& class_name);
    void MovePicture(int dx, int dy);
    // One step back or on, either at once or on top of the way that is still being made.
    void StepVertical(int direction, int step, bool animate);
    void StepHorizontal(int direction, int step);
    void FadeBars(bool show);
    bool ScrollVertically(EventArgs& event);
    bool ScrollHorizontally(EventArgs& event);
    bool ScrollByTouch(EventArgs& event);

    std::unique_ptr<ScrollBar> vertical_bar_;
    std::unique_ptr<ScrollBar> horizontal_bar_;
    int vertical_unit_ = 30;
    int horizontal_unit_ = 30;
    int placements_ = 0;
    bool in_bar_process_ = false;
    bool hold_end_ = false;
    bool bar_float_ = true;
    bool vertical_bar_left_ = false;
    bool no_user_scroll_ = false;
    UiRect bar_padding_;
    CPoint last_touch_{-1, -1};
    std::unique_ptr<Glide> horizontal_glide_;
    std::unique_ptr<Glide> vertical_glide_;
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
