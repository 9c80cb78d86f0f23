#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "uikit/controls/Control.h"

namespace ui {

class ScrollableBox;
class StateImages;

// A bar with two buttons, a thumb as long as the visible part of the content, and a grip on the thumb. It keeps the
// position of its axis; the box that owns it scrolls.
class ScrollBar : public Control {
public:
    ScrollBar();
    ~ScrollBar() override;

    std::wstring GetType() const override { return L"ScrollBar"; }
    UIAControlProvider* GetUIAProvider() override;
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;
    void SetOwner(ScrollableBox* owner) { owner_ = owner; }

    std::int64_t GetScrollRange() const { return range_; }
    void SetScrollRange(std::int64_t range); // 0 hides the bar
    std::int64_t GetScrollPos() const { return position_; }
    void SetScrollPos(std::int64_t position);
    bool IsValid() const { return range_ != 0; }

    bool IsHorizontal() const { return horizontal_; }
    void SetHorizontal(bool value);
    void SetLineSize(int pixels);
    void SetThumbMinLength(int pixels);
    void SetShowButton1(bool value);
    void SetShowButton2(bool value);
    bool IsAutoHideScroll() const { return auto_hide_; }
    void SetAutoHideScroll(bool value) { auto_hide_ = value; } // seen only while the mouse is over the box
    int GetThumbState() const { return thumb_.state; }
    const UiRect& GetThumbRect() const { return thumb_.rect; }
    const UiRect& GetButton1Rect() const { return button1_.rect; }
    const UiRect& GetButton2Rect() const { return button2_.rect; }

    void SetBkStateImage(int state, const std::wstring& image) { SetPartImage(background_, state, image); }
    void SetButton1StateImage(int state, const std::wstring& image) { SetPartImage(button1_, state, image); }
    void SetButton2StateImage(int state, const std::wstring& image) { SetPartImage(button2_, state, image); }
    void SetThumbStateImage(int state, const std::wstring& image) { SetPartImage(thumb_, state, image); }
    void SetRailStateImage(int state, const std::wstring& image) { SetPartImage(rail_, state, image); }

    void SetPos(UiRect rect) override;
    void SetVisible(bool value) override;
    void SetEnabled(bool value) override;
    void SetFocus() override;
    bool HasHotState() const override { return true; }
    void HandleMessage(EventArgs& event) override;
    void Paint(IRenderContext& context, const UiRect& update) override;
    void ClearImageCache() override;

protected:
    bool MouseEnter(EventArgs& event) override;
    bool MouseLeave(EventArgs& event) override;
    bool ButtonUp(EventArgs& event) override;

private:
    struct Part {
        UiRect rect;
        std::wstring place; // the same, as an image string
        int state = kNormal;
        std::unique_ptr<StateImages> images;
    };

    int Thickness() const { return horizontal_ ? GetFixedHeight() : GetFixedWidth(); }
    int Length() const { return horizontal_ ? GetWidth() : GetHeight(); }
    void PlaceParts();
    void PlacePart(Part& part, int from, int to);
    int DistanceFromStart(CPoint point) const;

    void Press(EventArgs& event);
    void Drag(CPoint point);
    void Release(EventArgs& event);
    void OnRepeatTimer();
    void StepLine(bool forward);
    void StepPageTowards(CPoint point);
    void ScrollTo(std::int64_t position);
    void SetPartStates(int state);
    void PassToOwner(EventArgs& event);
    void SetPartImage(Part& part, int state, const std::wstring& image);
    void PaintByState(IRenderContext& context, Part& part, int state);

    bool horizontal_ = false;
    bool show_button1_ = true;
    bool show_button2_ = true;
    bool auto_hide_ = true;
    std::int64_t range_ = 100;
    std::int64_t position_ = 0;
    int line_size_ = 8;
    int thumb_min_length_ = 30;
    std::int64_t press_position_ = 0;
    int press_distance_ = 0;
    int ticks_ = 0;
    ScrollableBox* owner_ = nullptr;
    Part background_, button1_, button2_, thumb_, rail_;
    nbase::WeakCallbackFlag repeat_timer_;
};

} // namespace ui
