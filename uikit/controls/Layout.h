#pragma once

#include <string>
#include <vector>

#include "uikit/core/Geometry.h"

// Layouts place the children of one box: on top of each other, in a column, in a row or in cells.
namespace ui {

class Box;
class Control;

// Every child in the whole room, by its own size, margin and alignment.
class Layout {
public:
    virtual ~Layout() = default;

    // False for a name that is not the layout's.
    virtual bool SetAttribute(const std::wstring& name, const std::wstring& value);
    // Places the children and returns the size that they took.
    virtual CSize ArrangeChild(const std::vector<Control*>& children, UiRect room);
    // The size that the children need, padding included.
    virtual CSize EstimateSizeByChild(const std::vector<Control*>& children, CSize available);

    virtual UiRect GetPadding() const { return padding_; }
    virtual void SetPadding(UiRect padding, bool need_dpi_scale = true);
    virtual int GetChildMargin() const { return child_margin_; }
    virtual void SetChildMargin(int margin);
    virtual int GetChildAutoMargin() const { return child_auto_margin_; }
    virtual void SetChildAutoMargin(int margin);

    void SetOwner(Box* owner) { owner_ = owner; }
    UiRect GetInternalPos() const; // the owner without its padding

    // Places one control in the room by its margin, size and alignment; this is how floating children are placed
    // everywhere. Returns its size.
    static CSize SetFloatPos(Control* control, UiRect room);

protected:
    CSize AddPadding(CSize size) const;
    void ArrangeOwner();

    Box* owner_ = nullptr;
    UiRect padding_;
    int child_margin_ = 0;
    int child_auto_margin_ = 0; // a row's gap that gives way when the children do not fit
};

class VLayout : public Layout {
public:
    CSize ArrangeChild(const std::vector<Control*>& children, UiRect room) override;
    CSize EstimateSizeByChild(const std::vector<Control*>& children, CSize available) override;
};

// From the left, or from the right in a mirrored box.
class HLayout : public Layout {
public:
    CSize ArrangeChild(const std::vector<Control*>& children, UiRect room) override;
    CSize EstimateSizeByChild(const std::vector<Control*>& children, CSize available) override;

private:
    struct Shares;
    Shares ShareWidth(const std::vector<Control*>& children, CSize available) const;
};

// Rows of cells of one width; a row is as high as its highest child.
class TileLayout : public Layout {
public:
    bool SetAttribute(const std::wstring& name, const std::wstring& value) override;
    CSize ArrangeChild(const std::vector<Control*>& children, UiRect room) override;
    CSize EstimateSizeByChild(const std::vector<Control*>& children, CSize available) override;

    CSize GetItemSize() const { return item_size_; }
    void SetItemSize(CSize size, bool need_dpi_scale = true); // a width decides how many columns there are
    int GetColumns() const { return columns_; }
    void SetColumns(int columns);

protected:
    int columns_ = 1;
    CSize item_size_;

private:
    int HorizontalGap() const { return child_h_margin_ < 0 ? child_margin_ : child_h_margin_; }
    int VerticalGap() const { return child_v_margin_ < 0 ? child_margin_ : child_v_margin_; }
    int ColumnsFor(int width) const;
    int CellWidth(int width, int columns) const;
    static int RowHeight(std::vector<Control*>::const_iterator first, std::vector<Control*>::const_iterator end,
                         int columns, int cell_width);

    int child_h_margin_ = -1;
    int child_v_margin_ = -1;
    bool right_blank_when_not_fill_ = false; // cells as wide as their child, the blank at the row's end
};

} // namespace ui
