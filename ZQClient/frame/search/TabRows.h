#pragma once

#include "uikit/controls/Option.h"
#include "uikit/controls/TabBox.h"

// Tabs in rows of which one is seen, and two arrows that turn the rows: "tab_list", "tab_scroll_left" and
// "tab_scroll_right" of a layout. The arrows show only when there is more than one row.
class CTabRows {
public:
    CTabRows(int row_width, int gap) : row_width_(row_width), gap_(gap) {}

    bool Find(ui::Box* skin);
    void Clear();
    // A tab with the look of that class. The first one is selected.
    void Add(const std::wstring& look, const std::wstring& text, const std::function<void()>& on_select);

private:
    void Turn(int rows);

    const int row_width_;
    const int gap_;
    int used_ = 0; // of the last row
    ui::TabBox* rows_ = nullptr;
    ui::Control* back_ = nullptr;
    ui::Control* on_ = nullptr;
};
