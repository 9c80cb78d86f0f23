#pragma once

#include "uikit/controls/VirtualBox.h"

namespace ui {

// Elements of one height in a column, or of one width in a row.
class VirtualListBox : public VirtualBox {
public:
    VirtualListBox() : VirtualBox(std::make_unique<VLayout>()) {}

    std::wstring GetType() const override { return L"VirtualListBox"; }
    void SetAttribute(const std::wstring& name, const std::wstring& value) override;

    void SetElementHeight(int pixels) { element_length_ = pixels; } // the width in a row
    void SetDirection(bool vertical);
    // Sets how many elements there are at most: enough for the view and one more. Gives how many were made.
    int InitElement(int most);
    void Refresh(); // the data have changed

protected:
    bool IsVertical() const override { return vertical_; }
    void Rebuild() override { Refresh(); }
    int GetFirstIndex() const override;
    UiRect GetElementRect(int index) const override;
    CSize GetContentSize(CSize room) const override;

private:
    bool vertical_ = true;
    int element_length_ = 0;
    int most_elements_ = 0;
};

} // namespace ui
