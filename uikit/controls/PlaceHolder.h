#pragma once

#include <string>

#include "platform/nbase/WeakCallback.h"
#include "uikit/core/Geometry.h"

namespace ui {

class Box;
class Window;

// Sizes of a control beside a number of pixels.
constexpr int kStretch = -1; // the room that the layout has left
constexpr int kAuto = -2;    // what the content needs

enum class HorAlign { Left = 0, Center = 1, Right = 2 };
enum class VerAlign { Top = 0, Center = 1, Bottom = 2 };

// What the layouts know of a control: its place in the tree, its size, its alignment and whether it is seen.
class PlaceHolder : public virtual nbase::SupportWeakCallback {
public:
    PlaceHolder();
    PlaceHolder(const PlaceHolder&) = delete;
    PlaceHolder& operator=(const PlaceHolder&) = delete;

    // ---- Tree
    const std::wstring& GetName() const { return name_; }
    void SetName(const std::wstring& name) { name_ = name; }

    virtual Window* GetWindow() const { return window_; }
    virtual void SetWindow(Window* window) { window_ = window; }
    virtual void SetWindow(Window* window, Box* parent, bool init = true);
    Box* GetParent() const { return parent_; }
    void ClearParent() { parent_ = nullptr; }
    // True when the control is this one or lies below it.
    bool IsChild(const PlaceHolder* control) const;

    // Runs when the control has its window and parent; it may run more than once. Boxes look up their children here.
    virtual void Init() { DoInit(); }
    virtual void DoInit() {}

    // ---- Visibility
    virtual bool IsVisible() const { return visible_ && intern_visible_; }
    virtual bool IsOwnVisible() const { return visible_; }
    bool IsFloat() const { return float_; }
    void SetFloat(bool value);

    // ---- Size: kStretch, kAuto or pixels
    int GetFixedWidth() const { return fixed_size_.cx; }
    int GetFixedHeight() const { return fixed_size_.cy; }
    virtual void SetFixedWidth(int width, bool arrange = true, bool need_dpi_scale = true);
    void SetFixedHeight(int height, bool need_dpi_scale = true);
    int GetMinWidth() const { return min_size_.cx; }
    int GetMinHeight() const { return min_size_.cy; }
    int GetMaxWidth() const { return max_size_.cx; }
    int GetMaxHeight() const { return max_size_.cy; }
    void SetMinWidth(int width);
    void SetMinHeight(int height);
    void SetMaxWidth(int width);
    void SetMaxHeight(int height);
    int GetWidth() const { return item_rect_.GetWidth(); }
    int GetHeight() const { return item_rect_.GetHeight(); }

    virtual CSize EstimateSize(CSize available);
    void SetReEstimateSize(bool value) { re_estimate_ = value; }
    bool IsReEstimateSize() const { return re_estimate_; }

    // ---- Place, in client coordinates of the window
    virtual UiRect GetPos(bool /*with_shadow*/ = true) const { return item_rect_; }
    virtual void SetPos(UiRect rect);
    // Its place, and what it may draw beyond that where the layout leaves room.
    virtual UiRect GetDrawnRect() const { return item_rect_; }
    HorAlign GetHorAlignType() const { return hor_align_; }
    void SetHorAlignType(HorAlign align); // left and right change places in a mirrored control
    VerAlign GetVerAlignType() const { return ver_align_; }
    void SetVerAlignType(VerAlign align) { ver_align_ = align; }

    // How far the scrolling boxes above have moved the control's picture.
    CPoint GetScrollOffset() const;
    UiRect GetPosWithScrollOffset(bool with_shadow = true) const;
    UiRect GetPartInSight() const; // of that; the boxes around it may cut it

    // ---- Layout and paint requests
    virtual void Arrange();
    virtual void ArrangeAncestor();
    virtual void ArrangeSelf();
    bool IsArranged() const { return arrange_pending_; } // a new layout is due
    virtual void Invalidate();

    // Mirrored: the interface runs right to left and the control takes part in that.
    bool IsMirror() const;
    void SetMirror(bool value) { mirror_ = value; }

protected:
    // Has a part of the control drawn again, as far as it shows.
    void InvalidatePart(UiRect part);
    void SetSizeLimit(int& limit, int value);

    std::wstring name_;
    Window* window_ = nullptr;
    Box* parent_ = nullptr;
    UiRect item_rect_;
    CSize fixed_size_{kStretch, kStretch};
    CSize min_size_{-1, -1};
    CSize max_size_{9999999, 9999999};
    HorAlign hor_align_ = HorAlign::Left;
    VerAlign ver_align_ = VerAlign::Top;
    bool float_ = false;
    bool re_estimate_ = true;
    bool visible_ = true;
    bool intern_visible_ = true;
    bool arrange_pending_ = true;
    bool cache_dirty_ = false;
    bool mirror_ = true;
};

} // namespace ui
